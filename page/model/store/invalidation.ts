import type { Case, Model, NetworkLink } from '../../../common/document/documentTypes';
import type { NodeResult } from '../../../common/document/resultTypes';
import type { NodeTable } from '../../../common/document/tableTypes';
import { downstreamNetworks } from '../networks/networkOrder';
import {
  appendModLog,
  type LogLine,
  type ModificationLog,
  modLogLinesFor,
  upstreamChangeLines,
} from './modificationLog';
import { networkById } from './storeModelHelpers';
import type { StoreState } from './storeState';

/** What an update carries when results no longer hold. */
export type InvalidationPatch = Pick<StoreState, 'model' | 'modLog' | 'caseCalcErrors'>;

/** An edit of the network: its results and those of the networks it feeds go, in every case. `model` is the edited one. */
export function invalidateNetwork(
  log: ModificationLog,
  model: Model,
  networkId: string,
  text: string,
): InvalidationPatch {
  return {
    model: clearDownstreamResults(model, networkId),
    modLog: appendModLog(log, modLogLinesFor(model, networkId, text)),
    caseCalcErrors: {},
  };
}

/** As `invalidateNetwork` for several networks, with one line for each network reached. */
export function invalidateNetworks(
  log: ModificationLog,
  model: Model,
  networkIds: string[],
  text: string,
): InvalidationPatch {
  const edited = new Set(networkIds);
  const lines = new Map<string, string>();
  for (const id of networkIds) {
    lines.set(id, text);
    for (const [reached, upstream] of upstreamChangeLines(model, id))
      if (!edited.has(reached)) lines.set(reached, upstream);
  }
  return {
    model: withoutResults(model, new Set([...edited, ...lines.keys()])),
    modLog: appendModLog(log, [...lines]),
    caseCalcErrors: {},
  };
}

/** For a change of links between networks or of settings that concern them all. */
export function invalidateAllNetworks(log: ModificationLog, model: Model, text: string): InvalidationPatch {
  const lines = model.networks.map(({ id }): LogLine => [id, text]);
  return {
    model: { ...model, dataSets: model.dataSets.map(withoutAnyResults) },
    modLog: appendModLog(log, lines),
    caseCalcErrors: {},
  };
}

/** For editors that may have written the same table again: then nothing is cleared or logged. */
export function invalidateIfTableChanged(
  state: Pick<StoreState, 'model' | 'modLog'>,
  model: Model,
  networkId: string,
  nodeId: string,
  text: string,
): Pick<StoreState, 'model'> & Partial<InvalidationPatch> {
  const signature = (of: Model) => {
    const node = networkById(of, networkId)?.nodes.find(({ id }) => id === nodeId);
    return tableSignature(node?.configuration.table);
  };
  return signature(state.model) === signature(model)
    ? { model }
    : invalidateNetwork(state.modLog, model, networkId, text);
}

/** What the engine reads of a table, as text. */
export function tableSignature(table: NodeTable | null | undefined): string {
  if (!table) return '';
  const { type, expressions, partitions, probabilities, cellRefs } = table;
  return JSON.stringify(
    type === 'Manual' && table.exprGenerated
      ? { type: 'Expression', expressions, partitions, cellRefs }
      : { type, expressions, partitions, probabilities, cellRefs },
  );
}

/** The model without the results of the network and of those it feeds, in every case or only in some. */
export function clearDownstreamResults(
  model: Model,
  networkId: string,
  caseIds?: ReadonlySet<string>,
): Model {
  return withoutResults(model, new Set([networkId, ...downstreamNetworks(model, networkId)]), caseIds);
}

/** The same in one case, for a change of its findings. */
export function clearCaseDownstreamResults(model: Model, networkId: string, caseId: string): Model {
  return clearDownstreamResults(model, networkId, new Set([caseId]));
}

/** The same link between networks; the step counts only when the second names one. */
export function sameNetworkLink(link: NetworkLink, sought: NetworkLink): boolean {
  return (
    link.sourceNetwork === sought.sourceNetwork &&
    link.sourceNode === sought.sourceNode &&
    link.targetNetwork === sought.targetNetwork &&
    link.targetNode === sought.targetNode &&
    (sought.step === undefined || link.step === sought.step)
  );
}

function withoutResults(model: Model, networks: ReadonlySet<string>, caseIds?: ReadonlySet<string>): Model {
  const stays = resultStays(model, networks);
  return withCases(model, (each) => {
    if (caseIds && !caseIds.has(each.id)) return each;
    const results = (each.results ?? []).filter(stays);
    if (results.length === each.results?.length && !each.arcStrengths) return each;
    const { arcStrengths, ...rest } = each;
    return { ...rest, results };
  });
}

/** A result without a network, from an older file, belongs to every network that has the node. */
function resultStays(model: Model, networks: ReadonlySet<string>) {
  let nodes: Set<string> | undefined;
  const nodesOf = () =>
    new Set(model.networks.flatMap((each) => (networks.has(each.id) ? each.nodes.map(({ id }) => id) : [])));
  return ({ network, node }: NodeResult) =>
    network ? !networks.has(network) : !(nodes ??= nodesOf()).has(node);
}

function withoutAnyResults({ engine, ess, diagnostics, arcStrengths, ...rest }: Case): Case {
  return { ...rest, results: [] };
}

function withCases(model: Model, change: (each: Case) => Case): Model {
  const dataSets = model.dataSets.map(change);
  return dataSets.every((each, i) => each === model.dataSets[i]) ? model : { ...model, dataSets };
}
