// The matte tool: what is white, what is black, and what it says and leaves behind.
import assert from 'node:assert/strict';
import { spawn, spawnSync } from 'node:child_process';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import test, { after, before } from 'node:test';
import { ffmpeg, greys, probe } from '../support/footage.mjs';

const app = path.dirname(process.env.OVR_APP ?? 'build/Ovrel/bin/ovrel');
const tool = path.resolve(app, '../Resources/bin/ovr-matte');
const portrait = path.resolve(import.meta.dirname, '../support/portrait.jpg'); // 320 x 320

const folder = mkdtempSync(path.join(tmpdir(), 'ovrel-matte-'));
const at = (name) => path.join(folder, name);
after(() => rmSync(folder, { recursive: true, force: true }));

/** Runs the tool; answers {code, last, error}: its last line, and its sentence. */
function matte(options, program = tool) {
  const args = Object.entries(options).flatMap(([name, value]) => [`--${name}`, String(value)]);
  const { status, signal, stdout, stderr } = spawnSync(program, args, { encoding: 'utf8' });
  return { code: status ?? signal, last: stdout.trim().split('\n').at(-1), error: stderr.trim() };
}

/** The average grey of a square, whose middle is given from 0 to 1, in the first frame of a file. */
function grey(file, x, y, side = 0.1, how = []) {
  const place = `${side}*iw:${side}*ih:(${x}-${side / 2})*iw:(${y}-${side / 2})*ih`;
  const out = ['-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'gray', '-'];
  return ffmpeg(...how, '-i', file, '-vf', `crop=${place},scale=1:1:flags=area`, ...out)[0];
}

const FACE = [0.435, 0.235];
const WALL = [0.665, 0.12];
const ROCKET = [0.8, 0.29];

before(() => {
  // The woman glides to the right before a grey wall.
  const wall = ['-f', 'lavfi', '-i', 'color=0x808890:s=640x360:r=30000/1001'];
  const woman = ['-loop', '1', '-framerate', '30000/1001', '-i', portrait];
  const glide = ['-filter_complex', "[1]scale=360:-2[p];[0][p]overlay=x='60*t',format=yuv420p"];
  ffmpeg(...wall, ...woman, '-f', 'lavfi', '-i', 'sine', ...glide, '-t', '3', at('woman.mp4'));
});

test('a person is white, the wall and things are black, whichever way the picture lies', () => {
  assert.deepEqual(matte({ in: portrait, out: at('m.png') }), {
    code: 0,
    error: '',
    last: 'done frames=1 first=0/1 last=0/1 width=320 height=320',
  });
  assert.ok(grey(at('m.png'), ...FACE) > 230);
  assert.ok(grey(at('m.png'), ...WALL) < 25 && grey(at('m.png'), ...ROCKET) < 25);

  // Photos that are stored on their side, with an EXIF record that says how to turn them.
  for (const [way, stored, orientation] of [
    ['clockwise', 'transpose=2,crop=320:300:0:20', '06'],
    ['counter-clockwise', 'transpose=1,crop=320:300:0:0', '08'],
  ]) {
    const side = ['-vf', stored, '-f', 'image2pipe', '-c:v', 'mjpeg', '-'];
    const bytes = ffmpeg('-i', portrait, ...side);
    const exif = `ffe100224578696600004d4d002a000000080001011200030000000100${orientation}000000000000`;
    writeFileSync(
      at('side.jpg'),
      Buffer.concat([bytes.subarray(0, 2), Buffer.from(exif, 'hex'), bytes.subarray(2)]),
    );
    const turned = matte({ in: at('side.jpg'), out: at('s.png'), upright: at('u.png'), max: 160 });
    assert.match(turned.last, /width=150 height=160$/);
    assert.deepEqual(probe(at('u.png'), 'stream=width,height'), { width: 300, height: 320 });
    const [x, y] = FACE;
    assert.ok(grey(at('s.png'), (x * 320) / 300, y) > 230, `${way}: the face is at the top`);
  }

  ffmpeg(
    '-f',
    'lavfi',
    '-i',
    'color=0x904030:s=600x400,drawgrid=w=40:h=20',
    '-frames:v',
    '1',
    at('b.png'),
  );
  matte({ in: at('b.png'), out: at('w.png') });
  assert.ok(greys(at('w.png'))[0] < 3, 'a wall of bricks is black all over');
});

test('a close-up keeps its shoulders', () => {
  ffmpeg('-i', portrait, '-vf', 'crop=200:112:40:14,scale=1280:720', at('close.png'));
  matte({ in: at('close.png'), out: at('c.png') });
  assert.ok(grey(at('c.png'), 0.24, 0.88, 0.04) > 200, 'the collar on the left');
  assert.ok(grey(at('c.png'), 0.5, 0.4, 0.2) > 250 && grey(at('c.png'), 0.85, 0.4, 0.2) < 5);
});

test('people side by side all stay whole, in a picture and in a film', () => {
  matte({ in: portrait, out: at('m.png') });
  const cut = '[1]format=gray[m];[0][m]alphamerge,crop=206:188:25:0,split=3[a][b][c];[b]hflip[d]';
  const row = `${cut};color=0x707880:s=400x188[w];[w][a]overlay=-25:0[x];[x][c]overlay=206:0[y]`;
  const three = ['-filter_complex', `${row};[y][d]overlay=94:25,scale=960:-2`, '-frames:v', '1'];
  ffmpeg('-i', portrait, '-i', at('m.png'), ...three, at('3.png')); // 960 x 450
  const sway = "crop=600:430:'345+15*sin(3*t)':'10+10*cos(4*t)'";
  ffmpeg('-loop', '1', '-i', at('3.png'), '-vf', sway, '-t', '1', at('2.mp4'));
  matte({ in: at('3.png'), out: at('3m.png') });
  matte({ in: at('2.mp4'), out: at('2m.mov') });
  for (const [who, x, y] of [
    ['left', 215, 145],
    ['middle', 425, 205],
    ['right', 765, 145],
  ]) {
    assert.ok(grey(at('3m.png'), x / 960, y / 450, 0.05) > 230, who);
    for (const second of who === 'left' ? [] : [0, 0.5, 0.95]) {
      const face = grey(at('2m.mov'), (x - 355) / 600, (y - 10) / 430, 0.05, ['-ss', `${second}`]);
      assert.ok(face > 230, `${who} after ${second} s`);
    }
  }
});

test('nobody of a long row is missing, in a picture and in a film that moves along it', () => {
  matte({ in: portrait, out: at('m.png') });
  const places = Array.from({ length: 8 }, (_, i) => [60 + 120 * i, i % 2 ? 562 : 550]);
  const woman = '[0][m]alphamerge,crop=206:188:25:0,scale=186:170,split=8';
  const row = places.map(([x, y], i) => {
    const turned = `[w${i}]${i % 2 ? 'hflip' : 'null'}[t${i}]`;
    return `${turned};[b${i}][t${i}]overlay=${x}:${y}[b${i + 1}]`;
  });
  const each = places.map((_, i) => `[w${i}]`).join('');
  const room = 'color=0x707880:s=1280x720[b0]';
  const graph = `[1]format=gray[m];${woman}${each};${room};${row.join(';')}`;
  const one = ['-map', '[b8]', '-frames:v', '1', at('row.png')];
  ffmpeg('-i', portrait, '-i', at('m.png'), '-filter_complex', graph, ...one);
  const along = "crop=860:484:'200*t':236";
  ffmpeg('-loop', '1', '-i', at('row.png'), '-vf', along, '-t', '1.5', at('row.mp4'));
  matte({ in: at('row.png'), out: at('rm.png') });
  matte({ in: at('row.mp4'), out: at('rm.mov') });
  const [wide, high] = [430, 242];
  const raw = ['-vf', `scale=${wide}:${high}`, '-f', 'rawvideo', '-pix_fmt', 'gray', '-'];
  const film = ffmpeg('-i', at('rm.mov'), ...raw);
  const frames = film.length / (wide * high);
  assert.ok(frames > 36);
  for (const [i, [left, top]] of places.entries()) {
    const [x, y] = [left + (i % 2 ? 83 : 103), top + 68];
    assert.ok(grey(at('rm.png'), x / 1280, y / 720, 0.02) > 230, `number ${i}`);
    for (let frame = 0; frame < frames; frame += 1) {
      const seen = (x - 8 * frame) / 860;
      if (seen < 0.1 || seen > 0.9) continue;
      const line = frame * high + Math.round(((y - 236) / 484) * high);
      const face = film[line * wide + Math.round(seen * wide)];
      assert.ok(face > 200, `number ${i} in frame ${frame}: ${face}`);
    }
  }
});

test('who lies or leans beside somebody stays, in a picture and in a film', () => {
  matte({ in: portrait, out: at('m.png') });
  const woman = '[1]format=gray[m];[0][m]alphamerge,crop=206:300:25:0,scale=260:-1,split[a][b]';
  const room = 'color=0x707880:s=960x540[w];[w][a]overlay=80:H-h[x]';
  for (const [how, turned, place, x, y] of [
    ['lies', 'rotate=-PI/2:ow=ih:oh=iw', '430:H-h-20', 0.49, 0.7],
    ['leans', 'rotate=-PI/3:c=none:ow=rotw(PI/3):oh=roth(PI/3)', '400:120', 0.56, 0.46],
  ]) {
    const graph = `${woman};[b]${turned}[c];${room};[x][c]overlay=${place}`;
    const one = ['-filter_complex', graph, '-frames:v', '1', at('pose.png')];
    ffmpeg('-i', portrait, '-i', at('m.png'), ...one);
    ffmpeg('-loop', '1', '-i', at('pose.png'), '-t', '0.4', at('pose.mp4'));
    matte({ in: at('pose.png'), out: at('p.png') });
    matte({ in: at('pose.mp4'), out: at('p.mov') });
    for (const file of ['p.png', 'p.mov']) {
      assert.ok(grey(at(file), x, y, 0.03) > 200, `who ${how}, ${file}`);
      assert.ok(grey(at(file), 0.22, 0.45, 0.03) > 200, `who sits beside, ${file}`);
    }
  }
});

test('people far apart are both seen', () => {
  const room = ['-f', 'lavfi', '-i', 'color=0x707880:s=1280x720', '-i', portrait];
  const graph = '[1]split[a][b];[b]scale=180:-1[c];[0][a]overlay=0:400[x];[x][c]overlay=1080:540';
  ffmpeg(...room, '-filter_complex', graph, '-frames:v', '1', at('two.png'));
  matte({ in: at('two.png'), out: at('t.png') });
  const [x, y] = FACE;
  assert.ok(grey(at('t.png'), (x * 320) / 1280, (400 + y * 320) / 720, 0.03) > 200);
  assert.ok(grey(at('t.png'), (1080 + x * 180) / 1280, (540 + y * 180) / 720, 0.02) > 200);
  assert.ok(grey(at('t.png'), 0.5, 0.5, 0.3) < 5);
});

test('a piece of a video has its frames, their times, and a person who moves', () => {
  const made = matte({ in: at('woman.mp4'), out: at('m.mov'), from: 1, to: 2 });
  assert.equal(made.last, 'done frames=30 first=30030/30000 last=59059/30000 width=640 height=360');
  const facts = 'stream=start_time,color_range,width';
  assert.deepEqual(probe(at('m.mov'), facts), { color_range: 'pc', start_time: 0, width: 640 });
  assert.equal(greys(at('m.mov')).length, 30);
  const face = (seconds, time) => {
    const x = (FACE[0] * 360 + 60 * time) / 640;
    return grey(at('m.mov'), x, FACE[1], 0.05, ['-ss', String(seconds)]);
  };
  assert.ok(face(0, 1.001) > 230 && face(0.96, 1.97) > 230, 'the first and the last frame');
  assert.ok(grey(at('m.mov'), 0.8, 0.3, 0.2) < 5);

  // The sound of a camera's file begins before its picture, and its times begin anywhere.
  const late = ['-itsoffset', '0.4', '-i', at('woman.mp4'), '-i', at('woman.mp4')];
  ffmpeg(...late, '-map', '0:v', '-map', '1:a', '-c', 'copy', at('late.ts'));
  const { last } = matte({ in: at('late.ts'), out: at('l.mov'), from: 1, to: 1.2 });
  const [, frames, first] = /frames=(\d+) first=(\d+)\/90000 /.exec(last);
  assert.equal(Number(frames), 6);
  assert.ok(Math.abs(first / 90000 - 1.0238) < 0.001, `${first}`);
});

test('a stop, and what is refused, leave the files as they were', async () => {
  ffmpeg('-stream_loop', '20', '-i', at('woman.mp4'), '-c', 'copy', at('long.mp4'));
  const stop = async (...more) => {
    const child = spawn(tool, ['--in', at('long.mp4'), '--out', at('stop.mov'), ...more]);
    let [said, out] = ['', ''];
    child.stderr.on('data', (text) => (said += text));
    child.stdout.on('data', (text) => (out += text));
    await new Promise((resolve) => child.stdout.once('data', resolve));
    child.kill('SIGTERM');
    const code = await new Promise((resolve) => child.on('close', resolve));
    assert.deepEqual([code, said], [143, 'Stopped.\n']);
    return Number(/done frames=(\d+)/.exec(out)?.[1]);
  };
  await stop();
  assert.ok(!existsSync(at('stop.mov')));
  assert.equal(await stop('--keep', '1'), greys(at('stop.mov')).length, 'what was finished');

  const video = { in: at('woman.mp4'), out: at('x.mov') };
  symlinkSync(video.in, at('link.mov'));
  const { size } = statSync(video.in);
  const wrong = 'The matte helper was started with wrong settings.';
  for (const [options, sentence] of [
    [{ in: video.in }, wrong],
    [{ ...video, out: at('link.mov') }, wrong],
    [{ ...video, kind: 'Person' }, wrong],
    [{ ...video, kind: 'subject' }, 'Only people can be cut out here.'],
    [{ ...video, from: 2, to: 2 }, 'The part of the video to use is not valid.'],
    [{ ...video, from: 60 }, 'The part of the video to use starts after its end.'],
    [{ ...video, from: 2.995 }, 'This part of the video has no pictures.'],
    [{ ...video, in: at('none.mp4') }, 'The file was not found.'],
  ]) {
    const { code: failed, error } = matte(options);
    assert.deepEqual([failed, error], [1, sentence]);
  }
  assert.equal(statSync(video.in).size, size);
  assert.ok(!existsSync(video.out));
});

test('a damaged net is refused, wherever the damage is', () => {
  const nets = path.resolve(tool, '../../matte');
  mkdirSync(at('app/bin'), { recursive: true });
  mkdirSync(at('app/matte'));
  copyFileSync(tool, at('app/bin/ovr-matte'));
  for (const name of ['finder.net', 'body.net', 'body-best.net'])
    symlinkSync(path.join(nets, name), at(`app/matte/${name}`));
  const whole = readFileSync(path.join(nets, 'outline.net'));
  const env = { ...process.env, OVR_MATTE_QUALITY: 'balanced' };
  const run = (bytes) => {
    writeFileSync(at('app/matte/outline.net'), bytes);
    const args = ['--in', portrait, '--out', at('d.png')];
    return spawnSync(at('app/bin/ovr-matte'), args, { env, encoding: 'utf8' });
  };
  assert.equal(run(whole).status, 0);
  let seed = 7;
  const random = (below) => (seed = (seed * 48271) % 2147483647) % below;
  for (let i = 0; i < 24; i += 1) {
    const bytes = Buffer.from(i % 4 ? whole : whole.subarray(0, random(whole.length)));
    // Tables lie at both ends, weights between them.
    for (let n = 0; n < 40 && i % 4; n += 1) {
      const place = random(20000);
      bytes[random(2) ? place : whole.length - 1 - place] = random(256);
    }
    const { status, signal } = run(bytes);
    assert.ok(status === 0 || status === 1, `damage ${i} ends with ${signal}`);
  }
});
