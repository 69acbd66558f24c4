import { ABOUT_WINDOW_NAME, ABOUT_WINDOW_SIZE } from '../common/bridge/windowNames';
import type { OpenWindowDecision, OpenWindowRequest, PlatformWindow } from './platform/index';

/** Admits the "About this model" window, which the page fills itself, and no other. */
export function aboutWindowOpenHandler({ name, address }: OpenWindowRequest): OpenWindowDecision {
  const empty = address === '' || address === 'about:blank';
  if (name !== ABOUT_WINDOW_NAME || !empty) return { action: 'deny' };
  return { action: 'allow', ...ABOUT_WINDOW_SIZE, title: 'About this model' };
}

export function lockAboutWindow(child: PlatformWindow) {
  child.onNavigate(() => false);
  child.onOpenWindow(() => ({ action: 'deny' }));
}
