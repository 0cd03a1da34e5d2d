// The rows of the Audio tab: the person's music, and sound effects in groups or as one list.
import { ic } from '../../icons/icons.js';
import { esc } from '../dom.js';
import { missingLabel } from '../engine.js';
import { favs, isFav, starHtml } from '../favorites.js';
import { duration } from '../format.js';
import { FAVOURITES, PW, categoriesOf, filterSounds } from './sound-packs-model.js';

const PEEK = 6; // rows of a group before "Show more"
export const STEP = 60; // rows of the one list

export const many = (n, word) => `${n} ${word}${n === 1 ? '' : 's'}`;

const more = (n, what) =>
  n > 0
    ? `<button class="btn sm ghost" type="button" data-more="${esc(what)}">Show ${n} more</button>`
    : '';

/** What stands where a search finds nothing, with a way to the `n` sounds that the other list has. */
const notHere = (n, where, other) =>
  `<div class="aud-empty"><p class="muted">Nothing matches your search.</p>${n ? `<button class="btn" type="button" data-do="${where}">Show ${n} in ${other}</button>` : ''}</div>`;

/** `playing` is the key of the row that is heard. */
function rowHtml({ key, label, note = '', title = '', time, star = '', add }, playing) {
  const on = playing === key;
  return `
    <div class="aud-row" data-key="${esc(key)}" title="${esc(title)}">
      <button class="ib" type="button" data-play aria-label="${on ? 'Stop' : 'Play'} ${esc(label)}">${playIcon(on)}</button>
      <span class="ellipsis">${esc(label)}${note ? ` <small>${esc(note)}</small>` : ''}</span>
      ${star}<time>${time}</time>
      <button class="btn sm" type="button" data-add title="Add at the playhead" aria-label="Add ${esc(label)}" ${add ? '' : 'disabled'}>Add</button>
    </div>`;
}
export const playIcon = (on) => ic(on ? 'player-stop' : 'player-play', 15);

export function filterMusic(all, query) {
  const wanted = query.trim().toLowerCase();
  return all.filter(({ name }) => name.toLowerCase().includes(wanted));
}

/** `effects` is how many sound effects the same search finds. */
export function musicHtml(all, query, playing, effects) {
  const found = filterMusic(all, query);
  if (!all.length && !(query.trim() && effects))
    return `<div class="aud-empty"><b>${PW.musicEmptyTitle}</b><p class="muted">${PW.musicEmptyText}</p><button class="btn primary" type="button" data-do="import">${PW.musicEmptyButton}</button></div>`;
  if (!found.length) return notHere(effects, 'effects', 'Sound effects');
  return found
    .map(({ id, name, duration: length }) =>
      rowHtml({ key: `m:${id}`, label: name, time: duration(length), add: true }, playing),
    )
    .join('');
}

/** What stands there without any sound effect; `tools` are the downloads that are missing. */
export const noSoundsHtml = (tools) =>
  `<div class="aud-empty"><b>No sound effects found.</b><p class="muted">The built-in ones arrive with the missing downloads. You can also add a folder of your own sounds.</p>${tools.length ? `<button class="btn tint" type="button" data-do="setup">${esc(missingLabel(tools))}</button>` : ''}<button class="btn" type="button" data-do="pack">${PW.add}</button></div>`;

/**
 * The sounds that `kept` lets through: {q, filter, cat, source, open, limit}. `adding` holds the keys of those
 * that are on their way into the film, `music` is how many songs the same search finds.
 */
export function soundsHtml(sounds, kept, { adding, playing, music }) {
  const soundRow = (sound) =>
    rowHtml(
      {
        key: `s:${sound.key}`,
        label: sound.label,
        note: sound.pack ? sound.sourceName : '',
        title: sound.description,
        star: starHtml(FAVOURITES, sound.key, { row: true }),
        time: `${Number(sound.duration.toFixed(1))} s`,
        add: !adding.has(sound.key),
      },
      playing,
    );
  const groupHtml = ([name, group]) => {
    const shown = kept.open.has(name) ? group : group.slice(0, PEEK);
    return `<h3>${esc(name)} <small>${group.length}</small></h3>${shown.map(soundRow).join('')}${more(group.length - shown.length, `group:${name}`)}`;
  };

  const fav = kept.filter === 'fav' ? new Set(favs(FAVOURITES)) : null;
  const found = filterSounds(sounds, { ...kept, fav });
  if (!found.length) return notHere(music, 'music', 'Music');
  const searching = kept.q.trim();
  if (fav || kept.cat || searching) {
    const shown = found.slice(0, Math.max(STEP, kept.limit));
    const count =
      searching && !kept.cat && !fav ? `<p class="muted">${many(found.length, 'sound')}</p>` : '';
    return count + shown.map(soundRow).join('') + more(found.length - shown.length, 'flat');
  }
  const loved = found.filter(({ key }) => isFav(FAVOURITES, key));
  const rest = found.filter(({ key }) => !isFav(FAVOURITES, key));
  const groups = categoriesOf(rest).map(({ name }) => [
    name,
    rest.filter(({ category }) => category === name),
  ]);
  return [...(loved.length ? [['Favourites', loved]] : []), ...groups].map(groupHtml).join('');
}
