// What the Source panel shows of a file: its player, the marks, and what can be dragged to the timeline.
import { ic } from '../../icons/icons.js';
import { esc } from '../dom.js';
import { shortTime } from './media-range.js';
import { WORDS as PLAN } from './source-plan.js';
import { WORDS } from './source-player.js';
import { canTake, takeTitle } from './source-take.js';
import { COLUMNS, WAVE_HEIGHT } from './source-view.js';

const KIND = { video: 'Video', image: 'Picture', audio: 'Sound' };

const tool = (id, icon, title) =>
  `<button class="ib" type="button" data-do="${id}" title="${title}" aria-label="${title}">${ic(icon, 16)}</button>`;
const take = (media, id, icon, label) => `
  <div class="src-take ${canTake(media, id).ok ? '' : 'off'}" data-take="${id}" title="${esc(takeTitle(media, id))}">
    ${ic(icon, 15)}<span>${label}</span></div>`;

function playerHtml(media, url) {
  if (media.kind === 'image') return `<img src="${esc(url)}" alt="" draggable="false" />`;
  if (media.kind === 'audio')
    return `${ic('music', 30)}<audio src="${esc(url)}" preload="auto"></audio>`;
  return `<video src="${esc(url)}" preload="auto" playsinline></video>`;
}

const timesHtml = (media) => `
  <div class="src-scrub ${esc(media.kind)}" title="${esc(WORDS.markTip)}">
    <svg viewBox="0 0 ${COLUMNS - 1} ${WAVE_HEIGHT}" preserveAspectRatio="none" aria-hidden="true"><polygon></polygon></svg>
    <div class="src-band"><i data-end="in"></i><i data-end="out"></i></div>
    <div class="src-head-line"></div></div>
  <div class="src-times"><b></b><span class="muted">Length ${esc(shortTime(media.duration))}</span></div>
  <div class="src-bar">${tool('back', 'step-back', 'Back one frame (Left)')}
    <button class="ib src-play" type="button" data-do="toggle"></button>
    ${tool('forward', 'step-forward', 'Forward one frame (Right)')}
    <button class="ib" type="button" data-do="mute"></button>
  </div>
  <div class="src-marked"><span class="src-range" aria-live="polite"></span>
    <button class="btn sm ghost" type="button" data-do="clear" title="${esc(WORDS.clearTip)}">Clear</button></div>`;

/** `url` is where the file plays from. */
export function pageOf(media, url) {
  const still = media.kind === 'image';
  const facts = [
    KIND[media.kind],
    media.width && media.height && media.kind !== 'audio' ? `${media.width} × ${media.height}` : '',
    still ? '' : `${(media.duration || 0).toFixed(1)} s`,
  ];
  return `
    <div class="src-head"><b class="ellipsis" title="${esc(media.name)}">${esc(media.name)}</b>
      <span class="muted ellipsis">${esc(facts.filter(Boolean).join(' · '))}</span></div>
    <div class="src-pic ${esc(media.kind)}" data-take="" title="${esc(WORDS.dragTip)}">
      ${playerHtml(media, url)}
      <p class="src-fail" role="alert" hidden>${esc(WORDS.notReady)}</p></div>
    ${still ? `<p class="src-note muted">${esc(WORDS.pictureNote)}</p>` : timesHtml(media)}
    <div class="src-put">
      <button class="btn primary" type="button" data-do="insert" ${media.kind === 'audio' ? `disabled title="${esc(PLAN.soundInsert)}"` : ''}>Insert<kbd class="kbd">,</kbd></button>
      <button class="btn" type="button" data-do="onTop">Put on top<kbd class="kbd">.</kbd></button>
    </div>
    <div class="src-takes" role="group" aria-label="Drag to the timeline">
      ${take(media, 'video', 'movie', 'Video only')}${take(media, 'audio', 'wave-square', 'Sound only')}</div>`;
}

export const emptyPage = () =>
  `<div class="src-empty">${ic('video-plus', 26)}<p>${esc(WORDS.empty)}</p></div>`;
