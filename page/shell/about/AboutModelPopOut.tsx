import { createDOMRenderer, FluentProvider, RendererProvider } from '@fluentui/react-components';
import { useEffect, useMemo, useState } from 'react';
import { createPortal } from 'react-dom';
import { ABOUT_WINDOW_NAME, ABOUT_WINDOW_SIZE } from '../../../common/bridge/windowNames';
import { useModelStore } from '../../model/store/modelStore';
import { useAboutModel } from '../../model/views/aboutModelStore';
import { AboutModelPanel } from './AboutModelPanel';

/** "About this model" in a window of its own, for a second screen. */
export function AboutModelPopOut() {
  const isOpen = useAboutModel(({ panel, poppedOut }) => panel && poppedOut);
  return isOpen && <AboutModelWindow />;
}

function AboutModelWindow() {
  const theme = useModelStore((state) => state.theme);
  const target = useOwnWindow();
  const renderer = useMemo(() => target && createDOMRenderer(target), [target]);
  if (!target || !renderer) return null;
  return createPortal(
    <RendererProvider renderer={renderer} targetDocument={target}>
      {/* The colours are those around it. */}
      <FluentProvider targetDocument={target} style={{ height: '100%', colorScheme: theme }}>
        <AboutModelPanel poppedOut />
      </FluentProvider>
    </RendererProvider>,
    target.body,
  );
}

/** The document of a window that is open as long as this is drawn. Closed by the user, it docks the panel. */
function useOwnWindow(): Document | null {
  const [target, setTarget] = useState<Document | null>(null);
  useEffect(() => {
    const { width, height } = ABOUT_WINDOW_SIZE;
    const features = `width=${width},height=${height},resizable=yes,scrollbars=yes`;
    const opened = window.open('', ABOUT_WINDOW_NAME, features);
    const dock = () => useAboutModel.getState().setPoppedOut(false);
    if (!opened) {
      dock();
      return;
    }
    prepare(opened.document);
    opened.addEventListener('pagehide', dock);
    opened.addEventListener('beforeunload', dock);
    const close = () => opened.close();
    // Nobody would draw into it any more.
    window.addEventListener('pagehide', close);
    setTarget(opened.document);
    return () => {
      window.removeEventListener('pagehide', close);
      opened.removeEventListener('pagehide', dock);
      opened.removeEventListener('beforeunload', dock);
      if (!opened.closed) close();
    };
  }, []);
  return target;
}

function prepare(target: Document) {
  try {
    target.title = 'About this model';
  } catch {
    // The window works without it.
  }
  for (const style of document.querySelectorAll('style, link[rel="stylesheet"]')) {
    const copy = target.importNode(style, true);
    // An empty page has no address that a relative one could start from.
    if (style instanceof HTMLLinkElement) (copy as HTMLLinkElement).href = style.href;
    target.head.append(copy);
  }
  target.documentElement.style.height = '100%';
  Object.assign(target.body.style, { margin: '0', height: '100%' });
}
