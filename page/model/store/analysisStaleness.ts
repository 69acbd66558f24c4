import type { Analysis, AnalysisProvenance, AnalysisScope } from '../../../common/document/analysisTypes';
import type { Case, Model, Network } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { timeTableOf } from '../document/timeTable';
import { calculationContext, onlyFindingsDiffer } from './calculationContext';
import {
  calculationInputs,
  observationFingerprint,
  sameNetworks,
  sameObservations,
  tableFingerprint,
} from './fingerprints';
import { caseById, networkById } from './storeModelHelpers';

/** What an analysis rests on in a model. `caseIds` are the cases it reads, when it reads more than its own. */
export function analysisProvenance(
  model: Model,
  scope: AnalysisScope,
  caseIds: string[] = scope.dataSetId ? [scope.dataSetId] : [],
): AnalysisProvenance {
  const networks = networksInScope(model, scope);
  const cases = caseIds.flatMap((id) => {
    const each = caseById(model, id);
    if (!each) return [];
    const { obs } = calculationInputs(model, id, networks);
    return [[each.uid ?? id, { obs, context: calculationContext(model, id) }] as const];
  });
  const dynamic = networks
    .filter(isDynamicNetwork)
    .map((network) => [network.id, dynamicText(model, network)] as const);
  return {
    ...calculationInputs(model, scope.dataSetId ?? '', networks),
    read: {
      ...(cases.length && { cases: Object.fromEntries(cases) }),
      ...(dynamic.length && { dynamic: Object.fromEntries(dynamic) }),
    },
  };
}

function networksInScope(model: Model, { networkId, scopeNetworkIds }: AnalysisScope) {
  if (networkId !== '*') return model.networks.filter(({ id }) => id === networkId);
  return scopeNetworkIds?.length
    ? model.networks.filter(({ id }) => scopeNetworkIds.includes(id))
    : model.networks;
}

/** The model no longer is what the analysis was computed from. */
export function isAnalysisStale(model: Model, analysis: Analysis): boolean {
  return analysisStaleReasons(model, analysis).length > 0;
}

export function analysisStaleReasons(model: Model, analysis: Analysis): ('network' | 'observations')[] {
  const { computedAt, provenance, scope } = analysis;
  if (!computedAt || !provenance) return [];
  const { cases = {}, dynamic = {} } = provenance.read ?? {};
  const read = Object.entries(cases).map(([key, { obs, context }]) => {
    const each = caseOfKey(model, key);
    if (!each) return { sameFindings: false, sameModel: true };
    const now = calculationContext(model, each.id);
    const otherFindings = onlyFindingsDiffer(context, now);
    return {
      sameFindings: sameObservations(model, each.id, obs) && !otherFindings,
      sameModel: context === now || otherFindings,
    };
  });
  const sameModel =
    sameNetworks(model, provenance.fp) &&
    read.every((each) => each.sameModel) &&
    (!provenance.read ||
      Object.keys(provenance.fp).every(
        (id) => dynamicText(model, networkById(model, id)) === (dynamic[id] ?? ''),
      ));
  const sameFindings =
    sameObservations(model, scope.dataSetId ?? '', provenance.obs) && read.every((each) => each.sameFindings);
  return [...(sameModel ? [] : ['network' as const]), ...(sameFindings ? [] : ['observations' as const])];
}

function caseOfKey(model: Model, key: string): Case | undefined {
  return model.dataSets.find(({ uid }) => uid === key) ?? caseById(model, key);
}

/** A dynamic network's record, time roles and time table, as text; empty for any other network. */
function dynamicText(model: Model, network: Network | undefined) {
  if (!network || !isDynamicNetwork(network)) return '';
  const roles = network.nodes.map(({ timeRole = 'dynamic' }) => timeRole);
  const table = timeTableOf(model, network);
  return JSON.stringify({ dbn: network.dbn, roles, table: table ? tableFingerprint(table) : '' });
}

export function analysisCaseId({ settings, scope }: Analysis): string | undefined {
  return (settings?.dataSetId as string | undefined) ?? scope.dataSetId;
}

/** The case that the analysis reads is gone. */
export function analysisCaseMissing(model: Model, analysis: Analysis): boolean {
  const { dataSetUid } = analysis.scope;
  if (dataSetUid) return !model.dataSets.some(({ uid }) => uid === dataSetUid);
  const id = analysisCaseId(analysis);
  return !!id && !caseById(model, id);
}

export function analysisNeedsRecompute(model: Model, analysis: Analysis): boolean {
  return !analysis.locked && !analysisCaseMissing(model, analysis) && isAnalysisStale(model, analysis);
}

export function caseUidOf(model: Model, caseId: string | null | undefined): string | undefined {
  return caseById(model, caseId)?.uid;
}

/** Case id → text of what it observes on the networks. */
export function caseObservationFingerprints(
  model: Model,
  caseIds: string[],
  networkIds: string[],
): Record<string, string> {
  return Object.fromEntries(
    caseIds.map((id) => [
      id,
      JSON.stringify(networkIds.map((network) => observationFingerprint(model, id, network))),
    ]),
  );
}
