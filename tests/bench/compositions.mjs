// How quickly compositions are listed, opened and changed: node tests/bench/compositions.mjs
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { startApp } from '../app/harness.mjs';
import { inTurns, seconds, tell } from '../support/measure.mjs';

const MB = 1024 ** 2;
const app = await startApp();

async function add(name, page) {
  const folder = path.join(app.home, name);
  mkdirSync(folder, { recursive: true });
  writeFileSync(path.join(folder, 'index.html'), page);
  return (await app.api('hf.add', { path: folder })).id;
}

const words = (count) =>
  `<div data-composition-id="main" data-duration="9999"><div data-ovr-group="caption" id="g">${Array.from(
    { length: count },
    (_, n) => `
<span class="ovr-word" id="w${n}" style="font-size: 90px"><span class="ovr-t">word ${n}</span></span>
<div class="ovr-block clip" data-for="w${n}" data-start="${n}" data-duration="0.9" data-track-index="1"></div>`,
  ).join('')}</div></div>`;

const edit = (id, n, size) =>
  app.api('hf.edit', { id, edits: [{ target: `w${n}`, set: { fontSize: size } }] });
/** Memory that the program uses itself, in bytes. */
const memory = () =>
  1024 * Number(/^RssAnon:\s+(\d+)/m.exec(readFileSync(`/proc/${app.pid}/status`, 'utf8'))[1]);

try {
  const small = await add('small', words(2000));
  const large = await add('large', words(4000));
  let size = 100;
  const [two, four] = await inTurns(
    15,
    () => edit(small, 7, size++),
    () => edit(large, 7, size++),
  );
  tell('an edit among 4,000 words, against 2,000', four / two, 2.5);

  const many = Array.from({ length: 300 }, (_, n) => n);
  const single = await seconds(async () => {
    for (const n of many) await edit(small, n, 50);
  });
  const together = await seconds(() =>
    app.api('hf.edit', {
      id: small,
      edits: many.map((n) => ({ target: `w${n}`, set: { fontSize: 60 } })),
    }),
  );
  tell('300 words in one request, against 300 requests', together / single, 0.6);

  const open = (id) => app.api('hf.open', { id });
  const amps = [await add('amps1', '&'.repeat(MB)), await add('amps2', '&'.repeat(2 * MB))];
  const [one, double] = await inTurns(9, ...amps.map((id) => () => open(id)));
  tell('opening 2 MB of "&", against 1 MB', double / one, 2.5);

  const megabyte = words(5000).padEnd(MB);
  for (let n = 0; n < 200; n++) await add(`many/${n}`, `${megabyte}${n}`);
  const fresh = await startApp({ home: app.home });
  const first = await seconds(() => fresh.api('hf.list'));
  const [again] = await inTurns(9, () => fresh.api('hf.list'));
  await fresh.stop();
  tell('the second list of 200 compositions, against the first', again / first, 0.05);

  const huge = await add('huge', `${words(10)}<!--${'x'.repeat(20 * MB)}-->`);
  await open(huge);
  const before = memory();
  for (let n = 0; n < 100; n++) await edit(huge, n % 10, 200 + n);
  tell('memory of 100 steps on a page of 20 MB', (memory() - before) / (20 * MB), 2, 'pages');
} finally {
  await app.stop();
}
