/** How the accuracy of figures is shown: as half of a 90 % interval, or as a standard error. */
export type AccuracyDisplay = 'interval' | 'se';

type Maybe = number | null | undefined;

/** The normal quantile of a 90 % interval. */
export const INTERVAL_Z = 1.645;

/** t(0.95) by the number of replicates, with one degree of freedom less. */
const T_QUANTILES: Record<number, number> = {
  2: 6.314,
  3: 2.92,
  4: 2.353,
  5: 2.132,
  6: 2.015,
  7: 1.943,
  8: 1.895,
  9: 1.86,
  10: 1.833,
};

/** How many independent replicates the engine makes of a run of so many particles. */
export function replicateCount(particles?: Maybe): number {
  return (particles ?? 1000) >= 64_000 ? 8 : 4;
}

export function tQuantileFor(replicates?: Maybe, particles?: Maybe): number {
  const count = replicates && replicates >= 2 ? replicates : replicateCount(particles);
  return count > 10 ? INTERVAL_Z : (T_QUANTILES[count] ?? T_QUANTILES[2]);
}

export function intervalHalfWidth(standardError: number, replicates?: Maybe, particles?: Maybe): number {
  return tQuantileFor(replicates, particles) * standardError;
}

/** A standard error as the user wants errors shown. */
export function displayedError(
  standardError: number,
  display: AccuracyDisplay,
  replicates?: Maybe,
  particles?: Maybe,
): number {
  return display === 'se' ? standardError : intervalHalfWidth(standardError, replicates, particles);
}

/** The same for an error that does not come from replicates. */
export function ownErrorForDisplay(error: number, display: AccuracyDisplay): number {
  return display === 'se' ? error : INTERVAL_Z * error;
}

/** The shown error of a figure that has a standard error, a half-width, or both. */
export function errorForDisplay(
  display: AccuracyDisplay,
  standardError: Maybe,
  halfWidth: Maybe,
  replicates?: Maybe,
  particles?: Maybe,
): number | undefined {
  const t = tQuantileFor(replicates, particles);
  if (display === 'se') return standardError ?? scaled(halfWidth, 1 / t);
  return halfWidth ?? scaled(standardError, t);
}

export function halfWidthToDisplay(
  halfWidth: Maybe,
  display: AccuracyDisplay,
  replicates?: Maybe,
  particles?: Maybe,
): number | undefined {
  return scaled(halfWidth, display === 'se' ? 1 / tQuantileFor(replicates, particles) : 1);
}

function scaled(value: Maybe, factor: number) {
  return typeof value === 'number' ? value * factor : undefined;
}

export function accuracyDisplayLabel(display: AccuracyDisplay): string {
  return display === 'se' ? 'SE' : '90% interval';
}
