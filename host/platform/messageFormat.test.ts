/*
 * Sends messages through encoding and back, once as whole frames with byte buffers and once as
 * text parts that are joined again.
 */
import { expect, test } from 'vitest';
import { decodeMessage, encodeMessage, framesOf, partsJoined } from './messageFormat';

test('byte buffers cross at any depth, and the message sent stays as it was', () => {
  // 251 does not divide 256, so bytes shifted by a power of two would show.
  const large = new Uint8Array(300_000).map((_, i) => i % 251);
  // A view into a larger buffer: 1 and 2 must cross, without the nines around them.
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

test('a large message comes in short parts, whatever in it is large', () => {
  const figures = Array.from({ length: 90_000 }, (_, i) => i / 7);
  // The single "a" puts each emoji's two halves at odd and even places, so the cut at 500,000
  // splits a pair.
  const message = {
    kind: 'answer',
    empty: [],
    value: {
      'a.b': `a${'😀'.repeat(600_000)}`,
      constructor: 'c'.repeat(600_000),
      cases: [{ id: 1, figures }, null, { id: 2, figures, more: { figures, last: true } }],
      sum: '1e+5',
    },
    id: 7,
  };
  const joined = partsJoined();
  for (const each of [message, message.value['a.b'], figures, { small: undefined, list: [undefined] }]) {
    const frames = framesOf(each) as string[];
    // Part sizes are estimates: a number counts as 10 characters, but 1/7 is written with 19, so
    // parts may exceed 500,000.
    expect(Math.max(...frames.map(({ length }) => length))).toBeLessThan(1_100_000);
    const sent = frames.map((frame) => joined(Buffer.from(frame).toString()));
    expect(sent.slice(0, -1).every((part) => part === undefined)).toBe(true);
    // Compared as text, since JSON drops undefined members and turns undefined list items into
    // null.
    expect(JSON.stringify(sent.at(-1))).toBe(JSON.stringify(each));
  }
  expect(framesOf(message).length).toBeGreaterThan(6);
});
