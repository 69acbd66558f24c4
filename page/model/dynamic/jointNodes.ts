import type { Model, NetworkLink, Node, NodeRef } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { isReservedName, isValidIdentifier } from '../../../common/document/identifiers';
import { isDiscreteNode, isDiscreteStateType } from '../../../common/document/nodeTypeClasses';
import { groupsReadTogether } from '../../../common/document/valuesReadTogether';
import { joinCall } from '../../../common/expressions/expressionCall';
import { normalChain } from '../../../common/expressions/normalChain';
import type { StepNode } from '../../../common/routes/dynamicTypes';
import type { JointLaw, TableLaw } from '../../../common/routes/jointLawTypes';
import { networkById } from '../document/modelLookUps';
import { statesOf } from './stepPlanNodes';
import { nodeOf, startsSeries } from './stepPlanSources';

/**
 * How a network takes values of others that belong together, by its own nodes: the first by its law, each further one
 * given those before it. "alone": the value has nothing to do with the others, so that its own result tells all.
 */
export type JointNodes = ReadonlyMap<string, StepNode | 'alone'>;

/** The values that the network reads for its whole run of ordinary ones, in a list those that may belong together. */
export function valuesReadJointly(model: Model, networkId: string): NodeRef[][] {
  return linksInto(model, networkId).map((links) => {
    const sources = links.map(({ sourceNetwork: network, sourceNode: node }) => ({ network, node }));
    return sources.filter((source, i) => sources.findIndex((each) => isSame(each, source)) === i);
  });
}

/** The nodes that these laws serve. What has no such law, or one that doesn't fit its node, is left to draws. */
export function jointNodes(model: Model, networkId: string, laws: readonly JointLaw[]): JointNodes {
  const links = linksInto(model, networkId).flat();
  const nodes = new Map(networkById(model, networkId)?.nodes.map((node) => [node.id, node]));
  const served = new Map<string, StepNode | 'alone'>();
  for (const { nodes: sources, law } of laws) {
    const readers = sources.map((source) =>
      links
        .filter(({ sourceNetwork: network, sourceNode: node }) => isSame(source, { network, node }))
        .map(({ targetNode }) => nodes.get(targetNode)!),
    );
    const first = readers.map(([reader]) => reader);
    const planned = lawNodes(first, law);
    if (!planned || !readers.every(areAlike) || !readers.flat().every(isNameable)) continue;
    for (const [i, [original, ...others]] of readers.entries()) {
      served.set(original.id, planned[i]);
      for (const other of others) served.set(other.id, copyOf(original, other));
    }
  }
  return served;
}

function linksInto(model: Model, networkId: string): NetworkLink[][] {
  const network = networkById(model, networkId);
  const isRead = ({ sourceNetwork, targetNetwork, targetNode }: NetworkLink) =>
    targetNetwork === networkId &&
    !isDynamicNetwork(networkById(model, sourceNetwork)) &&
    network?.nodes.some(({ id, perStepLink }) => id === targetNode && !perStepLink);
  // A learned series goes on with draws of all its parameters.
  const isSeries = ({ sourceNetwork, sourceNode }: NetworkLink) => {
    const source = nodeOf(model, sourceNetwork, sourceNode);
    return !!source && startsSeries(source);
  };
  return groupsReadTogether(model)
    .map((links) => links.filter(isRead))
    .filter((links) => links.length > 0 && !links.some(isSeries));
}

function isSame(a: NodeRef, b: NodeRef) {
  return a.network === b.network && a.node === b.node;
}

/** Formulas would read "e" as a number; ids of older files may be anything. */
function isNameable(node: Node) {
  return isDiscreteNode(node) || (isValidIdentifier(node.id) && !isReservedName(node.id));
}

/** Whether one node can take the value of the other as it is. */
function areAlike([first, ...others]: Node[]) {
  const valuesOf = ({ configuration: { type, states } }: Node) =>
    JSON.stringify([type, isDiscreteStateType(type) && states]);
  return others.every((other) => valuesOf(other) === valuesOf(first));
}

function copyOf({ id: parent }: Node, node: Node): StepNode {
  const { id } = node;
  if (!isDiscreteNode(node)) return { id, role: 'static', expression: joinCall('Arithmetic', [parent]) };
  const { states = [], nodeType } = statesOf(node);
  const probabilities = states.map((_, state) => states.map((_, column) => Number(column === state)));
  return { id, role: 'static', states, nodeType, probabilities, parents: [parent] };
}

function lawNodes(nodes: Node[], law: JointLaw['law']): readonly (StepNode | 'alone')[] | undefined {
  if (!law) return nodes.length === 1 ? ['alone'] : undefined;
  if ('shares' in law) return nodes.every(isDiscreteNode) ? tableNodes(nodes, law) : undefined;
  const isNumber = ({ configuration: { type } }: Node) => type === 'ContinuousInterval';
  if (!nodes.every(isNumber)) return undefined;
  const expressions = normalChain(
    nodes.map(({ id }) => id),
    law,
  );
  return nodes.map(({ id }, i) => ({ id, role: 'static', expression: expressions[i] }));
}

/** Each node with the ones before it as parents. */
function tableNodes(nodes: Node[], { states, shares }: TableLaw): StepNode[] | undefined {
  const own = nodes.map(({ configuration }) => configuration.states ?? []);
  const placesOf = (cell: number) => {
    const places: number[] = [];
    for (let rest = cell, i = nodes.length - 1; i >= 0; i--) {
      places[i] = own[i].indexOf(states[i][rest % states[i].length]);
      rest = Math.floor(rest / states[i].length);
    }
    return places;
  };
  const possible = shares.flatMap((share, cell) => (share > 0 ? [{ share, places: placesOf(cell) }] : []));
  if (possible.some(({ places }) => places.includes(-1))) return undefined;
  return nodes.map((node, i) => {
    const before = own.slice(0, i);
    const columns = before.reduce((count, { length }) => count * length, 1);
    const probabilities = own[i].map(() => Array<number>(columns).fill(0));
    const totals = Array<number>(columns).fill(0);
    for (const { share, places } of possible) {
      const column = before.reduce((at, { length }, parent) => at * length + places[parent], 0);
      probabilities[places[i]][column] += share;
      totals[column] += share;
    }
    return {
      id: node.id,
      role: 'static',
      ...statesOf(node),
      // What never happens may have any probabilities.
      probabilities: probabilities.map((row) =>
        row.map((share, column) => (totals[column] ? share / totals[column] : 1 / own[i].length)),
      ),
      ...(i > 0 && { parents: nodes.slice(0, i).map(({ id }) => id) }),
    };
  });
}
