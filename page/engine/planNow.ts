import type { Case } from '../../common/document/documentTypes';
import type { DbnResultEntry } from '../../common/document/resultTypes';
import { useModelStore } from '../model/store/modelStore';
import { currentEngineBuild } from './client/modelToken';
import { sharedHubGroups } from './commonSources/sharedHubs';
import { casesDifferOnNetworks } from './dynamic/dbnHandover';
import { dbnStepKeyNow } from './dynamicRun/dynamicStepKeys';
import type { AnswerStamp } from './planning/dirtyWork';
import { isSteppedNetwork } from './planning/plannedNetworks';
import { type CalcPlan, planStages } from './planning/planStages';
import { engineCapsNow } from './routes/engineCaps';

export interface PlanOptions {
  /** Every case of every network, whatever was calculated. */
  all?: boolean;
  /** Restricts the plan to these networks and everything they read. */
  targets?: readonly string[];
  /** An edit started the calculation, not the user. */
  auto?: boolean;
}

/** The plan for the open model. Await `engineCaps()` before, so that it fits the engine now serving. */
export function planNow({ all, targets, auto }: PlanOptions = {}): CalcPlan {
  const { model, dbnResults, activeCaseId } = useModelStore.getState();
  const stepped = model.networks.filter((network) => network.nodes.length && isSteppedNetwork(network));
  const dbnIds = stepped.map(({ id }) => id);
  const sharedGroups = dbnIds.length
    ? sharedHubGroups(model, dbnIds, activeCaseId).groups.map(({ chains }) => chains)
    : [];

  const perCase = new Set(
    engineCapsNow().dbnPerCase ? dbnIds.filter((id) => casesDifferOnNetworks(model, id)) : [],
  );
  for (const group of sharedGroups)
    if (group.some((id) => perCase.has(id))) for (const id of group) perCase.add(id);

  const build = currentEngineBuild();
  const isStale = (each: Case, networkId: string) => each.engineBuilds?.[networkId] !== build;
  return planStages({
    model,
    dbn: stamps(dbnResults),
    dbnCase: Object.fromEntries(
      stepped
        .filter(({ id }) => perCase.has(id))
        .map(({ id, dbnCaseResults = {} }) => [id, stamps(dbnCaseResults)]),
    ),
    all,
    targets,
    stepKeyOf: dbnStepKeyNow,
    caseDependent: (id) => perCase.has(id),
    sharedGroups,
    ...(build && !auto && { staleOf: isStale }),
  });
}

function stamps(answers: Record<string, DbnResultEntry>): Record<string, AnswerStamp> {
  return Object.fromEntries(Object.entries(answers).map(([id, { key, at }]) => [id, { key, version: at }]));
}
