import { readStored } from './storedLists';

/** The user's settings of the application, kept in the page's local storage. */
export interface AppSettings {
  theme: 'light' | 'dark';
  /** The command surface. */
  shell: 'workbench' | 'ribbon';
  /** The working mode at start. */
  usageMode: UsageMode;
  /** Calculate after each change. */
  autoCalculate: boolean;
  /** Warn before leaving with unsaved changes. */
  promptOnExit: boolean;
  /** Where a new model opens. */
  defaultView: 'network' | 'model';
  /** 0: automatic. */
  engineThreads: number;
  /** The engine's heap; 0: automatic. */
  engineMemoryGiB: number;
  /** Further options that the engine starts with. */
  engineArgs: string;
  /** The network canvas is unlocked for editing. */
  graphInteractive: boolean;
  /** The model map is unlocked for editing. */
  modelInteractive: boolean;
  showCanvasToolbars: boolean;
  showHoverActions: boolean;
  /** Keep recovery snapshots in the background. */
  autosaveRecovery: boolean;
  /** Save to the working file in the background. */
  autosaveFile: boolean;
  /** The browser's permission to write was asked for once. */
  fsWritePrimed: boolean;
  edgeStyle: 'straight' | 'orthogonal' | 'organic';
  showEngineToggle: boolean;
  showArcStrength: boolean;
  tornadoColorUp: string;
  tornadoColorDown: string;
  bivariateColor: string;
  responseSurfaceColor: string;
  /** As a 90% interval or as a standard error. */
  accuracyDisplay: 'interval' | 'se';
  /** Zoom factor of the interface. */
  uiScale: number;
  /** The assistant's language model; "" for the default. */
  assistantModel: string;
  assistantPermissions: Record<string, unknown>;
  assistantNoticeSeen: boolean;
}

export type UsageMode = 'build' | 'use';

export const APP_SETTINGS_DEFAULTS: Readonly<AppSettings> = {
  theme: 'light',
  shell: 'workbench',
  usageMode: 'build',
  autoCalculate: false,
  promptOnExit: true,
  defaultView: 'network',
  engineThreads: 0,
  engineMemoryGiB: 0,
  engineArgs: '',
  graphInteractive: true,
  modelInteractive: true,
  showCanvasToolbars: true,
  showHoverActions: true,
  autosaveRecovery: true,
  autosaveFile: false,
  fsWritePrimed: false,
  edgeStyle: 'orthogonal',
  showEngineToggle: true,
  showArcStrength: false,
  tornadoColorUp: '#2F6FE0',
  tornadoColorDown: '#A9C7F0',
  bivariateColor: '#2F6FE0',
  responseSurfaceColor: '#2F6FE0',
  accuracyDisplay: 'interval',
  uiScale: 1,
  assistantModel: '',
  assistantPermissions: {},
  assistantNoticeSeen: false,
};

export const UI_SCALE_STEPS: readonly number[] = [0.8, 0.9, 1, 1.1, 1.25, 1.5];

const KEY = 'zorvik-modeller-settings-v1';
const OLDER_VIEWS: Record<string, AppSettings['defaultView']> = { map: 'model', data: 'network' };

/** The stored settings over the defaults. */
export function readAppSettings(): AppSettings {
  const defaults: AppSettings = { ...APP_SETTINGS_DEFAULTS, assistantPermissions: {} };
  // Earlier versions kept all settings as one record.
  const { settingsVersion, ...older } = Object(readStored(KEY)) as object & { settingsVersion?: number };
  const own = Object.keys(defaults).map((name) => [name, readStored(keyOf(name))]);
  const settings: AppSettings = {
    ...defaults,
    ...older,
    ...Object.fromEntries(own.filter(([, value]) => value !== undefined)),
  };
  settings.defaultView = OLDER_VIEWS[settings.defaultView] ?? settings.defaultView;
  settings.uiScale = clampUiScale(settings.uiScale);
  return settings;
}

/** Changes the stored settings. A page whose storage is off goes on without. */
export function writeAppSettings(changed: Partial<AppSettings>): void {
  try {
    for (const [name, value] of Object.entries(changed))
      localStorage.setItem(keyOf(name), JSON.stringify(value));
  } catch {
    // Settings that can't be kept hold until the page closes.
  }
}

/** Each has a key of its own, so that two windows can change different ones. */
const keyOf = (name: string) => `${KEY}/${name}`;

export function clampUiScale(scale: number): number {
  if (!Number.isFinite(scale)) return 1;
  return Math.min(Math.max(scale, UI_SCALE_STEPS[0]), UI_SCALE_STEPS.at(-1)!);
}

/** The next zoom step from the one shown. */
export function stepUiScale(current: number, direction: 'in' | 'out' | 'reset'): number {
  if (direction === 'reset') return 1;
  const scale = clampUiScale(current);
  return direction === 'in'
    ? (UI_SCALE_STEPS.find((step) => step > scale + 1e-6) ?? UI_SCALE_STEPS.at(-1)!)
    : (UI_SCALE_STEPS.findLast((step) => step < scale - 1e-6) ?? UI_SCALE_STEPS[0]);
}

export function isBuildMode(mode: string): boolean {
  return mode === 'build';
}
