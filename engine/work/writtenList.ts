const UTF8 = new TextEncoder();

/**
 * A list of an answer whose members are UTF-8 JSON already: each worker writes what it has calculated, so that the one
 * that answers need not read and write it all again.
 */
export class WrittenList {
  constructor(readonly texts: readonly Uint8Array<ArrayBuffer>[]) {}
}

export function jsonBytes(value: unknown): Uint8Array<ArrayBuffer> {
  return UTF8.encode(JSON.stringify(value));
}

/** A written object with further members before its own, which must not be empty. */
export function withMembers(text: Uint8Array, members: object): Uint8Array<ArrayBuffer> {
  const before = UTF8.encode(`${JSON.stringify(members).slice(0, -1)},`);
  const whole = new Uint8Array(before.length + text.length - 1);
  whole.set(before);
  whole.set(text.subarray(1), before.length);
  return whole;
}

/** An object as JSON, in pieces that follow one another. Only its own members can be written lists. */
export function jsonPieces(value: object): Uint8Array<ArrayBuffer>[] {
  const members = Object.entries(value);
  const lists = members.filter(([, member]) => member instanceof WrittenList) as [string, WrittenList][];
  if (!lists.length) return [jsonBytes(value)];
  const plain = Object.fromEntries(members.filter(([, member]) => !(member instanceof WrittenList)));
  const start = JSON.stringify(plain).slice(0, -1);
  return [
    UTF8.encode(start),
    ...lists.flatMap(([name, { texts }], i) => [
      UTF8.encode(`${i || start.length > 1 ? ',' : ''}${JSON.stringify(name)}:[`),
      ...texts.flatMap((text, k) => (k ? [COMMA, text] : [text])),
      UTF8.encode(']'),
    ]),
    UTF8.encode('}'),
  ];
}

const COMMA = UTF8.encode(',');
