/*
 * Moves the user's view to a node, a network or a workspace view, taking the most specific place
 * given. Nodes and networks are resolved by name or id before the context is asked to go there.
 * When the context declines, notShownText derives the reason from what the user is doing and the
 * mode the app is in.
 */
import { WORKSPACES_WITH_VIEW } from '../../model/views/workspaceViews';
import { modelText } from '../turn/modelText';
import { textOf } from '../turn/toolArguments';
import type { AssistantTool, ToolContext } from '../turn/toolTypes';
import { findNetworkForTool, findToolNode, labelOf } from './nodeLookup';

export const USER_TYPES = 'The user is typing into a field, so the view stays as it is.';

export const navigateTool: AssistantTool = {
  name: 'navigate',
  description:
    'Move around the app: open a view, a network, or a node, which is selected and brought to the centre of the canvas. Nothing in the model changes.',
  parameters: {
    type: 'object',
    properties: {
      view: { type: 'string', enum: WORKSPACES_WITH_VIEW, description: 'The view to open.' },
      network: { type: 'string', maxLength: 200, description: 'A network to open, by name or id.' },
      node: {
        type: 'string',
        maxLength: 200,
        description: 'A node to select and centre on, by name or id.',
      },
    },
  },
  permission: 'navigate',
  describe({ node, network, view }) {
    // Texts that are empty are dropped, so the places are joined without stray commas; with none
    // left the sentence says "a view".
    const places = [node, network, view].map((each) => modelText(textOf(each))).filter(Boolean);
    return `go to ${places.join(', ') || 'a view'}`;
  },
  run(args, context) {
    const [node, network, view] = [args.node, args.network, args.view].map(textOf);
    // The schema requires none of the three arguments, so a call without a place has to be refused
    // here.
    if (!node && !network && !view) return { error: 'Say a view, a network or a node.' };
    const model = context.model();
    if (!model) return { error: 'No model is open.' };
    // A node decides alone: the network and view arguments are then not read, and the search runs
    // through the model from the active network on. The answer names the network in which the node
    // was found.
    if (node) {
      const found = findToolNode(context, node);
      if ('error' in found) return found;
      if (!context.goToNode(found.network.id, found.node.id)) return { error: notShownText(context) };
      return { ok: true, node: labelOf(found.node), network: labelOf(found.network) };
    }
    if (network) {
      const found = findNetworkForTool(context, network);
      // The first 20 networks go with the error to choose from.
      if (!found)
        return {
          error: `There is no network called "${network}".`,
          networks: model.networks.slice(0, 20).map(labelOf),
        };
      if (!context.goToNetwork(found.id)) return { error: notShownText(context) };
      return { ok: true, network: labelOf(found) };
    }
    // The view is handed on as given, and a refusal gets the same explanation as for the other
    // places.
    return context.goToWorkspace(view) ? { ok: true, view } : { error: notShownText(context) };
  },
};

/** Why the place is not shown, and where the user can change that. */
export function notShownText(context: ToolContext): string {
  // Typing is tested before the mode, as it is a passing state that switching to Build would not
  // change.
  if (context.userTypes()) return USER_TYPES;
  const shown =
    context.usageMode() === 'analyse'
      ? 'The model is shown as a data analysis: its data and its analyses, and no networks beside them.'
      : 'The model is open for use only, where this view is not shown.';
  return `${shown} The user can switch to Build at the top.`;
}
