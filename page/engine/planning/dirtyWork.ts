import type { Case, Model, Network } from '../../../common/document/documentTypes';
import { hasCurrentAnswer } from '../../model/basis/resultBases';
import { networkNeedsCalc } from '../../model/cases/caseCalcStatus';
import type { PlannedNetworks } from './plannedNetworks';

/** Dynamic networks with the ordinary ones that they read step by step and tell of their data. */
export interface CommonSources {
  hubs: readonly string[];
  chains: readonly string[];
}

export interface PlanInput {
  model: Model;
  /** Calculates everything again. */
  all?: boolean;
  /** Restricts the plan to these networks and what they read. */
  targets?: readonly string[];
  /** The cases give the dynamic network different things to read, so that each needs an answer of its own. */
  caseDependent(networkId: string): boolean;
  /** What can only be calculated together. */
  sharedGroups: readonly CommonSources[];
  /** Whether the dynamic network needs no run for the case; by default as its answer says. */
  isAnswered?(network: Network, each: Case): boolean;
  /** The case's results of the network come from another build of the engine. */
  staleOf?(each: Case, networkId: string): boolean;
}

/** Network id → the cases to calculate, or "every" for a dynamic network with one answer for all cases. */
export type DirtyWork = ReadonlyMap<string, ReadonlySet<string> | 'every'>;

export function isDirtyIn(dirty: DirtyWork, networkId: string, caseId: string): boolean {
  const cases = dirty.get(networkId);
  return cases === 'every' || !!cases?.has(caseId);
}

/**
 * The networks that lack what the model would calculate. What they feed lacks it too, unless it does not change by
 * their calculation. The members of a group are calculated in the same cases.
 */
export function dirtyWork(input: PlanInput, networks: PlannedNetworks): DirtyWork {
  const { order, networkById, isDynamic, ordinaryCases, derivedCases } = networks;
  const { model, all, sharedGroups, caseDependent, staleOf } = input;
  const isAnswered = input.isAnswered ?? ((network, each) => hasCurrentAnswer(model, network, each));
  const needsRun = (id: string, each: Case) => {
    const network = networkById.get(id)!;
    if (all) return true;
    return isDynamic(id)
      ? !isAnswered(network, each)
      : networkNeedsCalc(network, each) || !!staleOf?.(each, id);
  };
  const dirty = new Map<string, Set<string> | 'every'>();
  const mark = (ids: readonly string[], cases: readonly Case[]) => {
    const found = cases.filter((each) => ids.some((id) => needsRun(id, each)));
    if (!found.length) return;
    const isOnce = ids.some(isDynamic) && !ids.some(caseDependent);
    for (const id of ids) dirty.set(id, isOnce ? 'every' : new Set(found.map((each) => each.id)));
  };
  for (const id of order) {
    if (dirty.has(id)) continue;
    const group = groupOf(sharedGroups, id);
    if (group)
      mark(
        group.filter((each) => order.includes(each)),
        ordinaryCases,
      );
    else mark([id], (!isDynamic(id) && derivedCases.get(id)) || ordinaryCases);
  }
  return dirty;
}

/** All that is calculated together with the network; nothing when it stands alone. */
export function groupOf(groups: readonly CommonSources[], id: string): string[] | undefined {
  const group = groups.find(({ hubs, chains }) => hubs.includes(id) || chains.includes(id));
  return group && [...group.hubs, ...group.chains];
}
