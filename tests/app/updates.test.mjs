// An installed copy finds, proves and installs a new version; whatever is not signed stays outside.
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import path from 'node:path';
import test, { after, before } from 'node:test';
import { openBrowser, openPage } from '../support/browser.mjs';
import { program, root, startApp } from './harness.mjs';

const run = (command, ...args) =>
  execFileSync(command, args, { stdio: ['ignore', 'pipe', 'ignore'] });
const system = process.arch === 'arm64' ? 'linux-arm64' : 'linux-x64';
const archive = (version) => `Ovrel-${version}-${system}.tar.gz`;
const json = (file) => JSON.parse(readFileSync(file, 'utf8'));
let folder;
let server;
let files; // what the server offers: name → bytes
let release; // the feed's answer
let app;
const at = (...parts) => path.join(folder, ...parts);

/** An app folder as people install it, but without what it would download. */
function makeApp(place) {
  mkdirSync(path.join(place, 'bin'), { recursive: true });
  cpSync(program, path.join(place, 'bin/ovrel'));
  return place;
}

/** Offers a version whose archive is made by `pack(archive's path)`, signed unless told otherwise. */
function offer(version, { from = at('build'), says = version, change } = {}) {
  const out = mkdtempSync(at('release-'));
  run(path.join(root, 'tools/release.sh'), from, says, at('key.pem'), out);
  files = {};
  for (const name of readdirSync(out))
    files[name.replace(archive(says), archive(version))] = readFileSync(path.join(out, name));
  change?.(files, archive(version));
  const url = `http://127.0.0.1:${server.address().port}`;
  const assets = Object.entries(files).map(([name, { length }]) => ({
    name,
    size: length,
    browser_download_url: `${url}/${name}`,
  }));
  release = {
    tag_name: `v${version}`,
    body: '- Faster',
    assets,
    published_at: '2026-12-01T00:00:00Z',
  };
}

async function settled() {
  for (;;) {
    const status = await app.api('update.status');
    if (!['downloading', 'checking', 'installing'].includes(status.state)) return status;
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
}

before(async () => {
  folder = mkdtempSync(path.join(tmpdir(), 'ovrel-updates-'));
  run('openssl', 'genpkey', '-algorithm', 'ed25519', '-out', at('key.pem'));
  const key = run('openssl', 'pkey', '-in', at('key.pem'), '-pubout', '-outform', 'DER');
  const publicKey = key.subarray(-32).toString('base64');
  writeFileSync(at('update.json'), JSON.stringify({ repo: 'someone/ovrel', publicKey }));
  server = createServer((req, res) => {
    if (req.url === '/feed') return res.end(JSON.stringify(release));
    const bytes = files[req.url.slice(1)];
    return bytes ? res.end(bytes) : res.writeHead(404).end();
  });
  await new Promise((resolve) => server.listen(0, '127.0.0.1', resolve));
  makeApp(at('build'));
  writeFileSync(
    path.join(makeApp(at('apps/Ovrel')), 'app.json'),
    '{"id":"ovrel","version":"1.0.0"}',
  );
  // What an update leaves that is ended in the middle.
  for (const left of ['.Ovrel-update-4194305-1a2b', '..Ovrel-update-4194305-1a2b-3c'])
    mkdirSync(at(`apps/${left}`));
  mkdirSync(at('home'));
  app = await startApp({
    home: at('home'),
    program: at('apps/Ovrel/bin/ovrel'),
    env: {
      OVR_UPDATE_CONFIG: at('update.json'),
      OVR_UPDATE_FEED: `http://127.0.0.1:${server.address().port}/feed`,
    },
  });
});
after(async () => {
  await app.stop();
  server.closeAllConnections();
  server.close();
  rmSync(folder, { recursive: true, force: true });
});

test('what its publisher did not sign, or is not what it says, is never installed', async () => {
  const sign = (bytes) => {
    writeFileSync(at('text'), bytes);
    return run(
      'openssl',
      'pkeyutl',
      '-sign',
      '-rawin',
      '-inkey',
      at('key.pem'),
      '-in',
      at('text'),
    ).toString('base64');
  };
  const digest = (bytes) => {
    writeFileSync(at('text'), bytes);
    return run('sha256sum', at('text')).toString().slice(0, 64);
  };
  const two = at('two');
  makeApp(two);
  const cases = [
    [
      'a changed byte with a fitting digest',
      {
        change: (all, name) => {
          all[name] = Buffer.concat([all[name], Buffer.from('x')]);
          all[`${name}.sha256`] = Buffer.from(digest(all[name]));
        },
      },
    ],
    [
      'a signature over the text of the digest',
      {
        change: (all, name) => {
          all[`${name}.sig`] = Buffer.from(sign(digest(all[name])));
        },
      },
    ],
    ['no signature', { change: (all, name) => delete all[`${name}.sig`] }],
    ['an app of another version', { says: '1.0.5' }],
    [
      'a second entry beside the app',
      {
        change: (all, name) => {
          const place = mkdtempSync(at('odd-'));
          writeFileSync(path.join(place, 'more'), '');
          symlinkSync('/etc', path.join(place, 'Ovrel'));
          all[name] = run('tar', '-czf', '-', '-C', place, 'Ovrel', 'more');
          all[`${name}.sha256`] = Buffer.from(digest(all[name]));
          all[`${name}.sig`] = Buffer.from(sign(Buffer.from(digest(all[name]), 'hex')));
        },
      },
    ],
  ];
  for (const [why, how] of cases) {
    offer('1.1.0', how);
    assert.equal((await app.api('update.check')).state, 'available', why);
    await app.api('update.download');
    const { state, error } = await settled();
    assert.deepEqual([state, error], ['error', 'The download was damaged. Please try again.'], why);
    assert.ok(!existsSync(path.join(app.data, 'updates/new')), why);
  }
});

test('a person is told of a new version, and one click installs it', async (t) => {
  offer('1.1.0');
  await app.api('update.check');
  const browser = await openBrowser();
  t.after(() => browser.close());
  const page = await openPage(browser, app.url, { width: 1280, height: 800 });
  const box = page.locator('.upd-dialog');
  assert.match(
    await box.innerText(),
    /Ovrel 1.1.0 is ready. You have 1.0.0.\s+What is new\s+Faster/,
  );
  if (process.env.SHOT) await page.screenshot({ path: process.env.SHOT });
  await box.getByText('Update now').click();
  await box.getByText('The update is installed. Open Ovrel again to use it.').waitFor();
  assert.equal(json(at('apps/Ovrel/app.json')).version, '1.1.0');
  assert.match(readFileSync(at('apps/Ovrel/README.txt'), 'utf8'), /^apt install .* ffmpeg /m);
  const opened = await startApp({ program: at('apps/Ovrel/bin/ovrel') });
  assert.equal((await opened.api('app.status')).version, '1.1.0', 'what "About" tells');
  await opened.stop();
  assert.equal(await page.locator('.upd-badge').count(), 0);
});

test('a new version takes the place of the old one, which is kept', async () => {
  offer('1.2.0');
  const found = await app.api('update.check');
  assert.deepEqual(
    [found.state, found.latest.version, found.latest.notes],
    ['available', '1.2.0', '- Faster'],
  );
  await app.api('update.download');
  assert.deepEqual((({ state, canInstall }) => [state, canInstall])(await settled()), [
    'ready',
    true,
  ]);
  const installs = await Promise.allSettled([app.api('update.install'), app.api('update.install')]);
  assert.equal(installs.filter(({ status }) => status === 'fulfilled').length, 1);
  assert.equal((await settled()).state, 'upToDate');
  assert.equal(json(at('apps/Ovrel/app.json')).version, '1.2.0');
  assert.equal(json(path.join(app.data, 'updates/previous/Ovrel/app.json')).version, '1.1.0');
  assert.deepEqual(readdirSync(at('apps')), ['Ovrel']);
  assert.equal((await app.api('update.check')).state, 'upToDate');
});

test('a copy without a place for releases promises nothing', async () => {
  const plain = await startApp();
  const status = await plain.api('update.check');
  assert.deepEqual([status.configured, status.state], [false, 'none']);
  await plain.stop();
});
