import type { AnalysisDefinition } from '../../analyses/catalogue/analysisDefinition';
import { newAnalysisOfKind, numberedTitle, scopeOfNew } from '../../analyses/list/newAnalysisOfKind';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { openOrCreateAnalysis } from '../../model/views/analysisOpeners';

/** Adds an analysis of the active network in the active case and opens it, under a title such as "Risk 2". */
export function openAnalysisOfKind(definition: AnalysisDefinition, view?: string): void {
  const { model, activeNetworkId: networkId, ...store } = useModelStore.getState();
  if (definition.add) {
    const added = newAnalysisOfKind(definition);
    if (added) store.openAnalysis(added);
    return;
  }
  if (!networkById(model, networkId)) return;
  const id = store.addAnalysis({
    kind: definition.kind,
    title: numberedTitle(model, definition, networkId),
    scope: scopeOfNew(definition, networkId),
    ...(view && { settings: { defaultView: view } }),
    ...(!definition.engines?.dd && { engine: 'tpx' }),
  });
  if (id) store.openAnalysis(id, view);
}

/** Opens the newest analysis of the active network and case on one of its views; a new one when there is none. */
export function openOnView(definition: AnalysisDefinition, view: string): void {
  const { model, activeNetworkId, activeCaseId, openAnalysis } = useModelStore.getState();
  const newest = model.analyses?.findLast(
    (each) =>
      each.kind === definition.kind &&
      each.scope.networkId === activeNetworkId &&
      (each.scope.dataSetId ?? '') === activeCaseId,
  );
  if (newest) openAnalysis(newest.id, view);
  else openAnalysisOfKind(definition, view);
}

/** Opens the network's analysis of the kind in the active case; a new one when there is none. */
export function openForNetwork(definition: AnalysisDefinition, networkId: string): void {
  const id = openOrCreateAnalysis(definition, networkId);
  if (id) useModelStore.getState().openAnalysis(id);
}

/** Says that the kind needs a network that the model lacks, and offers to add one. */
export function offerNetworkFor({ title, networks }: AnalysisDefinition): void {
  const { showNotice, openGallery } = useModelStore.getState();
  showNotice(title, networks!.missing.message);
  openGallery(networks!.missing.family);
}
