import type {
  AssistantBridge,
  ChatMessage,
  ChatReply,
  ChatRequest,
  ToolCall,
} from '../../../common/bridge/assistantTypes';
import { assistantTools, findTool, toolDefinitions } from './assistantTools';
import { resultText, runToolCall, type ToolCallOptions } from './runToolCall';
import { type AssistantTool, type AssistantTurnState, newTurnState, type ToolResult } from './toolTypes';

export interface TurnOptions extends ToolCallOptions {
  bridge: Pick<AssistantBridge, 'chat'>;
  /** The conversation so far, without system messages. */
  history: ChatMessage[];
  userText: string;
  system: string;
  model: string;
  tools?: AssistantTool[];
  /** Ends the turn at once. */
  stop?: AbortSignal;
}

export interface TurnResult {
  /** The answer; of one that was cut off for good, what came of it. */
  text: string;
  /** What to send with the next message: unchanged unless there was an answer. */
  history: ChatMessage[];
  /** The model that answered, and the one that was asked when that is another. */
  model?: string;
  switchedFrom?: string;
  cancelled?: boolean;
  noKey?: boolean;
  error?: string;
  /** What the tools did to the model, whatever came of the answer. */
  changes: string[];
  /** The networks that got new nodes. */
  layout: string[];
}

const MOST_STEPS = 6;
const MOST_CALLS = 12;
const LAST_STEP =
  'This is the last step of this answer. Do not call any tool: reply to the user now, in words, with what was done and what is left to do.';
const TOO_MANY_STEPS =
  'I stopped there: that took more steps than one answer should. Try asking for one thing at a time.';
const TOO_MANY_CALLS = 'Too many tool calls in one turn. Answer with what you have.';
const SHARED_EARLIER = '(results shared earlier; ask again to read them)';

/**
 * One answer of the assistant: asks the language model, runs the tools it calls and asks again, until it answers in
 * words.
 */
export async function runAssistantTurn(options: TurnOptions): Promise<TurnResult> {
  const { history, userText, tools = assistantTools } = options;
  const turn = newTurnState();
  const messages: ChatMessage[] = [...trimHistory(history), { role: 'user', content: userText }];
  /** Results stay out of what later messages send. */
  const shared = new Set<ChatMessage>();
  const end = (ended: Partial<TurnResult>): TurnResult => ({
    history,
    ...ended,
    text: ended.text ?? '',
    changes: turn.changes,
    layout: [...turn.layoutNetworks],
  });
  const answered = (text: string, more?: Partial<TurnResult>) => {
    const kept = messages.map((each) => (shared.has(each) ? { ...each, content: SHARED_EARLIER } : each));
    // Some providers refuse a conversation with an empty answer in it.
    const answer: ChatMessage = { role: 'assistant', content: text || '(no answer)' };
    return end({ text, history: [...kept, answer], ...more });
  };

  let calls = 0;
  for (let step = 1; step <= MOST_STEPS; step++) {
    const isLast = step === MOST_STEPS;
    const reply = await askModel(options, chatRequest(options, messages, isLast));
    if (!reply || reply.cancelled) return end({ cancelled: true });
    if (reply.usedStub) return end({ noKey: true });
    if (reply.error) return end({ text: reply.partial, error: reply.error, model: reply.model });

    const { content = '', model, switchedFrom } = reply;
    const text = content.trim();
    const asked = (!isLast && reply.toolCalls) || [];
    if (!asked.length && (text || !isLast)) return answered(text, { model, switchedFrom });
    if (!asked.length) break;

    messages.push({ role: 'assistant', content, toolCalls: asked });
    for (const call of asked) {
      const result =
        ++calls > MOST_CALLS ? { error: TOO_MANY_CALLS } : await runCall(options, call, tools, turn);
      if (!result || options.stop?.aborted) return end({ cancelled: true });
      const message: ChatMessage = { role: 'tool', toolCallId: call.id, content: resultText(result) };
      messages.push(message);
      if (findTool(call.name, tools)?.permission === 'results' && !result.error) shared.add(message);
    }
  }
  return answered(TOO_MANY_STEPS);
}

/** The newest messages, from a user's message on, so that no tool's answer stands without its call. */
export function trimHistory(messages: ChatMessage[], most = 40): ChatMessage[] {
  if (messages.length <= most) return messages;
  const window = messages.slice(-most);
  const first = window.findIndex(({ role }) => role === 'user');
  return first < 0 ? [] : window.slice(first);
}

function chatRequest({ system, model, tools }: TurnOptions, messages: ChatMessage[], isLast: boolean) {
  const request: ChatRequest = {
    messages: [{ role: 'system', content: isLast ? `${system}\n${LAST_STEP}` : system }, ...messages],
    model,
    tools: toolDefinitions(tools),
    expectBrief: false,
  };
  return isLast ? { ...request, toolChoice: 'none' as const } : request;
}

/** Nothing when the user stopped the turn. A host that can't answer is a failure like others. */
function askModel({ bridge, stop }: TurnOptions, request: ChatRequest): Promise<ChatReply | undefined> {
  const reply = bridge.chat(request).catch((error: Error) => ({ content: '', error: error.message }));
  return unlessStopped(reply, stop);
}

/**
 * Nothing when the user stopped the turn meanwhile. A calculation or an analysis is not waited for then; every other
 * tool is, so that all it changed is told.
 */
async function runCall(
  options: TurnOptions,
  call: ToolCall,
  tools: AssistantTool[],
  turn: AssistantTurnState,
): Promise<ToolResult | undefined> {
  const { stop } = options;
  const onTool: ToolCallOptions['onTool'] = (report) => ended || options.onTool?.(report);
  let ended = false;
  const result = runToolCall({ ...options, onTool }, call, tools, turn);
  if (findTool(call.name, tools)?.permission !== 'calculate') return result;
  const inTime = await unlessStopped(result, stop);
  ended = !inTime;
  return inTime;
}

async function unlessStopped<Value>(value: Promise<Value>, stop?: AbortSignal): Promise<Value | undefined> {
  if (!stop) return value;
  if (stop.aborted) return undefined;
  let leave = () => {};
  const stopped = new Promise<undefined>((resolve) => {
    leave = () => resolve(undefined);
    stop.addEventListener('abort', leave);
  });
  try {
    return await Promise.race([value, stopped]);
  } finally {
    stop.removeEventListener('abort', leave);
  }
}
