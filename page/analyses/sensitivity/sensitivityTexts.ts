/*
 * Holds the fixed choices and texts of the sensitivity views and converts between what is typed,
 * what the engine sends and what is shown. Percentile text is parsed leniently, and table cells
 * pass through one formatter that handles missing, extreme and ordinary figures.
 */
import { formatSignificant } from '../../../common/document/stateIntervals';
import { SWEPT_STATISTICS } from '../../../common/results/statistics';
import type { TornadoGraph } from '../../../common/routes/sensitivityReportTypes';
import { withMinusSign } from '../../../common/text/minusSign';
import { summaryStatLabel } from '../blocks/statisticLabels';
import type { SensitivityView } from './sensitivityTypes';

export const SENSITIVITY_SUMMARY_STATS: string[] = [...SWEPT_STATISTICS];
export const PERCENTILE_PRESETS = [
  '5, 25, 50, 75, 95',
  '10, 50, 90',
  '1, 5, 25, 50, 75, 95, 99',
  '25, 50, 75',
];
/** How many inputs a view may be cut to. */
export const TOP_N_CHOICES = [5, 10, 20, 50];
/** Discretisation calculates once for each input: above the first it warns, above the second it refuses. */
export const DD_INPUT_WARNING = 20;
export const DD_INPUT_LIMIT = 50;

export const SENSITIVITY_VIEW_HINTS: Record<SensitivityView, string> = {
  mi: 'The mutual-information chart will rank each input by how much it tells you about the target.',
  tornado: 'The tornado will show how far each input swings the target.',
  curves: 'The sensitivity charts will show how the target’s distribution shifts across each input.',
  table: 'The tables will show the target’s statistics for each input.',
};

/**
 * A target state takes precedence over the statistic and the graph's own title: state "Yes" gives
 * "P(Yes)".
 */
export function graphTitle({ targetState, summaryStatistic, graphTitle: title }: TornadoGraph): string {
  if (targetState) return `P(${targetState})`;
  return summaryStatLabel(summaryStatistic) || title || 'Graph';
}

/** "95, 5 50" gives 5, 50 and 95. */
export function parsePercentiles(text: string): number[] {
  // Empty pieces must go before Number, which would turn them into 0, a valid percentile. Words
  // become NaN, fail both comparisons and are dropped; 0 and 100 are kept.
  const numbers = text
    .split(/[\s,]+/)
    .filter(Boolean)
    .map(Number)
    .filter((percent) => percent >= 0 && percent <= 100);
  // The comparator is needed because the default sort compares as text and would put 25 before 5.
  return [...new Set(numbers)].sort((a, b) => a - b);
}

/**
 * 120 gives 100 and -3 gives 0. NaN and both infinities give 0, so Infinity does not become 100.
 */
export function clampPercent(value: number): number {
  return Number.isFinite(value) ? Math.min(100, Math.max(0, value)) : 0;
}

const NOTHING = '—';

/** The engine may write a figure that is not finite as text. */
export function isMissingFigure(cell: unknown): boolean {
  // Only the whole text counts, in any letter case: "-Infinity" is missing, but a label such as "1
  // - Infinity" is not.
  if (typeof cell === 'string') return /^-?(nan|infinity)$/i.test(cell.trim());
  return cell === null || cell === undefined || (typeof cell === 'number' && !Number.isFinite(cell));
}

export function sensitivityCellText(cell: string | number | null | undefined): string {
  if (isMissingFigure(cell)) return NOTHING;
  if (typeof cell !== 'number') return cell as string;
  const size = Math.abs(cell);
  // 1500000 is shown as 1.50e+6 and 0.0005 as 5.00e-4. Zero is excluded from the small figures and
  // stays in plain form.
  const isExtreme = size >= 1e6 || (size !== 0 && size < 0.001);
  return withMinusSign(isExtreme ? cell.toExponential(2) : formatSignificant(cell, 5));
}

/** "p(Rain | Wind)" gives "P(Rain | Wind)". */
export function capitalProbability(text: string): string {
  // The word boundary leaves names that merely end in p alone, such as "exp(".
  return text.replace(/\bp\(/g, 'P(');
}
