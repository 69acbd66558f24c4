/*
 * Checks that UUIDs keep the version 4 form whichever random source is there, and pins the exact
 * text of node and link keys.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { networkLinkKey, networkOfKey, newUuid, nodeKey, nodeOfKey } from './ids';

afterEach(() => vi.unstubAllGlobals());

// With every byte 255 the result is ffffffff-ffff-4fff-bfff-ffffffffffff; the empty object makes
// both crypto calls throw, which leaves Math.random.
it.each([
  ['the platform’s UUIDs', undefined],
  ['random bytes only', { getRandomValues: (bytes: Uint8Array) => bytes.fill(255) }],
  ['no random source', {}],
])('makes version 4 UUIDs with %s', (_, source) => {
  if (source) vi.stubGlobal('crypto', source);
  expect(newUuid()).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/);
});

it('names nodes and links across networks', () => {
  const key = nodeKey('net', 'node');
  expect([networkOfKey(key), nodeOfKey(key)]).toEqual(['net', 'node']);
  const link = { sourceNetwork: 'A', sourceNode: 'x', targetNetwork: 'B', targetNode: 'y' };
  expect(networkLinkKey(link)).toBe('mpl|A|x|B|y');
  expect(networkLinkKey({ ...link, step: 3 })).toBe('mpl|A|x|B|y|s3');
});
