// The fonts that films have in the place of those that a page asks for:
//
//   node page-fonts.mjs <render engine folder> <page text>
//
// It prints one JSON line, {"ok": true, "css"} with the rules that load them, or {"ok": false, "error"}.
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

const [engine, text] = process.argv.slice(2);
const SHEET = /<style data-hyperframes-deterministic-fonts[^>]*>([^]*?)<\/style>/;

let answer;
try {
  const dist = join(engine, 'node_modules/hyperframes/dist');
  // The renderer's parts have names that change with their content.
  const part = readdirSync(dist).find((name) => /^deterministicFonts-\w+\.js$/.test(name));
  const { injectDeterministicFontFaces } = await import(pathToFileURL(join(dist, part)).href);
  const page = await injectDeterministicFontFaces(text);
  answer = { ok: true, css: SHEET.exec(page)?.[1] ?? '' };
} catch (error) {
  answer = { ok: false, error: error.message };
}
process.stdout.write(`${JSON.stringify(answer)}\n`, () => process.exit(0));
