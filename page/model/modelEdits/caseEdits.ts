import type { Case, Model, Network } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { newUuid } from '../../../common/document/ids';
import { changeInSteps } from '../document/changePlaces';
import { caseById } from '../document/modelLookUps';
import { uniqueName } from '../document/uniqueNames';
import { withoutNetworksInModel } from '../dynamic/derivedViews';
import { renameCaseId } from '../networks/idRenames';
import { ownCases } from '../networks/ownedNetworks';
import type { StoreTools } from '../store/storeActions';
import { renamedCaseState } from '../store/storeIdRenames';
import type { StoreState } from '../store/storeState';

/** A case's id is also its name; what refers to a case follows when it is renamed. */
export interface CaseActions {
  setActiveCase(caseId: string): void;
  /** Answers the new case's id, as does `cloneCase`; "" when it was refused. */
  addCase(name?: string): string;
  /** The copy has the findings of the case, without its do() settings and results. */
  cloneCase(caseId: string): string;
  /** A model always keeps a case. */
  deleteCase(caseId: string): void;
  renameCase(caseId: string, name: string): void;
  reassignAnalysisCase(analysisId: string, caseId: string): void;
  reorderCase(caseId: string, index: number): void;
  /** Do() settings stay, and so do the data of learning networks, which are the same in every case. */
  clearCase(caseId: string): void;
  /** Shows the case beside the others shown, or no longer. */
  toggleShownCase(caseId: string): void;
}

export function caseActions({ get, guardedUpdate }: StoreTools): CaseActions {
  function insert(added: Case, place: number): string {
    const { model } = get();
    const dataSets = model.dataSets.toSpliced(place, 0, added);
    return guardedUpdate({ model: { ...model, dataSets }, activeCaseId: added.id }) ? added.id : '';
  }

  return {
    setActiveCase(caseId) {
      const { model, dbnResults } = get();
      if (caseById(model, caseId)) guardedUpdate(activeCaseState(model, caseId, dbnResults));
    },
    addCase(name = '') {
      const { dataSets } = get().model;
      const id = uniqueName(name.trim() || `Case ${dataSets.length + 1}`, idsOf(dataSets));
      return insert({ id, uid: newUuid(), observations: [], results: [] }, dataSets.length);
    },
    cloneCase(caseId) {
      const { dataSets } = get().model;
      const original = caseById(get().model, caseId);
      if (!original) return '';
      const copy: Case = {
        id: uniqueName(`${caseId} (copy)`, idsOf(dataSets)),
        uid: newUuid(),
        observations: structuredClone(original.observations),
        results: [],
      };
      return insert(copy, dataSets.indexOf(original) + 1);
    },
    deleteCase(caseId) {
      const state = get();
      const { model, activeCaseId } = state;
      const position = model.dataSets.findIndex(({ id }) => id === caseId);
      const without = withoutCase(model, caseId);
      if (position < 0 || !ownCases(without).length) return;
      const next = without.dataSets[position] ?? without.dataSets.at(-1)!;
      const { [caseId]: _error, ...caseCalcErrors } = state.caseCalcErrors;
      guardedUpdate({
        model: without,
        caseCalcErrors,
        shownCaseIds: state.shownCaseIds.filter((id) => id !== caseId),
        hiddenCols: state.hiddenCols.filter((id) => id !== caseId),
        ...(activeCaseId === caseId && activeCaseState(without, next.id, state.dbnResults)),
      });
    },
    renameCase(caseId, name) {
      const state = get();
      const wanted = name.trim();
      if (!wanted || !caseById(state.model, caseId)) return;
      const others = idsOf(state.model.dataSets).filter((id) => id !== caseId);
      const id = uniqueName(wanted, others);
      if (id === caseId) return;
      guardedUpdate({ ...renamedCaseState(state, caseId, id), model: renameCaseId(state.model, caseId, id) });
    },
    reassignAnalysisCase(analysisId, caseId) {
      const { model } = get();
      const each = caseById(model, caseId);
      if (!each || !model.analyses?.some(({ id }) => id === analysisId)) return;
      const analyses = model.analyses.map((analysis) =>
        analysis.id === analysisId
          ? {
              ...analysis,
              scope: { ...analysis.scope, dataSetId: caseId, dataSetUid: each.uid },
              settings: { ...analysis.settings, dataSetId: caseId },
            }
          : analysis,
      );
      guardedUpdate({ model: { ...model, analyses } });
    },
    reorderCase(caseId, index) {
      const { model } = get();
      const from = model.dataSets.findIndex(({ id }) => id === caseId);
      const to = Math.min(Math.max(index, 0), model.dataSets.length - 1);
      if (from < 0 || to === from) return;
      const dataSets = model.dataSets.toSpliced(from, 1).toSpliced(to, 0, model.dataSets[from]);
      guardedUpdate({ model: { ...model, dataSets } });
    },
    clearCase(caseId) {
      const { model } = get();
      if (!caseById(model, caseId)) return;
      const learned = (model.constructs ?? []).flatMap(({ network, data = [] }) => (network ? data : []));
      const dataSets = model.dataSets.map((each) =>
        each.id === caseId ? { ...withoutResults(each), observations: learned } : each,
      );
      guardedUpdate({ model: { ...model, dataSets } });
    },
    toggleShownCase(caseId) {
      const { model, shownCaseIds, activeCaseId } = get();
      const shown = shownCaseIds.length ? shownCaseIds : [activeCaseId];
      const ids = idsOf(model.dataSets).filter((id) => shown.includes(id) !== (id === caseId));
      // The active case alone is what shows without a choice, and then follows the user to another case.
      const isActiveAlone = ids.length === 1 && ids[0] === activeCaseId;
      guardedUpdate({ shownCaseIds: isActiveAlone ? [] : ids });
    },
  };
}

function idsOf(dataSets: Case[]) {
  return dataSets.map(({ id }) => id);
}

/** Dynamic networks that were calculated for each case show the answer of the active one. */
function activeCaseState(
  { networks }: Model,
  caseId: string,
  dbnResults: StoreState['dbnResults'],
): Pick<StoreState, 'activeCaseId' | 'dbnResults'> {
  const answers = networks.flatMap(({ id, dbnCaseResults }) => {
    const answer = entryOf(dbnCaseResults, caseId);
    return answer ? [[id, { result: answer.result, key: answer.key, at: answer.at }] as const] : [];
  });
  return {
    activeCaseId: caseId,
    dbnResults: answers.length ? { ...dbnResults, ...Object.fromEntries(answers) } : dbnResults,
  };
}

/** A later case of the same name must not find answers, nor is it what charts show and entries are compared with. */
function withoutCase(model: Model, caseId: string): Model {
  const without = changeInSteps(model, [
    [['networks.*.entryValidation.referenceCase'], (id) => (id === caseId ? undefined : id)],
    [
      ['networks.*.nodes.*.chart.cases'],
      (ids) => ((ids as string[]).includes(caseId) ? (ids as string[]).filter((id) => id !== caseId) : ids),
    ],
    [
      ['networks.*.dbnCaseResults'],
      (answers) => {
        const { [caseId]: answer, ...others } = answers as NonNullable<Network['dbnCaseResults']>;
        return answer ? others : answers;
      },
    ],
  ]);
  // What an analysis generated for this case alone goes with it.
  const uid = caseById(model, caseId)?.uid ?? caseId;
  const own = model.networks.filter(
    ({ derivedFrom }) => derivedFrom?.cases?.length && derivedFrom.cases.every((each) => each === uid),
  );
  return withoutNetworksInModel(
    { ...without, dataSets: model.dataSets.filter(({ id }) => id !== caseId) },
    new Set(own.map(({ id }) => id)),
  );
}

export function withoutResults({ engine, ess, diagnostics, arcStrengths, ...rest }: Case): Case {
  return { ...rest, results: [] };
}
