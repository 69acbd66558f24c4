/*
 * Turns a regression's rows into typed columns, measures how each pair of them hangs together, and
 * adds a classical fit where one can be made. Columns stand outcome first, then factors, then
 * covariates, and pairs name them by position. Each column is ranked and binned once over its own
 * present values; pairs then work on the rows where both sides are present. Bins feed the mutual
 * information, while labels, numbers or ranks feed the measure that suits the kinds of the two
 * columns.
 */
import type { GlmSpec } from '../../common/document/learningTypes';
import { yesOf } from '../../common/learning/outcomeLabels';
import type {
  ClassicalRows,
  ConstructRequest,
  PairCell,
  PairVariable,
  PairwiseDataReport,
} from '../../common/routes/learningRouteTypes';
import { grouped } from '../../common/text/countTexts';
import { deviationOf, meanOf } from '../numeric/moments';
import { Refusal } from '../work/refusal';
import { kindRules, specOf } from './kinds/kindTable';
import { correlation } from './regression/regressionChecks';
import { designOf } from './regression/regressionDesign';
import { classicalRows } from './regression/rowDiagnostics';

/** From here on two regressors say nearly the same. */
const COLLINEAR = 0.9;
/**
 * Caps the bins of a numeric column; the square root rule in binnedColumn first asks for 20 at
 * 1806 values.
 */
const MOST_BINS = 20;
/** Of more rows only those that stand out are told: the answer is kept in the model. */
const MOST_TOLD = 5000;

/** A regression's data pair by pair, and the rows that a classical fit finds odd. */
export async function pairwiseReport({ construct, spec }: ConstructRequest): Promise<PairwiseDataReport> {
  if (construct !== 'glm') throw new Refusal('Only regressions are looked at pair by pair.');
  await kindRules(construct);
  const own = specOf(spec) as GlmSpec;
  if (!own.rows?.length) throw new Refusal('There are no rows to look at yet.');
  const variables = variablesOf(own);
  const columns = variables.map(preparedColumn);
  const cells: PairCell[] = [];
  for (let b = 1; b < columns.length; b++) for (let a = 0; a < b; a++) cells.push(pairCell(columns, a, b));
  const isRegressor = (i: number) => variables[i].role === 'regressor';
  const notes: string[] = [];
  let fit: ClassicalRows | undefined;
  // Refusals thrown above reach the caller, but one raised by the design or the fit only becomes a
  // note, so the pairs are still reported. Other errors go on up.
  try {
    fit = classicalRows(designOf(own));
    if (fit.rows.length > MOST_TOLD) {
      fit = { ...fit, rows: fit.rows.filter(({ outlier, influential }) => outlier || influential) };
      notes.push(
        `Of more than ${grouped(MOST_TOLD)} rows, the classical fit tells only those that stand out.`,
      );
    }
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    notes.push(error.message);
  }
  // A pair without a pearson counts as 0 here and so is never listed as collinear.
  return {
    variables,
    cells,
    collinear: cells.flatMap(({ a, b, pearson }) =>
      isRegressor(a) && isRegressor(b) && Math.abs(pearson ?? 0) >= COLLINEAR ? [{ a, b, pearson }] : [],
    ),
    ...(fit && { fit }),
    notes,
  };
}

function variablesOf({
  rows,
  covariates = [],
  factors = [],
  outcome,
  family,
  categories,
  outcomeStates,
}: GlmSpec): PairVariable[] {
  // Codes texts as places in a list of states: those of `order` that occur come first, then the
  // rest as they are met. With order low, high and texts high, low, null, mid, the states are low,
  // high, mid and the values 1, 0, null, 2.
  const labelled = (
    name: string,
    role: PairVariable['role'],
    texts: (string | null)[],
    order: string[] = [],
  ) => {
    const found = [...new Set(texts.filter((text) => text !== null))] as string[];
    const states = [
      ...order.filter((state) => found.includes(state)),
      ...found.filter((state) => !order.includes(state)),
    ];
    const places = new Map(states.map((state, i) => [state, i]));
    const values = texts.map((text) => (text === null ? null : places.get(text)!));
    return { name, role, kind: 'categorical' as const, states, values };
  };
  // Blank and absent values both become null, that is missing; the number 0 stays as the text "0".
  const text = (value: unknown) => String(value ?? '').trim() || null;
  const number = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : null);
  const name = outcome || 'y';
  const labels = family === 'bernoulli' ? [...new Set(rows.flatMap(({ y }) => text(y) ?? []))] : [];
  // With exactly two labels only the no is passed on as order, so it is coded 0 and the yes,
  // appended after it, 1.
  const isYesNo = labels.length === 2;
  const numeric =
    rows.every(({ y }) => y === null || typeof y === 'number') &&
    family !== 'categorical' &&
    family !== 'ordinal';
  // Levels are read by position among these main factors, so a row must list them in the same
  // order.
  const main = factors.filter(({ interaction }) => !interaction);
  return [
    numeric
      ? { name, role: 'outcome', kind: 'numeric', values: rows.map(({ y }) => number(y)) }
      : {
          ...labelled(
            name,
            'outcome',
            rows.map(({ y }) => text(y)),
            isYesNo
              ? labels.filter((label) => label !== yesOf(labels, outcomeStates))
              : categories?.map(String),
          ),
          // Yes stands above no: a correlation with it has a sign.
          ordered: family === 'ordinal' || isYesNo,
        },
    ...main.map((factor, k) =>
      labelled(
        factor.name,
        'factor',
        rows.map(({ levels }) => text(levels?.[k])),
      ),
    ),
    ...covariates.map(
      (covariate, k): PairVariable => ({
        name: covariate,
        role: 'regressor',
        kind: 'numeric',
        values: rows.map(({ x }) => number(x?.[k])),
      }),
    ),
  ];
}

export interface BinnedColumn {
  /**
   * Counted from 1, ties sharing their mean rank; NaN where missing.
   */
  ranks: Float64Array;
  /** The bin of each row, by counts that are as equal as ties allow; -1 where missing. */
  bins: Int32Array;
  /**
   * Bins run from 0 to one below this without gaps, so counts can be kept in arrays of this
   * length.
   */
  binCount: number;
}

interface PreparedColumn extends PairVariable, BinnedColumn {
  /** NaN where missing. */
  numbers: Float64Array;
}

/** Each column is ranked once, whatever it is paired with. */
function preparedColumn(variable: PairVariable): PreparedColumn {
  const numbers = Float64Array.from(variable.values, (value) => value ?? Number.NaN);
  return { ...variable, numbers, ...binnedColumn(numbers, variable.kind === 'categorical') };
}

/** `labels`: every value has a bin of its own. */
export function binnedColumn(numbers: Float64Array, labels = false): BinnedColumn {
  // Row positions in order of value. Missing ones go first, since comparisons with NaN would upset
  // the sort.
  const order = [...numbers.keys()]
    .filter((i) => !Number.isNaN(numbers[i]))
    .sort((a, b) => numbers[a] - numbers[b]);
  const ranks = new Float64Array(numbers.length).fill(Number.NaN);
  const bins = new Int32Array(numbers.length).fill(-1);
  // About the root of a fifth of the values, from 2 to 20: 100 values give 5.
  const wanted = Math.min(MOST_BINS, Math.max(2, Math.ceil(Math.sqrt(order.length / 5))));
  let binCount = 0;
  let before = -1;
  for (let from = 0; from < order.length; ) {
    let to = from;
    while (to < order.length && numbers[order[to]] === numbers[order[from]]) to++;
    // Equal values go together, by the middle of their run. With 10 distinct values and 2 bins
    // wanted, the fifth gives 0.9, hence bin 0, and the sixth 1.1, hence bin 1.
    const bin = Math.floor((wanted * (from + to)) / 2 / order.length);
    // Counts only bins that are entered: a long run of ties may jump over a number, which must not
    // leave an empty bin.
    if (labels || bin !== before) binCount++;
    before = bin;
    for (let i = from; i < to; i++) {
      // Mean of the ranks from + 1 to `to`: a tie at positions 2 and 3 gets 3.5.
      ranks[order[i]] = (from + to + 1) / 2;
      bins[order[i]] = binCount - 1;
    }
    from = to;
  }
  return { ranks, bins, binCount };
}

function pairCell(columns: PreparedColumn[], a: number, b: number): PairCell {
  const [first, second] = [columns[a], columns[b]];
  const both: number[] = [];
  for (let i = 0; i < first.bins.length; i++) if (first.bins[i] >= 0 && second.bins[i] >= 0) both.push(i);
  // Too few shared rows: the cell keeps its positions but no measures.
  if (both.length < 3) return { a, b };
  const pick = (column: Float64Array) => Float64Array.from(both, (i) => column[i]);
  const named = (column: PreparedColumn) => column.kind === 'categorical' && !column.ordered;
  // A column that is constant over the shared rows can lead to 0 / 0; the measure is then left
  // out.
  const known = (value: number) => (Number.isFinite(value) ? value : undefined);
  const information = mutualInformation(first, second, both);
  if (named(first) && named(second))
    return { a, b, ...information, pearson: known(cramer(first, second, both)) };
  // Groups must come first for the ratio, whichever side they stand on. It also fills `pearson`,
  // where it has no sign.
  if (named(first) || named(second)) {
    const [labels, numbers] = named(first) ? [first, second] : [second, first];
    const eta = known(correlationRatio(labels, numbers, both));
    return { a, b, ...information, pearson: eta, eta };
  }
  return {
    a,
    b,
    ...information,
    pearson: known(correlation(pick(first.numbers), pick(second.numbers))),
    spearman: known(correlation(pick(first.ranks), pick(second.ranks))),
  };
}

/** In bits, less what chance alone would show. */
export function mutualInformation(a: BinnedColumn, b: BinnedColumn, rows: ArrayLike<number>) {
  const joint = new Float64Array(a.binCount * b.binCount);
  const [ownA, ownB] = [new Float64Array(a.binCount), new Float64Array(b.binCount)];
  for (let k = 0; k < rows.length; k++) {
    const i = rows[k];
    joint[a.bins[i] * b.binCount + b.bins[i]]++;
    ownA[a.bins[i]]++;
    ownB[b.bins[i]]++;
  }
  const n = rows.length;
  // Empty cells are skipped, because 0 · log2(0) would be NaN.
  const entropy = (counts: Float64Array) =>
    counts.reduce((sum, count) => (count ? sum - (count / n) * Math.log2(count / n) : sum), 0);
  const cells = (counts: Float64Array) => counts.reduce((sum, count) => sum + Number(count > 0), 0);
  // Adds (filled cells − 1) / (2n·ln 2) bits to each entropy. For a full 2 × 2 table of 100 rows
  // that is 0.0072 for each margin and 0.0216 for the joint, so the information falls by 0.0072.
  const corrected = (counts: Float64Array) => entropy(counts) + (cells(counts) - 1) / (2 * n * Math.LN2);
  const [entropyA, entropyB] = [corrected(ownA), corrected(ownB)];
  // The correction can push the difference below 0, so it is cut there.
  const mi = Math.max(0, entropyA + entropyB - corrected(joint));
  const least = Math.min(entropyA, entropyB);
  return { mi, normalisedMi: least > 0 ? Math.min(1, mi / least) : 0 };
}

/** The part of a number's spread that lies between the groups, as a root. */
function correlationRatio(labels: PreparedColumn, { numbers }: PreparedColumn, rows: number[]): number {
  const own = Float64Array.from(rows, (i) => numbers[i]);
  const mean = meanOf(own);
  const sums = new Float64Array(labels.binCount);
  const counts = new Float64Array(labels.binCount);
  rows.forEach((row, i) => {
    sums[labels.bins[row]] += own[i];
    counts[labels.bins[row]]++;
  });
  // Groups without shared rows are passed over, as their mean would be 0 / 0.
  const between = sums.reduce(
    (total, sum, k) => (counts[k] ? total + counts[k] * (sum / counts[k] - mean) ** 2 : total),
    0,
  );
  // Between groups over total squares, given that deviationOf divides by n − 1. Groups 1, 1 and 3,
  // 3 have 4 of each, hence 1.
  return Math.sqrt(between / (deviationOf(own) ** 2 * (own.length - 1)));
}

/** Cramér's V. */
function cramer(a: PreparedColumn, b: PreparedColumn, rows: number[]): number {
  const joint = new Float64Array(a.binCount * b.binCount);
  const [ownA, ownB] = [new Float64Array(a.binCount), new Float64Array(b.binCount)];
  for (const i of rows) {
    joint[a.bins[i] * b.binCount + b.bins[i]]++;
    ownA[a.bins[i]]++;
    ownB[b.bins[i]]++;
  }
  let squares = 0;
  joint.forEach((count, k) => {
    // Undoes the flat index: the quotient is the bin of `a`, the remainder that of `b`. It is 0
    // where a state has no shared rows, and such cells are skipped.
    const expected = (ownA[Math.floor(k / b.binCount)] * ownB[k % b.binCount]) / rows.length;
    if (expected) squares += (count - expected) ** 2 / expected;
  });
  const used = (counts: Float64Array) => counts.reduce((sum, count) => sum + Number(count > 0), 0);
  // Only states met in the shared rows count. Two states matched 5 and 5 give squares of 10 over
  // 10 rows, hence 1; a single state gives 0 / 0, which pairCell drops.
  return Math.sqrt(squares / rows.length / (Math.min(used(ownA), used(ownB)) - 1));
}
