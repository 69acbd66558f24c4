import type { AnalysisKind } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { useModelStore } from '../store/modelStore';

/** The titles of the kinds that have a page. Canvas and cards lie below the pages, so these tell of themselves. */
const TITLES = new Map<string, string>();

export function registerAnalysisKinds(kinds: readonly { kind: AnalysisKind; title: string }[]): void {
  for (const { kind, title } of kinds) TITLES.set(kind, title);
}

/** Whether analyses of the kind can be shown; files may hold others. */
export function hasAnalysisPage(kind: string): boolean {
  return TITLES.has(kind);
}

/**
 * The id of the network's analysis of that kind in the active case, which is added under the kind's title when
 * there is none; `byItself`: as no step of the user's.
 */
export function openOrCreateAnalysis(
  { kind, title }: { kind: AnalysisKind; title: string },
  networkId: string,
  byItself?: boolean,
): string {
  const { model, activeCaseId: dataSetId, addAnalysis } = useModelStore.getState();
  const found = model.analyses?.find(
    ({ kind: own, locked, settings, scope }) =>
      own === kind &&
      !locked &&
      (settings?.networkId ?? scope.networkId) === networkId &&
      (scope.dataSetId ?? '') === dataSetId,
  );
  const scope = { networkId, dataSetId };
  return found?.id ?? addAnalysis({ kind, title, scope, settings: { ...scope }, engine: 'tpx', byItself });
}

/** Shows the network's analysis of a kind that has a page. */
export function openAnalysisOfNetwork(kind: string, networkId: string): void {
  const title = TITLES.get(kind);
  const id = title && openOrCreateAnalysis({ kind: kind as AnalysisKind, title }, networkId);
  if (id) useModelStore.getState().openAnalysis(id);
}

/** The id of the comparison of just these networks in the active case, which is added when there is none. */
export function openOrCreateComparison(networkIds: readonly string[]): string {
  const { model, activeCaseId: dataSetId, addAnalysis } = useModelStore.getState();
  const found = model.analyses?.find(
    ({ kind, locked, settings, scope }) =>
      kind === 'modelComparison' &&
      !locked &&
      settings?.mode !== 'facts' &&
      sameMembers((settings?.networkIds ?? []) as string[], networkIds) &&
      (scope.dataSetId ?? '') === dataSetId,
  );
  return (
    found?.id ??
    addAnalysis({
      kind: 'modelComparison',
      title: newComparisonTitle(model),
      scope: { networkId: '*', scopeNetworkIds: [...networkIds], dataSetId },
      settings: { networkIds: [...networkIds], dataSetId },
      engine: 'tpx',
    })
  );
}

/** "Model comparison 2": the list may hold several, which their networks alone would not tell apart. */
export function newComparisonTitle({ analyses = [] }: Model): string {
  const title = 'Model comparison';
  const taken = new Set(analyses.map((analysis) => analysis.title));
  let free = title;
  for (let n = 2; taken.has(free); n++) free = `${title} ${n}`;
  return free;
}

/** Shows the comparison of just these networks. */
export function openComparison(networkIds: readonly string[]): void {
  const id = openOrCreateComparison(networkIds);
  if (id) useModelStore.getState().openAnalysis(id);
}

/** Whether two lists hold the same ids, in any order. */
function sameMembers(a: readonly string[], b: readonly string[]): boolean {
  return a.length === b.length && a.every((id) => b.includes(id));
}
