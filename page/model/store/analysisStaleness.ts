import type {
  Analysis,
  AnalysisBases,
  AnalysisProvenance,
  AnalysisScope,
} from '../../../common/document/analysisTypes';
import type { Case, Model, Network } from '../../../common/document/documentTypes';
import { isCombineAll, resolvedNetworkEngine } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import { asCalculatedBy, type Bases, basesIn, exactPartOf, fitsBasis } from '../basis/basis';
import { caseById } from '../document/modelLookUps';
import { analysisNamesNode } from '../networks/nodeIdRenames';
import { inEngineMode } from './engineModes';
import { calculationInputs } from './fingerprints';

/** One more when analyses read their figures otherwise; `basesOfOlderFiles.ts` names those that answers of before concern. */
export const READING = 1;

type Computed = Pick<Analysis, 'scope' | 'engine'>;

/** What an analysis rests on in a model. `caseIds` are the cases it reads, when it reads more than its own. */
export function analysisProvenance(
  model: Model,
  { scope, engine }: Computed,
  caseIds: readonly string[] = scope.dataSetId ? [scope.dataSetId] : [],
): AnalysisProvenance {
  const networks = networksInScope(model, scope);
  const cases = caseIds.flatMap((id) => caseById(model, id) ?? []);
  const own = asAnalysed(model, engine);
  // Those sampled rest on the number of particles and the seed too.
  const isSampled = own.networks.some(
    (network) => resolvedNetworkEngine(own, network, engine !== 'dd') === 'particle',
  );
  const basesOf = (each: Case) => {
    const bases = basesIn(own, each);
    const kept = networks.map(({ id }) => [id, isSampled ? bases[id] : exactPartOf(bases[id])]);
    return Object.fromEntries(kept) as Bases;
  };
  return {
    ...calculationInputs(model, scope.dataSetId ?? '', networks),
    read: {
      bases: Object.fromEntries(
        cases.length
          ? cases.map((each) => [each.uid ?? each.id, basesOf(each)])
          : [[NO_CASE.id, basesOf(NO_CASE)]],
      ),
      reading: READING,
    },
  };
}

/** What a result rests on that joins those of other cases, where these are still there. */
export function provenanceBeside(
  model: Model,
  provenance: AnalysisProvenance,
  before: AnalysisProvenance | undefined,
): AnalysisProvenance {
  const others = Object.entries(before?.read?.bases ?? {}).filter(([key]) => caseOfKey(model, key));
  if (!others.length) return provenance;
  return {
    ...provenance,
    read: { ...provenance.read, bases: { ...Object.fromEntries(others), ...provenance.read?.bases } },
  };
}

/** Stands for the model alone, of which some analyses read no case. */
const NO_CASE: Case = { id: '', observations: [], results: [] };

const discretised = new WeakMap<Model, Model>();

/** An analysis computes with its own engine, whatever the model names. */
function asAnalysed(model: Model, engine: string | undefined): Model {
  if (engine !== 'dd') return asCalculatedBy(model, 'particle');
  let found = discretised.get(model);
  if (!found)
    discretised.set(
      model,
      (found = isCombineAll(model) ? inEngineMode(model, 'dd') : asCalculatedBy(model, 'dd')),
    );
  return found;
}

/** The networks that an analysis reads. */
export function networksInScope(model: Model, { networkId, scopeNetworkIds }: AnalysisScope): Network[] {
  if (networkId !== '*') return model.networks.filter(({ id }) => id === networkId);
  return scopeNetworkIds?.length
    ? model.networks.filter(({ id }) => scopeNetworkIds.includes(id))
    : model.networks;
}

/** The model no longer is what the analysis was computed from; with a case, what its result there was. */
export function isAnalysisStale(
  model: Model,
  { kind, computedAt, provenance, engine }: Analysis,
  caseId?: string,
): boolean {
  const { bases = {}, before = [] } = provenance?.read ?? {};
  const read = Object.keys(bases).filter((key) => {
    const id = caseOfKey(model, key)?.id;
    // The answers of other cases are as they were when one is deleted.
    return caseId === undefined ? id !== undefined || !readsEveryCase({ kind }) : id === caseId;
  });
  if (!computedAt || !read.length) return false;
  const own = asAnalysed(model, engine);
  const fits = (known: AnalysisBases) =>
    read.every((key) => {
      const each = key === NO_CASE.id ? NO_CASE : caseOfKey(model, key);
      const now = each && basesIn(own, each);
      return (
        now &&
        known[key] &&
        Object.entries(known[key]).every(([id, basis]) => fitsBasis(basis, entryOf(now, id)))
      );
    });
  return ![bases, ...before].some(fits);
}

/** So many changes that leave the figures the same can be taken back. */
const MOST_BEFORE = 8;

/** The case by its uid, or by its id where it had none. */
export function caseOfKey(model: Model, key: string): Case | undefined {
  return model.dataSets.find(({ uid }) => uid === key) ?? caseById(model, key);
}

/**
 * After a change that leaves all figures the same: analyses that were current in the model before are so in this one,
 * but for those of nodes that are gone.
 */
export function withAnalysesAsBefore(model: Model, before: Model): Model {
  const were = new Map(before.analyses?.map((analysis) => [analysis.id, analysis]));
  const gone = were.size ? goneNodes(model, before) : [];
  const analyses = model.analyses?.map((analysis) => {
    const was = were.get(analysis.id);
    if (!was || isAnalysisStale(before, was) || !isAnalysisStale(model, analysis)) return analysis;
    if (gone.some(([networkId, nodeId]) => analysisNamesNode(analysis, networkId, nodeId))) return analysis;
    const cases = Object.keys(analysis.provenance!.read!.bases!).flatMap(
      (key) => caseOfKey(model, key) ?? [],
    );
    const caseIds = cases.map(({ id }) => id);
    const { bases, before: earlier = [] } = analysis.provenance!.read!;
    const provenance = analysisProvenance(model, analysis, caseIds);
    const read = { ...provenance.read, before: [bases!, ...earlier].slice(0, MOST_BEFORE) };
    return { ...analysis, provenance: { ...provenance, read } };
  });
  return analyses?.some((each, i) => each !== model.analyses![i]) ? { ...model, analyses } : model;
}

/** The nodes that networks of both models have lost, each after its network's id. */
function goneNodes(model: Model, before: Model): [string, string][] {
  return before.networks.flatMap(({ id: networkId, nodes }) => {
    const now = model.networks.find(({ id }) => id === networkId);
    if (!now || now.nodes === nodes) return [];
    const left = new Set(now.nodes.map(({ id }) => id));
    return nodes.flatMap(({ id }): [string, string][] => (left.has(id) ? [] : [[networkId, id]]));
  });
}

/** A causal question is asked of every case. Its page shows one of the answers, whatever case was active at first. */
export function readsEveryCase({ kind }: Pick<Analysis, 'kind'>): boolean {
  return kind === 'causalEffects' || kind === 'counterfactual' || kind === 'policySearch';
}

/** The case that the analysis reads; none where it reads every case. */
export function analysisCaseId(analysis: Analysis): string | undefined {
  const { settings, scope } = analysis;
  if (readsEveryCase(analysis)) return undefined;
  return (settings?.dataSetId as string | undefined) ?? scope.dataSetId;
}

/** The case that the analysis reads is gone. */
export function analysisCaseMissing(model: Model, analysis: Analysis): boolean {
  const { dataSetUid } = analysis.scope;
  if (readsEveryCase(analysis)) return false;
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
