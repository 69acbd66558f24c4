/*
 * Builds the task a solver gets from a flat address, so that any worker holding the document can
 * make the same one. The prepared group is first adapted to what the case sets; then, if the
 * address leaves variables out, it is cut down and the feeds are renumbered to fit. Cut groups are
 * kept for as long as the group they came from.
 */
import type { Documents } from '../work/taskContext';
import { engineModelOf } from './engineModel';
import type { Feed, GroupAddress, GroupTask } from './groupAnswer';
import type { CalculationGroup, EngineModel, Variable } from './networkModel';
import { nodeKey } from './networkModel';
import { settingOfNumbers, withRangesSet } from './numberSetting';
import { preparedGroup } from './preparedGroup';

/** The task that an address names, made again in any worker. */
export async function groupTaskAt(address: GroupAddress, documents: Documents): Promise<GroupTask> {
  const { model } = await documents.read(address.token);
  return groupTask(engineModelOf(model, address.particle), address);
}

export function groupTask(model: EngineModel, address: GroupAddress): GroupTask {
  const { count, place, without } = address;
  const prepared = preparedGroup(model, place).group;
  const setting = settingOfNumbers(prepared, address.setting);
  // Gives back `prepared` itself when nothing had to change; the comparison below relies on that
  // identity to keep the feeds as they are.
  const group = withRangesSet(prepared, address.setting, address.feeds);
  // What do() sets no longer takes its law from elsewhere.
  const feeds =
    group === prepared
      ? address.feeds
      : new Map([...address.feeds].filter(([i]) => group.variables[i].node === prepared.variables[i].node));
  if (!without) return { group, feeds, setting, count, address };
  // What follows from it goes too.
  const first = without.map((index) => Math.min(index, group.variables[index].state ?? Infinity));
  // Of a variable and the one its `state` points to, the earlier is left out: 5 pointing to 4
  // gives 4, while 5 without a `state` stays 5.
  const part = groupWithout(group, first);
  const places = new Map(part.variables.map(({ node, index }) => [node, index]));
  // Feeds are keyed by position, so they move with their variables: with 2 and 4 gone, the feed at
  // 6 goes to 4. Feeds of variables left out are dropped.
  const kept = [...feeds].flatMap(([index, feed]): [number, Feed][] => {
    const moved = places.get(group.variables[index].node);
    return moved === undefined ? [] : [[moved, feed]];
  });
  // The address goes on unchanged, still with the positions of the uncut group, since another
  // worker starts from that group.
  return { group: part, feeds: new Map(kept), setting, count, address };
}

const parts = new WeakMap<CalculationGroup, Map<string, CalculationGroup>>();

/** The group without some variables and all that depends on them; those before them keep their positions. */
function groupWithout(group: CalculationGroup, left: readonly number[]): CalculationGroup {
  const known = parts.get(group) ?? new Map<string, CalculationGroup>();
  parts.set(group, known);
  // Equal lists share one cut group, so callers must not alter what they get.
  const key = left.join();
  const made = known.get(key) ?? makePart(group, new Set(left));
  known.set(key, made);
  return made;
}

function makePart(group: CalculationGroup, left: ReadonlySet<number>): CalculationGroup {
  const gone = new Set(left);
  // One pass is enough only where parents stand before their children: with 2 left out, 3 that
  // reads 2 goes, then 4 that reads 3.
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
      state: places.get(variable.state ?? -1),
    }),
  );
  // Rebuilt from `as`, since a variable may stand for several nodes or for none.
  const positions = new Map(
    variables.flatMap(({ as, index }) => as.map((node) => [nodeKey(node), index] as const)),
  );
  return { ...group, variables, positions };
}
