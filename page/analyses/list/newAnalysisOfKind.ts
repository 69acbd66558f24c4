import type { AnalysisKind } from '../../../common/document/analysisTypes';
import { ANALYSIS_KIND_TITLES } from '../../../common/document/analysisTypes';
import { useModelStore } from '../../model/store/modelStore';
import { networkById } from '../../model/store/storeModelHelpers';

/** Adds an analysis of the active network in the active case. Answers its id, or nothing without a network. */
export function newAnalysisOfKind(kind: AnalysisKind): string | undefined {
  const { model, activeNetworkId, activeCaseId, addAnalysis } = useModelStore.getState();
  if (!networkById(model, activeNetworkId)) return undefined;
  const scope = { networkId: activeNetworkId, dataSetId: activeCaseId };
  return addAnalysis({ kind, title: ANALYSIS_KIND_TITLES[kind], scope }) || undefined;
}
