import type { TimeSeriesKind } from './timeSeriesCatalogue';

/** Each value leans on a chosen number of previous rows. */
export const takesSeriesOrder = kindsTest('ar', 'var');

/** Takes ARMA orders and a mean (for `arima` a drift). */
export const isArmaKind = kindsTest('ma', 'arma', 'arima');

export const allowsLogScale = kindsTest(
  'ma',
  'arma',
  'arima',
  'localLevel',
  'localTrend',
  'dampedTrend',
  'seasonal',
  'changePoint',
  'var',
);

/** Reads a second column: the number tested (`proportions`) or the exposure (`counts`). */
export const takesTrialsColumn = kindsTest('counts', 'proportions');

/** Takes a number of changes to look for. */
export const isChangeKind = kindsTest('changePoint', 'changeRate');

const takesNoRegressors = kindsTest('var', 'commonTrend', 'hiddenMarkov', 'regimeSwitching', 'tracking');

export function takesRegressors(kind: TimeSeriesKind): boolean {
  return !takesNoRegressors(kind);
}

/** Reads the times themselves from the time column, which must increase row by row. */
export const readsTimeColumn = kindsTest('tracking', 'stateSpace');

/** Reads several series columns instead of one value column. */
export const isMultiSeriesKind = kindsTest('var', 'commonTrend');

/** Takes a number of hidden regimes. */
export const isRegimeKind = kindsTest('hiddenMarkov', 'regimeSwitching');

/** In a longer season an effect for each step of it could not be learned: it goes in waves. 0: an effect for each step. */
export function wavesOfSeason(length: number): number {
  return length > 24 ? 2 : 0;
}

function kindsTest(...kinds: TimeSeriesKind[]) {
  return (kind: TimeSeriesKind): boolean => kinds.includes(kind);
}
