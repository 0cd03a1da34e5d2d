// One face out of a font collection (.ttc), as a font file of its own: browsers read no collections.
import { readParts } from './disk.js';

const FACES_MAX = 256;
const BYTES_MAX = 80 * 1024 * 1024;
const POSTSCRIPT_NAME = 6;

const padded = (length) => Math.ceil(length / 4) * 4;

function postscriptName(names) {
  const [count, strings] = [names.readUInt16BE(2), names.readUInt16BE(4)];
  for (let at = 6; at < 6 + 12 * count; at += 12) {
    if (names.readUInt16BE(at + 6) !== POSTSCRIPT_NAME) continue;
    const from = strings + names.readUInt16BE(at + 10);
    const text = names.subarray(from, from + names.readUInt16BE(at + 8));
    if (names.readUInt16BE(at) === 1) return text.toString('latin1');
    return Buffer.from(text).swap16().toString('utf16le');
  }
  return null;
}

/** The face with that PostScript name; null when the file has none, or is no collection. */
export const collectionFace = (file, psName) =>
  readParts(file, (read) => {
    const header = read(0, 12);
    if (header.toString('latin1', 0, 4) !== 'ttcf') return null;
    const count = Math.min(FACES_MAX, header.readUInt32BE(8));
    const offsets = read(12, 4 * count);
    for (let face = 0; face < count; face += 1) {
      const start = offsets.readUInt32BE(4 * face);
      const head = read(start, 12);
      const records = read(start + 12, 16 * head.readUInt16BE(4));
      const tables = [];
      for (let at = 0; at < records.length; at += 16)
        tables.push({
          at,
          tag: records.toString('latin1', at, at + 4),
          offset: records.readUInt32BE(at + 8),
          length: records.readUInt32BE(at + 12),
        });
      const names = tables.find(({ tag }) => tag === 'name');
      if (!names || names.length > BYTES_MAX) continue;
      if (postscriptName(read(names.offset, names.length)) !== psName) continue;
      if (tables.reduce((sum, { length }) => sum + length, 0) > BYTES_MAX) return null;
      let end = head.length + records.length;
      const parts = tables.map(({ at, offset, length }) => {
        records.writeUInt32BE(end, at + 8);
        end += padded(length);
        return Buffer.concat([read(offset, length), Buffer.alloc(padded(length) - length)]);
      });
      return Buffer.concat([head, records, ...parts]);
    }
    return null;
  });
