import { expect, test } from 'vitest';
import { decodeMessage, encodeMessage, partsJoined, partsOf } from './messageFormat';

test('byte buffers cross at any depth, and the message sent stays as it was', () => {
  const large = new Uint8Array(300_000).map((_, i) => i % 251);
  const part = new Uint8Array([9, 1, 2, 9]).subarray(1, 3);
  const message = {
    kind: 'answer',
    value: { answer: { name: 'Zürich' }, files: [{ bytes: large }, part, null] },
  };

  expect(decodeMessage(encodeMessage(message))).toEqual(message);
  expect(message.value.files[1]).toBe(part);
  expect(decodeMessage(encodeMessage(new Uint8Array([5]).buffer))).toEqual(new Uint8Array([5]));
  expect(encodeMessage({ a: [1, 'x'] })).toBe('{"a":[1,"x"]}');
});

test('a long text comes in parts, between which no character falls apart', () => {
  const message = { text: `a${'😀'.repeat(600_000)}`, sum: '1e+5' };
  const parts = partsOf(encodeMessage(message)) as string[];
  expect(parts.length).toBeGreaterThan(2);
  const joined = partsJoined();
  const sent = parts.map((part) => joined(Buffer.from(part).toString()));
  expect(sent.slice(0, -1).every((each) => each === undefined)).toBe(true);
  expect(decodeMessage(sent.at(-1)!)).toEqual(message);
  expect(joined('{"a":1}')).toBe('{"a":1}');
});
