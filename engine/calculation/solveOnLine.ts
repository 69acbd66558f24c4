import type { GroupTask } from '../document/groupAnswer';
import { groupTask } from '../document/groupTask';
import { isLearning } from '../document/learningGroups';
import type { CaseSetting } from '../document/networkModel';
import { unlessRefused } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import { variablesForLine } from './movingContents';
import { solveGroup } from './solveGroup';
import type { Solved } from './solveInStages';

interface LineOptions {
  count?: number;
  setting?: CaseSetting;
  /** Keys of nodes that keep their states. */
  stated?: readonly string[];
}

/**
 * Solves a group with variables on the number line of which others decide what numbers lie in their states: only so can it
 * tell what becomes of them given another node. Nothing where there are none, or where something needs their states.
 */
export async function solveOnLine(
  task: GroupTask,
  context: RouteContext,
  { count = task.count, setting = task.setting, stated = [] }: LineOptions = {},
): Promise<Solved | undefined> {
  const { group, address } = task;
  const keep = new Set(stated.map((key) => group.positions.get(key)));
  const onLine = variablesForLine(task).filter((position) => !keep.has(position));
  if (!onLine.length || isLearning(task)) return undefined;
  const lined = groupTask(group.model, { ...address, setting, count, onLine: { onLine } });
  const answer = await unlessRefused(() => solveGroup(lined, { ...context, workers: context }));
  return answer?.variables.length ? { task: lined, answer } : undefined;
}
