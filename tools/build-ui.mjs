// Assembles the page as the program serves it: node tools/build-ui.mjs <build folder>
//
// <build folder>/ui holds the files of ui/ and everything that is generated for them. The same
// files go into the program: ui.bin has their bytes, ui_tree.cpp their names and places.
import { spawnSync } from 'node:child_process';
import {
  cpSync,
  existsSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
} from 'node:fs';
import { writeFileSync } from 'node:fs';
import { dirname, join, relative, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

const ROOT = join(dirname(fileURLToPath(import.meta.url)), '..');

/** Generated parts of the tree: the tool that makes them, and where it writes. */
const MAKERS = [
  ['build-icons.mjs', '.'],
  ['build-fonts.mjs', 'stage/fonts'],
  ['build-logo.mjs', 'img'],
];

const filesBelow = (dir) =>
  readdirSync(dir, { withFileTypes: true }).flatMap((entry) => {
    if (entry.name.startsWith('.')) return [];
    const path = join(dir, entry.name);
    return entry.isDirectory() ? filesBelow(path) : [path];
  });

/** Made beside the tree that a running program may be serving, then put in its place. */
function assemble(tree) {
  const fresh = `${tree}.new`;
  const old = `${tree}.old`;
  rmSync(fresh, { recursive: true, force: true });
  rmSync(old, { recursive: true, force: true });
  mkdirSync(fresh, { recursive: true });
  cpSync(join(ROOT, 'ui'), fresh, { recursive: true });
  for (const [tool, place] of MAKERS) {
    const script = join(ROOT, 'tools', tool);
    if (!existsSync(script)) continue;
    const { status } = spawnSync(process.execPath, [script, join(fresh, place)], {
      stdio: 'inherit',
    });
    if (status !== 0) process.exit(1);
  }
  if (existsSync(tree)) renameSync(tree, old);
  renameSync(fresh, tree);
  rmSync(old, { recursive: true, force: true });
}

/** One file with all bytes, and a C++ table of the stretches that belong to each path. */
function embed(tree, build) {
  const files = filesBelow(tree)
    .map((path) => ({ name: relative(tree, path), bytes: readFileSync(path) }))
    .sort((a, b) => Buffer.compare(Buffer.from(a.name), Buffer.from(b.name)));
  let offset = 0;
  const rows = files.map(({ name, bytes }) => {
    const row = `    {${JSON.stringify(name)}, {ovr_ui_bytes + ${offset}, ${bytes.length}}},`;
    offset += bytes.length;
    return row;
  });
  const blob = join(build, 'ui.bin');
  writeFileSync(blob, Buffer.concat(files.map((file) => file.bytes)));
  writeFileSync(
    join(build, 'ui_tree.cpp'),
    `// Made by tools/build-ui.mjs.
#include "app/server/ui_tree.h"

asm(".section .rodata\\n.global ovr_ui_bytes\\novr_ui_bytes:\\n.incbin " ${JSON.stringify(JSON.stringify(blob))} "\\n.byte 0\\n.previous\\n");
extern "C" const char ovr_ui_bytes[];

namespace ovr {

std::span<const UiFile> ui_files() {
  static const UiFile files[] = {
${rows.join('\n')}
  };
  return files;
}

}  // namespace ovr
`,
  );
}

const build = process.argv[2];
if (!build) throw new Error('Say where to build: node tools/build-ui.mjs <build folder>');
const tree = join(resolve(build), 'ui');
assemble(tree);
embed(tree, resolve(build));
