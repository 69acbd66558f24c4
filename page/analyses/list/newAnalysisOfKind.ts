import type { AnalysisScope } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import type { AnalysisDefinition } from '../catalogue/analysisDefinition';

/** Adds an analysis of the active network in the active case. Answers its id, or nothing without a network. */
export function newAnalysisOfKind(definition: AnalysisDefinition): string | undefined {
  const { kind, title, section, networks, add } = definition;
  if (add) return add();
  const { model, activeNetworkId, addAnalysis } = useModelStore.getState();
  if (!networkById(model, activeNetworkId)) return undefined;
  // One that is not for every network takes the first that it is for.
  const offered = networks?.list(model) ?? [];
  const isOffered = !offered.length || offered.some(({ id }) => id === activeNetworkId);
  const scope = scopeOfNew(definition, isOffered ? activeNetworkId : offered[0].id);
  return (
    addAnalysis({
      kind,
      title: section === 'Causal' ? numberedTitle(model, definition, scope.networkId) : title,
      scope,
      ...(networks && { settings: { ...scope } }),
      ...(!definition.engines?.dd && { engine: 'tpx' }),
    }) || undefined
  );
}

/** A network in the active case. */
export function scopeOfNew({ hasTarget }: AnalysisDefinition, networkId: string): AnalysisScope {
  const { model, activeCaseId: dataSetId, selectedNodeIds } = useModelStore.getState();
  const [targetNode, ...others] = selectedNodeIds;
  const isThere = networkById(model, networkId)?.nodes.some(({ id }) => id === targetNode);
  return { networkId, dataSetId, ...(hasTarget && isThere && !others.length && { targetNode }) };
}

/** "Tail and risk 2": the next one of a network. */
export function numberedTitle(model: Model, { kind, word }: AnalysisDefinition, networkId: string): string {
  const others = model.analyses?.filter((each) => each.kind === kind && each.scope.networkId === networkId);
  return `${word} ${(others?.length ?? 0) + 1}`;
}
