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
    const steps = ['message', ...path];
    // biome-ignore lint/suspicious/noExplicitAny: any record or list that a message holds.
    const holder = steps.slice(0, -1).reduce<any>((value, step) => value[step], whole);
    holder[steps.at(-1)!] = frame.slice(at, at + length);
    at += length;
  }
  return whole.message;
}

const LONGEST_PART = 500_000;

/** A page stands still while it takes a long text in, so that comes in parts: "+" before each, "=" before the last. */
export function partsOf(frame: Frame): Frame[] {
  if (typeof frame !== 'string' || frame.length <= LONGEST_PART) return [frame];
  const parts: string[] = [];
  for (let from = 0, to = 0; from < frame.length; from = to) {
    to = Math.min(from + LONGEST_PART, frame.length);
    // A character of two units stays whole.
    if (to < frame.length && /[\uD800-\uDBFF]/.test(frame[to - 1])) to--;
    parts.push((to < frame.length ? '+' : '=') + frame.slice(from, to));
  }
  return parts;
}

/** Takes the texts of one socket in turn, and answers each that is whole. */
export function partsJoined(): (text: string) => string | undefined {
  let begun = '';
  return (text) => {
    if (text[0] !== '+' && text[0] !== '=') return text;
    begun += text.slice(1);
    if (text[0] === '+') return undefined;
    const whole = begun;
    begun = '';
    return whole;
  };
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
