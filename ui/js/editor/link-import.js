// "Import from a link": a video of the web comes into the project.
import { $, el } from '../dom.js';
import { canLink, downloadable, forLinks, missingLabel } from '../engine.js';
import { openPopover, toast } from '../ui.js';

export function openLinkImport(S, ctx, anchor) {
  const box = el(`
    <form class="pop-form">
      <h3>Import from a link</h3>
      <input class="input" type="text" inputmode="url" aria-label="Web link" placeholder="Paste a video link" spellcheck="false" autocomplete="off" />
      <button class="btn primary" type="submit">Import</button>
    </form>`);
  const input = $('input', box);
  const go = $('button', box);

  input.value = ctx.ui.failedLink ?? '';

  box.addEventListener('submit', async (event) => {
    event.preventDefault();
    const url = input.value.trim();
    if (!/^https?:\/\//i.test(url)) {
      toast('Paste a web link that starts with http:// or https://.');
      input.focus();
      return;
    }
    popover.close();
    const done = await ctx.actions.importUrl(url);
    ctx.ui.failedLink = done ? '' : url; // to look at it, and to try again
  });

  const list = forLinks(downloadable(ctx.status));
  const can = canLink(ctx.status);
  if (!can || list.length) {
    go.disabled = !can;
    const note = el('<p class="pop-note"></p>');
    note.classList.add(can ? 'muted' : 'warn');
    note.textContent = can
      ? 'Some sites need a newer link download tool.'
      : 'Importing from a link needs the link download tool, which is not on this computer yet.';
    const get = el('<button class="btn tint" type="button"></button>');
    get.hidden = !list.length;
    get.textContent = missingLabel(list);
    get.addEventListener('click', async () => {
      popover.close();
      try {
        await ctx.setupMissing();
      } catch (error) {
        if (!error.cancelled) toast(error.message, { kind: 'err' });
      }
    });
    box.append(note, get);
  }
  const popover = openPopover(anchor, box, { width: 320, label: 'Import from a link' });
  input.focus({ preventScroll: true });
  input.select();
}
