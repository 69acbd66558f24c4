// Gates of fault trees over times to failure, and over probabilities of failure on demand.

type List = ArrayLike<number>;

/** The last time, when the inputs fail in the order given; else never. */
export function inOrder(times: List): number {
  for (let i = 1; i < times.length; i++) {
    if (Number.isNaN(times[i] + times[i - 1])) return Number.NaN;
    if (times[i] <= times[i - 1]) return Number.POSITIVE_INFINITY;
  }
  return times[times.length - 1];
}

/** 1 − the product of 1 − p, with all its digits for rare failures. */
export function anyFails(chances: List): number {
  let logSurvival = 0;
  for (let i = 0; i < chances.length; i++) logSurvival += Math.log1p(-chances[i]);
  return -Math.expm1(logSurvival);
}

/** The chance that at least k components fail; the list holds k, then their chances. */
export function atLeastFail(list: List): number {
  const k = Math.ceil(list[0]);
  if (!(k >= 1)) return k < 1 ? 1 : Number.NaN;
  if (k >= list.length) return 0;
  // chance[j]: exactly j have failed so far; the last entry gathers k and more, so rare figures keep their digits.
  const chance = new Float64Array(k + 1);
  chance[0] = 1;
  for (let i = 1; i < list.length; i++) {
    const p = list[i];
    chance[k] += chance[k - 1] * p;
    for (let j = k - 1; j > 0; j--) chance[j] = chance[j] * (1 - p) + chance[j - 1] * p;
    chance[0] *= 1 - p;
  }
  return chance[k];
}
