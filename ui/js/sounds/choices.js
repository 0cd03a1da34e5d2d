// What chooses among the sound effects: where they come from, and of what kind they are.
import { esc } from '../dom.js';
import { favChipHtml } from '../favorites.js';
import { FAVOURITES, PW, chipPlan, sourceOptions } from './sound-packs-model.js';

export function sourceHtml(packs, chosen) {
  const options = sourceOptions(packs);
  if (options.length < 3) return `<p class="muted">${PW.noPacksTip}</p>`;
  const option = ({ value, label, count }) =>
    `<option value="${esc(value)}" ${value === chosen ? 'selected' : ''}>${esc(label)}${count === undefined ? '' : ` (${count})`}</option>`;
  return `<select class="select" aria-label="${PW.sourceLabel}">${options.map(option).join('')}</select>
    <button class="btn sm" type="button" data-do="manage" aria-haspopup="menu">${PW.manage}</button>`;
}

/** `kept` tells what is chosen: {filter, cat, moreCats}. */
export function chipsHtml(categories, kept) {
  const plan = chipPlan(categories, kept.cat, { expanded: kept.moreCats });
  const chip = (attributes, label) =>
    `<button class="chip" type="button" ${attributes}>${label}</button>`;
  const all = kept.filter === 'all' && !kept.cat;
  const kinds = plan.names.map((name) =>
    chip(`data-cat="${esc(name)}" aria-pressed="${name === kept.cat}"`, esc(name)),
  );
  if (plan.more) kinds.push(chip('data-cats', kept.moreCats ? 'Fewer' : `More (${plan.hidden})`));
  return [
    favChipHtml(FAVOURITES, kept.filter === 'fav'),
    chip(`data-filter="all" aria-pressed="${all}"`, 'All'),
    ...(categories.length < 2 ? [] : kinds),
  ].join('');
}
