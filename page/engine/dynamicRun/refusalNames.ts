import type { Network } from '../../../common/document/documentTypes';
import { nodeTitle } from '../../model/networkEdits/editedNodes';

/** The engine knows the nodes by their ids alone. What stands after "not" is a value that a node does not take. */
export function refusalWithNames(message: string, network: Network | undefined): string {
  return message.replace(/(?<!\bnot )“([^”]+)”/g, (_, id) => `“${nodeTitle(network, id)}”`);
}

/** The engine's answer about a dynamic network; a refusal calls the nodes by their names. */
export async function answerWithNames<Answer extends object>(
  network: Network | undefined,
  asked: Promise<Answer | { error: string }>,
): Promise<Answer> {
  let refusal: string;
  try {
    const answer = await asked;
    if (!('error' in answer && answer.error)) return answer as Answer;
    refusal = String(answer.error);
  } catch (error) {
    if (!(error instanceof Error) || error.name === 'AbortError') throw error;
    refusal = error.message;
  }
  throw new Error(refusalWithNames(refusal, network));
}
