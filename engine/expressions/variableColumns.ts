import { NPT_CELL_LIMIT } from '../../common/document/tableSize';
import { standardNormalCdf, standardNormalQuantile } from '../../common/laws/standardNormal';
import type {
  CalculationGroup,
  CaseSetting,
  ModelNode,
  NodeStates,
  Variable,
} from '../document/networkModel';
import { makeRoomForBins } from './binShares';
import { columnRunner } from './columns';
import type { CompiledExpression } from './compileNode';
import { copiedStates } from './copiedStates';
import { lawColumns } from './lawColumns';
import { stateNumbers } from './stateNumbers';
import { shareAdder } from './tableOf';
import type { OutsideValues } from './variableScope';
import { compileVariable, variableTable } from './variableTable';

/** The draws of a parent, in the two forms in which a child may read them. */
export interface ParentColumns {
  /** Positions of states; absent for a parent on the number line. */
  states?: Float64Array;
  /** What formulas read: positions for named states, else numbers (for a range of numbers, one inside it). */
  numbers: Float64Array;
}

/** What formulas read of a node's draws. Of states that are one number each, draws may hold the positions alone. */
export function numbersRead(
  { type, states }: Pick<ModelNode, 'type' | 'states'>,
  { states: positions, numbers }: ParentColumns,
): Float64Array {
  if (positions !== numbers || !states?.lower?.every((lower, i) => lower === states.upper![i]))
    return numbers;
  const own = stateNumbers({ type, states })!;
  return positions.map((state) => own[state]);
}

/** What a variable is, given its parents, for a whole column of draws at a time. */
export interface VariableColumns {
  /** The value follows from the parents alone: `draw` doesn't look at its noise. */
  determined: boolean;
  /** In some states of its parents the value follows from them, in others it has a law. */
  partlyDetermined?: boolean;
  /** For a variable with a table: the probability of each state, column by column, and the column of each draw (-1: none). */
  table?: { cells: Float64Array; columnOf(parents: readonly ParentColumns[], count: number): Int32Array };
  /** Draws from standard normal noise, monotone in it: positions of states where the node has them. NaN: no value. */
  draw(out: Float64Array, noise: Float64Array, parents: readonly ParentColumns[], count: number): void;
  /** The ends of the noise that leads to each value; absent where only drawing can find them. */
  noiseOf?(
    low: Float64Array,
    high: Float64Array,
    values: Float64Array,
    parents: readonly ParentColumns[],
    count: number,
  ): void;
  /**
   * Adds the logarithm of the probability (on the number line the density) of `values` given the parents. `near`: for
   * values that follow from the parents, which have no density.
   */
  addLogLikelihood(
    sum: Float64Array,
    values: Float64Array,
    parents: readonly ParentColumns[],
    count: number,
    near?: Nearness,
  ): void;
}

/** How a calculated number is compared with one that was found; without it only the very same one counts. */
interface Nearness {
  /** The width within which it counts as found. */
  width: number;
  /** Beyond so many widths it is not found but impossible. */
  farthest: number;
  /** By how many widths each draw lies beyond that, squared. */
  outside: Float64Array;
}

/** So many parts of the window from the value found, it is met to the last digits. */
export const MET = 1e-9;
/**
 * Such a value has a probability of its own, beside which any density is next to nothing: it counts as if the window were so
 * much narrower.
 */
export const NARROWER = 1e-6;

/** Weighs draw i by how near a calculated number comes to the one found. */
export function weighNearness(
  weight: Float64Array,
  i: number,
  missed: number,
  { width, farthest, outside }: Nearness,
) {
  const distance = Math.abs(missed) / width;
  if (distance > farthest) outside[i] += (distance - farthest) ** 2;
  const window = distance < MET ? NARROWER * width : width;
  if (width > 0) weight[i] -= 0.5 * distance ** 2 + Math.log(window * Math.sqrt(2 * Math.PI));
  else if (missed !== 0) weight[i] = -Infinity;
}

/** Its functions take the parents in the order of the variable. */
export function variableColumns(
  group: CalculationGroup,
  variable: Variable,
  setting: Pick<CaseSetting, 'constants'>,
  outside: OutsideValues,
): VariableColumns {
  const { node, parents } = variable;
  const sources = parents.map((parent) => group.variables[parent].node);
  if (variable.copies) return copyColumns(sources[0], node);
  const { table } = node;
  if (table.kind === 'grid')
    return gridColumns(table.cells, node.states!, sources.slice(0, node.parents.length));
  if (table.kind === 'unreadable') throw new Error(table.problem);
  const cells = sources.reduce((product, { states }) => product * (states?.labels.length ?? Infinity), 1);
  if (node.states && cells * node.states.labels.length <= NPT_CELL_LIMIT) {
    return gridColumns(variableTable(group, variable, setting, outside), node.states, sources);
  }
  const pieces = table.expressions.map((expression) =>
    expressionColumns(compileVariable(group, variable, expression, setting, outside), node, sources),
  );
  if (!table.partitions.length) return pieces[0];
  const sizes = table.partitions.map((position) => sources[position].states?.labels.length ?? 1);
  return partitionedColumns(pieces, table.partitions, sizes);
}

function copyColumns(source: ModelNode, node: ModelNode): VariableColumns {
  if (node.states && source.states) return gridColumns(copiedStates(source, node), node.states, [source]);
  const identity: CompiledExpression = {
    kind: 'value',
    program: { columns: 1, inputs: [{ column: 0, position: 0 }], constants: [], steps: [], results: [0] },
  };
  return expressionColumns(identity, node, [source]);
}

/** Draws from stored probabilities by their running sums. */
export function gridColumns(
  cells: Float64Array,
  { labels }: NodeStates,
  parents: ModelNode[],
): VariableColumns {
  const count = labels.length;
  const reached = cells.slice();
  for (let i = 0; i < reached.length; i++) if (i % count) reached[i] += reached[i - 1];
  const sizes = parents.map(({ states }) => states?.labels.length ?? 1);
  let starts = new Int32Array(0);
  const findStarts = (given: readonly ParentColumns[], rows: number) => {
    if (starts.length < rows) starts = new Int32Array(rows);
    combinations(starts, given, sizes.keys(), sizes, rows);
    return starts;
  };
  return {
    determined: false,
    table: { cells, columnOf: findStarts },
    draw(out, noise, given, rows) {
      findStarts(given, rows);
      for (let i = 0; i < rows; i++) {
        if (starts[i] < 0) {
          out[i] = Number.NaN;
          continue;
        }
        const start = starts[i] * count;
        const share = standardNormalCdf(noise[i]);
        let state = 0;
        while (state < count - 1 && reached[start + state] <= share) state++;
        out[i] = state;
      }
    },
    noiseOf(low, high, values, given, rows) {
      findStarts(given, rows);
      for (let i = 0; i < rows; i++) {
        const cell = starts[i] * count + values[i];
        low[i] = values[i] > 0 ? standardNormalQuantile(reached[cell - 1]) : -Infinity;
        high[i] = values[i] < count - 1 ? standardNormalQuantile(reached[cell]) : Infinity;
      }
    },
    addLogLikelihood(sum, values, given, rows) {
      findStarts(given, rows);
      for (let i = 0; i < rows; i++) {
        sum[i] += starts[i] < 0 ? Number.NaN : Math.log(cells[starts[i] * count + values[i]]);
      }
    },
  };
}

/** The combination of states of some parents in each row, the first changing slowest; -1 where one has no value. */
function combinations(
  out: Int32Array,
  given: readonly ParentColumns[],
  positions: Iterable<number>,
  sizes: number[],
  rows: number,
) {
  out.fill(0, 0, rows);
  let k = 0;
  for (const position of positions) {
    const size = sizes[k++];
    const { states } = given[position];
    if (!states) continue;
    for (let i = 0; i < rows; i++) {
      out[i] = out[i] < 0 || Number.isNaN(states[i]) ? -1 : out[i] * size + states[i];
    }
  }
}

/** Runs each expression on the rows that it is for. */
function partitionedColumns(
  pieces: VariableColumns[],
  partitions: number[],
  sizes: number[],
): VariableColumns {
  let choice = new Int32Array(0);
  /** Calls `work` once for each piece, with its rows and their columns. */
  const each = (
    given: readonly ParentColumns[],
    rows: number,
    work: (piece: VariableColumns, at: Int32Array, parents: ParentColumns[]) => void,
  ) => {
    if (choice.length < rows) choice = new Int32Array(rows);
    combinations(choice, given, partitions, sizes, rows);
    const counts = new Int32Array(pieces.length);
    for (let i = 0; i < rows; i++) if (choice[i] >= 0) counts[choice[i]]++;
    const places = Array.from(counts, (size) => new Int32Array(size));
    counts.fill(0);
    for (let i = 0; i < rows; i++) if (choice[i] >= 0) places[choice[i]][counts[choice[i]]++] = i;
    places.forEach((at, piece) => {
      if (!at.length) return;
      const parents = given.map(({ states, numbers }) => {
        const picked = pick(numbers, at);
        return { numbers: picked, states: states && (states === numbers ? picked : pick(states, at)) };
      });
      work(pieces[piece], at, parents);
    });
  };
  const determined = pieces.every((piece) => piece.determined);
  return {
    determined,
    partlyDetermined: !determined && pieces.some((piece) => piece.determined),
    draw(out, noise, given, rows) {
      out.fill(Number.NaN, 0, rows);
      each(given, rows, (piece, at, parents) => {
        const part = new Float64Array(at.length);
        piece.draw(part, pick(noise, at), parents, at.length);
        for (let i = 0; i < at.length; i++) out[at[i]] = part[i];
      });
    },
    ...(pieces.every(({ noiseOf }) => noiseOf) && {
      noiseOf(low, high, values, given, rows) {
        each(given, rows, (piece, at, parents) => {
          const ends = [new Float64Array(at.length), new Float64Array(at.length)];
          piece.noiseOf!(ends[0], ends[1], pick(values, at), parents, at.length);
          for (let i = 0; i < at.length; i++) [low[at[i]], high[at[i]]] = [ends[0][i], ends[1][i]];
        });
      },
    }),
    addLogLikelihood(sum, values, given, rows, near) {
      each(given, rows, (piece, at, parents) => {
        const part = new Float64Array(at.length);
        const outside = new Float64Array(at.length);
        piece.addLogLikelihood(part, pick(values, at), parents, at.length, near && { ...near, outside });
        for (let i = 0; i < at.length; i++) {
          sum[at[i]] += part[i];
          if (near) near.outside[at[i]] += outside[i];
        }
      });
    },
  };
}

function pick(column: Float64Array, at: Int32Array) {
  const picked = new Float64Array(at.length);
  for (let i = 0; i < at.length; i++) picked[i] = column[at[i]];
  return picked;
}

function expressionColumns(
  compiled: CompiledExpression,
  node: ModelNode,
  sources: ModelNode[],
): VariableColumns {
  const run = columnRunner(compiled.program);
  let outs: Float64Array[] = compiled.program.results.map(() => new Float64Array(0));
  const calculate = (given: readonly ParentColumns[], rows: number) => {
    // Loops keep these very columns, so they are only replaced by longer ones.
    if (outs[0].length < rows) {
      outs = outs.map(() => new Float64Array(rows));
      columns = undefined;
    }
    run(
      given.map((columns, parent) => numbersRead(sources[parent], columns)),
      outs,
      rows,
    );
  };
  let columns: Filled | undefined;
  const current = () => {
    columns ??= node.states ? stateColumns(compiled, node, outs) : numberColumns(compiled, node, outs);
    return columns;
  };
  return {
    determined: isDetermined(compiled),
    draw(out, noise, given, rows) {
      calculate(given, rows);
      current().draw(out, noise, given, rows);
    },
    ...(hasKnownNoise(compiled, node) && {
      noiseOf(low, high, values, given, rows) {
        calculate(given, rows);
        current().noiseOf!(low, high, values, given, rows);
      },
    }),
    addLogLikelihood(sum, values, given, rows, near) {
      calculate(given, rows);
      current().addLogLikelihood(sum, values, given, rows, near);
    },
  };
}

function isDetermined({ kind }: CompiledExpression) {
  return kind === 'value' || kind === 'state';
}

type Filled = Pick<VariableColumns, 'draw' | 'noiseOf' | 'addLogLikelihood'>;

/** The chance of what lies below a value is known. What follows from the parents came from any noise. */
function hasKnownNoise(compiled: CompiledExpression, { states }: ModelNode) {
  return !!states || compiled.kind === 'law' || isDetermined(compiled);
}

function fromAnyNoise(low: Float64Array, high: Float64Array, rows: number) {
  low.fill(-Infinity, 0, rows);
  high.fill(Infinity, 0, rows);
}

/** A node with states: the probability of each, row by row. */
function stateColumns(compiled: CompiledExpression, node: ModelNode, outs: Float64Array[]): Filled {
  const count = node.states!.labels.length;
  const determined = isDetermined(compiled);
  const shares = new Float64Array(count);
  makeRoomForBins(count);
  const addRow = shareAdder(compiled, { ...node, states: node.states! }, outs, shares);
  const load = (i: number) => {
    shares.fill(0);
    addRow(0, i, i + 1);
    let total = 0;
    for (let state = 0; state < count; state++) total += shares[state];
    return total;
  };
  return {
    draw(out, noise, _, rows) {
      for (let i = 0; i < rows; i++) {
        const total = load(i);
        if (!(total > 0)) {
          out[i] = Number.NaN;
          continue;
        }
        let left = (determined ? 0.5 : standardNormalCdf(noise[i])) * total;
        let state = 0;
        while (state < count - 1 && (left -= shares[state]) >= 0) state++;
        out[i] = state;
      }
    },
    noiseOf(low, high, values, _, rows) {
      if (determined) return fromAnyNoise(low, high, rows);
      for (let i = 0; i < rows; i++) {
        const total = load(i);
        let below = 0;
        for (let state = 0; state < values[i]; state++) below += shares[state];
        low[i] = values[i] > 0 ? standardNormalQuantile(below / total) : -Infinity;
        const upTo = below + shares[values[i]];
        high[i] = values[i] < count - 1 ? standardNormalQuantile(upTo / total) : Infinity;
      }
    },
    addLogLikelihood(sum, values, _, rows) {
      for (let i = 0; i < rows; i++) {
        const total = load(i);
        sum[i] += total > 0 ? Math.log(shares[values[i]] / total) : Number.NaN;
      }
    },
  };
}

/** A node on the number line. */
function numberColumns(
  compiled: CompiledExpression,
  { type, name, edges }: ModelNode,
  outs: Float64Array[],
): Filled {
  const whole = type === 'IntegerInterval';
  if (compiled.kind === 'law') {
    const law = lawColumns(compiled.law, outs, { window: compiled.window, whole, nearest: !!edges });
    return {
      draw: (out, noise, _, rows) => law.fromNormal(out, noise, rows),
      noiseOf: (low, high, values, _, rows) => law.toNormal(low, high, values, rows),
      addLogLikelihood: (sum, values, _, rows) => law.addLogDensity(sum, values, rows),
    };
  }
  if (compiled.kind === 'histogram') return histogramColumns(compiled.edges, outs);
  if (compiled.kind !== 'value') throw new Error(`“${name}” takes numbers, and its expression gives states.`);
  const [value] = outs;
  return {
    draw(out, _noise, _, rows) {
      if (whole) for (let i = 0; i < rows; i++) out[i] = Math.round(value[i]);
      else for (let i = 0; i < rows; i++) out[i] = value[i];
    },
    noiseOf: (low, high, _values, _, rows) => fromAnyNoise(low, high, rows),
    addLogLikelihood(sum, values, _, rows, near) {
      for (let i = 0; i < rows; i++) {
        if (Number.isNaN(value[i])) sum[i] = Number.NaN;
        else if (near && !whole) weighNearness(sum, i, value[i] - values[i], near);
        else if ((whole ? Math.round(value[i]) : value[i]) !== values[i]) sum[i] = -Infinity;
      }
    },
  };
}

/** Pieces of even density; one without width is a single value. */
function histogramColumns(edges: number, outs: Float64Array[]): Filled {
  return {
    draw(out, noise, _, rows) {
      for (let i = 0; i < rows; i++) {
        let total = 0;
        for (let piece = edges; piece < outs.length; piece++) total += outs[piece][i];
        let left = standardNormalCdf(noise[i]) * total;
        let piece = 0;
        while (piece < edges - 2 && left >= outs[edges + piece][i]) left -= outs[edges + piece++][i];
        const from = outs[piece][i];
        const share = outs[edges + piece][i];
        out[i] =
          total > 0
            ? from + Math.min(1, share > 0 ? left / share : 0) * (outs[piece + 1][i] - from)
            : Number.NaN;
      }
    },
    addLogLikelihood(sum, values, _, rows) {
      for (let i = 0; i < rows; i++) {
        let total = 0;
        let density = 0;
        for (let piece = 0; piece < edges - 1; piece++) {
          const [from, to, share] = [outs[piece][i], outs[piece + 1][i], outs[edges + piece][i]];
          total += share;
          if (from === to ? values[i] === from : values[i] >= from && values[i] < to)
            density += share / (to - from || 1);
        }
        sum[i] += total > 0 ? Math.log(density / total) : Number.NaN;
      }
    },
  };
}
