import type { Variable } from '../document/networkModel';
import { normalQuantiles, type RandomKey, type RandomStream, randomStream } from '../numeric/random';
import type { Step } from './steps';

/** The numbers that a step spends; `purpose` tells further ones of the same variable from the first. */
export function noiseOf(step: Step, count: number, key: RandomKey, purpose = 0): Float64Array[] {
  const noise = Array.from({ length: step.noises }, () => new Float64Array(count));
  fillNoise(noise, step, key, purpose);
  return noise;
}

export function fillNoise(
  noise: Float64Array[],
  { variable, noises }: { variable: Pick<Variable, 'index' | 'node'>; noises: number },
  key: RandomKey,
  purpose = 0,
): void {
  for (let i = 0; i < noises; i++) {
    const own = { ...key, node: variable.index, purpose: 2 * purpose + i };
    // Few states would come out alike in all runs, whose differences tell the errors.
    if (variable.node.states) randomStream(own).fillNormal(noise[i]);
    else fillEvenly(noise[i], own);
  }
}

let order = new Int32Array(0);

/** Standard normal numbers of which each equal share of the law holds two, in random order. */
function fillEvenly(out: Float64Array, key: RandomKey): void {
  fillPlaces(out, randomStream(key));
  normalQuantiles(out, out, out.length);
}

/**
 * Numbers between 0 and 1 of which each equal share holds two, in random order: figures that depend on few variables come out
 * much closer than from independent numbers, and none comes out worse. (With one in each share the errors would hang on the
 * last few draws of a long tail, and be told too small.) In the books: Latin hypercube sampling.
 */
export function fillPlaces(out: Float64Array, { fillUniform }: RandomStream): void {
  const count = out.length;
  if (order.length < count) order = new Int32Array(count);
  fillUniform(out);
  for (let i = 0; i < count; i++) {
    const j = Math.floor(out[i] * (i + 1));
    order[i] = order[j];
    order[j] = i;
  }
  fillUniform(out);
  for (let i = 0; i < count; i++) {
    const first = order[i] & ~1;
    out[i] = (first + out[i] * (first + 1 < count ? 2 : 1)) / count;
  }
}
