// A checked download beside curl and sha256sum, and how quickly updates answer while work is under way.
//   node tests/bench/downloads.mjs
import { execFileSync, spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { startApp } from '../app/harness.mjs';
import { downloadServer, sha256 } from '../support/downloads.mjs';
import { inTurns, median, seconds, tell } from '../support/measure.mjs';

const folder = mkdtempSync(path.join(tmpdir(), 'ovrel-bench-'));
const at = (name) => path.join(folder, name);
const MB = 2 ** 20;

/** The most memory that a process has needed since the last call, in MB. */
function peak(pid) {
  const most = /VmHWM:\s+(\d+)/.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))[1] / 1024;
  writeFileSync(`/proc/${pid}/clear_refs`, '5');
  return most;
}

async function download() {
  const server = await downloadServer(folder);
  const big = Buffer.alloc(500 * MB, 'a film of many words');
  server.files = { '/big': big, '/small': big.subarray(0, MB) };
  const app = await startApp({ env: server.env });
  const sums = Object.fromEntries(
    Object.entries(server.files).map(([name, bytes]) => [name, sha256(bytes)]),
  );
  const get = async (name) => {
    server.list({ model: { url: server.url + name, sha256: sums[name] } });
    rmSync(path.join(app.data, 'models'), { recursive: true, force: true });
    const started = await app.api('app.setupMissing');
    const job = await app.job(started, { every: 5 });
    if (job.state !== 'done') throw new Error(job.error);
  };
  const run = (command, ...args) =>
    new Promise((resolve, reject) =>
      spawn(command, args, { stdio: 'ignore', env: { ...process.env, ...server.env } }).on(
        'exit',
        (code) => (code === 0 ? resolve() : reject(new Error(`${command}: ${code}`))),
      ),
    );
  const plain = async () => {
    await run('curl', '-s', '-o', at('copy'), `${server.url}/big`);
    await run('sha256sum', at('copy'));
    rmSync(at('copy'));
  };
  try {
    await get('/small');
    peak(app.pid);
    await get('/small');
    const small = peak(app.pid);
    const [ours, theirs] = await inTurns(3, () => get('/big'), plain);
    const most = peak(app.pid);
    tell('a download of 500 MB beside curl and sha256sum', ours / theirs, 1.3);
    tell('its memory beside that of 1 MB', most / small, 1.1);
  } finally {
    await app.stop();
    server.close();
  }
}

async function status() {
  const openssl = (...args) =>
    execFileSync('openssl', args, { stdio: ['ignore', 'pipe', 'ignore'] });
  openssl('genpkey', '-algorithm', 'ed25519', '-out', at('key.pem'));
  const key = openssl('pkey', '-in', at('key.pem'), '-pubout', '-outform', 'DER');
  const publicKey = key.subarray(-32).toString('base64');
  writeFileSync(at('update.json'), JSON.stringify({ publicKey }));
  const digest = sha256('never whole');
  writeFileSync(at('digest'), Buffer.from(digest, 'hex'));
  const sign = ['pkeyutl', '-sign', '-rawin', '-inkey', at('key.pem'), '-in', at('digest')];
  const signature = openssl(...sign).toString('base64');

  const system = process.arch === 'arm64' ? 'linux-arm64' : 'linux-x64';
  const name = `Ovrel-9.0.0-${system}.tar.gz`;
  let silent = false;
  const server = createServer((request, response) => {
    const url = `http://${request.headers.host}/`;
    const asset = (file) => ({ name: file, size: 99 * MB, browser_download_url: url + file });
    const assets = [name, `${name}.sha256`, `${name}.sig`].map(asset);
    if (request.url.endsWith('.sha256')) response.end(digest);
    else if (request.url.endsWith('.sig')) response.end(signature);
    else if (request.url === `/${name}`) response.write('the beginning');
    else if (!silent) response.end(JSON.stringify({ tag_name: 'v9.0.0', assets }));
  });
  await new Promise((resolve) => server.listen(0, '127.0.0.1', resolve));
  const feed = `http://127.0.0.1:${server.address().port}/feed`;
  const app = await startApp({
    env: { OVR_UPDATE_CONFIG: at('update.json'), OVR_UPDATE_FEED: feed },
  });
  const times = async (state) => {
    const list = [];
    for (let i = 0; i < 300; i++) {
      list.push(
        await seconds(async () => {
          const now = (await app.api('update.status')).state;
          if (now !== state) throw new Error(`${now} instead of ${state}`);
        }),
      );
    }
    return median(list);
  };
  try {
    await app.api('update.check');
    await times('available');
    const rest = await times('available');
    await app.api('update.download');
    tell(
      'update.status during a download beside one at rest',
      (await times('downloading')) / rest,
      2,
    );
    await app.api('update.cancel');
    silent = true;
    const check = app.api('update.check');
    await new Promise((resolve) => setTimeout(resolve, 200));
    tell('update.status during a check beside one at rest', (await times('checking')) / rest, 2);
    server.closeAllConnections();
    await check;
  } finally {
    await app.stop();
    server.closeAllConnections();
    server.close();
  }
}

try {
  await status();
  await download();
} finally {
  rmSync(folder, { recursive: true, force: true });
}
