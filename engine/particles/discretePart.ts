/*
 * Cuts the clean discrete variables out of a sampled group and restates them as a task that can be
 * solved alone. Variables are renumbered, those whose probability is counted elsewhere lose their
 * parents and are held at one state, and each combination of states that outside laws share
 * becomes an extra variable. The call also writes `choice` into the dependents it is given, and
 * that number is a key of the returned `places`, so the two belong together. The groups built are
 * cached under the group they come from.
 */
import type { Feed, GroupTask } from '../document/groupAnswer';
import type { CalculationGroup, ModelNode, Variable } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { constantValue, type Sampling } from './sampling';
import { statedNumbers, statesWithTables } from './statedNumbers';
import type { Dependent } from './stateLaws';

export interface DiscretePart {
  task: GroupTask;
  /** Where each variable of the group stands in it, and each `choice`. */
  places: Map<number, number>;
}

/**
 * The discrete variables that are `clean` as a group of their own, with one more for each combination that others depend
 * on. Nothing when there are none.
 */
export function discretePart(
  task: GroupTask,
  sampling: Sampling,
  clean: boolean[],
  dependents: Dependent[],
): DiscretePart | undefined {
  const { group, known } = sampling;
  const tabled = statesWithTables(sampling);
  const variables = group.variables.map((variable) => tabled.get(variable.index) ?? variable);
  const members = new Set(
    variables.filter(({ index, node }) => node.states && clean[index]).map(({ index }) => index),
  );
  // Known parents whose own probability belongs elsewhere stand there as constants, as does what an intervention sets.
  const isSet = (index: number) => known[index].set !== undefined;
  const parents = [...members].flatMap((index) => (isSet(index) ? [] : variables[index].parents));
  // With members 2 and 3, where 3 is set by an intervention and 2 has the known parent 1, this
  // gives 1 and 3. Parents of a set member are not asked for, since it loses them.
  const cut = new Set([...parents.filter((parent) => !members.has(parent)), ...[...members].filter(isSet)]);
  if (!members.size) return undefined;

  // One state without a likelihood needs no extra variable: its own marginal already holds the
  // shares, and `choice` stays undefined.
  const several = dependents.filter(({ upon, likelihood }) => upon.length > 1 || (upon.length && likelihood));
  // Those that hang on the same states have one variable in common.
  const choices = new Map(several.map(({ upon }) => [upon.join(), upon]));
  const names = [...choices.keys()];
  // Numbers start behind the group's own indices: with 10 variables the first combination is 10,
  // the next 11. `makePart` enters the same numbers in `places`, which relies on `names` and
  // `choices` having one order.
  for (const each of several) each.choice = variables.length + names.indexOf(each.upon.join());
  const tables = [...statedNumbers(sampling).values()].flatMap(({ state, name }) => (state ? name : []));
  const content = { members, cut, choices: [...choices.values()], tables };
  // The group with swapped tables is a new object on every call, so the cache goes by the original
  // one.
  const { part, places } = partOf({ ...group, variables }, content, group);
  const feeds = new Map<number, Feed>();
  // Copies, because the entries changed below must not reach the caller's task.
  const findings = new Map(task.setting.findings);
  const interventions = new Map(task.setting.interventions);
  for (const [index, place] of places) {
    const feed = task.feeds.get(index);
    if (feed) feeds.set(place, feed);
    if (!cut.has(index)) continue;
    const { states } = part.variables[place].node;
    // Even shares take the place of the variable's own law, and of a feed copied just above, so
    // that its probability is not counted here as well.
    feeds.set(place, {
      marginal: { kind: 'states', shares: new Float64Array(states!.labels.length).fill(1) },
    });
    for (const node of variables[index].as) {
      // The finding gives way to an intervention at the same state, for every node the variable
      // stands for.
      findings.delete(nodeKey(node));
      interventions.set(nodeKey(node), { kind: 'state', state: constantValue(sampling, variables[index])! });
    }
  }
  for (const { choice, likelihood } of several) {
    if (!likelihood) continue;
    const key = nodeKey(part.variables[places.get(choice!)!].node);
    const before = findings.get(key);
    // Dependents with the same states share one variable, so their likelihoods multiply: 0.5, 1
    // and 0.2, 0.4 give 0.1, 0.4.
    const weights =
      before?.kind === 'likelihood' ? likelihood.map((each, i) => each * before.weights[i]) : likelihood;
    findings.set(key, { kind: 'likelihood', weights });
  }
  return {
    places,
    task: { ...task, group: part, feeds, setting: { ...task.setting, findings, interventions } },
  };
}

type Part = { part: CalculationGroup; places: Map<number, number> };

/** Parts are kept, as trees are kept for them. */
const parts = new WeakMap<CalculationGroup, Map<string, Part>>();
const KEPT_PARTS = 4;

interface Content {
  /**
   * May overlap with `cut`: a member set by an intervention is in both.
   */
  members: ReadonlySet<number>;
  cut: ReadonlySet<number>;
  choices: readonly (readonly number[])[];
  /** Names of the tables that stand in place of what the group has. */
  tables: readonly string[];
}

function partOf(group: CalculationGroup, content: Content, keeper: CalculationGroup): Part {
  const kept = parts.get(keeper) ?? new Map<string, Part>();
  parts.set(keeper, kept);
  const { members, cut, choices, tables } = content;
  // The names of swapped tables belong in the key, as the indices alone would look the same with
  // other tables.
  const key = JSON.stringify([[...members], [...cut], choices, tables]);
  const part = kept.get(key) ?? makePart(group, content);
  // Taking the key out and putting it back moves it to the end of the map, so the first key is the
  // one unused for longest. With A, B, C, D kept, using A and then E drops B.
  kept.delete(key);
  kept.set(key, part);
  if (kept.size > KEPT_PARTS) kept.delete(kept.keys().next().value!);
  return part;
}

function makePart(group: CalculationGroup, { members, cut, choices }: Content): Part {
  const kept = group.variables.filter(({ index }) => members.has(index) || cut.has(index));
  // Old index to new place, in the group's order: kept variables 2, 5 and 7 become 0, 1 and 2.
  const places = new Map(kept.map(({ index }, place) => [index, place]));
  const variables = kept.map((variable, index): Variable => {
    const alone = cut.has(variable.index);
    // Every parent has a place here, because parents outside the members were put in `cut`.
    const parents = alone ? [] : variable.parents.map((parent) => places.get(parent)!);
    return { ...variable, index, parents, children: [], ...(alone && { names: new Map() }) };
  });
  choices.forEach((upon, i) => {
    const parents = upon.map((index) => places.get(index)!);
    const node = choiceNode(
      i,
      parents.map((parent) => variables[parent].node.states!.labels.length),
    );
    // Has to come before the push, while the length is still the place of the new variable.
    places.set(group.variables.length + i, variables.length);
    variables.push({ index: variables.length, node, as: [node], parents, names: new Map(), children: [] });
  });
  for (const { index, parents } of variables) {
    // A parent that is named twice gets the child only once.
    for (const parent of new Set(parents)) variables[parent].children.push(index);
  }
  const positions = new Map(
    variables.flatMap(({ as, index }) => as.map((node) => [nodeKey(node), index] as const)),
  );
  return { places, part: { ...group, variables, positions } };
}

/** A node whose state is the combination of its parents' states. */
function choiceNode(index: number, sizes: number[]): ModelNode {
  const count = sizes.reduce((product, size) => product * size, 1);
  // Ones on the diagonal, so state n is certain in row n. Sizes 2 and 3 make 6 combinations, with
  // ones in cells 0, 7, 14 up to 35.
  const cells = Float64Array.from({ length: count * count }, (_, cell) => Number(cell % (count + 1) === 0));
  return {
    network: -1,
    index,
    id: `choice ${index}`,
    name: `choice ${index}`,
    type: 'Labelled',
    states: { labels: Array.from({ length: count }, (_, state) => String(state)) },
    parents: sizes.map((_, position) => position),
    lags: sizes.map(() => 0),
    table: { kind: 'grid', cells },
    constants: new Map(),
    passed: new Map(),
    input: false,
    output: false,
    latent: true,
  };
}
