import { formatSignificant } from '../../../common/document/stateIntervals';
import { withMinusSign } from '../../../common/text/minusSign';
import { isFiniteNumber, NO_FIGURE } from '../../kit/text/displayNumbers';

type Maybe = number | null | undefined;

/** A figure of the tables. */
export function formatRiskFigure(x: Maybe): string {
  if (!isFiniteNumber(x)) return NO_FIGURE;
  const size = Math.abs(x);
  return withMinusSign(
    size >= 1e6 || (size !== 0 && size < 1e-4) ? x.toExponential(2) : formatSignificant(x, 5),
  );
}

/** A figure in full, for copies and tips. */
export function plainNumberText(x: Maybe): string {
  return isFiniteNumber(x) ? String(x) : '';
}

export function formatExceedancePercent(share: number): string {
  return `${Number((100 * share).toFixed(2))}%`;
}

/** A value that a tail chart reads. */
export function formatCursorValue(x: Maybe): string {
  if (!isFiniteNumber(x)) return NO_FIGURE;
  const size = Math.abs(x);
  const hasExponent = size >= 1e5 || (size !== 0 && size < 0.01);
  return withMinusSign(hasExponent ? x.toExponential(2) : String(Number(x.toFixed(3)) || 0));
}

/** A level in per cent, without the sign and without rounding noise. */
export function formatPercentNumber(percent: number): string {
  return String(Number(percent.toFixed(6)));
}
