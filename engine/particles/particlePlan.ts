import type { Variable } from '../document/networkModel';
import { readsLaws } from '../document/nodeExpression';
import { drawsAlike } from '../expressions/lawSource';
import type { RandomKey } from '../numeric/random';
import { neverStop } from '../work/stop';
import { type Conjugate, conjugateOf, conjugateStep } from './conjugate';
import { arePoints } from './knowledge';
import { noiseOf } from './noise';
import {
  aboveFindings,
  columnsFor,
  constantValue,
  type Draws,
  isConstant,
  isFound,
  readsPlace,
  type Sampling,
} from './sampling';
import { ancestorsOf, type Solving, solvedStep, solvingSpread, solvingsOf, spreadOf } from './solving';
import { type Step, stepOf } from './steps';

/** In which order the variables of a group are drawn, and what their findings weigh. */
export interface Plan {
  /** Variables with one value in all draws. */
  constants: { variable: Variable; value: number }[];
  /** Variables that findings tell something about, in parts that tell nothing about one another. */
  blocks: Step[][];
  /** The others: they follow from what stands above them. */
  rest: Step[];
  /** Some finding has no density and counts within a tolerance. */
  tolerant: boolean;
}

/** In place of a replicate's number. */
const PILOT = -1;
const PILOT_DRAWS = 256;

/** `given`: variables whose draws are made elsewhere, with all that is known of them. */
export function planOf(sampling: Sampling, key: RandomKey, given: ReadonlySet<number> = new Set()): Plan {
  const { group, known } = sampling;
  const { variables } = group;
  const found = variables.filter(({ index }) => isFound(known[index]) && !given.has(index));
  const parentsOf = (index: number) =>
    known[index].set !== undefined || given.has(index) ? [] : variables[index].parents;
  const above = aboveFindings(sampling, given);
  const { solvings, spreads } = planFindings(sampling, found, key);
  const ends = new Set([...solvings.values()].map((solving) => solving.found.index));
  const conjugates = new Map<number, Conjugate>();
  for (const variable of [...variables].reverse()) {
    if (!above.has(variable.index) || given.has(variable.index) || solvings.has(variable.index)) continue;
    const conjugate = conjugateOf(sampling, variable, above, ends);
    if (!conjugate) continue;
    conjugates.set(variable.index, conjugate);
    for (const { index } of conjugate.found) ends.add(index);
  }

  // Variables that stand in one law are drawn together; what is known for certain joins nothing.
  const parts = joinedParts(variables.length);
  const fed: number[] = [];
  const sameEvents = new Map<number, number>();
  for (const index of above) {
    if (given.has(index)) continue;
    const members = [index, ...parentsOf(index)].filter(
      (each) => !isConstant(sampling, variables[each]) && !given.has(each),
    );
    for (const each of members) parts.join(each, members[0]);
    if (sampling.feeds.get(index)?.draws) fed.push(index);
    if (readsLaws(variables[index]) && members.length) {
      const alike = drawsAlike(group, variables[index]);
      sameEvents.set(alike, sameEvents.get(alike) ?? members[0]);
      parts.join(sameEvents.get(alike)!, members[0]);
    }
  }
  // What earlier groups have drawn belongs together draw by draw.
  for (const each of fed) parts.join(each, fed[0]);
  const weighed = weighedFeeds(sampling, fed);

  const blocks = new Map<number, Variable[]>();
  const rest: Step[] = [];
  for (const variable of variables) {
    const { index } = variable;
    if (given.has(index)) {
      if (readsPlace(group, variable)) rest.push(stepOf(sampling, variable, { given: true }));
    } else if (!above.has(index)) {
      if (!isConstant(sampling, variable))
        rest.push(stepOf(sampling, variable, { known: known[index], weighed: weighed.get(index) }));
    } else if (!ends.has(index) && !(known[index].set !== undefined && isConstant(sampling, variable))) {
      const free = [index, ...parentsOf(index)].find(
        (each) => !isConstant(sampling, variables[each]) && !given.has(each),
      );
      // What is known of an earlier group's draws chooses among them, for all that takes them.
      const joined = sampling.feeds.get(index)?.draws ? index : free;
      const part = joined === undefined ? -1 : parts.of(joined);
      blocks.set(part, [...(blocks.get(part) ?? []), variable]);
    }
  }
  const constants = variables.flatMap((variable) => {
    const value = constantValue(sampling, variable);
    return value !== undefined && !given.has(variable.index) ? [{ variable, value }] : [];
  });
  const steps = [...blocks.values()].map((members) =>
    inOrder(members, (index) => solvings.get(index)?.reads ?? conjugates.get(index)?.reads).map(
      (variable) => {
        const solving = solvings.get(variable.index);
        if (solving) return solvedStep(sampling, solving);
        const conjugate = conjugates.get(variable.index);
        if (conjugate) return conjugateStep(sampling, conjugate);
        return stepOf(sampling, variable, {
          known: known[variable.index],
          spread: spreads.get(variable.index),
          weighed: weighed.get(variable.index),
        });
      },
    ),
  );
  const tolerant = found.some(({ index, node }) => {
    const { value, ranges } = known[index];
    const isPoint = value !== undefined || (!!ranges && arePoints(ranges));
    return spreads.has(index) && isPoint && node.type !== 'IntegerInterval';
  });
  return { constants, blocks: steps, rest, tolerant };
}

/** What to solve for where values are known that follow from others, and the spread of those that must be met by chance. */
function planFindings(sampling: Sampling, found: Variable[], key: RandomKey) {
  const { feeds, known } = sampling;
  const solvings = new Map<number, Solving>();
  const spreads = new Map<number, number>();
  const indirect = found.filter((variable) => {
    const { index, node } = variable;
    if (node.states || feeds.has(index)) return false;
    if (isHistogram(variable)) return known[index].ranges !== undefined;
    if (readsLaws(variable)) return true;
    const { determined, partlyDetermined } = sampling.law(variable);
    return determined || partlyDetermined;
  });
  if (!indirect.length) return { solvings, spreads };
  const pilot = priorDraws(sampling, indirect, key);
  for (const variable of indirect) {
    const { index } = variable;
    const choices = solvingsOf(sampling, variable, solvings).map((solving) => ({
      solving,
      spread: solvingSpread(sampling, solving, pilot),
    }));
    const [best] = choices.filter(({ spread }) => spread > 0).sort((a, b) => b.spread - a.spread);
    if (best) solvings.set(best.solving.solved.index, best.solving);
    else spreads.set(index, spreadOf(pilot.columns[index].numbers, pilot.weight.map(Math.exp)));
  }
  return { solvings, spreads };
}

/**
 * What the draws of earlier groups weigh, each once: by the variable that takes it along, one of those given where there is
 * any.
 */
function weighedFeeds({ feeds, known }: Sampling, first: Iterable<number>): Map<number, Float64Array[]> {
  const taken = new Set<number>();
  const weighed = new Map<number, Float64Array[]>();
  for (const index of [...first, ...feeds.keys()]) {
    if (known[index].set !== undefined) continue;
    const own = [...(feeds.get(index)?.weights ?? [])].filter(([from]) => !taken.has(from));
    for (const [from] of own) taken.add(from);
    if (own.length)
      weighed.set(
        index,
        own.map(([, each]) => each),
      );
  }
  return weighed;
}

function isHistogram({ node: { table } }: Variable) {
  return table.kind === 'expressions' && table.expressions.some(({ kind }) => kind === 'histogram');
}

/** Some draws without any finding. */
function priorDraws(sampling: Sampling, wanted: Variable[], key: RandomKey): Draws {
  const { group, known } = sampling;
  const { variables } = group;
  const needed = ancestorsOf(
    variables,
    wanted.map(({ index }) => index),
  );
  const draws = emptyDraws(PILOT_DRAWS, { ...key, replicate: PILOT }, neverStop);
  const weighed = weighedFeeds(sampling, needed);
  for (const variable of variables) {
    if (!needed.has(variable.index)) continue;
    draws.columns[variable.index] = columnsFor(group, variable, new Float64Array(PILOT_DRAWS));
    const { set } = known[variable.index];
    const step = stepOf(sampling, variable, { known: { set }, weighed: weighed.get(variable.index) });
    step.run(draws, noiseOf(step, PILOT_DRAWS, draws.key));
  }
  return draws;
}

export function emptyDraws(count: number, key: RandomKey, stop: Draws['stop'], first = 0): Draws {
  const weight = new Float64Array(count);
  const outside = new Float64Array(count);
  return {
    count,
    columns: [],
    weight,
    outside,
    rows: Float64Array.from({ length: count }, (_, i) => first + i),
    built: new Map(),
    key,
    seeds: new Map(),
    stop,
  };
}

/** Parents first; what is solved for comes after all that its value follows from. */
function inOrder(members: Variable[], readsOf: (index: number) => Iterable<number> | undefined): Variable[] {
  const waiting = new Set(members);
  const open = new Set(members.map(({ index }) => index));
  const order: Variable[] = [];
  while (waiting.size) {
    const before = order.length;
    for (const variable of waiting) {
      const reads = readsOf(variable.index) ?? variable.parents;
      if ([...reads].some((each) => open.has(each) && each !== variable.index)) continue;
      order.push(variable);
      waiting.delete(variable);
      open.delete(variable.index);
    }
    if (order.length === before) throw new Error('Variables wait for one another.');
  }
  return order;
}

/** Sets that grow together. */
export function joinedParts(size: number) {
  const heads = Int32Array.from({ length: size }, (_, i) => i);
  const of = (member: number): number => {
    let head = member;
    while (heads[head] !== head) head = heads[head] = heads[heads[head]];
    return head;
  };
  return {
    of,
    join(a: number, b: number) {
      heads[of(a)] = of(b);
    },
  };
}
