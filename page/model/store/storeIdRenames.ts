import type { Case, Model } from '../../../common/document/documentTypes';
import { renameKey, renameNetworkId } from '../networks/idRenames';
import { ENGINE_MODES, parkingKey } from './engineModes';
import type { StoreState } from './storeState';

/** What the store keeps beside the model of a network that gets another id; spread it into the rename's update. */
export function renamedNetworkState(state: StoreState, from: string, to: string): Partial<StoreState> {
  const renamed = <T extends string | null>(id: T) => (id === from ? (to as T) : id);
  const byNetwork = <T>(map: T) => renameKey(map, from, to);
  const pinnedCards = state.pinnedCards.map((card) =>
    card.networkId === from ? { ...card, networkId: to, key: `${card.kind}:${to}:${card.nodeId}` } : card,
  );
  const pinnedModelCards = state.pinnedModelCards.map((card) =>
    card.networkId === from ? { ...card, networkId: to, key: `mc:${card.card}:${to}` } : card,
  );
  const cards = [...state.pinnedCards, ...state.pinnedModelCards];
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
    ...keptResultsRenamed(state, from, to),
  };
}

/** Kept results name networks as the cases of a model file do, so the model's own rename serves them. */
function keptResultsRenamed(state: StoreState, from: string, to: string): Partial<StoreState> {
  const { resultSnapshots, resultSigs, snapshotFp, engineResultCache } = state;
  const remembered = Object.entries(resultSnapshots).map(([id, results]) => {
    const { fp, context } = snapshotFp[id] ?? {};
    return caseOf(id, { kept: { results, fp, context, obs: resultSigs[id] } });
  });
  const model: Model = { networks: [], dataSets: [caseOf('', engineResultCache), ...remembered] };
  const [parked, ...renamed] = renameNetworkId(model, from, to).dataSets;
  const kept = renamed.map(({ id, engineResults }) => [id, engineResults!.kept as Kept] as const);
  return {
    engineResultCache: parked.engineResults as StoreState['engineResultCache'],
    resultSnapshots: Object.fromEntries(kept.map(([id, { results }]) => [id, results])),
    resultSigs: Object.fromEntries(kept.map(([id, { obs }]) => [id, obs])),
    snapshotFp: Object.fromEntries(
      kept.map(([id, { fp, context }]) => [id, { ...snapshotFp[id], fp, context }]),
    ),
  };
}

type Kept = StoreState['engineResultCache'][string];

function caseOf(id: string, engineResults: Case['engineResults']): Case {
  return { id, observations: [], results: [], engineResults };
}

/** The same for a case that gets another id. */
export function renamedCaseState(state: StoreState, from: string, to: string): Partial<StoreState> {
  const byCase = <T>(map: T) => renameKey(map, from, to);
  const renamed = (id: string) => (id === from ? to : id);
  return {
    activeCaseId: renamed(state.activeCaseId),
    shownCaseIds: state.shownCaseIds.map(renamed),
    hiddenCols: state.hiddenCols.map(renamed),
    caseCalcErrors: byCase(state.caseCalcErrors),
    resultSnapshots: byCase(state.resultSnapshots),
    resultSigs: byCase(state.resultSigs),
    snapshotFp: byCase(state.snapshotFp),
    engineResultCache: ENGINE_MODES.reduce(
      (cache, mode) => renameKey(cache, parkingKey(from, mode), parkingKey(to, mode)),
      state.engineResultCache,
    ),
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
