// How quickly an assistant and a terminal are answered: node tests/bench/mcp.mjs
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { program } from '../app/harness.mjs';
import { allowAssistants, assistant } from '../support/assistant.mjs';
import { rendererIn, plantTitles, withSlowRenderer } from '../support/slow-renderer.mjs';

const home = mkdtempSync(path.join(tmpdir(), 'ovrel-test-'));
allowAssistants(home);
const median = (values) => values.sort((a, b) => a - b)[values.length >> 1];

function tell(what, ms, most) {
  const good = ms <= most;
  if (!good) process.exitCode = 1;
  console.log(
    `${good ? 'ok  ' : 'SLOW'} ${what}: ${ms.toFixed(1)} ms (at most ${most.toFixed(0)})`,
  );
}

async function time(work) {
  const before = performance.now();
  await work();
  return performance.now() - before;
}

try {
  const help = [];
  const hello = [];
  for (let i = 0; i < 15; i++) {
    const env = { ...process.env, HOME: home };
    help.push(await time(() => execFileSync(program, ['--help'], { env })));
    let ai;
    hello.push(
      await time(() => {
        ai = assistant(home);
        return ai.request('initialize', {});
      }),
    );
    await ai.close();
  }
  tell('ovrel --help', median(help), 50);
  tell('initialize, from the start of the program', median(hello), 3 * median(help));

  const ai = assistant(home);
  await ai.request('ping');
  const lists = () => Promise.all(Array.from({ length: 1000 }, () => ai.request('tools/list')));
  tell('a thousand tools/list', await time(lists), 1000);
  await ai.close();

  // A hundred calls that wait for one export, while the assistant asks for a sign of life.
  plantTitles(home, 'p-1');
  const busy = assistant(home, { app: withSlowRenderer(home) });
  const render = await busy.tool('project_render', { projectId: 'p-1', wait: false });
  await rendererIn(home);
  const { job } = render.structuredContent;
  const waits = Array.from({ length: 100 }, () => busy.tool('job_wait', { job, seconds: 2 }));
  const pings = [];
  for (let i = 0; i < 100; i++) {
    pings.push(await time(() => busy.request('ping')));
    await new Promise((resolve) => setTimeout(resolve, 10));
  }
  tell('the slowest ping beside a hundred job_wait', Math.max(...pings), 50);
  await Promise.all(waits);
  await busy.close();
} finally {
  rmSync(home, { recursive: true, force: true });
}
