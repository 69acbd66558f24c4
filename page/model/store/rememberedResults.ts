import type { Model, Network } from '../../../common/document/documentTypes';
import type { NodeResult, ResultValue } from '../../../common/document/resultTypes';
import { networkHasResults } from '../cases/caseCalcStatus';
import { findObservationEntry } from '../cases/observationIndex';
import { upstreamNetworks } from '../networks/networkOrder';
import { calculationContext } from './calculationContext';
import { type EngineMode, engineModeOf } from './engineModes';
import {
  calculationInputs,
  type FingerprintsByNetwork,
  networkFingerprint,
  observationFingerprint,
} from './fingerprints';
import type { StoreTools } from './storeActions';
import { caseById, networkById } from './storeModelHelpers';
import type { StoreState } from './storeState';

/** What a case's remembered results were calculated from, beside its findings. */
export interface RememberedInputs {
  fp: FingerprintsByNetwork;
  context: string;
  mode: EngineMode;
}

type Remembered = Pick<StoreState, 'resultSnapshots' | 'resultSigs' | 'snapshotFp' | 'particle'>;

/**
 * Brings back the results of a case's last calculation for the networks that are again as they were then,
 * sources before the networks they feed. For a change of findings, which has cleared them.
 */
export function restoreRememberedResults(
  model: Model,
  caseId: string,
  { resultSnapshots, resultSigs, snapshotFp, particle }: Remembered,
): Model {
  const snapshot = resultSnapshots[caseId];
  const obs = resultSigs[caseId];
  const remembered = snapshotFp[caseId];
  const each = caseById(model, caseId);
  if (!each || !snapshot?.length || !obs || !remembered) return model;

  let results = each.results ?? [];
  if (
    remembered.context === calculationContext(model, caseId) &&
    remembered.mode === engineModeOf(model, particle)
  ) {
    const complete = new Set(
      model.networks.filter((network) => networkHasResults(network, each)).map(({ id }) => id),
    );
    let open = model.networks.filter(
      (network) =>
        !complete.has(network.id) &&
        obs[network.id] === observationFingerprint(model, caseId, network.id) &&
        remembered.fp[network.id] === networkFingerprint(network),
    );
    for (let before = -1; before !== open.length; ) {
      before = open.length;
      open = open.filter((network) => {
        if (upstreamNetworks(model, network.id).some((id) => !complete.has(id))) return true;
        const belongs = resultsOf(network);
        const back = snapshot.filter(belongs);
        if (back.length) results = [...results.filter((result) => !belongs(result)), ...back];
        complete.add(network.id);
        return false;
      });
    }
  }
  const { arcStrengths, ...rest } = each;
  if (results === each.results && !arcStrengths) return model;
  return {
    ...model,
    dataSets: model.dataSets.map((other) => (other === each ? { ...rest, results } : other)),
  };
}

/** A result without a network, from an older file, belongs to every network that has the node. */
function resultsOf(network: Network) {
  const nodes = new Set(network.nodes.map(({ id }) => id));
  return (result: NodeResult) => (result.network ? result.network === network.id : nodes.has(result.node));
}

export interface ResultActions {
  /** Keeps the results of calculated cases, for when the findings change and change back. */
  rememberCalcSnapshot(caseIds: string[]): void;
  /** The remembered result of a node of the active network, shown while it has no current one. */
  staleResultFor(nodeId: string, caseId?: string): NodeResult | null;
  staleMarginalsFor(nodeId: string, caseId?: string): ResultValue[] | null;
  /** The current values of a node of the active network. */
  marginalsFor(nodeId: string, caseId?: string): ResultValue[] | null;
  nodeResultFor(networkId: string, nodeId: string, caseId?: string): NodeResult | null;
}

export function resultActions({ get, guardedUpdate }: StoreTools): ResultActions {
  const staleResultFor: ResultActions['staleResultFor'] = (nodeId, caseId = get().activeCaseId) => {
    const { model, activeNetworkId, resultSnapshots, snapshotFp } = get();
    const network = networkById(model, activeNetworkId);
    if (!network || snapshotFp[caseId]?.fp[network.id] !== networkFingerprint(network)) return null;
    const result = findObservationEntry(resultSnapshots[caseId], network.id, nodeId);
    return result?.resultValues ? result : null;
  };
  const nodeResultFor: ResultActions['nodeResultFor'] = (networkId, nodeId, caseId = get().activeCaseId) =>
    findObservationEntry(caseById(get().model, caseId)?.results, networkId, nodeId) ?? null;

  return {
    rememberCalcSnapshot(caseIds) {
      const { model, particle, resultSnapshots, resultSigs, snapshotFp } = get();
      const snapshots = { ...resultSnapshots };
      const sigs = { ...resultSigs };
      const inputs = { ...snapshotFp };
      for (const id of caseIds) {
        const each = caseById(model, id);
        if (!each) continue;
        const networks = model.networks.filter((network) => networkHasResults(network, each));
        const { fp, obs } = calculationInputs(model, id, networks);
        snapshots[id] = each.results ?? [];
        sigs[id] = obs;
        inputs[id] = { fp, context: calculationContext(model, id), mode: engineModeOf(model, particle) };
      }
      guardedUpdate({ resultSnapshots: snapshots, resultSigs: sigs, snapshotFp: inputs });
    },
    staleResultFor,
    staleMarginalsFor: (nodeId, caseId) => staleResultFor(nodeId, caseId)?.resultValues ?? null,
    marginalsFor: (nodeId, caseId) =>
      nodeResultFor(get().activeNetworkId, nodeId, caseId)?.resultValues ?? null,
    nodeResultFor,
  };
}
