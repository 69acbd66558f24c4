/*
 * Works out what a tree of networks shows: marks for each network, their totals for a group, and
 * the nodes of a network in sections. Problems are first summed up by problemSummaries, whose map
 * goes into networkMarks, whose map in turn goes into groupMarks. The functions for nodes stand
 * apart from that chain: withoutWorking splits off nodes, and nodeSections arranges those of the
 * network it is given.
 */
import type { Case, Model, Network, Node, NodeGroup } from '../../../common/document/documentTypes';
import { networkNeedsCalc } from '../../model/cases/caseCalcStatus';
import { caseById } from '../../model/document/modelLookUps';
import { hiddenNodeIds, workingNodeIds } from '../../model/learning/workingNodes';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { nodeGroupColor } from '../../model/networks/groups';
import { ownCases } from '../../model/networks/ownedNetworks';
import { networkDataCount } from '../../rules/networks/networkStatus';
import type { ModelProblem } from '../../rules/problems/modelProblems';

interface ProblemSummary {
  errors: number;
  warnings: number;
  messages: string[];
}

/** What the badges of a network's row tell. */
export interface NetworkMarks {
  /** Nodes observed in the active case. */
  dataCount: number;
  problems?: ProblemSummary;
  /** Cases whose calculation failed and left the network without results. */
  failedCases: readonly string[];
  needsCalc: boolean;
}

/**
 * One shared array for all networks while no case has failed.
 */
const NONE: readonly string[] = [];

/** Network id → its marks. */
export function networkMarks(
  model: Model,
  activeCaseId: string,
  failures: Record<string, string>,
  problems: ReadonlyMap<string, ProblemSummary>,
): Map<string, NetworkMarks> {
  const active = caseById(model, activeCaseId);
  // Starting from the cases of the model leaves out failures recorded for cases that are gone.
  const failed = ownCases(model).filter(({ id }) => Object.hasOwn(failures, id));
  return new Map(
    model.networks.map((network) => [
      network.id,
      {
        dataCount: networkDataCount(network, active),
        problems: problems.get(network.id),
        failedCases: failed.length ? casesNeeding(network, failed) : NONE,
        needsCalc: networkNeedsCalc(network, active),
      },
    ]),
  );
}

/**
 * A failed case counts for a network only while that network still needs calculating in it, so
 * networks that kept their results are not marked.
 */
function casesNeeding(network: Network, cases: Case[]) {
  return cases.filter((each) => networkNeedsCalc(network, each)).map(({ id }) => id);
}

/** Network id → what is wrong with it. */
export function problemSummaries(problems: readonly ModelProblem[]): Map<string, ProblemSummary> {
  const summaries = new Map<string, ProblemSummary>();
  for (const { networkId, nodeName, severity, message } of problems) {
    // The summary is made at the first problem of a network and changed in place afterwards, so
    // networks without problems have no entry.
    const summary = summaries.get(networkId) ?? { errors: 0, warnings: 0, messages: [] };
    summaries.set(networkId, summary);
    summary[severity === 'error' ? 'errors' : 'warnings']++;
    summary.messages.push(nodeName ? `${nodeName}: ${message}` : message);
  }
  return summaries;
}

interface GroupMarks {
  dataCount: number;
  networksWithData: number;
  problems: ProblemSummary;
  failedCases: string[];
  needingCalc: Network[];
}

/** The marks of a group's networks taken together. */
export function groupMarks(networks: Network[], marks: ReadonlyMap<string, NetworkMarks>): GroupMarks {
  // Each network must have an entry in the marks, so the map has to come from a model that
  // contains them all.
  const all = networks.map(({ id }) => marks.get(id)!);
  const sum = (figure: (each: NetworkMarks) => number) =>
    all.reduce((total, each) => total + figure(each), 0);
  // Counts are added up, but cases are listed once: two networks that both failed in 'Case 2' give
  // ['Case 2'].
  return {
    dataCount: sum(({ dataCount }) => dataCount),
    networksWithData: all.filter(({ dataCount }) => dataCount > 0).length,
    problems: {
      errors: sum(({ problems }) => problems?.errors ?? 0),
      warnings: sum(({ problems }) => problems?.warnings ?? 0),
      messages: all.flatMap(({ problems }) => problems?.messages ?? []),
    },
    failedCases: [...new Set(all.flatMap(({ failedCases }) => failedCases))],
    needingCalc: networks.filter(({ id }) => marks.get(id)!.needsCalc),
  };
}

/** Sets aside the nodes that only hold a learned network's data and working, unless the canvas shows all of them. */
export function withoutWorking(model: Model, network: Network): { working: Node[]; others: Network } {
  const ids = workingNodeIds(constructOfNetwork(model, network.id));
  // With none of them hidden, the network is handed back as it is, and its working nodes stay
  // among the others.
  if (!hiddenNodeIds(network, ids).length) return { working: [], others: network };
  // From here on all working nodes are set aside, not just those that are hidden at the moment.
  const isWorking = new Set(ids);
  return {
    working: network.nodes.filter(({ id }) => isWorking.has(id)),
    others: { ...network, nodes: network.nodes.filter(({ id }) => !isWorking.has(id)) },
  };
}

/** Nodes that stand together under a heading; a network without groups has one section without one. */
export interface NodeSection {
  key: string;
  heading?: { label: string; color?: string };
  nodes: Node[];
}

/**
 * Sections follow the order of the groups, and nodes the order of the members within them. A node
 * that belongs to two groups stands in both.
 */
export function nodeSections({ nodes }: Network, groups: readonly NodeGroup[]): NodeSection[] {
  const byId = new Map(nodes.map((node) => [node.id, node]));
  const grouped = new Set(groups.flatMap(({ members }) => members));
  const sections: NodeSection[] = groups.flatMap((group, i) => {
    // The constants of nodes can be members too.
    const own = group.members.flatMap((member) => byId.get(member) ?? []);
    const heading = { label: group.label, color: nodeGroupColor(group, i) };
    return own.length ? { key: group.id, heading, nodes: own } : [];
  });
  // The set may also hold ids of constants, which match no node here and so do no harm.
  const others = nodes.filter(({ id }) => !grouped.has(id));
  // The rest gets a heading only if a group came before it. With nodes 'rain' and 'wet' and a
  // group of 'rain', 'wet' stands under 'Ungrouped'; with no group in use, both stand in one
  // section without a heading.
  if (others.length)
    sections.push({ key: '', heading: sections.length ? { label: 'Ungrouped' } : undefined, nodes: others });
  return sections;
}
