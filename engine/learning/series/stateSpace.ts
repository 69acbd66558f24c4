/*
 * Turns matrices written by a user into a linear series model with parameters to learn. Their text
 * is parsed once into cell formulas, and the names that are neither inputs nor the time become the
 * parameters. For given parameter values, `linear` evaluates the cells into plain arrays, which
 * the filter reads for the likelihood and the draws. Where a cell depends on the time or an input,
 * `fill` overwrites those same arrays row by row, so a model must be read in the order of its
 * rows.
 */
import { entryOf } from '../../../common/document/entryOf';
import {
  type CellFormula,
  cellFormulaNames,
  evaluateCellFormula,
  parseCellFormula,
} from '../../../common/learning/cellFormula';
import { parseMatricesText } from '../../../common/learning/matricesText';
import { keptFor } from '../../../common/lists/keptFor';
import { deviationOf } from '../../numeric/moments';
import { Refusal } from '../../work/refusal';
import { drawnOn } from './heldCourse';
import { drawnEnd, filter, type LinearSeries } from './kalman';
import { type SeriesMaker, short } from './seriesModel';

/** How far from 0 a state may begin where nothing says how, and the law of every parameter; `values`: by series. */
export function vagueLaws(values: readonly ArrayLike<number>[]) {
  const known = values.map((column) => Array.from(column).filter(Number.isFinite));
  const largest = known.flat().reduce((most, value) => Math.max(most, Math.abs(value)), 0);
  // Parameters are mostly spreads, which no unit may put out of reach.
  const sizes = known.map((column) => Math.abs(Math.log(deviationOf(column) || 1)));
  // Values up to 500 give a reach of 5000, values up to 3 the least one of 1000. A deviation of
  // 1000 gives |ln 1000|, about 6.9, as the second number of the law, and so does one of 0.001; a
  // constant series counts as 0.
  return {
    reach: Math.max(1000, short(10 * largest)),
    parameter: `LogNormal(0, ${Math.max(2, short(Math.max(...sizes)))})`,
  };
}

/** The matrices that a user wrote, each name in them a parameter above 0. */
export const stateSpace: SeriesMaker = (spec, data) => {
  const { values, times, horizon } = data;
  const matrices = read(() => parseMatricesText(spec.matrices ?? ''));
  const parsed = (cells: string[][] | undefined) =>
    cells?.map((row) => row.map((cell) => read(() => parseCellFormula(cell))));
  const [T, Q, Z, H] = [matrices.T, matrices.Q, matrices.Z, matrices.H].map((cells) => parsed(cells)!);
  const [a0, c, d] = [matrices.a0, matrices.c, matrices.d].map((cells) => parsed(cells && [cells])?.[0]);
  const P0 = parsed(matrices.P0);
  const [states, count] = [T.length, Z.length];
  if (count !== values.length)
    throw new Refusal(`The matrix Z reads ${count} series, and the data have ${values.length}.`);
  const all = [...T, ...Q, ...Z, ...H, ...(P0 ?? []), a0 ?? [], c ?? [], d ?? []].flat();
  // The order of first appearance fixes the order of the parameters, and so which place of `own`
  // belongs to which name.
  const names = [...new Set(all.flatMap(cellFormulaNames))];
  const inputs = new Map(
    matrices.inputs.map((name) => {
      const later = entryOf(spec.futureInputs, name);
      return [name, [...(entryOf(spec.inputs, name) ?? []), ...(Array.isArray(later) ? later : [])]] as const;
    }),
  );
  const rows = values[0].length;
  // Forecast rows read on in the same column, so 100 rows and a horizon of 12 need at least 112
  // numbers.
  for (const [name, column] of inputs)
    if (column.length < rows + horizon || !column.every(Number.isFinite))
      throw new Refusal(`The input “${name}” needs a number in every row, the forecast rows included.`);
  const vague = vagueLaws(values);
  const parameters = names
    .filter((name) => name !== 'dt' && name !== 't' && !inputs.has(name))
    .map((name) => ({ id: name, name, support: 'positive' as const, law: vague.parameter }));
  // Without such a cell the matrices are evaluated once for each model, and it gets no `move`.
  const moves = all.some((cell) =>
    namesOf(cell).some((name) => name === 'dt' || name === 't' || inputs.has(name)),
  );

  // Noise that several series share is a part of the state, which begins anew in every row.
  const shared = H.some((row, i) =>
    row.some((cell, j) => i !== j && !(cell.kind === 'number' && !cell.value)),
  );
  const moving = states + (shared ? count : 0);
  // What is added comes from one more state, which is always 1.
  const size = moving + (c || d ? 1 : 0);
  const linear = (own: ArrayLike<number>): LinearSeries => {
    const scope: Record<string, number> = {};
    parameters.forEach(({ id }, k) => {
      scope[id] = own[k];
    });
    // Must run before the cells of a row are evaluated. Times 0 and 3 give the second row t = 2
    // and dt = 3; the first row and the forecast rows have dt = 1.
    const at = (row: number) => {
      scope.t = row + 1;
      scope.dt = row > 0 && row < rows ? times[row] - times[row - 1] : 1;
      for (const [name, column] of inputs) scope[name] = column[row];
    };
    const number = (cell: CellFormula) => evaluateCellFormula(cell, scope);
    // The rows of shared noise keep these empty lists, so a step carries nothing over and only
    // `noise` fills them.
    const transition: LinearSeries['transition'] = Array.from({ length: size }, () => ({
      columns: [],
      factors: [],
    }));
    const noise = new Float64Array(size * size);
    const windows = Z.map(() => new Float64Array(size));
    const error = new Float64Array(count);
    const fill = (row: number) => {
      at(row);
      // Zero factors are left out: a row 1, 0, 0.5 of T keeps columns 0 and 2. An entry of c
      // multiplies the state that is always 1, so it is added as it is.
      T.forEach((cells, i) => {
        const factors = cells.map(number);
        const columns = [...factors.keys()].filter((j) => factors[j]);
        transition[i] = { columns, factors: columns.map((j) => factors[j]) };
        if (!c) return;
        transition[i].columns.push(moving);
        transition[i].factors.push(number(c[i]));
      });
      Q.forEach((cells, i) => {
        for (let j = 0; j <= i; j++) noise[i * size + j] = noise[j * size + i] = number(cells[j]);
      });
      Z.forEach((cells, i) => {
        cells.forEach((cell, j) => {
          windows[i][j] = number(cell);
        });
        if (d) windows[i][moving] = number(d[i]);
        // Shared noise reaches the series through its state, so `error` stays 0 there; filling
        // both would count H twice.
        if (shared) windows[i][states + i] = 1;
        else error[i] = number(H[i][i]);
      });
      if (shared)
        H.forEach((cells, i) => {
          for (let j = 0; j <= i; j++)
            noise[(states + i) * size + states + j] = noise[(states + j) * size + states + i] = number(
              cells[j],
            );
        });
    };
    if (size > moving) transition[moving] = { columns: [moving], factors: [1] };
    // The first row must be filled here: the starting mean and covariance below evaluate their
    // cells with its time and inputs, and copy its shared noise.
    fill(0);
    const covariance = new Float64Array(size * size);
    for (let i = 0; i < states; i++) {
      if (P0)
        for (let j = 0; j <= i; j++) covariance[i * size + j] = covariance[j * size + i] = number(P0[i][j]);
      else covariance[i * size + i] = vague.reach ** 2;
    }
    for (let i = states; i < moving; i++)
      for (let j = states; j < moving; j++) covariance[i * size + j] = noise[i * size + j];
    return {
      size,
      mean: Float64Array.from({ length: size }, (_, i) =>
        i < states && a0 ? number(a0[i]) : Number(i === moving),
      ),
      variance: new Float64Array(size),
      joint: { size, covariance },
      transition,
      noise,
      ...(moves && { move: fill }),
      // The row can be ignored because `fill` has already written the windows for it. The next
      // `fill` overwrites this array, so whoever needs it longer must copy it.
      window: (_row, series) => windows[series],
      error,
    };
  };
  const end = keptFor((own: Float64Array) => filter(linear(own), values));
  return {
    parameters,
    closed: [],
    work: rows * (count * size * (size + 10) * 2 + (moves ? 40 * all.length : 0)),
    ...(count === 1 && { linear }),
    logLikelihood: (own) => filter(linear(own), values).logLikelihood,
    // Each draw builds a new model, since a pass over the rows leaves changing matrices at the
    // last row it filled.
    draw: (own, random, ahead) => ({
      closed: [],
      ...(count === 1
        ? drawnOn(linear(own), values[0], horizon, random, { ahead, end: end(own) })
        : drawnEnd(linear(own), values, horizon, random, end(own))),
    }),
  };
};

/** Every name, those of the time too. */
function namesOf(formula: CellFormula): string[] {
  if (formula.kind === 'name') return [formula.name];
  return Object.values(formula)
    .flat()
    .flatMap((part) => (typeof part === 'object' ? namesOf(part as CellFormula) : []));
}

function read<T>(parse: () => T): T {
  try {
    return parse();
  } catch (error) {
    throw new Refusal(`The matrices cannot be read: ${(error as Error).message}`);
  }
}
