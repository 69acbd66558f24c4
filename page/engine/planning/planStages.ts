import type { Model } from '../../../common/document/documentTypes';
import {
  type CommonSources,
  type DirtyWork,
  dirtyWork,
  groupOf,
  isDirtyIn,
  type PlanInput,
} from './dirtyWork';
import { type PlannedNetworks, plannedNetworks } from './plannedNetworks';

/** Ordinary networks, calculated together by the streamed calculation. */
interface CasesStage {
  kind: 'cases';
  networkIds: string[];
  caseIds: string[];
}

/** One dynamic network; with `caseIds` when its answers differ by case. */
export interface DbnStage {
  kind: 'dbn';
  id: string;
  caseIds?: string[];
}

/** Dynamic networks that are calculated together with their common sources. */
export interface SharedStage {
  kind: 'shared';
  hubIds: string[];
  dbnIds: string[];
  caseIds?: string[];
}

export type PlanStage = CasesStage | DbnStage | SharedStage;

export interface CalcPlan {
  /** In the order in which they must run. */
  stages: PlanStage[];
  /** The networks that need calculating. */
  dirty: ReadonlySet<string>;
}

/** Which networks need calculating, in which cases and in which order. */
export function planStages(input: PlanInput): CalcPlan {
  const networks = plannedNetworks(input.model, input.targets);
  const dirty = dirtyWork(input, networks);
  return { stages: stagesOf(input, networks, dirty), dirty: new Set(dirty.keys()) };
}

/** The networks of a stage, whatever its kind. */
export function networksOfStage(stage: PlanStage): string[] {
  if (stage.kind === 'cases') return stage.networkIds;
  return stage.kind === 'dbn' ? [stage.id] : [...stage.hubIds, ...stage.dbnIds];
}

/** The dynamic ones among them. */
export function dynamicNetworksOfStage(stage: PlanStage): string[] {
  if (stage.kind === 'cases') return [];
  return stage.kind === 'dbn' ? [stage.id] : stage.dbnIds;
}

/** A plan always names its networks; one that names them all is a calculation of the whole model. */
export function coversEveryNetwork({ networks }: Model, networkIds: readonly string[]): boolean {
  const covered = new Set(networkIds);
  return networks.every(({ id, nodes }) => !nodes.length || covered.has(id));
}

function stagesOf(input: PlanInput, networks: PlannedNetworks, dirty: DirtyWork): PlanStage[] {
  const { order, isDynamic, ordinaryCases, derivedCases } = networks;
  const { sharedGroups, caseDependent } = input;
  const casesOf = (ids: readonly string[], cases = ordinaryCases) =>
    cases.map(({ id }) => id).filter((caseId) => ids.some((id) => isDirtyIn(dirty, id, caseId)));
  const perCase = (ids: readonly string[]) => (ids.some(caseDependent) ? { caseIds: casesOf(ids) } : {});

  const stages: PlanStage[] = [];
  const settled = new Set(order.filter((id) => !dirty.has(id)));
  const settle = (ids: readonly string[]) => {
    for (const id of ids) settled.add(id);
  };
  const isAlone = (id: string) => !groupOf(sharedGroups, id);
  for (
    let open = order.filter((id) => dirty.has(id));
    open.length;
    open = open.filter((id) => !settled.has(id))
  ) {
    const ready = readyNetworks(open, settled, networks, sharedGroups);
    const batch = withReaders(ready.filter(isAlone), open.filter(isAlone), settled, networks);
    const together = batch.filter((id) => !derivedCases.has(id));
    if (together.length) stages.push({ kind: 'cases', networkIds: together, caseIds: casesOf(together) });
    for (const id of batch)
      if (derivedCases.has(id))
        stages.push({ kind: 'cases', networkIds: [id], caseIds: casesOf([id], derivedCases.get(id)) });
    settle(batch);

    for (const id of ready) {
      if (settled.has(id)) continue;
      const group = sharedGroups.find(({ hubs, chains }) => hubs.includes(id) || chains.includes(id));
      if (group) {
        const dbnIds = group.chains.filter((each) => dirty.has(each));
        const hubIds = group.hubs.filter((each) => dirty.has(each));
        stages.push({ kind: 'shared', hubIds, dbnIds, ...perCase([...hubIds, ...dbnIds]) });
        settle([...group.hubs, ...group.chains]);
      } else if (isDynamic(id)) {
        stages.push({ kind: 'dbn', id, ...perCase([id]) });
        settle([id]);
      }
    }
  }
  return stages;
}

/**
 * Those that read nothing unsettled, a group as one. Where networks read each other in a circle, something must begin.
 */
function readyNetworks(
  open: string[],
  settled: ReadonlySet<string>,
  { parents, isDynamic }: PlannedNetworks,
  groups: readonly CommonSources[],
) {
  const ready = open.filter((id) => {
    const unit = groupOf(groups, id) ?? [id];
    return unit.every((each) =>
      parents(each).every((parent) => settled.has(parent) || unit.includes(parent)),
    );
  });
  if (ready.length) return ready;
  const ordinary = open.filter((id) => !isDynamic(id));
  return ordinary.length ? ordinary : open.slice(0, 1);
}

/** The ready ordinary networks and all that can run in the same request because they read only those. */
function withReaders(
  ready: string[],
  open: string[],
  settled: ReadonlySet<string>,
  { parents, isDynamic }: PlannedNetworks,
): string[] {
  const batch = new Set(ready.filter((id) => !isDynamic(id)));
  if (!batch.size) return [];
  const canJoin = (id: string) =>
    !batch.has(id) &&
    !isDynamic(id) &&
    parents(id).every((parent) => settled.has(parent) || batch.has(parent));
  for (let found = open.filter(canJoin); found.length; found = open.filter(canJoin))
    for (const id of found) batch.add(id);
  return open.filter((id) => batch.has(id));
}
