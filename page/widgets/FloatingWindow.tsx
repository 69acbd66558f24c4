import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { DismissRegular, PanelRightContractRegular, PinFilled, PinRegular } from '@fluentui/react-icons';
import {
  createContext,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
  useCallback,
  useContext,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import type { Position } from '../../common/document/documentTypes';
import { FIRST_MOMENT_MS } from '../kit/blocks/Answers';
import { isTextTarget } from '../kit/blocks/editableTarget';
import { onEscape } from '../kit/blocks/onEscape';
import { useFocusReturn } from '../kit/blocks/useFocusReturn';
import { isTopWindow, keptOnScreen, nextWindowZ, roomBelow } from '../kit/blocks/windowStacking';
import { IconButton } from '../kit/controls/IconButton';
import { useModelLocked } from './useModelLocked';
import { useWorkCovered } from './useWorkCovered';

/** The title bar's height before it is drawn. */
const USUAL_BAR = 40;

/** What stays free between a window and the edge of the view. */
const GAP = 8;

export interface WindowPlace extends Position {
  w: number;
  h: number;
}

interface FloatingWindowProps {
  title: ReactNode;
  icon?: ReactNode;
  children: ReactNode;
  onDock?(): void;
  onClose?(): void;
  pinned?: boolean;
  onTogglePin?(): void;
  pinTitle?: string;
  unpinTitle?: string;
  /** Called when the user has moved the window. */
  onPosChange?(position: Position): void;
  /** Further controls in the title bar. */
  headerAction?: ReactNode;
  titleSize?: number;
  /** The window opens here; it is read once. */
  initial?: WindowPlace;
  /** The window is as high as what it holds. */
  fitContent?: boolean;
  /** The keys are for the window as soon as it opens. */
  takesKeyboard?: boolean;
}

const useStyles = makeStyles({
  window: {
    position: 'fixed',
    display: 'flex',
    flexDirection: 'column',
    boxSizing: 'border-box',
    minWidth: '320px',
    maxWidth: 'calc(100vw - 16px)',
    minHeight: '200px',
    maxHeight: 'calc(100vh - 16px)',
    overflow: 'hidden',
    resize: 'both',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorNeutralForeground1)',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '8px',
    boxShadow: 'var(--shadow28)',
    ':focus-visible': { outline: 'none' },
  },
  fitting: { height: 'auto', minHeight: 0 },
  bar: {
    display: 'flex',
    alignItems: 'center',
    gap: '4px',
    flexShrink: 0,
    minHeight: '36px',
    boxSizing: 'border-box',
    padding: '0 6px 0 12px',
    borderBottom: '1px solid var(--colorNeutralStroke2)',
    cursor: 'move',
    userSelect: 'none',
    touchAction: 'none',
  },
  icon: {
    display: 'inline-flex',
    fontSize: '16px',
    marginRight: '4px',
    color: 'var(--colorNeutralForeground2)',
  },
  title: {
    flex: 1,
    minWidth: 0,
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    fontWeight: 600,
    lineHeight: '18px',
  },
  pinned: { color: 'var(--colorBrandForeground1)' },
  body: { flex: 1, minHeight: 0, overflow: 'auto', padding: '12px' },
  busy: { pointerEvents: 'none', opacity: 0.55 },
  footer: { flexShrink: 0, padding: '0 12px' },
  slot: { paddingBottom: '10px' },
});

const FooterContext = createContext<HTMLElement | null>(null);

/**
 * A window of the page that the user can move, resize and leave open beside the work. One that the user
 * opens takes the keyboard; one that stays or follows the selection leaves it where it is.
 */
export function FloatingWindow({
  title,
  icon,
  children,
  onDock,
  onClose,
  pinned = false,
  onTogglePin,
  pinTitle = 'Pin to this node — keep it open while you work elsewhere',
  unpinTitle = 'Unpin — follow the selection again',
  onPosChange,
  headerAction,
  titleSize = 12,
  initial = { x: 160, y: 110, w: 600, h: 440 },
  fitContent = false,
  takesKeyboard = !!onClose && !pinned,
}: FloatingWindowProps) {
  const styles = useStyles();
  const titleId = useId();
  const isLocked = useModelLocked();
  const [footer, setFooter] = useState<HTMLElement | null>(null);
  const [z, setZ] = useState(nextWindowZ);
  const [room] = useState(() => roomBelow(initial.y, window.innerHeight));
  const isCovered = useWorkCovered();
  const { frame, bar, position, drag } = useWindowPosition(initial, onPosChange);
  useFocusReturn(frame);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only as it opens
  useLayoutEffect(() => {
    const isInside = frame.current?.contains(document.activeElement);
    if (takesKeyboard && !isInside) frame.current?.focus({ preventScroll: true });
  }, []);
  const [openedAt] = useState(() => performance.now());
  // The second click on what opened the window may lie on a button of it.
  const onClickCapture = (event: MouseEvent) => {
    if (event.detail < 2 || performance.now() - openedAt >= FIRST_MOMENT_MS) return;
    event.preventDefault();
    event.stopPropagation();
  };
  const leave = onClose ?? onDock;
  const onLeaveKey = onEscape(() => leave?.());
  const onKeyDown = (event: KeyboardEvent) => {
    if (!leave) return;
    if (!isTextTarget(event.target)) return onLeaveKey(event);
    // In a field Escape ends what is typed there, and the next one closes. The field may just take its text back.
    if (event.key === 'Escape' && !event.isDefaultPrevented())
      queueMicrotask(() => frame.current?.contains(event.target as Element) && frame.current.focus());
  };
  return (
    <div
      ref={frame}
      role="dialog"
      aria-labelledby={titleId}
      tabIndex={-1}
      inert={isCovered}
      className={mergeClasses(styles.window, fitContent && styles.fitting)}
      style={{
        left: position.x,
        top: position.y,
        width: initial.w,
        ...(fitContent ? { maxHeight: `min(80vh, ${room}px)` } : { height: Math.min(initial.h, room) }),
        zIndex: z,
      }}
      onKeyDown={onKeyDown}
      onClickCapture={onClickCapture}
      onPointerDownCapture={() => !isTopWindow(z) && setZ(nextWindowZ())}
    >
      <div ref={bar} className={styles.bar} {...drag}>
        {icon && <span className={styles.icon}>{icon}</span>}
        <div id={titleId} className={styles.title} style={{ fontSize: titleSize }}>
          {title}
        </div>
        {headerAction}
        {onTogglePin && (
          <IconButton
            icon={pinned ? <PinFilled className={styles.pinned} /> : <PinRegular />}
            tip={pinned ? unpinTitle : pinTitle}
            name={pinned ? 'Unpin' : 'Pin'}
            aria-pressed={pinned}
            onClick={onTogglePin}
          />
        )}
        {onDock && (
          <IconButton icon={<PanelRightContractRegular />} tip="Dock back into the panel" onClick={onDock} />
        )}
        {onClose && <IconButton icon={<DismissRegular />} tip="Close" onClick={onClose} />}
      </div>
      <FooterContext value={footer}>
        <div className={mergeClasses(styles.body, isLocked && styles.busy)}>{children}</div>
      </FooterContext>
      <div ref={setFooter} className={styles.footer} />
    </div>
  );
}

/** Where the window is: dragged by its bar, and moved back when the view no longer holds it. */
function useWindowPosition(initial: WindowPlace, onPosChange?: (position: Position) => void) {
  const frame = useRef<HTMLDivElement>(null);
  const bar = useRef<HTMLDivElement>(null);
  const held = useRef<Position>(null);
  const [position, setPosition] = useState<Position>({ x: initial.x, y: initial.y });
  const latest = useRef(position);
  const width = initial.w;
  const move = useCallback(
    (to: Position) => {
      const size = {
        width: frame.current?.offsetWidth || width,
        height: bar.current?.offsetHeight || USUAL_BAR,
      };
      latest.current = keptOnScreen(to, size, { width: window.innerWidth, height: window.innerHeight });
      setPosition(latest.current);
    },
    [width],
  );
  useLayoutEffect(() => {
    // The buttons at the right and at the foot are in reach as it opens, and when the view shrinks.
    const keep = () => {
      const { x, y } = latest.current;
      const { offsetWidth = 0, offsetHeight = 0 } = frame.current ?? {};
      move({
        x: Math.min(x, Math.max(GAP, window.innerWidth - GAP - offsetWidth)),
        y: Math.min(y, Math.max(GAP, window.innerHeight - GAP - offsetHeight)),
      });
    };
    keep();
    window.addEventListener('resize', keep);
    return () => window.removeEventListener('resize', keep);
  }, [move]);

  const drop = () => {
    if (!held.current) return;
    held.current = null;
    onPosChange?.(latest.current);
  };
  const drag = {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      if (event.button !== 0 || (event.target as Element).closest('button, input, [role="combobox"]')) return;
      held.current = { x: event.clientX - latest.current.x, y: event.clientY - latest.current.y };
      event.currentTarget.setPointerCapture(event.pointerId);
    },
    onPointerMove(event: PointerEvent) {
      if (held.current) move({ x: event.clientX - held.current.x, y: event.clientY - held.current.y });
    },
    onPointerUp: drop,
    onPointerCancel: drop,
  };
  return { frame, bar, position, drag };
}

/** Shows its children under the scrolling body of the window around it; elsewhere just where it stands. */
export function DialogFooterSlot({ children }: { children: ReactNode }) {
  const footer = useContext(FooterContext);
  const styles = useStyles();
  return footer ? createPortal(<div className={styles.slot}>{children}</div>, footer) : children;
}
