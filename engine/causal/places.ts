import { formulaNames } from '../../common/expressions/formula';
import type { CalculationGroup, Variable } from '../document/networkModel';
import { formulasOf } from '../document/nodeExpression';
import { numbersInside } from '../expressions/stateNumbers';
import type { ParentColumns } from '../expressions/variableColumns';
import type { RandomStream } from '../numeric/random';
import type { Sampling } from '../particles/sampling';
import type { Stop } from '../work/stop';

/** How often a place is drawn anew until it fits what it led to. */
const MOVES = 40;

/** The number that formulas read of each draw, so far up the range of its state. */
export function numbersAt({ node }: Variable, states: Float64Array, place: Float64Array): Float64Array {
  const numbers = new Float64Array(states.length);
  numbersInside(numbers, states, place, node, states.length);
  return numbers;
}

/**
 * Where inside its state a variable lay in each draw: by chance, but so that it can have led to the values below it.
 * `columns` hold the draws of all variables; the variable's own numbers are renewed in them.
 */
export function fitPlace(
  sampling: Sampling,
  variable: Variable,
  columns: ParentColumns[],
  stream: RandomStream,
  stop: Stop,
): Float64Array {
  const states = columns[variable.index].states!;
  const count = states.length;
  const readers = chanceReaders(sampling, variable);
  const put = (place: Float64Array) => {
    columns[variable.index] = { states, numbers: numbersAt(variable, states, place) };
    const likelihood = new Float64Array(count);
    for (const { index, parents } of readers) {
      const given = parents.map((parent) => columns[parent]);
      const { states: own, numbers } = columns[index];
      sampling
        .law(sampling.group.variables[index])
        .addLogLikelihood(likelihood, own ?? numbers, given, count);
    }
    return likelihood;
  };
  const place = new Float64Array(count);
  stream.fillUniform(place);
  let now = put(place);
  if (!readers.length) return place;
  const [next, chance] = [new Float64Array(count), new Float64Array(count)];
  for (let move = 0; move < MOVES; move++) {
    stop.check();
    stream.fillUniform(next);
    stream.fillUniform(chance);
    const then = put(next);
    for (let i = 0; i < count; i++) {
      if (!(now[i] === -Infinity || Math.log(chance[i]) < then[i] - now[i])) continue;
      place[i] = next[i];
      now[i] = then[i];
    }
  }
  now = put(place);
  return place;
}

/** Variables below that are drawn by a law of their own. */
function chanceReaders(sampling: Sampling, variable: Variable): Variable[] {
  return readersOf(sampling.group, variable).filter((reader) => !sampling.law(reader).determined);
}

/** A reader that follows from its parents alone says exactly where in its state the variable lay. */
export function fixingReader(sampling: Sampling, variable: Variable): Variable | undefined {
  return readersOf(sampling.group, variable).find(
    (reader) => !reader.node.states && sampling.law(reader).determined && isNamedIn(reader, variable),
  );
}

/** The table of the reader may be split by the variable's states, and calculate without its number. */
function isNamedIn({ parents, names, node: { table } }: Variable, { index }: Variable): boolean {
  const formulas = table.kind === 'expressions' ? table.expressions.flatMap(formulasOf) : [];
  return formulas.flatMap(formulaNames).some((name) => parents[names.get(name) ?? -1] === index);
}

function readersOf({ variables }: CalculationGroup, { children }: Variable): Variable[] {
  return children.map((child) => variables[child]).filter(hasOwnLaw);
}

/** Its table says what it is given its parents: it neither counts other nodes nor was it learned from data. */
export function hasOwnLaw({ node: { table }, copies }: Variable): boolean {
  if (copies || table.kind === 'grid') return true;
  return (
    table.kind === 'expressions' &&
    table.expressions.every(({ kind }) => kind !== 'builder' && kind !== 'generated')
  );
}
