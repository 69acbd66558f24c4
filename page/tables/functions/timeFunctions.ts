/*
 * Describes the ways in which an expression reads earlier steps and the time, and holds the means
 * to talk about lags. The rows are signatures with help text, which functionsOf turns into the
 * Time functions; nothing here evaluates them. A lag counts steps backwards throughout: the k of
 * Previous(x, k), the numbers in ReadLags and the argument of lagWords are the same measure, with
 * 0 for the step itself.
 */
import { functionsOf, type MathFunction } from '../../../common/functions/functionRow';

/** By these an expression of a dynamic network reads earlier steps and the time. */
export const TIME_FUNCTIONS: readonly MathFunction[] = functionsOf('Time', [
  {
    sig: 'Previous(x)',
    summary:
      "x at the step before. The link from x must read t−1 (tick it in the link's menu; a link can read the step itself and earlier steps together, so x and Previous(x) can both appear). At the first step there is no step before: a dynamic node uses its first-step expression, an input its first value, and a node fixed for the run is itself.",
  },
  {
    sig: 'Previous(x, k)',
    fields: ['x', '2'],
    summary:
      "x k steps before (k a whole number, up to 64): Previous(x, 12) in a monthly model reads the same month last year. The link from x must read t−k; the link's menu sets single steps or a span such as t−1 … t−12. For its first k steps a node uses its first-step expression.",
  },
  {
    sig: 't',
    summary:
      "The step's time: the time column's value at this row (1, 2, 3 … when the table has none). For trends and dated effects, e.g. a + b * t.",
  },
  {
    sig: 'dt',
    summary:
      'The time since the step before: the gap in the time column (1 when the table has none). For uneven gaps, e.g. a tracking model: Normal(Previous(x) + v * dt, q * dt).',
  },
]);

/** Parent id → the lags at which its links read it; 0 for the step itself. */
export type ReadLags = ReadonlyMap<string, readonly number[]>;

/**
 * Words for a single lag, to be set within a sentence, hence without a capital or full stop. It
 * expects a whole number from 0 up and doesn't check it: 12 gives "12 steps back", and a negative
 * one would keep its minus sign.
 */
export function lagWords(lag: number): string {
  // Lag 0 is a real reading, not a missing one, and would otherwise come out as "0 steps back".
  if (lag === 0) return 'this step';
  // With 1 taken out, the plural is right for what remains, from 2 up. The words for 1 are those
  // that the help for Previous(x) uses.
  return lag === 1 ? 'the step before' : `${lag} steps back`;
}
