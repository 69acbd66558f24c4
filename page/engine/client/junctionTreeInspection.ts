/*
 * Builds the engine's document from the model, sends it for inspection and returns the estimates.
 * Failures that mean the route cannot be used are marked `unavailable`, so a caller can tell them
 * from a refusal of the model.
 */
import type { Model } from '../../../common/document/documentTypes';
import type { JunctionTreeEstimates } from '../planning/junctionTreeFeasibility';
import {
  askWithDocument,
  markedError,
  type RouteOptions,
  type RouteReply,
  requireNetworks,
} from '../routes/routeClient';
import { engineModel } from './engineDocument';

interface InspectOptions extends RouteOptions {
  /** How many states a node without states of its own is counted with. */
  simNodeStates?: number;
}

/** How large the engine's junction trees would be, without a calculation. */
export async function inspectJunctionTrees(
  model: Model,
  { simNodeStates, ...options }: InspectOptions = {},
): Promise<JunctionTreeEstimates> {
  requireNetworks(model, 'No model to inspect');
  const { json } = await engineModel(model, { server: options.server });
  // A count of 0 is left out just like a missing one.
  const fields = simNodeStates ? { simNodeStates } : {};
  let reply: RouteReply | null;
  try {
    reply = await askWithDocument('junctiontree/inspect', model, json, fields, options);
  } catch (error) {
    const { name, message } = error as Error;
    // A cancelled request is passed on unchanged, so that it is not taken for an engine that
    // cannot be reached.
    if (name === 'AbortError') throw error;
    throw markedError(`inspect endpoint unreachable: ${message}`, { unavailable: true });
  }
  if (!reply) throw new Error('junction-tree inspection failed: the engine did not accept the model');
  if (reply.status === 404) throw markedError('inspect endpoint unavailable (404)', { unavailable: true });
  const { answer } = reply;
  // Success without results is a failure too; the engine's messages are preferred to the general
  // sentence.
  if (answer?.status !== 'success' || !answer.results)
    throw new Error(answer?.messages?.join('\n') || 'junction-tree inspection failed');
  return answer.results as JunctionTreeEstimates;
}
