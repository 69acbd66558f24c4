import type { ModelInfo, ModelNeed } from '../../common/bridge/assistantTypes';

const MIN_BILLIONS = 7;
const REASONING_NAME =
  /nemotron|thinking|reasoning|reasoner|qwq|deepseek-r|(?:^|[-/])(?:r1|o[1-9])(?=$|[-/])/i;

/** Models known by their id not to suit a chat that edits a model; the first row that fits counts. */
const UNSUITABLE: [id: RegExp, reason: string][] = [
  [/^thinkingmachines\/inkling/i, 'OpenRouter refuses it outside agentic harnesses, so every request fails'],
  [
    /^openrouter\/free$/i,
    'a router: each turn may be answered by a different model, so nothing learned about one applies',
  ],
  [
    /^nvidia\/nemotron-3\.5-lightning/i,
    'too slow for a chat: minutes per reply, and it ignores the thinking limit',
  ],
  [
    /^nvidia\/nemotron-3-nano-omni/i,
    'too weak: it often answered with a question and no model, and failed most checks',
  ],
  [/guard|content-safety|safeguard|moderation|shield/i, 'a safety classifier, not a chat model'],
  [/embed|rerank/i, 'makes embeddings or rankings, not replies'],
];

/** Why a model does not suit the assistant, or nothing. */
export function unsuitableReason(model: ModelInfo, need: ModelNeed): string | undefined {
  if (model.audio) return 'it writes audio, not text';
  if (need.tools && !model.tools) return 'it can’t call tools, which the assistant needs';
  const known = UNSUITABLE.find(([id]) => id.test(model.id));
  if (known) return known[1];
  const size = statedBillions(model.id);
  if (size < MIN_BILLIONS) return `too small (${size}B parameters) to keep to the reply format`;
}

/** Whether its name tells that a model thinks before it answers. */
export function isReasoningModel({ id, name }: ModelInfo): boolean {
  return REASONING_NAME.test(`${id} ${name}`);
}

/** The size that an id states, such as 3 in "chat-3.2-3b-instruct"; infinite when it states none. */
function statedBillions(id: string) {
  return Number(id.match(/(?:^|[-_/:])(\d+(?:\.\d+)?)b(?=$|[-_:.])/i)?.[1] ?? Infinity);
}
