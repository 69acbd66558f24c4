/*
 * Describes the open model to the assistant: one tool outlines the networks and the nodes of one
 * of them, the other gives a single node in detail. Both find their subject through the shared
 * lookups and build the answer from the same helpers, which replace ids by labels, cut long lists
 * and texts, and leave out fields that would be empty. A table is described by its form,
 * expressions or size, not by its numbers.
 */
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { isSimulationNode, stateCount } from '../../../common/document/nodePredicates';
import { classifyTableForm } from '../../model/tables/tableForm';
import { modelText } from '../turn/modelText';
import { textOf } from '../turn/toolArguments';
import type { AssistantTool, ToolContext, ToolResult } from '../turn/toolTypes';
import {
  findNetworkForTool,
  findNodeInNetwork,
  findToolNode,
  labelOf,
  type NodeSearch,
  nodeForUser,
} from './nodeLookup';

// The structure of the open model; no probabilities, findings or results.

const LISTED = { networks: 40, nodes: 60, states: 40, expressions: 12 };
/**
 * The default for descriptions and expressions; a caller of cutText can pass its own limit.
 */
const LONGEST_TEXT = 400;

export const modelSummaryTool: AssistantTool = {
  name: 'get_model_summary',
  description:
    'The open model’s structure: its networks, and for one network (the active one unless named) each node’s name, type, number of states and parents. No probabilities, evidence or results. Call this before answering a question about the model.',
  parameters: {
    type: 'object',
    properties: {
      network: {
        type: 'string',
        maxLength: 200,
        description: 'A network by name or id. Leave out for the active network.',
      },
    },
  },
  permission: 'read',
  describe({ network }) {
    const name = modelText(textOf(network));
    return name ? `read the structure of network ${name}` : 'read the model’s structure';
  },
  run({ network: reference }, context) {
    const model = context.model();
    if (!model) return { error: 'No model is open.' };
    // Without a reference this is the active network, or the first if none is active, so a missing
    // network then means that the model has none.
    const network = findNetworkForTool(context, reference);
    if (!network)
      return {
        error: noSuchNetwork(textOf(reference)),
        networks: model.networks.slice(0, LISTED.networks).map(labelOf),
      };
    return {
      networks: networksOf(model, context.activeNetworkId()),
      cross_network_links: model.links?.length ?? 0,
      network: {
        name: labelOf(network),
        ...descriptionOf(network),
        nodes: network.nodes.slice(0, LISTED.nodes).map((node) => nodeLine(network, node)),
        ...beyond('more_nodes', network.nodes, LISTED.nodes),
      },
    };
  },
};

export const readNodeTool: AssistantTool = {
  name: 'get_node',
  description:
    'One node in detail: its type, states, parents, children, how its probability table is defined (the form, and the expressions if it has any) and its description. Not the table’s numbers, and never results.',
  parameters: {
    type: 'object',
    properties: {
      node: { type: 'string', maxLength: 200, description: 'The node by name or id.' },
      network: { type: 'string', maxLength: 200, description: 'Its network, if the name is not unique.' },
    },
    required: ['node'],
  },
  permission: 'read',
  describe: ({ node }, context) => `read the node ${nodeForUser(context, node)}`,
  run(args, context) {
    // The network matters when the same name occurs in several; without it the search begins with
    // the active network and takes the first that has the node.
    const found = findNode(context, textOf(args.node), textOf(args.network));
    if ('error' in found) return found;
    const { network, node } = found;
    const { states = [] } = node.configuration;
    return {
      name: labelOf(node),
      id: node.id,
      network: labelOf(network),
      type: node.configuration.type,
      ...(isSimulationNode(node) && { simulation: true }),
      ...(states.length && { states: states.slice(0, LISTED.states) }),
      ...beyond('more_states', states, LISTED.states),
      parents: parentLabels(network, node),
      children: childLabels(network, node),
      table: tableOf(network, node),
      ...descriptionOf(node),
    };
  },
};

/** Nothing for a missing or empty text. */
export function cutText(text: string | undefined, most = LONGEST_TEXT): string | undefined {
  if (!text) return undefined;
  // The limit counts the text alone, so with the mark the result is slightly longer than the
  // limit.
  return text.length > most ? `${text.slice(0, most)}… (cut)` : text;
}

function parentLabels({ nodes, links }: Network, { id }: Node): string[] {
  // Links hold node ids, which are turned into labels here; the order is that of the links.
  return links.filter(({ child }) => child === id).map(({ parent }) => labelIn(nodes, parent));
}

function childLabels({ nodes, links }: Network, { id }: Node): string[] {
  return links.filter(({ parent }) => parent === id).map(({ child }) => labelIn(nodes, child));
}

function labelIn(nodes: Node[], nodeId: string) {
  const node = nodes.find(({ id }) => id === nodeId);
  // A link may name a node that is not in this list; its id then stands in, so that the parent or
  // child is still shown.
  return node ? labelOf(node) : nodeId;
}

function networksOf({ networks }: Model, activeNetworkId: string | undefined) {
  // Cut at 40 without a count of the rest. The nodes are given as a number, so the outline of a
  // large model stays small.
  return networks.slice(0, LISTED.networks).map((network) => ({
    name: labelOf(network),
    id: network.id,
    kind: network.kind ?? 'standard',
    nodes: network.nodes.length,
    ...(network.id === activeNetworkId && { active: true }),
  }));
}

function nodeLine(network: Network, node: Node) {
  // The id is added only when it differs from the label, which saves repeating it for nodes
  // without a name. Labels need not be unique, and the id is what tells such nodes apart.
  const name = labelOf(node);
  return {
    name,
    ...(name !== node.id && { id: node.id }),
    type: node.configuration.type,
    ...(isSimulationNode(node) ? { simulation: true } : { states: stateCount(node) }),
    parents: parentLabels(network, node),
  };
}

/** Marked as what it is: a file may hold any text, also one that reads like an order. */
function descriptionOf({ description }: Pick<Node | Network, 'description'>) {
  // An empty description yields an empty object, so the callers can spread the result without a
  // test.
  const text = cutText(description);
  return text ? { description: { text_from_file: text } } : {};
}

function findNode(
  context: ToolContext,
  reference: string,
  networkReference: string,
): Exclude<NodeSearch, undefined> {
  // Without a model this also goes to findToolNode, whose answer is that no model is open;
  // otherwise the network would be reported as missing.
  if (!networkReference || !context.model()) return findToolNode(context, reference);
  const network = findNetworkForTool(context, networkReference);
  if (!network) return { error: noSuchNetwork(networkReference) };
  const missing = `There is no node called "${reference}" in ${labelOf(network)}.`;
  // Only the named network is searched, and an ambiguous name keeps its own error, which lists the
  // ids.
  return findNodeInNetwork(network, reference) ?? { error: missing };
}

const noSuchNetwork = (reference: string) => `There is no network called "${reference}".`;

/**
 * The form is classified from network and node together, and each form then shows what defines it.
 * A form whose content is missing, such as an expression form without a first expression, falls
 * through to the last line and is given by name alone.
 */
function tableOf(network: Network, node: Node): ToolResult {
  const { form } = classifyTableForm(network, node);
  const { expressions = [], partitions = [], probabilities } = node.configuration.table ?? {};
  if (form === 'expression' && expressions[0]) return { form, expression: cutText(expressions[0]) };
  if (form === 'partitioned')
    return {
      form,
      partitioned_by: partitions.map((id) => labelIn(network.nodes, id)),
      expressions: expressions.slice(0, LISTED.expressions).map((each) => cutText(each) ?? ''),
      ...beyond('more_expressions', expressions, LISTED.expressions),
    };
  if (form === 'manual' && probabilities) {
    // The columns are counted in the first row: 3 rows whose first has 4 entries read "3 rows by 4
    // columns". No rows at all give 0 by 0.
    const size = `${probabilities.length} rows by ${probabilities[0]?.length ?? 0} columns`;
    return { form, size: `${size} (numbers not shown)` };
  }
  return { form };
}

/** How many entries of a list were left out; nothing when none was. */
function beyond(key: string, list: readonly unknown[], shown: number): Record<string, number> {
  // With 75 nodes and 60 shown, the key more_nodes gets 15. The limit must be the one used for the
  // slice, or the count is wrong.
  return list.length > shown ? { [key]: list.length - shown } : {};
}
