// The Captions tab: making captions from speech, their words, and how they look.
import { ic } from '../../icons/icons.js';
import { openTypeCaption } from '../captions/caption-free.js';
import { createTranscript } from '../captions/transcript.js';
import { $, el, esc } from '../dom.js';
import { videoPicker } from '../editor/speech-popovers.js';
import { downloadable, missingLabel, onTools } from '../engine.js';
import { mediaName } from '../ops.js';
import {
  LANGS,
  NO_VIDEO,
  canTranscribe,
  defaultLang,
  noSpeech,
  pickMedia,
  rememberLang,
  speechMedia,
} from '../captions/speech.js';
import { M } from '../stage-api.js';
import { openDialog, toast } from '../ui.js';
import { captionGallery } from './caption-gallery.js';
import { createCaptionSettings } from './caption-settings.js';

// What the panel offers to the rest of the editor.
export { LANGS, canTranscribe, defaultLang, pickMedia, rememberLang, speechMedia };

// Lives as long as the page; what belongs to one project is forgotten when another one opens.
const kept = { project: '', tab: 'transcript', tabEd: 'style' };
const fresh = () => ({ mediaId: '', word: '', find: '', repl: '', frOpen: false });

const options = (list, value) =>
  list
    .map(
      ([id, label]) =>
        `<option value="${esc(id)}" ${id === value ? 'selected' : ''}>${esc(label)}</option>`,
    )
    .join('');

/** Opens the box for a caption typed by hand, and shows it in "Transcript" after that. */
export const typeCaption = (S, ctx, anchor) =>
  openTypeCaption(S, anchor, () => {
    kept.tab = kept.tabEd = 'transcript';
    S.emit('transcript');
    ctx.showPanel('captions', true);
  });

/** Answers {el, destroy, setTab(id)}. */
export function captionsPanel(S, ctx) {
  if (kept.project !== S.id) Object.assign(kept, fresh(), { project: S.id });
  // The Editing workspace has the settings in a tab of their own.
  const tabbed = ctx.ws === 'editing';
  const tabKey = tabbed ? 'tabEd' : 'tab';
  const root = el('<div class="caps"></div>');
  let parts = [];
  let shown = '';
  let transcript = null;
  let gone = false;

  const hasWords = () => M.wordsHere(S.project).length > 0;
  const busy = () => ctx.actions.isBusy('captions');
  const ready = () => canTranscribe(ctx.status);

  // --- Without captions --------------------------------------------------------------------------

  function drawStart(host) {
    const ids = speechMedia(S);
    const why = noSpeech(S);
    kept.mediaId = pickMedia(S, kept.mediaId);
    const tools = ready() ? [] : downloadable(ctx.status);
    host.innerHTML = `
      <div class="caps-start">
        <h2>Make captions for your video</h2>
        <p class="muted">The words are found on this computer. Nothing is uploaded. Then you can fix any word.</p>
        ${ids.length ? '' : `<p class="muted">${why === NO_VIDEO ? 'Auto captions listen to a video. With no video, type your captions instead.' : esc(why)}</p>`}
        ${
          ids.length < 2
            ? ''
            : `<label class="field"><span>Video</span><select class="select" data-pick="video">${options(
                ids.map((id) => [id, mediaName(S, id)]),
                kept.mediaId,
              )}</select></label>`
        }
        <label class="field"><span>Language</span><select class="select" data-pick="lang">${options(
          LANGS.map(({ id, label }) => [id, label]),
          defaultLang(S),
        )}</select></label>
        ${
          ready()
            ? ''
            : `<p class="banner warn">Captions need the caption tools, which are not on this computer yet.</p>
              ${tools.length ? `<button class="btn tint" type="button" data-do="setup">${esc(missingLabel(tools))}</button>` : ''}`
        }
        <button class="btn primary" type="button" data-do="make" ${ids.length && ready() && !busy() ? '' : 'disabled'}>
          ${busy() ? `${ic('loader-2', 16, 'spin')}Working…` : `${ic('microphone', 16)}Auto captions`}</button>
        <button class="btn" type="button" data-do="type">Type a caption</button>
      </div>`;
  }

  // --- With captions -------------------------------------------------------------------------------

  const TABS = tabbed
    ? [
        ['style', 'Style'],
        ['transcript', 'Transcript'],
      ]
    : [
        ['transcript', 'Transcript'],
        ['style', 'Style'],
      ];

  function paintAgain() {
    const button = $('[data-do="again"]', root);
    if (button) button.disabled = busy() || !speechMedia(S).length || !ready();
  }

  function drawTabs(host) {
    host.innerHTML = `
      <div class="caps-tabs" role="tablist">
        ${TABS.map(([id, label]) => `<button class="chip" type="button" role="tab" data-tab="${id}" aria-selected="${id === kept[tabKey]}" aria-pressed="${id === kept[tabKey]}">${label}</button>`).join('')}
      </div>
      <div class="caps-body"></div>`;
    const body = $('.caps-body', host);
    if (kept[tabKey] === 'style') {
      const gallery = captionGallery(S);
      body.append(gallery.el);
      parts.push(gallery);
      if (!tabbed) parts.push(createCaptionSettings(S, body, ctx, { addStyle: null }));
      return;
    }
    body.append(
      el(`
        <div class="caps-tools">
          <button class="btn sm" type="button" data-do="find">${ic('search', 14)}Find and replace</button>
          <button class="btn sm" type="button" data-do="again">${ic('refresh', 14)}Make again</button>
          <button class="btn sm" type="button" data-do="type">Type a caption</button>
        </div>`),
    );
    paintAgain();
    transcript = createTranscript(S, body, { pause: ctx.pause, playing: ctx.playing, kept });
    parts.push(transcript);
  }

  function clear() {
    for (const part of parts) part.destroy();
    parts = [];
    transcript = null;
  }

  const stateNow = () =>
    hasWords()
      ? kept[tabKey]
      : JSON.stringify([
          busy(),
          ready(),
          noSpeech(S),
          ...speechMedia(S).map((id) => [id, mediaName(S, id)]),
        ]);
  function draw() {
    if (gone) return; // a download or a popover may end later than the panel
    clear();
    shown = stateNow();
    (hasWords() ? drawTabs : drawStart)(root);
  }
  const update = () => {
    if (stateNow() !== shown) draw();
    else paintAgain();
  };

  function setTab(id) {
    if (kept[tabKey] === id) return;
    kept[tabKey] = id;
    draw();
  }

  // --- What the buttons do ---------------------------------------------------------------------------

  const actions = {
    async make() {
      const language = $('[data-pick="lang"]', root).value;
      rememberLang(language);
      await ctx.actions.transcribe(kept.mediaId, language);
    },
    async again() {
      let mediaId = pickMedia(S);
      if (!mediaId) return void toast(noSpeech(S));
      const about = () =>
        `This finds the words of “${mediaName(S, mediaId)}” again. Words of it that you fixed or turned off will be replaced.`;
      const body = el('<div><p class="modal-text"></p></div>');
      const text = body.firstChild;
      text.textContent = about();
      body.append(
        videoPicker(S, mediaId, (id) => {
          mediaId = id;
          text.textContent = about();
        }),
      );
      const sure = await openDialog({
        title: 'Make captions again?',
        body,
        buttons: [{ label: 'Cancel' }, { label: 'Make again', kind: 'primary', value: true }],
      }).done;
      if (sure) await ctx.actions.transcribe(mediaId, defaultLang(S));
    },
    type: (button) => typeCaption(S, ctx, button),
    find: () => transcript?.toggleFind(),
    setup: () =>
      ctx.setupMissing().catch((error) => {
        if (!error.cancelled) toast(error.message, { kind: 'err' });
      }),
  };
  root.addEventListener('click', ({ target }) => {
    const tab = target.closest('[data-tab]');
    const button = target.closest('[data-do]');
    if (tab) setTab(tab.dataset.tab);
    else if (button && root.contains(button)) actions[button.dataset.do]?.(button);
  });
  root.addEventListener('change', ({ target }) => {
    if (target.dataset.pick === 'video') kept.mediaId = target.value;
    if (target.dataset.pick === 'lang') rememberLang(target.value);
  });

  if (S.selection.some(({ type }) => type === 'caption')) kept[tabKey] = 'transcript';
  const ends = [
    S.on('change', ({ live } = {}) => !live && update()),
    S.on('busy', update),
    onTools(() => (hasWords() ? paintAgain() : draw())), // somebody may be typing a word
    S.on('nest', draw),
    S.on('transcript', draw),
  ];
  draw();
  return {
    el: root,
    setTab,
    destroy() {
      gone = true;
      ends.forEach((end) => end());
      clear();
      root.remove();
    },
  };
}
