// The Controls and Effect Control tabs: what can be changed of the picked items, or of the whole video.
import { cutPlace } from '../../stage/transition-sound.js';
import { mountColorPanel } from '../color/color-panel.js';
import { abilities, colourTargets } from '../color/look-ops.js';
import { el } from '../dom.js';
import { vfxGroup } from '../effects/vfx-ui.js';
import { fitRefs, mountFitRow, mountProjectFit, mountSequenceFit } from '../items/fit-row.js';
import { itemRows } from '../items/item-rows.js';
import { section } from '../panel-kit.js';
import { M } from '../stage-api.js';
import { captionSettings } from './caption-settings.js';
import { captionSection, itemSections, transitionSection } from './item-controls.js';
import { notYet } from './pending.js';

const COLOURED = ['clip', 'overlay', 'adjust'];
const NAMES = {
  ...{ clip: 'Clip', title: 'Text', shape: 'Shape', comp: 'Component', adjust: 'Adjustment layer' },
  ...{ transition: 'Transition', audio: 'Sound', overlay: 'Picture' },
};
const ELSE = {
  stack: [
    'The other controls of an item are',
    'Select a clip, text or sound on the timeline to change it.',
  ],
  fx: [
    'The other effects of an item are',
    'Pick a clip, picture, text or sound on the timeline to see its effects.',
  ],
};

/** `mode` is "stack" for Controls and "fx" for Effect Control. */
export function createControls(S, host, mode) {
  const root = el('<div class="insp-host"></div>');
  host.append(root);
  let panels = [];
  let updates = [];
  let built = '';

  const note = (text) => {
    const line = el('<p class="col-hint insp-note"></p>');
    line.textContent = text;
    root.append(line);
  };
  function heading(text) {
    const line = el('<h2 class="insp-title"></h2>');
    line.textContent = text;
    root.append(line);
  }
  function mount(targets, parts) {
    const panel = mountColorPanel(root, targets, { parts, S });
    panels.push(panel);
    updates.push(panel.refresh);
  }
  function nameOf({ type, id }) {
    if (type === 'clip') return `Clip ${S.project.clips.findIndex((clip) => clip.id === id) + 1}`;
    const item = S.itemOf(type, id);
    return S.root.nests?.[item?.nest]?.name ?? S.media(item?.media)?.name ?? NAMES[type];
  }
  function fit(picked) {
    const [ref] = picked;
    const sequence = picked.length === 1 && S.itemOf(ref.type, ref.id)?.nest;
    if (sequence) mountSequenceFit(section(root, 'Frame').body, ref, { S });
    else if (fitRefs(S, picked).length) mountFitRow(section(root, 'Frame').body, picked, { S });
  }
  const hasCut = ({ type, id }) =>
    (type === 'clip' || type === 'transition') && !!cutPlace(M, S.project, id);

  function build() {
    panels.forEach((panel) => panel.destroy());
    [panels, updates] = [[], []];
    root.replaceChildren();
    const picked = S.selection;
    const [other, hint] = ELSE[mode];
    if (!picked.length && !S.sel) {
      heading('Whole video');
      if (mode === 'stack') mountProjectFit(section(root, 'Frame').body, { S });
      mount('project');
      note(hint);
      return;
    }
    const one = picked.length === 1 && NAMES[picked[0].type] ? picked[0] : null;
    const targets = colourTargets(S, picked);
    if (one) heading(nameOf(one));
    else if (targets.length) heading(`${targets.length} clips and pictures`);
    if (mode === 'stack' && picked.length === 1 && picked[0].type === 'caption') {
      heading('Caption');
      updates.push(...captionSection(S, picked[0].id, root));
      updates.push(...captionSettings(S, root));
      return;
    }
    if (one && mode === 'stack')
      updates.push(
        ...(one.type === 'transition'
          ? transitionSection(S, one.id, root)
          : itemSections(S, one, root)),
      );
    if (mode === 'stack') fit(picked);
    if (one && targets.length) {
      const rows = itemRows(S);
      for (const [kind, title] of [
        ['look', 'Look'],
        ['overlay', 'Overlay'],
      ])
        updates.push(vfxGroup(section(root, title).body, one, kind, rows, one.type, S));
    }
    if (targets.length) mount(targets);
    note(notYet(other));
  }

  /** What the rows depend on; everything else only changes their values. */
  const shape = () => {
    const kinds = S.selection.filter(({ type }) => COLOURED.includes(type));
    return JSON.stringify([
      ...[S.sel, S.selection, S.nestPath],
      kinds.map((target) => abilities(S, target)),
      S.selection.map(hasCut),
    ]);
  };
  function update() {
    const now = shape();
    if (now === built) return updates.forEach((one) => one());
    built = now;
    build();
  }
  update();
  const ends = ['change', 'select', 'time'].map((name) => S.on(name, () => update()));
  return {
    destroy() {
      ends.forEach((end) => end());
      panels.forEach((panel) => panel.destroy());
      root.remove();
    },
  };
}
