import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogSurface,
  DialogTitle,
  makeStyles,
  mergeClasses,
} from '@fluentui/react-components';
import { DismissRegular } from '@fluentui/react-icons';
import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { IconButton } from '../controls/IconButton';
import { FIRST_MOMENT_MS } from './Answers';
import { fadeMotion } from './fadeMotion';
import { onEscape } from './onEscape';
import { firstControl, useFocusKept, useFocusReturn } from './useFocusReturn';

const useStyles = makeStyles({
  surface: { boxSizing: 'border-box', padding: '16px', borderRadius: '8px', boxShadow: 'var(--shadow28)' },
  body: { rowGap: '6px' },
  title: { fontSize: '15px', lineHeight: '20px', fontWeight: 600 },
  words: { display: 'flex', alignItems: 'center', gap: '8px' },
  content: {
    display: 'flex',
    flexDirection: 'column',
    gap: '10px',
    fontSize: '13px',
    lineHeight: '18px',
    color: 'var(--colorNeutralForeground2)',
    overflowWrap: 'anywhere',
  },
  dense: { fontSize: '12px', lineHeight: '16px' },
  actions: {
    // Under the content, also where there is no title.
    gridArea: '3 / 1 / auto / -1',
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: '8px',
    paddingTop: '8px',
  },
  sized: {
    maxWidth: 'none',
    maxHeight: 'none',
    '& > .fui-DialogBody': { height: '100%', maxHeight: 'none', gridTemplateRows: 'auto 1fr auto' },
    '& .fui-DialogContent': { minHeight: 0 },
  },
});

interface ModalFrameProps {
  title?: ReactNode;
  icon?: ReactNode;
  /** For a screen reader, where there is no title. */
  name?: string;
  /** Escape and a press beside the dialog close it. Without this only its buttons do. */
  onClose?(): void;
  /** Only its buttons close it from now on: what was typed must not go with a stray press or Escape. */
  hasInput?: boolean;
  /** The title row gets a cross. */
  withCross?: boolean;
  /** The buttons at the foot. */
  actions?: ReactNode;
  /** Enter anywhere but on a button. */
  onEnter?(): void;
  /** Enter does nothing, not even on a button. */
  withoutEnter?: boolean;
  /** The user can go on working beside it. */
  besideWork?: boolean;
  /** No control has the focus at first: whoever is typing when it opens must not answer it. */
  unasked?: boolean;
  /** In pixels, where the window has room for it. */
  width?: number;
  /** In place of what the content needs; it then fills the dialog. */
  size?: { width: number; height: number };
  /** For tables and lists: the smaller text. */
  dense?: boolean;
  className?: string;
  contentClass?: string;
  children?: ReactNode;
}

/**
 * The frame of every dialog over the work, shown while it is drawn. The keyboard is its own until it
 * closes: it starts at the first control of the content and returns to where it was.
 */
export function ModalFrame(props: ModalFrameProps) {
  const { title, icon, onClose, actions, onEnter, besideWork = false, unasked, width = 460, size } = props;
  const styles = useStyles();
  const surface = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const foot = useRef<HTMLDivElement>(null);
  const dismiss = props.hasInput ? undefined : onClose;
  const [openedAt] = useState(() => performance.now());
  useFocusReturn(besideWork ? surface : undefined);
  useFocusKept(surface);
  // The kit has just gone to the very first control, which may be the cross.
  useEffect(() => {
    if (unasked) return surface.current?.focus();
    const first = content.current && firstControl(content.current);
    (first ?? (foot.current && firstControl(foot.current)))?.focus();
  }, [unasked]);
  const leave = onEscape(() => dismiss?.());
  const onKeyDown = (event: KeyboardEvent) => {
    const isButton = event.target instanceof HTMLButtonElement;
    if (event.key !== 'Enter' || !(isButton || onEnter)) return leave(event);
    // The key may be held since it opened the dialog.
    if (event.repeat || !isButton || props.withoutEnter) event.preventDefault();
    if (!event.repeat && !isButton) onEnter?.();
  };
  return (
    <Dialog
      open
      surfaceMotion={fadeMotion}
      modalType={besideWork ? 'non-modal' : onClose ? 'modal' : 'alert'}
      onOpenChange={(_, { type }) => {
        // The second click on what opened it lands beside it.
        const isSecondClick = type === 'backdropClick' && performance.now() - openedAt < FIRST_MOMENT_MS;
        if (!isSecondClick) dismiss?.();
      }}
    >
      <DialogSurface
        ref={surface}
        aria-label={props.name}
        // A press beside a dialog that stays leaves the keyboard in it.
        backdrop={besideWork ? undefined : { onMouseDown: (event) => event.preventDefault() }}
        className={mergeClasses(styles.surface, size && styles.sized, props.className)}
        style={size ?? { maxWidth: `min(${width}px, 95vw)` }}
        onKeyDown={onKeyDown}
      >
        <DialogBody className={styles.body}>
          {title && (
            <DialogTitle
              className={styles.title}
              action={
                props.withCross ? (
                  <IconButton tip="Close" icon={<DismissRegular />} onClick={onClose} />
                ) : null
              }
            >
              <span className={styles.words}>
                {icon} {title}
              </span>
            </DialogTitle>
          )}
          <DialogContent
            ref={content}
            className={mergeClasses(styles.content, props.dense && styles.dense, props.contentClass)}
          >
            {props.children}
          </DialogContent>
          {actions && (
            <div ref={foot} className={styles.actions}>
              {actions}
            </div>
          )}
        </DialogBody>
      </DialogSurface>
    </Dialog>
  );
}
