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

const number = new Float64Array(1);
const halves = new Int32Array(number.buffer);

/** The same for data that are equal in a file, where the order of members does not count. Long ones are read in a fraction of the time that their text would take. */
export function digestOfData(data: unknown): Digest {
  // Variables would take new memory for each word, as the functions within write them.
  const state = Int32Array.of(0xdeadbeef, 0x41c6ce57);
  const take = (word: number) => {
    const high = Math.imul(state[0] ^ word, 0x9e3779b1);
    const low = Math.imul(state[1] ^ word, 0x5f356495);
    // A multiplication alone never lets the upper bits change the lower ones.
    state[0] = high ^ (high >>> 15);
    state[1] = low ^ (low >>> 16);
  };
  const takeText = (text: string) => {
    take(text.length);
    for (let i = 0; i < text.length; i++) take(text.charCodeAt(i));
  };
  let keys: string[] = [];
  let sorted: string[] = [];
  /** Most records have the members of the one before. */
  const sortedKeys = (record: object) => {
    const own = Object.keys(record);
    if (own.length !== keys.length || own.some((key, i) => key !== keys[i])) {
      keys = own;
      sorted = own.toSorted();
    }
    return sorted;
  };
  const read = (value: unknown) => {
    if (typeof value === 'number' && Number.isFinite(value)) {
      // Text knows no negative zero.
      number[0] = value + 0;
      take(halves[0]);
      take(halves[1]);
    } else if (typeof value === 'string') takeText(value);
    else if (Array.isArray(value)) {
      take(-1 - value.length);
      for (const each of value) read(each);
    } else if (typeof value === 'object' && value) {
      for (const key of sortedKeys(value)) {
        const member = (value as Record<string, unknown>)[key];
        if (member === undefined) continue;
        takeText(key);
        read(member);
      }
      take(-1);
    } else take(typeof value === 'boolean' ? 2 + Number(value) : 1);
  };
  read(data);
  return mixed(state[0], state[1]);
}

/** Whether both say the same in a file. */
export function isSameData(a: unknown, b: unknown): boolean {
  return digestText(digestOfData(a)) === digestText(digestOfData(b));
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
  return halfText(high >>> 0) + halfText(low >>> 0);
}

/** Seven digits to the base 36, in two parts because small whole numbers are written several times faster. */
function halfText(half: number) {
  const last = half % 36 ** 3;
  return digits((half - last) / 36 ** 3, 4) + digits(last, 3);
}

function digits(whole: number, count: number) {
  return whole.toString(36).padStart(count, '0');
}
