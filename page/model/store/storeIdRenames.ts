/*
 * Works out the store fields that name a network or a case by its id, for when that id changes.
 * Nothing is written here: the exported functions read one state and answer a part of the next,
 * which has to go into the same update as the renamed model, or the store would keep ids that the
 * model no longer has. Ids occur as plain values, as map keys and inside composed keys, and each
 * form is replaced in its own way.
 */
import { entryOf } from '../../../common/document/entryOf';
import type { RememberedResults } from '../basis/currentResults';
import type { RememberedFigures } from '../basis/ownFigures';
import { renameKey } from '../networks/idRenames';
import { renamedDrafts } from './drafts';
import type { StoreState } from './storeState';

/** What the store keeps beside the model of a network that gets another id; spread it into the rename's update. */
export function renamedNetworkState(state: StoreState, from: string, to: string): Partial<StoreState> {
  const renamed = <T extends string | null>(id: T) => (id === from ? (to as T) : id);
  const byNetwork = <T>(map: T) => renameKey(map, from, to);
  // The key is built from the network id, so both change together: "chart:road:slip" becomes
  // "chart:street:slip" when road is renamed to street.
  const pinnedCards = state.pinnedCards.map((card) =>
    card.networkId === from ? { ...card, networkId: to, key: `${card.kind}:${to}:${card.nodeId}` } : card,
  );
  const pinnedModelCards = state.pinnedModelCards.map((card) =>
    card.networkId === from ? { ...card, networkId: to, key: `mc:${card.card}:${to}` } : card,
  );
  const cards = [...state.pinnedCards, ...state.pinnedModelCards];
  // Positions are kept by card key and have to follow the new keys. Old and new cards are matched
  // by index, so both lists must join node cards and model cards in the same order.
  const cardPositions = [...pinnedCards, ...pinnedModelCards].reduce(
    (positions, { key }, i) => renameKey(positions, cards[i].key, key),
    state.cardPositions,
  );
  return {
    activeNetworkId: renamed(state.activeNetworkId),
    modLog: byNetwork(state.modLog),
    netViewports: byNetwork(state.netViewports),
    dbnResults: byNetwork(state.dbnResults),
    dbnStepIndex: byNetwork(state.dbnStepIndex),
    dbnView: byNetwork(state.dbnView),
    dbnCalculating: renamed(state.dbnCalculating),
    pinnedCards,
    pinnedModelCards,
    cardPositions,
    analysisWindows: state.analysisWindows.map((window) =>
      window.id === `net:${from}` ? { ...window, id: `net:${to}` } : window,
    ),
    analysePage: state.analysePage && {
      ...state.analysePage,
      networkId: renamed(state.analysePage.networkId),
    },
    ownedNetworkShown: renamed(state.ownedNetworkShown),
    settingsNetworkId: renamed(state.settingsNetworkId),
    elicitationFocus: state.elicitationFocus && {
      ...state.elicitationFocus,
      network: renamed(state.elicitationFocus.network),
    },
    refusedFinding: state.refusedFinding && {
      ...state.refusedFinding,
      network: renamed(state.refusedFinding.network),
    },
    drafts: renamedDrafts(state.drafts, (place) =>
      place.network === from ? { ...place, network: to } : place,
    ),
    remembered: rememberedRenamed(state.remembered, from, to),
  };
}

/** Results and answers do not rest on what a network is called. */
function rememberedRenamed(
  { results, answers }: RememberedFigures,
  from: string,
  to: string,
): RememberedFigures {
  const renamed = (kept: readonly RememberedResults[]) =>
    kept.map((own) => ({ ...own, results: own.results.map((result) => ({ ...result, network: to })) }));
  // The outer keys stay, as they do not stand for networks. Below each, the results get the new id
  // while still under the old one, and then the entry moves to the new key. Without an entry for
  // the network the map is passed on as it is.
  return {
    results: Object.fromEntries(
      Object.entries(results).map(([key, all]) => {
        const own = entryOf(all, from);
        return [key, own ? renameKey({ ...all, [from]: renamed(own) }, from, to) : all];
      }),
    ),
    answers: renameKey(answers, from, to),
  };
}

/** The same for a case that gets another id. */
export function renamedCaseState(state: StoreState, from: string, to: string): Partial<StoreState> {
  const byCase = <T>(map: T) => renameKey(map, from, to);
  // Other ids pass through and the order is kept: with A renamed to C, the shown cases A, B become
  // C, B.
  const renamed = (id: string) => (id === from ? to : id);
  return {
    activeCaseId: renamed(state.activeCaseId),
    shownCaseIds: state.shownCaseIds.map(renamed),
    hiddenCols: state.hiddenCols.map(renamed),
    caseCalcErrors: byCase(state.caseCalcErrors),
    refusedFinding: state.refusedFinding && {
      ...state.refusedFinding,
      dataSet: renamed(state.refusedFinding.dataSet),
    },
    lastAccuracyRun: state.lastAccuracyRun && {
      ...state.lastAccuracyRun,
      dataSetId: renamed(state.lastAccuracyRun.dataSetId),
    },
  };
}
