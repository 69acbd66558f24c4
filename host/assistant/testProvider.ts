import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach } from 'vitest';

export interface ProviderRequest {
  path: string;
  authorization?: string;
  /** Of a chat request. */
  body: {
    model: string;
    max_tokens: number;
    reasoning?: object;
    messages: ProviderMessage[];
    tools?: object[];
    tool_choice?: string;
  };
}

interface ProviderMessage {
  role: string;
  content: string | null;
  tool_calls?: { id: string }[];
  tool_call_id?: string;
}

interface PlainAnswer {
  status?: number;
  body: unknown;
}

/** A function may write the response itself, or work out the answer from the request. */
type Answer = PlainAnswer | ((response: ServerResponse, request: ProviderRequest) => unknown);

interface ProviderOptions {
  /** Refuses conversations that the real provider refuses. */
  strict?: boolean;
}

/** Stands for the models' provider in tests: each model gives its answers in turn, the last one again and again. */
export function testProvider({ strict = false }: ProviderOptions = {}) {
  const provider = {
    requests: [] as ProviderRequest[],
    answers: {} as Record<string, Answer[]>,
    models: { body: { data: [] } } as Answer,
    keyModels: undefined as Answer | undefined,
    /** The chat requests, as each one's model and what it was asked to do. */
    asked: () => provider.requests.filter(({ path }) => path.endsWith('completions')).map(({ body }) => body),
  };

  async function answer(request: IncomingMessage, response: ServerResponse) {
    let text = '';
    for await (const part of request) text += part;
    const path = request.url!;
    const body = JSON.parse(text || '{}');
    const asked: ProviderRequest = { path, authorization: request.headers.authorization, body };
    provider.requests.push(asked);
    const list = path.endsWith('/user') ? (provider.keyModels ?? provider.models) : provider.models;
    const queue = provider.answers[body.model] ?? [refuses(404, `No endpoints found for ${body.model}`)];
    const isChat = path.endsWith('completions');
    const fault = strict && isChat && conversationFault(asked);
    const next = isChat ? (queue.length > 1 ? queue.shift()! : queue[0]!) : list;
    if (fault) return send(response, refuses(400, fault));
    const given = typeof next === 'function' ? await next(response, asked) : next;
    if (isPlainAnswer(given)) send(response, given);
  }

  function send(response: ServerResponse, given: PlainAnswer) {
    response.writeHead(given.status ?? 200, { 'Content-Type': 'application/json' });
    response.end(typeof given.body === 'string' ? given.body : JSON.stringify(given.body));
  }

  const server = createServer(answer);
  beforeAll(async () => {
    await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
    process.env.ZORVIK_MODEL_PROVIDER = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  });
  beforeEach(() => {
    Object.assign(provider, {
      requests: [],
      answers: {},
      models: { body: { data: [] } },
      keyModels: undefined,
    });
  });
  afterAll(() => {
    server.closeAllConnections();
    server.close();
  });
  return provider;
}

const isPlainAnswer = (given: unknown): given is PlainAnswer =>
  !!given && typeof given === 'object' && 'body' in given;

/** A successful answer with this text; `more` goes into its choice. */
export function says(content: string, more: object = {}): PlainAnswer {
  return { body: { choices: [{ message: { content }, finish_reason: 'stop', ...more }] } };
}

let lastCall = 0;

/** An answer that calls tools. Arguments given as text go out as they are, so also when they are no JSON. */
export function calls(
  tools: [name: string, args?: object | string][],
  content: string | null = null,
): PlainAnswer {
  const tool_calls = tools.map(([name, args = {}]) => ({
    id: `call_${++lastCall}`,
    type: 'function',
    function: { name, arguments: typeof args === 'string' ? args : JSON.stringify(args) },
  }));
  return says('', { message: { content, tool_calls }, finish_reason: 'tool_calls' });
}

/** The provider's own form of a failure. */
export function refuses(status: number, message: string): PlainAnswer {
  return { status, body: { error: { code: status, message } } };
}

/** An answer that waits until the test gives it. `asked` tells when it was asked for, `brokenOff` when nobody waits. */
export function holds() {
  const [asked, tellAsked] = signal();
  const [brokenOff, tellBrokenOff] = signal();
  const [answer, give] = signal<PlainAnswer>();
  return {
    asked,
    brokenOff,
    give,
    answer: (response: ServerResponse) => {
      tellAsked();
      response.on('close', () => response.writableFinished || tellBrokenOff());
      return answer;
    },
  };
}

function signal<Value = void>(): [Promise<Value>, (value: Value) => void] {
  let tell!: (value: Value) => void;
  const told = new Promise<Value>((resolve) => {
    tell = resolve;
  });
  return [told, tell];
}

/** What the tools answered since the user's last message, the newest last. */
export function toolResults({ body }: ProviderRequest): Record<string, unknown>[] {
  const { messages } = body;
  const asked = messages.findLastIndex(({ role }) => role === 'user');
  return messages
    .slice(asked)
    .filter(({ role }) => role === 'tool')
    .map(({ content }) => JSON.parse(content!));
}

/** A model of the provider's list; without tools it does not suit the assistant. */
export function modelEntry(id: string, { tools = true } = {}) {
  return {
    id,
    name: id.split('/').at(-1),
    pricing: { prompt: '0.000001', completion: '0.000002' },
    supported_parameters: tools ? ['tools', 'response_format'] : ['response_format'],
    context_length: 200_000,
    top_provider: { max_completion_tokens: 32_000 },
  };
}

/** Why the real provider would refuse the conversation: each call of a tool has its answer right after it, and only there. */
function conversationFault({ authorization, body }: ProviderRequest): string | undefined {
  if (!authorization?.startsWith('Bearer ')) return 'No auth credentials found';
  let open: string[] = [];
  for (const { role, tool_calls = [], tool_call_id = '' } of body.messages) {
    if (role === 'tool') {
      if (!open.includes(tool_call_id)) return `The tool message "${tool_call_id}" answers no call`;
      open = open.filter((id) => id !== tool_call_id);
    } else {
      if (open.length) return `The calls ${open.join(', ')} have no tool message`;
      open = tool_calls.map(({ id }) => id);
    }
  }
  return open.length ? `The calls ${open.join(', ')} have no tool message` : undefined;
}
