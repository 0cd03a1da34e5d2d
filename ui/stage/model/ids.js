const SIGNS = '0123456789abcdefghijklmnopqrstuvwxyz';

/** A new id: the prefix and 8 random characters of 0-9 and a-z. */
export function uid(prefix = 'x') {
  let id = prefix;
  while (id.length < prefix.length + 8) {
    for (const byte of crypto.getRandomValues(new Uint8Array(16)))
      // 252 is the largest multiple of 36 in a byte: above it some signs would come up more often.
      if (byte < 252 && id.length < prefix.length + 8) id += SIGNS[byte % 36];
  }
  return id;
}
