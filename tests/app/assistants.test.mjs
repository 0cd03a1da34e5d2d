// Connecting AI assistants, with command lines that keep their settings as the real ones do.
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import {
  chmodSync,
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readlinkSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import test, { after, before } from 'node:test';
import { program, startApp } from './harness.mjs';

let home;
let app;
const inHome = (...parts) => path.join(home, ...parts);
const json = (file) => JSON.parse(readFileSync(inHome(file), 'utf8'));

function put(file, text, mode = 0o644) {
  mkdirSync(path.dirname(inHome(file)), { recursive: true });
  writeFileSync(inHome(file), text);
  chmodSync(inHome(file), mode);
}

const CLAUDE = `#!/usr/bin/env node
const fs = require('fs');
const file = process.env.HOME + '/.claude.json';
const all = fs.existsSync(file) ? JSON.parse(fs.readFileSync(file)) : {};
const [mcp, verb, option, scope, name, dashes, command, ...args] = process.argv.slice(2);
if (mcp !== 'mcp' || option !== '--scope' || scope !== 'user') process.exit(2);
all.mcpServers ??= {};
if (verb === 'add' && all.mcpServers[name]) {
  console.error('MCP server ' + name + ' already exists in user config');
  process.exit(1);
}
if (verb === 'add') all.mcpServers[name] = { type: 'stdio', command, args, env: {} };
else delete all.mcpServers[name];
fs.writeFileSync(file, JSON.stringify(all));
`;

before(async () => {
  home = mkdtempSync(path.join(tmpdir(), 'ovrel-assistants-'));
  app = await startApp({ home });
});
after(async () => {
  await app.stop();
  rmSync(home, { recursive: true, force: true });
});

test('Claude Code is connected for every folder, and again when the app has moved', async () => {
  const connect = (run) => app.api('agent.connect', { target: 'claude-code', run });
  await assert.rejects(connect(true), /^Error: Claude Code was not found on this computer/);
  assert.match((await connect(false)).command, /^claude mcp add --scope user ovrel -- /);

  put('.local/bin/claude', CLAUDE, 0o755);
  assert.equal((await connect(true)).ran, true);
  const own = json('.claude.json').mcpServers.ovrel;
  assert.deepEqual(own, { type: 'stdio', command: program, args: ['mcp'], env: {} });
  assert.equal((await connect(true)).ran, true);
  let status = await app.api('agent.status');
  assert.deepEqual(status.providers.claude, { found: true, connected: true });

  const moved = { mcpServers: { ovrel: { command: '/gone/Ovrel/bin/ovrel', args: ['mcp'] } } };
  put('.claude.json', JSON.stringify(moved));
  status = await app.api('agent.status');
  assert.equal(status.claudeCodeConnected, false);
  assert.equal((await connect(true)).ran, true);
  assert.equal(json('.claude.json').mcpServers.ovrel.command, program);

  put('.local/bin/claude', '#!/bin/sh\necho no\nexit 1\n', 0o755);
  await assert.rejects(connect(true), /could not add Ovrel. Copy the command and run it yourself/);
});

test('what the settings of an assistant say counts, however it is written', async () => {
  const cases = [
    ['a table', '[mcp_servers.ovrel]\ncommand = "ovrel"', true],
    ['quoted and spaced', '[ mcp_servers . "ovrel" ]\ncommand = "ovrel"', true],
    ['a dotted key', '[mcp_servers]\novrel.command = "ovrel"', true],
    ['an inline table', 'mcp_servers = { ovrel = { command = "ovrel" } }', true],
    ['another server', '[mcp_servers.ovrel-old]\ncommand = "ovrel"', false],
    ['a text that holds the line', 'note = """\n[mcp_servers.ovrel]\n"""', false],
    ['a program that is gone', '[mcp_servers.ovrel]\ncommand = "/gone/ovrel"', false],
    ['no TOML at all', '[mcp_servers.ovrel', false],
  ];
  for (const [why, text, connected] of cases) {
    put('.codex/config.toml', text);
    const { providers } = await app.api('agent.status');
    assert.deepEqual(providers.codex, { found: true, connected }, why);
  }
});

test('a server of one folder counts, a program of that name elsewhere in the file does not', async () => {
  const ovrel = { command: program, args: ['mcp'] };
  for (const [why, settings, connected] of [
    ['for every folder', { mcpServers: { other: {}, ovrel } }, true],
    [
      'for one folder',
      { projects: { '/a': { history: [{ ovrel }], mcpServers: { ovrel } } } },
      true,
    ],
    ['in what was asked', { projects: { '/a': { history: [{ mcpServers: { ovrel } }] } } }, false],
    ['gone', { mcpServers: { ovrel: { command: '/gone', env: { command: program } } } }, false],
  ]) {
    put('.claude.json', JSON.stringify(settings));
    assert.equal((await app.api('agent.status')).claudeCodeConnected, connected, why);
  }
});

test('the lines to paste start a program in a folder of any name', async () => {
  const odd = inHome(`it's "here" \\ $HOME`, 'Ovrel');
  cpSync(path.dirname(path.dirname(program)), odd, {
    recursive: true,
    filter: (file) => !file.includes('/Resources/') || file.includes('/Resources/bin'),
  });
  put('.local/bin/claude', CLAUDE, 0o755);
  const copy = await startApp({ home, program: path.join(odd, 'bin/ovrel') });
  const lines = (target) => copy.api('agent.connect', { target });
  const exe = path.join(odd, 'bin/ovrel');
  rmSync(inHome('.claude.json'), { force: true });
  const { copy: line } = await lines('claude-code');
  execFileSync('/bin/sh', ['-c', line], { env: { ...process.env, HOME: home } });
  assert.equal(json('.claude.json').mcpServers.ovrel.command, exe);
  const { block, file } = await lines('antigravity');
  assert.equal(JSON.parse(block).mcpServers.ovrel.command, exe);
  put(path.relative(home, file), block);
  put('.codex/config.toml', (await lines('codex')).block);
  const { providers } = await copy.api('agent.status');
  assert.ok(providers.codex.connected && providers.antigravity.connected);
  await copy.stop();
});

test('the ovrel command of a terminal', async () => {
  const install = () => app.api('agent.connect', { target: 'cli' });
  assert.equal((await install()).ran, true);
  assert.equal(readlinkSync(inHome('.local/bin/ovrel')), program);
  assert.equal((await app.api('agent.status')).cliInstalled, true);
  rmSync(inHome('.local/bin/ovrel'));
  put('.local/bin/ovrel', 'somebody else');
  await assert.rejects(install(), /Another program named ovrel is already there/);
  assert.equal(readFileSync(inHome('.local/bin/ovrel'), 'utf8'), 'somebody else');
  assert.ok(existsSync(program));
});
