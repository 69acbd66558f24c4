/** Native sorting is faster for fewer numbers. */
const MANY = 2000;
/** The bits of a number in six digits, from the lowest: which half holds each, and where. */
const DIGITS = [0, 1].flatMap((half) => [0, 11, 22].map((shift) => ({ half, shift })));
const VALUES = 2048;
/** NaN may carry either sign. */
const NO_VALUE = 0x7ff80000;

/** The numbers in ascending order; NaN last. */
export function ascendingValues(column: Float64Array): Float64Array {
  return column.length < MANY ? column.slice().sort() : sortedByDigits(column).values;
}

/** The numbers in ascending order, with the position at which each stood. */
export function sortedByDigits(column: Float64Array): { values: Float64Array; order: Uint32Array } {
  const count = column.length;
  let words = new Uint32Array(Float64Array.from(column).buffer);
  let order = new Uint32Array(count);
  const counts = new Uint32Array(DIGITS.length * VALUES);
  for (let i = 0; i < count; i++) {
    order[i] = i;
    // Turned so that the bits rise with the number: negative ones wholly, the others by their sign.
    const high = Number.isNaN(column[i]) ? NO_VALUE : words[2 * i + 1];
    const flip = high >> 31;
    const low = (words[2 * i] ^ flip) >>> 0;
    const turned = (high ^ (flip | 0x80000000)) >>> 0;
    words[2 * i] = low;
    words[2 * i + 1] = turned;
    counts[low & 2047]++;
    counts[VALUES + ((low >>> 11) & 2047)]++;
    counts[2 * VALUES + (low >>> 22)]++;
    counts[3 * VALUES + (turned & 2047)]++;
    counts[4 * VALUES + ((turned >>> 11) & 2047)]++;
    counts[5 * VALUES + (turned >>> 22)]++;
  }
  let otherWords = new Uint32Array(2 * count);
  let otherOrder = new Uint32Array(count);
  DIGITS.forEach(({ half, shift }, digit) => {
    const places = counts.subarray(digit * VALUES, (digit + 1) * VALUES);
    if (places.includes(count)) return;
    for (let value = 0, at = 0; value < VALUES; value++) {
      const size = places[value];
      places[value] = at;
      at += size;
    }
    for (let i = 0; i < count; i++) {
      const to = places[(words[2 * i + half] >>> shift) & 2047]++;
      otherWords[2 * to] = words[2 * i];
      otherWords[2 * to + 1] = words[2 * i + 1];
      otherOrder[to] = order[i];
    }
    [words, otherWords] = [otherWords, words];
    [order, otherOrder] = [otherOrder, order];
  });
  for (let i = 0; i < count; i++) {
    const high = words[2 * i + 1];
    const flip = high >>> 31 ? 0 : -1;
    words[2 * i] ^= flip;
    words[2 * i + 1] = high ^ (flip | 0x80000000);
  }
  return { values: new Float64Array(words.buffer), order };
}

/** The place of the first value above x. */
export function firstAbove(values: Float64Array, x: number): number {
  let low = 0;
  let high = values.length;
  while (low < high) {
    const half = (low + high) >> 1;
    if (values[half] <= x) low = half + 1;
    else high = half;
  }
  return low;
}
