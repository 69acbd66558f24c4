/*
 * Shows the message log as a filtered list in a floating window and copies it, whole or one
 * message at a time. The log lives outside React and is read through a subscription, so new
 * notices appear while the window is open. The filter decides both which rows are drawn and what
 * the button for copying all puts on the clipboard, while clearing acts on the log itself.
 */
import { Button, makeStyles, mergeClasses } from '@fluentui/react-components';
import { ChatMultipleRegular, CopyRegular, DeleteRegular } from '@fluentui/react-icons';
import { memo, useState, useSyncExternalStore } from 'react';
import { IconButton } from '../../kit/controls/IconButton';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { TruncationTooltip } from '../../kit/controls/Tooltips';
import { copyToClipboard } from '../../kit/text/clipboardText';
import { keyNames } from '../../kit/text/keyNames';
import {
  clearMessageLog,
  type MessageLogEntry,
  messageLog,
  messageLogTsv,
  subscribeMessageLog,
} from '../../model/notices/messageLog';
import { FloatingWindow } from '../../widgets/FloatingWindow';
import { MESSAGE_FILTERS, MESSAGE_INTENTS, type MessageFilter, messageFilterMatches } from './messageMarks';

/**
 * The five grid columns of a row stand for time, icon, origin, message and copy button, in the
 * order in which the row renders them, so a child added there needs a column here. The zero
 * minimum of the message column lets long text wrap instead of widening the grid. Rows out of view
 * count as 44px high until they have been laid out once.
 */
const useStyles = makeStyles({
  page: { fontSize: '12px', lineHeight: '16px', whiteSpace: 'normal' },
  head: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '6px' },
  spacer: { flex: 1 },
  note: { margin: '8px 0', fontSize: '11px', lineHeight: '15px', color: 'var(--colorNeutralForeground3)' },
  none: { color: 'var(--colorNeutralForeground3)' },
  row: {
    display: 'grid',
    gridTemplateColumns: '64px 20px 120px minmax(0, 1fr) 28px',
    alignItems: 'start',
    columnGap: '8px',
    padding: '6px 0',
    borderTop: '1px dashed var(--colorNeutralStroke2)',
    // Only the rows in view are laid out.
    contentVisibility: 'auto',
    containIntrinsicHeight: 'auto 44px',
  },
  time: { fontVariantNumeric: 'tabular-nums', color: 'var(--colorNeutralForeground2)' },
  origin: { minWidth: 0 },
  line: { display: 'block', overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  model: { color: 'var(--colorNeutralForeground3)' },
  title: { fontWeight: 600, overflowWrap: 'anywhere' },
  count: { fontWeight: 400 },
  text: { whiteSpace: 'pre-wrap', overflowWrap: 'anywhere', color: 'var(--colorNeutralForeground2)' },
});

interface MessagesWindowProps {
  open: boolean;
  onClose(): void;
}

/** Every notice since the application started, also those that were never shown. The filter outlives the window. */
export function MessagesWindow({ open, onClose }: MessagesWindowProps) {
  const styles = useStyles();
  // React compares snapshots by identity, so the log must hand out the same array until something
  // changes, and a new one when it does.
  const entries = useSyncExternalStore(subscribeMessageLog, messageLog);
  const [filter, setFilter] = useState<MessageFilter>('all');
  // Stands after the hooks, which have to run on each render. The parent hides the window through
  // the prop and keeps the component mounted.
  if (!open) return null;
  // An empty result has two causes, told apart below by the unfiltered list: no messages at all,
  // or none of the chosen kind.
  const shown = entries.filter((entry) => messageFilterMatches(filter, entry));
  // The starting size shrinks with the browser window: at 1280 by 900 it is 820 by 560, at 800 by
  // 600 it is 752 by 500.
  return (
    <FloatingWindow
      title="Messages"
      titleSize={15}
      icon={<ChatMultipleRegular />}
      initial={{
        x: 140,
        y: 60,
        w: Math.min(820, window.innerWidth - 48),
        h: Math.min(560, window.innerHeight - 100),
      }}
      onClose={onClose}
    >
      <div className={styles.page}>
        <div className={styles.head}>
          <SegmentedChoice<MessageFilter>
            ariaLabel="Messages shown"
            value={filter}
            options={MESSAGE_FILTERS.map(({ key, label }) => [key, label] as const)}
            onChange={setFilter}
          />
          <span className={styles.spacer} />
          <Button
            size="small"
            icon={<CopyRegular />}
            disabled={!shown.length}
            onClick={() => copyToClipboard(messageLogTsv(shown))}
          >
            Copy all
          </Button>
          <Button size="small" icon={<DeleteRegular />} disabled={!entries.length} onClick={clearMessageLog}>
            Clear
          </Button>
        </div>
        <p className={styles.note}>
          Every notice this session, newest first, with its full text. Kept until you clear it or close the
          app.
        </p>
        {!shown.length && (
          <div className={styles.none}>
            {entries.length ? 'No messages of this kind.' : 'No messages yet.'}
          </div>
        )}
        {shown.map((entry) => (
          <MessageRow key={entry.key} entry={entry} />
        ))}
      </div>
    </FloatingWindow>
  );
}

/**
 * Memoised so that a new notice does not redraw the rows already there. This compares the entry by
 * identity, so a higher count on a repeated message must arrive as a new entry object to be seen.
 */
const MessageRow = memo(function MessageRow({ entry }: { entry: MessageLogEntry }) {
  const styles = useStyles();
  // A count of 1 is not shown; a count of 3 adds (×3) to the title. Model and text may be missing,
  // and then their elements are left out. The copy button takes the text as logged, whereas the
  // row passes it through the key names first.
  const { at, intent, source, model, title, text, count } = entry;
  // The British locale gives the time below as 24-hour clock, such as 14:05:09, in the user's time
  // zone.
  const { icon: Icon, color } = MESSAGE_INTENTS[intent];
  return (
    <div className={styles.row}>
      <span className={styles.time}>{new Date(at).toLocaleTimeString('en-GB')}</span>
      <Icon fontSize={16} role="img" aria-label={intent} style={{ color }} />
      <div className={styles.origin}>
        <span className={styles.line}>{source}</span>
        {model && (
          <TruncationTooltip content={model}>
            <span className={mergeClasses(styles.line, styles.model)}>{model}</span>
          </TruncationTooltip>
        )}
      </div>
      <div>
        <div className={styles.title}>
          {title}
          {count > 1 && <span className={styles.count}> (×{count})</span>}
        </div>
        {text && <div className={styles.text}>{keyNames(text)}</div>}
      </div>
      <IconButton
        icon={<CopyRegular />}
        tip="Copy this message"
        onClick={() => copyToClipboard(text ? `${title}\n${text}` : title)}
      />
    </div>
  );
});
