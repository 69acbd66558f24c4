import type { ModelAttempt, ModelInfo, ModelNeed } from '../../common/bridge/assistantTypes';
import { DEFAULT_CAP } from './chatWire';
import { isReasoningModel, unsuitableReason } from './modelSuitability';

const MAX_MODEL_ATTEMPTS = 3;

/** The requested model, then those to ask when it cannot answer: more output first, then the steady ones. */
export function buildModelChain(requestedId: string, catalogue: ModelInfo[], need: ModelNeed): string[] {
  const requested = catalogue.find(({ id }) => id === requestedId);
  if (!requested) return [requestedId];

  const priceDistance = ({ promptPrice = 0 }: ModelInfo) =>
    requested.free ? 0 : Math.abs(promptPrice - (requested.promptPrice ?? 0));
  const candidates = catalogue
    .filter((model) => model.id !== requestedId && model.free === requested.free)
    .filter((model) => !unsuitableReason(model, need))
    .sort((one, other) => priceDistance(one) - priceDistance(other) || capOf(other) - capOf(one));
  const isRoomier = (model: ModelInfo) => capOf(model) > capOf(requested);
  const isSteadier = (model: ModelInfo) => !isRoomier(model) && !isReasoningModel(model) && model.structured;

  const chain = [requested, ...candidates.filter(isRoomier), ...candidates.filter(isSteadier)];
  return [...new Set(chain.map(({ id }) => id))].slice(0, MAX_MODEL_ATTEMPTS);
}

/** Why another model answered, as the rest of a sentence that begins with the requested one. */
export function switchReason(attempt: ModelAttempt | undefined, unavailable?: string, busy?: string): string {
  if (unavailable) return `isn’t available to the modeller (${unavailable})`;
  if (busy) return `is busy right now (${busy})`;
  if (!attempt || attempt.outcome === 'truncated') return 'kept running out of output room';
  return attempt.outcome === 'timedOut' ? 'was too slow' : 'returned an error';
}

/** The first sentence of the provider's refusal, without the model's name. */
export function refusalReason(model: string, message: string): string {
  const [sentence = ''] = message.split(/(?<=[.!?])\s/);
  const reason = sentence
    .replace(model, '')
    .trim()
    .replace(/^(?:is|was) /i, '')
    .replace(/[.!?]$/, '')
    .trim();
  return (reason || 'refused').slice(0, 120);
}

const capOf = ({ maxCompletionTokens }: ModelInfo) => maxCompletionTokens || DEFAULT_CAP;
