import { type Formula, partsOf } from '../../common/expressions/formula';
import type { Variable } from '../document/networkModel';
import { formulasOf, readsLaws } from '../document/nodeExpression';
import type { ParentColumns } from '../expressions/variableColumns';
import { type Degree, valueDegree } from './affine';
import { type Draws, type Sampling, valuesOf } from './sampling';
import type { Step } from './steps';

/**
 * A finding on a value that follows from others: one of those with a law of its own takes the value that makes the
 * finding true, and is weighed by its density there.
 */
export interface Solving {
  found: Variable;
  value: number;
  /** The variable that is solved for. */
  solved: Variable;
  /** What lies between the two, `found` last; each follows from its parents. */
  chain: Variable[];
  /** What must be drawn before. */
  reads: Set<number>;
}

/** The ways in which a finding could be made true. `taken` are solved for already. */
export function solvingsOf(
  sampling: Sampling,
  found: Variable,
  taken: ReadonlyMap<number, Solving>,
): Solving[] {
  const { group, known } = sampling;
  const { variables } = group;
  const { value } = known[found.index];
  if (value === undefined || !follows(sampling, found)) return [];
  const above = ancestorsOf(variables, [found.index]);
  return [...above].flatMap((index) => {
    const solved = variables[index];
    if (taken.has(index) || !isFree(sampling, solved, found)) return [];
    const degrees = new Map<number, Degree>([[index, 1]]);
    const chain: Variable[] = [];
    for (const each of variables) {
      if (each.index <= index || !above.has(each.index)) continue;
      if (!each.parents.some((parent) => degrees.has(parent))) continue;
      const between = each === found || (!sampling.known[each.index].value && follows(sampling, each));
      if (!between || each.node.type !== found.node.type) return [];
      const degree = valueDegree(each, (parent) => degrees.get(parent) ?? 0);
      if (degree === 2) return [];
      degrees.set(each.index, degree);
      chain.push(each);
    }
    const inside = new Set([index, ...chain.map((each) => each.index)]);
    const reads = new Set(
      [...solved.parents, ...chain.flatMap(({ parents }) => parents)].filter((parent) => !inside.has(parent)),
    );
    const whole = found.node.type === 'IntegerInterval';
    if (whole && !(chain.every(keepsWhole) && [...reads].every((each) => isWhole(variables[each]))))
      return [];
    // Others that are solved for may themselves wait for this one.
    for (const each of readBefore(variables, reads, taken)) if (inside.has(each)) return [];
    return [{ found, value, solved, chain, reads }];
  });
}

/** Everything that must be drawn before these, with what the solved ones among them wait for. */
function readBefore(variables: Variable[], reads: Iterable<number>, taken: ReadonlyMap<number, Solving>) {
  const before = new Set(reads);
  for (const index of before) {
    for (const parent of taken.get(index)?.reads ?? variables[index].parents) before.add(parent);
  }
  return before;
}

/** All that these depend on, they too. */
export function ancestorsOf(variables: Variable[], from: Iterable<number>): Set<number> {
  const found = new Set(from);
  for (const index of found) for (const parent of variables[index].parents) found.add(parent);
  return found;
}

/** Its value follows from its parents, on the number line. */
function follows({ feeds, known, law }: Sampling, variable: Variable) {
  const { node, index } = variable;
  if (node.states || feeds.has(index) || known[index].set !== undefined || readsLaws(variable)) return false;
  return law(variable).determined;
}

/** A variable of the finding's own kind, continuous or whole, with a law and nothing known of it. */
function isFree(sampling: Sampling, variable: Variable, found: Variable) {
  const { node, index, copies } = variable;
  const { value, set, ranges } = sampling.known[index];
  if (node.states || copies || sampling.feeds.has(index) || node.type !== found.node.type) return false;
  if (value !== undefined || set !== undefined || ranges || node.table.kind !== 'expressions') return false;
  const kinds = node.table.expressions.map((expression) =>
    expression.kind === 'law' ? expression.law.kind : '',
  );
  return kinds.every(
    (kind) => kind === 'continuous' || (kind === 'discrete' && node.type === 'IntegerInterval'),
  );
}

function isWhole({ node }: Variable) {
  return node.type === 'IntegerInterval' || (node.states !== undefined && !node.states.lower);
}

/** Sums and multiples by whole numbers: nothing is rounded on the way. */
function keepsWhole({ node }: Variable) {
  const whole = (formula: Formula): boolean => {
    if (formula.kind === 'number') return Number.isInteger(formula.value);
    if (formula.kind === 'name') return Number.isInteger(node.constants.get(formula.name) ?? 0);
    if (formula.kind === 'binary' && formula.operator === '/') return false;
    if (formula.kind === 'call' && formula.name.startsWith('avg')) return false;
    return partsOf(formula).every(whole);
  };
  return node.table.kind !== 'expressions' || node.table.expressions.flatMap(formulasOf).every(whole);
}

/** The value of the chain's end where the solved variable has the value given in all draws. */
function valuesWith(
  sampling: Sampling,
  { chain, solved }: Solving,
  value: number,
  { columns, count }: Draws,
): Float64Array {
  const all: ParentColumns[] = columns.slice();
  all[solved.index] = { numbers: new Float64Array(count).fill(value) };
  const none = new Float64Array(0);
  for (const each of chain) {
    const numbers = new Float64Array(count);
    sampling.law(each).draw(
      numbers,
      none,
      each.parents.map((parent) => all[parent]),
      count,
    );
    all[each.index] = { numbers };
  }
  return all[chain[chain.length - 1].index].numbers;
}

/**
 * How much of the finding's spread comes from the variable: the widest is the best to solve for. 0 where the finding
 * can also come true without it, in some states: those would be lost.
 */
export function solvingSpread(sampling: Sampling, solving: Solving, draws: Draws): number {
  const [at0, at1] = [0, 1].map((value) => valuesWith(sampling, solving, value, draws));
  const apart = new Set(at0.filter((value, i) => value === at1[i]));
  if (apart.size > 1 || apart.has(solving.value)) return 0;
  const { numbers } = draws.columns[solving.solved.index];
  return spreadOf(
    numbers.map((x, i) => x * (at1[i] - at0[i])),
    draws.weight.map(Math.exp),
  );
}

/** The standard deviation of the finite values among them. */
export function spreadOf(column: Float64Array, weights?: Float64Array): number {
  let [sum, mean, squares] = [0, 0, 0];
  column.forEach((x, i) => {
    const weight = weights ? weights[i] : 1;
    if (!Number.isFinite(x) || !(weight > 0)) return;
    sum += weight;
    const from = x - mean;
    mean += (weight / sum) * from;
    squares += weight * from * (x - mean);
  });
  return sum ? Math.sqrt(squares / sum) : 0;
}

/** In place of a draw of the solved variable. */
export function solvedStep(sampling: Sampling, solving: Solving): Step {
  const { solved, value } = solving;
  const law = sampling.law(solved);
  const whole = solved.node.type === 'IntegerInterval';
  return {
    variable: solved,
    noises: 0,
    reads: [...solving.reads],
    apart: undefined,
    run(draws) {
      const { count, weight, columns } = draws;
      const out = valuesOf(columns[solved.index]);
      const at0 = valuesWith(sampling, solving, 0, draws);
      const at1 = valuesWith(sampling, solving, 1, draws);
      for (let i = 0; i < count; i++) {
        const slope = at1[i] - at0[i];
        const x = (value - at0[i]) / slope;
        if (!whole) weight[i] -= Math.log(Math.abs(slope));
        out[i] = whole ? Math.round(x) : x;
        if (!Number.isFinite(x) || (whole && Math.abs(x - out[i]) > 1e-6)) {
          out[i] = 0;
          weight[i] = -Infinity;
        }
      }
      const parents = solved.parents.map((parent) => columns[parent]);
      law.addLogLikelihood(weight, out, parents, count);
    },
  };
}
