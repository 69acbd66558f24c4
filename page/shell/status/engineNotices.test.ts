/*
 * Feeds series of engine statuses to watchEngineStatus through a stubbed desktop bridge, then
 * checks the messages logged and the status left in the store.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { EngineStatus } from '../../../common/bridge/bridgeTypes';
import { clearMessageLog, messageLog } from '../../model/notices/messageLog';
import { useModelStore } from '../../model/store/modelStore';
import { watchEngineStatus } from './engineNotices';

afterEach(() => vi.unstubAllGlobals());

const crash: EngineStatus[] = ['ready', 'restarting'];

// Each row holds the statuses sent, the titles logged with the newest first, and the final status.
// A retry after 'down' is ignored, so the third row ends as 'down' though 'restarting' was sent
// last.
test.each<[EngineStatus[], string[], EngineStatus]>([
  [['starting', 'starting', 'ready'], ['Starting calculation engine…'], 'ready'],
  [[...crash, 'ready'], ['Engine restarted'], 'ready'],
  // Each request tries to start it again.
  [[...crash, 'down', 'restarting', 'down', 'restarting'], ['Engine unavailable'], 'down'],
  [[...crash, 'down', 'restarting', 'ready'], ['Calculation engine ready', 'Engine unavailable'], 'ready'],
])('%o', (statuses, titles, shown) => {
  clearMessageLog();
  let push: (status: EngineStatus) => void = () => {};
  const desktop = {
    onEngineStatus(listener: typeof push) {
      push = listener;
      return () => {};
    },
    // Never settles, so that only the pushed statuses count.
    getEngineStatus: () => new Promise(() => {}),
    getEngineFailure: async () => null,
  };
  vi.stubGlobal('window', { desktop });
  const stop = watchEngineStatus();
  for (const status of statuses) push(status);
  stop();
  // A count of 1 proves that no notice was repeated.
  expect(messageLog().map(({ title, count }) => [title, count])).toEqual(titles.map((title) => [title, 1]));
  expect(useModelStore.getState().engineStatus).toBe(shown);
});
