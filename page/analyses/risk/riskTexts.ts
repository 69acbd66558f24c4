import { formatSignificant } from '../../../common/document/stateIntervals';
import { grouped } from '../../../common/text/countTexts';
import { withMinusSign } from '../../../common/text/minusSign';
import { formatTwoSignificant } from '../../engine/figures/figureTexts';
import { isFiniteNumber, NO_FIGURE } from '../../kit/text/displayNumbers';
import type { RiskCaseResult } from './riskReport';

type Maybe = number | null | undefined;

/** A figure of the tables. */
export function formatRiskFigure(x: Maybe): string {
  if (!isFiniteNumber(x)) return NO_FIGURE;
  const size = Math.abs(x);
  return withMinusSign(
    size >= 1e6 || (size !== 0 && size < 1e-4) ? x.toExponential(2) : formatSignificant(x, 5),
  );
}

/** The error of a figure, written as the figure is. */
export function formatRiskError(error: number, figure: Maybe): string {
  return formatRiskFigure(figure).includes('e') ? error.toExponential(1) : formatTwoSignificant(error);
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

/** With fewer particles beyond the level, another run may find a very different tail. */
const FEW_BEYOND = 5;

/** What to say where sampled tails rest on next to nothing. */
export function fewBeyondNote(cases: readonly RiskCaseResult[], level: number): string | undefined {
  const sampled = cases.flatMap(({ nodes }) => nodes.filter(({ n, exact }) => n && !exact));
  const counts = sampled.map(({ n, beyond }) => ({
    particles: n!,
    beyond: Math.round(beyond?.[String(level)] ?? n! * (1 - level / 100)),
  }));
  const [{ particles, beyond } = { particles: 0, beyond: Infinity }] = counts.sort(
    (a, b) => a.beyond - b.beyond,
  );
  if (!(beyond < FEW_BEYOND)) return undefined;
  const few = beyond > 1 ? `lie only ${beyond}` : beyond ? 'lies only 1' : 'lies none';
  return `Beyond ${formatPercentNumber(level)}% ${few} of ${grouped(particles)} particles, so another run may find a very different tail: take more particles.`;
}

/** A level in per cent, without the sign and without rounding noise. */
export function formatPercentNumber(percent: number): string {
  return String(Number(percent.toFixed(6)));
}
