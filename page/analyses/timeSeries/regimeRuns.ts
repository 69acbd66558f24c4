/** Steps one after the other in the same regime. */
export interface RegimeRun {
  /** From 1. */
  regime: number;
  /** The labels of its first and its last step. */
  from: string;
  to: string;
  /** In steps. */
  length: number;
}

/** The runs of the likeliest regime at each step, of equally likely ones the first. */
export function regimeRunsFromProbabilities(
  rows: readonly (readonly number[])[],
  labels: readonly string[],
): RegimeRun[] {
  return regimeRunsFromNumbers(rows.map(likeliestRegime), labels);
}

export function regimeRunsFromNumbers(regimes: readonly number[], labels: readonly string[]): RegimeRun[] {
  const runs: RegimeRun[] = [];
  regimes.forEach((regime, step) => {
    const label = labels[step] ?? String(step + 1);
    const last = runs.at(-1);
    if (last?.regime === regime) {
      last.to = label;
      last.length++;
    } else runs.push({ regime, from: label, to: label, length: 1 });
  });
  return runs;
}

/** From 1. */
export function likeliestRegime(probabilities: readonly number[]): number {
  return probabilities.indexOf(Math.max(...probabilities)) + 1;
}
