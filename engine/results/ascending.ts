/** Bits of a number in digits, from the lowest: which half of it holds each, and where. */
const digitsOf = (half: number) => [0, 11, 22].map((shift) => ({ half, shift }));
const HIGH_DIGITS = digitsOf(1);
const ALL_DIGITS = [...digitsOf(0), ...HIGH_DIGITS];
const DIGIT_VALUES = 2048;
/** NaN may carry either sign. */
const NO_VALUE = 0x7ff80000;

/** The numbers in ascending order, NaN last, with the position at which each stood. */
export function sortedByDigits(column: Float64Array): { values: Float64Array; order: Uint32Array } {
  const words = wordsInOrder(column);
  const sortedBy = (digits: typeof ALL_DIGITS) => {
    const order = orderByDigits(words, digits);
    const values = new Float64Array(column.length);
    for (let i = 0; i < order.length; i++) values[i] = column[order[i]];
    return { values, order };
  };
  // The high half tells nearly all numbers apart, unless they lie very close.
  const sorted = sortedBy(HIGH_DIGITS);
  return putInOrder(sorted) ? sorted : sortedBy(ALL_DIGITS);
}

/** Both halves of each number, turned so that the bits rise with it: negative ones wholly, the others by their sign. */
function wordsInOrder(column: Float64Array): Uint32Array {
  const words = new Uint32Array(Float64Array.from(column).buffer);
  for (let i = 0; i < column.length; i++) {
    const high = Number.isNaN(column[i]) ? NO_VALUE : words[2 * i + 1];
    const flip = high >> 31;
    words[2 * i] ^= flip;
    words[2 * i + 1] = high ^ (flip | 0x80000000);
  }
  return words;
}

function orderByDigits(words: Uint32Array, digits: typeof ALL_DIGITS): Uint32Array {
  let order = new Uint32Array(words.length / 2);
  for (let i = 0; i < order.length; i++) order[i] = i;
  let next = new Uint32Array(order.length);
  const places = new Uint32Array(DIGIT_VALUES);
  for (const { half, shift } of digits) {
    places.fill(0);
    for (let i = half; i < words.length; i += 2) places[(words[i] >>> shift) & (DIGIT_VALUES - 1)]++;
    for (let value = 0, at = 0; value < DIGIT_VALUES; value++) {
      const size = places[value];
      places[value] = at;
      at += size;
    }
    for (let i = 0; i < order.length; i++)
      next[places[(words[2 * order[i] + half] >>> shift) & (DIGIT_VALUES - 1)]++] = order[i];
    [order, next] = [next, order];
  }
  return order;
}

/** Moves the few numbers that stand before smaller ones; false if there are many. */
function putInOrder({ values, order }: { values: Float64Array; order: Uint32Array }): boolean {
  let left = values.length;
  for (let i = 1; i < values.length; i++) {
    if (!(values[i - 1] > values[i])) continue;
    const [value, place] = [values[i], order[i]];
    let to = i;
    for (; values[to - 1] > value; to--) {
      if (--left < 0) return false;
      values[to] = values[to - 1];
      order[to] = order[to - 1];
    }
    values[to] = value;
    order[to] = place;
  }
  return true;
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
