// Two pages, an assistant, imports and a second program change one project at the same moment, while
// the program is killed, runs out of files and loses the folder. What was answered as saved stays.
//
// OVR_SEED=n starts with that seed, OVR_ATTACK=n goes on for n seconds, and OVR_ATTACK_DIR=folder keeps
// the projects there: on a small disk, which is then filled up from time to time.
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, readFileSync, readdirSync } from 'node:fs';
import { renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import test from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { saveRequest } from '../../ui/js/session/saver.js';
import { Session } from '../../ui/js/session/session.js';
import { isAlive } from '../support/home.mjs';
import { randomFrom } from '../support/random-edits.mjs';
import { startApp } from './harness.mjs';

const CUBE = 'LUT_3D_SIZE 2\n' + '0 0 0\n'.repeat(8);
const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAABAAAAAQCAAAAAA6mKC9AAAADUlEQVR4nGNgGAXIAAABEAABoJMRpQAAAABJRU5ErkJggg==',
  'base64',
);
const copy = (value) => JSON.parse(JSON.stringify(value));
const minus = (a, b) => [...a].filter((thing) => !b.has(thing));

/** What somebody would miss: markers, files and looks. */
const thingsOf = ({ markers = [], media = [], luts = [] }) =>
  new Set([...markers.map(({ name }) => name), ...media.map(({ id }) => id), ...luts.map(({ id }) => id)]); // prettier-ignore

/** What must be in the file, by the answers that the writers got. */
class Ledger {
  last = new Map(); // thing → {stamp, there}
  unknown = []; // writes without an answer: {come, go}
  anyFile = false; // whether a file or look may have come whose id nobody was told

  saved(stamp, come, go = []) {
    for (const [things, there] of [
      [come, true],
      [go, false],
    ])
      // prettier-ignore
      for (const thing of things)
        if (!(this.last.get(thing)?.stamp > stamp)) this.last.set(thing, { stamp, there });
  }

  check(project) {
    const now = thingsOf(project);
    const maybe = (way, thing) => this.unknown.some((write) => new Set(write[way]).has(thing));
    const lost = [...this.last]
      .filter(([thing, { there }]) => there && !now.has(thing) && !maybe('go', thing))
      .map(([thing]) => thing);
    const isFile = (thing) => !/ \d+$/.test(thing);
    const back = [...now].filter(
      (thing) =>
        !this.last.get(thing)?.there && !maybe('come', thing) && !(this.anyFile && isFile(thing)),
    );
    assert.deepEqual({ lost, back }, { lost: [], back: [] });
    this.unknown = [];
    this.anyFile = false;
    for (const thing of this.last.keys()) if (!now.has(thing)) this.last.delete(thing);
    this.saved(project.modified, now);
  }
}

async function attack(t, seed, goOn) {
  const random = randomFrom(seed);
  const of = (list) => list[Math.floor(random() * list.length)];
  const home = mkdtempSync(path.join(tmpdir(), 'ovrel-test-'));
  const disk = process.env.OVR_ATTACK_DIR;
  const env = disk ? { OVR_PROJECTS_DIR: disk } : {};
  const programs = await Promise.all([startApp({ home, env }), startApp({ home, env })]);
  t.after(() => Promise.all(programs.map((program) => program.stop())));
  t.after(() => rmSync(home, { recursive: true, force: true }));

  const { id } = await programs[0].api('project.create', { name: 'Film' });
  const folder = path.join(disk ?? programs[0].projects, id);
  const file = path.join(folder, 'project.json');
  const read = () => JSON.parse(readFileSync(file, 'utf8'));
  const ledger = new Ledger();
  const told = new Set();
  let count = 0;
  const name = (who) => `${who} ${++count}`;

  /** Asks a program; `undefined` when it refused or did not answer. */
  async function ask(program, method, args, write) {
    try {
      return await program.api(method, args);
    } catch (error) {
      const answered = error.constructor === Error;
      assert.ok(!answered || /^[A-Z].*[.?]$/s.test(error.message), `no sentence: ${error.message}`);
      if (answered) told.add(error.message);
      else if (write) ledger.unknown.push(write);
      return undefined;
    }
  }

  // --- Who changes the project ---

  function page(who, number) {
    let seen = new Set(); // the things in the version of the file that the next save replaces
    const api = (method, args) => programs[number].api(method, args);
    async function save(project, base, texts, held) {
      const sent = thingsOf(project);
      const go = minus(seen, sent);
      try {
        const answer = await api('project.save', JSON.parse(saveRequest(base, texts, held)));
        ledger.saved(answer.modified, sent, go);
        seen = sent;
        return answer;
      } catch (error) {
        if (error.constructor === Error) told.add(error.message);
        else ledger.unknown.push({ come: sent, go });
        throw error;
      }
    }
    const S = new Session(copy(read()), { save, setTimeout: () => 0, clearTimeout() {} });
    seen = thingsOf(S.root);
    S.guard = async () => {
      const since = S.root.modified;
      const now = await api('project.open', { id, since }).catch(() => null);
      if (!now || now.unchanged || S.root.modified !== since) return true;
      seen = thingsOf(now);
      S.replaceFromDisk(now);
      return true;
    };
    return {
      S,
      async work() {
        for (let i = of([1, 2, 3]); i > 0; i--) {
          const act = of(['add', 'add', 'add', 'remove', 'undo', 'redo']);
          if (act === 'undo') S.undo();
          else if (act === 'redo') S.redo();
          else
            S.edit(act, (project) => {
              if (act === 'remove') project.markers.splice(0, 1);
              else project.markers.push({ id: `mk${++count}`, t: count, name: name(who) });
            });
          if (of([true, false])) await S.flush({ leaving: of([false, false, true]) });
        }
        await S.flush();
      },
    };
  }

  async function assistant() {
    const mark = name('assistant');
    const ops = [{ op: 'add-marker', args: { t: count, name: mark } }];
    const answer = await ask(of(programs), 'agent.projectUpdate', { projectId: id, ops }, { come: [mark] }); // prettier-ignore
    if (answer) ledger.saved(answer.modified, [mark]);
  }

  async function looks() {
    const cube = path.join(home, `${name('look')}.cube`);
    writeFileSync(cube, CUBE);
    const answer = await ask(of(programs), 'lut.import', { projectId: id, path: cube });
    if (answer) ledger.saved(answer.modified, [answer.id]);
    else ledger.anyFile = true;
  }

  async function importer() {
    const picture = path.join(home, `${name('picture')}.png`);
    writeFileSync(picture, PICTURE);
    const program = of(programs);
    const args = { projectId: id, paths: [picture], add: true };
    const started = await ask(program, 'media.import', args);
    let record = null;
    while (started && !record && programs.includes(program))
      record = await program.job(started).catch(() => wait(50)); // it may have no file to spare
    if (record?.state === 'error') told.add(record.message);
    // The job does not tell the stamp; whoever removes the file later has a later one.
    if (record?.state === 'done') ledger.saved('', [record.result.media[0].id]);
    else if (started) ledger.anyFile = true;
  }

  const settings = new Map();
  async function writeSettings() {
    const key = `note${++count}`;
    const answer = await ask(of(programs), 'settings.set', { key: 'ui', values: { [key]: count } });
    if (answer) settings.set(key, answer[key]);
  }

  // --- What goes wrong ---

  async function kill() {
    const number = of([0, 1]);
    await wait(of([0, 5, 20, 80, 300]));
    const { pid } = programs[number];
    process.kill(pid, of(['SIGKILL', 'SIGTERM']));
    programs[number] = await startApp({ home, env });
    while (isAlive(pid)) await wait(20);
  }
  async function fewFiles() {
    const { pid } = of(programs);
    const limit = (n) => execFileSync('prlimit', ['--pid', pid, `--nofile=${n}:`]);
    const open = readdirSync(`/proc/${pid}/fd`).length;
    limit(open + of([0, 1, 2, 3]));
    await wait(300);
    limit(1024);
  }
  async function folderGone() {
    await wait(of([0, 10, 100]));
    renameSync(folder, `${folder}-away`);
    await wait(of([5, 100, 300]));
    renameSync(`${folder}-away`, folder);
  }
  async function copied() {
    const backup = `${id}-copy${++count}`;
    const place = path.join(path.dirname(folder), backup);
    try {
      cpSync(folder, place, { recursive: true });
      await ask(of(programs), 'project.rename', { id: backup, name: 'The copy' });
    } catch (error) {
      assert.match(error.code, /^(ENOSPC|ENOENT)$/); // a file may end its life during the copy
    }
    rmSync(place, { recursive: true, force: true });
  }
  /** The file's stamp is then ahead of the clock. */
  async function clockSetBack() {
    const project = read();
    const later = new Date(Math.max(Date.now(), Date.parse(project.modified)) + of([3, 30]) * 1000);
    project.modified = `${later.toISOString().slice(0, 19)}Z`;
    writeFileSync(`${file}.new`, JSON.stringify(project));
    renameSync(`${file}.new`, file);
  }
  async function fullDisk() {
    if (!disk) return;
    const filler = path.join(disk, 'filler');
    try {
      for (let i = 0; ; i++)
        writeFileSync(filler, Buffer.alloc(i < 300 ? 65536 : 4096), { flag: 'a' });
    } catch {
      await wait(300);
    }
    rmSync(filler);
  }

  const pages = [page('left', 0), page('right', 1)];
  const writers = [pages[0].work, pages[1].work, assistant, looks, importer, writeSettings];
  const troubles = [kill, fewFiles, folderGone, copied, clockSetBack, disk ? fullDisk : null];

  // Whoever reads the file at any moment gets a whole one.
  let over = false;
  const reader = (async () => {
    while (!over) {
      let text = null;
      try {
        text = readFileSync(file, 'utf8');
      } catch (error) {
        assert.equal(error.code, 'ENOENT'); // while the folder is away
      }
      if (text !== null) JSON.parse(text);
      await wait(1);
    }
  })();

  const done = [];
  try {
    for (let round = 0; goOn(round); round++) {
      const trouble = troubles[round % troubles.length];
      const now = writers.filter(() => random() < 0.6);
      done.push([trouble?.name ?? 'calm', ...now.map((writer) => writer.name)].join('+'));
      await Promise.all([trouble?.(), ...now.map((writer) => writer())]);
      ledger.check(read());
    }
    // In the end everybody can save again, and all pages show what the file holds.
    for (let i = 0; i < 3; i++)
      for (const { S } of pages) {
        await S.guard();
        await S.flush();
      }
    ledger.check(read());
    for (const { S } of pages)
      assert.deepEqual([S.saveState, thingsOf(S.root)], ['saved', thingsOf(read())]);
    const kept = await programs[0].api('settings.get', { key: 'ui' });
    for (const [key, value] of settings) assert.equal(kept[key], value, 'a setting is lost');
    assert.equal((await programs[0].api('project.open', { id })).name, 'Film');
    assert.deepEqual(readdirSync(folder).filter((one) => one.endsWith('.bad')), []); // prettier-ignore
  } catch (error) {
    throw new Error(`seed ${seed}, after ${done.slice(-4).join(' | ')}: ${error.message}`, { cause: error }); // prettier-ignore
  } finally {
    over = true;
    await reader;
  }
  if (process.env.OVR_ATTACK) t.diagnostic(`${done.length} rounds; told: ${[...told].join(' ')}`);
}

const seconds = +(process.env.OVR_ATTACK ?? 0);
const first = +(process.env.OVR_SEED ?? 1);
test('what was answered as saved stays, whatever happens around it', async (t) => {
  const until = Date.now() + seconds * 1000;
  await attack(t, first, (round) => (seconds ? Date.now() < until : round < 6));
});
