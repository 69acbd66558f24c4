import type { NodeType } from '../../common/document/documentTypes';
import { keptFor } from '../../common/lists/keptFor';
import type { GroupTask } from '../document/groupAnswer';
import type { Variable } from '../document/networkModel';
import type { WeighedLaw } from '../exact/closedLaws';
import { mixtureQuantile, weightOf } from '../exact/lawWithin';
import { randomStream } from '../numeric/random';
import { sharedColumn } from '../work/sharedColumns';
import { fillPlaces } from './noise';
import { lawsInRanges, MOST_CELLS, ownLaws } from './numberLaws';
import { aboveFindings, constantValue, type Sampling } from './sampling';
import { ancestorsOf } from './solving';
import {
  combinationCount,
  combinationsOf,
  type Dependent,
  likelihoodOf,
  MOST_COMBINATIONS,
} from './stateLaws';

/*
 * Tables may go by the range in which a number lies. Where the law of the number hangs on states alone, so does the
 * probability of each range: its state then has a table like any other, and what stands below it is calculated, not drawn.
 */

/** A number whose law is known in each combination of states, and the state in which it lies. */
export interface StatedNumber {
  index: number;
  /** The variable itself, then those that take its value. */
  members: readonly number[];
  whole: boolean;
  /** The variable of its state with a table of its own; absent where nothing asks for the state. */
  state?: Variable;
  /** Tells this table from others of the same variable. */
  name: string;
  /**
   * Findings are told by its state, or lie in ranges of its own: its law is then that in each state, weighed. Else it is drawn
   * first, and its state follows.
   */
  summed: boolean;
  /** The states that its law hangs on, its own standing last. */
  upon: readonly number[];
  /**
   * By combination of these: what is left of its law there. The weights sum to how likely this makes the ranges that were
   * found, 1 without any.
   */
  lawsAt(combination: number): readonly WeighedLaw[];
  /** Whether any of its law lies in the state of a combination. */
  isPossible(combination: number): boolean;
  /** What the ranges that were found tell of states. */
  found?: Dependent;
}

/** By position of the number, and of those that take its value. */
export const statedNumbers = keptFor((sampling: Sampling): ReadonlyMap<number, StatedNumber> => {
  const { group, known } = sampling;
  const above = aboveFindings(sampling);
  const found = new Map<number, StatedNumber>();
  for (const variable of group.variables) {
    const { index, node, copies } = variable;
    if (node.states || copies || known[index].set !== undefined) continue;
    const members = copiesOf(sampling, index);
    const readers = members.flatMap((member) => group.variables[member].children);
    const state = readers.find((child) => isStateOf(sampling, group.variables[child], node.type));
    const [ranges, ...more] = members.flatMap((member) =>
      known[member].ranges ? [known[member].ranges] : [],
    );
    const isKnown = members.some((member) => known[member].value !== undefined);
    if (isKnown || more.length || (state === undefined && !ranges)) continue;
    const isReached = above.has(index);
    const connects = (reader: number) => above.has(reader) && known[reader].set === undefined;
    const others = readers.filter((reader) => reader !== state && !members.includes(reader));
    if (isReached && others.some(connects)) continue;
    const own = ownLaws(sampling, variable, state);
    if (!own) continue;
    const whole = node.type === 'IntegerInterval';
    const lawsAt = ranges
      ? lawsInRanges(own.laws, ranges, whole, own.state?.node.states)
      : (at: number) => own.laws[at];
    const upon = own.state ? [...own.upon, own.state.index] : own.upon;
    if (!lawsAt) continue;
    const isPossible = (at: number) => own.laws[at].length > 0;
    const summed = isReached || own.leaves;
    const stated = { ...own, index, members, whole, upon, summed, lawsAt, isPossible };
    const told = ranges && statesTold(sampling, stated);
    if (told || !ranges) for (const member of members) found.set(member, { ...stated, found: told });
  }
  // The states that a summed number hangs on are drawn before it, and with them the numbers that lie in these.
  const summed = [...found.values()].flatMap((own) => (own.summed ? own.index : []));
  const before = ancestorsOf(group.variables, summed);
  for (const own of found.values()) own.summed ||= before.has(own.index);
  return found;
});

/** A number and all that take its value as it is. */
function copiesOf({ group: { variables }, known }: Sampling, index: number): number[] {
  const members = [index];
  for (const member of members)
    for (const child of variables[member].children) {
      const { copies, node } = variables[child];
      const isSame = copies && !node.states && node.type === variables[index].node.type;
      if (isSame && known[child].set === undefined) members.push(child);
    }
  return members;
}

/** How likely each combination of states makes the ranges found; nothing where there are too many of them. */
function statesTold(sampling: Sampling, own: StatedNumber): Dependent | undefined {
  const upon = uncertainOf(sampling, own.upon);
  const count = combinationCount(sampling, upon);
  if (count > MOST_CELLS) return undefined;
  const combinationAt = combinationsIn(sampling, own, combinationsOf(sampling, upon));
  const chances = Float64Array.from({ length: count }, (_, row) => weightOf(own.lawsAt(combinationAt(row))));
  const state = own.state?.index;
  // Ranges that are states of its own tell nothing of the others beyond these.
  if (state !== undefined && upon.includes(state)) {
    const labels = own.state!.node.states!.labels.length;
    const highest = Float64Array.from({ length: labels }, (_, at) =>
      chances.reduce((most, chance, row) => (row % labels === at ? Math.max(most, chance) : most), 0),
    );
    const isOfState = (chance: number, row: number) => {
      const isPossible = own.isPossible(combinationAt(row));
      return !isPossible || Math.abs(chance - highest[row % labels]) <= 1e-9 * highest[row % labels];
    };
    if (chances.every(isOfState)) return { upon: [state], ...likelihoodOf(highest.map(Math.log)) };
  }
  return count > MOST_COMBINATIONS ? undefined : { upon, ...likelihoodOf(chances.map(Math.log)) };
}

export function uncertainOf(sampling: Sampling, upon: readonly number[]): number[] {
  return upon.filter((each) => constantValue(sampling, sampling.group.variables[each]) === undefined);
}

/** The combination that some draws of states make, those that are known included. */
export function combinationsIn(
  sampling: Sampling,
  { upon }: Pick<StatedNumber, 'upon'>,
  states: ReadonlyMap<number, ArrayLike<number>>,
): (row: number) => number {
  const { variables } = sampling.group;
  const axes = upon.map((each) => ({
    size: variables[each].node.states!.labels.length,
    drawn: states.get(each),
    known: constantValue(sampling, variables[each]) ?? 0,
  }));
  return (row) => axes.reduce((at, { size, drawn, known }) => at * size + (drawn ? drawn[row] : known), 0);
}

const NONE: ReadonlySet<number> = new Set();

/** By position: the numbers of which a variable knows by their states, though they are drawn first. */
export const toldNumbers = keptFor((sampling: Sampling): readonly ReadonlySet<number>[] => {
  const states = new Map(
    [...statedNumbers(sampling).values()].flatMap(({ state, summed, members }) =>
      state && !summed ? [[state.index, members] as const] : [],
    ),
  );
  const told: ReadonlySet<number>[] = [];
  for (const { index, parents } of sampling.group.variables) {
    const own = states.get(index);
    const above = parents.map((parent) => told[parent]).filter(({ size }) => size);
    const isNew = own !== undefined || above.length > 1;
    told[index] = isNew
      ? new Set([...above.flatMap((each) => [...each]), ...(own ?? [])])
      : (above[0] ?? NONE);
  }
  return told;
});

/** Findings reach the number by its state or by ranges, so it is known by its laws there. */
export function isSummed(sampling: Sampling, index: number): boolean {
  return !!statedNumbers(sampling).get(index)?.summed;
}

/** By position: variables that are states of numbers, with their own tables. */
export const statesWithTables = keptFor((sampling: Sampling): ReadonlyMap<number, Variable> => {
  const states = [...statedNumbers(sampling).values()].flatMap(({ state }) => state ?? []);
  return new Map(states.map((state) => [state.index, state]));
});

function isStateOf({ known, feeds }: Sampling, { index, copies, node }: Variable, type: NodeType) {
  const isState = copies && node.states?.lower && node.type === type;
  return !!isState && known[index].set === undefined && !feeds.has(index);
}

/** By position: variables that hang on the state of a number which is drawn before. */
export function followers(sampling: Sampling, clean: readonly boolean[]): ReadonlySet<number> {
  const stated = statedNumbers(sampling);
  const found = new Set<number>();
  for (const { index, parents, copies } of sampling.group.variables) {
    const own = copies && stated.get(parents[0]);
    const isFirst = own && own.state?.index === index && !own.summed && clean[index];
    const isSet = sampling.known[index].set !== undefined;
    if (!isSet && (isFirst || parents.some((parent) => found.has(parent)))) found.add(index);
  }
  return found;
}

const PLACES = -4;

/** Draws a number whose state is drawn already: evenly from what is left of its law there, for each run of `size`. */
export function drawNumbers(
  { group, address }: GroupTask,
  { index, whole, lawsAt }: StatedNumber,
  combinationAt: (row: number) => number,
  size: number,
  count: number,
): Float64Array {
  const column = sharedColumn(count);
  const { seed } = group.model.settings.particle;
  const stream = randomStream({ seed, group: address.place, node: index, purpose: PLACES });
  const quantiles = new Map<number, (share: number) => number>();
  for (let start = 0; start < count; start += size) {
    const rows = new Map<number, number[]>();
    for (let row = start; row < start + size; row++) {
      const combination = combinationAt(row);
      const alike = rows.get(combination);
      if (alike) alike.push(row);
      else rows.set(combination, [row]);
    }
    for (const [combination, alike] of rows) {
      const quantile = quantiles.get(combination) ?? mixtureQuantile(lawsAt(combination), whole);
      quantiles.set(combination, quantile);
      const places = new Float64Array(alike.length);
      fillPlaces(places, stream);
      for (const [i, row] of alike.entries()) column[row] = quantile(places[i]);
    }
  }
  return column;
}
