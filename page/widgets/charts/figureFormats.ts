/*
 * Turns statistics into the short texts shown with charts, and puts NO_FIGURE where there is no
 * finite number. Most texts go through figureText or fourSignificant, which differ in how many
 * digits they keep.
 */
import { formatSignificant } from '../../../common/document/stateIntervals';
import { withMinusSign } from '../../../common/text/minusSign';
import { figureDisplayedError, numberFormatter, withErrorSuffix } from '../../engine/figures/figureTexts';
import { isFiniteNumber, NO_FIGURE } from '../../kit/text/displayNumbers';
import { useModelStore } from '../../model/store/modelStore';

type Maybe = number | null | undefined;

const fiveSignificant = numberFormatter(1);

export function figureText(x: Maybe): string {
  return isFiniteNumber(x) ? fiveSignificant(x) : NO_FIGURE;
}

interface MeanFigure {
  mean?: number | null;
  exact?: boolean;
  meanSe?: number | null;
}

/** The mean, with the error that the user wants to see behind a sampled one. */
export function meanWithError({ mean, exact, meanSe }: MeanFigure): string {
  // The setting is read at the moment of the call, without a subscription, so the text follows a
  // change only when the caller runs again.
  const error = figureDisplayedError({ exact, error: meanSe }, useModelStore.getState().accuracyDisplay);
  return withErrorSuffix(figureText(mean), error, figureText);
}

interface IntervalFigure {
  lo?: number | null;
  hi?: number | null;
  undefined?: boolean;
}

export function intervalText(interval: IntervalFigure | null | undefined): string {
  // Here undefined is a flag on the interval. Without the flag, an interval that lacks one end is
  // still written, with NO_FIGURE at that end.
  if (!interval || interval.undefined) return NO_FIGURE;
  return `${figureText(interval.lo)} to ${figureText(interval.hi)}`;
}

export function fourSignificant(x: Maybe): string {
  return isFiniteNumber(x) ? withMinusSign(formatSignificant(x, 4)) : NO_FIGURE;
}

export function pValueText(p: Maybe): string {
  // A missing p fails the first check and ends as NO_FIGURE in fourSignificant; 0.0004 reads "<
  // 0.001".
  return isFiniteNumber(p) && p < 0.001 ? '< 0.001' : fourSignificant(p);
}

/** A p value beside figures of five digits. */
export function fitPValueText(p: Maybe): string {
  return isFiniteNumber(p) && p < 0.001 ? '< 0.001' : figureText(p);
}

/** How far each value lies from the mean of all; a gap stays one. */
export function absoluteDeviations(values: readonly Maybe[]): (number | null)[] {
  const finite = values.filter(isFiniteNumber);
  // For 1, null and 5 the mean is 3 and the result 2, null, 2. The 0 only avoids a division by
  // zero: without finite values each result is null.
  const mean = finite.length ? finite.reduce((sum, x) => sum + x, 0) / finite.length : 0;
  return values.map((x) => (isFiniteNumber(x) ? Math.abs(x - mean) : null));
}
