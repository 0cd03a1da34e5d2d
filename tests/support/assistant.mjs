// An AI assistant that works in the built program: it speaks the protocol over the program's streams.
import { spawn } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { program } from '../app/harness.mjs';
import { PATIENCE } from './browser.mjs';

export const dataIn = (home) => path.join(home, 'Library/Application Support/Ovrel');
export const projectsIn = (home) => path.join(home, 'Movies/Ovrel/Projects');

/** Lets assistants work in a home folder. */
export function allowAssistants(home, agent = {}) {
  mkdirSync(dataIn(home), { recursive: true });
  const all = { enabled: true, allowEdit: true, allowRender: true, allowRun: true, ...agent };
  writeFileSync(path.join(dataIn(home), 'settings.json'), JSON.stringify({ agent: all }));
}

const started = [];

/** Ends what a failed test left running; it would be waited for. */
export function endAssistants(home) {
  for (const one of started) if (one.home === home) one.child.kill('SIGKILL');
}

/**
 * Starts `ovrel mcp`. Answers {request, tool, notify, send, lines, progress, close, pid}: `lines` are
 * all the lines that came, and `close` ends the input and answers the program's exit code.
 */
export function assistant(home, { env = {}, app = program } = {}) {
  const child = spawn(app, ['mcp'], {
    env: {
      ...process.env,
      HOME: home,
      OVR_NO_REMOTE: '1',
      OVR_ASSISTANT_WAITS: PATIENCE / 1000,
      ...env,
    },
    stdio: ['pipe', 'pipe', 'ignore'],
  });
  started.push({ home, child });
  const ended = new Promise((resolve) =>
    child.on('exit', (code, signal) => resolve(signal ?? code)),
  );
  const waiting = new Map();
  const lines = [];
  const progress = [];
  let held = '';
  let last = 0;
  child.stdout.setEncoding('utf8').on('data', (text) => {
    const parts = (held + text).split('\n');
    held = parts.pop();
    for (const line of parts) {
      lines.push(line);
      const message = JSON.parse(line);
      if (message.method === 'notifications/progress') progress.push(message.params);
      else waiting.get(message.id)?.(message);
    }
  });
  const send = (line) => {
    child.stdin.write(line);
    child.stdin.write('\n');
  };
  const notify = (method, params) => send(JSON.stringify({ jsonrpc: '2.0', method, params }));

  /** Answers {id, answer}; the answer is a promise of the whole message. */
  function start(method, params) {
    const id = ++last;
    const answer = new Promise((resolve) => waiting.set(id, resolve));
    send(JSON.stringify({ jsonrpc: '2.0', id, method, params }));
    return { id, answer };
  }

  const gone = ended.then((how) => {
    throw new Error(`The program ended without an answer (${how}).`);
  });
  gone.catch(() => {});
  const request = (method, params) => Promise.race([start(method, params).answer, gone]);

  return {
    pid: child.pid,
    lines,
    progress,
    ended,
    send,
    notify,
    start,
    request,
    /** Calls a tool; answers its result: {content, isError, structuredContent?}. */
    tool: async (name, args = {}) =>
      (await request('tools/call', { name, arguments: args })).result,
    close() {
      child.stdin.end();
      return ended;
    },
    kill: (signal) => child.kill(signal),
  };
}
