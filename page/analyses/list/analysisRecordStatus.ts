/*
 * Works out which networks an analysis relies on and, from that, the one status it is listed
 * under. The caller finds out whether the case is missing or the result is stale and passes both
 * in; the order of the checks decides which status wins. The settings of the list, with a test for
 * active filters, are kept here too.
 */
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { networkById } from '../../model/document/modelLookUps';
import { WHOLE_MODEL } from '../particles/particleScope';

export type AnalysisStatus = 'problem' | 'needsRecompute' | 'notComputed' | 'locked' | 'current';

export const analysisStatusLabels: Record<AnalysisStatus, string> = {
  problem: 'Network or case removed',
  needsRecompute: 'Needs recompute',
  notComputed: 'Not computed',
  locked: 'Locked',
  current: 'Up to date',
};

export const analysisStatusExplanations: Record<AnalysisStatus, string> = {
  problem:
    'A network or the case it used has been deleted: its last result is kept; move it to another case or delete it.',
  needsRecompute: 'The data or networks it relies on changed since it was computed.',
  notComputed: 'Created but never computed.',
  locked: 'A preserved baseline: never flagged or recomputed until unlocked.',
  current: 'Computed, and nothing it relies on has changed.',
};

/** The networks that the analysis relies on. */
export function analysisNetworkIds({ settings = {}, scope }: Analysis): string[] {
  // The settings go before the scope. The whole-model mark is not a network, so it falls through
  // to the lists below.
  const single = (settings.networkId as string | undefined) ?? scope.networkId;
  if (single && single !== WHOLE_MODEL) return [single];
  const several = scope.scopeNetworkIds?.length
    ? scope.scopeNetworkIds
    : ((settings.networkIds as string[] | undefined) ?? []);
  if (several.length) return [...new Set(several)];
  // An empty answer stands for the whole model.
  return settings.targetNetwork ? [settings.targetNetwork as string] : [];
}

export function analysisStatus(
  model: Model,
  analysis: Analysis,
  needsRecompute: boolean,
  caseMissing: boolean,
): AnalysisStatus {
  // Comes before the lock, so that a locked analysis still shows that its network is gone. An
  // empty list of networks is no problem in itself.
  if (caseMissing || analysisNetworkIds(analysis).some((id) => !networkById(model, id))) return 'problem';
  // Comes before staleness, so a locked result is never reported as needing a recompute.
  if (analysis.locked) return 'locked';
  if (!analysis.computedAt || !analysis.data) return 'notComputed';
  return needsRecompute ? 'needsRecompute' : 'current';
}

/** What the model keeps of how its analyses are listed. */
export interface AnalysesViewSettings {
  networks?: string[];
  activeOnly?: boolean;
  kinds?: string[];
  cases?: string[];
  states?: AnalysisStatus[];
  search?: string;
  groupBy?: 'network' | 'kind' | 'case' | 'state' | 'none';
  sortBy?: 'computed' | 'name' | 'kind';
}

export function hasAnalysesFilter(filters: AnalysesViewSettings): boolean {
  const { networks, activeOnly, kinds, cases, states, search } = filters;
  // Grouping and sorting do not count, nor do empty lists or a search of spaces only.
  return !!activeOnly || !!search?.trim() || [networks, kinds, cases, states].some((list) => list?.length);
}
