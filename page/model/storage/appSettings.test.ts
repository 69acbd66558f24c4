import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { APP_SETTINGS_DEFAULTS, readAppSettings, stepUiScale, writeAppSettings } from './appSettings';

const KEY = 'zorvik-modeller-settings-v1';
const stored = new Map<string, string>();

beforeEach(() => {
  stored.clear();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => stored.set(key, text),
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
});

test('stored settings lie over the defaults, older values in their new form', () => {
  stored.set(KEY, '{"defaultView":"map","uiScale":3,"later":1,"settingsVersion":1}');
  expect(readAppSettings()).toEqual({
    ...APP_SETTINGS_DEFAULTS,
    defaultView: 'model',
    uiScale: 1.5,
    later: 1,
  });
  writeAppSettings({ theme: 'dark' });
  expect(JSON.parse(stored.get(KEY)!)).toMatchObject({
    theme: 'dark',
    uiScale: 1.5,
    later: 1,
    settingsVersion: 1,
  });
});

test('settings that can’t be read are the defaults', () => {
  stored.set(KEY, 'not JSON');
  expect(readAppSettings()).toEqual(APP_SETTINGS_DEFAULTS);
  vi.stubGlobal('localStorage', undefined);
  writeAppSettings({ theme: 'dark' });
  expect(readAppSettings()).toEqual(APP_SETTINGS_DEFAULTS);
});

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
