import type { Model, Network, ParentLink } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { parentLinksOf } from '../../../common/document/parentCombinations';
import { counted } from '../../../common/text/countTexts';
import { setLinksAndConform } from '../document/childTables';
import { networkById, withNetwork } from '../document/modelLookUps';
import { isGeneratedOrLearningNetwork } from '../document/ownedNetworkView';
import { lagSetWords, reachesWithinStep } from '../dynamic/lagRules';
import { withMarksKept } from '../elicitation/elicitedTableMark';
import { notify } from '../notices/notifications';
import type { StoreTools } from '../store/storeActions';
import { clearCompiledTable } from '../tables/compiledTables';
import type { Grid } from '../tables/gridFrames';
import { namesNode } from '../tables/partitionedExpressions';
import { tableColumnsReordered } from '../tables/tableShapes';
import { networkOrActive, nodeOf, withNode, withTable } from './editedNodes';
import { tellOfKeptGrids } from './keptGridsNotice';

/** Links inside a network. The order of a node's links is that of its parents, and of its table's columns. */
export interface ParentLinkActions {
  /** Whether `addLink` would add the link. */
  canLink(parentId: string, childId: string): boolean;
  /** In a dynamic network a link that closes a loop within one step reads the parent at the step before. */
  addLink(parentId: string, childId: string): void;
  /** Removes the links between the two nodes, at every lag. */
  deleteLink(parentId: string, childId: string): void;
  requestDeleteEdge(parentId: string, childId: string): void;
  setLinkLabel(parentId: string, childId: string, text: string, networkId?: string): void;
  /** In a dynamic network: the child reads the parent at these steps back. */
  setLinkLags(parentId: string, childId: string, lags: number[], networkId?: string): void;
  /** The parent at the position changes places with its neighbour. */
  reorderParent(childId: string, position: number, step: -1 | 1, networkId?: string): void;
  /** The listed parents come first, in that order. */
  setParentOrder(childId: string, parentIds: string[], networkId?: string): void;
}

export function parentLinkActions({ get, guardedUpdate }: StoreTools): ParentLinkActions {
  function setLinks(network: Network, childId: string, links: ParentLink[], text: string) {
    const { model } = get();
    const changed = setLinksAndConform(model, network.id, childId, links);
    const done = guardedUpdate({ model: changed, why: [[network.id, text]] });
    if (done) tellOfKeptGrids(network, networkById(changed, network.id));
    return done;
  }
  /** `newOrder` gives for each place the old place of the link that comes there; nothing when there is none. */
  function reorder(
    childId: string,
    networkId: string | undefined,
    newOrder: (links: ParentLink[]) => number[] | undefined,
  ) {
    const state = get();
    const network = networkOrActive(state, networkId);
    const order = network && newOrder(parentLinksOf(network, childId));
    if (!order || order.every((place, i) => place === i)) return;
    guardedUpdate({ model: withParentOrder(state.model, network, childId, order) });
  }
  const canLink: ParentLinkActions['canLink'] = (parentId, childId) => {
    const { model, activeNetworkId } = get();
    const network = networkById(model, activeNetworkId);
    return (
      !!network && !isGeneratedOrLearningNetwork(model, network.id) && isFree(network, parentId, childId)
    );
  };
  const deleteLink: ParentLinkActions['deleteLink'] = (parentId, childId) => {
    const { model, activeNetworkId } = get();
    const network = networkById(model, activeNetworkId);
    if (!network || isGeneratedOrLearningNetwork(model, network.id)) return;
    const links = network.links.filter((link) => !joins(link, parentId, childId));
    if (links.length < network.links.length) setLinks(network, childId, links, 'Link removed');
  };
  const setLinkLags: ParentLinkActions['setLinkLags'] = (parentId, childId, lags, networkId) => {
    const network = networkOrActive(get(), networkId);
    if (!network || !isDynamicNetwork(network)) return;
    if (!nodeOf(network, parentId) || !nodeOf(network, childId)) return;
    const others = network.links.filter((link) => !joins(link, parentId, childId));
    const closesLoop = reachesWithinStep(others, parentId, childId);
    const whole = lags.map((lag) => Math.max(0, Math.trunc(lag) || 0));
    const read = [...new Set(whole)].filter((lag) => lag > 0 || !closesLoop).sort((a, b) => a - b);
    if (!read.length) return;
    setLinks(network, childId, linksWithLags(network.links, parentId, childId, read), lagText(read));
  };

  return {
    canLink,
    addLink(parentId, childId) {
      if (!canLink(parentId, childId)) {
        if (parentId && childId && parentId !== childId)
          console.log(`[link] rejected ${parentId}→${childId} (cycle or duplicate)`);
        return;
      }
      const network = networkById(get().model, get().activeNetworkId)!;
      const lagged = isDynamicNetwork(network) && reachesWithinStep(network.links, parentId, childId);
      const link: ParentLink = { parent: parentId, child: childId, ...(lagged && { lag: 1 }) };
      const added = setLinks(network, childId, [...network.links, link], 'Link added');
      if (!added || !lagged) return;
      const { table } = nodeOf(network, childId)!.configuration;
      tellOfEarlierStep(parentId === childId, table?.type === 'Manual');
    },
    deleteLink,
    requestDeleteEdge: deleteLink,
    setLinkLabel(parentId, childId, text, networkId) {
      const { model, activeNetworkId } = get();
      const labelled = text.trim();
      const changed = withNetwork(model, networkId ?? activeNetworkId, (network) => {
        const links = network.links.map((link) => {
          if (!joins(link, parentId, childId) || (link.label ?? '') === labelled) return link;
          const { label, ...rest } = link;
          return labelled ? { ...rest, label: labelled } : rest;
        });
        return links.every((link, i) => link === network.links[i]) ? network : { ...network, links };
      });
      if (changed !== model) guardedUpdate({ model: changed });
    },
    setLinkLags,
    reorderParent(childId, position, step, networkId) {
      reorder(childId, networkId, (links) => {
        const places = links.map((_, i) => i);
        const target = position + step;
        if (!(position in places) || !(target in places)) return undefined;
        [places[position], places[target]] = [target, position];
        return places;
      });
    },
    setParentOrder(childId, parentIds, networkId) {
      reorder(childId, networkId, (links) => {
        const rank = ({ parent }: ParentLink) =>
          parentIds.includes(parent) ? parentIds.indexOf(parent) : parentIds.length;
        return links.map((_, i) => i).sort((a, b) => rank(links[a]) - rank(links[b]));
      });
    },
  };
}

function joins({ parent, child }: ParentLink, parentId: string, childId: string) {
  return parent === parentId && child === childId;
}

/**
 * Both nodes are there, not linked yet, and the link would close no loop that the network can't have. An input takes its value
 * from another network, so it would not read a parent here. The formula that it keeps for the time without one may name some.
 */
function isFree(network: Network, parentId: string, childId: string) {
  const { links } = network;
  const child = nodeOf(network, childId);
  if (!nodeOf(network, parentId) || !child) return false;
  const { input, table } = child.configuration;
  if (input && !table?.expressions?.some((text) => text && namesNode(text, parentId))) return false;
  if (links.some((link) => joins(link, parentId, childId))) return false;
  return isDynamicNetwork(network) || !reachesWithinStep(withoutLags(links), parentId, childId);
}

/** Outside dynamic networks lags mean nothing. */
function withoutLags(links: ParentLink[]) {
  return links.map(({ parent, child }) => ({ parent, child }));
}

export function tellOfEarlierStep(ownValue: boolean, inTable = false) {
  notify({
    intent: 'info',
    timeout: 6000,
    title: 'Linked from the previous step',
    body: ownValue
      ? `A node reads its own value at the step before (t−1): ${inTable ? 'its table has a column for each state that it may have had.' : 'use Previous(...) in its expression.'}`
      : "Within one step this link would close a loop, so it reads the parent at the step before (t−1). Change the lag from the link's menu.",
  });
}

/** A link for each lag in the place of the first old one; what else that one says, such as its label, stays. */
function linksWithLags(links: ParentLink[], parentId: string, childId: string, lags: number[]) {
  const first = links.find((link) => joins(link, parentId, childId));
  const { lag: _lag, ...template } = first ?? { parent: parentId, child: childId };
  const read = lags.map((lag) => ({ ...template, ...(lag > 0 && { lag }) }));
  if (!first) return [...links, ...read];
  return links.flatMap((link) => {
    if (link === first) return read;
    return joins(link, parentId, childId) ? [] : link;
  });
}

function lagText(lags: number[]) {
  if (lags.length > 1) return `Link read at ${lagSetWords(lags)}`;
  const [lag] = lags;
  return lag ? `Link from ${counted(lag, 'step')} back` : 'Link within the step';
}

/** Lags, labels and constants in cells move with their parent. */
function withParentOrder(model: Model, network: Network, childId: string, order: number[]): Model {
  const old = parentLinksOf(network, childId);
  const moved = order.map((place) => old[place]);
  const links = network.links.map((link) => (old.includes(link) ? moved[old.indexOf(link)] : link));
  const parents = old.map(({ parent }) => nodeOf(network, parent)!);
  const reordered = withNode(model, network.id, childId, (node) => {
    const { table } = node.configuration;
    if (!table) return node;
    const inOrder = <G extends Grid>(grid: G) => tableColumnsReordered(grid, parents, order);
    const { initialProbabilities, initialParents } = table;
    const inNewOrder = {
      ...inOrder(table),
      // With parents of its own, the first step's table has its own order.
      ...(initialProbabilities &&
        !initialParents?.length && {
          initialProbabilities: inOrder({ probabilities: initialProbabilities }).probabilities,
        }),
    };
    return clearCompiledTable(withTable(node, withMarksKept(table, inNewOrder)));
  });
  return withNetwork(reordered, network.id, (each) => ({ ...each, links }));
}
