import type { Socket } from 'node:net';
import { METHOD_NOT_FOUND, REQUEST_CANCELLED, SidecarError } from '../../common/protocol/errorCodes';
import { frameMessage, frameReply, MAX_MESSAGE_BYTES } from '../../common/protocol/framing';
import { idIn, usualHead } from './messageHead';
import { requestReader } from './requestReader';

/** JSON-RPC's own codes. */
const UNREADABLE = -32700;
const INVALID_REQUEST = -32600;
const INTERNAL = -32603;
/** Longer messages are parsed by a worker, if they are for one. */
const PARSED_HERE_BYTES = 64 * 1024;
/** Up to here a long message for the main thread, such as a window's tool result, is parsed all the same. */
const PARSED_HERE_AT_MOST = 16 * 2 ** 20;
const ROUTE_PREFIX = 'public/v1/';

type RequestId = number | string;

/** One client. */
export interface Peer {
  /** Names its window to others; never used twice. */
  id: number;
  shookHands: boolean;
  /** The client's process, when it told it. */
  pid?: number;
  notify(method: string, params: object): void;
  /** Says why, then closes. */
  refuse(message: string): void;
  /** Ends the open requests with this error. */
  failRequests(error: SidecarError): void;
  openRequests(): number;
  close(): void;
}

/** A request that is being answered. */
export interface Call {
  peer: Peer;
  id: RequestId;
  /** Called at most once, when the client cancels the request or goes away. */
  onCancel?: () => void;
}

interface PeerHandlers {
  /** Answers a method of the service itself. */
  method(name: string, params: Record<string, unknown>, call: Call): unknown;
  /** Answers a route. `params` is absent when a worker has yet to parse the message. A `Uint8Array` is JSON text. */
  route(name: string, message: Uint8Array, params: Record<string, unknown> | undefined, call: Call): unknown;
  /** Whether a worker answers the route, so that the message need not be parsed here. */
  isForWorker(route: string): boolean;
  readHead(message: Uint8Array): Promise<{ id?: unknown; method?: unknown }>;
  closed(peer: Peer): void;
  log(line: string): void;
}

let lastPeer = 0;

export function createPeer(socket: Socket, handlers: PeerHandlers): Peer {
  const calls = new Map<RequestId, Call>();

  const peer: Peer = {
    id: ++lastPeer,
    shookHands: false,
    notify: (method, params) => void write(frameMessage({ jsonrpc: '2.0', method, params })),
    refuse(message) {
      peer.notify('$/refused', { message });
      socket.end();
    },
    failRequests(error) {
      for (const call of [...calls.values()]) {
        settle(call, { error: errorMembers(error) });
        call.onCancel?.();
      }
    },
    openRequests: () => calls.size,
    close: () => void socket.end(),
  };

  const write = (...parts: Uint8Array[]) => {
    if (socket.destroyed || socket.writableEnded) return;
    socket.cork();
    for (const part of parts) socket.write(part);
    socket.uncork();
  };

  /** Answers a call once: whatever comes later, after a cancel for example, is dropped. */
  const settle = (call: Call, outcome: Parameters<typeof frameReply>[1]) => {
    if (calls.get(call.id) !== call) return;
    // Made first: an answer that cannot be written becomes a failure, not silence.
    const reply =
      'result' in outcome && outcome.result instanceof Uint8Array
        ? replyParts(call.id, outcome.result)
        : [frameReply(call.id, outcome)];
    calls.delete(call.id);
    write(...reply);
  };

  const refuseMessage = (id: RequestId | null, code: number, message: string) =>
    write(frameMessage({ error: { code, message }, id, jsonrpc: '2.0' }));

  const answer = async (id: RequestId, work: (call: Call) => unknown) => {
    if (calls.has(id)) {
      return refuseMessage(
        id,
        INVALID_REQUEST,
        `The id ${JSON.stringify(id)} belongs to a request under way.`,
      );
    }
    const call: Call = { peer, id };
    calls.set(id, call);
    try {
      settle(call, { result: await work(call) });
    } catch (error) {
      settle(call, { error: errorMembers(error) });
    }
  };

  const errorMembers = (error: unknown) => {
    const { message, stack } = error as Error;
    if (error instanceof SidecarError) return { code: error.code ?? INTERNAL, message, data: error.data };
    handlers.log(`a request failed: ${stack ?? message}`);
    return { code: INTERNAL, message: `The engine failed on this request (${message}).` };
  };

  const cancel = (id: unknown) => {
    const call = calls.get(id as RequestId);
    if (!call) return;
    settle(call, { error: { code: REQUEST_CANCELLED, message: 'Request cancelled' } });
    call.onCancel?.();
  };

  const dispatch = (message: unknown, bytes: Uint8Array) => {
    if (typeof message !== 'object' || !message || Array.isArray(message)) {
      return refuseMessage(null, INVALID_REQUEST, 'A message must be one JSON object.');
    }
    const { id, method, params } = message as Record<string, unknown>;
    const members = isRecord(params) ? params : {};
    if (id === undefined || id === null) {
      if (method === '$/cancelRequest') cancel(members.id);
      return;
    }
    if (!isId(id))
      return refuseMessage(null, INVALID_REQUEST, 'The id of a request must be a number or a text.');
    if (typeof method !== 'string') return refuseMessage(id, INVALID_REQUEST, 'The request names no method.');
    if (method.startsWith(ROUTE_PREFIX)) {
      return void answer(id, (call) =>
        handlers.route(method.slice(ROUTE_PREFIX.length), bytes, members, call),
      );
    }
    void answer(id, (call) => handlers.method(method, members, call));
  };

  const receive = (bytes: Uint8Array) => {
    if (bytes.length <= PARSED_HERE_BYTES) return parse(bytes);
    const head = usualHead(bytes);
    if (head) return receiveLong(head, bytes);
    // Other orders of the members are allowed, but only parsing finds the method then.
    handlers.readHead(bytes).then(
      (found) => receiveLong(found, bytes),
      (error) => refuseMessage(idIn(headText(bytes)), UNREADABLE, unreadable(error)),
    );
  };

  const receiveLong = ({ id, method }: { id?: unknown; method?: unknown }, bytes: Uint8Array) => {
    const route =
      typeof method === 'string' && method.startsWith(ROUTE_PREFIX) && method.slice(ROUTE_PREFIX.length);
    if (route && isId(id) && handlers.isForWorker(route)) {
      return void answer(id, (call) => handlers.route(route, bytes, undefined, call));
    }
    if (bytes.length <= PARSED_HERE_AT_MOST) return parse(bytes);
    refuseMessage(isId(id) ? id : null, INVALID_REQUEST, `The request is too long for ${method}.`);
  };

  const parse = (bytes: Uint8Array) => {
    let message: unknown;
    try {
      message = JSON.parse(textOf(bytes));
    } catch (error) {
      return refuseMessage(idIn(headText(bytes)), UNREADABLE, unreadable(error));
    }
    dispatch(message, bytes);
  };

  const read = requestReader({
    onBody: receive,
    onOversize(bytes, head) {
      const size = `${Math.round(bytes / 2 ** 20)} MB (at most ${MAX_MESSAGE_BYTES / 2 ** 20} MB)`;
      refuseMessage(idIn(head), INVALID_REQUEST, `The request is larger than the engine can read: ${size}.`);
    },
    onBadHeader: () => peer.refuse('A message came without its length, so nothing more can be read.'),
  });

  socket.on('data', (chunk) => {
    try {
      read(chunk);
    } catch (error) {
      handlers.log(`a message could not be read: ${(error as Error).message}`);
      peer.refuse('A message could not be read.');
    }
  });
  // The close that follows an error does the cleaning.
  socket.on('error', () => {});
  socket.on('close', () => {
    for (const call of calls.values()) call.onCancel?.();
    calls.clear();
    handlers.closed(peer);
  });
  return peer;
}

export function methodNotServed(method: string): SidecarError {
  return new SidecarError(`The engine does not serve ${method}.`, METHOD_NOT_FOUND);
}

/** A reply around an answer that is JSON text already, its members in the order in which clients look for the id. */
function replyParts(id: RequestId, result: Uint8Array): Uint8Array[] {
  const before = Buffer.from('{"result":');
  const after = Buffer.from(`,"id":${JSON.stringify(id)},"jsonrpc":"2.0"}`);
  const header = Buffer.from(`Content-Length: ${before.length + result.length + after.length}\r\n\r\n`);
  return [header, before, result, after];
}

function isId(id: unknown): id is RequestId {
  return typeof id === 'string' || Number.isSafeInteger(id);
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

function textOf(bytes: Uint8Array): string {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString('utf8');
}

function headText(bytes: Uint8Array): string {
  return textOf(bytes.subarray(0, 512));
}

function unreadable(error: Error | unknown): string {
  return `The request is no readable JSON (${(error as Error).message}).`;
}
