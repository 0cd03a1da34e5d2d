// What an edit, a step of a drag and an undo cost on a large project, and what the steps hold.
import { Session } from '../../ui/js/session/session.js';
import { largeProject, time } from './large-project.mjs';

/** Prints a ratio beside the most that it may be; the process fails when it is more. */
function ratio(name, value, most) {
  console.log(
    `${name}: ${value.toFixed(2)} x (at most ${most})${value > most ? '  TOO SLOW' : ''}`,
  );
  if (value > most) process.exitCode = 1;
}

const S = new Session(largeProject());
const size = JSON.stringify(S.root).length;
const copy = time(() => structuredClone(S.root));
console.log(`project ${(size / 2 ** 20).toFixed(1)} MB, one copy ${copy.toFixed(1)} ms`);

let n = 0;
const nudge = (live) => () => {
  S.edit('Move', (project) => void (project.titles[150].x = ++n / 1000), { live });
  return S.layout.duration;
};
S.begin('Move');
ratio('a step of a drag / a copy of the project', time(nudge(true), 100) / copy, 2);
S.end();
ratio('an edit / a copy of the project', time(nudge(false), 30) / copy, 10);
while (S.undoStack.length < 100) nudge(false)();
ratio('what 100 steps hold / the project', S.undoStack.size / size, 10);
ratio('an undo / a copy of the project', time(() => S.undo(), 30) / copy, 10);

S.clearHistory();
S.openSequence('n3');
for (let i = 0; i < 100; i++) {
  S.edit('Move', (project) => void (project.clips[10].x = i / 1000));
}
ratio('100 steps within a sequence / the project', S.undoStack.size / size, 10);
