/*
 * Lets the assistant run a command by id, but only one from a fixed set of display commands. The
 * precheck explains why a command can't be run; the run tests the set and the current command list
 * again before it hands the id to the context. The set is exported because the tool that shows
 * commands uses it to tell when running is an alternative. An id added to it becomes runnable by
 * the assistant, so it must not stand for a command that changes the model.
 */
import { modelText } from '../turn/modelText';
import { textOf } from '../turn/toolArguments';
import type { AssistantTool } from '../turn/toolTypes';
import { USER_TYPES } from './navigateTool';

/** The commands that change only what is shown. Everything else the user runs himself. */
export const DISPLAY_COMMANDS: ReadonlySet<string> = new Set([
  'view.model',
  'view.network',
  'view.data',
  'view.analyses',
  'view.elicitation',
  'view.showExplorer',
  'view.showProperties',
  'view.showGroups',
  'view.showStatus',
  'view.showProblems',
  'view.toggleGrid',
  'view.toggleNodeTypes',
  'view.toggleExpressions',
  'view.toggleExactMarkers',
  'view.arcStrength',
  'model.zoomIn',
  'model.zoomOut',
  'model.fit',
  'model.showResults',
  'model.showParents',
  'model.showChildren',
  'model.showNeighbours',
  'model.showAncestors',
  'model.showDescendants',
  'model.highlightNeedsCalc',
  'model.clearHighlight',
  'node.details',
  'node.states',
  'node.npt',
  'node.evidence',
  'node.chart',
  'node.statistics',
  'node.showParents',
  'node.showChildren',
  'node.showNeighbours',
  'node.showAncestors',
  'node.showDescendants',
  'node.showBlanket',
  'node.showDConnected',
  'node.highlightInputs',
  'node.highlightOutputs',
  'node.clearHighlight',
  'network.dataValidation',
  'network.diagnostics',
  'model.dataValidation',
  'model.diagnostics',
  'data.showData',
  'data.showResults',
  'data.showDataSets',
]);

export const runCommandTool: AssistantTool = {
  name: 'run_command',
  description:
    'Run a display command by id (from find_command): show or hide panels and canvas overlays, zoom, highlight a node’s parents or ancestors, open a node’s editor. Only these display commands run; anything else is refused.',
  parameters: {
    type: 'object',
    properties: { command_id: { type: 'string', maxLength: 200, description: 'The command id.' } },
    required: ['command_id'],
  },
  permission: 'navigate',
  describe: ({ command_id }) => `run the command ${modelText(textOf(command_id))}`,
  precheck({ command_id }, context) {
    const id = textOf(command_id);
    // The set is tested before the command list, so an id outside it gets the same refusal whether
    // or not such a command exists.
    if (!DISPLAY_COMMANDS.has(id))
      return {
        error: `"${id}" is not a command the assistant may run. Show it to the user with show_command instead.`,
      };
    const command = context.commands().find((each) => each.id === id);
    // An id can be in the set and still be absent from the commands that the context offers at the
    // moment.
    if (!command) return { error: `There is no command "${id}" here now.` };
    const { enabled, label, where } = command;
    // A disabled command is refused along with its place in the app, so the assistant can still
    // tell the user where it is.
    return enabled ? undefined : { error: `"${label}" is not available now.`, where };
  },
  run({ command_id }, context) {
    const id = textOf(command_id);
    // Repeats the test of the set, so that the limit holds here without relying on the precheck.
    const command = DISPLAY_COMMANDS.has(id) && context.commands().find((each) => each.id === id);
    if (!command) return { error: `"${id}" cannot be run.` };
    const { label } = command;
    // The context reports whether the command ran. If it didn't, userTypes decides between the
    // shared USER_TYPES text and a plain failure.
    return context.runCommand(id)
      ? { ok: true, ran: label }
      : { error: context.userTypes() ? USER_TYPES : `"${label}" did not run.` };
  },
};
