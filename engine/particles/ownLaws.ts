import { type Formula, formulaNames } from '../../common/expressions/formula';
import type { Variable } from '../document/networkModel';
import { formulasOf } from '../document/nodeExpression';
import { closedForm } from '../exact/closedLaws';
import { movedLaw } from '../exact/movedLaws';
import { stateNumbers } from '../expressions/stateNumbers';
import { formulaDegree } from './affine';
import { type Dependent, likelihoodOf } from './discretePart';
import { combinationsOf, evaluated, isLinear, readsRanges } from './linearForms';
import { MOST_COMBINATIONS } from './linearParts';
import { aboveFindings, constantValue, type Sampling } from './sampling';

/** Single laws make at most so many components. */
const MOST_LAWS = 64;

/** A variable with a law of its own, which depends on nothing but states. */
export interface ClosedLaw extends Dependent {
  index: number;
  whole: boolean;
  laws: Omit<Parameters<typeof closedForm>[0][number], 'weight'>[];
}

/**
 * Variables that no finding says anything about beyond what their parents say. `mixtures`: also those that are a fixed
 * number in some states, or a multiple of another one: a loss that only comes with an event.
 */
export function closedLaws(sampling: Sampling, clean: boolean[], mixtures = false): ClosedLaw[] {
  const { known } = sampling;
  const reached = aboveFindings(sampling);
  const found = new Map<number, ClosedLaw>();
  for (const variable of sampling.group.variables) {
    const { index } = variable;
    if (clean[index] || reached.has(index) || known[index].set !== undefined) continue;
    const law = closedLaw(sampling, variable, clean, mixtures ? found : undefined);
    if (law) found.set(index, law);
  }
  return [...found.values()];
}

function closedLaw(
  sampling: Sampling,
  variable: Variable,
  clean: boolean[],
  others?: ReadonlyMap<number, ClosedLaw>,
): ClosedLaw | undefined {
  const { index, node } = variable;
  const { table } = node;
  if (!isLawOfStates(sampling, variable, others) || table.kind !== 'expressions') return undefined;
  const { variables } = sampling.group;
  const uncertain = uncertainParents(sampling, variable);
  const numbers = uncertain.filter((parent) => !variables[parent].node.states);
  const upon = [
    ...new Set(
      uncertain.flatMap((parent) => others?.get(parent)?.upon ?? (numbers.includes(parent) ? [] : parent)),
    ),
  ];
  const count = combinationCount(sampling, upon);
  if (count > MOST_LAWS || !upon.every((parent) => clean[parent])) return undefined;
  const states = combinationsOf(sampling, upon);
  const rowsAt = (single?: number) =>
    evaluated(sampling, variable, states, count, (parent) => Number(parent === single));
  const slopes = numbers.map((parent) => ({ parent, rows: rowsAt(parent) }));
  const laws: ClosedLaw['laws'] = [];
  for (const [row, { expression, results }] of rowsAt().entries()) {
    const chosen = table.expressions[expression];
    if (chosen.kind === 'law') {
      laws.push({ law: chosen.law, values: results });
      continue;
    }
    const [shift] = results;
    const read = slopes.flatMap(({ parent, rows }) => {
      const factor = rows[row].results[0] - shift;
      return factor === 0 ? [] : { factor, from: others!.get(parent)! };
    });
    if (read.length > 1 || !Number.isFinite(shift)) return undefined;
    const whole = node.type === 'IntegerInterval';
    const moved = read.length
      ? whole
        ? numbersFrom(sampling, variable, read[0].from, states, row)
        : movedFrom(sampling, read[0].from, states, row, read[0].factor, shift)
      : { values: [shift] };
    if (!moved) return undefined;
    laws.push(moved);
  }
  return { index, whole: node.type === 'IntegerInterval', upon, laws };
}

type States = ReadonlyMap<number, Float64Array>;

/** The law of a variable in one combination of states. */
function lawAt({ group }: Sampling, { upon, laws }: ClosedLaw, states: States, row: number) {
  const sizeOf = (index: number) => group.variables[index].node.states!.labels.length;
  return laws[upon.reduce((at, each) => at * sizeOf(each) + states.get(each)![row], 0)];
}

/** What a formula makes of each whole number that another variable may be: on the way it is rounded. */
function numbersFrom(
  sampling: Sampling,
  variable: Variable,
  from: ClosedLaw,
  states: States,
  row: number,
): ClosedLaw['laws'][number] | undefined {
  const form = closedForm([{ ...lawAt(sampling, from, states, row), weight: 1 }], true);
  if (form?.kind !== 'pmf') return undefined;
  const numbers = Float64Array.from(form.values);
  const columns = variable.parents.map((parent) => {
    if (parent === from.index) return { numbers };
    const source = sampling.group.variables[parent];
    const known = numbers.map(() => states.get(parent)?.[row] ?? constantValue(sampling, source) ?? 0);
    const own = stateNumbers(source.node);
    return { states: source.node.states && known, numbers: own ? known.map((state) => own[state]) : known };
  });
  const values = new Float64Array(numbers.length);
  sampling.law(variable).draw(values, new Float64Array(numbers.length), columns, numbers.length);
  return { values: [...values], shares: form.probs };
}

/** The law of a multiple of another variable in one combination of states. */
function movedFrom(
  sampling: Sampling,
  from: ClosedLaw,
  states: States,
  row: number,
  factor: number,
  shift: number,
): ClosedLaw['laws'][number] | undefined {
  const { law, values } = lawAt(sampling, from, states, row);
  if (!law) return { values: [factor * values[0] + shift] };
  const moved = movedLaw(law.name, values.slice(0, 4), values.slice(4), factor, shift);
  return moved && { law, values: moved };
}

/** A known variable that tells something about states alone. */
interface FoundLaw extends Dependent {
  index: number;
}

export function isFoundLaw(sampling: Sampling, variable: Variable): boolean {
  if (sampling.known[variable.index].value === undefined || !isLawOfStates(sampling, variable)) return false;
  return combinationCount(sampling, uncertainParents(sampling, variable)) <= MOST_COMBINATIONS;
}

/** The likelihood of the states above known variables; those that are linear belong to other parts. */
export function foundLaws(sampling: Sampling, clean: boolean[]): FoundLaw[] {
  const { variables } = sampling.group;
  return variables.flatMap((variable): FoundLaw[] => {
    const { index, parents } = variable;
    if (!clean[index] || !isFoundLaw(sampling, variable) || isLinear(sampling, variable)) return [];
    const upon = uncertainParents(sampling, variable);
    const count = combinationCount(sampling, upon);
    const states = combinationsOf(sampling, upon);
    const columns = parents.map((parent) => {
      const source = variables[parent];
      const own = states.get(parent) ?? new Float64Array(count).fill(constantValue(sampling, source)!);
      const numbers = stateNumbers(source.node);
      return {
        states: source.node.states && own,
        numbers: numbers ? own.map((state) => numbers[state]) : own,
      };
    });
    const sum = new Float64Array(count);
    sampling
      .law(variable)
      .addLogLikelihood(sum, new Float64Array(count).fill(sampling.known[index].value!), columns, count);
    return [{ index, upon, ...likelihoodOf(sum) }];
  });
}

/**
 * A law on the number line that is fixed by the states above it, and by constants; with `others` also a single number or
 * a sum of multiples of these.
 */
function isLawOfStates(
  sampling: Sampling,
  variable: Variable,
  others?: ReadonlyMap<number, ClosedLaw>,
): boolean {
  const { node, copies, index, names, parents } = variable;
  const { table } = node;
  if (node.states || copies || sampling.feeds.has(index) || table.kind !== 'expressions') return false;
  if (readsRanges(sampling, variable)) return false;
  const { variables } = sampling.group;
  const numbers = new Set(
    uncertainParents(sampling, variable).filter((parent) => !variables[parent].node.states),
  );
  const isClosed = (parent: number) => others?.has(parent) && variables[parent].node.type === node.type;
  if (![...numbers].every(isClosed)) return false;
  const readsNumber = (formula: Formula) =>
    formulaNames(formula).some((name) => numbers.has(parents[names.get(name) ?? -1]));
  return table.expressions.every((expression) => {
    if (expression.kind === 'law') return !formulasOf(expression).some(readsNumber);
    if (expression.kind !== 'value' || !others) return false;
    const degreeOf = (name: string) => (numbers.has(parents[names.get(name) ?? -1]) ? 1 : 0);
    return formulaDegree(expression.formula, degreeOf, numbers.size ? 1 : 0) < 2;
  });
}

function uncertainParents(sampling: Sampling, { parents }: Variable): number[] {
  const { variables } = sampling.group;
  return [...new Set(parents)].filter((parent) => constantValue(sampling, variables[parent]) === undefined);
}

function combinationCount({ group }: Sampling, upon: number[]) {
  return upon.reduce((product, parent) => product * group.variables[parent].node.states!.labels.length, 1);
}
