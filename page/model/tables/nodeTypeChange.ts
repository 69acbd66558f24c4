import type { Network, Node, NodeType } from '../../../common/document/documentTypes';
import { isContinuousNode, isSimulationNode, stateCount } from '../../../common/document/nodePredicates';
import type { FormerType, NodeTable } from '../../../common/document/tableTypes';
import { changePlaces } from '../document/changePlaces';
import { conformChildTables, conformTables } from '../document/childTables';
import { NODE_TYPES, nodeTypeInfo } from '../document/nodeTypes';
import { withAnswersInPlaces } from '../elicitation/followedTables';
import { SIMULATION_NODE_EXPRESSION } from '../store/storeModelHelpers';
import { carriedTable } from './carriedGrids';
import { clearCompiledTable } from './compiledTables';
import { gridFrame } from './gridFrames';
import { moveNodeStates } from './stateReorders';
import { isTypedGrid, manualStashOf, restoredGrid } from './tableStash';

/**
 * The network with the node as another type: as it was when it last had that one, else anew with the type's states.
 * What the user made of it as the old type is kept, and comes back with that.
 */
export function withNodeOfType(network: Network, node: Node, type: NodeType): Network {
  const { table = {} } = node.configuration;
  const { [type]: former, ...others } = table.formerTypes ?? {};
  const formerTypes = isUsersOwn(node)
    ? { ...others, [node.configuration.type]: definitionOf(network, node) }
    : others;
  const kept = Object.keys(formerTypes).length ? { formerTypes } : {};
  const { canSimulate, defaultStates, discrete } = NODE_TYPES[type];
  const states = former?.frame.states ?? defaultStates();
  // As many other states take the places of the old ones, but ranges have what lay in them.
  const areRanges = !discrete && isContinuousNode(node);
  const isInPlaces = !areRanges && states.length === stateCount(node);
  const stays = !former && (areRanges || isInPlaces);
  // A typed grid that has to go waits for its states.
  const manualStash = stays ? undefined : manualStashOf(network, node);
  const probabilities = (stays && table.probabilities) || [];
  const anew = withDefinition(node, type, {
    states,
    ...(isSimulationNode(node) && canSimulate && { simulated: true }),
    table: { type: 'Manual', probabilities, ...(manualStash && { manualStash }), ...kept },
  });
  const named = isInPlaces ? network : withWaitingStates(network, node.id, states);
  const retyped = withNode(named, anew);
  const changed = isInPlaces
    ? withAnswersInPlaces(network, withWaitingGrids(network, retyped, node.id), node.id)
    : moveNodeStates(named, retyped, node.id);
  const followed = conformChildTables(changed, node.id, network);
  if (!former) return followed;
  const { simulated, frame } = former;
  const back = withDefinition(node, type, {
    states: frame.states,
    ...(simulated && { simulated }),
    table: { ...former.table, ...kept },
  });
  const returned = withNode(followed, back);
  const own = conformTables(returned, new Set([node.id]), networkOfFrame(returned, back, former));
  return simulated ? conformChildTables(own, node.id, followed) : own;
}

/** The grids below the node stay in their places, but one that was typed for just these states, and waits, comes back. */
function withWaitingGrids(before: Network, after: Network, nodeId: string): Network {
  const children = new Set(after.links.filter(({ parent }) => parent === nodeId).map(({ child }) => child));
  const nodes = after.nodes.map((node) => {
    const kept = children.has(node.id) ? restoredGrid(after, node) : undefined;
    const table = kept && carriedTable(before, after, node);
    const isBack = JSON.stringify(table?.probabilities) === JSON.stringify(kept?.probabilities);
    return table && isBack ? { ...node, configuration: { ...node.configuration, table } } : node;
  });
  return { ...after, nodes };
}

/** Grids that wait below the node for as many states wait for these: types in between may have called them otherwise. */
function withWaitingStates(network: Network, nodeId: string, states: string[]): Network {
  return changePlaces(network, ['nodes.*.configuration.table.manualStash.parents.*'], (framed) => {
    const parent = framed as { id: string; states: string[] };
    return parent.id === nodeId && parent.states.length === states.length ? { ...parent, states } : parent;
  });
}

/** Whether the user gave the node anything that its type does not begin with. */
function isUsersOwn(node: Node): boolean {
  const { type, states = [], table = {} } = node.configuration;
  const { expressions = [], boolean, asymmetric, rules, partitionStash, manualStash } = table;
  const isGiven = (text: string) => !!text?.trim() && text !== SIMULATION_NODE_EXPRESSION;
  return (
    (!isSimulationNode(node) && states.join('\0') !== nodeTypeInfo(type).defaultStates().join('\0')) ||
    expressions.some(isGiven) ||
    isTypedGrid(table) ||
    !!(boolean || asymmetric || rules || partitionStash || manualStash)
  );
}

/** An expert's answers go to the archive. */
function definitionOf(network: Network, node: Node): FormerType {
  const { formerTypes, elicitation, ...table } = clearCompiledTable(node).configuration.table ?? {};
  const frame = gridFrame(network, node);
  const typeOf = (id: string) => network.nodes.find((each) => each.id === id)!.configuration.type;
  return {
    ...(isSimulationNode(node) && { simulated: true }),
    frame,
    parentTypes: frame.parents.map(({ id }) => typeOf(id)),
    table,
  };
}

/** The node among the parents that its table was over. */
function networkOfFrame(
  network: Network,
  node: Node,
  { frame: { parents }, parentTypes }: FormerType,
): Network {
  const nodeNow = (id: string) => network.nodes.find((each) => each.id === id);
  return {
    ...network,
    nodes: [
      node,
      ...parents.map(({ id, states }, i): Node => {
        const { name = id, configuration } = nodeNow(id) ?? {};
        const type = parentTypes[i];
        return {
          id,
          name,
          configuration: { ...(configuration?.type === type && configuration), type, states },
        };
      }),
    ],
    links: parents.map(({ id, lag }) => ({ parent: id, child: node.id, ...(lag && { lag }) })),
  };
}

function withNode(network: Network, node: Node): Network {
  return { ...network, nodes: network.nodes.map((each) => (each.id === node.id ? node : each)) };
}

function withDefinition(
  node: Node,
  type: NodeType,
  definition: { states: string[]; simulated?: boolean; table: NodeTable },
): Node {
  const { simulated, ...configuration } = node.configuration;
  return { ...node, configuration: { ...configuration, type, ...definition } };
}
