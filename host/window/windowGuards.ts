import type { UiZoomStep } from '../../common/bridge/bridgeTypes';
import type { KeyRule } from '../platform/index';

/** Presses that the browser below would act on. The page has its own zoom, and keeps S and F for Save and Find. */
export const KEY_RULES: KeyRule[] = [
  zoomKey('+', 'in'),
  zoomKey('=', 'in'),
  zoomKey('-', 'out'),
  zoomKey('0', 'reset'),
  ...['f5', 'f12'].map((key) => ({ key })),
  ...['r', 'p', 'u'].map((key) => ({ key, modifier: true })),
  ...['i', 'j', 'c'].map((key) => ({ key, modifier: true, shift: true })),
];

function zoomKey(key: string, step: UiZoomStep): KeyRule {
  return { key, modifier: true, push: { channel: 'ui:zoom', payload: step } };
}
