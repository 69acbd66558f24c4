import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach } from 'vitest';

interface ProviderRequest {
  path: string;
  authorization?: string;
  /** Of a chat request. */
  body: { model: string; max_tokens: number; reasoning?: object; messages: object[]; tools?: object[] };
}

type Answer = { status?: number; body: unknown } | ((response: ServerResponse) => void);

/** Stands for the models' provider in tests: each model gives its answers in turn, the last one again and again. */
export function testProvider() {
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
    provider.requests.push({ path, authorization: request.headers.authorization, body });
    const list = path.endsWith('/user') ? (provider.keyModels ?? provider.models) : provider.models;
    const queue = provider.answers[body.model] ?? [];
    const next = path.endsWith('completions') ? (queue.length > 1 ? queue.shift()! : queue[0]!) : list;
    if (typeof next === 'function') return next(response);
    response.writeHead(next.status ?? 200, { 'Content-Type': 'application/json' });
    response.end(typeof next.body === 'string' ? next.body : JSON.stringify(next.body));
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

/** A successful answer with this text; `more` goes into its choice. */
export function says(content: string, more: object = {}): Answer {
  return { body: { choices: [{ message: { content }, finish_reason: 'stop', ...more }] } };
}
