import { createConnection, type Socket } from 'node:net';
import { SidecarError } from '../../common/protocol/errorCodes';
import { frameMessage, MAX_MESSAGE_BYTES, MessageReader } from '../../common/protocol/framing';

const CONNECT_TIMEOUT_MS = 3000;
/** The largest reply that is read; it leaves room for decoding and parsing within the runtime's longest text. */
const MAX_REPLY_BYTES = MAX_MESSAGE_BYTES;
const MIB = 1024 * 1024;

type NotificationListener = (method: string, params: Record<string, unknown>) => void;

/** The promise of a reply, with the id under which it can be cancelled. */
export type PendingReply = Promise<unknown> & { id: number };

interface Waiting {
  resolve(result: unknown): void;
  reject(error: SidecarError): void;
  onProgress?: (value: unknown) => void;
}

interface IncomingMessage {
  id?: number | null;
  method?: string;
  params?: Record<string, unknown>;
  result?: unknown;
  error?: { message: string; code?: number; data?: unknown };
}

/**
 * One link to the engine service: requests and their replies, matched by id, and notifications.
 * Whatever arrives, nothing is thrown into the host's event loop: a failure to read becomes
 * the failure of the request it concerns, or of all when it names none.
 */
export class Connection {
  /** The engine that is taking this one's place, once it has said so. */
  replacedBy: string | null = null;
  /** Gets every notification that does not concern a single request. */
  onNotification: NotificationListener | null = null;
  /** Settles when the link has ended. */
  readonly closed: Promise<void>;

  private refusal: string | null = null;
  private nextId = 1;
  private readonly pending = new Map<number, Waiting>();
  private readonly reader: MessageReader;

  constructor(
    private readonly socket: Socket,
    { maxReplyBytes = MAX_REPLY_BYTES } = {},
  ) {
    this.reader = new MessageReader(
      {
        onMessage: (message) => this.receive(message as IncomingMessage),
        onUnreadable: (reason, tail) => this.failReply(Connection.idOf(tail), unreadable(reason)),
        onOversize: (bytes, tail) => this.failReply(Connection.idOf(tail), oversize(bytes, maxReplyBytes)),
        onBadHeader: () => this.socket.destroy(),
      },
      maxReplyBytes,
    );
    socket.on('data', (chunk) => this.onData(chunk));
    // The close that always follows an error fails the requests.
    socket.on('error', () => {});
    this.closed = new Promise((resolve) => {
      socket.on('close', () => {
        this.failAll(this.endReason());
        resolve();
      });
    });
  }

  /** Connects to the named pipe or socket at a path. */
  static open(pipe: string, timeout = CONNECT_TIMEOUT_MS): Promise<Connection> {
    return new Promise((resolve, reject) => {
      const socket = createConnection({ path: pipe });
      const timer = setTimeout(() => {
        socket.destroy();
        reject(new SidecarError(`No answer from ${pipe}`));
      }, timeout);
      socket.once('error', (error) => {
        clearTimeout(timer);
        reject(error);
      });
      socket.once('connect', () => {
        clearTimeout(timer);
        resolve(new Connection(socket));
      });
    });
  }

  /** The id of a reply, from its last bytes: the service writes it behind the reply's content. */
  static idOf(text: string): number | null {
    const last = [...text.matchAll(/"id"\s*:\s*(\d+)/g)].at(-1);
    return last ? Number(last[1]) : null;
  }

  get isOpen(): boolean {
    return !this.socket.destroyed;
  }

  /** The service ended the link without a word, as one does that is ending itself. */
  get wasDropped(): boolean {
    return !this.isOpen && this.refusal === null;
  }

  request(method: string, params: object = {}, onProgress?: (value: unknown) => void): PendingReply {
    const id = this.nextId++;
    const reply = new Promise<unknown>((resolve, reject) => {
      if (!this.isOpen) {
        reject(new SidecarError(this.endReason()));
        return;
      }
      this.pending.set(id, { resolve, reject, onProgress });
      this.send({ id, method, params });
    });
    return Object.assign(reply, { id });
  }

  /** Asks the service to end a request. Its own answer, usually an error, then settles the request. */
  cancel(id: number): void {
    this.send({ method: '$/cancelRequest', params: { id } });
  }

  close(): void {
    this.socket.end();
  }

  /** Ends the link at once, for a service that no longer answers; the requests fail with the reason. */
  abandon(reason: string): void {
    this.refusal ??= reason;
    this.socket.destroy();
  }

  send(message: object): void {
    this.socket.write(frameMessage({ jsonrpc: '2.0', ...message }));
  }

  private onData(chunk: Buffer): void {
    try {
      this.reader.push(chunk);
    } catch (error) {
      this.reader.reset();
      this.failAll(unreadable((error as Error).message));
    }
  }

  /** Guards each message alone, so that one bad message leaves those behind it readable. */
  private receive(message: IncomingMessage): void {
    try {
      this.dispatch(message);
    } catch (error) {
      this.failAll(unreadable((error as Error).message));
    }
  }

  private dispatch(message: IncomingMessage): void {
    const { id, method, params } = message;
    if (method === '$/refused') {
      this.refusal =
        typeof params?.message === 'string' ? params.message : 'The engine service refused this app';
      this.socket.end();
      return;
    }
    if (method === '$/progress' && params) {
      this.pending.get(params.token as number)?.onProgress?.(params.value);
      return;
    }
    if (method === '$/log' || method === '$/queue') return;
    if (id === undefined || id === null) {
      if (method) this.onNotification?.(method, params ?? {});
      return;
    }
    const waiting = this.pending.get(id);
    if (!waiting) return;
    this.pending.delete(id);
    const { error } = message;
    if (error) waiting.reject(new SidecarError(error.message, error.code, error.data));
    else waiting.resolve(message.result);
  }

  /** Fails the request with this id; without one that is waiting, every request, as any may be the one. */
  private failReply(id: number | null, message: string): void {
    const waiting = id === null ? undefined : this.pending.get(id);
    if (id === null || !waiting) {
      this.failAll(message);
      return;
    }
    this.pending.delete(id);
    waiting.reject(new SidecarError(message));
  }

  private failAll(message: string): void {
    const waiting = [...this.pending.values()];
    this.pending.clear();
    for (const { reject } of waiting) reject(new SidecarError(message));
  }

  private endReason(): string {
    return this.refusal ?? 'The engine service closed the connection';
  }
}

function unreadable(reason: string): string {
  return `The engine's reply could not be read (${reason}).`;
}

function oversize(bytes: number, limit: number): string {
  const units = bytes / MIB;
  const size = units < 1 ? units.toFixed(2) : String(Math.round(units));
  return (
    `The engine's reply is larger than the app can read: ${size} MB (at most ${Math.round(limit / MIB)} MB). ` +
    'The engine is still running: ask for less - fewer rows or nodes, or the collapsed form.'
  );
}
