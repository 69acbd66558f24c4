/*
 * Feeds one byte stream to the message reader in chunks of several sizes and compares the events
 * that come out. The helper records messages and failures in a single list, so their order is
 * checked too. Its limit of 60 bytes is what makes the reply of 2,000 characters oversize.
 */
import { expect, test } from 'vitest';
import { frameMessage, frameReply, MessageReader } from './framing';

function read(stream: Buffer, chunkSize: number, maxBytes = 60) {
  const events: unknown[] = [];
  const reader = new MessageReader(
    {
      onMessage: (message) => events.push(message),
      onUnreadable: (_reason, tail) => events.push(['unreadable', tail]),
      onOversize: (bytes, tail) => events.push(['oversize', bytes, tail.slice(-22)]),
      onBadHeader: () => events.push('bad header'),
    },
    maxBytes,
  );
  for (let at = 0; at < stream.length; at += chunkSize) reader.push(stream.subarray(at, at + chunkSize));
  return events;
}

test('a stream gives the same messages however it is cut', () => {
  const long = frameReply(7, { result: 'x'.repeat(2000) });
  // The header holds no brace, so the body starts at the first one.
  const longBytes = long.length - long.indexOf('{');
  const stream = Buffer.concat([
    frameMessage({ text: 'größer – 日本' }),
    Buffer.from('X-Other: 1\r\ncontent-length:8\r\n\r\n{"id":1}'),
    long,
    Buffer.from('Content-Length: 9\r\n\r\n{"id": 2,'),
    frameReply(3, { result: undefined }),
    Buffer.from('no header\r\n\r\nContent-Length: 2\r\n\r\n{}'),
  ]);
  for (const size of [1, 2, 3, 7, 20, 64, 1000, stream.length]) {
    expect(read(stream, size), `chunks of ${size}`).toEqual([
      { text: 'größer – 日本' },
      { id: 1 },
      ['oversize', longBytes, '","id":7,"jsonrpc":"2.0"}'.slice(-22)],
      ['unreadable', '{"id": 2,'],
      { result: null, id: 3, jsonrpc: '2.0' },
      'bad header',
    ]);
  }
});

test('a header that never ends is given up', () => {
  // The 66th chunk takes the buffer to 66,000 bytes, past the 65,536 allowed; later chunks are
  // ignored, so there is one event.
  expect(read(Buffer.alloc(200_000, 'x'), 1000)).toEqual(['bad header']);
});
