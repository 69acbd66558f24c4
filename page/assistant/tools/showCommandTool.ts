/*
 * Points the user to a command and, where the command acts on a node, selects a fitting node
 * first. The node is settled before anything moves, so a refusal leaves the view alone; then come
 * the selection, the pointing and a fresh look at whether the command is available. The order
 * matters, because selecting a node can change that availability.
 */
import { modelText } from '../turn/modelText';
import { textOf } from '../turn/toolArguments';
import type { AssistantTool, FoundNode, LocatedCommand, ToolContext, ToolResult } from '../turn/toolTypes';
import { notShownText } from './navigateTool';
import { fittingNodes, fittingNodeTexts, nodeCommandRequirement, resolveNodeArgument } from './nodeCommands';
import { labelOf } from './nodeLookup';
import { DISPLAY_COMMANDS } from './runCommandTool';

export const showCommandTool: AssistantTool = {
  name: 'show_command',
  description:
    'Show the user a command: opens its ribbon tab, or the command search, and makes the command glow. For a command that acts on a node it first selects the node: the named one, else the selected one, else the only one that fits. It never runs the command. Take the id from find_command.',
  parameters: {
    type: 'object',
    properties: {
      command_id: { type: 'string', maxLength: 200, description: 'The command id, from find_command.' },
      node: { type: 'string', maxLength: 200, description: 'The node to select first, by name or id.' },
    },
    required: ['command_id'],
  },
  permission: 'navigate',
  describe: ({ command_id }) => `show the command ${modelText(textOf(command_id))}`,
  async run({ command_id, node }, context) {
    const id = textOf(command_id);
    const command = context.commands().find((each) => each.id === id);
    if (!command) return { error: `There is no command "${id}". Use an id from find_command.` };
    const choice = chooseNode(context, command, textOf(node));
    if (choice.refusal) return choice.refusal;
    const { chosen } = choice;
    // Selecting it brings up its own view, which must not be done in vain.
    const isChosen =
      !chosen || context.usageMode() === 'use' || context.goToNode(chosen.network.id, chosen.node.id);
    // If the move to the node fails, the command is not pointed at, as it would then act on some
    // other node or on none.
    if (!isChosen) return { shown: false, note: notShownText(context) };
    const { shown, text } = await context.pointAt(command);
    if (!shown) {
      // Running is offered as a way out only for an enabled display command outside the "use"
      // mode.
      const canRun = DISPLAY_COMMANDS.has(id) && command.enabled && context.usageMode() !== 'use';
      return { shown: false, note: canRun ? `${text} run_command opens it.` : text };
    }
    // Whether it can be used may depend on the node.
    const now = context.commands().find((each) => each.id === id) ?? command;
    return {
      shown: true,
      where: command.where,
      how: text,
      ...(chosen && { selected_node: labelOf(chosen.node) }),
      available_now: now.enabled,
    };
  },
};

/** The node to select for the command, if it needs one, or why the command can't be shown. */
function chooseNode(
  context: ToolContext,
  command: LocatedCommand,
  reference: string,
): { chosen?: FoundNode; refusal?: ToolResult } {
  const requirement = nodeCommandRequirement(command.id);
  // A command without a requirement gives neither a node nor a refusal, and the caller goes on
  // without selecting.
  if (!requirement) return {};
  const needs = requirement.describe;
  const refuse = (facts: ToolResult) => ({ refusal: { shown: false, ...facts } });
  if (!context.model())
    return refuse({ needs, note: 'No model is open. Explain in words what the command needs.' });

  const { found, error } = resolveNodeArgument(context, reference);
  // A reference that can't be resolved stops here and does not fall back to another node that
  // happens to fit.
  if (error) return refuse({ error });
  // The obstacle is the reason why the node doesn't fit; without one the node is taken.
  const why = found && requirement.obstacle(found.network, found.node, context.meta());
  if (found && !why) return { chosen: found };
  const fitting = fittingNodes(context, requirement);
  const fitting_nodes = fittingNodeTexts(fitting);
  // A node that was found but doesn't fit is not swapped for another, even if just one other would
  // fit. The answer gives the reason and the alternatives.
  if (found) return refuse({ node: labelOf(found.node), why, fitting_nodes });
  // Reached only when no node was found: a single fitting node is then clear enough to choose,
  // while several are left to the user.
  if (fitting.length === 1) return { chosen: fitting[0] };
  return fitting.length
    ? refuse({
        note: 'No node is selected and several fit. Ask the user which one, or name one.',
        fitting_nodes,
      })
    : refuse({ needs, note: 'No node in this model fits. Explain what kind of node it needs.' });
}
