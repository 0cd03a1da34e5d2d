// Asking for the link of a video that a new project begins with.
import { $, el, textEl } from '../dom.js';
import { downloadable, forLinks, missingLabel } from '../engine.js';
import { openDialog, toast } from '../ui.js';

const WEB_LINK = /^https?:\/\//i;

/** Resolves to a web link, or to null; `download()` fetches a newer tool for links where there is one. */
export async function askForLink(status, download) {
  const body = el(`
    <div class="newp"><label class="field"><span>Video link</span>
      <input class="input" type="text" inputmode="url" placeholder="https://" data-autofocus
        autocomplete="off" spellcheck="false" /></label></div>`);
  const link = () => $('input', body).value.trim();
  const newer = forLinks(downloadable(status));
  if (newer.length) {
    const get = textEl('button', missingLabel(newer), 'btn sm tint');
    get.type = 'button';
    get.addEventListener('click', () => {
      get.disabled = true;
      download();
    });
    body.append(textEl('p', 'Some sites need a newer link download tool.', 'muted'), get);
  }
  const answer = await openDialog({
    title: 'Import from a link',
    body,
    buttons: [
      { label: 'Cancel' },
      {
        label: 'Download',
        kind: 'primary',
        value: true,
        onClick() {
          if (WEB_LINK.test(link())) return true;
          toast('Paste a web link that starts with http:// or https://.');
          $('input', body).focus();
          return false;
        },
      },
    ],
  }).done;
  return answer ? link().replace(/^[^:]+/, (scheme) => scheme.toLowerCase()) : null;
}
