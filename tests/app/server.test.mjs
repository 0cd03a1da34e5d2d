// The one door of the program: who is let in, and how files come out.
import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import {
  mkdirSync,
  readFileSync,
  readdirSync,
  readlinkSync,
  statSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { request } from 'node:http';
import { connect } from 'node:net';
import path from 'node:path';
import { after, before, test } from 'node:test';
import { startApp } from './harness.mjs';

const BODY_LIMIT = 64 * 1024 * 1024;
const SIX_GB = 6 * 1024 ** 3;

let app;
let port;
before(async () => {
  app = await startApp({ env: { OVR_TOKEN: 'tok' } });
  port = Number(new URL(app.url).port);
});
after(() => app.stop());

/** Sends exactly this path and these headers, which `fetch` would tidy up. */
const send = (path, { method = 'GET', headers = {}, body } = {}) =>
  new Promise((resolve, reject) => {
    const options = { host: '127.0.0.1', port, path, method, headers };
    const sent = request(options, (response) => {
      const pieces = [];
      response.on('data', (piece) => pieces.push(piece));
      response.on('error', reject);
      response.on('end', () =>
        resolve({
          status: response.statusCode,
          headers: response.headers,
          text: Buffer.concat(pieces).toString(),
        }),
      );
    });
    sent.on('error', reject);
    sent.end(body);
  });

/** A file that some project holds; answers its path behind the token. */
function plant(media, name, make) {
  const file = path.join(app.home, name);
  const cache = path.join(app.projects, 'p-t/cache', media);
  writeFileSync(file, '');
  make(file);
  mkdirSync(cache, { recursive: true });
  writeFileSync(path.join(app.projects, 'p-t/project.json'), '{"id":"p-t"}');
  const meta = { id: media, kind: 'video', name, path: file, duration: 9, hasAudio: true };
  writeFileSync(path.join(cache, 'meta.json'), JSON.stringify(meta));
  return `/tok/media/p-t/${media}/source`;
}

/** The most memory that the program has held so far, in megabytes. */
const peakMemory = () =>
  /VmHWM:\s+(\d+)/.exec(readFileSync(`/proc/${app.pid}/status`, 'utf8'))[1] / 1024;

const post = { method: 'POST', body: '{}' };
for (const [why, path, options, status, text] of [
  ['the page needs no slash', '/tok', {}, 200, /<title>Ovrel/],
  ['a query plays no part', '/tok/?v=2', {}, 200, /<title>Ovrel/],
  ['a request', '/tok/api/jobs.running', post, 200, /^\{"data":\[\],"ok":true\}$/],
  ['a name is another host', '/tok/', { headers: { Host: 'localhost:1' } }, 403, /^Forbidden$/],
  [
    'a page of another site',
    '/tok/api/jobs.running',
    { ...post, headers: { Origin: 'http://127.0.0.1:1' } },
    403,
    /^Forbidden$/,
  ],
  ['a wrong token', '/toc/', {}, 404, /^Not found$/],
  ['no token', '/favicon.ico', {}, 404, /^Not found$/],
  ['requests are posted', '/tok/api/jobs.get', {}, 405, /^Use POST$/],
  ['files are not', '/tok/index.html', post, 405, /^Method not allowed$/],
  ['a way up, encoded', '/tok/js/%2e%2e/x', {}, 400, /^Bad path$/],
  ['no hexadecimal digits', '/tok/js/%zz', {}, 400, /^Bad path$/],
  ['a cut-off code', '/tok/js/a%2', {}, 400, /^Bad path$/],
  ['bytes that are not UTF-8', '/tok/js/%ff', {}, 400, /^Bad path$/],
  ['a zero byte', '/tok/js/a%00.js', {}, 400, /^Bad path$/],
  ['a hidden file', '/tok/.git/config', {}, 400, /^Bad path$/],
  ['cleaned sound may be hidden', '/tok/media/p-1/m-1/.clean/x.mp4', {}, 404, /^Not found$/],
  ['but only at its place', '/tok/media/p-1/.clean/a/b', {}, 400, /^Bad path$/],
  ['a route never falls through to the page', '/tok/hf/index.html', {}, 404, /^Not found$/],
])
  test(`door: ${why}`, async () => {
    const answer = await send(path, options);
    assert.equal(answer.status, status);
    assert.match(answer.text, text);
  });

test('the log tells of refusals and never holds the token', async () => {
  for (const path of ['/tok', '/tok/a', '//tok/a?tok'])
    await send(path, { headers: { Host: 'elsewhere' } });
  const log = readFileSync(path.join(app.home, 'Library/Logs/Ovrel.log'), 'utf8');
  assert.match(log, /refused a GET request for \/<token> \(403\)/);
  assert.match(log, /refused a GET request for \/favicon\.ico \(404\)/);
  assert.doesNotMatch(log, /refused.*\/tok\b/);
});

test('ranges of a file', async () => {
  const file = plant('m10', 'Clip.MP4', (name) => writeFileSync(name, '0123456789'));
  for (const [range, status, text, where] of [
    [undefined, 200, '0123456789'],
    ['bytes=0-', 206, '0123456789', 'bytes 0-9/10'],
    ['bytes=5-100', 206, '56789', 'bytes 5-9/10'],
    [' bytes= 2 - 3 ', 206, '23', 'bytes 2-3/10'],
    ['bytes=-3', 206, '789', 'bytes 7-9/10'],
    ['bytes=-30', 206, '0123456789', 'bytes 0-9/10'],
    ['bytes=0-1,4-5', 200, '0123456789'],
    ['items=0-1', 200, '0123456789'],
    ['bytes=10-', 416, 'Range not satisfiable', 'bytes */10'],
    ['bytes=-0', 416, 'Range not satisfiable', 'bytes */10'],
    ['bytes=5-2', 416, 'Range not satisfiable', 'bytes */10'],
    ['bytes=abc', 416, 'Range not satisfiable', 'bytes */10'],
    ['bytes=99999999999999999999-', 416, 'Range not satisfiable', 'bytes */10'],
  ]) {
    const headers = range ? { Range: range } : {};
    const answer = await send(file, { headers });
    const got = [answer.status, answer.text, answer.headers['content-range']];
    assert.deepEqual(got, [status, text, where], `Range: ${range}`);
    if (status !== 416) assert.equal(answer.headers['content-type'], 'video/mp4');
    const head = await send(file, { headers, method: 'HEAD' });
    assert.deepEqual(
      [head.status, head.text, head.headers['content-length']],
      [status, '', String(text.length)],
      `HEAD, Range: ${range}`,
    );
  }
});

test('a picture is the same video without sound, whichever way it is fetched', async () => {
  const run = (program, ...args) => spawnSync(program, ['-v', 'error', ...args]).stdout;
  const inputs = ['-f', 'lavfi', '-i', 'testsrc=s=64x64:d=1', '-f', 'lavfi', '-i', 'sine=d=1'];
  for (const [name, ...form] of [
    ['first.mp4', '-movflags', '+faststart'],
    ['last.mp4'],
    ['a.webm', '-c:v', 'libvpx', '-c:a', 'libopus'],
  ]) {
    const file = plant(`s-${name[0]}`, name, (out) => run('ffmpeg', ...inputs, ...form, '-y', out));
    const url = `http://127.0.0.1:${port}${file}/picture`;
    const kinds = run('ffprobe', '-show_entries', 'stream=codec_type', '-of', 'csv=p=0', url);
    assert.equal(String(kinds).trim(), 'video', name);
    const pictures = (from) => run('ffmpeg', '-i', from, '-map', '0:v', '-f', 'framemd5', '-');
    assert.deepEqual(pictures(url), pictures(path.join(app.home, name)), name);

    const whole = Buffer.from(await (await fetch(url)).arrayBuffer());
    assert.equal(whole.length, statSync(path.join(app.home, name)).size);
    const at = whole.indexOf('free', whole.indexOf('moov'));
    for (const from of name === 'a.webm' ? [] : [at - 2, at + 1, at + 3]) {
      const headers = { Range: `bytes=${from}-${from + 3}` };
      const part = Buffer.from(await (await fetch(url, { headers })).arrayBuffer());
      assert.deepEqual(part, whole.subarray(from, from + 4), `${name} from ${from}`);
    }
  }
});

test('a file of 6 GB is streamed, never held', async () => {
  const file = plant('big', 'a.mp4', (name) => truncateSync(name, SIX_GB));
  const last = await send(file, { headers: { Range: `bytes=${SIX_GB - 1}-` } });
  assert.deepEqual([last.status, last.text], [206, '\0']);
  const before = peakMemory();
  const response = await fetch(`${app.url}media/p-t/big/source`, {
    headers: { Range: `bytes=${SIX_GB - 256 * 1024 ** 2}-` },
  });
  let bytes = 0;
  for await (const piece of response.body) bytes += piece.length;
  assert.equal(bytes, 256 * 1024 ** 2);
  assert.ok(peakMemory() - before < 32, `${peakMemory()} MB after ${before} MB`);
});

test('a body of 64 MiB passes, one more byte does not, and both get their answer', async () => {
  const body = Buffer.alloc(BODY_LIMIT + 1, ' ');
  const sent = { method: 'POST', headers: { 'Content-Type': 'application/json' } };
  const largest = await send('/tok/api/jobs.running', { ...sent, body: body.subarray(1) });
  assert.equal(largest.text, '{"data":[],"ok":true}');
  const length = { method: 'POST', body };
  const chunks = { ...length, headers: { 'Transfer-Encoding': 'chunked' } };
  for (const options of [length, chunks]) {
    const answer = await send('/tok/api/jobs.running', options);
    assert.deepEqual([answer.status, answer.text], [413, 'Too large']);
  }
});

/** A raw connection that gathers all that arrives, until the other side closes it. */
function talk(...texts) {
  const socket = connect(port, '127.0.0.1');
  let received = '';
  socket.on('data', (piece) => (received += piece));
  for (const text of texts) socket.write(text.replaceAll('\n', '\r\n'));
  const ended = new Promise((resolve, reject) => {
    socket.on('end', () => resolve(received));
    socket.on('error', reject);
  });
  return { socket, ended, heard: () => received };
}

test('one connection carries many requests, also when they arrive together', async () => {
  const ask = (more = '') =>
    `POST /tok/api/jobs.running HTTP/1.1\nHost: 127.0.0.1:${port}\n${more}Content-Length: 2\n\n{}`;
  const text = await talk(ask() + ask(), ask('Connection: close\n')).ended;
  assert.equal(text.match(/HTTP\/1\.1 200 OK/g).length, 3);
});

test('a client that waits for leave to send its body gets it', async () => {
  const client = talk(
    `POST /tok/api/jobs.running HTTP/1.1\nHost: 127.0.0.1:${port}\nConnection: close\n` +
      'Expect: 100-continue\nContent-Length: 2\n\n',
  );
  while (!client.heard().includes('\r\n\r\n')) await new Promise((next) => setTimeout(next, 5));
  assert.match(client.heard(), /^HTTP\/1\.1 100 Continue\r\n\r\n$/);
  client.socket.write('{}');
  assert.match(await client.ended, /200 OK[^]*\{"data":\[\],"ok":true\}$/);
});

test('clients that stall or vanish hold up nobody', async () => {
  plant('stalled', 'b.mp4', (name) => truncateSync(name, SIX_GB));
  const head = `GET /tok/media/p-t/stalled/source HTTP/1.1\nHost: 127.0.0.1:${port}\n`;
  const clients = [];
  for (let i = 0; i < 50; i++) {
    const client = talk(head + (i % 2 ? '\n' : ''));
    client.ended.catch(() => {});
    client.socket.once('data', () => client.socket.pause());
    clients.push(client);
  }
  assert.deepEqual(await app.api('jobs.running'), []);

  // What a child inherits keeps connections open, and files busy, long after their end.
  const proc = `/proc/${app.pid}`;
  const inherited = readdirSync(`${proc}/fd`).filter((fd) => {
    if (fd < 3 || !/^socket:|\.mp4$/.test(readlinkSync(`${proc}/fd/${fd}`))) return false;
    const flags = /flags:\s+(\d+)/.exec(readFileSync(`${proc}/fdinfo/${fd}`, 'utf8'))[1];
    return !(parseInt(flags, 8) & 0o2000000);
  });
  assert.deepEqual(inherited, []);

  for (const client of clients) client.socket.resetAndDestroy();
  assert.deepEqual(await app.api('jobs.running'), []);
});

test('a folder in place of the built-in page is read anew, and never left', async () => {
  const ui = path.join(app.home, 'ui');
  const stage = path.join(ui, 'stage');
  mkdirSync(stage, { recursive: true });
  writeFileSync(path.join(stage, 'model.js'), 'export {};');
  writeFileSync(path.join(app.home, 'secret.js'), 'secret');
  symlinkSync(path.join(app.home, 'secret.js'), path.join(ui, 'link.js'));
  const other = await startApp({ env: { OVR_UI_DIR: ui, OVR_STAGE_DIR: stage } });
  try {
    const get = async (name) => {
      const response = await other.get(name);
      return [response.status, await response.text()];
    };
    assert.match((await get(''))[1], /The editor screen is not built yet/);
    assert.deepEqual(await get('link.js'), [404, 'Not found']);
    assert.deepEqual(await get('stage/model.js'), [200, 'export {};']);
    writeFileSync(path.join(stage, 'model.js'), 'export const a = 1;');
    assert.deepEqual(await get('stage/model.js'), [200, 'export const a = 1;']);
    const log = readFileSync(path.join(other.home, 'Library/Logs/Ovrel.log'), 'utf8');
    assert.match(log, /wrote 0 stage file\(s\)/);
  } finally {
    await other.stop();
  }
});
