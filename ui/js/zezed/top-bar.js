// The bar above the workspace: the way home, the video's name, whether it is saved, and what can be done
// with the whole of it.
import { ic } from '../../icons/icons.js';
import { $, el, putText } from '../dom.js';
import { canvasText, iconButton, settingsButton } from '../editor/top-bar.js';

const BAR = `
  <header class="bar bar-editing zz-bar">
    <div class="bar-modes">${iconButton('home', 'home', 'All projects')}<span class="zz-badge">Zezed</span></div>
    <div class="bar-mid">
      <b class="zz-name ellipsis"></b>
      <span class="bar-save" role="status"></span>
      <span class="bar-canvas muted"></span>
    </div>
    <div class="bar-end">
      <button class="btn sm ghost" type="button" data-do="changes" aria-pressed="false">${ic('history', 15)}Changes</button>
      <button class="btn sm ghost" type="button" data-do="check">${ic('list-checks', 15)}<span>Check</span></button>
      ${iconButton('shortcuts', 'keyboard', 'Keyboard shortcuts')}
      ${settingsButton}
      <button class="btn primary sm" type="button" data-do="export">${ic('upload', 15)}Export</button>
    </div>
  </header>`;

/** `run` has a function for each button: home, changes, check, shortcuts, settings, export. */
export function createZezedBar(comp, host, run) {
  const bar = el(BAR);
  host.append(bar);
  bar.addEventListener('click', ({ target }) => run[target.closest('[data-do]')?.dataset.do]?.());

  const name = $('.zz-name', bar);
  function paint() {
    putText(name, comp.name);
    name.title = comp.path;
    const { width, height, fps } = comp.canvas;
    putText($('.bar-canvas', bar), canvasText({ width, height, fps: Math.round(fps) }));
    document.title = `${comp.name} – Ovrel`;
  }
  function paintSave() {
    const state = comp.stale || comp.gone ? 'error' : comp.busy ? 'saving' : 'saved';
    const save = $('.bar-save', bar);
    save.className = `bar-save ${state}`;
    const error = comp.gone ? 'Folder not found' : 'Out of date';
    putText(save, { error, saving: 'Saving…', saved: 'Saved' }[state]);
  }
  const ends = [
    comp.on('items', ({ reload }) => reload && paint()),
    comp.on('busy', paintSave),
    comp.on('stale', paintSave),
    comp.on('gone', paintSave),
  ];
  paint();
  paintSave();
  const button = (id) => $(`[data-do="${id}"]`, bar);
  return {
    checking(on) {
      button('check').disabled = on;
      putText($('span', button('check')), on ? 'Checking…' : 'Check');
    },
    changesOpen: (on) => button('changes').setAttribute('aria-pressed', String(on)),
    destroy() {
      ends.forEach((end) => end());
      bar.remove();
    },
  };
}
