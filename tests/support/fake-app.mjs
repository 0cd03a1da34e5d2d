// Plays the running app for the program's other modes: it notes what is asked and answers from a table.
import { mkdirSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import path from 'node:path';
import { dataIn } from './assistant.mjs';

/**
 * Answers {asked, answers, close}. `answers` maps a request to its answer, which may be a function of
 * the arguments; an Error is a refusal. `asked` lists [request, arguments] without the app's own.
 */
export async function fakeApp(home) {
  const asked = [];
  const answers = {};
  const server = createServer(async (request, response) => {
    let text = '';
    for await (const piece of request) text += piece;
    let method = request.url.split('/').at(-1);
    let args = JSON.parse(text);
    if (method === 'agent.invoke') ({ method, args } = args);
    if (method !== 'agent.log') asked.push([method, args]);
    const data = typeof answers[method] === 'function' ? answers[method](args) : answers[method];
    const envelope =
      data instanceof Error ? { ok: false, error: data.message } : { ok: true, data: data ?? null };
    response.end(JSON.stringify(envelope));
  });
  await new Promise((listening) => server.listen(0, '127.0.0.1', listening));
  mkdirSync(dataIn(home), { recursive: true });
  const record = { pid: process.pid, port: server.address().port, token: 'fake', version: '0' };
  writeFileSync(path.join(dataIn(home), 'run.json'), JSON.stringify(record));
  return { asked, answers, close: () => server.close() };
}
