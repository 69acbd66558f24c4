/** 64 bits that stand for a longer content. */
export type Digest = readonly [high: number, low: number];

export const NOTHING: Digest = [0, 0];

export function digestOf(text: string): Digest {
  let high = 0xdeadbeef;
  let low = 0x41c6ce57;
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i);
    high = Math.imul(high ^ code, 0x9e3779b1);
    low = Math.imul(low ^ code, 0x5f356495);
  }
  return mixed(high, low);
}

/** The same for every order, so that one changed item exchanges one summand. */
export function sumOf(digests: Iterable<Digest>): Digest {
  let high = 0;
  let low = 0;
  for (const each of digests) {
    high = (high + each[0]) | 0;
    low = (low + each[1]) | 0;
  }
  return [high, low];
}

/** Differs with the order of the parts. */
export function joinedDigest(...parts: Digest[]): Digest {
  let joined: Digest = NOTHING;
  for (const [high, low] of parts)
    joined = mixed(Math.imul(joined[0] ^ high, 0x9e3779b1) + 1, Math.imul(joined[1] ^ low, 0x5f356495) + 1);
  return joined;
}

/** Spreads every bit over all others. */
function mixed(high: number, low: number): Digest {
  let a = Math.imul(high ^ (high >>> 16), 0x85ebca6b) ^ Math.imul(low ^ (low >>> 13), 0xc2b2ae35);
  let b = Math.imul(low ^ (low >>> 16), 0x85ebca6b) ^ Math.imul(a ^ (a >>> 13), 0xc2b2ae35);
  a = Math.imul(a ^ (b >>> 15), 0x2c1b3c6d);
  b = Math.imul(b ^ (a >>> 15), 0x297a2d39);
  return [a ^ (a >>> 15), b ^ (b >>> 15)];
}

export function digestText([high, low]: Digest): string {
  const text = (half: number) => (half >>> 0).toString(36).padStart(7, '0');
  return text(high) + text(low);
}
