import type { Analysis, AnalysisKind } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { WHOLE_MODEL } from '../../analyses/particles/particleScope';
import { useModelStore } from '../../model/store/modelStore';
import { networkById } from '../../model/store/storeModelHelpers';

/** Adds an analysis of the active network in the active case and opens it. `word` begins its title: "Risk 2". */
export function openAnalysisOfKind(kind: AnalysisKind, word: string, view?: string): void {
  const { model, activeNetworkId: networkId, activeCaseId: dataSetId, ...store } = useModelStore.getState();
  if (!networkById(model, networkId)) return;
  const count = (model.analyses ?? []).filter(
    (each) => each.kind === kind && each.scope.networkId === networkId,
  );
  const id = store.addAnalysis({
    kind,
    title: `${word} ${count.length + 1}`,
    scope: { networkId, dataSetId },
    ...(view && { settings: { defaultView: view } }),
  });
  if (id) store.openAnalysis(id, view);
}

/** Opens the newest analysis of the active network and case on one of its views; a new one when there is none. */
export function openOnView(kind: AnalysisKind, word: string, view: string): void {
  const { model, activeNetworkId, activeCaseId, openAnalysis } = useModelStore.getState();
  const newest = model.analyses?.findLast(
    (each) =>
      each.kind === kind &&
      each.scope.networkId === activeNetworkId &&
      (each.scope.dataSetId ?? '') === activeCaseId,
  );
  if (newest) openAnalysis(newest.id, view);
  else openAnalysisOfKind(kind, word, view);
}

/** An analysis in the menu of its command. */
export interface ExistingAnalysis {
  id: string;
  kind: AnalysisKind;
  title: string;
  hint: string;
}

export function existingAnalyses(model: Model): ExistingAnalysis[] {
  return (model.analyses ?? []).map((analysis) => {
    const { id, kind, title } = analysis;
    return { id, kind, title, hint: scopeHint(model, analysis) };
  });
}

/** "Dam vs River · Case 2" */
function scopeHint(
  model: Model,
  { scope: { networkId, scopeNetworkIds = [], dataSetId } }: Analysis,
): string {
  const nameOf = (id: string) => networkById(model, id)?.name || id;
  const several = scopeNetworkIds.map(nameOf).join(' vs ') || 'whole model';
  const covered = networkId === WHOLE_MODEL ? several : nameOf(networkId);
  return [covered, model.dataSets.length > 1 && dataSetId].filter(Boolean).join(' · ');
}
