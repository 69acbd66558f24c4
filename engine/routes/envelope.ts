import { errorSentence } from '../../common/files/systemErrors';
import { MAX_MESSAGE_BYTES } from '../../common/protocol/framing';
import type { EngineReply } from '../../common/routes/calculationTypes';
import { Refusal } from '../work/refusal';
import { jsonBytes, jsonPieces } from '../work/writtenList';

/** Room for the members that stand around an answer in its message. */
const MESSAGE_MARGIN = 4096;
const MB = 2 ** 20;

export function success(members: object): EngineReply {
  return { status: 'success', ...members };
}

/** An ordinary failure: whole sentences for the user, and `reason`, `code` … where a client acts on them. */
export function failure(messages: string | string[], members: object = {}): EngineReply {
  return { status: 'failure', messages: [messages].flat(), ...members };
}

export function cancelledAnswer(): EngineReply {
  return failure('The calculation was cancelled.', { reason: 'cancelled' });
}

/** The answer as the last event of a request whose progress is told: its `type` says how the request ended. */
export function lastEvent(answer: EngineReply): EngineReply {
  if (answer.status === 'success') return { type: 'result', ...answer };
  return { type: 'error', message: answer.messages?.join(' '), ...answer };
}

/** The token's document has been dropped, or was held by a service that has ended: clients send the model again. */
export function modelNotCached(): Refusal {
  return new Refusal('The model is no longer held by the engine.', { reason: 'model_not_cached' });
}

/** What the runtime says of a text that it cannot hold. */
const TOO_LONG = /string length/i;

function tooLarge(size: string): string {
  const limit = `${MAX_MESSAGE_BYTES / MB} MB`;
  return `The answer is larger than the app can read: ${size} (at most ${limit}). Ask for less: fewer rows or nodes.`;
}

/** What the runtime throws when the request, not the program, is at fault. */
const LIMITS: [pattern: RegExp, sentence: string][] = [
  [/call stack/i, 'The request is nested too deeply to be read.'],
  [TOO_LONG, tooLarge('over 500 MB')],
  [
    /allocation failed|array length|buffer length/i,
    'The engine has not enough memory for this. Ask for less, or give the engine more memory in the settings.',
  ],
];
const FAULTS = ['TypeError', 'RangeError', 'ReferenceError', 'SyntaxError', 'EvalError', 'URIError'];

/**
 * The answer that says in words why a request failed; undefined for a fault of the program, whose text would help
 * no user.
 */
export function failureOf(error: Error): EngineReply | undefined {
  if (error instanceof Refusal) return failure(error.message, error.members);
  if (error.name === 'CancelledError') return cancelledAnswer();
  const limit = LIMITS.find(([pattern]) => error.name === 'RangeError' && pattern.test(error.message));
  if (limit) return failure(limit[1]);
  return FAULTS.includes(error.name) ? undefined : failure(errorSentence(error));
}

/** The answer as UTF-8 JSON. One that no client could read is replaced by a sentence that says so. */
export function answerText(answer: EngineReply): Uint8Array<ArrayBuffer> {
  try {
    const pieces = jsonPieces(answer);
    const length = pieces.reduce((sum, piece) => sum + piece.length, 0);
    if (length > MAX_MESSAGE_BYTES - MESSAGE_MARGIN)
      return jsonBytes(refusedFor(tooLarge(`${Math.round(length / MB)} MB`), answer));
    return joined(pieces, length);
  } catch (error) {
    if (!(error instanceof RangeError && TOO_LONG.test(error.message))) throw error;
    return jsonBytes(refusedFor(tooLarge('over 500 MB'), answer));
  }
}

const refusedFor = (sentence: string, { type }: EngineReply) =>
  type ? lastEvent(failure(sentence)) : failure(sentence);

function joined(pieces: Uint8Array<ArrayBuffer>[], length: number) {
  if (pieces.length === 1) return pieces[0];
  const text = new Uint8Array(length);
  let at = 0;
  for (const piece of pieces) {
    text.set(piece, at);
    at += piece.length;
  }
  return text;
}
