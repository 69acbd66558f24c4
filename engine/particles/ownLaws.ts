import type { Variable } from '../document/networkModel';
import type { closedForm } from '../exact/closedLaws';
import { stateNumbers } from '../expressions/stateNumbers';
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

/** Variables that no finding says anything about beyond what their parents say. */
export function closedLaws(sampling: Sampling, clean: boolean[]): ClosedLaw[] {
  const { group, known } = sampling;
  const { variables } = group;
  const reached = aboveFindings(sampling);
  return variables.flatMap((variable): ClosedLaw[] => {
    const { index, node, parents } = variable;
    const { table } = node;
    if (
      clean[index] ||
      reached.has(index) ||
      known[index].set !== undefined ||
      !isLawOfStates(sampling, variable)
    )
      return [];
    const upon = uncertainParents(sampling, variable);
    const count = combinationCount(sampling, upon);
    if (count > MOST_LAWS || !parents.every((parent) => clean[parent] || !upon.includes(parent))) return [];
    const rows = evaluated(sampling, variable, combinationsOf(sampling, upon), count, () => Number.NaN);
    const laws = rows.map(({ expression, results }) => {
      const chosen = table.kind === 'expressions' ? table.expressions[expression] : undefined;
      if (chosen?.kind !== 'law') throw new Error('A law was expected.');
      return { law: chosen.law, values: results };
    });
    return [{ index, whole: node.type === 'IntegerInterval', upon, laws }];
  });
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

/** A law on the number line that is fixed by the states above it, and by constants. */
function isLawOfStates(sampling: Sampling, variable: Variable): boolean {
  const { node, copies, index } = variable;
  const { table } = node;
  if (node.states || copies || sampling.feeds.has(index) || table.kind !== 'expressions') return false;
  if (!table.expressions.every(({ kind }) => kind === 'law') || readsRanges(sampling, variable)) return false;
  return uncertainParents(sampling, variable).every((parent) => sampling.group.variables[parent].node.states);
}

function uncertainParents(sampling: Sampling, { parents }: Variable): number[] {
  const { variables } = sampling.group;
  return [...new Set(parents)].filter((parent) => constantValue(sampling, variables[parent]) === undefined);
}

function combinationCount({ group }: Sampling, upon: number[]) {
  return upon.reduce((product, parent) => product * group.variables[parent].node.states!.labels.length, 1);
}
