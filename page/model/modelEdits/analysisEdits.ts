import type { Analysis, AnalysisKind, AnalysisScope } from '../../../common/document/analysisTypes';
import type { Model, Position } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { newUuid } from '../../../common/document/ids';
import { caseById, networkById } from '../document/modelLookUps';
import { sourceNetworkOf } from '../networks/generatedNetworks';
import { userNetworks } from '../networks/ownedNetworks';
import { analysisProvenance, caseUidOf, isAnalysisStale, provenanceBeside } from '../store/analysisStaleness';
import type { StoreUpdate } from '../store/guardedUpdate';
import type { StoreTools } from '../store/storeActions';
import { activeOrFirstCaseId } from '../store/storeModelHelpers';
import type { StoreState } from '../store/storeState';
import { withoutGeneratedBy } from './removedNetworks';

interface NewAnalysis {
  kind: AnalysisKind;
  title: string;
  scope: AnalysisScope;
  settings?: Record<string, unknown>;
  /** "dd", "tpx" or "tpx+"; without one, that of the case's results. */
  engine?: string;
  /** Nobody asked for it, so it is no step. */
  byItself?: boolean;
}

/** What goes with a result. */
export interface ResultOrigin {
  /** The model that the result was calculated from. */
  from: Model;
  /** The cases that it reads, when it reads more than the analysis's own. */
  caseIds?: string[];
  /** Results of other cases stay beside it, and rest on what they rested on; without `caseIds` all of them do. */
  besideOthers?: boolean;
  /** Changed settings. */
  settings?: Record<string, unknown>;
  scope?: Partial<AnalysisScope>;
  /** Nobody asked for it, so it is no step, and is stored only while the model is what it was calculated from. */
  byItself?: boolean;
}

export interface AnalysisActions {
  /** Answers the new analysis's id, as does `duplicateAnalysis`; "" when it was refused. */
  addAnalysis(analysis: NewAnalysis): string;
  renameAnalysis(analysisId: string, title: string): void;
  duplicateAnalysis(analysisId: string): string;
  /** The networks that it generated go too. */
  deleteAnalysis(analysisId: string): void;
  /**
   * Answers false when nothing was stored: the analysis is locked or gone, another model is open, or a
   * calculation runs. When the model was edited since, the result is kept and counts as out of date.
   */
  setAnalysisResult(analysisId: string, data: unknown, engine: string, origin: ResultOrigin): boolean;
  updateAnalysisSettings(analysisId: string, settings: Record<string, unknown>): void;
  /** Filters, grouping and sorting of the analyses view. */
  setAnalysesView(view: NonNullable<Model['analysesView']>): void;
  /** A locked analysis keeps its result. */
  setAnalysisLocked(analysisId: string, locked: boolean): void;

  /** Shows an analysis, or without an id the list of them. */
  openAnalysis(analysisId?: string | null, view?: string): void;
  clearPendingAnalysisView(): void;
  /** Takes the place of the windows that are not pinned. The id may also be "net:" and a network id. */
  openAnalysisWindow(id: string): void;
  closeAnalysisWindow(id: string): void;
  toggleAnalysisWindowPin(id: string): void;
  setAnalysisWindowPos(id: string, position: Position): void;
  /** Shows a learning network's analysis. */
  openAnalysePage(networkId?: string | null, tab?: string): void;
  /** Shows it and has it calculated. */
  analyseConstruct(constructId: string): void;
  clearAnalyseRequest(): void;
  setAnalysisTab(tab: string): void;
  setOwnedNetworkShown(networkId: string | null): void;
}

export function analysisActions({
  get,
  guardedUpdate,
  mergingUpdate,
  silentUpdate,
}: StoreTools): AnalysisActions {
  const analysisById = (analysisId: string) => get().model.analyses?.find(({ id }) => id === analysisId);
  function edit(
    analysisId: string,
    change: (analysis: Analysis) => Analysis,
    write: (update: StoreUpdate) => boolean = guardedUpdate,
  ): boolean {
    const { model } = get();
    const analysis = analysisById(analysisId);
    const changed = analysis && change(analysis);
    if (!changed || changed === analysis) return false;
    const analyses = model.analyses!.map((each) => (each === analysis ? changed : each));
    return write({ model: { ...model, analyses } });
  }
  function editWindow(
    id: string,
    change: (window: StoreState['analysisWindows'][number]) => StoreState['analysisWindows'],
  ) {
    guardedUpdate(({ analysisWindows }) => ({
      analysisWindows: analysisWindows.flatMap((window) => (window.id === id ? change(window) : window)),
    }));
  }

  return {
    addAnalysis({ kind, title, scope: wanted, settings = {}, byItself, ...given }) {
      const { model } = get();
      const each = caseById(model, wanted.dataSetId);
      const scope: AnalysisScope = {
        ...wanted,
        networkId: sourceNetworkOf(model, wanted.networkId),
        ...(each?.uid && { dataSetUid: each.uid }),
      };
      const { engine = each?.engine === 'particle' ? 'tpx' : 'dd' } = given;
      const analysis: Analysis = {
        id: newUuid(),
        kind,
        title: title.trim() || 'Analysis',
        scope,
        settings,
        engine,
        computedAt: '',
        provenance: analysisProvenance(model, { scope, engine }),
      };
      const update = { model: { ...model, analyses: [...(model.analyses ?? []), analysis] } };
      const isAdded = byItself ? silentUpdate(update, { dirty: 'asBefore' }) : guardedUpdate(update);
      return isAdded ? analysis.id : '';
    },
    renameAnalysis(analysisId, title) {
      const wanted = title.trim();
      edit(analysisId, (analysis) =>
        !wanted || wanted === analysis.title ? analysis : { ...analysis, title: wanted },
      );
    },
    duplicateAnalysis(analysisId) {
      const { model } = get();
      const original = analysisById(analysisId);
      if (!original) return '';
      const copy = structuredClone({
        ...original,
        id: newUuid(),
        title: copyTitle(original.title, model.analyses!),
      });
      const analyses = model.analyses!.toSpliced(model.analyses!.indexOf(original) + 1, 0, copy);
      return guardedUpdate({ model: { ...model, analyses } }) ? copy.id : '';
    },
    deleteAnalysis(analysisId) {
      const { model, activeNetworkId, activeCaseId } = get();
      if (!analysisById(analysisId)) return;
      const without = withoutGeneratedBy(model, [analysisId]);
      const shown = networkById(without, activeNetworkId) ?? userNetworks(without)[0] ?? without.networks[0];
      guardedUpdate({
        model: { ...without, analyses: model.analyses!.filter(({ id }) => id !== analysisId) },
        activeNetworkId: shown?.id ?? '',
        activeCaseId: activeOrFirstCaseId(without, activeCaseId),
      });
    },
    setAnalysisResult(analysisId, data, engine, { from, caseIds, besideOthers, settings, scope, byItself }) {
      const { model } = get();
      if (from.id !== model.id) return false;
      const change = (analysis: Analysis): Analysis => {
        if (analysis.locked) return analysis;
        const { keptFp, ...newSettings } = { ...analysis.settings, ...settings };
        const newScope = { ...analysis.scope, ...scope };
        if (scope?.dataSetId && !scope.dataSetUid) newScope.dataSetUid = caseUidOf(from, scope.dataSetId);
        const computed = {
          ...analysis,
          scope: newScope,
          settings: newSettings,
          data,
          engine,
          computedAt: new Date().toISOString(),
          provenance:
            besideOthers && !caseIds?.length
              ? analysis.provenance
              : provenanceBeside(
                  model,
                  analysisProvenance(from, { scope: newScope, engine }, caseIds),
                  besideOthers && analysis.computedAt ? analysis.provenance : undefined,
                ),
        };
        return byItself && isAnalysisStale(model, computed) ? analysis : computed;
      };
      const write = (update: StoreUpdate) => silentUpdate(update, { dirty: true });
      return edit(analysisId, change, byItself ? write : undefined);
    },
    updateAnalysisSettings(analysisId, settings) {
      const change = (analysis: Analysis) => {
        const isSame = Object.entries(settings).every(
          ([key, value]) => entryOf(analysis.settings, key) === value,
        );
        return isSame ? analysis : { ...analysis, settings: { ...analysis.settings, ...settings } };
      };
      // A number is stored with each of its digits, and a colour all along a drag.
      edit(analysisId, change, (update) =>
        mergingUpdate(`analysis ${analysisId} ${Object.keys(settings)}`, update),
      );
    },
    setAnalysesView(analysesView) {
      // Nothing that a running calculation reads.
      silentUpdate({ model: { ...get().model, analysesView } }, { dirty: true, whileCalculating: true });
    },
    setAnalysisLocked(analysisId, locked) {
      edit(analysisId, (analysis) => (!!analysis.locked === locked ? analysis : { ...analysis, locked }));
    },

    openAnalysis(openAnalysisId, view) {
      guardedUpdate(
        openAnalysisId
          ? {
              openAnalysisId,
              analysePage: null,
              workspace: 'analyses',
              pendingAnalysisView: view ?? null,
              analysisTab: 'results',
            }
          : { openAnalysisId: null, pendingAnalysisView: null, analysisTab: 'results' },
      );
    },
    clearPendingAnalysisView() {
      guardedUpdate({ pendingAnalysisView: null });
    },
    openAnalysisWindow(id) {
      const { analysisWindows } = get();
      if (analysisWindows.some((window) => window.id === id)) return;
      guardedUpdate({
        analysisWindows: [...analysisWindows.filter(({ pinned }) => pinned), { id, pinned: false }],
      });
    },
    closeAnalysisWindow(id) {
      editWindow(id, () => []);
    },
    toggleAnalysisWindowPin(id) {
      editWindow(id, (window) => [{ ...window, pinned: !window.pinned }]);
    },
    setAnalysisWindowPos(id, pos) {
      editWindow(id, (window) => [{ ...window, pos }]);
    },
    openAnalysePage(networkId, tab = 'results') {
      guardedUpdate({
        analysePage: networkId ? { networkId, tab } : null,
        openAnalysisId: null,
        workspace: 'analyses',
      });
    },
    analyseConstruct(constructId) {
      const networkId = get().model.constructs?.find(({ id }) => id === constructId)?.network;
      if (!networkId) return;
      get().openAnalysePage(networkId);
      guardedUpdate({ analyseRequest: networkId });
    },
    clearAnalyseRequest() {
      guardedUpdate({ analyseRequest: null });
    },
    setAnalysisTab(analysisTab) {
      guardedUpdate({ analysisTab });
    },
    setOwnedNetworkShown(ownedNetworkShown) {
      guardedUpdate({ ownedNetworkShown });
    },
  };
}

/** "Risk" gives "Risk (copy)", and both then give "Risk (copy 2)". */
function copyTitle(title: string, analyses: Analysis[]): string {
  const base = title.replace(/ \(copy(?: \d+)?\)$/i, '').trim() || 'Analysis';
  const taken = new Set(analyses.map((analysis) => analysis.title));
  let candidate = `${base} (copy)`;
  for (let n = 2; taken.has(candidate); n++) candidate = `${base} (copy ${n})`;
  return candidate;
}
