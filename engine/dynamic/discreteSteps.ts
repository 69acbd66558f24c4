/*
 * Computes exact answers for a model over time whose open nodes all have finitely many states:
 * evidence, filtered and smoothed laws, one-step forecasts and joint draws. A tree of tables is
 * laid out once per slice, and each calculation fills it step by step with the step's own laws,
 * its findings and a table over what it hands on. The forward pass carries a normalised law along
 * in `before`, the backward pass carries likelihoods in `after`, and draws run forward again on
 * those likelihoods. Marginals may be read only after the root has been weighed and the tree
 * distributed.
 */
import type { RandomSource } from '../../common/laws/lawTypes';
import { Refusal } from '../work/refusal';
import type { Run } from '../work/taskContext';
import { type KnownValues, tableMaker } from './discreteTables';
import { cellMap, collect, distribute, type SliceTables, type SliceTree, sliceTree } from './sliceTree';
import { earlierValues, type Slice, type StepModel } from './stepModel';

/**
 * A run whose changing nodes all have states, by the forward-backward recursion over what one step hands to the next: the
 * interface algorithm (Murphy, 2002).
 */
export interface DiscreteAnswer {
  logEvidence: number;
  /** By changing node, then step: the probability of each state. */
  smoothed: Float64Array[][];
  /**
   * Like `smoothed`, but each law takes in the findings only up to and including its own step.
   */
  filtered: Float64Array[][];
  /** Nodes that are fixed for the run, by id. */
  fixed: Map<string, Float64Array>;
  /** Joint draws of the whole run. */
  draw(count: number, source: RandomSource): DrawnStates;
}

interface DrawnStates {
  /** By changing node, then step, the state of each draw. */
  paths: Int32Array[][];
  /** Nodes that are fixed for the run, by id. */
  fixed: Map<string, Int32Array>;
}

/** More states than this at one step are left to the sampler. */
export const MOST_JOINT_STATES = 4096;
/**
 * Limit for the table of a single bucket; at 8 bytes a cell this is 32 MB.
 */
const MOST_CELLS = 4_000_000;

/** Whether the tables of a step are small enough for exact sums. */
export function fitsForwardBackward(model: StepModel, numbers: ReadonlySet<string>): boolean {
  return model.slices.every((slice) => {
    const { incoming, tree } = sliceSums(model, slice, numbers);
    // Joint states of all that the step reads: twelve two-state variables give 4096 and still fit,
    // thirteen give 8192 and do not.
    const states = incoming.reduce((product, variable) => product * sizeOf(slice, variable), 1);
    return states <= MOST_JOINT_STATES && tree.buckets.every(({ cells }) => cells <= MOST_CELLS);
  });
}

interface DiscreteSolver {
  /** The logarithm of the probability of the time table, given the values of `numbers`. */
  evidence(numbers: ReadonlyMap<string, number>, run: Run): number;
  /**
   * Throws a refusal when a row has probability 0, as `foretold` does, whereas `evidence` gives
   * -Infinity for it.
   */
  solve(numbers: ReadonlyMap<string, number>, run: Run): DiscreteAnswer;
  /** By changing node, then step: the law of its state given only the steps before. */
  foretold(numbers: ReadonlyMap<string, number>, run: Run): Float64Array[][];
}

/** `known`: the nodes fixed for the run whose values each calculation gets; all others have states. */
export function discreteSolver(model: StepModel, known: ReadonlySet<string>): DiscreteSolver {
  // The trees depend on which nodes are known, not on their values, so all calls share them. The
  // `numbers` of each call must therefore cover the ids in `known`, since those variables have no
  // axis in the tables.
  const sums: Sums = new Map(model.slices.map((slice) => [slice, sliceSums(model, slice, known)]));
  const makers: Makers = new Map(model.slices.map((slice) => [slice, tableMaker(slice)]));
  return {
    evidence: (numbers, run) =>
      forward(model, sums, stepTables(model, numbers, sums, makers), run).logEvidence,
    foretold(numbers, run) {
      const laws: Float64Array[][] = model.changing.map(() => []);
      const { impossible } = forward(
        model,
        sums,
        stepTables(model, numbers, sums, makers),
        run,
        undefined,
        laws,
      );
      if (impossible !== undefined) throw new Refusal(impossibleRow(impossible));
      return laws;
    },
    solve(numbers, run) {
      const tablesAt = stepTables(model, numbers, sums, makers);
      const found: DiscreteAnswer['filtered'] = model.changing.map(() => []);
      const { logEvidence, before, impossible } = forward(model, sums, tablesAt, run, found);
      if (impossible !== undefined) throw new Refusal(impossibleRow(impossible));
      return { ...backward(model, sums, tablesAt, before, run), logEvidence, filtered: found };
    },
  };
}

export function impossibleRow(step: number) {
  return `The time table is inconsistent with the network: its row ${step + 1} has probability 0 after the rows before it.`;
}

/**
 * Looked up by the slice object itself, so `sliceAt` has to give the very objects in
 * `model.slices`.
 */
type Sums = Map<Slice, SliceSums>;
type Makers = Map<Slice, ReturnType<typeof tableMaker>>;
type TablesAt = (step: number) => Float64Array[];

function tableSize(slice: Slice, variables: number[]) {
  return variables.reduce((product, each) => product * sizeOf(slice, each), 1);
}

/** The law of what each step reads, given all findings before it. */
function forward(
  model: StepModel,
  sums: Sums,
  tablesAt: TablesAt,
  run: Run,
  filtered?: Float64Array[][],
  foretold?: Float64Array[][],
) {
  const { steps } = model;
  // Entry `step` is the law over that step's `incoming` variables. The first step reads nothing
  // from before, hence a single cell of 1; a full pass ends with one entry more than there are
  // steps.
  const before: Float64Array[] = [Float64Array.of(1)];
  let logEvidence = 0;
  if (filtered) run.report({ phase: 'filtering', steps });
  for (let step = 0; step < steps; step++) {
    run.stop.check();
    const slice = model.sliceAt(step);
    const { tree, outgoing, marginals, handOver, observed } = sums.get(slice)!;
    // Going forward, nothing later is known yet, so the table over what is handed on holds ones
    // and weighs nothing.
    const handed = new Float64Array(tableSize(slice, outgoing)).fill(1);
    const own = tablesAt(step);
    // Passes through the tree once more with every finding of this step replaced by ones, so that
    // these marginals rest on `before[step]` alone. It precedes the check for probability 0, so
    // the law of an impossible row is still recorded.
    if (foretold) {
      // The findings of the step come last among its tables.
      const found = own.length - observed.length;
      const free = own.map((table, i) => (i < found ? table : new Float64Array(table.length).fill(1)));
      const unseen = collect(tree, [...free, handed]);
      weighRoot(unseen, before[step]);
      distribute(tree, unseen);
      marginals(unseen).forEach((shares, node) => {
        foretold[node].push(shares);
      });
    }
    const tables = collect(tree, [...own, handed]);
    // The total is the probability of this step's findings given all earlier ones, so the
    // logarithms add up to the whole: totals of 0.5 and 0.2 give log 0.1.
    const total = weighRoot(tables, before[step]);
    // Written as a negation so that NaN stops the pass too. `before` then ends at this step, which
    // is why `solve` must not go on to the backward pass.
    if (!(total > 0)) return { logEvidence: -Infinity, before, impossible: step };
    logEvidence += Math.log(total);
    distribute(tree, tables);
    before.push(handOver(tables));
    if (!filtered) continue;
    marginals(tables).forEach((shares, node) => {
      filtered[node].push(shares);
    });
    run.report({ step: step + 1 });
    run.done(1);
  }
  return { logEvidence, before };
}

/** Adds how likely all later findings are, given what the next step reads. */
function backward(model: StepModel, sums: Sums, tablesAt: TablesAt, before: Float64Array[], run: Run) {
  const { steps, changing } = model;
  // Entry `step` tells how likely all findings after that step are for each joint state of its
  // `outgoing` variables, up to a constant factor.
  const after: Float64Array[] = new Array(steps);
  const smoothed: Float64Array[][] = changing.map(() => new Array(steps));
  const fixed = new Map<string, Float64Array>();
  run.report({ phase: 'smoothing' });
  for (let step = steps - 1; step >= 0; step--) {
    run.stop.check();
    const slice = model.sliceAt(step);
    const { tree, outgoing, marginals, fixedMarginals } = sums.get(slice)!;
    // Only the last step has no entry yet; the others were filled by the turn before. Nothing
    // follows the last step, so it gets ones.
    after[step] ??= new Float64Array(tableSize(slice, outgoing)).fill(1);
    const tables = collect(tree, [...tablesAt(step), after[step]]);
    // The root is copied before `weighRoot` changes it in place: here it must hold only the
    // likelihood of this and later findings, without the law from before. Scaling keeps long runs
    // from underflowing and cancels out, as marginals and draws are divided by their sums.
    if (step) after[step - 1] = normalised(tables.tables[tree.buckets.length].slice());
    weighRoot(tables, before[step]);
    distribute(tree, tables);
    marginals(tables).forEach((shares, node) => {
      smoothed[node][step] = shares;
    });
    // At step 0 the tables have taken in the findings of the whole run, so one reading there
    // suffices for nodes that never change.
    if (!step) for (const [id, shares] of fixedMarginals(tables)) fixed.set(id, shares);
    run.report({ step: steps - step });
    run.done(1);
  }

  return {
    smoothed,
    fixed,
    // Keeps `after` for later calls, so several sets of draws can be made without repeating the
    // backward pass.
    draw: (count: number, source: RandomSource) =>
      drawPaths(model, sums, tablesAt, after, count, source, run),
  };
}

interface SliceSums {
  tree: SliceTree;
  incoming: number[];
  outgoing: number[];
  /** Variables with a table of their own at this step. */
  tabled: Slice['variables'];
  observed: { variable: number; node: number }[];
  marginals(tables: SliceTables): Float64Array[];
  fixedMarginals(tables: SliceTables): [id: string, shares: Float64Array][];
  /**
   * The joint law of the `outgoing` variables, with its cells in the order in which the next step
   * reads its `incoming` ones.
   */
  handOver(tables: SliceTables): Float64Array;
}

function sliceSums(model: StepModel, slice: Slice, numbers: ReadonlySet<string>): SliceSums {
  const { changing } = model;
  const first = slice === model.slices[0];
  // Variables that enter as plain values. They get no axis in any table and are absent from
  // `sizes`, which drops them from the scopes below.
  const known = new Set([
    ...slice.given.map(({ variable }) => variable.index),
    ...slice.fixed.filter(({ node }) => numbers.has(node.id)).map(({ index }) => index),
  ]);
  const fixed = slice.fixed.filter(({ index }) => !known.has(index));
  // Slices may order them differently, and what one hands on the next must read alike.
  const lastingOnes = fixed
    .map(({ node, index }) => ({ id: node.id, index }))
    .sort((a, b) => (a.id < b.id ? -1 : 1));
  const own = slice.changing.map(({ variable }) => variable);
  // Fixed nodes bring their own law in only at the first slice. Later it arrives through
  // `incoming`, and a second table would count it twice.
  const tabled = first ? [...fixed, ...own] : own;
  const incoming = [
    ...(first ? [] : lastingOnes.map(({ index }) => index)),
    ...earlierValues(slice, changing, 1),
  ];
  // Must list the same values in the same order as `incoming` of the following slice, because
  // laws, likelihoods and draws are passed on by position.
  const outgoing = [...lastingOnes.map(({ index }) => index), ...earlierValues(slice, changing, 0)];
  const sizes = new Map(
    [...tabled.map(({ index }) => index), ...incoming].map((each) => [each, sizeOf(slice, each)]),
  );
  const scopes = tabled.map(({ index, parents }) =>
    [...new Set([...parents, index])].filter((each) => sizes.has(each)),
  );
  const observed = slice.changing.map(({ variable, node }) => ({ variable: variable.index, node }));
  // The order of the scopes is that of the tables given to `collect`: own laws, findings, then the
  // handed table. Having `outgoing` as a scope also keeps its variables together in one place,
  // where `handOver` can find them jointly.
  const tree = sliceTree(
    sizes,
    [...scopes, ...observed.map(({ variable }) => [variable]), outgoing],
    incoming,
  );

  // The place after the last bucket is the root, whose scope is what the step reads.
  const scopeOf = (place: number) =>
    place === tree.buckets.length ? [...incoming] : tree.buckets[place].scope;
  // Prepares a sum down to the variables in `part`: it picks the first place whose scope holds
  // them all and maps each of its cells to a target cell once, for use at every step. With sizes 2
  // and 3 and the second variable wanted, cells 0 and 3 both add to cell 0.
  const summing = (part: number[]) => {
    const place = [...tree.buckets.keys(), tree.buckets.length].find((each) =>
      part.every((variable) => scopeOf(each).includes(variable)),
    )!;
    const map = cellMap(scopeOf(place), part, sizes);
    const count = part.reduce((product, variable) => product * sizes.get(variable)!, 1);
    return ({ tables }: SliceTables) => {
      const sum = new Float64Array(count);
      tables[place].forEach((share, cell) => {
        sum[map[cell]] += share;
      });
      return normalised(sum);
    };
  };
  const changed = changing.map((_, node) => summing([observed.find((each) => each.node === node)!.variable]));
  const lasting = lastingOnes.map(({ index, id }) => [id, summing([index])] as const);
  return {
    tree,
    incoming,
    outgoing,
    tabled,
    observed,
    marginals: (tables) => changed.map((sum) => sum(tables)),
    fixedMarginals: (tables) => lasting.map(([id, sum]) => [id, sum(tables)]),
    handOver: summing(outgoing),
  };
}

/**
 * A node without states counts as size 1 and so leaves products unchanged.
 */
function sizeOf({ variables }: Slice, index: number) {
  return variables[index].node.states?.labels.length ?? 1;
}

/** The tables of a step in the order of its tree's scopes, but for the last. */
function stepTables(
  model: StepModel,
  numbers: ReadonlyMap<string, number>,
  sums: Sums,
  makers: Makers,
): TablesAt {
  // Works the tables out at each call instead of storing them for all steps; both passes and the
  // draws ask for them separately.
  return (step: number): Float64Array[] => {
    const slice = model.sliceAt(step);
    const { tabled, observed } = sums.get(slice)!;
    const known: KnownValues = new Map([
      ...slice.given.map(
        ({ variable, values, names }) =>
          [variable.index, names ? numbers.get(names[step])! : values[step]] as const,
      ),
      ...slice.fixed.flatMap(({ index, node }) => {
        const value = numbers.get(node.id);
        return value === undefined ? [] : [[index, value] as const];
      }),
    ]);
    const nodeOf = new Map(observed.map(({ variable, node }) => [variable, model.changing[node]]));
    const own = tabled.map((variable) => {
      const shares = nodeOf.get(variable.index)?.shares;
      // A node that brings `shares` has its table for the step ready, which is used as it stands
      // and must already follow the scope's axis order.
      return shares ? shares[step] : inScope(slice, makers.get(slice)!(variable, known), variable.index);
    });
    const findings = observed.map(({ variable, node }) => {
      const value = model.changing[node].observed[step];
      const likelihood = new Float64Array(sizeOf(slice, variable));
      // NaN means nothing was found, so every state keeps weight 1. Otherwise the value is a
      // state's index: 1 among three states gives 0, 1, 0.
      return Number.isNaN(value) ? likelihood.fill(1) : likelihood.fill(1, value, value + 1);
    });
    return [...own, ...findings];
  };

  /** The axes in the order of the variable's scope: its parents, then itself. */
  function inScope(
    slice: Slice,
    { variables, table }: { variables: readonly number[]; table: Float64Array },
    index: number,
  ) {
    // Parents whose values are known have no axis in the made table and are left out.
    const parents = [...new Set(slice.variables[index].parents)].filter((each) => variables.includes(each));
    const scope = [...parents, index];
    if (scope.every((each, i) => each === variables[i])) return table;
    const map = cellMap(scope, variables, new Map(scope.map((each) => [each, sizeOf(slice, each)])));
    return Float64Array.from(map, (cell) => table[cell]);
  }
}

/** Multiplies the root by what is known from before and divides by the sum, which it gives. */
function weighRoot({ tables }: SliceTables, before: Float64Array) {
  const root = tables[tables.length - 1];
  let total = 0;
  // Both tables have their cells in the order of `incoming`, so they multiply cell by cell. When
  // the sum is 0 the root stays all zeros, undivided.
  for (let cell = 0; cell < root.length; cell++) total += root[cell] *= before[cell];
  if (total > 0) for (let cell = 0; cell < root.length; cell++) root[cell] /= total;
  return total;
}

function normalised(shares: Float64Array) {
  let total = 0;
  for (const share of shares) total += share;
  if (total > 0) for (let i = 0; i < shares.length; i++) shares[i] /= total;
  return shares;
}

/** Draws step after step, each given the one before and all that was found later. */
function drawPaths(
  model: StepModel,
  sums: Sums,
  tablesAt: TablesAt,
  after: Float64Array[],
  count: number,
  source: RandomSource,
  { stop }: Run,
): DrawnStates {
  const fixed = new Map<string, Int32Array>();
  const paths = model.changing.map(() => [] as Int32Array[]);
  let handed: Int32Array[] = [];
  for (let step = 0; step < model.steps; step++) {
    stop.check();
    const slice = model.sliceAt(step);
    const { tree, incoming, outgoing, observed } = sums.get(slice)!;
    // The root is not weighed here: each draw already has its values from the step before, and
    // `drawnState` copes with rows that do not sum to 1.
    const { tables } = collect(tree, [...tablesAt(step), after[step]]);
    const drawn = new Map(incoming.map((variable, i) => [variable, handed[i]]));
    // Runs from the root's side down, so that the other variables in a bucket's scope are already
    // drawn when its last one needs them.
    for (let i = tree.buckets.length - 1; i >= 0; i--) {
      const { scope, states } = tree.buckets[i];
      const variable = scope[scope.length - 1];
      const others = scope
        .slice(0, -1)
        .map((each) => ({ size: sizeOf(slice, each), column: drawn.get(each)! }));
      const column = new Int32Array(count);
      for (let draw = 0; draw < count; draw++) {
        // Finds the row for the values drawn so far, the last axis running fastest: values 1 and 2
        // with sizes 2 and 3 give 1 * 3 + 2 = 5, so with 4 states the row starts at cell 20.
        let start = 0;
        for (const { size, column: given } of others) start = start * size + given[draw];
        column[draw] = drawnState(tables[i], start * states, states, source.uniform());
      }
      drawn.set(variable, column);
    }
    for (const { variable, node } of observed) paths[node].push(drawn.get(variable)!);
    // Fixed nodes are drawn at step 0 and merely handed along afterwards. Those given as numbers
    // are never drawn, hence the check.
    for (const { index, node } of step ? [] : slice.fixed)
      if (drawn.has(index)) fixed.set(node.id, drawn.get(index)!);
    handed = outgoing.map((variable) => drawn.get(variable)!);
  }
  return { paths, fixed };
}

/**
 * Picks a state in proportion to its weight, for a `share` from 0 up to 1. Weights 1, 1, 2 and
 * share 0.3 leave 1.2 of 4; taking off the first weight leaves 0.2, less than the second, so state
 * 1 is drawn.
 */
function drawnState(table: Float64Array, start: number, states: number, share: number) {
  let total = 0;
  for (let state = 0; state < states; state++) total += table[start + state];
  let left = share * total;
  let state = 0;
  // With `>=`, a leading state of weight 0 is passed over even when `left` is 0. The bound on
  // `state` keeps rounding from running past the row.
  while (state < states - 1 && left >= table[start + state]) left -= table[start + state++];
  return state;
}
