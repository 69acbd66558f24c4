import { MenuList, makeStyles, Portal } from '@fluentui/react-components';
import {
  type CSSProperties,
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useRef,
} from 'react';

const useStyles = makeStyles({
  layer: { position: 'fixed', inset: 0, zIndex: 1000 },
  menu: {
    position: 'fixed',
    boxSizing: 'border-box',
    minWidth: '210px',
    overflowY: 'auto',
    padding: '4px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
    background: 'var(--colorNeutralBackground1)',
    boxShadow: 'var(--shadow16)',
  },
});

interface ContextMenuFrameProps {
  /** Where the pointer was, in the window. */
  x: number;
  y: number;
  name: string;
  /** Where else the menu goes. */
  place?: CSSProperties;
  onClose(): void;
  children: ReactNode;
}

/** A menu at the pointer that never leaves the window. Its items close it. */
export function ContextMenuFrame({ x, y, name, place, onClose, children }: ContextMenuFrameProps) {
  const styles = useStyles();
  const list = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const before = document.activeElement;
    list.current?.querySelector<HTMLElement>('[role="menuitem"]')?.focus();
    return () => {
      // What the menu did may have taken the focus elsewhere.
      if (document.activeElement === document.body && before instanceof HTMLElement) before.focus();
    };
  }, []);
  useEffect(() => {
    const menu = list.current!;
    // By this event the kit's own menus tell a further one that the pointer has come back, and it closes.
    const tell = (nativeEvent: MouseEvent) =>
      menu.dispatchEvent(new CustomEvent('fuimenuenter', { bubbles: true, detail: { nativeEvent } }));
    menu.addEventListener('mouseover', tell);
    return () => menu.removeEventListener('mouseover', tell);
  }, []);
  useLayoutEffect(() => {
    const menu = list.current!;
    if (place || menu.scrollHeight <= menu.clientHeight) return;
    // Neither above nor below the pointer is room for all of it, in the whole window there may be.
    const opensUp = menu.style.bottom !== '';
    Object.assign(menu.style, {
      maxHeight: 'calc(100vh - 16px)',
      top: opensUp ? '8px' : 'auto',
      bottom: opensUp ? 'auto' : '8px',
    });
  }, [place]);
  const onKeyDown = (event: KeyboardEvent) => {
    // A further menu that is open takes the key for itself.
    if (event.key !== 'Escape' || event.defaultPrevented) return;
    event.stopPropagation();
    onClose();
  };
  return (
    <Portal>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: Escape closes the menu too */}
      <div
        className={styles.layer}
        onClick={onClose}
        onContextMenu={(event) => {
          event.preventDefault();
          onClose();
        }}
        onKeyDown={onKeyDown}
      >
        <div ref={list} className={styles.menu} style={place ?? placeAt(x, y)}>
          <MenuList aria-label={name}>{children}</MenuList>
        </div>
      </div>
    </Portal>
  );
}

/** Down from the pointer, or up from it in the lower half of the window. */
function placeAt(x: number, y: number): CSSProperties {
  const { innerWidth, innerHeight } = window;
  const left = Math.max(8, Math.min(x, innerWidth - 230));
  return y > innerHeight / 2
    ? { left, bottom: Math.max(8, innerHeight - y), maxHeight: y - 8 }
    : { left, top: y, maxHeight: innerHeight - y - 8 };
}
