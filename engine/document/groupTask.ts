import type { Documents } from '../work/taskContext';
import { engineModelOf } from './engineModel';
import type { Feed, GroupAddress, GroupTask, StateContents } from './groupAnswer';
import type { CalculationGroup, EngineModel, Variable } from './networkModel';
import { nodeKey } from './networkModel';
import { onNumberLine, settingOnLine } from './numberLine';
import { preparedGroup } from './preparedGroup';

/** The task that an address names, made again in any worker. */
export async function groupTaskAt(address: GroupAddress, documents: Documents): Promise<GroupTask> {
  const { model } = await documents.read(address.token);
  return groupTask(engineModelOf(model, address.particle), address);
}

export function groupTask(model: EngineModel, address: GroupAddress): GroupTask {
  const { count, feeds, place, without, contents, onLine } = address;
  const prepared = preparedGroup(model, place).group;
  const stated = contents?.size ? groupWithContents(prepared, contents) : prepared;
  const lined = onLine && onNumberLine(stated, onLine);
  const group = lined?.group ?? stated;
  const setting = onLine ? settingOnLine(stated, address.setting, onLine.onLine) : address.setting;
  const placeOf = (index: number) => lined?.places[index].number ?? index;
  const isOnLine = new Set(onLine?.onLine);
  const moved = lined
    ? new Map(
        [...feeds].map(([index, feed]) => [placeOf(index), isOnLine.has(index) ? numberOf(feed) : feed]),
      )
    : feeds;
  if (!without) return { group, feeds: moved, setting, count, address };
  const part = groupWithout(
    group,
    // What follows from it goes too.
    without.map((index) => Math.min(placeOf(index), lined?.places[index].state ?? Infinity)),
  );
  const places = new Map(part.variables.map(({ node, index }) => [node, index]));
  const kept = [...moved].flatMap(([index, feed]): [number, Feed][] => {
    const place = places.get(group.variables[index].node);
    return place === undefined ? [] : [[place, feed]];
  });
  return { group: part, feeds: new Map(kept), setting, count, address };
}

/** What an earlier group passes of a node's number, in place of its state. */
function numberOf({ marginal, line = marginal, numbers, weights }: Feed): Feed {
  return { marginal: line, ...(numbers && { draws: numbers, weights }) };
}

const filled = new WeakMap<CalculationGroup, Map<string, CalculationGroup>>();
const KEPT_CONTENTS = 4;

/** The group with what is known of the states' contents. Cases that agree in it share what solvers keep of a group. */
function groupWithContents(group: CalculationGroup, contents: StateContents): CalculationGroup {
  const known = filled.get(group) ?? new Map<string, CalculationGroup>();
  filled.set(group, known);
  const key = JSON.stringify([...contents].map(([node, inside]) => [node, inside.map(traceOf)]));
  const made = known.get(key) ?? {
    ...group,
    variables: group.variables.map((variable): Variable => {
      const { node } = variable;
      const inside = contents.get(nodeKey(node));
      return inside && node.states
        ? { ...variable, node: { ...node, states: { ...node.states, inside } } }
        : variable;
    }),
  };
  known.delete(key);
  known.set(key, made);
  if (known.size > KEPT_CONTENTS) known.delete(known.keys().next().value!);
  return made;
}

/** Tells lists of numbers apart without naming each. */
function traceOf(numbers: Float64Array | undefined) {
  return numbers?.reduce((trace, number, i) => trace + number * Math.sqrt(i + 2), numbers.length);
}

const parts = new WeakMap<CalculationGroup, Map<string, CalculationGroup>>();

/** The group without some variables and all that depends on them; those before them keep their positions. */
function groupWithout(group: CalculationGroup, left: readonly number[]): CalculationGroup {
  const known = parts.get(group) ?? new Map<string, CalculationGroup>();
  parts.set(group, known);
  const key = left.join();
  const made = known.get(key) ?? makePart(group, new Set(left));
  known.set(key, made);
  return made;
}

function makePart(group: CalculationGroup, left: ReadonlySet<number>): CalculationGroup {
  const gone = new Set(left);
  for (const { index, parents } of group.variables)
    if (parents.some((parent) => gone.has(parent))) gone.add(index);
  const kept = group.variables.filter(({ index }) => !gone.has(index));
  const places = new Map(kept.map(({ index }, place) => [index, place]));
  const moved = (indices: number[]) => indices.flatMap((index) => places.get(index) ?? []);
  const variables = kept.map(
    (variable, index): Variable => ({
      ...variable,
      index,
      parents: moved(variable.parents),
      children: moved(variable.children),
    }),
  );
  const positions = new Map(
    variables.flatMap(({ as, index }) => as.map((node) => [nodeKey(node), index] as const)),
  );
  return { ...group, variables, positions };
}
