import { formatSignificant } from '../../../common/document/stateIntervals';
import type { PairFigures } from '../../../common/routes/pairReportTypes';
import { withMinusSign } from '../../../common/text/minusSign';

/** Above so many nodes a picker has a search box. */
export const NODE_SEARCH_THRESHOLD = 15;
/** A longer read of the dependency matrix asks first. */
export const SLOW_READ_SECONDS = 10;

type Maybe = number | null | undefined;

const NOTHING = '—';

const isNumber = (x: unknown): x is number => typeof x === 'number' && Number.isFinite(x);

/** Rounded, and without a minus before a zero. */
function rounded(x: number, decimals = 2) {
  return String(Number(x.toFixed(decimals)) || 0);
}

export function tornadoNumber(x: Maybe): string {
  if (!isNumber(x)) return NOTHING;
  const size = Math.abs(x);
  if (size !== 0 && (size < 1e-4 || size >= 1e5)) return withMinusSign(x.toExponential(1));
  return withMinusSign(size !== 0 && size < 0.01 ? formatSignificant(x, 2) : rounded(x));
}

export function twoDecimals(x: Maybe): string {
  return isNumber(x) ? withMinusSign(rounded(x)) : '';
}

/** The key of a percentile in a curve point's record. */
export function percentileKey(percentile: number): string {
  return rounded(percentile, 3);
}

export type DependencyCoefficient = 'mi' | 'pearson' | 'spearman';

export function coefficientOf(cell: PairFigures, coefficient: DependencyCoefficient): Maybe {
  if (coefficient === 'mi') return cell.normalisedMi;
  return coefficient === 'pearson' ? cell.pearson : cell.spearman;
}

/** Whether one of the pair had the same value in every draw. */
export function isConstantPair(cell: PairFigures): boolean {
  return isConstantFigure(cell.mi, cell.miSe) && isConstantFigure(cell.pearson, cell.pearsonSe);
}

function isConstantFigure(figure: Maybe, error: Maybe) {
  return !isNumber(figure) || (figure === 0 && !error);
}
