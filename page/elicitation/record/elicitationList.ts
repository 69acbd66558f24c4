import type { Model, Network, Node, ParentLink } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import {
  alignElicitationParents,
  defaultElicitation,
  networkKindNote,
} from '../../model/elicitation/elicitationRecord';
import { elicitationKind } from '../../model/elicitation/elicitationTypes';
import { elicitationCandidate, type ListCandidate } from './elicitationCandidate';
import { type ElicitationStatus, elicitationStatus } from './elicitationStatus';
import { requiredAnswers } from './questionCounts';
import { planAllQuestions } from './questionPlan';

export interface ElicitationListRow {
  /** Ids. */
  network: string;
  node: string;
  name: string;
  candidate: ListCandidate;
  status: ElicitationStatus;
  /** How many questions the node takes, and how many columns of its table they fill. */
  questions: number;
  columns?: number;
  /** Who answers. */
  expert?: string;
  /** The nodes before it are done. */
  ready: boolean;
  /** The most that it was seen to move a target. */
  impact?: number;
}

export interface ElicitationList {
  /** In the order in which the nodes are best elicited. */
  rows: ElicitationListRow[];
  /** Nodes that could be put on the list. */
  offList: ElicitationListRow[];
  byImpact: boolean;
}

const DONE: ElicitationStatus['status'][] = ['written', 'coherent', 'signedOff'];

/** The nodes of a network that rest on judgement: parents first, then those that matter most. */
export function elicitationList(model: Model, network: Network): ElicitationList {
  const impacts = sensitivityImpact(model, network.id);
  const all = network.nodes.map((node) => listRow(model, network, node, impacts.get(node.id)));
  const isListed = ({ candidate }: ElicitationListRow) => candidate.listed;
  const parents = parentsByChild(network.links);
  const unfinished = new Set(
    all.filter((row) => isListed(row) && !DONE.includes(row.status.status)).map(({ node }) => node),
  );
  const depthOf = depths(parentsByChild(network.links.filter(({ lag }) => !lag)));
  const rows = all
    .filter(isListed)
    .map((row) => ({ ...row, ready: !ancestors(row.node, parents).some((id) => unfinished.has(id)) }))
    .sort(
      (a, b) =>
        depthOf(a.node) - depthOf(b.node) ||
        (b.impact ?? -1) - (a.impact ?? -1) ||
        a.name.localeCompare(b.name),
    );
  const kinds = new Map(network.nodes.map((node) => [node.id, elicitationKind(node)]));
  const offList = all.filter((row) => !isListed(row) && kinds.get(row.node));
  return { rows, offList, byImpact: impacts.size > 0 };
}

function listRow(model: Model, network: Network, node: Node, impact: number | undefined): ElicitationListRow {
  const stored = node.configuration.table?.elicitation;
  const record = stored ? alignElicitationParents(network, node, stored) : defaultElicitation(network, node);
  const isAsked = !!elicitationKind(node);
  return {
    network: network.id,
    node: node.id,
    name: node.name,
    candidate: elicitationListCandidate(model, network, node),
    status: elicitationStatus(network, node),
    questions: isAsked ? planAllQuestions(network, node, record).length : 0,
    columns: isAsked ? requiredAnswers(network, node, record).columns : undefined,
    expert: entryOf(network.elicitationPlan?.experts, node.id),
    ready: false,
    impact,
  };
}

/** What is read of a sensitivity analysis's result. */
interface SensitivityBars {
  tornadoGraphs?: {
    graphBars?: { sensitivityNode?: string; sensitivityNetwork?: string; diff?: number }[];
  }[];
  byCase?: Record<string, Pick<SensitivityBars, 'tornadoGraphs'>>;
}

/** By node: the widest bar that the network's sensitivity analyses show. */
function sensitivityImpact(model: Model, networkId: string): Map<string, number> {
  const impacts = new Map<string, number>();
  for (const { kind, scope, data } of model.analyses ?? []) {
    const isOfNetwork = scope.networkId === networkId || scope.scopeNetworkIds?.includes(networkId);
    if (kind !== 'sensitivity' || !isOfNetwork || !data) continue;
    const { byCase = {}, ...last } = data as SensitivityBars;
    const graphs = [last, ...Object.values(byCase)].flatMap((report) => report.tornadoGraphs ?? []);
    for (const bar of graphs.flatMap(({ graphBars }) => graphBars ?? [])) {
      const { sensitivityNode: node, sensitivityNetwork = networkId, diff } = bar;
      if (!node || sensitivityNetwork !== networkId || typeof diff !== 'number') continue;
      impacts.set(node, Math.max(impacts.get(node) ?? 0, Math.abs(diff)));
    }
  }
  return impacts;
}

function parentsByChild(links: ParentLink[]) {
  const parents = new Map<string, string[]>();
  for (const { parent, child } of links) parents.set(child, [...(parents.get(child) ?? []), parent]);
  return parents;
}

/** How many links lead to a node on the longest way; a way that comes back to itself ends there. */
function depths(parents: Map<string, string[]>) {
  const known = new Map<string, number>();
  return function depthOf(id: string): number {
    const depth = known.get(id);
    if (depth !== undefined) return depth;
    known.set(id, 0);
    const found = Math.max(0, ...(parents.get(id) ?? []).map((parent) => 1 + depthOf(parent)));
    known.set(id, found);
    return found;
  };
}

/** Without the node itself, also where a link back in time leads to it. */
function ancestors(id: string, parents: Map<string, string[]>) {
  const found = new Set([id]);
  for (const each of found) for (const parent of parents.get(each) ?? []) found.add(parent);
  found.delete(id);
  return [...found];
}

/** What the user put on the list or took off it comes first. */
export function elicitationListCandidate(model: Model, network: Network, node: Node): ListCandidate {
  const { include = [], exclude = [] } = network.elicitationPlan ?? {};
  if (exclude.includes(node.id))
    return { listed: false, reason: 'Taken off the list by hand.', byHand: true };
  const candidate = elicitationCandidate(model, network, node);
  return include.includes(node.id) && elicitationKind(node) && !candidate.listed
    ? { listed: true, reason: 'Added by hand.', byHand: true }
    : candidate;
}

export function nextNodeToElicit(rows: ElicitationListRow[]): ElicitationListRow | undefined {
  const open = rows.filter(({ status }) => status.status !== 'signedOff');
  return open.find(({ ready }) => ready) ?? open[0];
}

/** Over all networks whose tables are made by hand. */
export function elicitationProgress(model: Model): { signedOff: number; listed: number; review: number } {
  const statuses = model.networks
    .filter((network) => !networkKindNote(model, network))
    .flatMap((network) =>
      network.nodes
        .filter((node) => elicitationListCandidate(model, network, node).listed)
        .map((node) => elicitationStatus(network, node).status),
    );
  const count = (status: ElicitationStatus['status']) => statuses.filter((each) => each === status).length;
  return { signedOff: count('signedOff'), listed: statuses.length, review: count('needsReview') };
}
