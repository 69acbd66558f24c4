/*
 * Shows the turns of the conversation from the panel store, and above them whatever still has to
 * be set up. While a turn runs, either the open question or a spinner stands last, never both. An
 * effect scrolls the area when an entry is added, a question comes or goes, or the turn starts or
 * ends. Clicking an example sends it through the same callback that the message field uses.
 */
import { Button, makeStyles, Spinner } from '@fluentui/react-components';
import { useEffect, useRef } from 'react';
import { openAssistantSettings, useAssistantPanelStore } from '../../model/views/assistantPanelStore';
import { DESKTOP_ONLY } from './assistantNotices';
import { ConversationEntry } from './ConversationEntry';
import { QuestionCard } from './QuestionCard';

const useStyles = makeStyles({
  area: {
    display: 'flex',
    flexDirection: 'column',
    flex: 1,
    gap: '10px',
    minHeight: 0,
    padding: '12px',
    overflowY: 'auto',
    fontSize: '13px',
    lineHeight: '18px',
    '& > *': { flexShrink: 0 },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-2px' },
  },
  start: { display: 'flex', flexDirection: 'column', alignItems: 'flex-start', gap: '8px' },
  text: { margin: 0 },
  example: { fontWeight: 400, textAlign: 'left' },
  working: { justifyContent: 'flex-start', '& .fui-Label': { fontSize: '12px', lineHeight: '16px' } },
});

interface ConversationProps {
  inDesktop: boolean;
  hasKey: boolean | undefined;
  hasModel: boolean;
  ready: boolean;
  send(text: string): void;
}

/** What was said and done, the newest at the bottom, where the user is. */
export function Conversation(props: ConversationProps) {
  const styles = useStyles();
  const entries = useAssistantPanelStore((state) => state.entries);
  // An open question takes the place of the spinner, so while one is pending its card is the last
  // child of the area. showEnd relies on that to find it.
  const pending = useAssistantPanelStore((state) => state.pending);
  const busy = useAssistantPanelStore((state) => state.busy);
  // An empty progress text falls back to “Thinking…”; sendMessage empties it at the start and the
  // end of a turn.
  const progress = useAssistantPanelStore((state) => state.progress);
  const area = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever one of them changes, the end moves
  useEffect(() => {
    if (area.current) showEnd(area.current, !!pending);
  }, [entries.length, pending, busy]);
  // Entries are keyed by their index. followUndo swaps an entry for a changed copy at the same
  // place, which thus updates the component already there instead of making a new one.
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
    <div ref={area} role="log" aria-label="Conversation" tabIndex={0} className={styles.area}>
      <ConversationStart {...props} isEmpty={!entries.length} busy={busy} />
      {entries.map((entry, i) => (
        <ConversationEntry key={i} entry={entry} />
      ))}
      {pending && <QuestionCard question={pending} />}
      {busy && !pending && (
        <Spinner size="extra-tiny" className={styles.working} label={progress || 'Thinking…'} />
      )}
    </div>
  );
}

/** Of a question that is longer than the area, its beginning: what would be taken away stands first. */
function showEnd(area: HTMLElement, hasQuestion: boolean) {
  const { top } = area.getBoundingClientRect();
  const card = hasQuestion && area.lastElementChild?.getBoundingClientRect();
  // Turns the card's place on the screen into a scroll offset, keeping the 12px padding above it.
  // With the area's top at 100, the card's at 400 and scrollTop 50, this gives 50 + 400 - 100 - 12
  // = 338. Where a short card would need more than the area can scroll, the browser stops at the
  // end, and the whole card is in view.
  const start = card ? area.scrollTop + card.top - top - 12 : area.scrollHeight;
  area.scrollTo({ top: Math.min(start, area.scrollHeight) });
}

const EXAMPLES = [
  'Where do I add a partitioned expression?',
  'How do I run a sensitivity analysis?',
  'Take me to the model map',
];

function ConversationStart({
  inDesktop,
  hasKey,
  hasModel,
  ready,
  send,
  isEmpty,
  busy,
}: ConversationProps & { isEmpty: boolean; busy: boolean }) {
  const styles = useStyles();
  if (!inDesktop) return <p className={styles.text}>{DESKTOP_ONLY}</p>;
  // Compared with false on purpose: while the status is still undefined, no request to connect a
  // key flashes up. The examples show instead, disabled because ready is false.
  if (hasKey === false)
    return (
      <SettingsStep button="Connect">
        The assistant uses a model you choose through OpenRouter. Connect your OpenRouter key to start.
      </SettingsStep>
    );
  // This step and the two before it come ahead of the isEmpty test, so they also appear above a
  // conversation that already has entries, for instance when the key turns out to be missing.
  if (hasKey && !hasModel)
    return (
      <SettingsStep button="Choose a model">
        Choose the model the assistant uses. It has to be one that can call tools.
      </SettingsStep>
    );
  if (!isEmpty) return null;
  return (
    <div className={styles.start}>
      <p className={styles.text}>Ask how to do something, or where a function is. For example:</p>
      {EXAMPLES.map((question) => (
        <Button
          key={question}
          size="small"
          className={styles.example}
          disabled={!ready || busy}
          onClick={() => send(question)}
        >
          {question}
        </Button>
      ))}
    </div>
  );
}

/** What has to be set before the assistant can answer. */
function SettingsStep({ button, children }: { button: string; children: string }) {
  const styles = useStyles();
  return (
    <div className={styles.start}>
      <p className={styles.text}>{children}</p>
      <Button size="small" appearance="primary" onClick={openAssistantSettings}>
        {button}
      </Button>
    </div>
  );
}
