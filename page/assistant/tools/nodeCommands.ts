/*
 * Works out whether a node suits a command and which nodes would. The command id yields a
 * requirement with a text and a test; the test is applied to the named node, or else the selected
 * one, and if that does not settle the matter, to the nodes of the model from the active network
 * on. nodeCommandContext joins these steps into the answer for the assistant.
 */
import type { Network, Node } from '../../../common/document/documentTypes';
import type { TableForm } from '../../../common/document/tableTypes';
import type { FunctionsMeta } from '../../../common/routes/functionTypes';
import { nodeOf } from '../../model/networkEdits/editedNodes';
import { tableFormAvailability } from '../../tables/tableFormAvailability';
import type { FoundNode, LocatedCommand, ToolContext, ToolResult } from '../turn/toolTypes';
import { findNodeByIdOrName, labelOf, networksFromActive, noSuchNode } from './nodeLookup';

/** What a command that acts on a node needs of it. */
interface NodeRequirement {
  describe: string;
  /** Nothing when the node fits, else why not. */
  obstacle(network: Network, node: Node, meta: FunctionsMeta | undefined): string | undefined;
}

const TABLE_FORM = 'node.nptForm.';

/**
 * These texts only tell the assistant what is needed. Whether a node fits is decided by
 * tableFormAvailability, so a change of its rules must be repeated here by hand.
 */
const NODE_FORM_NEEDS: Record<TableForm, string> = {
  manual: 'any node that is not a simulation node and has no simulation parent',
  expression: 'a node whose type the engine offers expressions for (most types)',
  partitioned:
    'a node with at least one discrete parent (Labelled, Boolean, Ranked or Discrete real, not a simulation node); the expression is then written once per state of that parent. The node itself is usually numeric or ranked',
  asymmetric: 'a discrete node with states, not a simulation node',
  boolean: 'a Boolean node with at least one Boolean parent',
  rules: 'a discrete node (Labelled, Boolean, Ranked or Discrete real) with states',
};

/** Nothing for a command that needs no node. */
export function nodeCommandRequirement(commandId: string): NodeRequirement | undefined {
  // "node.nptForm.partitioned" gives "partitioned"; an id without the prefix gives false. The cast
  // proves nothing, which is why the next line looks the form up.
  const form = commandId.startsWith(TABLE_FORM) && (commandId.slice(TABLE_FORM.length) as TableForm);
  // Checks own keys, so a suffix such as "toString" is not taken for a form. An id with an unknown
  // form falls through to the general rule for "node." commands.
  if (form && Object.hasOwn(NODE_FORM_NEEDS, form))
    return {
      describe: NODE_FORM_NEEDS[form],
      obstacle(network, node, meta) {
        // The metadata may be undefined here, while null is what is passed on for it.
        const { available, why } = tableFormAvailability(network, node, meta ?? null);
        return available[form] ? undefined : (why[form] ?? 'it does not fit');
      },
    };
  if (!commandId.startsWith('node.') || WITHOUT_NODE.has(commandId)) return undefined;
  // No test is known for these commands, so every node counts as fitting and the need is just that
  // one be selected.
  return { describe: 'a node: select one first', obstacle: () => undefined };
}

/** These begin with "node." too, but make nodes or act on the whole network. */
const WITHOUT_NODE = new Set([
  'node.add',
  'node.addSimulation',
  'node.connect',
  'node.highlightInputs',
  'node.highlightOutputs',
  'node.clearHighlight',
]);

interface ChosenNode {
  /** The language model named one. */
  named: boolean;
  /**
   * Set together with error never; both are missing when no node was named and none is selected.
   */
  found?: FoundNode;
  error?: string;
}

/** The named node, else the selected one. */
export function resolveNodeArgument(context: ToolContext, reference: string): ChosenNode {
  const model = context.model();
  // A named node that cannot be found is an error and does not fall back to the selection, which
  // would answer about a different node than the one asked for.
  if (reference) {
    const found = model && findNodeByIdOrName(model, reference, context.activeNetworkId());
    if (found && 'node' in found) return { named: true, found };
    return { named: true, error: found?.error ?? noSuchNode(reference) };
  }
  const selected = context.selectedNodeId();
  if (!model || !selected) return { named: false };
  // The selection is a bare node id, so the networks are searched for it, the active one first.
  for (const network of networksFromActive(model, context.activeNetworkId())) {
    const node = nodeOf(network, selected);
    if (node) return { named: false, found: { network, node } };
  }
  return { named: false };
}

/** The first nodes that a command can act on, those of the active network before others. */
export function fittingNodes(context: ToolContext, { obstacle }: NodeRequirement, limit = 5): FoundNode[] {
  const model = context.model();
  const fitting: FoundNode[] = [];
  for (const network of model ? networksFromActive(model, context.activeNetworkId()) : [])
    for (const node of network.nodes) {
      // Tested before each node, so the search stops as soon as the list is full and later nodes
      // are not examined.
      if (fitting.length === limit) return fitting;
      if (!obstacle(network, node, context.meta())) fitting.push({ network, node });
    }
  return fitting;
}

export function fittingNodeTexts(found: FoundNode[]): string[] {
  return found.map(({ network, node }) => `${labelOf(node)} (network ${labelOf(network)})`);
}

/** Whether the named or selected node fits the command, and which nodes do; nothing for one that needs no node. */
export function nodeCommandContext(
  context: ToolContext,
  { id }: LocatedCommand,
  reference: string,
): ToolResult | undefined {
  const requirement = nodeCommandRequirement(id);
  if (!requirement) return undefined;
  const needs = requirement.describe;
  if (!context.model()) return { needs, model: 'No model is open, so there is no node to show.' };

  const { found, error } = resolveNodeArgument(context, reference);
  // Undefined both when no node was found and when the node fits, so the next line must test found
  // as well.
  const why = found && requirement.obstacle(found.network, found.node, context.meta());
  if (found && !why) return { node: labelOf(found.node), fits: true };
  // Gathered only after the fitting case has returned, since it may test every node in the model.
  const fitting_nodes = fittingNodeTexts(fittingNodes(context, requirement));
  if (error) return { needs, error, fitting_nodes };
  if (found) return { node: labelOf(found.node), fits: false, why, needs, fitting_nodes };
  // False when some node fits, and spreading false adds no field.
  const none = !fitting_nodes.length && { note: 'No node in this model fits.' };
  return { selected: 'none', needs, fitting_nodes, ...none };
}
