import type { Network, Node, ParentLink } from './documentTypes';
import { isDiscreteStateType } from './nodeTypeClasses';

/** With more combinations of the partitioning parents than this, no cell is listed for each. */
export const PARTITION_COMBINATION_LIMIT = 10_000;

export interface ParentEntry {
  id: string;
  name: string;
  states: string[];
  /** How many steps back the node reads the parent; nothing within the step. */
  lag?: number;
}

/** One column of a probability grid. */
export interface ParentCombination {
  index: number;
  cells: { id: string; name: string; state: string }[];
  label: string;
}

/** The links from the node's parents. One whose parent is gone has no columns in the node's grid. */
export function parentLinksOf({ nodes, links }: Network, nodeId: string): ParentLink[] {
  return links.filter(({ parent, child }) => child === nodeId && nodes.some(({ id }) => id === parent));
}

/** The node's parents in the order of the links; a parent that is linked twice is listed twice. */
export function linkedParents(network: Network | null | undefined, node: Node): Node[] {
  return (network?.links ?? [])
    .filter(({ child }) => child === node.id)
    .flatMap(({ parent }) => network!.nodes.find(({ id }) => id === parent) ?? []);
}

/** The node's parents in the order of the links, each once. */
export function nodeParents(network: Network | null | undefined, node: Node): Node[] {
  return [...new Set(linkedParents(network, node))];
}

/** The parents whose states span the columns of the node's grid. */
export function parentStates({ nodes, links }: Network, node: Node): ParentEntry[] {
  return links
    .filter(({ child }) => child === node.id)
    .flatMap(({ parent: parentId, lag }) => {
      const parent = nodes.find(({ id }) => id === parentId);
      return parent ? { ...parentEntry(parent), ...(lag && { lag }) } : [];
    });
}

/** The parents that a partition or a rule may test. */
export function partitionableParents(network: Network, node: Node): ParentEntry[] {
  return nodeParents(network, node)
    .filter(({ configuration }) => isDiscreteStateType(configuration.type) && !configuration.simulated)
    .map(parentEntry)
    .filter(({ states }) => states.length > 0);
}

function parentEntry({ id, name, configuration }: Node): ParentEntry {
  return { id, name, states: configuration.states ?? [] };
}

export function parentCombinationCount(parents: Pick<ParentEntry, 'states'>[]): number {
  return parents.reduce((count, { states }) => count * Math.max(1, states.length), 1);
}

/** The columns of a grid in order: the first parent changes slowest. */
export function parentCombinations(parents: ParentEntry[]): ParentCombination[] {
  if (!parents.length) return [];
  return Array.from({ length: parentCombinationCount(parents) }, (_, index) => {
    const positions = statePositions(index, parents);
    const cells = parents.map(({ id, name, states }, i) => {
      return { id, name, state: states[positions[i]] ?? String(positions[i]) };
    });
    return { index, cells, label: cells.map(({ name, state }) => `${name} = ${state}`).join(' · ') };
  });
}

/** The position of each parent's state behind a column of a grid. */
export function statePositions(column: number, parents: Pick<ParentEntry, 'states'>[]): number[] {
  const positions: number[] = [];
  let rest = column;
  for (let i = parents.length - 1; i >= 0; i--) {
    const count = Math.max(1, parents[i].states.length);
    positions[i] = rest % count;
    rest = Math.floor(rest / count);
  }
  return positions;
}
