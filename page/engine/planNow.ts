import type { Case } from '../../common/document/documentTypes';
import { entryOf } from '../../common/document/entryOf';
import { basesIn } from '../model/basis/basis';
import { useModelStore } from '../model/store/modelStore';
import { currentEngineBuild } from './client/modelToken';
import { hearsOfData, sharedHubGroups } from './commonSources/sharedHubs';
import { isSteppedNetwork } from './planning/plannedNetworks';
import { type CalcPlan, planStages } from './planning/planStages';
import { engineCapsNow } from './routes/engineCaps';

interface PlanOptions {
  /** Every case of every network, whatever was calculated. */
  all?: boolean;
  /** Restricts the plan to these networks and everything they read. */
  targets?: readonly string[];
  /** An edit started the calculation, not the user. */
  auto?: boolean;
}

/** The plan for the open model. Await `engineCaps()` before, so that it fits the engine now serving. */
export function planNow({ all, targets, auto }: PlanOptions = {}): CalcPlan {
  const { model } = useModelStore.getState();
  const dynamicIds = model.networks
    .filter((network) => network.nodes.length && isSteppedNetwork(network))
    .map(({ id }) => id);
  const groups = dynamicIds.length ? sharedHubGroups(model, dynamicIds).groups : [];
  const cases = model.dataSets.filter(({ derivedFor }) => !derivedFor);
  const { dbnPerCase } = engineCapsNow();
  const build = currentEngineBuild();
  const isStale = (each: Case, networkId: string) => entryOf(each.engineBuilds, networkId) !== build;
  return planStages({
    model,
    all,
    targets,
    caseDependent: (id) => !!dbnPerCase && new Set(cases.map((each) => basesIn(model, each)[id])).size > 1,
    sharedGroups: groups.map((group) => (hearsOfData(model, group) ? group : { ...group, hubs: [] })),
    ...(build && !auto && { staleOf: isStale }),
  });
}
