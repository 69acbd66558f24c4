import type { Case, Model } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import type { DbnPrecisionRequest, DbnStepPlan } from '../../../common/routes/dynamicTypes';
import { networkNeedsCalc } from '../../model/cases/caseCalcStatus';
import { findObservationEntry } from '../../model/cases/observationIndex';
import { dbnResultKey } from '../../model/dynamic/stepKeys';
import { dbnStepPlan } from '../../model/dynamic/stepPlan';
import { useModelStore } from '../../model/store/modelStore';
import { caseById, networkById } from '../../model/store/storeModelHelpers';
import { dbnMarginalsHandover } from '../dynamic/dbnHandover';

/** Begins the key of an answer that must be calculated again whatever was stored. */
export const RUN_AGAIN = 'again:';

/** The network's step plan in the active case, without the draws of what feeds it. */
export function currentDbnStep(networkId: string): DbnStepPlan | null {
  return caseDbnStep(networkId, useModelStore.getState().activeDataSetId);
}

export function caseDbnStep(networkId: string, caseId: string): DbnStepPlan | null {
  const { model } = useModelStore.getState();
  return stepInCase(model, networkId, caseById(model, caseId) ?? model.dataSets[0]);
}

/** The key that the network's answer would get now, which differs from the stored one when it must run. */
export function dbnStepKeyNow(
  networkId: string,
  caseId?: string,
  precision?: DbnPrecisionRequest | null,
): string | null {
  const { model, dbnResults, activeDataSetId } = useModelStore.getState();
  const network = networkById(model, networkId);
  const dataSet = caseById(model, caseId ?? activeDataSetId) ?? model.dataSets[0];
  if (!network || !dataSet) return null;
  const stored = caseId === undefined ? dbnResults[networkId] : network.dbnCaseResults?.[caseId];
  const lacksLaw = !!stored?.result.paths?.lawDropped && feedsOrdinaryNetwork(model, networkId);
  if (lacksLaw || (stored && readersNeedHandover(model, networkId, dataSet)))
    return `${RUN_AGAIN}${Date.now()}`;
  const step = stepInCase(model, networkId, dataSet);
  return step && dbnResultKey(step, model.settings?.particle, precision);
}

function stepInCase(model: Model, networkId: string, dataSet: Case | undefined): DbnStepPlan | null {
  const resultOf = (network: string, node: string) => findObservationEntry(dataSet?.results, network, node);
  return dbnStepPlan(model, networkId, resultOf, 'preview').step;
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
