// What connecting assistants costs: their catalogue beside a bare Node.js, and a large settings file
// beside reading it once.
//   node tests/bench/assistants.mjs
import { execFileSync } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { program, root, startApp } from '../app/harness.mjs';
import { inTurns, tell } from '../support/measure.mjs';

const app = await startApp();
try {
  const node = path.resolve(path.dirname(program), '../Resources/bin/node');
  const stage = path.join(root, 'ui/stage');
  const imports = "import './keyframes.js'; import './model.js';";
  const bare = () =>
    execFileSync(node, ['--input-type=module', '-e', imports], { cwd: stage, stdio: 'ignore' });
  await app.api('agent.catalog');
  const [catalogue, alone] = await inTurns(15, () => app.api('agent.catalog'), bare);
  tell('agent.catalog beside a bare Node.js with its modules', catalogue / alone, 1.5);

  // It keeps the person's history.
  const history = Array.from({ length: 100_000 }, (_, i) => ({ display: `${i} `.repeat(30) }));
  const file = path.join(app.home, '.claude.json');
  const entry = { ovrel: { command: program, args: ['mcp'] } };
  writeFileSync(file, JSON.stringify({ projects: { '/a': { history } }, mcpServers: entry }));
  const [status, parsed] = await inTurns(
    9,
    () => app.api('agent.status'),
    () => JSON.parse(readFileSync(file, 'utf8')),
  );
  tell('agent.status with a long history beside parsing it once', status / parsed, 1.5);
} finally {
  await app.stop();
}
