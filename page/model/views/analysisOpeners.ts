import type { AnalysisKind } from '../../../common/document/analysisTypes';
import { ANALYSIS_KIND_TITLES } from '../../../common/document/analysisTypes';
import { useModelStore } from '../store/modelStore';

/** The id of the network's analysis of that kind in the active case, which is added when there is none. */
export function openOrCreateAnalysis(kind: AnalysisKind, networkId: string): string {
  const { model, activeCaseId: dataSetId, addAnalysis } = useModelStore.getState();
  const found = model.analyses?.find(
    ({ kind: own, locked, settings, scope }) =>
      own === kind &&
      !locked &&
      (settings?.networkId ?? scope.networkId) === networkId &&
      (scope.dataSetId ?? '') === dataSetId,
  );
  const scope = { networkId, dataSetId };
  return found?.id ?? addAnalysis({ kind, title: ANALYSIS_KIND_TITLES[kind], scope, settings: { ...scope } });
}
