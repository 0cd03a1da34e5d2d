// Pictures on their way to ffmpeg while the next ones are drawn, some of them in a Matroska stream, in which
// each tells when it comes.
import { once } from 'node:events';

const AHEAD = 16e6; // bytes that wait for ffmpeg

/** Writes a picture, and waits while too many do; false when nobody reads them any more. */
export async function send(stream, bytes) {
  stream.write(bytes);
  if (!stream.destroyed && stream.writableLength > AHEAD)
    await Promise.race([once(stream, 'drain'), once(stream, 'close')]);
  return !stream.destroyed;
}

/** Writes as many pictures as `count` says, each as `make(i)` answers it. */
export async function sendAll(stream, count, make) {
  for (let i = 0; i < count; i += 1) if (!(await send(stream, make(i)))) return;
  stream.end();
}

/** An element of the stream: its number, its length in eight bytes, and what it holds. */
function element(id, ...content) {
  const length = Buffer.alloc(8);
  length[0] = 1;
  length.writeUIntBE(
    content.reduce((sum, part) => sum + part.length, 0),
    2,
    6,
  );
  return Buffer.concat([Buffer.from(id, 'hex'), length, ...content]);
}

const numbered = (id, value) => {
  const bytes = Buffer.alloc(6);
  bytes.writeUIntBE(value, 0, 6);
  return element(id, bytes);
};

const ENDLESS = Buffer.from('18538067' + '01ffffffffffffff', 'hex'); // the rest of the stream lies in it

/** The beginning of a stream of PNG pictures of one size. */
export function streamHead({ width, height }) {
  const about = Buffer.alloc(40);
  about.writeUInt32LE(about.length, 0);
  about.writeInt32LE(width, 4);
  about.writeInt32LE(height, 8);
  about.writeUInt16LE(1, 12);
  about.writeUInt16LE(32, 14);
  about.write('MPNG', 16);
  const track = [
    numbered('d7', 1),
    numbered('73c5', 1),
    numbered('83', 1),
    element('86', Buffer.from('V_MS/VFW/FOURCC')),
    element('63a2', about),
    element('e0', numbered('b0', width), numbered('ba', height)),
  ];
  return Buffer.concat([
    element('1a45dfa3', element('4282', Buffer.from('matroska'))),
    ENDLESS,
    element('1549a966', numbered('2ad7b1', 1000)), // all times are told in millionths of a second
    element('1654ae6b', element('ae', ...track)),
  ]);
}

/** One picture of the stream, which comes after so many seconds. */
export const streamed = (png, seconds) =>
  element(
    '1f43b675',
    numbered('e7', Math.round(1e6 * seconds)),
    element('a3', Buffer.from('81000080', 'hex'), png),
  );
