import type { DbnSettings, Model, NetworkKind } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import type { DbnResult, DbnResultEntry } from '../../../common/document/resultTypes';
import { basesIn, basisOf, fitsBasis } from '../basis/basis';
import { basisOfAnswer } from '../basis/resultBases';
import { caseById, networkById, withNetwork } from '../document/modelLookUps';
import { ensureTimeTable } from '../document/timeTable';
import { withoutSubgraph } from '../dynamic/dbnResult';
import { lagOf } from '../dynamic/lagRules';
import { unrolledViewsOf } from '../dynamic/writeOutNetworks';
import { withMembers } from '../networkEdits/editedNodes';
import { withoutCauses } from '../networkEdits/findings';
import type { Draft } from '../store/drafts';
import type { StoreTools } from '../store/storeActions';
import { activeOrFirstCaseId } from '../store/storeModelHelpers';
import { shownAlone } from './generatedNetworkEdits';
import { withoutNetworksAndTheirs, withoutSeriesView } from './removedNetworks';

interface CaseAnswer {
  result: DbnResult;
  key: string;
  /** What it was calculated from; absent: the model as it is. */
  basis?: string;
  version?: string | number;
}

export interface DynamicNetworkActions {
  /**
   * Stores a dynamic network's answer for the active case and all others that it fits or that have none of their own;
   * false when it was refused, as in the next.
   */
  setDbnResult(networkId: string, result: DbnResult, key?: string, basis?: string): boolean;
  /** By case id; answers of other cases stay. */
  setDbnCaseResults(networkId: string, answers: Record<string, CaseAnswer>): boolean;
  /** From 0. */
  setDbnStepIndex(networkId: string, step: number): void;
  setDbnView(networkId: string, view: string): void;
  setDbnCalculating(networkId: string | null): void;
  /** Members given as undefined are removed. */
  /** `draft`: the edited table that they were read from. */
  setDbnSettings(networkId: string, settings: Partial<DbnSettings>, draft?: Draft): void;
  /** Removes what was written out from the network. */
  retractUnrolled(networkId: string): void;
  /** Removes the dynamic view of a time series and goes back to the series. */
  backToSeries(networkId: string): void;
  /** Refused for a dynamic network that reads earlier steps, which no other kind has. */
  setNetworkKind(networkId: string, kind: NetworkKind | 'standard'): void;
}

export function dynamicNetworkActions({
  get,
  guardedUpdate,
  generatedUpdate,
  silentUpdate,
  lastingUpdate,
}: StoreTools): DynamicNetworkActions {
  return {
    setDbnResult(networkId, result, key = '', basis) {
      const { model, dbnResults, activeCaseId } = get();
      if (!networkById(model, networkId)) return false;
      const caseId = activeOrFirstCaseId(model, activeCaseId);
      const answer = storedAnswer(model, networkId, caseId, { result, key, basis });
      return silentUpdate(
        {
          model: withAnswer(model, networkId, caseId, answer),
          dbnResults: { ...dbnResults, [networkId]: answer },
        },
        { dirty: 'asBefore' },
      );
    },
    setDbnCaseResults(networkId, answers) {
      const { model, dbnResults, activeCaseId } = get();
      const caseIds = Object.keys(answers);
      if (!networkById(model, networkId) || !caseIds.length) return false;
      const given = storedCaseAnswers(model, networkId, answers);
      const answered = withCaseAnswers(model, networkId, given, activeCaseId);
      const shown = entryOf(given, activeCaseId) ?? networkById(answered, networkId)!.dbnResult!;
      return silentUpdate(
        { model: answered, dbnResults: { ...dbnResults, [networkId]: shown } },
        { dirty: 'asBefore' },
      );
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
    setDbnSettings(networkId, settings, storedDraft) {
      const { model } = get();
      const change = (each: Model) =>
        withNetwork(each, networkId, (network) => ({
          ...network,
          dbn: withMembers(network.dbn ?? {}, settings),
        }));
      if (!networkById(model, networkId)) return;
      // What a chart shows is no edit; what was typed for the steps ahead is.
      const isView = 'overTimeNodes' in settings || 'overlayNodes' in settings;
      if (isView) lastingUpdate(change, { whileCalculating: true });
      else generatedUpdate({ model: change(model), storedDraft });
    },
    retractUnrolled(networkId) {
      const { model, activeNetworkId } = get();
      const views = new Set(unrolledViewsOf(model, networkId).map(({ id }) => id));
      if (!views.size) return;
      const shown = shownAlone(views.has(activeNetworkId) ? networkId : activeNetworkId);
      generatedUpdate({ model: withoutNetworksAndTheirs(model, views), ...shown });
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
      // With its way through time a network would count as dynamic in its file.
      const changed = withNetwork(before, networkId, ({ kind: _before, dbn, ...rest }) =>
        kind === 'standard' ? rest : { ...rest, ...(kind === 'dynamic' && dbn && { dbn }), kind },
      );
      const dynamic = kind === 'dynamic' ? ensureTimeTable(changed, networkId) : changed;
      guardedUpdate({ model: dynamic, why: [[networkId, 'Network kind']] });
    },
  };
}

/** The answer as it is stored. */
export function storedAnswer(
  model: Model,
  networkId: string,
  caseId: string,
  { basis = basisOf(model, caseId, networkId), ...answer }: CaseAnswer,
  at = Date.now(),
): DbnResultEntry {
  return { ...answer, at, ...(basis && { basis: basisOfAnswer(answer.result, basis) }) };
}

/** The same by case. Each gets a time of its own, which tells it from the others. */
export function storedCaseAnswers(
  model: Model,
  networkId: string,
  answers: Record<string, CaseAnswer>,
): Record<string, DbnResultEntry> {
  const now = Date.now();
  return Object.fromEntries(
    Object.entries(answers).map(([id, answer], i) => [
      id,
      storedAnswer(model, networkId, id, answer, now + i),
    ]),
  );
}

/** The model with an answer for the case and all others that it fits or that have none of their own. */
export function withAnswer(model: Model, networkId: string, caseId: string, answer: DbnResultEntry): Model {
  const stored = reduced(answer);
  return withNetwork(model, networkId, ({ dbnCaseResults: others, ...rest }) => ({
    ...rest,
    ...(others && {
      dbnCaseResults: { ...withoutFitting(model, networkId, others, stored), [caseId]: stored },
    }),
    dbnResult: stored,
  }));
}

/** The model with an answer for each of these cases; those of other cases stay. */
export function withCaseAnswers(
  model: Model,
  networkId: string,
  answers: Record<string, DbnResultEntry>,
  activeCaseId: string,
): Model {
  const caseIds = Object.keys(answers);
  return withNetwork(model, networkId, (network) => {
    const stored: Record<string, DbnResultEntry> = {
      ...network.dbnCaseResults,
      ...Object.fromEntries(caseIds.map((id) => [id, reduced(answers[id])])),
    };
    return {
      ...network,
      dbnCaseResults: stored,
      dbnResult: entryOf(stored, activeCaseId) ?? entryOf(stored, caseIds[0]),
    };
  });
}

/** As the model keeps it. */
function reduced({ result, ...answer }: DbnResultEntry): DbnResultEntry {
  return { ...answer, result: withoutSubgraph(result) };
}

/** The answers that were calculated for other cases, but for those that the new one serves as well. */
function withoutFitting(
  model: Model,
  networkId: string,
  answers: Record<string, DbnResultEntry>,
  { basis }: DbnResultEntry,
): Record<string, DbnResultEntry> {
  return Object.fromEntries(
    Object.entries(answers).filter(([id]) => {
      const each = caseById(model, id);
      return each && !fitsBasis(basis, entryOf(basesIn(model, each), networkId));
    }),
  );
}
