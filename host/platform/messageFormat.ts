/**
 * Messages between host and page: JSON text, or, when byte buffers lie in the message, one binary frame of
 * the text's length (4 bytes), the text and the buffers one after another.
 */
export type Frame = string | Uint8Array<ArrayBuffer>;

interface BytesWithin {
  /** The way from the message to the buffer's place. */
  path: (string | number)[];
  bytes: Uint8Array;
}

export function encodeMessage(message: unknown): Frame {
  if (!holdsBytes(message)) return JSON.stringify(message);
  const found: BytesWithin[] = [];
  const plain = takeBytes(message, [], found);
  const places = found.map(({ path, bytes }) => ({ path, length: bytes.length }));
  const head = new TextEncoder().encode(JSON.stringify({ message: plain, places }));
  const size = found.reduce((sum, { bytes }) => sum + bytes.length, 4 + head.length);
  const frame = new Uint8Array(size);
  new DataView(frame.buffer).setUint32(0, head.length);
  frame.set(head, 4);
  let at = 4 + head.length;
  for (const { bytes } of found) {
    frame.set(bytes, at);
    at += bytes.length;
  }
  return frame;
}

export function decodeMessage(frame: string | Uint8Array): unknown {
  if (typeof frame === 'string') return JSON.parse(frame);
  const headEnd = 4 + new DataView(frame.buffer, frame.byteOffset, frame.byteLength).getUint32(0);
  const { message, places } = JSON.parse(new TextDecoder().decode(frame.subarray(4, headEnd)));
  const whole = { message };
  let at = headEnd;
  for (const { path, length } of places as { path: (string | number)[]; length: number }[]) {
    const { holder, key } = placeIn(whole, path);
    holder[key] = frame.slice(at, at + length);
    at += length;
  }
  return whole.message;
}

/** Where a path leads in a message. */
function placeIn(whole: { message?: unknown }, path: (string | number)[]) {
  const steps = ['message', ...path];
  // biome-ignore lint/suspicious/noExplicitAny: any record or list that a message holds.
  const holder = steps.slice(0, -1).reduce<any>((value, step) => value[step], whole);
  return { holder, key: steps.at(-1)! };
}

const LONGEST_PART = 500_000;

/**
 * A page stands still while it reads a long text, so a large message comes in parts, each of which it reads by itself: a
 * path and what comes there next, after "+", or after "=" when it is the last.
 */
export function framesOf(message: unknown): Frame[] {
  if (lengthOf(message) <= LONGEST_PART || holdsBytes(message)) return [encodeMessage(message)];
  const parts: string[] = [];
  split(message, [], (path, next) => parts.push(JSON.stringify([path, next])));
  return parts.map((part, i) => (i < parts.length - 1 ? '+' : '=') + part);
}

function split(
  value: unknown,
  path: (string | number)[],
  add: (path: (string | number)[], next: unknown) => void,
): void {
  if (typeof value === 'string') {
    for (let from = 0; from < value.length; from += LONGEST_PART)
      add(path, value.slice(from, from + LONGEST_PART));
    return;
  }
  const members = value as Record<string | number, unknown>;
  const keys = Array.isArray(value) ? undefined : Object.keys(members);
  const size = keys ? keys.length : (value as unknown[]).length;
  let next: [string | number, unknown][] = [];
  let length = 0;
  const addNext = () => {
    add(path, keys ? Object.fromEntries(next) : next.map(([, each]) => each));
    next = [];
    length = 0;
  };
  for (let i = 0; i < size; i++) {
    const key = keys ? keys[i] : i;
    const own = String(key).length + lengthOf(members[key]);
    const isLong = own > LONGEST_PART && isDivisible(members[key]);
    if (isLong || length + own > LONGEST_PART) addNext();
    if (isLong) split(members[key], [...path, key], add);
    else {
      next.push([key, members[key]]);
      length += own;
    }
  }
  addNext();
}

/** Not what writes itself, nor a record with a member that cannot be set by its name. */
function isDivisible(value: unknown) {
  if (typeof value !== 'object' || value === null) return typeof value === 'string';
  return !('toJSON' in value) && !Object.hasOwn(value, '__proto__');
}

/** About how long the value's text is; above the longest part it is only said that it is longer. */
function lengthOf(value: unknown): number {
  if (typeof value === 'string') return value.length;
  if (typeof value !== 'object' || value === null) return 10;
  let length = 2;
  if (Array.isArray(value)) {
    for (let i = 0; i < value.length && length <= LONGEST_PART; i++) length += 1 + lengthOf(value[i]);
    return length;
  }
  for (const key in value) {
    length += 4 + key.length + lengthOf((value as Record<string, unknown>)[key]);
    if (length > LONGEST_PART) break;
  }
  return length;
}

/** Takes the texts of one socket in turn, and answers each message that is whole. */
export function partsJoined(): (text: string) => unknown {
  let begun: { message?: unknown } = {};
  return (text) => {
    if (text[0] !== '+' && text[0] !== '=') return decodeMessage(text);
    const [path, next] = JSON.parse(text.slice(1));
    const { holder, key } = placeIn(begun, path);
    holder[key] = joined(Object.hasOwn(holder, key) ? holder[key] : undefined, next);
    if (text[0] === '+') return undefined;
    const { message } = begun;
    begun = {};
    return message;
  };
}

function joined(begun: unknown, next: unknown): unknown {
  if (begun === undefined) return next;
  if (typeof begun === 'string') return begun + next;
  if (!Array.isArray(begun)) return Object.assign(begun as object, next);
  for (const each of next as unknown[]) begun.push(each);
  return begun;
}

/** Plain loops: most messages hold none, and some are large. */
function holdsBytes(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false;
  if (Array.isArray(value)) {
    for (let i = 0; i < value.length; i++) if (holdsBytes(value[i])) return true;
    return false;
  }
  if (ArrayBuffer.isView(value) || value instanceof ArrayBuffer) return true;
  for (const key in value) if (holdsBytes((value as Record<string, unknown>)[key])) return true;
  return false;
}

/** The value with null in place of its buffers; only what lies around a buffer is copied. */
function takeBytes(value: unknown, path: (string | number)[], found: BytesWithin[]): unknown {
  if (typeof value !== 'object' || value === null) return value;
  const bytes = asBytes(value);
  if (bytes) {
    found.push({ path: [...path], bytes });
    return null;
  }
  // biome-ignore lint/suspicious/noExplicitAny: any record or list that a message holds.
  let copy: any;
  const visit = (key: string | number, old: unknown) => {
    if (typeof old !== 'object' || old === null) return;
    path.push(key);
    const taken = takeBytes(old, path, found);
    path.pop();
    if (taken !== old) {
      copy ??= Array.isArray(value) ? [...value] : { ...value };
      copy[key] = taken;
    }
  };
  if (Array.isArray(value)) for (let i = 0; i < value.length; i++) visit(i, value[i]);
  else for (const key of Object.keys(value)) visit(key, (value as Record<string, unknown>)[key]);
  return copy ?? value;
}

function asBytes(value: object) {
  if (value instanceof ArrayBuffer) return new Uint8Array(value);
  if (!ArrayBuffer.isView(value)) return undefined;
  return new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
}
