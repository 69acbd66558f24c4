/** The largest message body that is read; a longer one is skipped and reported. */
export const MAX_MESSAGE_BYTES = 256 * 1024 * 1024;
/** How many last bytes of a skipped or unreadable body are kept, to find whom it concerned. */
const TAIL_BYTES = 512;
/** A header block is a few dozen bytes; one that never ends is not from a peer that speaks this protocol. */
const MAX_HEADER_BYTES = 64 * 1024;
const HEADER_END = '\r\n\r\n';
const EMPTY = Buffer.alloc(0);

/** One message as bytes: its UTF-8 JSON text behind a Content-Length header. Members keep their order. */
export function frameMessage(message: object): Buffer {
  const body = JSON.stringify(message);
  return Buffer.from(`Content-Length: ${Buffer.byteLength(body)}${HEADER_END}${body}`);
}

/**
 * One reply as bytes. The id stands behind the content, so that a receiver that skips
 * an oversize reply still finds it in the last bytes.
 */
export function frameReply(
  id: number | string,
  outcome: { result: unknown } | { error: { code: number; message: string; data?: unknown } },
): Buffer {
  const content = 'error' in outcome ? { error: outcome.error } : { result: outcome.result ?? null };
  return frameMessage({ ...content, id, jsonrpc: '2.0' });
}

interface MessageHandlers {
  /** One whole message, parsed. */
  onMessage(message: unknown): void;
  /** A body that is no JSON: the parser's message and the body's last bytes as text. Reading goes on. */
  onUnreadable(reason: string, tail: string): void;
  /** A body over the limit was skipped: its length and its last bytes as text. Reading goes on. */
  onOversize(bytes: number, tail: string): void;
  /** A header without a usable length: nothing after it can be read, so the connection should be ended. */
  onBadHeader(): void;
}

/**
 * Cuts a stream of bytes into messages, however its chunks are cut. Chunks of a long message are
 * joined once, when all of it has come; a body over the limit is dropped as it arrives.
 */
export class MessageReader {
  /** Received bytes not yet consumed, starting at a message. */
  private buffer: Buffer = EMPTY;
  private chunks: Buffer[] = [];
  private chunkBytes = 0;
  /** How many more bytes the message under way needs before joining the chunks is worth doing. */
  private need = 0;
  /** Of an oversize body: the bytes still to come, its whole length, its last bytes so far. */
  private skipping = 0;
  private skipLength = 0;
  private skipTail: Buffer = EMPTY;
  private ended = false;

  constructor(
    private readonly handlers: MessageHandlers,
    private readonly maxBytes = MAX_MESSAGE_BYTES,
  ) {}

  push(chunk: Buffer): void {
    if (this.ended) return;
    const rest = this.skipping > 0 ? this.skip(chunk) : chunk;
    if (rest.length === 0) return;
    this.chunks.push(rest);
    this.chunkBytes += rest.length;
    if (this.chunkBytes < this.need) return;
    this.buffer = Buffer.concat([this.buffer, ...this.chunks]);
    this.chunks = [];
    this.chunkBytes = 0;
    this.need = 0;
    while (this.buffer.length > 0 && this.takeMessage());
  }

  /** Forgets everything received, also a message under way. */
  reset(): void {
    this.buffer = EMPTY;
    this.chunks = [];
    this.chunkBytes = 0;
    this.need = 0;
    this.skipping = 0;
    this.skipTail = EMPTY;
  }

  /** Takes one message off the buffer; false when the rest of it is still to come. */
  private takeMessage(): boolean {
    const headerEnd = this.buffer.indexOf(HEADER_END);
    if (headerEnd > MAX_HEADER_BYTES || (headerEnd < 0 && this.buffer.length > MAX_HEADER_BYTES)) {
      return this.end();
    }
    if (headerEnd < 0) return false;
    const length = /content-length: *(\d+)/i.exec(this.buffer.toString('latin1', 0, headerEnd))?.[1];
    const bytes = Number(length);
    if (length === undefined || !Number.isSafeInteger(bytes)) return this.end();

    const start = headerEnd + HEADER_END.length;
    if (bytes > this.maxBytes) {
      this.skipping = this.skipLength = bytes;
      this.skipTail = EMPTY;
      this.buffer = this.skip(this.buffer.subarray(start));
      return this.skipping === 0;
    }
    if (this.buffer.length < start + bytes) {
      this.need = start + bytes - this.buffer.length;
      return false;
    }
    const body = this.buffer.subarray(start, start + bytes);
    // An empty view would keep the memory of a long message until the next one comes.
    this.buffer = this.buffer.length > start + bytes ? this.buffer.subarray(start + bytes) : EMPTY;
    this.deliver(body);
    return true;
  }

  private deliver(body: Buffer): void {
    let message: unknown;
    try {
      message = JSON.parse(body.toString('utf8'));
    } catch (error) {
      this.handlers.onUnreadable((error as Error).message, body.subarray(-TAIL_BYTES).toString('utf8'));
      return;
    }
    this.handlers.onMessage(message);
  }

  /** Drops the part of the chunk that belongs to the oversize body and gives back what follows it. */
  private skip(chunk: Buffer): Buffer {
    const taken = Math.min(this.skipping, chunk.length);
    const last = chunk.subarray(Math.max(0, taken - TAIL_BYTES), taken);
    this.skipTail = Buffer.from(Buffer.concat([this.skipTail, last]).subarray(-TAIL_BYTES));
    this.skipping -= taken;
    if (this.skipping === 0) {
      const tail = this.skipTail.toString('utf8');
      this.skipTail = EMPTY;
      this.handlers.onOversize(this.skipLength, tail);
    }
    return chunk.subarray(taken);
  }

  private end(): false {
    this.reset();
    this.ended = true;
    this.handlers.onBadHeader();
    return false;
  }
}
