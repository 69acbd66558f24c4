/*
 * Groups linear normal variables into connected parts, solves each part for every combination of
 * the states above it, and draws from it. A part is built in full or not at all: a failure marks
 * variables in `able` and gives no parts, so the caller has to plan again. Drawing relies on the
 * stored solution, whose gains turn unconditioned draws into draws that agree with the
 * observations.
 */
import type { GroupTask } from '../document/groupAnswer';
import { type LinearNode, type LinearSolution, solveLinear } from '../exact/gaussian';
import { randomStream } from '../numeric/random';
import { sharedColumn } from '../work/sharedColumns';
import { isLinear, linearNode } from './linearForms';
import { joinedParts } from './particlePlan';
import type { GivenDraws } from './replicates';
import { isConstant, type Sampling } from './sampling';
import { toldNumbers } from './statedNumbers';
import { combinationsOf, type Dependent, likelihoodOf, MOST_COMBINATIONS } from './stateLaws';

/** The cells of the covariances of normal variables, over all combinations of states that they depend on. */
const MOST_CELLS = 2e7;
const LINEAR_DRAWS = -3;

/** Normal variables that are connected with one another. */
export interface LinearPart extends Dependent {
  /**
   * Indices in the group. A member's position here is its place, by which `nodes`, their parents
   * and the gains refer to it.
   */
  members: number[];
  nodes: LinearNode[];
  solution: LinearSolution;
}

/** Nothing when a part turned out not to be one: its variables are then no longer able. */
export function linearParts(sampling: Sampling, clean: boolean[], able: boolean[]): LinearPart[] | undefined {
  const { group, known } = sampling;
  const { variables } = group;
  const isFree = (index: number) => !variables[index].node.states && !isConstant(sampling, variables[index]);
  const parts = joinedParts(variables.length);
  const members = variables.filter(
    (variable) =>
      clean[variable.index] && known[variable.index].set === undefined && isLinear(sampling, variable),
  );
  // A constant member still ties its free parents together: if C = A + B is known, A and B depend
  // on each other, so both are joined through the first of them.
  for (const { index, parents } of members) {
    const free = parents.filter(isFree);
    for (const parent of free) parts.join(parent, isFree(index) ? index : free[0]);
  }
  const groups = new Map<number, number[]>();
  for (const { index, parents } of members) {
    // A constant member goes where its free parents are; without any it forms a part of its own.
    const part = parts.of(isFree(index) ? index : (parents.find(isFree) ?? index));
    groups.set(part, [...(groups.get(part) ?? []), index]);
  }
  const found: LinearPart[] = [];
  const told = toldNumbers(sampling);
  let failed = false;
  for (const indices of groups.values()) {
    // What hangs on the state of another one is no multiple of it.
    const apart = indices.filter((index) => indices.some((other) => told[index].has(other)));
    const part = apart.length ? undefined : linearPart(sampling, indices);
    if (part) {
      found.push(part);
      continue;
    }
    // The loop goes on after a failure, so that one call marks the variables of all failing parts.
    failed = true;
    for (const index of apart.length ? apart : indices) able[index] = false;
  }
  return failed ? undefined : found;
}

function linearPart(sampling: Sampling, members: number[]): LinearPart | undefined {
  const { variables } = sampling.group;
  const upon = [...new Set(members.flatMap((index) => variables[index].parents))].filter(
    (parent) => variables[parent].node.states && !isConstant(sampling, variables[parent]),
  );
  const count = upon.reduce((product, index) => product * variables[index].node.states!.labels.length, 1);
  // With 100 members, for example, 100² * 2000 reaches the limit, so more than 2000 combinations
  // are refused before any are laid out.
  if (count > MOST_COMBINATIONS || count * members.length ** 2 > MOST_CELLS) return undefined;
  const states = combinationsOf(sampling, upon);
  const places = new Map(members.map((index, place) => [index, place]));
  const nodes: LinearNode[] = [];
  for (const index of members) {
    const node = linearNode(sampling, variables[index], places, states, count);
    if (!node) return undefined;
    nodes.push(node);
  }
  const solution = solveLinear(nodes, count);
  return { members, upon, nodes, solution, ...(solution.gains && likelihoodOf(solution.logLikelihood)) };
}

/** Draws a part without its observations, then moves each draw by what they tell of it. */
export function drawLinear(
  { group, address }: GroupTask,
  { members, nodes, solution }: LinearPart,
  choice: Float64Array | undefined,
  count: number,
  columns: GivenDraws['columns'],
) {
  const { seed } = group.model.settings.particle;
  const drawn = nodes.map(({ parents, constant, factors, variance }, place) => {
    const column = sharedColumn(count);
    randomStream({ seed, group: address.place, node: members[place], purpose: LINEAR_DRAWS }).fillNormal(
      column,
    );
    // Without `choice` there is one combination, at 0. Zero variance leaves exactly the constant.
    for (let i = 0; i < count; i++) {
      const at = choice ? choice[i] : 0;
      column[i] = constant[at] + Math.sqrt(variance[at]) * column[i];
    }
    return { column, parents, factors };
  });
  // Adds whole parent columns in place, so a parent must stand at an earlier place than its
  // children, its own sum already complete.
  for (const { column, parents, factors } of drawn) {
    parents.forEach((parent, k) => {
      const other = drawn[parent].column;
      for (let i = 0; i < count; i++) column[i] += factors[k][choice ? choice[i] : 0] * other[i];
    });
  }
  const observed = nodes.flatMap(({ observed: value }, place) =>
    value === undefined ? [] : [{ place, value }],
  );
  // Taken as copies before any column moves, since the observed columns are changed below too.
  const surprises = observed.map(({ place, value }) => drawn[place].column.map((each) => value - each));
  drawn.forEach(({ column }, place) => {
    for (let i = 0; i < count; i++) {
      const gain = solution.gains![choice ? choice[i] : 0];
      // Gains lie row by row, one row per member: with two observations, place 3 reads cells 6 and
      // 7. A surprise of 1 with a gain of 0.5 moves the draw by 0.5.
      for (let k = 0; k < observed.length; k++)
        column[i] += gain[place * observed.length + k] * surprises[k][i];
    }
    columns[members[place]] = column;
  });
  // Puts the exact value where rounding may have left one close to it; `columns` holds the same
  // arrays and so gets it too.
  for (const { place, value } of observed) drawn[place].column.fill(value);
}
