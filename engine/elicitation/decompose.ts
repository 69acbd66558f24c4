/*
 * Turns a full probability table into a multinomial logit with one baseline and one additive
 * effect for each non-reference state of each parent. The cells are read into one flat array, and
 * each node state but the first gets its effects from averaged log-odds against the first. The
 * table is then rebuilt from these effects, which gives the largest error. Answers derived from
 * the same coefficients follow as a seed, and a trial fit of them adds the cases that tell rival
 * rules apart. All steps share one numbering of the columns, so reading, averaging and rebuilding
 * must agree on it.
 */
import type {
  ElicitationCase,
  ElicitationFit,
  FitAnswer,
  FitChild,
  FitFactor,
} from '../../common/routes/elicitationRouteTypes';
import { gridCells, gridRows } from '../document/grid';
import { dot } from '../numeric/linear';
import { Refusal } from '../work/refusal';
import { designColumns, predictorTerms, referenceCase, rowOf, statePosition } from './design';
import { sharesOf } from './discreteFit';
import { oddsTerms } from './effectTerm';
import { caseKey, caseWords, trueStateOf } from './expertAnswers';
import { checkCells } from './expressionTable';
import { fitCases } from './fit';
import { widestCase } from './undecidedCase';
import { sumText } from './writing';

/**
 * The order of `parents` fixes which column of the table belongs to which case: the last parent
 * changes fastest.
 */
export interface DecomposeRequest {
  child: FitChild;
  parents: Pick<FitFactor, 'id' | 'type' | 'states' | 'reference'>[];
  /** The table: a row for each state of the node. */
  probabilities: number[][];
}

interface DecomposedTable extends ElicitationFit {
  /** The largest change of a cell, and its case. */
  residual: { max: number; maxConfig: ElicitationCase };
  /** Answers that lead to the same expression. */
  seed: Omit<FitAnswer, 'id'>[];
}

/**
 * Keeps logarithms finite for cells of 0 or 1, and sets the scale of the error that still counts
 * as exact.
 */
const LEAST = 1e-6;

/** A table as a baseline and one effect on the odds for each other state of each parent. */
export function decomposeTable({ child, parents, probabilities }: DecomposeRequest): DecomposedTable {
  const states = child?.states ?? [];
  if (states.length < 2 || !parents?.length || parents.some((parent) => !parent.states?.length))
    throw new Refusal('Main effects need a node with states and parents with states.');
  checkCells(child, parents);
  const sizes = parents.map((parent) => parent.states!.length);
  const count = sizes.reduce((a, b) => a * b, 1);
  const configAt = (column: number): ElicitationCase => {
    const positions = positionsAt(column, sizes);
    return Object.fromEntries(parents.map(({ id, states: own }, i) => [id, own![positions[i]]]));
  };
  const stored = gridCells(
    probabilities,
    states,
    count,
    (column) => ` for ${caseWords(configAt(column), parents)}`,
  );
  if (typeof stored === 'string') throw new Refusal(`“${child.id}” cannot be read: ${stored}.`);

  // A reference that is not among the states gives -1, so the first state takes its place; the
  // design columns fall back in the same way.
  const usual = parents.map((parent) => Math.max(0, statePosition(parent, parent.reference)));
  const effects = states.slice(1).map((_, s) => mainEffects(stored, s + 1, states.length, sizes, usual));
  const columns = designColumns(parents, [], { shapes: {}, codings: {} });
  // The order must match `columns`: the intercept, then each parent's states without the usual
  // one, whose move is 0.
  const coefficients = effects.map(({ base, moves }) =>
    Float64Array.from([base, ...moves.flatMap((own, i) => own.filter((_, state) => state !== usual[i]))]),
  );

  const fitted = new Float64Array(stored.length);
  const residual = { max: 0, column: 0 };
  for (let column = 0; column < count; column++) {
    const positions = positionsAt(column, sizes);
    const odds = effects.map(({ base, moves }) =>
      positions.reduce((sum, state, i) => sum + moves[i][state], base),
    );
    // The first state's score is fixed at 0, as the others are odds against it: a single log-odds
    // of ln 3 gives shares of 0.25 and 0.75.
    sharesOf([0, ...odds]).forEach((share, s) => {
      const cell = column * states.length + s;
      fitted[cell] = share;
      const change = Math.abs(share - stored[cell]);
      if (change > residual.max) Object.assign(residual, { max: change, column });
    });
  }
  const reference = referenceCase(parents);
  const seedOf = (role: string, config: ElicitationCase) => ({
    role,
    config,
    probabilities: sharesOf([0, ...coefficients.map((each) => dot(rowOf(columns, config), each))]),
  });
  const seed = [
    seedOf('baseline', reference),
    ...columns
      .filter(({ parent }) => parent)
      .map(({ moved }) => seedOf('effect', { ...reference, ...moved })),
  ];
  // Single effects don't say that they multiply; the cases that show it best do.
  const answers = seed.map((answer, i) => ({ id: String(i), ...answer }));
  const request = { child, parents, answers, model: { link: 'logit' } };
  const fit = fitCases(request);
  // Each rival rule that fits about as well contributes the case chosen for it, if there is one.
  // Several may name the same case, so repeats are dropped below.
  const telling = (fit.others ?? []).flatMap((other) => {
    const widest = widestCase(request, fit, other);
    return widest ? [widest.config] : [];
  });
  const isFirst = (config: ElicitationCase, i: number) =>
    telling.findIndex((each) => caseKey(each, parents) === caseKey(config, parents)) === i;
  seed.push(...telling.filter(isFirst).map((config) => seedOf('check', config)));
  // A yes/no column of 0 and 1 comes back as 0.000001 and 0.999999, a change of one `LEAST`, which
  // the factor 1.5 still lets pass as exact.
  return {
    status: residual.max < LEAST * 1.5 ? 'exact' : 'fitted',
    expression: `MultinomialLogit(${coefficients.map((each) => sumText(predictorTerms(columns, each))).join(', ')})`,
    link: 'logit',
    terms: oddsTerms(
      columns,
      coefficients,
      columns.map(() => false),
      trueStateOf(child),
      states,
    ),
    answers: [],
    missing: [],
    conflicts: [],
    suggestions: [],
    messages: [],
    alternatives: [],
    table: { probabilities: gridRows(fitted, states.length), partial: false },
    residual: { max: residual.max, maxConfig: configAt(residual.column) },
    seed,
  };
}

/**
 * The additive part of a state's log-odds against the first. As every combination stands in the table once, the least
 * squares are differences of means.
 */
function mainEffects(cells: Float64Array, state: number, states: number, sizes: number[], usual: number[]) {
  const count = cells.length / states;
  const sums = sizes.map((size) => Array<number>(size).fill(0));
  let whole = 0;
  const open = (share: number) => Math.min(1 - LEAST, Math.max(LEAST, share));
  for (let column = 0; column < count; column++) {
    const odds = Math.log(open(cells[column * states + state]) / open(cells[column * states]));
    whole += odds;
    positionsAt(column, sizes).forEach((position, i) => {
      sums[i][position] += odds;
    });
  }
  const mean = whole / count;
  // Each state of parent i stands in count / sizes[i] columns. With sizes 2 and 3, a state of the
  // second parent is in 6 / 3 = 2 of them, so its sum is halved.
  const means = sums.map((own, i) => own.map((sum) => (sum * sizes[i]) / count));
  // Moves from the overall mean to the usual case. Log-odds 0, 1, 2, 3 over two yes/no parents
  // have mean 1.5 and state means 0.5, 2.5 and 1, 2; with the first states usual, the base is 1.5
  // - 1 - 0.5 = 0 and the moves are 2 and 1.
  return {
    base: means.reduce((sum, own, i) => sum + own[usual[i]] - mean, mean),
    moves: means.map((own, i) => own.map((each) => each - own[usual[i]])),
  };
}

/** The state of each parent in a column; the last changes fastest. */
export function positionsAt(column: number, sizes: number[]): number[] {
  const positions = Array<number>(sizes.length);
  let rest = column;
  // Reads the column as a number with mixed digits, from the last one: with sizes 2 and 3, column
  // 4 gives 4 % 3 = 1, then 1 % 2 = 1.
  for (let i = sizes.length - 1; i >= 0; i--) {
    positions[i] = rest % sizes[i];
    rest = Math.floor(rest / sizes[i]);
  }
  return positions;
}
