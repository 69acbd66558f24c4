/*
 * Turns a pair of streams into calls with answers and named events. Each command waits under its
 * own number until a message with the same `id` settles its promise; a message without `id` goes
 * to the listeners of its method, whatever its session. Once either stream fails or closes,
 * waiting and later commands alike are rejected.
 */
import type { Readable, Writable } from 'node:stream';

// biome-ignore lint/suspicious/noExplicitAny: the messages are the browser's own, of some hundred shapes.
type BrowserEvent = any;
type Listener = (event: BrowserEvent, session: string | undefined) => void;

/** Commands to the browser and events from it, as JSON texts ended by a zero byte. */
export interface BrowserPipe {
  send(method: string, parameters?: object, session?: string): Promise<BrowserEvent>;
  on(method: string, listener: Listener): void;
}

export function browserPipe(output: Writable, input: Readable): BrowserPipe {
  const waiting = new Map<
    number,
    { resolve: (answer: BrowserEvent) => void; reject: (error: Error) => void }
  >();
  const listeners = new Map<string, Listener[]>();
  let count = 0;
  let ended = false;
  let parts: Buffer[] = [];

  input.on('data', (chunk: Buffer) => {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      // Joined as bytes before decoding, since a chunk may end in the middle of a character. With
      // `{"id":1` in one chunk and `}` plus a zero byte in the next, the first waits in `parts`
      // and the text is parsed when the zero comes.
      const text = Buffer.concat([...parts, chunk.subarray(start, end)]).toString('utf8');
      parts = [];
      start = end + 1;
      take(JSON.parse(text));
    }
    if (start < chunk.length) parts.push(chunk.subarray(start));
  });
  for (const stream of [input, output]) {
    stream.on('error', end);
    stream.on('close', end);
  }

  function take(message: BrowserEvent) {
    if (message.id === undefined) {
      for (const listener of listeners.get(message.method) ?? []) listener(message.params, message.sessionId);
      return;
    }
    const call = waiting.get(message.id);
    waiting.delete(message.id);
    if (message.error) call?.reject(new Error(message.error.message));
    else call?.resolve(message.result);
  }

  // Both streams can report `error` and `close`, so this may run several times; the cleared map
  // leaves repeats nothing to reject.
  function end() {
    ended = true;
    for (const { reject } of waiting.values()) reject(new Error('The window has closed.'));
    waiting.clear();
  }

  return {
    send(method, parameters = {}, session) {
      return new Promise((resolve, reject) => {
        if (ended) return reject(new Error('The window has closed.'));
        const id = ++count;
        waiting.set(id, { resolve, reject });
        output.write(`${JSON.stringify({ id, method, params: parameters, sessionId: session })}\0`);
      });
    },
    on(method, listener) {
      listeners.set(method, [...(listeners.get(method) ?? []), listener]);
    },
  };
}
