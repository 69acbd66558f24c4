/*
 * Carries one user message through to a reply, trying a chain of models in turn until one answers.
 * Each call registers a turn that can be cancelled, reads the key, then races the chain against a
 * time limit for the whole turn. The outcome of each attempt decides whether to return, go on to
 * the next model, or remember the model as busy or unavailable for later turns. The turn object is
 * shared with the requests, so cancelling it both aborts those in flight and stops further ones.
 */
import type { ChatReply, ChatRequest, ModelAttempt } from '../../common/bridge/assistantTypes';
import { readLlmKey } from './assistantKey';
import { attemptModel, CANNOT_ANSWER } from './attemptModel';
import { getCatalog } from './modelCatalogue';
import { buildModelChain, refusalReason, switchReason } from './modelChain';
import { busyReason, noteBusy, noteTurn, noteUnavailable, unavailableReason } from './modelNotes';
import type { ChatTurn } from './providerRequest';

const TURN_MINUTES = 4;
const TURN_DEADLINE_MS = TURN_MINUTES * 60_000;
const NO_KEY: ChatReply = {
  content:
    'The assistant is offline. Add an OpenRouter key under Settings → Assistant, then send your message again.',
  usedStub: true,
  model: 'stub',
};

const activeTurns = new Set<ChatTurn>();

/** The next message of the assistant, from the requested model or one that stands in for it. Failures are replies too. */
export async function chat(request: ChatRequest, onProgress: (text: string) => void): Promise<ChatReply> {
  const turn: ChatTurn = { cancelled: false, inFlight: new Set() };
  // Before the key is read, which can take seconds: a stop meanwhile counts.
  activeTurns.add(turn);
  let ceiling: NodeJS.Timeout | undefined;
  try {
    const key = await readLlmKey();
    if (!key) return NO_KEY;
    // Settles only when the time runs out. It also covers waiting for the catalogue, which the
    // deadline passed to the attempts does not interrupt. Cancelling and settling happen without a
    // pause between them, so the user gets the timeout reply and not "Stopped.".
    const stopped = new Promise<ChatReply>((settle) => {
      ceiling = setTimeout(() => {
        cancelTurn(turn);
        settle({ content: '', timedOut: true, error: tooSlow(request.model) });
      }, TURN_DEADLINE_MS);
    });
    const reply = await Promise.race([runTurn(key, request, turn, onProgress), stopped]);
    // The reply of the time limit above carries no attempts, so nothing is noted for it.
    if (reply.attempts?.length) noteTurn(request.model, reply.attempts);
    return reply;
  } finally {
    clearTimeout(ceiling);
    activeTurns.delete(turn);
  }
}

/** Stops every running turn. */
export function cancel(): void {
  activeTurns.forEach(cancelTurn);
}

function cancelTurn(turn: ChatTurn) {
  // The flag lets an attempt tell an abort from a connection problem, which it would retry, and it
  // also ends a turn that is between two requests.
  turn.cancelled = true;
  for (const request of turn.inFlight) request.abort();
  turn.inFlight.clear();
}

async function runTurn(
  key: string,
  request: ChatRequest,
  turn: ChatTurn,
  onProgress: (text: string) => void,
): Promise<ChatReply> {
  const requested = request.model;
  const deadline = Date.now() + TURN_DEADLINE_MS;
  const catalogue = await getCatalog();
  const chain = buildModelChain(requested, catalogue, { tools: Boolean(request.tools?.length) });
  const attempts: ModelAttempt[] = [];
  const cutOff: string[] = [];
  let partial = '';
  let error = CANNOT_ANSWER;

  for (const model of troubledLast(chain)) {
    if (attempts.length) onProgress(`Trying ${model}…`);
    const started = Date.now();
    const attempt: ModelAttempt = { model, outcome: 'error', requests: 0, ms: 0 };
    const info = catalogue.find(({ id }) => id === model);
    const onRequest = () => attempt.requests++;
    const result = await attemptModel(key, model, info, request, { deadline, turn, onProgress, onRequest });
    attempt.outcome = result.outcome;
    attempt.ms = Date.now() - started;
    // Added before the outcome is examined, so every return below includes this attempt; the error
    // set later still reaches it, as it is the same object.
    attempts.push(attempt);

    switch (result.outcome) {
      case 'cancelled':
        return { content: '', cancelled: true, error: 'Stopped.', attempts };
      case 'answered': {
        const { content, toolCalls } = result;
        return {
          content,
          ...(toolCalls && { toolCalls }),
          model,
          attempts,
          ...switched(requested, attempts),
        };
      }
      case 'timedOut':
        // Falls back to text that an earlier model left behind when this one produced none.
        partial = result.partial || partial;
        return { content: '', timedOut: true, error: tooSlow(model), attempts, ...(partial && { partial }) };
      case 'truncated':
        cutOff.push(model);
        if (result.partial.length > partial.length) partial = result.partial;
        break;
      case 'error':
        // Each failure replaces the one before, so the reply reports the last.
        attempt.error = error = result.error;
        if (result.refused) noteUnavailable(model, refusalReason(model, error));
        if (result.busy) noteBusy(model, result.busy);
        // The key itself is at fault, so the remaining models would fail as well.
        if (result.keyFault) return { content: '', error, attempts };
    }
  }
  // One cut-off answer is enough to report the turn as truncated, even if a later model failed
  // with an error.
  if (!cutOff.length) return { content: '', error, attempts };
  return { content: '', truncated: true, error: keptCutOff(cutOff), attempts, ...(partial && { partial }) };
}

/** Models that were refused or busy a short while ago are still tried, after the others. */
function troubledLast(chain: string[]) {
  // Keeps the chain's order within both groups: with a, b, c and a busy, the order becomes b, c,
  // a.
  const troubled = new Set(chain.filter((model) => unavailableReason(model) || busyReason(model)));
  return [...chain.filter((model) => !troubled.has(model)), ...troubled];
}

/** The last attempt answered. */
function switched(requested: string, attempts: ModelAttempt[]): Partial<ChatReply> {
  if (attempts.at(-1)!.model === requested) return {};
  // Finds nothing when the requested model was moved to the end and another answered first; the
  // notes about it then have to supply the reason.
  const own = attempts.find(({ model }) => model === requested);
  const reason = switchReason(own, unavailableReason(requested), busyReason(requested));
  return { switchedFrom: requested, switchReason: reason };
}

function tooSlow(model: string) {
  return (
    `${model} didn’t finish within ${TURN_MINUTES} minutes, so I stopped waiting. Thinking models on free endpoints ` +
    'are often this slow. Try a standard model, which usually answers in seconds.'
  );
}

function keptCutOff(models: string[]) {
  const stopped =
    models.length > 1
      ? `I tried ${models.length} models (${models.join(', ')}) and each one stopped`
      : `${models[0]} stopped`;
  return (
    `The reply kept getting cut off. ${stopped} part-way through. The model probably spent its output limit on ` +
    'thinking. Choose a different model in Application settings, under Assistant, ideally a non-thinking one with a ' +
    'larger output limit, or try again.'
  );
}
