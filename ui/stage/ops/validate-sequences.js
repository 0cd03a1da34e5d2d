// Problems of sequences and of the items that show them.
import { cleanSequenceCanvas } from '../model/clean.js';
import { findNest } from '../model/items.js';
import { NEST_DEPTH_MAX } from '../model/limits.js';
import { nestDepth, sequenceUses } from '../model/nests.js';
import { isPlain } from '../model/numbers.js';
import { SEQUENCE_CYCLE, SEQUENCE_DEPTH } from '../model/sequences.js';
import { given, report, writtenItems } from './report.js';

export function sequenceProblems(raw, project) {
  const { problems, add } = report();
  const nests = Object.entries(isPlain(raw.nests) ? raw.nests : {}).filter(([, n]) => isPlain(n));
  for (const [id, nest] of nests) {
    const where = `nests.${id}`;
    add.when(
      given(nest.canvas) && !cleanSequenceCanvas(nest.canvas),
      where,
      "A sequence's frame must be 16 to 8192 pixels each way.",
    );
    if (sequenceUses(project, id).includes(id)) add(where, SEQUENCE_CYCLE);
    else add.when(nestDepth(project, id) > NEST_DEPTH_MAX, where, SEQUENCE_DEPTH);
  }
  for (const [id, holder] of [['', raw], ...nests])
    for (const { item, where } of writtenItems(holder, ['clip', 'overlay'], id && `nests.${id} `)) {
      if (!item.nest) continue;
      add.when(
        (given(item.speed) && item.speed !== 1) || item.reverse,
        where,
        'A sequence plays at its own speed. Change the speed of the items inside it.',
      );
      add.when(
        item.through,
        where,
        'Letting blend modes through a sequence is not available yet. Everything inside a sequence stays inside it.',
      );
      add.when(
        !findNest(project, item.nest),
        where,
        `This item shows sequence "${item.nest}", which does not exist.`,
      );
    }
  return problems;
}
