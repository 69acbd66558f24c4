const NICE_STEPS = [1, 2, 2.5, 5, 10];

/** Evenly spaced values from end to end. */
export function evenTicks(lo: number, hi: number, parts = 4): number[] {
  if (!(hi > lo)) return [lo];
  const values = Array.from({ length: parts + 1 }, (_, i) => lo + (i / parts) * (hi - lo));
  return withCleanZero(values, hi - lo);
}

/** Round values inside the range, at about `count` of them. */
export function niceTicks(lo: number, hi: number, count = 5): number[] {
  if (!(hi > lo)) return [lo];
  const wanted = (hi - lo) / Math.max(1, count);
  const power = 10 ** Math.floor(Math.log10(wanted));
  const step = (NICE_STEPS.find((nice) => nice * power >= wanted) ?? 10) * power;
  const decimals = Math.min(20, Math.max(0, 1 - Math.floor(Math.log10(step))));
  const values = multiples(lo, hi, step).map((value) => Number(value.toFixed(decimals)));
  return withCleanZero(values, hi - lo);
}

/** Round values with never more than `count` intervals between them. */
export function boundedNiceTicks(lo: number, hi: number, count = 5): number[] {
  const range = hi - lo;
  if (!(range > 0)) return [lo];
  const power = 10 ** Math.floor(Math.log10(range / count));
  const step = (NICE_STEPS.find((nice) => range / (nice * power) <= count) ?? 10) * power;
  const values = multiples(lo, hi, step).map((value) => Number(value.toPrecision(12)));
  return withCleanZero(values, range);
}

function multiples(lo: number, hi: number, step: number) {
  const first = Math.ceil(lo / step);
  const values: number[] = [];
  for (let k = first; k * step <= hi + step * 1e-9; k++) values.push(k * step);
  return values;
}

/** What only rounding keeps from 0 is 0. */
function withCleanZero(values: number[], range: number) {
  return values.map((value) => (Math.abs(value) < 1e-9 * (range || 1) ? 0 : value));
}
