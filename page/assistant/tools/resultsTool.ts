/*
 * Gives the assistant a summary of chosen nodes' results, with a question to the user that states
 * its size. The precheck, the question and the run each collect the summaries afresh from the
 * context, so each goes by the model and the active case as they are at that moment.
 */
import { textsOf } from '../turn/toolArguments';
import type { AssistantTool } from '../turn/toolTypes';
import { nodeForUser } from './nodeLookup';
import { collectResultSummaries, tokensOf } from './resultsSummary';

const NAMED_NODES = 3;

export const readResultsTool: AssistantTool = {
  name: 'read_results',
  description:
    'Read a summary of chosen nodes’ results in the active case (mean, standard deviation and percentiles, or the likeliest states), to explain them. Call this ONLY when the user asks you to look at or explain results. The user is asked each time and sees the size. At most 12 nodes.',
  parameters: {
    type: 'object',
    properties: {
      nodes: {
        type: 'array',
        items: { type: 'string', maxLength: 200 },
        maxItems: 12,
        description: 'The nodes, by name or id.',
      },
    },
    required: ['nodes'],
  },
  permission: 'results',
  // Names the first three nodes and counts the rest: five nodes read as three names "and 2 more".
  describe({ nodes }, context) {
    const names = textsOf(nodes).map((each) => nodeForUser(context, each));
    const more = names.length - NAMED_NODES;
    const shown = names.slice(0, NAMED_NODES).join(', ');
    return `read the results of ${shown}${more > 0 ? ` and ${more} more` : ''}`;
  },
  precheck({ nodes }, context) {
    const collected = collectResultSummaries(context, textsOf(nodes));
    return 'error' in collected ? collected : undefined;
  },
  mustAsk({ nodes }, context) {
    const collected = collectResultSummaries(context, textsOf(nodes));
    // There is nothing to send after an error, so there is no size to ask about.
    if ('error' in collected) return undefined;
    const { summaries, chars } = collected;
    const whose = summaries.length === 1 ? 'node’s results' : 'nodes’ results';
    return `This sends a summary of ${summaries.length} ${whose}, about ${tokensOf(chars)} tokens, to the assistant’s provider.`;
  },
  run({ nodes }, context) {
    const collected = collectResultSummaries(context, textsOf(nodes));
    if ('error' in collected) return collected;
    const { summaries, missing, overTime } = collected;
    // The two lists of nodes left out appear only when they hold something; spreading a length of
    // 0 adds no key.
    return {
      case: context.activeCaseId(),
      results: summaries,
      ...(missing.length && { not_calculated: missing }),
      ...(overTime.length && { shown_over_time_only: overTime }),
    };
  },
};
