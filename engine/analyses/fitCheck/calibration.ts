/*
 * Sorts the rows by predicted share for each class, cuts them into parts and compares the mean
 * prediction with how often the class occurred. The same parts serve the real outcome and the made
 * data sets, whose gaps are the yardstick for the check.
 */
import type { FitCheck } from '../../../common/routes/learningRouteTypes';
import { meanOf } from '../../numeric/moments';
import { checkOf } from './fitChecks';

/**
 * Whether classes come as often as the network says: rows in order of their predicted share, in parts of equal counts.
 * `shares`: by row, class and draw; `made`: classes of the network's own data sets.
 */
export function calibrationOf(
  labels: readonly string[],
  outcome: Float64Array,
  shares: readonly Float64Array[][],
  made: readonly Float64Array[],
) {
  const rows = outcome.length;
  // About ten rows to a part, but from 2 to 10 parts: 45 rows give 4.
  const count = Math.max(2, Math.min(10, Math.floor(rows / 10)));
  const parts = labels.map((_, state) => {
    const predicted = shares.map((row) => meanOf(row[state]));
    const order = predicted.map((_share, i) => i).sort((a, b) => predicted[a] - predicted[b]);
    return Array.from({ length: count }, (_part, k) => {
      // Neighbouring parts share their rounded border, so no row is lost or doubled: 25 rows in 2
      // parts split into 12 and 13.
      const own = order.slice(Math.floor((k * rows) / count), Math.floor(((k + 1) * rows) / count));
      // Fewer rows than parts leave some empty, which would divide by zero later.
      return { own, predicted: own.map((i) => predicted[i]) };
    }).filter(({ own }) => own.length);
  });
  const observedIn = (column: Float64Array, own: number[], state: number) =>
    own.filter((i) => column[i] === state).length / own.length;
  const gap = (column: Float64Array) =>
    meanOf(
      parts.flatMap((bins, state) =>
        bins.map(({ own, predicted }) => Math.abs(observedIn(column, own, state) - meanOf(predicted))),
      ),
    );
  const check: FitCheck = checkOf(
    'mean gap between predicted and observed shares',
    gap(outcome),
    made.map(gap),
    true,
  );
  const classes = labels.map((label, state) => ({
    class: label,
    bins: parts[state].map(({ own, predicted }) => ({
      rows: own.length,
      predictedLo: Math.min(...predicted),
      predictedHi: Math.max(...predicted),
      predicted: meanOf(predicted),
      observed: observedIn(outcome, own, state),
    })),
  }));
  return { calibration: { rows, bins: count, classes }, check };
}
