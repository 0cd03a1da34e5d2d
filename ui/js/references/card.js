// The card of one reference video. It keeps its elements for as long as it is there: a note that is being
// typed, a video that plays and open details stay what they are. All texts of a card are foreign: names,
// notes and sheets reach the page as text only.
import { ic } from '../../icons/icons.js';
import { setSource } from '../../stage/play/media.js';
import { abs, api } from '../api.js';
import { $, cutText, el, putText, textEl } from '../dom.js';
import { openDialog, toast } from '../ui.js';
import {
  NOTE_LABEL,
  NOTE_MAX,
  PLACEHOLDERS,
  clockText,
  hostOf,
  noteLen,
  noteOk,
  sheetRows,
  stripFrames,
  summaryText,
  unbroken,
} from './zarerezav-model.js';

/** Sets a property that differs, so that what stays is not laid out again. */
export function put(node, name, value) {
  if (node[name] !== value) node[name] = value;
}
const show = (node, on) => put(node, 'hidden', !on);

/** A bar at a fraction; while nothing is known of it, it moves to and fro. */
export function paintBar(bar, fraction) {
  const known = fraction > 0.001;
  put(bar, 'className', known ? 'progress' : 'progress ind');
  put(bar.firstElementChild.style, 'width', known ? `${Math.round(fraction * 100)}%` : '');
}

function openFrame(frame, url) {
  const picture = Object.assign(new Image(), { src: url, alt: '', className: 'za-frame' });
  const why = String(frame.why || 'Key frame');
  openDialog({
    title: `${why} (${(Number(frame.t) || 0).toFixed(1)} s)`,
    body: picture,
    width: 620,
    buttons: [{ label: 'Close' }],
  });
}

function rowOf({ title, lines, swatches = [], plain }) {
  const row = el('<section></section>');
  if (!plain) row.append(textEl('h4', title));
  row.append(...lines.map((text) => textEl('p', unbroken(text), plain ? 'muted' : '')));
  if (!swatches.length) return row;
  const colours = el('<div class="za-colours"></div>');
  for (const colour of swatches) {
    const swatch = textEl('i', '');
    swatch.title = colour;
    swatch.style.background = colour; // "#" and six digits
    colours.append(swatch);
  }
  row.append(colours);
  return row;
}

function stripOf({ frames, info }) {
  const keys = stripFrames(frames);
  if (!keys.length) return '';
  const section = el('<section><h4>Key frames</h4><div class="za-strip"></div></section>');
  for (const frame of keys) {
    const button = el('<button type="button"><img alt="" loading="lazy" /><span></span></button>');
    // After another analysis the same name holds another picture.
    const url = `${abs(frame.url)}?of=${encodeURIComponent(info?.analysed ?? '')}`;
    button.firstChild.src = url;
    button.lastChild.textContent = clockText(frame.t);
    button.title = String(frame.why || 'Key frame');
    button.addEventListener('click', () => openFrame(frame, url));
    section.lastChild.append(button);
  }
  return section;
}

/**
 * `references` are those of the open project, `opened` holds the ids of cards whose details are open.
 * Answers {el, paint(card, position, tick), destroy()}.
 */
export function createCard(references, id, opened) {
  const root = el(`
    <article class="za-card">
      <div class="za-top">
        <button class="za-pic" type="button">
          ${ic('movie', 22)}<img alt="" hidden /><video muted loop playsinline preload="none" hidden></video>
          <i class="za-play">${ic('player-play', 15)}</i><span class="za-len"></span>
        </button>
        <div class="za-who">
          <b class="ellipsis"></b>
          <div class="za-source muted"><span class="ellipsis"></span><button type="button">Open link</button></div>
          <span class="badge"></span>
        </div>
        <button class="ib sm za-x" type="button" aria-label="Remove this video" title="Remove this video">${ic('x', 15)}</button>
      </div>
      <div class="progress" hidden><i></i></div>
      <p class="za-text" hidden></p>
      <div class="za-do" hidden>
        <button class="btn sm tint" type="button">Try again</button>
        <button class="btn sm" type="button">Stop</button>
      </div>
      <label class="field"><span>${NOTE_LABEL}</span><textarea class="input" rows="2"></textarea></label>
      <div class="za-under"><span class="za-missing"></span><span class="za-signs muted"></span></div>
      <p class="za-summary" hidden></p>
      <button class="za-more" type="button" hidden>${ic('chevron-right', 14)}<span>Details</span></button>
      <div class="za-details" hidden></div>
    </article>`);
  const find = (selector) => $(selector, root);
  const [pic, image, video, length] = ['.za-pic', 'img', 'video', '.za-len'].map(find);
  const [name, source, link] = ['b', '.za-source span', '.za-source button'].map(find);
  const [chip, bar, text, actions] = ['.badge', '.progress', '.za-text', '.za-do'].map(find);
  const [note, missing, signs] = ['textarea', '.za-missing', '.za-signs'].map(find);
  const [summary, more, details] = ['.za-summary', '.za-more', '.za-details'].map(find);
  const [again, stop] = actions.children;
  let card = null;
  let drawn = ''; // what the details show
  let pinned = false;

  // --- Playing -------------------------------------------------------------------------------------------

  function play(on) {
    const url = card?.facts?.video;
    if (on && url) {
      if (!video.src) video.src = abs(url);
      show(video, true);
      video.play().catch(() => {}); // it was stopped meanwhile
    } else {
      video.pause();
      show(video, false);
    }
    pic.classList.toggle('on', on && !!url);
    pic.setAttribute('aria-label', pinned ? 'Stop this video' : 'Play this video');
  }
  pic.addEventListener('pointerenter', () => play(true));
  pic.addEventListener('pointerleave', () => play(pinned));
  pic.addEventListener('click', () => {
    pinned = !pinned;
    play(pinned);
  });

  // --- Note ------------------------------------------------------------------------------------------------

  function paintNote() {
    const signCount = noteLen(note.value);
    putText(signs, `${[...note.value].length} / ${NOTE_MAX}`);
    const bad = !noteOk(note.value);
    putText(missing, signCount ? 'Write at least 3 characters.' : 'A note is needed.');
    put(missing, 'className', bad ? 'za-missing on' : 'za-missing');
    if (note.getAttribute('aria-invalid') !== String(bad && signCount > 0))
      note.setAttribute('aria-invalid', String(bad && signCount > 0));
  }
  note.addEventListener('input', () => {
    const cut = cutText(note.value, NOTE_MAX);
    if (cut !== note.value) note.value = cut;
    references.setNote(id, cut);
    paintNote();
  });
  note.addEventListener('focus', () => put(note, 'placeholder', ''));

  // --- Buttons -----------------------------------------------------------------------------------------------

  const fail = (message) => toast(message, { kind: 'err' });
  link.addEventListener('click', () =>
    api('app.openExternal', { url: card.record.url }).catch((error) => fail(error.message)),
  );
  again.addEventListener('click', () => references.retry(id));
  stop.addEventListener('click', () => references.stopCard(id));
  find('.za-x').addEventListener('click', async () => {
    if (card.state.key === 'gone') return references.removeCard(id);
    const answer = await openDialog({
      title: 'Remove this video?',
      body: textEl(
        'p',
        'The copy of this video and its analysis go to the Trash. Undo brings the card back, but not its files.',
        'modal-text',
      ),
      buttons: [{ label: 'Cancel' }, { label: 'Remove', kind: 'danger', value: true }],
    }).done;
    if (!answer) return undefined;
    const refused = await references.removeRef(id);
    if (refused) return fail(refused);
    const done = 'The video is removed. You can undo it, but its files stay in the Trash.';
    return toast(done, { timeout: 3500 });
  });

  function paintDetails() {
    const { facts } = card;
    const on = opened.has(id) && !!facts?.sheet;
    show(more, !!facts?.sheet);
    if (more.getAttribute('aria-expanded') !== String(on)) more.setAttribute('aria-expanded', on);
    show(details, on);
    const now = on ? JSON.stringify([facts.info?.analysed, facts.frames?.length]) : '';
    if (now === drawn) return;
    drawn = now;
    details.replaceChildren(...(on ? [...sheetRows(facts.sheet).map(rowOf), stripOf(facts)] : []));
  }
  more.addEventListener('click', () => {
    if (!opened.delete(id)) opened.add(id);
    paintDetails();
  });

  // --- The whole ---------------------------------------------------------------------------------------------------

  /** `tick` turns the examples of empty notes over. */
  function paint(next, position, tick) {
    card = next;
    const { record, facts, state } = card;
    const isLink = record.source === 'link';
    put(root, 'className', `za-card ${state.key}`);
    const thumb = facts?.thumb ? abs(facts.thumb) : '';
    if (thumb) put(image, 'src', thumb);
    show(image, !!thumb);
    put(pic, 'disabled', !facts?.video);
    if (!facts?.video && video.src) {
      pinned = false;
      play(false);
      setSource(video, '');
    }
    putText(length, facts?.video && record.duration > 0 ? clockText(record.duration) : '');
    putText(name, record.name || (isLink ? 'Video from a link' : 'Video'));
    put(name, 'title', record.name);
    putText(source, isLink ? hostOf(record.url) || 'Link' : 'File from this computer');
    show(link, isLink && !!record.url);
    putText(chip, state.label);
    put(chip, 'className', `badge ${state.tone}`);
    show(bar, state.pct !== null);
    if (state.pct !== null) paintBar(bar, state.pct);
    putText(text, state.text);
    show(text, !!state.text && state.text !== state.label);
    const stops = ['queued', 'preparing', 'downloading'].includes(state.key);
    show(again, state.retry);
    show(stop, stops);
    show(actions, state.retry || stops);

    const typing = document.activeElement === note;
    if (!typing) put(note, 'value', record.note);
    if (!typing) put(note, 'placeholder', PLACEHOLDERS[(position + tick) % PLACEHOLDERS.length]);
    paintNote();
    const told = state.ready || state.key === 'stale' ? facts?.summary : '';
    putText(summary, unbroken(summaryText(told, record.trimmed)));
    show(summary, !!told);
    paintDetails();
  }
  play(false);
  return {
    el: root,
    paint,
    destroy() {
      video.pause();
      setSource(video, '');
      root.remove();
    },
  };
}
