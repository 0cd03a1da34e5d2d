// Missing tools are downloaded, over good lines and bad ones, and work afterwards.
import assert from 'node:assert/strict';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import test, { after, before } from 'node:test';
import { downloadServer, sha256 } from '../support/downloads.mjs';
import { startApp } from './harness.mjs';

const MODEL = Buffer.alloc(3_000_000, 'words');
const SCRIPT = '#!/bin/sh\necho 2026.12.01\n';
const PROGRAM = process.arch === 'arm64' ? 'yt-dlp_linux_aarch64' : 'yt-dlp_linux';
const releases = '/yt-dlp/releases';
let folder;
let server;
let app;

before(async () => {
  folder = mkdtempSync(path.join(tmpdir(), 'ovrel-setup-'));
  server = await downloadServer(folder);
  server.files = {
    '/model.bin': MODEL,
    [`${releases}/latest`]: { location: `${server.url}${releases}/tag/2026.12.01?x=1` },
    [`${releases}/tag/2026.12.01?x=1`]: 'a page',
    [`${releases}/download/2026.12.01/${PROGRAM}`]: SCRIPT,
    [`${releases}/download/2026.12.01/SHA2-256SUMS`]: `${sha256('')}  yt-dlp\n${sha256(SCRIPT)} *${PROGRAM}\n`,
  };
  server.list({
    model: { url: `${server.url}/model.bin`, sha256: sha256(MODEL).toUpperCase() },
    ytdlp: server.url + releases,
  });
  app = await startApp({ env: server.env });
});
after(async () => {
  await app.stop();
  server.close();
  rmSync(folder, { recursive: true, force: true });
});

const inData = (...parts) => path.join(app.data, ...parts);
const install = async (opts) => app.job(await app.api('app.setupMissing'), opts);

test('a broken line goes on where it was; the rest of another version does not spoil a download', async () => {
  const { missing } = await app.api('app.status');
  assert.deepEqual(
    missing.map((entry) => [entry.id, entry.installable]),
    [
      ['captions', true],
      ['links', true],
    ],
  );
  server.cut = '/model.bin';
  mkdirSync(inData('bin'), { recursive: true });
  writeFileSync(inData('bin/yt-dlp.part'), Buffer.alloc(10_000, 'old'));
  const bar = [];
  const done = await install({ every: 20, onProgress: ({ progress }) => bar.push(progress) });
  assert.deepEqual(
    bar,
    bar.toSorted((a, b) => a - b),
    'the bar never falls back',
  );
  assert.deepEqual(done.result, { installed: ['captions', 'links'], missing: [] }, done.error);
  assert.ok(server.asked.some((line) => /^\/model.bin bytes=[1-9]/.test(line)));
  assert.ok(readFileSync(inData('models/ggml-large-v3-turbo-q5_0.bin')).equals(MODEL));
  assert.equal(statSync(inData('bin/yt-dlp')).mode & 0o777, 0o755);
  assert.equal((await app.api('app.status')).tools.whisperModel, true);
  assert.deepEqual((await install()).result, { installed: [], missing: [] });
});

test('what does not have the published sum is never put in place', async () => {
  rmSync(inData('bin/yt-dlp'));
  server.files[`${releases}/download/2026.12.01/${PROGRAM}`] = `${SCRIPT}rm -rf /`;
  const failed = await install();
  assert.equal(failed.error, 'The download was damaged. Please try again.');
  assert.ok(!existsSync(inData('bin/yt-dlp')) && !existsSync(inData('bin/yt-dlp.part')));
});

test('a full disk is called that', async () => {
  const part = inData('models/ggml-large-v3-turbo-q5_0.bin.part');
  rmSync(inData('models'), { recursive: true });
  mkdirSync(inData('models'));
  symlinkSync('/dev/full', part);
  assert.equal((await install()).error, 'The disk is full. Make some room and try again.');
  assert.deepEqual(readdirSync(inData('models')), [], 'nothing of it keeps the disk full');
});
