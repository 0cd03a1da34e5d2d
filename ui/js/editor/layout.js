// Lays the panels of a workspace out: rows and columns with dividers, and groups of tabs.
import { ic } from '../../icons/icons.js';
import { neighbourTab, stepTab } from '../captions/captions-gate.js';
import { el } from '../dom.js';
import { wireDivider } from '../drag.js';
import { openMenu, toast } from '../ui.js';

const LEAST = 80; // px, for a child that names no minimum

/**
 * Builds the layout `cfg` (from workspaces.js) in `host`. `env` gives mount(panelId, host, opts) and
 * panelOf(id) (from panels.js), the saved `sizes`, the remembered `tabs` (group to tab),
 * onSizes({key: px}) after a change by hand, onTab(group, tab), inactive(tab) (why a tab cannot be
 * used, or "") and onInactive(hint).
 */
export function buildLayout(host, cfg, env) {
  const groups = new Map();
  const panels = new Map();
  const saved = new Map(); // key to the box whose size is remembered

  function mount(id, box, opts) {
    try {
      return env.mount(id, box, opts);
    } catch (error) {
      // One broken panel must not take the others along.
      console.error(error);
      const line = el('<p class="pane-note"></p>');
      line.textContent = 'This panel could not be shown. You can go on editing.';
      box.replaceChildren(line);
      return null;
    }
  }

  function panelNode(node) {
    const box = el('<section class="pane"></section>');
    box.classList.add(`pane-${node.panel}`);
    panels.set(node.panel, { el: box, instance: null });
    later.push(() => (panels.get(node.panel).instance = mount(node.panel, box, node.opts ?? {})));
    return box;
  }

  function groupNode(node) {
    const box = el(`
      <section class="pane group ${node.rail ? 'rail' : ''}">
        <div class="tabs"><div class="tablist" role="tablist"></div></div>
        <div class="tabpanel" role="tabpanel"></div>
      </section>`);
    const group = makeGroup(node, box, env, mount);
    groups.set(node.group, group);
    later.push(group.start);
    return box;
  }

  function splitNode(node) {
    const box = el(`<div class="split ${node.split}"></div>`);
    const children = node.children.map((child) => ({ node: child, el: build(child) }));
    children.forEach((child, i) => {
      if (i && node.resizable) box.append(divider(node.split, children[i - 1], child));
      size(child, node.split);
      box.append(child.el);
    });
    return box;
  }

  const build = (node) =>
    node.split ? splitNode(node) : node.group ? groupNode(node) : panelNode(node);

  function size({ node, el: box }, way) {
    const row = way === 'row';
    const wanted = (node.save && env.sizes?.[node.save]) || node.size;
    if (node.min) box.style[row ? 'minWidth' : 'minHeight'] = `${node.min}px`;
    if (wanted) box.style.flex = `0 1 ${wanted}px`;
    else if (!node.fixed) box.style.flex = '1 1 0';
    if (node.save) {
      saved.set(node.save, box);
    }
  }

  function divider(way, before, after) {
    const row = way === 'row';
    const bar = el(
      `<div class="divider ${way}" role="separator" tabindex="0" aria-label="Resize panels"
        aria-orientation="${row ? 'vertical' : 'horizontal'}"></div>`,
    );
    const sized = before.node.size ? before : after;
    const rest = sized === before ? after : before;
    const length = (box) => box[row ? 'offsetWidth' : 'offsetHeight'];
    const least = ({ node, el: box }) => {
      const css = parseFloat(getComputedStyle(box)[row ? 'minWidth' : 'minHeight']) || 0;
      const own = row ? 0 : (panels.get(node.panel)?.instance?.minHeight?.() ?? 0);
      return Math.max(node.min ?? LEAST, css, own);
    };
    wireDivider(bar, {
      axis: row ? 'x' : 'y',
      sign: sized === before ? 1 : -1,
      read: () => {
        const now = length(sized.el);
        return { size: now, min: least(sized), max: now + length(rest.el) - least(rest) };
      },
      write: (px) => (sized.el.style.flexBasis = `${px}px`),
      done: () => sized.node.save && env.onSizes?.({ [sized.node.save]: sizes()[sized.node.save] }),
    });
    return bar;
  }

  const sizes = () =>
    Object.fromEntries(
      [...saved].map(([key, box]) => [key, Math.round(parseFloat(box.style.flexBasis))]),
    );

  // Panels are made once everything stands in the page, so that they can measure their room.
  const later = [];
  const root = build(cfg.root);
  root.classList.add('layout');
  host.append(root);
  for (const start of later) start();

  return {
    el: root,
    groups,
    panels,
    group: (id) => groups.get(id) ?? null,
    panel: (id) => panels.get(id)?.instance ?? null,
    sizes,
    /** Gives a remembered size another value, in px; nothing without one of that name. */
    setSize(key, px) {
      if (saved.has(key)) saved.get(key).style.flexBasis = `${px}px`;
    },
    destroy() {
      for (const group of groups.values()) group.destroy();
      for (const { instance } of panels.values()) instance?.destroy?.();
      root.remove();
    },
  };
}

function makeGroup(node, box, env, mount) {
  const list = box.querySelector('.tablist');
  const room = box.querySelector('.tabpanel');
  const ids = node.tabs;
  const tabs = ids.map(env.panelOf);
  const hint = (id) => env.inactive?.(id) ?? '';
  const off = (id) => !!hint(id);
  const buttons = new Map();

  for (const tab of tabs) {
    const button = el('<button class="tab" type="button" role="tab"></button>');
    button.dataset.tab = tab.id;
    if (node.rail) button.innerHTML = ic(tab.icon, 19);
    const label = el('<span></span>');
    label.textContent = tab.label;
    button.append(label);
    button.addEventListener('click', () => {
      if (!off(tab.id)) return group.select(tab.id);
      env.onInactive?.(hint(tab.id));
    });
    buttons.set(tab.id, button);
    list.append(button);
  }

  list.addEventListener('keydown', (event) => {
    const way = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 }[event.key];
    if (!way || event.metaKey || event.ctrlKey || event.altKey) return;
    event.preventDefault();
    event.stopPropagation();
    group.select(stepTab(ids, off, group.tab, way));
    buttons.get(group.tab)?.focus();
  });

  // Tabs that do not fit scroll, and one button lists them all.
  const more = el(
    `<button class="ib sm tabs-more" type="button" aria-label="All tabs" title="All tabs" hidden>${ic('chevrons-right', 15)}</button>`,
  );
  more.addEventListener('click', () =>
    openMenu(
      more,
      tabs.map(({ id, label }) => ({
        label,
        checked: id === group.tab,
        disabled: off(id),
        hint: hint(id),
        run: () => group.select(id),
      })),
      { align: 'right' },
    ),
  );
  if (!node.rail) list.after(more);
  const observer = new ResizeObserver(() => {
    more.hidden = list.scrollWidth <= list.parentElement.clientWidth + 1;
    show(buttons.get(group.tab));
  });
  observer.observe(list.parentElement);

  function show(button) {
    if (!button || node.rail) return;
    const end = button.offsetLeft + button.offsetWidth;
    if (button.offsetLeft < list.scrollLeft) list.scrollLeft = button.offsetLeft - 24;
    else if (end > list.scrollLeft + list.clientWidth)
      list.scrollLeft = end - list.clientWidth + 24;
  }

  function paint() {
    for (const [id, button] of buttons) {
      const on = id === group.tab;
      button.setAttribute('aria-selected', String(on));
      button.tabIndex = on ? 0 : -1;
      const why = hint(id);
      button.classList.toggle('off', !!why);
      if (why) button.setAttribute('aria-disabled', 'true');
      else button.removeAttribute('aria-disabled');
      const { label } = tabs.find((tab) => tab.id === id);
      button.title = why || (node.rail ? label : '');
    }
    room.setAttribute('aria-label', env.panelOf(group.tab).label);
  }

  const group = {
    tab: '',
    instance: null,
    has: (id) => buttons.has(id),
    /** Shows a tab; `force` also shows one that cannot be used yet. */
    select(id, force) {
      if (!buttons.has(id)) return false;
      const wanted = force ? id : neighbourTab(ids, off, id);
      if (!wanted || wanted === group.tab) return !!wanted;
      group.instance?.destroy?.();
      room.replaceChildren();
      group.tab = wanted;
      paint();
      show(buttons.get(wanted));
      env.onTab?.(node.group, wanted);
      const host = el('<div class="panel"></div>');
      room.append(host);
      group.instance = mount(wanted, host, {});
      return true;
    },
    /** Asks again which tabs can be used. */
    refresh() {
      if (off(group.tab)) group.select(group.tab);
      paint();
    },
    start: () => group.select(ids.includes(env.tabs?.[node.group]) ? env.tabs[node.group] : ids[0]),
    destroy() {
      observer.disconnect();
      group.instance?.destroy?.();
      group.instance = null;
    },
  };
  return group;
}

/** The usual answer to a press on a tab that cannot be used yet. */
export const tellInactive = (hint) => toast(`${hint}.`, { timeout: 2200 });
