/*
 * Runs latestCopy against a stubbed clipboard, desktop store and model store, one row for each mix
 * of sources. The newest time wins, and at equal times the window's own copy stands because it
 * comes first in the list.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { useModelStore } from '../store/modelStore';
import { latestCopy } from './latestCopy';

afterEach(() => vi.unstubAllGlobals());

/**
 * Without a time the header matches all the same, and text on the clipboard then counts as newer
 * than any time.
 */
const nodes = (at?: number) => `zorvik-modeller:nodes:{${at ? `"at":${at},` : ''}"nodes":[]}`;
const networks = (at: number) => `zorvik-modeller:networks:{"at":${at},"networks":[]}`;

test.each<[what: string, own: object, shared: string, stored: string | null, latest: object | undefined]>([
  ['its own copy, shared too', { nodeClipboard: { at: 5 } }, nodes(5), null, { kind: 'nodes', at: 5 }],
  ['another window’s', { nodeClipboard: { at: 5 } }, nodes(8), null, { kind: 'nodes', text: nodes(8) }],
  ['that of an earlier version', { nodeClipboard: { at: 5 } }, nodes(), null, { text: nodes() }],
  ['networks after nodes', { nodeClipboard: { at: 5 }, networkClipboard: { at: 6 } }, '', null, { at: 6 }],
  ['its own, with other text shared since', { nodeClipboard: { at: 5 } }, 'Rain', networks(4), { at: 5 }],
  ['one from before a restart', {}, '', networks(4), { kind: 'networks', text: networks(4) }],
  ['none', {}, 'Rain', null, undefined],
])('the latest copy is %s', async (_, own, shared, stored, latest) => {
  // Both are cleared first, so that a row without one of them doesn't inherit it from the row
  // before.
  useModelStore.setState({ nodeClipboard: null, networkClipboard: null, ...own });
  vi.stubGlobal('navigator', { clipboard: { readText: async () => shared } });
  vi.stubGlobal('window', { desktop: { storeGet: async () => stored } });
  const found = await latestCopy();
  if (latest) expect(found).toMatchObject(latest);
  else expect(found).toBeUndefined();
});
