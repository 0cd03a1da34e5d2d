// Operations on components. The engine that makes and checks them is not part of this version yet:
// its functions join here, and nowhere else in the operations.
import { fail, fmt, r3 } from './args.js';

export const NO_COMPONENTS = 'Components are not available yet in this version of Ovrel.';

export const needNoComponents = () => fail(NO_COMPONENTS);

export const componentOps = Object.fromEntries(
  [
    'put-component',
    'add-component',
    'set-component',
    'remove-component-def',
    'add-component-defs',
    'update-component',
    'paste-component-settings',
    'separate-component',
  ].map((name) => [name, needNoComponents]),
);

export const checkComponent = needNoComponents;
export const exportComponent = needNoComponents;
export const checkLibrary = needNoComponents;
export const planImport = needNoComponents;

/** What is known of a stored definition: {ok, name, problem}. */
export const componentState = (entry, key) => ({
  ok: false,
  name: typeof entry?.name === 'string' && entry.name ? entry.name : key,
  problem: NO_COMPONENTS,
});

const timelines = (project) => [['main', project], ...Object.entries(project.nests ?? {})];

/** The components of a project and where they are used. */
export function listComponents(project) {
  const used = timelines(project).some(([, { comps }]) => comps?.length);
  if (used || Object.keys(project.compDefs ?? {}).length) needNoComponents();
  return { components: [] };
}

/** What the description of a project says of its components; nothing for one without any. */
export function componentData(project) {
  const defs = Object.entries(project.compDefs ?? {});
  const items = project.comps ?? [];
  if (!defs.length && !items.length) return {};
  const uses = (key) =>
    timelines(project).reduce(
      (sum, [, { comps }]) => sum + (comps ?? []).filter(({ def }) => def === key).length,
      0,
    );
  return {
    components: defs.map(([key, entry]) => {
      const { name, problem } = componentState(entry, key);
      return { key, name, problem, uses: uses(key) };
    }),
    comps: items.map((item) => {
      const entry = Object.hasOwn(project.compDefs ?? {}, item.def) && project.compDefs[item.def];
      const state = entry && componentState(entry, item.def);
      return {
        id: item.id,
        def: item.def,
        name: state ? state.name : item.def,
        track: item.track,
        start: r3(item.start),
        end: r3(item.start + item.duration),
        values: item.values ?? {},
        timing: { in: 1, out: 1, ...item.timing },
        problem: state ? state.problem || null : 'missing',
      };
    }),
  };
}

/** The lines of the description's text about components. */
export function componentLines({ components = [], comps = [] }) {
  if (!components.length && !comps.length) return [];
  const values = (list) =>
    Object.entries(list)
      .map(([key, v]) => `${key} ${JSON.stringify(v)}`)
      .join('; ');
  return [
    `Components (${components.length} definitions; shared by every sequence; an item draws one on a video layer):`,
    ...components.map(
      ({ key, name, problem, uses }) =>
        `  ${key}  "${name}"  HAS A PROBLEM: ${problem}  (used by ${uses})`,
    ),
    `Component items (${comps.length}; values listed only where they differ from the default; timing = speed of the in and out parts, 1 = as designed):`,
    ...comps.map((item) =>
      [
        `  ${item.id}`,
        item.track,
        `${fmt(item.start)}-${fmt(item.end)}`,
        `${item.def} "${item.name}"`,
        Object.keys(item.values).length && `values: ${values(item.values)}`,
        (item.timing.in !== 1 || item.timing.out !== 1) &&
          `timing in ${item.timing.in}, out ${item.timing.out}`,
        item.problem &&
          `CAN NOT BE DRAWN: ${item.problem === 'missing' ? 'its component is missing' : item.problem}`,
      ]
        .filter(Boolean)
        .join('  '),
    ),
  ];
}
