/*
 * Searches for the ranked expression whose table comes nearest to stored numbers. Unsuitable nodes
 * and a uniform table leave early with a status of their own, while cells that cannot be read
 * throw a `Refusal`. Otherwise a linear fit over sampled columns gives slopes that prepare the
 * parents, and one curve per aggregation is fitted to the same samples. Each resulting expression
 * is turned back into a full table and measured against the stored one. Both tables must hold
 * their cells in the same order, since they are compared index by index.
 */
import { RANKED_AGGREGATIONS } from '../../common/functions/rankedMeans';
import type { FitChild, FitFactor } from '../../common/routes/elicitationRouteTypes';
import { gridCells } from '../document/grid';
import { Refusal } from '../work/refusal';
import type { Stop } from '../work/stop';
import { positionsAt } from './decompose';
import { checkCells, expressionTable } from './expressionTable';
import { leastSquares } from './leastSquares';
import { closestCurve, curveExpression, withBestVariance } from './rankedCurve';
import { centreOf, rankedParent } from './rankedFit';

export interface StoredTableRequest {
  child: FitChild;
  parents: Pick<FitFactor, 'id' | 'type' | 'states'>[];
  storedTable: number[][];
}

interface FitError {
  columns: number;
  /** The largest difference of a cell. */
  maxCell: number;
  /**
   * Kullback-Leibler divergence of the generated from the stored shares, in natural logarithms,
   * averaged over the columns.
   */
  meanKL: number;
}

/**
 * Only `fitted` carries an expression. `noFit` still gives the error of the nearest one, and the
 * two early statuses have neither error nor alternatives.
 */
interface StoredTableFit {
  status: 'uniformDefault' | 'fitted' | 'notRanked' | 'noFit';
  expression?: string;
  fitError?: FitError;
  alternatives: { label: string; fitError: FitError }[];
  messages: string[];
}

/** A table whose cells are all further off than this is no ranked table. */
const FAR = 0.25;
/** So many columns are looked at while searching; the result is compared with all. */
const SEARCHED = 60;

/** The ranked expression that comes nearest to a table of typed numbers. */
export function fitStoredTable(
  { child, parents, storedTable }: StoredTableRequest,
  stop?: Stop,
): StoredTableFit {
  const states = child.states ?? [];
  const none = { alternatives: [], messages: [] as string[] };
  const unread = parents.find(
    ({ type, states: own }) => !own?.length || type === 'ContinuousInterval' || type === 'IntegerInterval',
  );
  if (child.type !== 'Ranked' || unread || !parents.length) {
    const why = unread
      ? `“${unread.id}” has no grades to weigh.`
      : 'Only a ranked node with parents has a ranked expression.';
    return { ...none, status: 'notRanked', messages: [why] };
  }
  checkCells(child, parents);
  const sizes = parents.map((parent) => parent.states!.length);
  const count = sizes.reduce((a, b) => a * b, 1);
  const cells = gridCells(storedTable, states, count, (column) => ` in column ${column + 1}`);
  if (typeof cells === 'string') throw new Refusal(`“${child.id}” cannot be fitted: ${cells}.`);
  if (cells.every((cell) => Math.abs(cell - 1 / states.length) <= 1e-9))
    return { ...none, status: 'uniformDefault' };

  // A column's shares lie side by side, so this is a view into `cells` and no copy: writing to it
  // would change the stored table.
  const sharesAt = (column: number) => cells.subarray(column * states.length, (column + 1) * states.length);
  // Steps that share no factor with the table's size meet every state of every parent.
  const searched = Math.min(count, SEARCHED);
  const samples = Array.from({ length: searched }, (_, i) => {
    // With 120 columns the stride is 2 and i = 1, 2, 3 give columns 3, 4, 7. Without the shift
    // only even columns would be seen. The shift stays below one stride, so no column is taken
    // twice.
    const column = Math.floor(((i + (searched < count ? (i * 0.618) % 1 : 0)) * count) / searched) % count;
    return { positions: positionsAt(column, sizes), shares: sharesAt(column), weight: 1 };
  });
  const slopes = leastSquares(
    samples.map(({ positions }) => [1, ...positions]),
    samples.map(({ shares }) => centreOf(shares)),
    samples.map(() => 1),
  ).coefficients;
  // Coefficient 0 belongs to the constant 1 at the front of each row, hence the offset of one.
  const ranked = parents.map((parent, i) => rankedParent(parent, slopes[i + 1]));

  const tried = RANKED_AGGREGATIONS.map(({ key, label }) => {
    stop?.check();
    const { curve } = closestCurve(key, ranked, samples);
    const expression = curveExpression(withBestVariance(curve, ranked, samples), ranked);
    return {
      label,
      expression,
      fitError: errorOf(cells, expressionTable(child, parents, [expression], { stop }), states.length),
    };
  });
  // A later aggregation must be better by more than 1e-6, so near ties go to the one listed first.
  const best = tried.reduce((a, b) => (b.fitError.meanKL < a.fitError.meanKL - 1e-6 ? b : a));
  const alternatives = tried.map(({ label, fitError }) => ({ label, fitError }));
  // The choice goes by the mean divergence, but one cell alone can reject it: 0.26 off in a single
  // cell means `noFit`.
  if (best.fitError.maxCell > FAR) {
    const off = Math.round(best.fitError.maxCell * 100);
    const message = `The nearest one, ${best.label.toLowerCase()}, is up to ${off} percentage points off in a cell.`;
    return { status: 'noFit', fitError: best.fitError, alternatives, messages: [message] };
  }
  const { expression, fitError } = best;
  return { status: 'fitted', expression, fitError, alternatives, messages: [] };
}

function errorOf(stored: Float64Array, generated: Float64Array, states: number): FitError {
  let maxCell = 0;
  let divergence = 0;
  stored.forEach((share, i) => {
    maxCell = Math.max(maxCell, Math.abs(share - generated[i]));
    // A stored 0 adds nothing, and the floor of 1e-9 keeps a generated 0 from making the sum
    // infinite. Stored 0.5, 0.5 against 0.25, 0.75 gives 0.5 ln 2 + 0.5 ln 0.667, about 0.144.
    if (share > 0) divergence += share * Math.log(share / Math.max(1e-9, generated[i]));
  });
  const columns = stored.length / states;
  return { columns, maxCell, meanKL: divergence / columns };
}
