import type { AsymmetricFragment } from '../../../common/document/tableTypes';
import type { Grid } from './gridFrames';
import { normalisedColumn } from './normalisedShares';
import { isNumberText } from './tableConstants';

type Values = ReadonlyMap<string, number | string | undefined>;

/**
 * The shares of some states with the constants among them as they are now. Where one has another value than when the
 * others were typed, these share what it leaves. A constant that is no number gives NaN.
 */
function sharesNow(
  typed: readonly number[],
  names: readonly (string | null | undefined)[],
  values: Values,
): number[] {
  const set = typed.map((share, i) => {
    const value = values.get(names[i] ?? '');
    if (value === undefined) return share;
    return isNumberText(value) ? Number(value) : Number.NaN;
  });
  const isAsTyped = set.every((share, i) => share === typed[i]);
  return isAsTyped ? set : (normalisedColumn(set, names) ?? set);
}

/** The grid as its constants make it. What was typed is kept beside it as long as that is something else. */
export function gridNow<G extends Grid>(grid: G, values: Values): G {
  const { typed: before, ...plain } = grid;
  const { probabilities = [], cellRefs = {} } = grid;
  const typed = before ?? probabilities;
  const now = typed.map((row) => [...row]);
  const bound = new Set(Object.keys(cellRefs).map((cell) => Number(cell.split(',')[1])));
  for (const column of bound) {
    const shares = sharesNow(
      typed.map((row) => row[column]),
      typed.map((_, row) => cellRefs[`${row},${column}`]),
      values,
    );
    shares.forEach((share, row) => {
      if (column < now[row].length) now[row][column] = share;
    });
  }
  const isAsTyped = now.every((row, i) => row.every((share, column) => share === typed[i][column]));
  return { ...plain, probabilities: now, ...(!isAsTyped && { typed }) } as G;
}

/** The same for a fragment of asymmetric rules. */
export function fragmentNow(fragment: AsymmetricFragment, values: Values): AsymmetricFragment {
  const { typed: before, ...plain } = fragment;
  const typed = before ?? fragment.probs;
  const probs = sharesNow(typed, fragment.probRefs ?? [], values);
  return { ...plain, probs, ...(probs.some((share, i) => share !== typed[i]) && { typed }) };
}
