import { setTimeout as sleep } from 'node:timers/promises';
import type { ChatRequest, ModelInfo, ToolCall } from '../../common/bridge/assistantTypes';
import { chatBody, type ModelAnswer, outputBudget, promptSize, readAnswer } from './chatWire';
import { noteStartingRung, startingRungOf } from './modelNotes';
import {
  busyWords,
  friendlyHttpError,
  isBusyStatus,
  isKeyFault,
  namesOutputLimit,
  providerMessage,
} from './providerErrors';
import { type ChatTurn, fetchBounded, providerAddress, TimeLimitReached } from './providerRequest';
import { replyLooksCutOff } from './replyCutOff';

type AttemptResult =
  | { outcome: 'answered'; content: string; toolCalls?: ToolCall[] }
  /** `partial`: the longest text that was cut off. */
  | { outcome: 'truncated' | 'timedOut'; partial: string }
  | { outcome: 'cancelled' }
  /** `busy`: why the model is busy. `refused`: the provider does not serve it to this key. `keyFault`: nor any other. */
  | { outcome: 'error'; error: string; busy?: string; refused?: boolean; keyFault?: boolean };

interface AttemptContext {
  /** When the whole turn ends, in milliseconds since the epoch. */
  deadline: number;
  turn: ChatTurn;
  onProgress(text: string): void;
  /** Called before every request. */
  onRequest(): void;
}

export const CANNOT_ANSWER = 'The assistant couldn’t answer. Try again.';
const MAKER = 'https://zorvik.example';
const TRIES = 3;
const MIN_BUDGET = 2048;
/** Kept for the answer when the model may think. */
const ANSWER_RESERVE = 4096;
const THINK_BUDGET = 2048;
/** A timer may end this much before the clock says so. */
const TIMER_SLACK_MS = 20;

/** How much a model may think, from the most to the least. */
const LADDER: { reasoning(budget: number): object; progress: string }[] = [
  { reasoning: (budget) => ({ exclude: true, max_tokens: thinkingBudget(budget) }), progress: '' },
  {
    reasoning: () => ({ exclude: true, effort: 'low' }),
    progress: 'Still cut off. Asking the model to think less…',
  },
  { reasoning: () => ({ enabled: false }), progress: 'Still cut off. Asking the model not to think…' },
];

/**
 * Asks one model until it answers or another try would not help: less thinking when it is cut off, less output when it
 * refuses the limit, a pause when it is busy.
 */
export async function attemptModel(
  key: string,
  model: string,
  info: ModelInfo | undefined,
  request: ChatRequest,
  { deadline, turn, onProgress, onRequest }: AttemptContext,
): Promise<AttemptResult> {
  const thinks = info?.reasoning !== false;
  const lastRung = thinks ? LADDER.length - 1 : 0;
  const firstRung = Math.min(startingRungOf(model) ?? 0, lastRung);
  const body = chatBody(request);
  let rung = firstRung;
  let budget = outputBudget(info, promptSize(request));
  let retries = 0;
  let partial = '';
  let error = CANNOT_ANSWER;

  const isLate = () => Date.now() >= deadline - TIMER_SLACK_MS;
  const failed = (more: { busy?: string; refused?: boolean; keyFault?: boolean } = {}): AttemptResult => ({
    outcome: 'error',
    error,
    ...more,
  });
  const stepDown = (progress = LADDER[rung + 1]!.progress): undefined => {
    rung++;
    onProgress(progress);
  };
  /** Nothing when the model is to be asked again, after a pause; else the failure. */
  const retry = async (progress: string, busy?: string) => {
    if (++retries >= TRIES) return failed(busy ? { busy } : {});
    if (progress) onProgress(progress);
    await sleep(700 * 2 ** retries);
  };
  const retryBusy = (status: number) => retry('The endpoint is busy. Retrying…', busyWords(status));

  const send = () => {
    const reasoning = thinks ? { reasoning: LADDER[rung]!.reasoning(budget) } : {};
    const init = {
      method: 'POST',
      headers: {
        Authorization: `Bearer ${key}`,
        'Content-Type': 'application/json',
        'HTTP-Referer': MAKER,
        'X-Title': 'Zorvik modeller',
      },
      body: JSON.stringify({ model, ...body, max_tokens: budget, ...reasoning }),
    };
    return fetchBounded(providerAddress('/api/v1/chat/completions'), init, deadline, turn);
  };

  async function onAnswer(answer: ModelAnswer): Promise<AttemptResult | undefined> {
    const { text, toolCalls, endedNormally } = answer;
    if (!text && !toolCalls.length && answer.error) {
      const { code, message } = answer.error;
      error = `${model}: ${message}`;
      if (rung < lastRung) return stepDown('The model’s provider returned an error. Trying another setting…');
      return isBusyStatus(code) ? retryBusy(code) : failed();
    }
    const cutOff = answer.hitCap || (text && !toolCalls.length && replyLooksCutOff(text, { endedNormally }));
    if (cutOff) {
      if (text.length > partial.length) partial = text;
      return rung < lastRung ? stepDown() : { outcome: 'truncated', partial };
    }
    if (!text && !toolCalls.length) {
      error = 'OpenRouter returned an empty response.';
      return retry('');
    }
    if (rung > firstRung) noteStartingRung(model, rung);
    return { outcome: 'answered', content: text, ...(toolCalls.length && { toolCalls }) };
  }

  async function onRefusal(status: number, answer: string): Promise<AttemptResult | undefined> {
    if (budget > MIN_BUDGET && namesOutputLimit(status, answer)) {
      budget = Math.max(MIN_BUDGET, Math.floor(budget / 2));
      return;
    }
    error = friendlyHttpError(status, answer);
    if (status === 403 || status === 404) {
      error = providerMessage(answer) || error;
      return failed(/provider returned error/i.test(error) ? { busy: 'provider error' } : { refused: true });
    }
    if (isKeyFault(status)) return failed({ keyFault: true });
    return isBusyStatus(status) ? retryBusy(status) : failed();
  }

  async function onFailure(failure: unknown): Promise<AttemptResult | undefined> {
    if (turn.cancelled) return { outcome: 'cancelled' };
    if (failure instanceof TimeLimitReached) {
      if (isLate()) return { outcome: 'timedOut', partial };
      // Another model is quicker than a second try of this one.
      error = `${model} didn’t respond within 120s.`;
      return failed({ busy: 'too slow' });
    }
    error = (failure as Error).message || CANNOT_ANSWER;
    return retry('Connection problem. Retrying…');
  }

  async function ask(): Promise<AttemptResult | undefined> {
    let answer: ModelAnswer;
    try {
      const { ok, status, body: text } = await send();
      if (!ok) return await onRefusal(status, text);
      answer = readAnswer(text, budget);
    } catch (failure) {
      return onFailure(failure);
    }
    return onAnswer(answer);
  }

  for (let passes = lastRung + 7; passes > 0; passes--) {
    if (turn.cancelled) return { outcome: 'cancelled' };
    if (isLate()) return { outcome: 'timedOut', partial };
    onRequest();
    const result = await ask();
    if (result) return result;
  }
  return failed();
}

function thinkingBudget(budget: number) {
  return Math.max(1024, Math.min(THINK_BUDGET, budget - ANSWER_RESERVE));
}
