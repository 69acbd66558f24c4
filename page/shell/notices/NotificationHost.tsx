/*
 * Draws the current notices as a stack of toasts in a corner of the window. The notes come from a
 * store outside React, and dismissing one goes back to that store by id. The intent of a note
 * picks its icon, colours and announcement role from one table, which is exported for other views.
 * Long plain text is cut to its first sentence with a link that opens the message log.
 */
import { Link, makeStyles, mergeClasses } from '@fluentui/react-components';
import {
  CheckmarkCircleRegular,
  DismissRegular,
  ErrorCircleRegular,
  type FluentIcon,
  InfoRegular,
  WarningRegular,
} from '@fluentui/react-icons';
import { type ReactNode, useSyncExternalStore } from 'react';
import { IconButton } from '../../kit/controls/IconButton';
import { keyNames } from '../../kit/text/keyNames';
import { openMessages } from '../../model/notices/messageLog';
import {
  dismissNote,
  type Notification,
  type ShownNotification,
  shownNotes,
  subscribeNotes,
} from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { useAssistantPanelStore } from '../../model/views/assistantPanelStore';

/**
 * The stack takes no pointer events and each toast takes them back, so clicks between and beside
 * the toasts reach the page below. The rule with :has lifts the stack only if the progress panel
 * is a later sibling under the same parent. The variant beside a form has to reset the right edge
 * as well as set the left one.
 */
const useStyles = makeStyles({
  stack: {
    position: 'fixed',
    right: '16px',
    bottom: '16px',
    zIndex: 1_000_000,
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    maxWidth: 'min(560px, calc(100vw - 32px))',
    pointerEvents: 'none',
    '&:has(~ [data-progress-panel])': { bottom: '150px' },
  },
  /** The buttons of a form stand at its right, and so does what the user writes to the assistant. */
  besideForm: { right: 'auto', left: '16px' },
  toast: {
    position: 'relative',
    overflow: 'hidden',
    pointerEvents: 'auto',
    display: 'flex',
    alignItems: 'flex-start',
    gap: '10px',
    minWidth: '378px',
    boxSizing: 'border-box',
    padding: '10px 10px 12px 17px',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorNeutralForeground1)',
    border: '1px solid var(--colorNeutralStroke2)',
    borderLeft: 'none',
    borderRadius: '8px',
    boxShadow: 'var(--shadow28)',
  },
  bar: { position: 'absolute', inset: '0 auto 0 0', width: '4px' },
  icon: { flexShrink: 0, fontSize: '18px', marginTop: '1px' },
  text: { flex: 1, minWidth: 0 },
  title: { fontSize: '13px', lineHeight: '20px', fontWeight: 600, overflowWrap: 'anywhere' },
  body: {
    marginTop: '4px',
    fontSize: '12px',
    lineHeight: '17px',
    color: 'var(--colorNeutralForeground2)',
    whiteSpace: 'pre-wrap',
    overflowWrap: 'anywhere',
    maxHeight: '40vh',
    overflowY: 'auto',
  },
  details: { fontSize: '12px' },
});

interface IntentLook {
  icon: FluentIcon;
  bar: string;
  color: string;
  /**
   * Screen readers announce an alert at once and a status when they are idle, which is why only
   * errors interrupt.
   */
  role: 'status' | 'alert';
}

/**
 * Typed as a full record, so a new intent does not compile until it has a look here.
 */
export const INTENT_LOOKS: Record<Notification['intent'], IntentLook> = {
  info: {
    icon: InfoRegular,
    bar: 'var(--colorBrandStroke1)',
    color: 'var(--colorNeutralForeground2)',
    role: 'status',
  },
  success: {
    icon: CheckmarkCircleRegular,
    bar: 'var(--colorStatusSuccessBorderActive)',
    color: 'var(--colorStatusSuccessForeground1)',
    role: 'status',
  },
  warning: {
    icon: WarningRegular,
    bar: 'var(--colorStatusWarningBorderActive)',
    color: 'var(--colorStatusWarningForeground1)',
    role: 'status',
  },
  error: {
    icon: ErrorCircleRegular,
    bar: 'var(--colorStatusDangerBorderActive)',
    color: 'var(--colorStatusDangerForeground1)',
    role: 'alert',
  },
};

/** The notices on the screen, the newest at the bottom. The workbench holds one of it. */
export function NotificationHost() {
  const notes = useSyncExternalStore(subscribeNotes, shownNotes);
  // Reduced to a boolean, so changes inside an open dialog do not redraw the toasts.
  const hasForm = useModelStore((state) => !!state.constructDialog || state.accuracyRunOpen);
  const withAssistant = useAssistantPanelStore((state) => state.open);
  const styles = useStyles();
  if (!notes.length) return null;
  // The side class comes last, because with mergeClasses the later class wins where both set the
  // same property.
  return (
    <div className={mergeClasses(styles.stack, (hasForm || withAssistant) && styles.besideForm)}>
      {notes.map((note) => (
        <NotificationToast key={note.id} note={note} />
      ))}
    </div>
  );
}

function NotificationToast({ note: { id, intent, title, body } }: { note: ShownNotification }) {
  const styles = useStyles();
  const { icon: Icon, bar, color, role } = INTENT_LOOKS[intent];
  return (
    <div role={role} className={styles.toast}>
      <span className={styles.bar} style={{ background: bar }} />
      <Icon className={styles.icon} style={{ color }} aria-hidden />
      <div className={styles.text}>
        <div className={styles.title}>{title}</div>
        {isShown(body) && (
          <div className={styles.body}>
            {typeof body === 'string' ? <ToastText text={body} /> : (body as ReactNode)}
          </div>
        )}
      </div>
      <IconButton tip="Dismiss" icon={<DismissRegular />} onClick={() => dismissNote(id)} />
    </div>
  );
}

/**
 * Leaves out the values for which React would draw nothing, so that no empty block with its margin
 * appears under the title. The number 0 is still shown.
 */
const isShown = (body: unknown) =>
  body !== undefined && body !== null && body !== '' && typeof body !== 'boolean';

/** A long text shows its first sentence; the message log holds all of it. */
function ToastText(props: { text: string }) {
  // Key names are put in before the cut, so the sentence is found in the text as the user reads
  // it.
  const text = keyNames(props.text);
  const first = firstSentence(text);
  const styles = useStyles();
  // No first sentence means that nothing would be cut, so the text stands whole and without a
  // link.
  if (!first) return text;
  return (
    <>
      {first}{' '}
      <Link as="button" className={styles.details} onClick={openMessages}>
        Details in Messages
      </Link>
    </>
  );
}

/** The first sentence of a text with more than one. */
function firstSentence(text: string): string | undefined {
  // The mark must be followed by white space and more text. “Limit 0.5 passed. Check it.” gives
  // “Limit 0.5 passed.”, as the point in 0.5 has no space after it, and “Done.” alone gives
  // undefined. The s flag lets a sentence run over line breaks.
  return /^(.*?[.!?])\s+\S/s.exec(text.trim())?.[1];
}
