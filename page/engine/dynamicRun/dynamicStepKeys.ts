import type { Case, Model } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { canBePlanned } from '../../model/basis/canBePlanned';
import { hasCurrentAnswer } from '../../model/basis/resultBases';
import { findObservationEntry } from '../../model/cases/observationIndex';
import { caseById } from '../../model/document/modelLookUps';
import type { JointNodes } from '../../model/dynamic/jointNodes';
import { dbnStepPlan, type PlannedStep } from '../../model/dynamic/stepPlan';
import type { PlanDraws } from '../../model/dynamic/stepPlanSources';
import { useModelStore } from '../../model/store/modelStore';
import { showCaseDbnResults } from '../client/calculateStream';

/** The network's step plan, or what stands against one; without a case it is that of the active one. */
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
  joint?: JointNodes,
): PlannedStep {
  const results = (caseById(model, caseId) ?? model.dataSets[0])?.results;
  const resultOf = (network: string, node: string) => findObservationEntry(results, network, node);
  return dbnStepPlan(caseId ? showCaseDbnResults(model, caseId) : model, networkId, resultOf, draws, joint);
}

/** The dynamic networks that lack a current answer in some case. */
export function dynamicNetworksToCalculate(): string[] {
  const { model } = useModelStore.getState();
  return dynamicNetworksWithoutAnswer(model, model.dataSets);
}

/** Those that lack one in any of these cases. One that cannot be planned keeps the answer it has. */
export function dynamicNetworksWithoutAnswer(model: Model, dataSets: readonly Case[]): string[] {
  const cases = dataSets.filter(({ derivedFor }) => !derivedFor);
  return model.networks
    .filter((network) => isDynamicNetwork(network) && !network.unrolledFrom && network.nodes.length)
    .filter((network) => !cases.every((each) => hasCurrentAnswer(model, network, each)))
    .filter((network) => !network.dbnResult || canBePlanned(model, network))
    .map(({ id }) => id);
}
