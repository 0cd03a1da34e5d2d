// A download server as the tools' own ones are: HTTPS with ranges, and bad lines when asked for.
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:https';
import path from 'node:path';

export const sha256 = (bytes) => createHash('sha256').update(bytes).digest('hex');

/**
 * Answers {url, files, asked, cut, list, env, close}. `files` maps paths to bytes, or to
 * {location} for a redirect; `cut` names a path that breaks off at half once; `list` writes the
 * program's list of addresses, and `env` leads the program to it.
 */
export async function downloadServer(folder) {
  const at = (name) => path.join(folder, name);
  const request = [
    'req',
    '-x509',
    '-newkey',
    'rsa:2048',
    '-nodes',
    '-days',
    '9',
    '-subj',
    '/CN=test',
  ];
  execFileSync(
    'openssl',
    [
      ...request,
      '-addext',
      'subjectAltName=IP:127.0.0.1',
      '-keyout',
      at('key.pem'),
      '-out',
      at('cert.pem'),
    ],
    { stdio: 'ignore' },
  );
  const self = { files: {}, asked: [], cut: null };
  const server = createServer(
    { key: readFileSync(at('key.pem')), cert: readFileSync(at('cert.pem')) },
    (req, res) => {
      self.asked.push(`${req.url} ${req.headers.range ?? ''}`.trim());
      const file = self.files[req.url];
      if (!file) return res.writeHead(404).end();
      if (file.location) return res.writeHead(302, { location: file.location }).end();
      const bytes = Buffer.isBuffer(file) ? file : Buffer.from(file);
      const from = Number(/bytes=(\d+)-/.exec(req.headers.range ?? '')?.[1] ?? 0);
      if (from && from >= bytes.length) return res.writeHead(416).end();
      const length = bytes.length - from;
      res.writeHead(from ? 206 : 200, {
        'content-length': length,
        ...(from && { 'content-range': `bytes ${from}-${bytes.length - 1}/${bytes.length}` }),
      });
      if (req.method === 'HEAD') return res.end();
      const half = from + length / 2;
      if (self.cut === req.url) {
        self.cut = null;
        return res.write(bytes.subarray(from, half), () => res.destroy());
      }
      if (!from) return res.end(bytes);
      // The rest comes slowly enough to be seen.
      res.write(bytes.subarray(from, half));
      return setTimeout(() => res.end(bytes.subarray(half)), 300);
    },
  );
  await new Promise((resolve) => server.listen(0, '127.0.0.1', resolve));
  self.url = `https://127.0.0.1:${server.address().port}`;
  self.list = (addresses) => writeFileSync(at('downloads.json'), JSON.stringify(addresses));
  self.env = { OVR_DOWNLOADS: at('downloads.json'), CURL_CA_BUNDLE: at('cert.pem') };
  self.close = () => {
    server.closeAllConnections();
    server.close();
  };
  return self;
}
