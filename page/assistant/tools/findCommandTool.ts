/*
 * Answers where a command is by searching the context's commands for the user's words. Each match
 * is returned with its place and availability, and nodeCommandContext adds how the best match
 * stands to the named or selected node.
 */
import { modelText } from '../turn/modelText';
import { textOf } from '../turn/toolArguments';
import type { AssistantTool } from '../turn/toolTypes';
import { searchCommands } from './commandFinder';
import { nodeCommandContext } from './nodeCommands';

export const findCommandTool: AssistantTool = {
  name: 'find_command',
  description:
    'Search the app’s commands by what the user wants to do. Returns where each match is and whether it is available now; for a command that acts on a node, also whether the selected or named node fits, and which nodes do. Call this before telling the user where something is: never guess a location.',
  parameters: {
    type: 'object',
    properties: {
      query: {
        type: 'string',
        maxLength: 200,
        description: 'What the user wants to do, in a few words, e.g. "partitioned expression".',
      },
      node: {
        type: 'string',
        maxLength: 200,
        description: 'A node the user named, by name or id. Leave out to use the selected node.',
      },
    },
    required: ['query'],
  },
  permission: 'read',
  describe: ({ query }) => `look up “${modelText(textOf(query))}”`,
  run({ query, node }, context) {
    const matches = searchCommands(context.commands(), textOf(query));
    // No match is an ordinary answer with a note, not an error, so the note can tell the model
    // what to do next.
    if (!matches.length)
      return {
        matches: [],
        note: 'No command matches. Try other words, or say it is not a feature of the app.',
      };
    // Only the first match is checked against a node. The answer repeats its id as the command, to
    // show which match the node facts belong to.
    const [best] = matches;
    const facts = nodeCommandContext(context, best, textOf(node));
    return {
      matches: matches.map(({ id, label, where, enabled }) => ({ id, label, where, available_now: enabled })),
      ...(facts && { node_context: { command: best.id, ...facts } }),
    };
  },
};
