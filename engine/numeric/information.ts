/** Figures of information are in bits. Tables of two variables are flat: the second one changes fastest. */

export interface Information {
  /** Mutual information, without what chance alone would show. */
  bits: number;
  /** Its standard error; 0 for a computed table. */
  error: number;
  /** The entropy of each of the two. */
  entropies: [number, number];
}

export function entropy(shares: ArrayLike<number>): number {
  let sum = 0;
  let bits = 0;
  for (let i = 0; i < shares.length; i++) sum += shares[i];
  for (let i = 0; i < shares.length; i++) {
    if (shares[i] > 0) bits -= (shares[i] / sum) * Math.log2(shares[i] / sum);
  }
  return bits;
}

/**
 * What two variables tell of each other. `draws`: how many the table was counted from, for Miller and Madow's correction
 * (1955); absent = it was computed.
 */
export function tableInformation(table: ArrayLike<number>, columns: number, draws = Infinity): Information {
  const rows = table.length / columns;
  const first = new Float64Array(rows);
  const second = new Float64Array(columns);
  let sum = 0;
  for (let i = 0; i < table.length; i++) {
    first[Math.floor(i / columns)] += table[i];
    second[i % columns] += table[i];
    sum += table[i];
  }
  let mean = 0;
  let squares = 0;
  for (let i = 0; i < rows; i++) {
    for (let j = 0; j < columns; j++) {
      const share = table[i * columns + j] / sum;
      if (!(share > 0)) continue;
      const bits = Math.log2((share * sum * sum) / (first[i] * second[j]));
      mean += share * bits;
      squares += share * bits * bits;
    }
  }
  const freedom = (reached(first) - 1) * (reached(second) - 1);
  const unit = 1 / (2 * draws * Math.LN2);
  const bits = mean - freedom * unit;
  return {
    // What is less than this is rounding.
    bits: bits > 1e-12 ? bits : 0,
    // Near independence the figure spreads as a χ² of so many degrees does.
    error: Math.sqrt(Math.max(0, squares - mean * mean) / draws + 2 * freedom * unit * unit),
    entropies: [entropy(first), entropy(second)],
  };
}

function reached(shares: Float64Array) {
  return shares.reduce((count, share) => count + Number(share > 0), 0);
}

/** Normal variables of this correlation; beyond 20 bits one follows from the other. */
export function normalInformation(correlation: number): number {
  return -0.5 * Math.log2(Math.max(2 ** -40, 1 - correlation * correlation));
}

/** 0 for independent variables, 1 where one follows from the other. `numbers`: neither has states. */
export function normalisedInformation({ bits, entropies }: Information, numbers: boolean): number {
  // Nothing tells more of a state than there is to know of it; of a number there is no end to it.
  if (numbers) return Math.sqrt(1 - 2 ** (-2 * bits));
  const most = Math.min(...entropies);
  return most > 0 ? Math.min(1, bits / most) : 0;
}

const NEIGHBOURS = 3;

/**
 * What a number and a state tell of each other, from how close the nearest draws of the same state are (Ross, 2014).
 * `values` ascend; nothing when a state has too few draws for it.
 */
export function neighbourInformation(
  values: Float64Array,
  states: ArrayLike<number>,
  count: number,
): Pick<Information, 'bits' | 'error'> | undefined {
  const size = values.length;
  const byState = Array.from({ length: count }, (_, state) =>
    values.filter((_value, i) => states[i] === state),
  );
  if (byState.some(({ length }) => length > 0 && length <= NEIGHBOURS)) return undefined;
  let sum = 0;
  let squares = 0;
  for (const own of byState) {
    const ofState = digamma(own.length);
    own.forEach((value, place) => {
      // The nearest of the same state lie side by side around it.
      let [low, high] = [place, place];
      let distance = 0;
      while (high - low < NEIGHBOURS) {
        const below = low > 0 ? value - own[low - 1] : Infinity;
        const above = high + 1 < own.length ? own[high + 1] - value : Infinity;
        distance = Math.min(below, above);
        if (below <= above) low--;
        else high++;
      }
      // Values that repeat: as many as there are count as neighbours.
      const near = distance > 0 ? NEIGHBOURS : firstAbove(own, value) - firstNotBelow(own, value);
      const within =
        distance > 0
          ? firstNotBelow(values, value + distance) - firstAbove(values, value - distance)
          : firstAbove(values, value) - firstNotBelow(values, value);
      const nats = digamma(near) - ofState - digamma(Math.max(within, near));
      sum += nats;
      squares += nats * nats;
    });
  }
  const mean = sum / size;
  const bits = (digamma(size) + mean) / Math.LN2;
  return { bits: Math.max(0, bits), error: Math.sqrt((squares / size - mean * mean) / size) / Math.LN2 };
}

/** The position of the first of the ascending values that is not below a number. */
function firstNotBelow(values: Float64Array, value: number) {
  let low = 0;
  let high = values.length;
  while (low < high) {
    const half = (low + high) >> 1;
    if (values[half] < value) low = half + 1;
    else high = half;
  }
  return low;
}

function firstAbove(values: Float64Array, value: number) {
  let low = 0;
  let high = values.length;
  while (low < high) {
    const half = (low + high) >> 1;
    if (values[half] <= value) low = half + 1;
    else high = half;
  }
  return low;
}

/** The derivative of ln Γ at a positive number. */
export function digamma(x: number): number {
  let value = 0;
  let at = x;
  for (; at < 10; at++) value -= 1 / at;
  const inverse = 1 / (at * at);
  return (
    value +
    Math.log(at) -
    0.5 / at -
    inverse * (1 / 12 - inverse * (1 / 120 - inverse * (1 / 252 - inverse * (1 / 240 - inverse / 132))))
  );
}
