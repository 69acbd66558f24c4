import type { Case, DbnSettings, Model, Network, NetworkKind } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import type { DbnResult, DbnResultEntry } from '../../../common/document/resultTypes';
import { tableReaders } from '../dataTables/tableReaders';
import { ensureTimeTable } from '../document/timeTable';
import { type AnswerKeys, withAnswerKeys } from '../dynamic/answerKeys';
import { withoutSubgraph } from '../dynamic/dbnResult';
import { lagOf } from '../dynamic/lagRules';
import { unrolledViewsOf } from '../dynamic/writeOutNetworks';
import { withMembers } from '../networkEdits/editedNodes';
import { withoutCauses } from '../networkEdits/findings';
import { clearDownstreamResults } from '../store/invalidation';
import type { StoreTools } from '../store/storeActions';
import { networkById, withNetwork } from '../store/storeModelHelpers';
import type { StoreState } from '../store/storeState';
import { shownAlone } from './generatedNetworkEdits';
import { withoutNetworksAndTheirs } from './removedNetworks';

/** The cases whose readers were calculated together with the answer; their results stay. */
export interface AnswerOptions {
  keepReaders?: string[];
}

export interface CaseAnswer {
  result: DbnResult;
  key: string;
  version?: string | number;
}

export interface DynamicNetworkActions {
  /**
   * Stores a dynamic network's answer, or removes it; what reads the network then needs calculating. Answers
   * false when it was refused, as does `setDbnCaseResults`.
   */
  setDbnResult(
    networkId: string,
    result: DbnResult | null | undefined,
    key?: string,
    options?: AnswerOptions,
  ): boolean;
  /** By case id; answers of other cases stay. */
  setDbnCaseResults(networkId: string, answers: Record<string, CaseAnswer>, options?: AnswerOptions): boolean;
  /** For answers that are current although what they were calculated for now reads differently. */
  rekeyDbnAnswers(keys: AnswerKeys): void;
  /** From 0. */
  setDbnStepIndex(networkId: string, step: number): void;
  setDbnView(networkId: string, view: string): void;
  setDbnCalculating(networkId: string | null): void;
  /** Members given as undefined are removed. */
  setDbnSettings(networkId: string, settings: Partial<DbnSettings>): void;
  /** Removes what was written out from the network. */
  retractUnrolled(networkId: string): void;
  /** Removes the dynamic view of a time series and goes back to the series. */
  backToSeries(networkId: string): void;
  /** Refused for a dynamic network that reads earlier steps, which no other kind has. */
  setNetworkKind(networkId: string, kind: NetworkKind | 'standard'): void;
  openExportFitted(networkId: string | null): void;
  openRollUp(networkIds?: string[] | null): void;
  openMatrixModel(request: StoreState['matrixModelFor']): void;
}

export function dynamicNetworkActions({ get, guardedUpdate }: StoreTools): DynamicNetworkActions {
  return {
    setDbnResult(networkId, result, key = '', { keepReaders } = {}) {
      const { model, dbnResults } = get();
      const network = networkById(model, networkId);
      if (!network) return false;
      if (!result && !network.dbnResult && !network.dbnCaseResults && !dbnResults[networkId]) return true;
      const at = Date.now();
      const { [networkId]: _before, ...others } = dbnResults;
      const answered = withNetwork(model, networkId, ({ dbnResult, dbnCaseResults, ...network }) =>
        result ? { ...network, dbnResult: { result: withoutSubgraph(result), key, at } } : network,
      );
      const outdated = keepReaders && caseIdsExcept(model.dataSets, keepReaders);
      const versions = result ? Object.fromEntries((keepReaders ?? []).map((id) => [id, at])) : {};
      return guardedUpdate({
        model: withReaderVersions(withoutReaderResults(answered, networkId, outdated), networkId, versions),
        dbnResults: result ? { ...others, [networkId]: { result, key, at } } : others,
      });
    },
    setDbnCaseResults(networkId, answers, { keepReaders = [] } = {}) {
      const { model, dbnResults, activeCaseId } = get();
      const network = networkById(model, networkId);
      const caseIds = Object.keys(answers);
      if (!network || !caseIds.length) return false;
      const now = Date.now();
      const full = caseIds.map((id, i) => [id, { ...answers[id], at: now + i }] as const);
      const stored: Record<string, DbnResultEntry> = {
        ...network.dbnCaseResults,
        ...Object.fromEntries(
          full.map(([id, entry]) => [id, { ...entry, result: withoutSubgraph(entry.result) }]),
        ),
      };
      const shown = stored[activeCaseId] ? activeCaseId : caseIds[0];
      const { result, key, at } = stored[shown];
      const answered = withNetwork(model, networkId, (each) => ({
        ...each,
        dbnCaseResults: stored,
        dbnResult: { result, key, at },
      }));
      const kept = full.filter(([id]) => keepReaders.includes(id));
      return guardedUpdate({
        model: withReaderVersions(
          withoutReaderResults(
            answered,
            networkId,
            new Set(caseIds.filter((id) => !keepReaders.includes(id))),
          ),
          networkId,
          Object.fromEntries(kept.map(([id, entry]) => [id, entry.at])),
        ),
        dbnResults: { ...dbnResults, [networkId]: { result: answers[shown]?.result ?? result, key, at } },
      });
    },
    rekeyDbnAnswers(keys) {
      const state = get();
      const rekeyed = withAnswerKeys(state, keys);
      if (rekeyed.model !== state.model) guardedUpdate(rekeyed);
      else if (rekeyed.dbnResults !== state.dbnResults) guardedUpdate({ dbnResults: rekeyed.dbnResults });
    },
    setDbnStepIndex(networkId, step) {
      const index = Math.max(0, Math.floor(step) || 0);
      guardedUpdate(({ dbnStepIndex }) => ({ dbnStepIndex: { ...dbnStepIndex, [networkId]: index } }));
    },
    setDbnView(networkId, view) {
      guardedUpdate(({ dbnView }) => ({ dbnView: { ...dbnView, [networkId]: view } }));
    },
    setDbnCalculating(dbnCalculating) {
      guardedUpdate({ dbnCalculating });
    },
    setDbnSettings(networkId, settings) {
      const { model } = get();
      const changed = withNetwork(model, networkId, (network) => ({
        ...network,
        dbn: withMembers(network.dbn ?? {}, settings),
      }));
      if (changed !== model) guardedUpdate({ model: changed, dirty: true });
    },
    retractUnrolled(networkId) {
      const { model, activeNetworkId } = get();
      const views = new Set(unrolledViewsOf(model, networkId).map(({ id }) => id));
      if (!views.size) return;
      guardedUpdate({
        model: withoutNetworksAndTheirs(model, views),
        dirty: true,
        ...shownAlone(views.has(activeNetworkId) ? networkId : activeNetworkId),
      });
    },
    backToSeries(networkId) {
      const { model, activeNetworkId } = get();
      const view = networkById(model, networkId);
      if (!view?.seriesViewOf) return;
      const without = withoutSeriesView(model, view);
      const shown = networkById(without, view.seriesViewOf.network) ?? without.networks[0];
      guardedUpdate({ model: without, ...shownAlone(shown?.id ?? activeNetworkId) });
    },
    setNetworkKind(networkId, kind) {
      const { model } = get();
      const network = networkById(model, networkId);
      if (!network || (network.kind ?? 'standard') === kind) return;
      if (isDynamicNetwork(network) && network.links.some((link) => lagOf(link) > 0)) return;
      const before = network.kind === 'causal' ? withoutCauses(model, networkId) : model;
      const changed = withNetwork(before, networkId, ({ kind: _before, ...rest }) =>
        kind === 'standard' ? rest : { ...rest, kind },
      );
      // A dynamic network is calculated in another way, and so is what it feeds.
      const dynamic = kind === 'dynamic' ? ensureTimeTable(changed, networkId) : changed;
      const otherwise = kind === 'dynamic' || isDynamicNetwork(network);
      guardedUpdate({ model: otherwise ? clearDownstreamResults(dynamic, networkId) : dynamic });
    },
    openExportFitted(exportFittedFor) {
      guardedUpdate({ exportFittedFor });
    },
    openRollUp(networkIds) {
      guardedUpdate({ rollUpFor: networkIds?.length ? networkIds : null });
    },
    openMatrixModel(matrixModelFor) {
      guardedUpdate({ matrixModelFor });
    },
  };
}

function caseIdsExcept(dataSets: Case[], kept: string[]): ReadonlySet<string> {
  return new Set(dataSets.map(({ id }) => id).filter((id) => !kept.includes(id)));
}

/** Without the results that rest on an earlier answer of the network, in every case or only in some. */
function withoutReaderResults(model: Model, networkId: string, caseIds?: ReadonlySet<string>): Model {
  const isRead = model.links?.some(({ sourceNetwork }) => sourceNetwork === networkId);
  return isRead ? clearDownstreamResults(model, networkId, caseIds) : model;
}

/** Notes with which answer of the network a case's readers were calculated; `versions` by case id. */
function withReaderVersions(model: Model, networkId: string, versions: Record<string, number>): Model {
  if (!Object.keys(versions).length) return model;
  const dataSets = model.dataSets.map((each) =>
    versions[each.id] === undefined
      ? each
      : { ...each, dbnVersions: { ...each.dbnVersions, [networkId]: versions[each.id] } },
  );
  return { ...model, dataSets };
}

/** With the view go what was written out from it and its time table, unless others read that too. */
function withoutSeriesView(model: Model, { id, dbn }: Network): Model {
  const gone = new Set([id, ...unrolledViewsOf(model, id).map((each) => each.id)]);
  const without = withoutNetworksAndTheirs(model, gone);
  const tableId = dbn?.tableId;
  if (!tableId || tableReaders(without, tableId).length) return without;
  return { ...without, dataTables: without.dataTables?.filter((table) => table.id !== tableId) };
}
