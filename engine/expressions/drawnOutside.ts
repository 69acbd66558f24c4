/*
 * Estimates how much of a number's law falls outside the states of its node, and writes it into
 * the statistics of the answer. withDrawnOutside picks the variables concerned and one set of
 * joint draws for all of them; shareOutside then runs the uncut expressions of one variable on the
 * parents' values in these draws.
 */
import type { GroupAnswer, GroupTask, JointDraws } from '../document/groupAnswer';
import type { Variable } from '../document/networkModel';
import { isNumber } from '../document/states';
import { randomStream } from '../numeric/random';
import { makeRoomForBins } from './binShares';
import { columnRunner } from './columns';
import { isKnown, outsideCounter } from './outsideStates';
import { numbersInside } from './stateNumbers';
import { shareAdder } from './tableOf';
import { numbersRead, type ParentColumns } from './variableColumns';
import { NOTHING_OUTSIDE } from './variableScope';
import { compileVariable } from './variableTable';

/** Draws that tell well enough how much lies outside. */
const ROWS = 1000;

/** Adds to an answer how much of each number's own law lies outside of the states of its node. */
export function withDrawnOutside(task: GroupTask, answer: GroupAnswer): GroupAnswer {
  const asked = task.group.variables.filter(
    (variable) => variable.node.uncut && !task.feeds.has(variable.index) && !isKnown(variable, task.setting),
  );
  if (!asked.length) return answer;
  // Without parents nothing differs from draw to draw, so one row without columns is enough.
  // Otherwise draws already made are preferred to new joint ones, and those to rough ones.
  const isAlone = asked.every(({ parents }) => !parents.length);
  const draws = isAlone
    ? { count: 1, columns: [], replicates: 1 }
    : (answer.draws ?? answer.drawJointly?.(ROWS) ?? answer.drawRoughly?.(ROWS));
  if (!draws) return answer;
  // A copy, so that the answer passed in keeps its own list. A share of 0 leaves an entry as it
  // was; any other also clears its exact mark.
  const variables = [...answer.variables];
  for (const variable of asked) {
    const outsideStates = shareOutside(task, variable, draws);
    const { statistics, ...others } = variables[variable.index];
    if (outsideStates)
      variables[variable.index] = {
        ...others,
        statistics: { ...statistics, outsideStates, exact: undefined },
      };
  }
  return { ...answer, variables };
}

function shareOutside({ group, setting }: GroupTask, variable: Variable, draws: JointDraws): number {
  const { node, parents, as } = variable;
  const table = node.uncut;
  const states = as.find((each) => each.states)?.states;
  if (table?.kind !== 'expressions' || !states) return 0;
  // Thins evenly to at most ROWS: 2500 draws give step 3 and 833 rows, the last being 2496.
  const step = Math.ceil(draws.count / ROWS);
  const count = Math.floor(draws.count / step);
  const rows = Int32Array.from({ length: count }, (_, i) => i * step);
  const sources = parents.map((parent) => group.variables[parent].node);
  const given = parents.map((parent, position): ParentColumns => {
    const own = Float64Array.from(rows, (row) => draws.columns[parent][row]);
    if (!sources[position].states) return { numbers: own };
    const places = new Float64Array(count);
    // The fixed seed with the parent's index gives a parent the same places for each variable that
    // reads it.
    randomStream({ seed: 1, node: parent }).fillUniform(places);
    const numbers = new Float64Array(count);
    numbersInside(numbers, own, places, sources[position], count);
    return { states: own, numbers };
  });
  // Counts like digits of mixed base: states 1 of 2 and 2 of 3 give 1 * 3 + 2 = 5. No positions
  // give 0, the only part of an undivided table.
  const combination = (positions: readonly number[], row: number) =>
    positions.reduce(
      (index, position) => index * sources[position].states!.labels.length + given[position].states![row],
      0,
    );
  const named = [...parents.keys()].filter((at) => sources[at].states && !isNumber(sources[at]));
  const inputs = given.map((columns, position) => numbersRead(sources[position], columns));
  const shares = new Float64Array(states.labels.length);
  makeRoomForBins(shares.length);
  const most = outsideCounter();
  table.expressions.forEach((expression, part) => {
    const compiled = compileVariable(group, variable, expression, setting, NOTHING_OUTSIDE);
    const outs = compiled.program.results.map(() => new Float64Array(count));
    columnRunner(compiled.program)(inputs, outs, count);
    const add = shareAdder(compiled, { ...node, states }, outs, shares);
    for (let i = 0; i < count; i++) {
      // Each expression is run on all rows, but a row counts only for the part that its parents'
      // states select.
      if (combination(table.partitions, i) !== part) continue;
      // Columns here are indexed by the thinned row i, weights by the original draw rows[i];
      // without weights each row counts 1.
      most.add(add(0, i, i + 1), draws.weights?.[rows[i]] ?? 1, combination(named, i));
    }
  });
  return most.share();
}
