import { useEffect, useEffectEvent, useRef } from 'react';
import { isWorkCovered } from '../../widgets/commands/useCommandKeys';

export type CanvasTool = 'select' | 'connect';

/** Holding Alt connects without a change of tool, which the result tells; Escape ends connecting. */
export function useConnectKeys(tool: CanvasTool, mayConnect: boolean, setTool: (tool: CanvasTool) => void) {
  const byAlt = useRef(false);
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Alt' || !mayConnect || isWorkCovered()) return;
    if (!event.repeat && tool === 'select') {
      byAlt.current = true;
      setTool('connect');
    }
    // Else the system takes the key for its menu.
    if (byAlt.current) event.preventDefault();
  });
  // Menus and dialogs take the key first.
  const onEscape = useEffectEvent(
    ({ key }: KeyboardEvent) => key === 'Escape' && tool !== 'select' && setTool('select'),
  );
  const release = useEffectEvent(() => {
    if (byAlt.current) setTool('select');
    byAlt.current = false;
  });
  useEffect(() => {
    const onKeyUp = (event: KeyboardEvent) => event.key === 'Alt' && release();
    window.addEventListener('keydown', onKeyDown, true);
    window.addEventListener('keydown', onEscape);
    window.addEventListener('keyup', onKeyUp, true);
    window.addEventListener('blur', release);
    return () => {
      release();
      window.removeEventListener('keydown', onKeyDown, true);
      window.removeEventListener('keydown', onEscape);
      window.removeEventListener('keyup', onKeyUp, true);
      window.removeEventListener('blur', release);
    };
  }, []);
  return byAlt;
}
