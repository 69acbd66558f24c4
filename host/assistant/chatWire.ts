import type { ChatMessage, ChatRequest, ModelInfo, ToolCall } from '../../common/bridge/assistantTypes';

/** What is read of the provider's answer. Its types are hopes: the text comes from outside. */
interface WireAnswer {
  choices?: WireChoice[];
  usage?: { completion_tokens?: unknown };
  error?: { code?: unknown; message?: unknown };
}

interface WireChoice {
  message?: { content?: unknown; tool_calls?: unknown };
  finish_reason?: unknown;
  native_finish_reason?: unknown;
}

interface WireToolCall {
  id?: unknown;
  function?: { name?: unknown; arguments?: unknown };
}

export interface ModelAnswer {
  text: string;
  toolCalls: ToolCall[];
  /** The provider says that the output limit was reached. */
  hitCap: boolean;
  endedNormally: boolean;
  error?: { code: number; message: string };
}

const DESIRED_MAX_TOKENS = 16_384;
/** The output that a model gives which states no limit of its own. */
export const DEFAULT_CAP = 8192;
const CHARS_PER_TOKEN = 3.5;
const CAP_REASONS = ['length', 'max_tokens', 'maxtokens', 'max_output_tokens', 'model_length'];

/** The body of a request, but for what changes from one try to the next. */
export function chatBody({ messages, tools, toolChoice = 'auto' }: ChatRequest) {
  const offered = tools?.length
    ? { tools: tools.map((tool) => ({ type: 'function', function: tool })), tool_choice: toolChoice }
    : {};
  return { messages: messages.map(toWire), ...offered };
}

/** How many tokens to ask for at first, so that they fit the model beside a prompt of this size. */
export function outputBudget(info: ModelInfo | undefined, promptChars: number): number {
  const cap = info?.maxCompletionTokens || Infinity;
  const context = info?.contextLength || Infinity;
  if (cap === Infinity && context === Infinity) return DEFAULT_CAP;
  const room = context - (Math.ceil(promptChars / CHARS_PER_TOKEN) + 512);
  return Math.max(1024, Math.min(DESIRED_MAX_TOKENS, cap, room));
}

export function promptSize({ messages, tools }: ChatRequest): number {
  const text = messages.reduce((sum, { content }) => sum + content.length, 0);
  return text + (tools?.length ? JSON.stringify(tools).length : 0);
}

const NOT_THE_PROVIDER =
  'What came back is no answer of OpenRouter. This network may want you to sign in to it first: open any page in a browser.';

/** Fails when the body is no JSON. */
export function readAnswer(body: string, maxTokens: number): ModelAnswer {
  const answer = parsed(body);
  const choice = answer.choices?.[0] ?? {};
  const { content, tool_calls } = choice.message ?? {};
  return {
    text: typeof content === 'string' ? content : '',
    toolCalls: readToolCalls(tool_calls),
    hitCap: hitOutputCap(choice, answer.usage, maxTokens),
    endedNormally: choice.finish_reason === 'stop',
    error: answer.error && {
      code: Number(answer.error.code),
      message: String(answer.error.message || 'the provider returned an error'),
    },
  };
}

/** Some providers call an answer finished that used up its output limit. */
function hitOutputCap(choice: WireChoice, usage: WireAnswer['usage'], maxTokens: number): boolean {
  const reasons = [choice.finish_reason, choice.native_finish_reason];
  const used = usage?.completion_tokens;
  return (
    reasons.some((reason) => CAP_REASONS.includes(String(reason).toLowerCase())) ||
    (typeof used === 'number' && used >= maxTokens)
  );
}

function parsed(body: string): WireAnswer {
  try {
    return JSON.parse(body) ?? {};
  } catch {
    throw new Error(NOT_THE_PROVIDER);
  }
}

function toWire({ role, content, toolCalls, toolCallId = '' }: ChatMessage) {
  if (role === 'tool') return { role, tool_call_id: toolCallId, content };
  if (role !== 'assistant' || !toolCalls?.length) return { role, content };
  const calls = toolCalls.map(({ id, name, arguments: text }) => ({
    id,
    type: 'function',
    function: { name, arguments: text },
  }));
  // Some providers refuse an empty text beside tool calls.
  return { role, content: content || null, tool_calls: calls };
}

function readToolCalls(list: unknown): ToolCall[] {
  if (!Array.isArray(list)) return [];
  return list.flatMap((call: WireToolCall | null, index) => {
    const { name, arguments: given = {} } = call?.function ?? {};
    if (typeof name !== 'string' || !name) return [];
    const id = typeof call?.id === 'string' && call.id ? call.id : `call_${index}`;
    return [{ id, name, arguments: typeof given === 'string' ? given : JSON.stringify(given) }];
  });
}
