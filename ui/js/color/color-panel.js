// The colour panel: the grade and the look file of picked items, or of the whole video.
import { gradeIsEmpty } from '../../stage/grade.js';
import { el, putText } from '../dom.js';
import { perChange, tryEdit } from '../panel-kit.js';
import { M } from '../stage-api.js';
import { curvesSection } from './curves.js';
import { lookFileSection, saveRow } from './look-file.js';
import { abilities, ownGrade, shownGrade, targetKey } from './look-ops.js';
import { basicSection, hslSection, vignetteSection } from './sections.js';

const WHOLE = ' (whole video)';
const MIXED = 'These items have different colours. Moving a slider sets it on all of them.';
const FOLLOWS =
  'This follows the colour of the whole video. Move a slider to give it its own colour.';

/** What the sections work with: the first target's own grade is shown, every target is changed. */
function gradeEnv(S, targets) {
  const all = perChange(S, () => targets.map((t) => ownGrade(S.project, t) ?? {}));
  const group = targets.map(targetKey).join();
  const whole = targets[0] === 'project';
  return {
    S,
    targets,
    title: (name) => (whole ? name + WHOLE : name),
    grade: () => all()[0],
    anyHas: (test) => all().some((grade) => !!test(grade)),
    change: (label, patch, { live = false, key = '' } = {}) =>
      tryEdit(S, label, (project) => targets.forEach((t) => M.setGrade(project, t, patch)), {
        live,
        src: 'insp',
        key: key && `colour ${group} ${key}`,
      }),
    /** A grade that becomes empty goes, so that an item follows the whole video again. */
    reset: (label, patch) =>
      tryEdit(
        S,
        label,
        (project) => {
          for (const target of targets)
            if (gradeIsEmpty(M.setGrade(project, target, patch))) M.resetGrade(project, target);
        },
        { src: 'insp' },
      ),
  };
}

/**
 * Shows the colour of `target`, one or a list of "project" and {type, id}, in `host`. `parts` is
 * "colour", "look" or "both"; `ctx` is the editor's context. Answers {el, refresh(), destroy()}.
 */
export function mountColorPanel(host, target, { parts = 'both', ctx }) {
  const { S, looks } = ctx;
  const root = el('<div class="col"></div>');
  host.append(root);
  const targets = [target].flat();
  const graded = targets.filter((one) => abilities(S, one).grade);
  const looked = targets.filter((one) => abilities(S, one).look);
  const updates = [];
  let look = null;

  if (parts !== 'look' && graded.length) {
    const env = gradeEnv(S, graded);
    const hint = el('<p class="col-hint"></p>');
    root.append(hint);
    updates.push(() => {
      const own = graded.map((one) => JSON.stringify(ownGrade(S.project, one)));
      const follows =
        graded.length === 1 && own[0] === 'null' && !gradeIsEmpty(shownGrade(S.project, graded[0]));
      putText(hint, own.some((text) => text !== own[0]) ? MIXED : follows ? FOLLOWS : '');
      hint.hidden = !hint.textContent;
    });
    for (const part of [basicSection, vignetteSection, hslSection, curvesSection])
      updates.push(part(env, root));
    // Without a look file part the button that saves the colour stands here.
    if (graded.length === 1 && !looked.length) updates.push(saveRow(env, root).paint);
  }
  if (parts !== 'colour' && looked.length) {
    const usual = looked[0] === 'project' ? 'Look file for the whole video' : 'Look file';
    const title = parts === 'look' ? '' : usual;
    look = lookFileSection({ S, looks, targets: looked }, root, { title });
    updates.push(look.paint);
  }
  const refresh = () => updates.forEach((update) => update());
  refresh();
  return {
    el: root,
    refresh,
    destroy() {
      look?.destroy();
      root.remove();
    },
  };
}
