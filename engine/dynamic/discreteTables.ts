/*
 * Makes the table of a variable with states and cuts it down to the states already known. The
 * maker keeps two caches for one slice: the names under which a variable reads numbers, and
 * finished tables by the values of those numbers. A call looks up the numbers, finds or makes the
 * table, then selects its cells for the known states, so one table serves calls that differ in
 * states alone.
 */
import type { Variable } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { withoutRepeats } from '../exact/discreteNetwork';
import type { Factor } from '../exact/factors';
import { copiedStates } from '../expressions/copiedStates';
import { NOTHING_OUTSIDE } from '../expressions/variableScope';
import { variableTable } from '../expressions/variableTable';
import type { Slice } from './stepModel';

/** Values by variable: positions for those with states. */
export type KnownValues = ReadonlyMap<number, number>;

/**
 * The table of a variable over what is not known of its parents, then itself. Numbers that it reads are known; a table
 * is made again only when they change.
 */
export function tableMaker({
  sampling: { group, setting },
}: Slice): (variable: Variable, known: KnownValues) => Factor {
  const made = new Map<string, Factor>();
  const numbersRead = new Map<Variable, string[]>();
  const isNumber = (index: number) => !group.variables[index].node.states;

  return (variable, known) => {
    const { index, node, names, parents } = variable;
    if (!numbersRead.has(variable))
      numbersRead.set(
        variable,
        [...names.keys()].filter((name) => isNumber(parents[names.get(name)!])),
      );
    const numbers = numbersRead
      .get(variable)!
      .map((name) => [name, known.get(parents[names.get(name)!])!] as const);
    // The names of a variable keep a fixed order, so its index and the values suffice: index 7
    // reading 0.5 and 2 gives the key "7 0.5,2".
    const key = `${index} ${numbers.map(([, value]) => value)}`;
    let factor = made.get(key);
    if (!factor) {
      const read = new Map([...names].filter(([, position]) => !isNumber(parents[position])));
      // The numbers enter as constants under the node's own key, so they need no axis in the
      // table.
      const constants = new Map([...setting.constants, [nodeKey(node), new Map(numbers)]]);
      const table =
        node.table.kind === 'grid'
          ? node.table.cells
          : variable.copies
            ? copiedStates(group.variables[parents[0]].node, node)
            : variableTable(group, { ...variable, names: read }, { constants }, NOTHING_OUTSIDE);
      const axes = parents.filter((parent) => !isNumber(parent));
      factor = withoutRepeats({ variables: [...axes, index], table, child: index }, group);
      if (made.size > 10_000) made.clear();
      made.set(key, factor);
    }
    return withoutKnown(factor, known, (each) => group.variables[each].node.states!.labels.length);
  };
}

/** The part of a table that agrees with what is known of its variables. */
function withoutKnown(
  { variables, table, child }: Factor,
  known: KnownValues,
  sizeOf: (variable: number) => number,
): Factor {
  // With nothing known the kept table itself is handed out, not a copy, so writing to it would
  // change later answers.
  if (!variables.some((variable) => known.has(variable))) return { variables, table, child };
  // The last variable varies fastest. With sizes 2 and 3 and the first in state 1, cells go from
  // [0] to [1] to [3, 4, 5]; with only the second in state 1 they go to [0, 1], then [1, 4].
  let cells = [0];
  for (const variable of variables) {
    const size = sizeOf(variable);
    const state = known.get(variable);
    cells =
      state === undefined
        ? cells.flatMap((cell) => Array.from({ length: size }, (_, each) => cell * size + each))
        : cells.map((cell) => cell * size + state);
  }
  return {
    variables: variables.filter((variable) => !known.has(variable)),
    table: Float64Array.from(cells, (cell) => table[cell]),
    child,
  };
}
