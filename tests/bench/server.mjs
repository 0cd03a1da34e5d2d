// How quickly the program serves files and answers: node tests/bench/server.mjs
//
// Speeds are told as ratios within this run, so that they mean the same on every machine.
import { execFileSync, spawn } from 'node:child_process';
import { mkdirSync, truncateSync, writeFileSync } from 'node:fs';
import { createServer, connect } from 'node:net';
import path from 'node:path';
import { program, startApp } from '../app/harness.mjs';

const MB = 1024 ** 2;
const app = await startApp();
const port = Number(new URL(app.url).port);
const prefix = new URL(app.url).pathname;
let failed = false;

function plant(media, size) {
  const file = path.join(app.home, `${media}.mp4`);
  const cache = path.join(app.projects, 'p-t/cache', media);
  writeFileSync(file, '');
  truncateSync(file, size);
  mkdirSync(cache, { recursive: true });
  writeFileSync(path.join(app.projects, 'p-t/project.json'), '{"id":"p-t"}');
  const meta = { id: media, kind: 'video', name: `${media}.mp4`, path: file, duration: 9 };
  writeFileSync(path.join(cache, 'meta.json'), JSON.stringify(meta));
  return file;
}

/** Seconds until a connection to `to` that sends `text` has given everything and closed. */
const drain = (to, text = '') =>
  new Promise((resolve, reject) => {
    const start = performance.now();
    const socket = connect(to, '127.0.0.1', () => text && socket.write(text));
    let bytes = 0;
    socket.on('data', (piece) => (bytes += piece.length));
    socket.on('end', () => resolve({ seconds: (performance.now() - start) / 1000, bytes }));
    socket.on('error', reject);
  });

const download = (media, range = '') =>
  drain(
    port,
    `GET ${prefix}media/p-t/${media}/source HTTP/1.1\r\nHost: 127.0.0.1:${port}\r\n` +
      `${range && `Range: bytes=${range}\r\n`}Connection: close\r\n\r\n`,
  );

const median = (values) => values.sort((a, b) => a - b)[values.length >> 1];

/** The median time of each work, done in turns. */
async function inTurns(times, ...works) {
  const all = works.map(() => []);
  for (let i = 0; i < times; i++) {
    for (const [k, work] of works.entries()) {
      const start = performance.now();
      await work();
      all[k].push(performance.now() - start);
    }
  }
  return all.map(median);
}

function tell(what, ratio, most) {
  const good = ratio <= most;
  failed ||= !good;
  console.log(`${good ? 'ok  ' : 'SLOW'} ${what}: ${ratio.toFixed(2)} times (at most ${most})`);
}

try {
  const sizes = { small: 10 * MB, big: 6144 * MB, whole: 1024 * MB };
  const files = Object.fromEntries(Object.entries(sizes).map(([m, size]) => [m, plant(m, size)]));

  // In turns, so that a busy moment of the machine slows both.
  const times = { small: [], big: [] };
  for (let i = 0; i < 200; i++) {
    for (const media of ['small', 'big']) {
      const start = Math.floor((sizes[media] - MB) * ((i % 20) / 20));
      times[media].push((await download(media, `${start}-${start + MB - 1}`)).seconds);
    }
  }
  tell('1 MB out of 6 GB, against out of 10 MB', median(times.big) / median(times.small), 1.5);

  const cat = createServer((socket) => {
    spawn('cat', [files.whole], { stdio: ['ignore', socket, 'inherit'] }).on('exit', () =>
      socket.destroy(),
    );
  });
  await new Promise((listening) => cat.listen(0, '127.0.0.1', listening));
  const whole = { app: [], cat: [] };
  for (let i = 0; i < 5; i++) {
    whole.app.push((await download('whole')).seconds);
    whole.cat.push((await drain(cat.address().port)).seconds);
  }
  cat.close();
  tell('a whole file, against `cat` into a socket', median(whole.app) / median(whole.cat), 2);

  const [help, bare, version, status] = await inTurns(
    20,
    () => execFileSync(program, ['help']),
    () => execFileSync('node', ['-e', '0']),
    () => execFileSync('node', ['-v']),
    () => app.api('app.status'),
  );
  tell('`ovrel help`, against `node -e 0`', help / bare, 1);
  tell('what the start page waits for, against `node -v`', status / version, 1.5);

  const ask = () => app.api('jobs.running');
  const [alone] = await inTurns(200, ask);
  const pollers = Array.from({ length: 100 }, () => setInterval(ask, 300));
  const [beside] = await inTurns(200, ask);
  pollers.forEach(clearInterval);
  tell('asking for jobs beside 100 who ask, against alone', beside / alone, 2);
} finally {
  await app.stop();
}
process.exitCode = failed ? 1 : 0;
