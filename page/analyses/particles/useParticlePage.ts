import { useMemo } from 'react';
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import type { AnalysisConfig } from '../../../common/routes/analysisRouteTypes';
import { useSavedSetPickup } from '../../calculation/particleSets/savedSetPickup';
import { caseById } from '../../model/document/modelLookUps';
import type { ResultOrigin } from '../../model/modelEdits/analysisEdits';
import { ownCases, userNetworks } from '../../model/networks/ownedNetworks';
import { isAnalysisStale } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import { useFollowed } from '../../widgets/useFollowed';
import { type NodeRef, nodeRefList } from '../blocks/nodeRefs';
import { type AnalysisRunStatus, assessAnalysisStatus } from '../run/analysisRunStatus';
import {
  boundKeys,
  followedKey,
  type ParticleScope,
  readableEntries,
  resolveParticleScope,
  type ScopeEntry,
} from './particleScope';
import { type ParticleRead, type ReadingRun, useParticleRead } from './useParticleRead';

/** What a page on the particles of one case reads, and how it stands with the engine. */
export interface ParticlePage {
  analysis: Analysis;
  model: Model;
  caseId: string;
  setCaseId(caseId: string): void;
  /** A network, or `WHOLE_MODEL`. */
  networkId: string;
  setNetworkId(networkId: string): void;
  scope: ParticleScope;
  /** The networks whose nodes can be chosen. */
  netIds: string[];
  eligible: ScopeEntry[];
  read: ParticleRead;
}

/** `source` names the page's calculations in the run history. */
export function useParticlePage(analysis: Analysis, source: string): ParticlePage {
  const model = useModelStore((state) => state.model);
  const particle = useModelStore((state) => state.particle);
  const [caseId, setCaseId] = useFollowed(
    () => startCaseId(model, analysis),
    (id, renames) => renames.caseId(id),
    { of: analysis, as: 'case' },
  );
  const [networkId, setNetworkId] = useFollowed(
    () => analysis.scope.networkId || firstNetworkId(model),
    (id, renames) => renames.networkId(id),
    { of: analysis, as: 'network' },
  );
  const read = useParticleRead({ caseId, source });
  useSavedSetPickup(model, [caseId], read.caseReady && !read.calcedDD);
  const choices = useMemo(() => {
    const scope = resolveParticleScope(model, particle, networkId);
    const netIds = scope.wholeModel ? [...scope.joinedNetIds] : networkId ? [networkId] : [];
    return { scope, netIds, eligible: readableEntries(scope, netIds, caseId) };
  }, [model, particle, networkId, caseId]);
  return { analysis, model, caseId, setCaseId, networkId, setNetworkId, read, ...choices };
}

export function firstNetworkId(model: Model): string {
  return (userNetworks(model)[0] ?? model.networks[0])?.id ?? '';
}

/** The case of the last result, also when it has another name now. */
function startCaseId(model: Model, { scope, settings }: Analysis): string {
  const stored = (settings.dataSetId as string | undefined) ?? scope.dataSetId;
  const known = caseById(model, stored) ?? model.dataSets.find(({ uid }) => uid && uid === scope.dataSetUid);
  return (known ?? ownCases(model)[0] ?? model.dataSets[0])?.id ?? '';
}

/** The keys under which a page holds stored nodes. */
export function storedKeys(stored: unknown, { keyOf }: Pick<ParticleScope, 'keyOf'>): Set<string> {
  return new Set(nodeRefList(stored).map(({ node, network }) => (network ? keyOf(network, node) : node)));
}

/** The nodes that are chosen on a page. */
export interface ChosenNodes {
  eligible: readonly ScopeEntry[];
  selected: Set<string>;
  setSelected(selected: Set<string>): void;
  /** The chosen nodes that can be read, and their keys. */
  entries: ScopeEntry[];
  keys: Set<string>;
  /** They are not those that are stored. */
  changed: boolean;
}

export function useChosenNodes(
  { analysis, scope, networkId }: Pick<ParticlePage, 'analysis' | 'scope' | 'networkId'>,
  stored: unknown,
  eligible: readonly ScopeEntry[],
): ChosenNodes {
  const [chosen, setSelected] = useFollowed(
    () => storedKeys(stored, scope),
    (keys, renames) => new Set([...keys].map((key) => followedKey(key, networkId, renames))),
    { of: analysis, as: 'nodes' },
  );
  const selected = boundKeys(eligible, chosen, scope.entryKey);
  const entries = eligible.filter((entry) => selected.has(scope.entryKey(entry)));
  const keys = new Set(entries.map(scope.entryKey));
  const changed = !isSameSet(storedKeys(stored, scope), keys);
  return { eligible, selected, setSelected, entries, keys, changed };
}

/** The nodes as a request and the settings name them. */
export function nodeRefsOf(entries: readonly ScopeEntry[]): NodeRef[] {
  return entries.map(({ n, netId }) => ({ node: n.id, network: netId }));
}

interface PageQuestion {
  /** What the engine is asked, besides the case. */
  config: AnalysisConfig;
  /** What is stored with the answer, where that is not the same. */
  settings?: Record<string, unknown>;
  /** All nodes that it names. */
  nodes: readonly NodeRef[];
  /** Draws particles from exact laws. */
  sample?: true;
  /** Answers nothing when there is nothing to store. */
  ask(run: ReadingRun, config: AnalysisConfig): Promise<object | undefined>;
}

/** Asks the engine, and stores its answer together with the choices of the page. */
export function readPage(page: ParticlePage, { config, settings, nodes, sample, ask }: PageQuestion): void {
  const { analysis, caseId, read } = page;
  const asked = { ...config, ...(caseId && { dataSet: caseId }), ...(sample && { sample }) };
  const origin = pageOrigin(page, { ...(settings ?? config), sample });
  void read.run(
    async (reading) => {
      const answer = await ask(reading, { ...asked, calcId: reading.calcId });
      if (answer) await reading.store(analysis.id, answer, 'tpx', origin);
    },
    nodes.map(({ network }) => network!),
  );
}

/** What goes with a result of the page. */
function pageOrigin(
  { caseId, networkId, scope, netIds }: ParticlePage,
  settings: Record<string, unknown>,
): Omit<ResultOrigin, 'from'> {
  return {
    settings: { ...settings, dataSetId: caseId },
    scope: { networkId, dataSetId: caseId, scopeNetworkIds: scope.wholeModel ? netIds : undefined },
  };
}

export interface ParticlePageState {
  hasReport: boolean;
  locked: boolean;
  stale: boolean;
  /** The choices on the page are not those of the result. */
  dirty: boolean;
  /** Enough is chosen to run. */
  ready: boolean;
  /** Nothing can be chosen now. */
  fixed: boolean;
  status: AnalysisRunStatus;
}

interface PageFacts {
  hasReport: boolean;
  ready: boolean;
  /** The page's own choices differ from those of the result. */
  changed: boolean;
}

export function particlePageState(page: ParticlePage, { hasReport, ready, changed }: PageFacts) {
  const { analysis, model, caseId, networkId, read } = page;
  const { settings, scope } = analysis;
  const locked = !!analysis.locked;
  const stale = hasReport && isAnalysisStale(model, analysis);
  const isOther =
    changed || caseId !== (settings.dataSetId ?? scope.dataSetId) || networkId !== scope.networkId;
  const dirty = hasReport && !read.running && !read.mustCalc && isOther;
  const status = assessAnalysisStatus({ ...read, hasReport, stale, locked, configDirty: isOther, ready });
  const state: ParticlePageState = {
    hasReport,
    locked,
    stale,
    dirty,
    ready,
    fixed: locked || read.running,
    status,
  };
  return state;
}

export function isSameSet(a: ReadonlySet<string>, b: ReadonlySet<string>): boolean {
  return a.size === b.size && [...a].every((key) => b.has(key));
}
