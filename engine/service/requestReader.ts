import { MAX_MESSAGE_BYTES } from '../../common/protocol/framing';

const HEADER_END = '\r\n\r\n';
const MAX_HEADER_BYTES = 16 * 1024;
/** How many first bytes of a skipped request are kept, to find its id. */
const HEAD_BYTES = 512;

interface RequestHandlers {
  /** A whole body, unparsed, in shared memory: a worker reads it without a copy. */
  onBody(body: Uint8Array<SharedArrayBuffer>): void;
  /** A body over the limit was skipped. Reading goes on. */
  onOversize(bytes: number, head: string): void;
  /** No usable length: nothing after it can be read. */
  onBadHeader(): void;
}

/**
 * Cuts a client's stream into request bodies, each written once into memory of its own as its bytes arrive. Replies
 * are read elsewhere, parsed at once and known by their last bytes; requests may be long, are parsed where they are
 * answered, and carry their id in front.
 */
export function requestReader(
  handlers: RequestHandlers,
  maxBytes = MAX_MESSAGE_BYTES,
): (chunk: Buffer) => void {
  let header: Buffer = Buffer.alloc(0);
  let body: Uint8Array<SharedArrayBuffer> | undefined;
  let filled = 0;
  let length = 0;
  let ended = false;

  const end = () => {
    ended = true;
    header = Buffer.alloc(0);
    handlers.onBadHeader();
  };

  /** Reads the header once it is whole, and gives back what follows it. */
  const startBody = (chunk: Buffer): Buffer | undefined => {
    const bytes = header.length > 0 ? Buffer.concat([header, chunk]) : chunk;
    const position = bytes.indexOf(HEADER_END);
    if (position > MAX_HEADER_BYTES || (position < 0 && bytes.length > MAX_HEADER_BYTES)) return void end();
    if (position < 0) {
      header = bytes;
      return undefined;
    }
    const digits = /content-length: *(\d+)/i.exec(bytes.toString('latin1', 0, position))?.[1];
    length = Number(digits ?? Number.NaN);
    if (!Number.isSafeInteger(length)) return void end();
    header = Buffer.alloc(0);
    filled = 0;
    body = new Uint8Array(new SharedArrayBuffer(length > maxBytes ? HEAD_BYTES : length));
    return bytes.subarray(position + HEADER_END.length);
  };

  const fillBody = (chunk: Buffer, target: Uint8Array<SharedArrayBuffer>): Buffer => {
    const taken = Math.min(length - filled, chunk.length);
    const room = Math.max(0, target.length - filled);
    target.set(chunk.subarray(0, Math.min(taken, room)), Math.min(filled, target.length));
    filled += taken;
    if (filled === length) {
      body = undefined;
      if (length > maxBytes) handlers.onOversize(length, Buffer.from(target.buffer).toString('utf8'));
      else handlers.onBody(target);
    }
    return chunk.subarray(taken);
  };

  return (chunk) => {
    let rest: Buffer | undefined = chunk;
    // An empty body is complete before any further byte comes.
    while (!ended && rest && (rest.length > 0 || (body && length === 0))) {
      rest = body ? fillBody(rest, body) : startBody(rest);
    }
  };
}
