import type { GroupTask, SolverContext } from '../document/groupAnswer';
import { groupTask } from '../document/groupTask';
import type { CalculationGroup, Variable } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { copiedStates } from '../expressions/copiedStates';
import { expressionFactors } from './expressionFactors';
import type { Factor, FactorNetwork } from './factors';

/** A group, and those before it whose joint law it needs, each with the place of its first variable. */
export interface Part {
  task: GroupTask;
  from: number;
}

export interface KnownFacts {
  observed: Map<number, number>;
  likelihoods: Map<number, Float64Array>;
  fixed: Map<number, number>;
}

/** The group itself first, its variables at their own positions. */
export function partsOf(task: GroupTask): Part[] {
  const tasks = [task];
  for (const { feeds, group } of tasks) {
    for (const { joint } of feeds.values()) {
      if (!joint || tasks.some(({ address }) => address.place === joint.address.place)) continue;
      tasks.push(groupTask(group.model, joint.address));
    }
  }
  let from = 0;
  return tasks.map((each) => {
    const part = { task: each, from };
    from += each.group.variables.length;
    return part;
  });
}

/** The tables of all parts as one network. */
export function factorNetwork(parts: Part[], stop: SolverContext['stop']): FactorNetwork {
  const sizes = parts.flatMap(({ task }) =>
    task.group.variables.map(({ node }) => node.states!.labels.length),
  );
  const factors: Factor[] = [];
  for (const { task, from } of parts) {
    const own = task.group.variables.length;
    // Variables in between stand behind those of all parts; the part's tables know them by positions of their own.
    const between: number[] = [];
    const addVariable = (states: number) => own + between.push(sizes.push(states) - 1) - 1;
    const moved = (index: number) => (index < own ? index + from : between[index - own]);
    for (const variable of task.group.variables) {
      stop.check();
      for (const { variables, child, table } of factorsOf(task, variable, addVariable)) {
        factors.push({
          variables: variables.map(moved),
          table,
          child: child === undefined ? child : moved(child),
        });
      }
    }
    for (const [index, { joint }] of task.feeds) {
      if (!joint) continue;
      const source =
        parts.find((part) => part.task.address.place === joint.address.place)!.from + joint.variable;
      const count = sizes[source];
      const same = Float64Array.from({ length: count * count }, (_, cell) =>
        Number(cell % (count + 1) === 0),
      );
      factors.push({ variables: [source, index + from], table: same, child: index + from });
    }
  }
  return { sizes, factors };
}

export function findingsOf(parts: readonly Part[]): KnownFacts {
  const facts: KnownFacts = { observed: new Map(), likelihoods: new Map(), fixed: new Map() };
  for (const part of parts) addFindings(part, facts);
  return facts;
}

function factorsOf(
  { group, setting, feeds }: GroupTask,
  variable: Variable,
  addVariable: (states: number) => number,
): Factor[] {
  const { index, node, parents } = variable;
  // What an earlier group found is weighed in as findings are, so that the trees serve every case.
  const feed = feeds.get(index);
  if (feed?.joint) return [];
  if (feed) return [{ variables: [index], table: new Float64Array(node.states!.labels.length).fill(1) }];
  if (variable.copies) {
    const source = group.variables[parents[0]].node;
    return [{ variables: [parents[0], index], table: copiedStates(source, node), child: index }];
  }
  if (node.table.kind === 'grid') {
    const variables = [...parents.slice(0, node.parents.length), index];
    return [withoutRepeats({ variables, table: node.table.cells, child: index }, group)];
  }
  return expressionFactors(group, variable, setting, addVariable).map((factor) =>
    withoutRepeats(factor, group),
  );
}

/** A parent that is linked twice has two axes in the stored table: only cells where both agree count. */
export function withoutRepeats(factor: Factor, { variables: all }: CalculationGroup): Factor {
  const { variables, table, child } = factor;
  const single = [...new Set(variables)];
  if (single.length === variables.length) return factor;
  const sizes = variables.map((variable) => all[variable].node.states!.labels.length);
  const strides = single.map((variable) => {
    let stride = 0;
    for (let axis = variables.length - 1, step = 1; axis >= 0; step *= sizes[axis--]) {
      if (variables[axis] === variable) stride += step;
    }
    return stride;
  });
  const cells = single.reduce<number[]>(
    (offsets, variable, axis) => {
      const states = all[variable].node.states!.labels;
      return offsets.flatMap((offset) => states.map((_, state) => offset + state * strides[axis]));
    },
    [0],
  );
  return { variables: single, table: Float64Array.from(cells, (cell) => table[cell]), child };
}

/** Adds findings on any of a variable's nodes, do(), and what earlier groups found. */
function addFindings(
  { task: { group, setting, feeds }, from }: Part,
  { observed, likelihoods, fixed }: KnownFacts,
) {
  const weigh = (index: number, weights: ArrayLike<number>) => {
    const before = likelihoods.get(index);
    likelihoods.set(
      index,
      Float64Array.from(weights, (weight, state) => weight * (before ? before[state] : 1)),
    );
  };
  for (const { index: own, as, node } of group.variables) {
    const index = own + from;
    const states = node.states!.labels.length;
    for (const each of as) {
      const set = setting.interventions.get(nodeKey(each));
      if (set?.kind === 'state') fixed.set(index, set.state);
    }
    const feed = feeds.get(own);
    if (feed?.marginal.kind === 'states' && !feed.joint && !fixed.has(index))
      weigh(index, feed.marginal.shares);
    for (const each of as) {
      const finding = setting.findings.get(nodeKey(each));
      if (!finding) continue;
      if (finding.kind === 'likelihood') weigh(index, finding.weights);
      if (finding.kind !== 'state') continue;
      const { state } = finding;
      // Two nodes that are one variable may have been given different states: then nothing is possible.
      if (!observed.has(index)) observed.set(index, state);
      else if (observed.get(index) !== state) weigh(index, new Float64Array(states));
    }
  }
}
