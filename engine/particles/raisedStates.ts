import { gridColumns, type ParentColumns, type VariableColumns } from '../expressions/variableColumns';
import type { Pieces } from './fedColumns';
import { leastShareTold } from './rareStates';
import { type Draws, type Sampling, valuesOf } from './sampling';
import { type Step, stepOf } from './steps';

/** With fewer of them among the first draws, some runs would have none. */
const ENOUGH = 10;
/** The share of the draws that the rare states of all variables get together. */
const SHARE = 0.2;
/** Less where nothing has to be explained, as all other figures pay for it. */
const SHARE_TO_TELL = 0.05;

type Table = NonNullable<VariableColumns['table']>;

/**
 * The steps of draws that findings will weigh, with rare states drawn more often and weighed the less: where only a rare
 * event explains what was found, no way leads there from draws in which it never happened. A case of importance sampling.
 */
export function withRareStatesRaised(sampling: Sampling, steps: Step[], count: number): Step[] {
  const limit = ENOUGH / count;
  const raised = SHARE / rareStateCount(sampling, steps, limit);
  return steps.map((step) => {
    if (step.pieces) return raisedPieces(step, step.pieces, { limit, raised });
    const table = tableOf(sampling, step);
    if (!table || !hasRare(table.cells, limit)) return step;
    const least = table.cells.map((share) => (share < limit ? raised : 0));
    return raisedStep(sampling, step, table, least);
  });
}

/**
 * The same where no finding follows: nothing would be known of an event that none of the draws shows. Raised is what would
 * come too rarely with the parents as they were drawn. `count`: the draws of all runs.
 */
export function withRareStatesShown(sampling: Sampling, steps: Step[], count: number): Step[] {
  const limit = leastShareTold(count);
  const raised = SHARE_TO_TELL / rareStateCount(sampling, steps, limit);
  return steps.map((step) => {
    if (step.pieces) return raisedPieces(step, step.pieces, { limit, raised });
    const table = tableOf(sampling, step);
    if (!table || !hasRare(table.cells, limit)) return step;
    return {
      ...step,
      run(draws, noise) {
        const least = leastShares(table, step, draws, { limit, raised });
        raisedStep(sampling, step, table, least).run(draws, noise);
      },
    };
  });
}

/** Cells that make up less of a state are not looked after, and columns with fewer of the draws cost next to nothing. */
const SMALL = 0.05;

/** For cells that are a good part of their state's probability, but would get too few draws: what they get instead. */
function leastShares(
  { cells, columnOf }: Table,
  { variable }: Step,
  draws: Draws,
  { limit, raised }: { limit: number; raised: number },
): Float64Array {
  const { count, weight } = draws;
  const totals = new Float64Array(variable.node.states!.labels.length);
  const [times, weights] = [0, 0].map(() => new Float64Array(cells.length / totals.length));
  const highest = weight.reduce((a, b) => Math.max(a, b), -Infinity);
  columnOf(parentsIn(variable, draws), count)
    .subarray(0, count)
    .forEach((column, i) => {
      if (column < 0) return;
      times[column]++;
      weights[column] += Math.exp(weight[i] - highest);
    });
  const columnAt = (cell: number) => Math.floor(cell / totals.length);
  cells.forEach((share, cell) => {
    totals[cell % totals.length] += share * weights[columnAt(cell)];
  });
  return cells.map((share, cell) => {
    const column = columnAt(cell);
    const isPart = share * weights[column] > SMALL * totals[cell % totals.length];
    const enough = (limit * count) / times[column];
    if (!isPart || share >= enough) return 0;
    return times[column] < SMALL * count ? Math.min(0.5, enough) : raised;
  });
}

/** The same for rare pieces of a law that another network passes on, such as a loss that hardly ever comes. */
function raisedPieces(
  step: Step,
  { shares, drawOften }: Pieces,
  { limit, raised }: { limit: number; raised: number },
): Step {
  if (!hasRare(shares, limit)) return step;
  const more = shares.map((share) => (share > 0 && share < limit ? Math.max(share, raised) : share));
  const sum = more.reduce((total, share) => total + share, 0);
  const often = more.map((share) => share / sum);
  return {
    ...step,
    weighsNoise: true,
    run: (draws, [noise]) =>
      drawOften(valuesOf(draws.columns[step.variable.index]), noise, often, draws.weight),
  };
}

function hasRare(shares: ArrayLike<number>, limit: number): boolean {
  return Array.prototype.some.call(shares, (share) => share > 0 && share < limit);
}

/** The table of a variable of which nothing is known. The tails of a law on the number line are rare events to nobody. */
function tableOf(sampling: Sampling, { variable, free }: Step): Table | undefined {
  const { states, table } = variable.node;
  const isTold = table.kind === 'grid' || !states?.lower;
  return free && states && isTold && !variable.copies ? sampling.law(variable).table : undefined;
}

function rareStateCount(sampling: Sampling, steps: Step[], limit: number): number {
  return steps.reduce((sum, step) => {
    if (step.pieces) return sum + step.pieces.shares.filter((share) => share > 0 && share < limit).length;
    const table = tableOf(sampling, step);
    if (!table) return sum;
    const rare = new Uint8Array(step.variable.node.states!.labels.length);
    table.cells.forEach((share, cell) => {
      if (share > 0 && share < limit) rare[cell % rare.length] = 1;
    });
    return sum + rare.reduce((count, each) => count + each, 0);
  }, 0);
}

function parentsIn({ parents }: Step['variable'], { columns }: Draws): ParentColumns[] {
  return parents.map((parent) => columns[parent]);
}

/** `least`: the probability that each cell gets, unless it is impossible. */
function raisedStep(sampling: Sampling, step: Step, { cells, columnOf }: Table, least: Float64Array): Step {
  const { variable } = step;
  const { node, parents } = variable;
  const states = node.states!.labels.length;
  const more = cells.map((share, cell) => (share > 0 ? Math.max(share, least[cell]) : 0));
  if (more.every((share, cell) => share === cells[cell])) return step;
  for (let start = 0; start < more.length; start += states) {
    const column = more.subarray(start, start + states);
    const sum = column.reduce((total, share) => total + share, 0);
    if (sum > 0) for (let state = 0; state < states; state++) column[state] /= sum;
  }
  const less = cells.map((share, cell) => Math.log(share / more[cell]));
  const read = node.table.kind === 'grid' ? parents.slice(0, node.parents.length) : parents;
  const sources = read.map((parent) => sampling.group.variables[parent].node);
  const often = gridColumns(more, node.states!, sources);
  const drawn = stepOf({ ...sampling, law: () => often }, variable);
  return {
    ...drawn,
    weighsNoise: true,
    keeping: undefined,
    run(draws, noise) {
      drawn.run(draws, noise);
      const values = valuesOf(draws.columns[variable.index]);
      const columns = columnOf(parentsIn(variable, draws), draws.count);
      for (let i = 0; i < draws.count; i++)
        if (columns[i] >= 0) draws.weight[i] += less[columns[i] * states + values[i]];
    },
  };
}
