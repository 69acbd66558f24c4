import type { Case, Model } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import type { DbnPrecisionRequest, DbnStepPlan } from '../../../common/routes/dynamicTypes';
import { networkNeedsCalc } from '../../model/cases/caseCalcStatus';
import { findObservationEntry } from '../../model/cases/observationIndex';
import { dbnResultKey } from '../../model/dynamic/stepKeys';
import { dbnStepPlan, type PlannedStep } from '../../model/dynamic/stepPlan';
import type { PlanDraws } from '../../model/dynamic/stepPlanSources';
import { useModelStore } from '../../model/store/modelStore';
import { caseById, networkById } from '../../model/store/storeModelHelpers';
import { dbnMarginalsHandover } from '../dynamic/dbnHandover';

/** Begins the key of an answer that must be calculated again whatever was stored. */
export const RUN_AGAIN = 'again:';

/** The network's step plan in the active case, without the draws of what feeds it. */
export function currentDbnStep(networkId: string): DbnStepPlan | null {
  return caseDbnStep(networkId, useModelStore.getState().activeCaseId);
}

export function caseDbnStep(networkId: string, caseId: string): DbnStepPlan | null {
  return plannedStepNow(networkId, caseId).step;
}

/** The same with what stands against a plan; without a case it is that of the active one. */
export function plannedStepNow(networkId: string, caseId?: string): PlannedStep {
  const { model, activeCaseId } = useModelStore.getState();
  return plannedStepIn(model, networkId, caseId ?? activeCaseId);
}

/** By default a source's mean stands for its draws. */
export function plannedStepIn(
  model: Model,
  networkId: string,
  caseId: string | null | undefined,
  draws: PlanDraws = 'preview',
): PlannedStep {
  const results = (caseById(model, caseId) ?? model.dataSets[0])?.results;
  const resultOf = (network: string, node: string) => findObservationEntry(results, network, node);
  return dbnStepPlan(model, networkId, resultOf, draws);
}

/** The key that the network's answer would get now, which differs from the stored one when it must run. */
export function dbnStepKeyNow(
  networkId: string,
  caseId?: string,
  precision?: DbnPrecisionRequest | null,
): string | null {
  const { model, dbnResults, activeCaseId } = useModelStore.getState();
  const network = networkById(model, networkId);
  const dataSet = caseById(model, caseId ?? activeCaseId) ?? model.dataSets[0];
  if (!network || !dataSet) return null;
  const stored = caseId === undefined ? dbnResults[networkId] : network.dbnCaseResults?.[caseId];
  const lacksLaw = !!stored?.result.paths?.lawDropped && feedsOrdinaryNetwork(model, networkId);
  if (lacksLaw || (stored && readersNeedHandover(model, networkId, dataSet)))
    return `${RUN_AGAIN}${Date.now()}`;
  const { step } = plannedStepIn(model, networkId, dataSet.id);
  return step && dbnResultKey(step, model.settings?.particle, precision);
}

/** The dynamic networks without a current answer, or all with `force`. */
export function dynamicNetworksToCalculate(force = false): string[] {
  const { model, dbnResults } = useModelStore.getState();
  return model.networks
    .filter((network) => isDynamicNetwork(network) && !network.unrolledFrom && network.nodes.length)
    .map(({ id }) => id)
    .filter((id) => {
      const key = force ? null : dbnStepKeyNow(id);
      // One that cannot be planned keeps the answer that it has.
      return force || !dbnResults[id] || (key !== null && key !== dbnResults[id].key);
    });
}

function feedsOrdinaryNetwork({ networks, links = [] }: Model, networkId: string): boolean {
  const ordinary = new Set(networks.filter((each) => !isDynamicNetwork(each)).map(({ id }) => id));
  return links.some(
    ({ sourceNetwork, targetNetwork }) => sourceNetwork === networkId && ordinary.has(targetNetwork),
  );
}

/** Networks whose findings take part in the run need its answer again. */
function readersNeedHandover(model: Model, networkId: string, dataSet: Case): boolean {
  const handover = dbnMarginalsHandover(model, networkId, dataSet);
  return !!handover?.networks.some(({ id }) => networkNeedsCalc(networkById(model, id)!, dataSet));
}
