import type { RandomSource } from '../../common/laws/lawTypes';
import { standardNormalQuantile } from '../../common/laws/standardNormal';

/**
 * What random numbers are for. Equal keys give equal numbers, whichever thread asks and in whatever order, and a
 * longer column begins with the numbers of a shorter one.
 */
export interface RandomKey {
  seed: number;
  group?: number;
  replicate?: number;
  node?: number;
  purpose?: number;
}

export interface RandomStream extends RandomSource {
  /** Fills the first `count` cells with numbers strictly between 0 and 1. */
  fillUniform(out: Float64Array, count?: number): void;
  /** Fills the first `count` cells with standard normal numbers. */
  fillNormal(out: Float64Array, count?: number): void;
}

/** The stream of a key: a small fast chaotic generator (Doty-Humphrey's sfc32) whose state is a hash of the key. */
export function randomStream(key: RandomKey): RandomStream {
  const state = startOf(key);
  const uniform = () => {
    const high = step(state) >>> 0;
    return (high * 0x100000 + (step(state) >>> 12) + 0.5) * 2 ** -52;
  };

  const fillUniform = (out: Float64Array, count = out.length) => {
    for (let i = 0; i < count; i++) out[i] = uniform();
  };

  return {
    uniform,
    normal: () => standardNormalQuantile(uniform()),
    fillUniform,
    fillNormal(out, count = out.length) {
      fillUniform(out, count);
      normalQuantiles(out, out, count);
    },
  };
}

/** Uniform numbers by their places: two whole numbers find the same one again, in whatever order they are asked for. */
export function placedNumbers(key: RandomKey): (seed: number, place: number) => number {
  const [a, b] = startOf(key);
  return (seed, place) => {
    const high = mixed(mixed(a ^ seed) + Math.imul(place, 0x9e3779b9));
    const low = mixed(high + b);
    return ((high >>> 0) * 0x100000 + (low >>> 12) + 0.5) * 2 ** -52;
  };
}

/** The standard normal quantile of each of the first `count` shares; `out` may be `shares`. */
export function normalQuantiles(out: Float64Array, shares: Float64Array, count: number): void {
  for (let i = 0; i < count; i++) {
    const x = shares[i] - 0.5;
    const r = 0.180625 - x * x;
    // Six draws in seven lie in the centre, where Wichura's fraction gives the quantile; its sums in pairs run side by side.
    if (r >= 0) {
      const r2 = r * r;
      const r4 = r2 * r2;
      const top =
        3.3871328727963665 +
        133.14166789178438 * r +
        (1971.5909503065513 + 13731.69376550946 * r) * r2 +
        (45921.95393154987 + 67265.7709270087 * r + (33430.57558358813 + 2509.0809287301227 * r) * r2) * r4;
      const bottom =
        1 +
        42.31333070160091 * r +
        (687.1870074920579 + 5394.196021424751 * r) * r2 +
        (21213.794301586597 + 39307.89580009271 * r + (28729.085735721943 + 5226.495278852854 * r) * r2) * r4;
      out[i] = (x * top) / bottom;
    } else out[i] = standardNormalQuantile(shares[i]);
  }
}

function step(state: Int32Array): number {
  const b = state[1];
  const c = state[2];
  const result = (((state[0] + b) | 0) + state[3]) | 0;
  state[0] = b ^ (b >>> 9);
  state[1] = (c + (c << 3)) | 0;
  state[2] = (((c << 21) | (c >>> 11)) + result) | 0;
  state[3] = (state[3] + 1) | 0;
  return result;
}

function startOf({ seed, group = 0, replicate = 0, node = 0, purpose = 0 }: RandomKey): Int32Array {
  const state = Int32Array.of(0x243f6a88, 0x13198a2e, 0x299f31d0, 1);
  // A seed may be any number: both halves of its bits count.
  const words = new Int32Array(Float64Array.of(seed).buffer);
  for (const word of [...words, group, replicate, node, purpose]) {
    state[0] = mixed(state[0] ^ word);
    state[1] = mixed(state[1] + state[0]);
    state[2] = mixed(state[2] ^ state[1]);
  }
  for (let i = 0; i < 12; i++) step(state);
  return state;
}

function mixed(word: number) {
  let x = Math.imul(word ^ (word >>> 16), 0x7feb352d);
  x = Math.imul(x ^ (x >>> 15), 0x846ca68b);
  return x ^ (x >>> 16);
}
