/*
 * Carries requests, messages and pushes between host handlers and the pages connected by
 * WebSocket. A socket becomes a page once its first message is a hello with the right key; from
 * then on its messages go to the handler registered for their channel. Questions run the other
 * way: `ask` pushes one with an id, and the page's reply comes back as a "platform:answer"
 * message. When a socket closes, its page is dropped and its open questions settle with undefined.
 */
import type { RawData, WebSocket } from 'ws';
import { errorSentence } from '../../common/files/systemErrors';
import type { PageLoad, Platform } from './index';
import { decodeMessage, framesOf } from './messageFormat';

/** What the page sends. The first message of a connection is the hello; nothing else counts before it. */
export type PageMessage =
  | { kind: 'hello'; key: string }
  | { kind: 'invoke'; id: number; channel: string; payload?: unknown }
  | { kind: 'send'; channel: string; payload?: unknown };

/** What the host sends. */
export type HostMessage =
  | { kind: 'answer'; id: number; value?: unknown }
  | { kind: 'failure'; id: number; message: string }
  | { kind: 'push'; channel: string; payload?: unknown };

// biome-ignore lint/suspicious/noExplicitAny: each handler names the payload that its channel carries.
type Handler = (payload: any, page: PageLoad) => unknown;

export interface PageChannels extends Pick<Platform, 'onRequest' | 'onMessage' | 'push'> {
  /** Takes a new connection, which counts as a page once it has said the key. */
  connect(socket: WebSocket, key: string): void;
  /** The page last loaded or focused; waits for one when there is none. */
  currentPage(): Promise<PageLoad>;
  /** Asks a question of the layer's own script in the page; undefined when the page goes away before it answers. */
  ask<Answer>(channel: string, question: object, page?: PageLoad): Promise<Answer | undefined>;
}

/**
 * In milliseconds; a socket that has sent nothing by then is terminated.
 */
const HELLO_TIME = 10_000;

export function pageChannels(log: (line: string) => void): PageChannels {
  // One handler per channel: registering again replaces the earlier one.
  const requests = new Map<string, Handler>();
  const messages = new Map<string, Handler>();
  // Insertion order matters here: it decides which page becomes current when the current one
  // closes.
  const pages = new Map<PageLoad, (message: HostMessage) => void>();
  const awaitingPage: ((page: PageLoad) => void)[] = [];
  const questions = new Map<number, { page: PageLoad; settle: (answer: unknown) => void }>();
  let current: PageLoad | undefined;
  // Numbers pages and questions alike, so no two of them share an id.
  let count = 0;

  const channels: PageChannels = {
    onRequest: (channel, handler) => void requests.set(channel, handler),
    onMessage: (channel, handler) => void messages.set(channel, handler),
    push(channel, payload, page) {
      // Without a page the push goes to all; for a page that has gone nothing is sent.
      for (const [each, send] of pages) if (!page || page === each) send({ kind: 'push', channel, payload });
    },
    connect(socket, key) {
      const timer = setTimeout(() => socket.terminate(), HELLO_TIME);
      socket.on('error', () => socket.terminate());
      socket.on('close', () => clearTimeout(timer));
      // Takes the first message alone. `open` adds the lasting listener within this same call, so
      // a message right behind the hello is not lost.
      socket.once('message', (data, binary) => {
        clearTimeout(timer);
        const hello = read(data, binary);
        if (hello?.kind !== 'hello' || hello.key !== key) return socket.close(1008, 'Refused');
        open(socket);
      });
    },
    currentPage: () =>
      current ? Promise.resolve(current) : new Promise((settle) => awaitingPage.push(settle)),
    async ask<Answer>(channel: string, question: object, asked?: PageLoad) {
      const page = asked ?? (await channels.currentPage());
      // The close of such a page has already passed, so nothing would be left to settle the
      // question.
      if (page.gone.aborted) return undefined;
      const id = ++count;
      // The promise's function runs at once, so the question is on record before the push goes
      // out.
      const answer = new Promise<unknown>((settle) => questions.set(id, { page, settle }));
      channels.push(channel, { ...question, id }, page);
      return answer as Promise<Answer | undefined>;
    },
  };

  channels.onMessage<{ id: number; answer: unknown }>('platform:answer', ({ id, answer }, page) => {
    const question = questions.get(id);
    // Drops answers from a page that was not asked, and second answers, whose question is already
    // deleted.
    if (question?.page !== page) return;
    questions.delete(id);
    question.settle(answer);
  });
  function open(socket: WebSocket) {
    const gone = new AbortController();
    const page: PageLoad = { id: ++count, gone: gone.signal };
    const send = (message: HostMessage) => {
      // A handler may finish after its page has closed; its answer is then dropped.
      if (socket.readyState !== socket.OPEN) return;
      for (const frame of framesOf(message)) socket.send(frame);
    };
    pages.set(page, send);
    current = page;
    socket.on('message', (data, binary) => {
      const message = read(data, binary);
      if (message) take(message, page, send);
    });
    socket.on('close', () => {
      pages.delete(page);
      // Falls back to the page that connected last, not the one focused before: with A, B and C
      // open and A focused, closing A makes C current.
      if (current === page) current = [...pages.keys()].at(-1);
      // Aborting comes after the page is removed, so whoever listens to `gone` already finds the
      // new current page.
      gone.abort();
      for (const [id, question] of questions) {
        if (question.page !== page) continue;
        questions.delete(id);
        question.settle(undefined);
      }
    });
    // Emptying the list first means each waiter is called once, by which time the page can already
    // be pushed to.
    for (const settle of awaitingPage.splice(0)) settle(page);
  }

  // The caller does not wait, so handlers can overlap and answers leave in the order they finish;
  // the id pairs them with their requests.
  async function take(message: PageMessage, page: PageLoad, send: (message: HostMessage) => void) {
    if (message.kind === 'send') {
      // Only a truthy payload moves the focus; losing it leaves the current page as it is.
      if (message.channel === 'platform:focus' && message.payload) current = page;
      try {
        // A message for an unknown channel is ignored, whereas an unknown request is answered with
        // a failure.
        await messages.get(message.channel)?.(message.payload, page);
      } catch (error) {
        log(`[${message.channel}] failed: ${errorSentence(error)}`);
      }
    }
    if (message.kind === 'invoke') {
      const { id, channel } = message;
      try {
        const handler = requests.get(channel);
        if (!handler) throw new Error(`The host does not know the request "${channel}".`);
        // Encoding happens inside the try as well, so a value that cannot be written as JSON
        // reaches the page as a failure.
        send({ kind: 'answer', id, value: await handler(message.payload, page) });
      } catch (error) {
        send({ kind: 'failure', id, message: errorSentence(error) });
      }
    }
  }

  return channels;
}

/**
 * Gives undefined for what cannot be decoded: as a first message that closes the connection, later
 * it is skipped. The kind and fields are not checked here.
 */
function read(data: RawData, binary: boolean): PageMessage | undefined {
  try {
    return decodeMessage(binary ? (data as Buffer) : data.toString()) as PageMessage;
  } catch {
    return undefined;
  }
}
