import type { Law } from '../../common/laws/lawTypes';
import { OPEN_BOUND } from '../../common/laws/truncation';
import type { Variable } from '../document/networkModel';
import { closedForm, type WeighedLaw } from '../exact/closedLaws';
import { withWeightOne } from '../exact/lawWithin';
import { stateNumbers } from '../expressions/stateNumbers';
import { isLinear } from './linearForms';
import { aboveFindings, constantValue, type Sampling } from './sampling';
import { combinationsIn, type StatedNumber, statedNumbers, toldNumbers, uncertainOf } from './statedNumbers';
import {
  combinationCount,
  combinationsOf,
  type Dependent,
  evaluated,
  isLawOfStates,
  likelihoodOf,
  MOST_COMBINATIONS,
  uncertainParents,
} from './stateLaws';

/** Single laws make at most so many components. */
const MOST_LAWS = 64;

/** A variable with a law of its own, which depends on nothing but states. */
export interface ClosedLaw extends Dependent {
  index: number;
  whole: boolean;
  /** By combination of these: parts whose weights sum to 1. */
  laws: WeighedLaw[][];
  /** The numbers whose chance it shares: what their states tell, it does not know. */
  from: readonly number[];
}

/**
 * Variables that no finding says anything about beyond what their parents say, and numbers that are known by their states.
 * `mixtures`: also those that are a fixed number in some states, or a multiple of another one: a loss that only comes with an
 * event.
 */
export function closedLaws(sampling: Sampling, clean: boolean[], mixtures = false): ClosedLaw[] {
  const { known, group } = sampling;
  const reached = aboveFindings(sampling);
  const stated = statedNumbers(sampling);
  const found = new Map<number, ClosedLaw>();
  // The same for readers that also know something of the states in which numbers lie.
  const byStates = new Map<number, ClosedLaw>();
  for (const variable of group.variables) {
    const { index, parents, copies, node } = variable;
    const own = stated.get(index);
    const inStates =
      own && (clean[own.state?.index ?? index] ? lawInStates(sampling, own, clean) : undefined);
    if (inStates) byStates.set(index, { ...inStates, index });
    if (inStates && own?.summed) found.set(index, { ...inStates, index });
    if (clean[index] || reached.has(index) || known[index].set !== undefined) continue;
    const same = mixtures && copies && !node.states ? found.get(parents[0]) : undefined;
    const law = same
      ? { ...same, index, from: [...same.from, index] }
      : closedLaw(sampling, variable, clean, mixtures ? found : undefined);
    const readsStated = mixtures && parents.some((parent) => byStates.has(parent));
    const other = readsStated ? closedLaw(sampling, variable, clean, byStates) : undefined;
    if (law ?? other) found.set(index, (law ?? other)!);
    if ((other ?? law) && !inStates) byStates.set(index, (other ?? law)!);
  }
  return [...found.values()];
}

/** The law of a number as its state tells it. */
function lawInStates(sampling: Sampling, own: StatedNumber, clean: boolean[]): ClosedLaw | undefined {
  const upon = uncertainOf(sampling, own.upon);
  const count = combinationCount(sampling, upon);
  if (count > MOST_LAWS || !upon.every((each) => clean[each])) return undefined;
  const combinationAt = combinationsIn(sampling, own, combinationsOf(sampling, upon));
  const laws = Array.from({ length: count }, (_, row) => withWeightOne(own.lawsAt(combinationAt(row))));
  return { index: own.index, whole: own.whole, upon, laws, from: [] };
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
  const from = numbers.flatMap((parent) => others!.get(parent)!.from);
  const told = toldNumbers(sampling);
  if (from.length && upon.some((state) => from.some((number) => told[state].has(number)))) return undefined;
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
      laws.push([{ law: chosen.law, values: results, weight: 1 }]);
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
      : [{ values: [shift], weight: 1 }];
    if (!moved) return undefined;
    laws.push(moved);
  }
  return { index, whole: node.type === 'IntegerInterval', upon, laws, from: [index, ...from] };
}

type States = ReadonlyMap<number, Float64Array>;

/** The law of a variable in one combination of states. */
function lawsAt({ group }: Sampling, { upon, laws }: ClosedLaw, states: States, row: number) {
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
): WeighedLaw[] | undefined {
  const form = closedForm(lawsAt(sampling, from, states, row), true);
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
  return Array.from(values, (value, i) => ({ values: [value], weight: form.probs[i] }));
}

/** The law of a multiple of another variable in one combination of states. */
function movedFrom(
  sampling: Sampling,
  from: ClosedLaw,
  states: States,
  row: number,
  factor: number,
  shift: number,
): WeighedLaw[] | undefined {
  const moved = lawsAt(sampling, from, states, row).map(({ law, values, weight }) => {
    if (!law) return { values: [factor * values[0] + shift], weight };
    const changed = movedValues(law, values, factor, shift);
    return changed && { law, values: changed, weight };
  });
  return moved.every((each) => each !== undefined) ? moved : undefined;
}

/** The parameters of a law with the bounds of its window, for `factor` times a variable plus `shift`. */
function movedValues(law: Law, values: number[], factor: number, shift: number): number[] | undefined {
  if (factor === 1 && shift === 0) return [...values];
  const moved = factor > 0 ? law.moved?.(factor, shift, ...values.slice(0, 4)) : undefined;
  if (!moved) return undefined;
  const isOpen = (bound: number) => Math.abs(bound) >= OPEN_BOUND;
  return [
    ...Array.from({ length: 4 }, (_, i) => moved[i] ?? 0),
    ...values.slice(4).map((bound) => (isOpen(bound) ? bound : factor * bound + shift)),
  ];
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
    const own = statedNumbers(sampling).get(index);
    if (own?.found && clean[index]) return own.index === index ? [{ index, ...own.found }] : [];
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
