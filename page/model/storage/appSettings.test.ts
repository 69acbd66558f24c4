import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { APP_SETTINGS_DEFAULTS, readAppSettings, stepUiScale, writeAppSettings } from './appSettings';
import { TestStorage } from './testing/testStorage';

const KEY = 'zorvik-modeller-settings-v1';

beforeEach(() => {
  vi.stubGlobal('localStorage', new TestStorage());
});
afterEach(() => {
  vi.unstubAllGlobals();
});

test('stored settings lie over the defaults, older values in their new form', () => {
  localStorage.setItem(KEY, '{"defaultView":"map","uiScale":3,"later":1,"settingsVersion":1}');
  expect(readAppSettings()).toEqual({
    ...APP_SETTINGS_DEFAULTS,
    defaultView: 'model',
    uiScale: 1.5,
    later: 1,
  });
  // Each of these gets a key of its own, which wins over the old record. That record stays stored
  // and still gives uiScale and later.
  writeAppSettings({ theme: 'dark', defaultView: 'network' });
  expect(readAppSettings()).toMatchObject({ theme: 'dark', defaultView: 'network', uiScale: 1.5, later: 1 });
});

test('settings that can’t be read are the defaults', () => {
  localStorage.setItem(KEY, 'not JSON');
  expect(readAppSettings()).toEqual(APP_SETTINGS_DEFAULTS);
  vi.stubGlobal('localStorage', undefined);
  writeAppSettings({ theme: 'dark' });
  expect(readAppSettings()).toEqual(APP_SETTINGS_DEFAULTS);
});

// 1.05 lies between two steps, 1.5 and 0.8 are the ends, and NaN counts as 1 before the step is
// taken.
test.each([
  [1.05, 'in', 1.1],
  [1.05, 'out', 1],
  [1.5, 'in', 1.5],
  [0.8, 'out', 0.8],
  [Number.NaN, 'in', 1.1],
  [1.25, 'reset', 1],
] as const)('zooming from %s %s gives %s', (from, direction, to) => {
  expect(stepUiScale(from, direction)).toBe(to);
});
