/*
 * Turns the written matrices of a state-space model into step parts whose expressions are text.
 * The cells are parsed first, so that an unreadable one ends in a Refusal; then the names in them
 * get ids kept apart from those of generated nodes, and the cells are rewritten with these ids.
 * Covariances become triangular factors, whose rows are multiplied by shared standard normal
 * drivers. States and series are put together last, as sums from which zero terms have dropped
 * out.
 */
import { uniqueIdentifier } from '../../../common/document/identifiers';
import type { SeriesRow, SeriesSpec } from '../../../common/document/learningTypes';
import {
  CELL_VARIABLES,
  cellFormulaNames,
  cellFormulaText,
  parseCellFormula,
} from '../../../common/learning/cellFormula';
import {
  OWN_NODE_NAMES,
  parseMatricesText,
  symmetricCell,
  type WrittenMatrices,
} from '../../../common/learning/matricesText';
import { readsOf } from '../../expressions/stepText';
import { Refusal } from '../../work/refusal';
import { vagueLaws } from './stateSpace';
import type { StepPart } from './trendStep';

/**
 * A state-space model as nodes: each state is its row of T over the states before and its row of the factor of Q times
 * standard normal drivers, so that the noises have exactly the covariance Q; each series is its row of Z with noise H.
 */
export function matricesStep(spec: SeriesSpec): StepPart[] {
  const { inputs, T, Q, Z, H, c, d, a0, P0 } = readMatrices(spec.matrices ?? '');
  const names = spec.variables?.length ? spec.variables : [spec.valueName || 'y'];
  if (names.length !== Z.length) throw new Refusal('Z needs a row for each series.');

  const several = names.length > 1;
  // With several series y holds an array, with one a plain number. Null or undefined stands for a
  // missing value and becomes NaN for the vague laws.
  const seenIn = ({ y }: SeriesRow, k: number) =>
    several ? (y as (number | null)[] | undefined)?.[k] : (y as number | null);
  const vague = vagueLaws(
    names.map((_, k) => (spec.series ?? []).map((row) => seenIn(row, k) ?? Number.NaN)),
  );
  const seriesId = (k: number) => (several ? `y${k + 1}` : 'y');
  // The series ids count as taken before any name from a cell gets its id, so that a parameter
  // written as y does not claim the node of the series.
  const taken = new Set(names.map((_, k) => seriesId(k)));
  const cells = [T, Q, Z, H, [c ?? [], d ?? [], a0 ?? []], P0 ?? []].flat(2);
  // Inputs are added even if no cell names them, so each still gets its node and column.
  const read = new Set([...cells.flatMap((cell) => cellFormulaNames(parseCellFormula(cell))), ...inputs]);
  const ids = new Map(
    [...read].map((name) => {
      // A name that looks like a generated node gets a prefix; otherwise a cell's parameter would
      // turn into a reference to that node.
      const isOwn = OWN_NODE_NAMES.test(name.toLowerCase());
      return [name, uniqueIdentifier(isOwn ? `parameter_${name}` : name, taken)];
    }),
  );
  const written = (cell: string) => cellFormulaText(parseCellFormula(cell), (name) => ids.get(name) ?? name);
  const texts = (matrix: string[][]) => matrix.map((row) => row.map(written));

  // These differ from row to row, so a factor entry that reads one must be dynamic. Inputs are
  // listed by id because the cells are already renamed when they are compared.
  const isGiven = new Set([...CELL_VARIABLES, ...inputs.map((name) => ids.get(name))]);
  const factor = (matrix: string[][], id: string, name: string) =>
    factorNodes(texts(matrix), id, name, (text) => readsOf([text]).some((each) => isGiven.has(each.id)));
  const q = factor(Q, 'lq', 'Noise factor');
  const p = P0 && factor(P0, 'lp', 'First state factor');
  // Without correlation each series carries its variance in its own Normal. One nonzero cell below
  // the diagonal means that the noises must share drivers, so H is factored too.
  const isCorrelated = H.some((row, i) => row.some((cell, j) => j < i && written(cell) !== '0'));
  const h = isCorrelated ? factor(H, 'lh', 'Measurement noise factor') : undefined;

  const transition = texts(T);
  const first = a0?.map(written);
  const added = (vector: string[] | undefined, i: number) => (vector ? product(written(vector[i]), '1') : '');
  const states = T.map((_, i): StepPart => {
    // Reading the states one row back keeps the states of a row from depending on each other. A
    // row of T with 1 and 0.5 gives Previous(s1) + 0.5 * Previous(s2).
    const moved = transition[i].map((cell, j) => product(cell, `Previous(s${j + 1})`));
    return {
      id: `s${i + 1}`,
      name: `State ${i + 1}`,
      role: 'dynamic',
      expression: `Arithmetic(${sumText([...moved, added(c, i), ...q.row(i, 'w')])})`,
      first:
        first && p
          ? `Arithmetic(${sumText([product(first[i], '1'), ...p.row(i, 'w')])})`
          : `Normal(0, ${vague.reach ** 2})`,
    };
  });
  const series = texts(Z).map((row, k): StepPart => {
    const signal = [...row.map((cell, j) => product(cell, `s${j + 1}`)), added(d, k)];
    // A variance of 0 leaves nothing to draw, so the series becomes a plain sum, as it does when
    // its noise comes from the u drivers.
    const variance = written(H[k][k]);
    return {
      id: seriesId(k),
      name: names[k],
      role: 'dynamic',
      expression:
        h || variance === '0'
          ? `Arithmetic(${sumText([...signal, ...(h?.row(k, 'u') ?? [])])})`
          : `Normal(${sumText(signal)}, ${variance})`,
      column: (row) => seenIn(row, k),
    };
  });
  const known = [...ids].map(([name, id]): StepPart => {
    const input = inputs.indexOf(name);
    return input < 0
      ? { id, name, role: 'static', expression: vague.parameter }
      : { id, name, role: 'input', expression: 'Arithmetic(0)', column: ({ x }) => x?.[input] };
  });
  // Parameters, factors and drivers stand ahead of the states and series that read them.
  return [
    ...known,
    ...[q, p, h].flatMap((each) => each?.nodes ?? []),
    ...drivers('w', 'Driver', [q, p]),
    ...drivers('u', 'Measurement driver', [h]),
    ...states,
    ...series,
  ];
}

function readMatrices(text: string): WrittenMatrices {
  try {
    const matrices = parseMatricesText(text);
    const { T, Q, Z, H, c = [], d = [], a0 = [], P0 = [] } = matrices;
    // The parsed cells are thrown away: this only makes a bad cell fail inside the try, so that
    // the caller can parse the same texts again.
    for (const cell of [T, Q, Z, H, [c, d, a0], P0].flat(2)) parseCellFormula(cell);
    return matrices;
  } catch (error) {
    throw new Refusal(`The matrices cannot be read: ${(error as Error).message}`);
  }
}

type Factor = ReturnType<typeof factorNodes>;

/** The Cholesky factor of a covariance, one node for each entry that is not always 0. */
export function factorNodes(
  matrix: string[][],
  word: string,
  name: string,
  changes: (text: string) => boolean = () => false,
) {
  const entries = new Map<string, StepPart>();
  const idOf = (i: number, j: number) => `${word}${i + 1}${j + 1}`;
  const entry = (i: number, j: number) => entries.get(idOf(i, j));
  // Column by column, diagonal first, since an entry needs the diagonal of its column and the
  // entries to its left. The matrix 4, 2 / 2, 5 gives 2, then 2 / 2 = 1, then sqrt(5 - 1^2) = 2.
  for (let j = 0; j < matrix.length; j++) {
    const diagonal = idOf(j, j);
    const isReduced = matrix.some((_, k) => k < j && entry(j, k));
    for (let i = j; i < matrix.length; i++) {
      // A diagonal that is always 0 leaves its column empty, which also avoids a division by it.
      if (i > j && !entry(j, j)) continue;
      const taken = matrix.flatMap((_, k) =>
        k < j && entry(i, k) && entry(j, k)
          ? [i === j ? ` - ${idOf(i, k)}^2` : ` - ${idOf(i, k)} * ${idOf(j, k)}`]
          : [],
      );
      const own = symmetricCell(matrix, i, j);
      if (own === '0' && !taken.length) continue;
      const rest = own + taken.join('');
      // A covariance may be singular, and rounding must not take it below 0.
      const root = `sqrt(${isReduced ? `max(0, ${rest})` : rest})`;
      const share = `${bracketed(rest)} / ${diagonal}`;
      const text = i === j ? root : isReduced ? `if(${diagonal} > 0, ${share}, 0)` : share;
      // An entry built on a changing one changes too; those it reads were made earlier in the
      // loops.
      const readsChanging = readsOf([text]).some(({ id }) => entries.get(id)?.role === 'dynamic');
      entries.set(idOf(i, j), {
        id: idOf(i, j),
        name: `${name} ${i + 1},${j + 1}`,
        role: readsChanging || changes(text) ? 'dynamic' : 'static',
        expression: `Arithmetic(${text})`,
      });
    }
  }
  return {
    nodes: [...entries.values()],
    /** Row `i` times the drivers. */
    row: (i: number, driver: string) =>
      matrix.map((_, j) => (entry(i, j) ? `${idOf(i, j)} * ${driver}${j + 1}` : '')),
    isDriven: (j: number) => !!entry(j, j),
    size: matrix.length,
  };
}

export function drivers(id: string, name: string, factors: (Factor | undefined)[]): StepPart[] {
  // Factors may differ in size or be undefined, and a column without a diagonal entry needs no
  // driver.
  const size = Math.max(0, ...factors.map((factor) => factor?.size ?? 0));
  return Array.from({ length: size }, (_, j) => j)
    .filter((j) => factors.some((factor) => factor?.isDriven(j)))
    .map((j) => ({
      id: `${id}${j + 1}`,
      name: `${name} ${j + 1}`,
      role: 'dynamic',
      expression: 'Normal(0, 1)',
    }));
}

function product(factor: string, value: string) {
  // The empty text marks a term that sumText drops; if all terms drop, the sum is 0.
  if (factor === '0') return '';
  if (value === '1') return factor;
  return factor === '1' ? value : `${bracketed(factor)} * ${value}`;
}

function sumText(terms: string[]) {
  return terms.filter(Boolean).join(' + ') || '0';
}

/** The text as one factor of a product. */
function bracketed(text: string) {
  return /^[\w.]+$/.test(text) ? text : `(${text})`;
}
