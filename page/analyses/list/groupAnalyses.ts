/*
 * Turns a model into the rows of the analyses list, then filters, sorts and groups them.
 * analysisRows settles each row's networks and state once, and groupAnalyses works on those rows
 * without computing them again. Each row that passes the filters is placed in one group by a key,
 * and the groups are then ordered by label or by rank. Nothing is stored between calls, and the
 * rows passed in are not changed.
 */
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { learningNetworks, networkUncalculated } from '../../engine/constructs/learningNetworks';
import { networkById } from '../../model/document/modelLookUps';
import {
  analysisCaseId,
  analysisCaseMissing,
  analysisNeedsRecompute,
  readsEveryCase,
} from '../../model/store/analysisStaleness';
import { analysisKindTitle } from '../catalogue/analysisKinds';
import { learningNetworkAsAnalysis } from '../catalogue/learningNetworkAnalyses';
import {
  type AnalysesViewSettings,
  type AnalysisStatus,
  analysisNetworkIds,
  analysisStatus,
  analysisStatusLabels,
} from './analysisRecordStatus';

/** An analysis in the list, with the networks that it relies on. */
export interface AnalysisRow {
  a: Analysis;
  /**
   * Empty for an analysis of the whole model.
   */
  networks: string[];
  state: AnalysisStatus;
}

export interface AnalysisGroup {
  key: string;
  label: string;
  items: AnalysisRow[];
}

/** The learning networks, then the analyses, each in the order of the model. */
export function analysisRows(model: Model): AnalysisRow[] {
  // A learning network has no saved analysis, so one is made up for it. It can only be
  // uncalculated or current here.
  const learned = learningNetworks(model).map(
    ({ network: { id } }): AnalysisRow => ({
      a: learningNetworkAsAnalysis(model, id)!,
      networks: [id],
      state: networkUncalculated(model, id) ? 'notComputed' : 'current',
    }),
  );
  const saved = (model.analyses ?? []).map((a) => ({
    a,
    networks: analysisNetworkIds(a),
    state: analysisStatus(model, a, analysisNeedsRecompute(model, a), analysisCaseMissing(model, a)),
  }));
  return [...learned, ...saved];
}

/**
 * The position in this list is the rank of a group when grouping by state, so reordering it
 * reorders the groups.
 */
export const STATE_ORDER: AnalysisStatus[] = [
  'problem',
  'needsRecompute',
  'notComputed',
  'locked',
  'current',
];

/** The rows that the filters let through, and the same in groups. */
export function groupAnalyses(
  model: Model,
  rows: readonly AnalysisRow[],
  settings: AnalysesViewSettings,
  activeNetworkId: string,
): { groups: AnalysisGroup[]; shown: AnalysisRow[] } {
  const titleOf = ({ kind }: Analysis) => analysisKindTitle(kind);
  const shown = rows.filter((row) => passes(model, row, settings, activeNetworkId, titleOf(row.a)));
  const isLearned = ({ a }: AnalysisRow) => Number(a.kind === 'learningNetwork');
  const { sortBy = 'computed', groupBy = 'network' } = settings;
  const compare: Record<typeof sortBy, (a: Analysis, b: Analysis) => number> = {
    name: (a, b) => a.title.localeCompare(b.title),
    kind: (a, b) => titleOf(a).localeCompare(titleOf(b)) || a.title.localeCompare(b.title),
    // ISO times in one format sort as text in the order of time. The later goes first, and those
    // never computed go last.
    computed: (a, b) => (b.computedAt ?? '').localeCompare(a.computedAt ?? ''),
  };
  // Learning networks stay on top whatever the sorting. The sort makes a new array, so the rows
  // returned as shown keep their incoming order; ties keep it as well.
  const sorted = shown.toSorted((x, y) => isLearned(y) - isLearned(x) || compare[sortBy](x.a, y.a));

  // A map keeps the order in which groups were first met, which decides between groups of equal
  // rank.
  const groups = new Map<string, AnalysisGroup & { rank: number }>();
  for (const row of sorted) {
    const place = placeOf(model, row, groupBy, titleOf(row.a));
    const group = groups.get(place.key);
    if (group) group.items.push(row);
    else groups.set(place.key, { ...place, items: [row] });
  }
  // Kinds and cases all have rank 0, so they go by label instead.
  const byLabel = groupBy === 'kind' || groupBy === 'case';
  return {
    shown,
    groups: [...groups.values()]
      .sort((x, y) => (byLabel ? x.label.localeCompare(y.label) : x.rank - y.rank))
      .map(({ rank, ...group }) => group),
  };
}

/**
 * A row must pass each filter, but within one filter a single match is enough. An empty filter
 * lets everything through.
 */
function passes(
  model: Model,
  { a, networks, state }: AnalysisRow,
  {
    networks: chosen = [],
    activeOnly,
    kinds = [],
    cases = [],
    states = [],
    search = '',
  }: AnalysesViewSettings,
  activeNetworkId: string,
  kindTitle: string,
) {
  // A row of the whole model lists no networks, so a filter on networks leaves it out.
  const about = activeOnly && activeNetworkId ? [activeNetworkId] : chosen;
  const sought = search.trim().toLowerCase();
  // A removed network can still be found by its id.
  const names = networks.map((id) => networkById(model, id)?.name ?? id);
  return (
    (!about.length || networks.some((id) => about.includes(id))) &&
    (!kinds.length || kinds.includes(a.kind)) &&
    (!cases.length || readsEveryCase(a) || cases.includes(analysisCaseId(a) ?? '')) &&
    (!states.length || states.includes(state)) &&
    [a.title, kindTitle, ...names].some((text) => text.toLowerCase().includes(sought))
  );
}

/** The group of a row. Groups stand by rank, those of one rank in the order of their first rows. */
function placeOf(
  model: Model,
  { a, networks, state }: AnalysisRow,
  groupBy: NonNullable<AnalysesViewSettings['groupBy']>,
  kindTitle: string,
) {
  const place = (key: string, label: string, rank = 0) => ({ key, label, rank });
  if (groupBy === 'none') return place('all', '');
  if (groupBy === 'kind') return place(`k:${a.kind}`, kindTitle);
  if (groupBy === 'case') {
    // Asked before the case id, since such an analysis may still carry the case that was active
    // when it was made. The prefix on the other keys keeps a case named "every" out of this group.
    if (readsEveryCase(a)) return place('every', 'Every case');
    const caseId = analysisCaseId(a) ?? '';
    return place(`c:${caseId}`, caseId || 'No case');
  }
  if (groupBy === 'state')
    return place(`s:${state}`, analysisStatusLabels[state], STATE_ORDER.indexOf(state));
  // With two networks the ranks are 0 and 1, then 2 for several, and 3 for both the whole model
  // and removed networks.
  const { length } = model.networks;
  if (networks.length > 1) return place('several', 'Several networks', length);
  if (!networks.length) return place('*', 'Whole model', length + 1);
  const [id] = networks;
  const position = model.networks.findIndex((network) => network.id === id);
  if (position < 0) return place(`n:${id}`, `${id} (removed)`, length + 1);
  return place(`n:${id}`, model.networks[position].name || id, position);
}
