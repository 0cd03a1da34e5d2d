// A person works on, while saves are slow, fail or get lost and somebody else writes the same file:
// undo and redo lead back exactly, "Saved" is true, nobody's work is written over unseen, and nobody is asked which
// version counts when only one side changed the film.
// OVR_SEED=n runs one seed, OVR_SEEDS=n that many, OVR_STEPS=n longer ones.
import assert from 'node:assert/strict';
import test from 'node:test';
import { lookup } from '../../ui/js/adv/items.js';
import { CHANGED_ELSEWHERE, saveRequest } from '../../ui/js/session/saver.js';
import { Session } from '../../ui/js/session/session.js';
import * as M from '../../ui/stage/model.js';
import { EDITS, MORE_EDITS, all, picker, randomFrom, start } from '../support/random-edits.mjs';

const copy = (value) => JSON.parse(JSON.stringify(value));
/** All of a project but that it had captions, which is noted even when an edit is refused. */
function whole(project) {
  const all = copy(project);
  for (const timeline of [all, ...Object.values(all.nests ?? {})]) delete timeline.captionsUsed;
  return all;
}
// What an undo leaves alone, and what the file adds.
const KEPT = ['name', 'mediaFolders', 'luts', 'view', 'previewQuality'];
const untouched = (project) => copy(KEPT.map((name) => project[name] ?? null));
function edited(project) {
  const out = whole(project);
  for (const name of [...KEPT, 'media', 'modified', 'references']) delete out[name];
  return out;
}
const idsOf = (list) => new Set(list.map(({ id }) => id));
/** What shows or plays a file that the project does not have. */
function withoutFile(project) {
  const has = idsOf(project.media);
  const timelines = [project, ...Object.values(project.nests ?? {})];
  return timelines.flatMap(all).filter(({ media }) => media && !has.has(media));
}
const ALL_EDITS = Object.entries({ ...EDITS, ...MORE_EDITS });
// What a page makes of a project that it opens.
const opened = (project) => copy(new Session(copy(project)).root);
const filmOf = (project) => JSON.stringify(Object.entries(edited(opened(project))).sort());
const marksOf = (project) => project.markers.map(({ id }) => id);

/** Nobody can pick a file that is gone. */
function needFiles(project) {
  if (withoutFile(project).length) throw new M.TrackError('This file is gone.');
}

let partly = 0; // saves that left out what the file held already

/** The program's side: a file that is only replaced by who knows its stamp. */
function fakeFile(project, random) {
  const file = { project: copy({ ...project, modified: '0' }), stamp: 0, trouble: 0 };
  file.known = new Set([filmOf(project)]); // the films that the page read or wrote
  file.write = (next) => {
    file.stamp++;
    file.project = { ...next, modified: String(file.stamp) };
  };
  file.save = async (root, base, texts, held) => {
    const { project: sent, same = [] } = JSON.parse(saveRequest(base, texts, held));
    partly += same.length > 0;
    const luck = random();
    if (luck < 0.5) await new Promise(setImmediate);
    if (base !== file.project.modified) throw new Error(CHANGED_ELSEWHERE);
    if (luck < file.trouble) throw new Error('The disk is full.');
    for (const name of same) sent[name] = file.project[name];
    file.write(sent);
    file.known.add(filmOf(sent));
    const modified = file.project.modified;
    if (luck < 0.7) await new Promise(setImmediate);
    if (luck > 1 - file.trouble) throw new Error('The app is not answering.');
    return { modified };
  };
  file.outside = (mark, change) => {
    const next = M.normalizeProject(copy(file.project));
    change(next);
    next.markers.push({ id: mark, t: 1, name: '' });
    file.write(next);
  };
  return file;
}

async function work(seed, steps) {
  const random = randomFrom(seed);
  const project = M.normalizeProject({ ...start(), id: 'p-1', name: '0' });
  const file = fakeFile(project, random);
  const clock = { now: 0, timers: new Map(), next: 1 };
  const S = new Session(copy(file.project), {
    now: () => clock.now,
    setTimeout: (fn, ms) => (
      clock.timers.set(clock.next, { fn, at: clock.now + ms }),
      clock.next++
    ),
    clearTimeout: (timer) => clock.timers.delete(timer),
    save: file.save,
  });
  const pass = async (ms) => {
    clock.now += ms;
    for (const [id, timer] of [...clock.timers]) {
      if (timer.at > clock.now || !clock.timers.delete(id)) continue;
      timer.fn();
    }
    for (let i = 0; i < 4; i++) await new Promise(setImmediate);
  };
  const r = picker(random, () => S.project);
  // The page leaves a sequence before it deletes it.
  const closed = (id) => !S.nestPath.includes(id);
  r.sequence = () => r.of(Object.keys(S.root.nests ?? {}).filter(closed)) ?? 'none';

  // What must be in the file in the end: marks of others, unless the person took them back.
  const theirs = new Set();
  // The files that came, and those that the person removed.
  const came = new Set();
  const removed = new Set();
  S.guard = async () => {
    const disk = copy(file.project);
    await null;
    if (disk.modified === S.root.modified) return true;
    if (S.dragging) return false;
    if (S.knows(disk)) return true;
    const before = edited(S.root);
    const [done, undone] = [S.undoStack.length, S.redoStack.length];
    const version = S.unsaved ? S.undisputed(disk) : 'theirs';
    const [mine, other] = [S.root, disk].map(filmOf);
    if (version === 'theirs')
      assert.ok(file.known.has(mine), 'nothing of the person is written over');
    else assert.equal(file.known.has(other) || mine === other, !!version, 'who changed the film?');
    file.known.add(other);
    // Who takes the other version has also what was removed here.
    const isMine = version ? version === 'mine' : r.of([true, false]);
    if (!version && !isMine) for (const { id } of disk.media) removed.delete(id);
    if (isMine) {
      S.keepOver(disk, { undisputed: !!version });
      if (S.undoStack.length > done) past = [...past, edited(opened(disk))];
    } else {
      S.replaceFromDisk(disk);
      if (S.undoStack.length > done) past = [...past, before];
      if (S.redoStack.length > undone) future = [...future, before];
    }
    // What was chosen is in the file, and the rest in the history.
    const marks = marksOf(S.root);
    for (const mark of theirs) if (!marks.includes(mark)) theirs.delete(mark);
    return true;
  };
  const newFile = () => {
    const media = { id: M.uid('m'), kind: 'image', name: 'i.png' };
    came.add(media.id);
    return media;
  };
  /** Undo and redo also lead through what others did. */
  const travel = (go) => {
    const before = marksOf(S.root);
    const had = copy(S.root);
    go();
    assert.deepEqual(untouched(S.root), untouched(had), 'it leaves this alone');
    const files = idsOf(S.root.media);
    for (const id of files) removed.delete(id); // it comes back with what shows it
    assert.deepEqual(had.media.filter(({ id }) => !files.has(id)), [], 'files stay'); // prettier-ignore
    const after = marksOf(S.root);
    const ofOthers = (mark) => mark.startsWith('their');
    for (const mark of before.filter(ofOthers)) if (!after.includes(mark)) theirs.delete(mark);
    for (const mark of after.filter(ofOthers)) if (!before.includes(mark)) theirs.add(mark);
  };

  // The history as it should be: the project before each step, and after each step taken back.
  let last = ''; // the edit that was tried last
  let past = [];
  let future = [];
  const tryEdit = (label, fn, opts) => {
    try {
      S.edit(label, fn, opts);
      return true;
    } catch (error) {
      if (!(error instanceof M.TrackError)) throw error;
      return false;
    }
  };
  const change = (project, edit, by) => {
    const root = project.root ?? project;
    const had = idsOf(root.media);
    edit(project, by);
    needFiles(root);
    // Another file may have taken the place of one.
    const has = idsOf(root.media);
    for (const id of had) if (!has.has(id)) came.delete(id);
  };
  const some = (project) => {
    if (r.of([true, false])) {
      const [name, edit] = r.of(ALL_EDITS);
      last = name;
      return change(project, edit, r);
    }
    project.markers = [...(project.markers ?? []), { id: M.uid('mk'), t: r.time(), name: 'ä😀"' }];
  };
  const stepped = (before) => {
    past = [...past, before].slice(-100);
    future = [];
  };
  const ACTS = {
    edit() {
      const before = whole(S.root);
      if (tryEdit('Edit', some)) {
        const changed = JSON.stringify(whole(S.root)) !== JSON.stringify(before);
        if (changed) stepped(edited(before));
      } else assert.deepEqual(whole(S.root), before, 'a refusal changes nothing');
    },
    typing() {
      const before = edited(S.root);
      const key = `field ${clock.next++}`;
      for (const text of 'abc') {
        clock.now += 100;
        S.edit('Type', (project) => void (project.canvas.note = key + text), { key });
      }
      stepped(before);
    },
    async drag() {
      const before = edited(S.root);
      S.begin('Drag');
      const taken = [1, 2, 3].map(async () => {
        tryEdit('Drag', some, { live: true });
      });
      await Promise.all(taken);
      if (r.of([true, false])) await pass(r.of([100, 900]));
      // An outside version may have ended the drag.
      if (!S.dragging) return;
      if (r.of([true, false, false])) {
        S.abort();
        assert.deepEqual(edited(S.root), before, 'a drag that is given up changes nothing');
        return;
      }
      const had = S.undoStack.length;
      const label = S.lastUndoLabel;
      S.end();
      const changed = JSON.stringify(edited(S.root)) !== JSON.stringify(before);
      assert.ok(changed || (S.undoStack.length === had && S.lastUndoLabel === label));
      if (changed) stepped(before);
    },
    undo() {
      const now = edited(S.root);
      const before = past.at(-1);
      travel(() => assert.equal(S.undo() !== null, !!before, 'there is a step to undo'));
      if (!before) return;
      assert.deepEqual(edited(S.root), before, 'undo leads back exactly');
      past = past.slice(0, -1);
      future = [...future, now];
    },
    redo() {
      const now = edited(S.root);
      const after = future.at(-1);
      travel(() => assert.equal(S.redo() !== null, !!after, 'there is a step to redo'));
      if (!after) return;
      assert.deepEqual(edited(S.root), after, 'redo leads forward exactly');
      future = future.slice(0, -1);
      past = [...past, now];
    },
    undoAll() {
      while (past.length) ACTS.undo();
      while (r.of([true, true, false]) && future.length) ACTS.redo();
    },
    import() {
      const add = (project) => (project.root ?? project).media.push(newFile());
      S.edit('Import', add, { history: false });
    },
    removeFile() {
      // It ends all steps, so it comes seldom.
      if (r.of([true, true, true, false]) || S.root.media.length < 3) return;
      const { id } = r.of(S.root.media);
      const remove = (project) => M.removeMediaFiles(project, [id]);
      if (tryEdit('Delete media', remove, { history: false })) {
        removed.add(id);
        S.clearHistory();
        past = [];
        future = [];
      }
    },
    keep() {
      const changes = [
        () => (S.root.name = `Film ${clock.next++}`),
        () => (S.root.luts = [{ id: r.of(['l1', 'l2']), name: 'Look', size: 33 }]),
        () => M.addFolder(S.root, 'Bin'),
        () => M.moveToFolder(S.root, { media: ['v'] }, S.root.mediaFolders?.at(-1)?.id),
        () => M.removeFolder(S.root, S.root.mediaFolders?.at(-1)?.id),
      ];
      tryEdit('Keep', r.of(changes), { history: false });
      if (r.of([true, false])) S.root.view = { guides: [clock.next++] };
      else delete S.root.view;
      if (r.of([true, false])) S.root.previewQuality = 'high';
      else delete S.root.previewQuality;
      S.touch();
    },
    pick() {
      const found = r.some().map((id) => lookup(S.project, id));
      S.selectMany(found.filter(Boolean));
    },
    nest() {
      const ids = Object.keys(S.root.nests ?? {});
      if (ids.length) S.openSequence(r.of(['main', ...ids]));
    },
    otherFile: () => file.write({ ...file.project, media: [...file.project.media, newFile()] }),
    outside() {
      const mark = `their${clock.next++}`;
      theirs.add(mark);
      file.outside(mark, (project) => {
        if (r.of([true, true, false])) return;
        const before = copy(project);
        const own = picker(random, () => project);
        try {
          change(project, r.of(ALL_EDITS)[1], own);
          M.settleAll(project);
        } catch (error) {
          if (!(error instanceof M.TrackError)) throw error;
          for (const name of Object.keys(project)) delete project[name];
          Object.assign(project, before);
        }
      });
    },
    look: () => S.saveState === 'saved' && S.guard(),
    hidden: () => void S.flush({ leaving: true }),
    flush: () => void S.flush(),
    wait: () => pass(r.of([50, 900, 2000])),
  };

  const same = (why) => assert.deepEqual(whole(opened(S.root)), whole(opened(file.project)), why);
  const done = [];
  try {
    for (let i = 0; i < steps; i++) {
      file.trouble = r.of([0, 0, 0.2]);
      const name = r.of([...Object.keys(ACTS), 'edit', 'edit', 'undo', 'wait']);
      last = '';
      await ACTS[name]();
      done.push(last ? `${name} ${last}` : name);
      assert.deepEqual(withoutFile(S.root), [], 'every file is there');
      for (const { type, id } of S.selection)
        assert.ok(S.itemOf(type, id), 'what is picked is there');
      if (S.saveState === 'saved' && file.project.modified === S.root.modified) {
        same('"Saved" is true');
      }
    }
    file.trouble = 0;
    for (let i = 0; i < 5; i++) {
      await S.guard();
      await S.flush();
      await pass(2000);
    }
    assert.equal(S.saveState, 'saved');
    same('all is saved in the end');
    const ids = file.project.media.map(({ id }) => id);
    assert.equal(new Set(ids).size, ids.length, 'each file is there once');
    assert.deepEqual(ids.filter((id) => removed.has(id)), [], 'no file comes back'); // prettier-ignore
    assert.deepEqual([...came].filter((id) => !removed.has(id) && !ids.includes(id)), [], 'no file is lost'); // prettier-ignore
    const left = new Set(marksOf(file.project));
    assert.deepEqual([...theirs].filter((mark) => !left.has(mark)), [], 'nothing of others is lost'); // prettier-ignore
  } catch (error) {
    const where = `seed ${seed}, after ${done.slice(-8).join(', ')}, and ${last}`;
    throw new Error(`${where}: ${error.message}`, { cause: error });
  }
}

const only = process.env.OVR_SEED;
const seeds = only ? [+only] : Array.from({ length: +(process.env.OVR_SEEDS ?? 25) }, (_, i) => i);
const steps = +(process.env.OVR_STEPS ?? 60);
test('random work with slow, failing and lost saves', async () => {
  for (const seed of seeds) await work(seed, steps);
  assert.ok(partly > 0, 'some of them were of what had changed');
});
