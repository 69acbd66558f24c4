/*
 * Holds the message being written and passes it on when the user presses Enter or Send. The draft
 * is local state, while busy comes from the panel store and swaps Send for Stop. The textarea is
 * tied to the shared messageField ref, through which returnToMessage gives it the focus from
 * elsewhere in the panel.
 */
import { Button, makeStyles, Textarea } from '@fluentui/react-components';
import { useState } from 'react';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { useAssistantPanelStore } from '../../model/views/assistantPanelStore';
import { messageField } from './messageFocus';

const useStyles = makeStyles({
  foot: {
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    flexShrink: 0,
    padding: '10px 12px',
    borderTop: '1px solid var(--colorNeutralStroke2)',
  },
  row: { display: 'flex', alignItems: 'center', justifyContent: 'space-between', gap: '8px' },
  model: {
    minWidth: 0,
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    fontSize: '11px',
    lineHeight: '15px',
    color: 'var(--colorNeutralForeground3)',
  },
});

interface MessageFieldProps {
  ready: boolean;
  hasKey: boolean;
  model: string;
  send(text: string): void;
  stop(): void;
}

/** Where the user writes, and the buttons that send and stop. */
export function MessageField({ ready, hasKey, model, send, stop }: MessageFieldProps) {
  const styles = useStyles();
  const [text, setText] = useState('');
  // A running turn does not disable the field, so the next message can be written meanwhile; it
  // just cannot be sent yet.
  const busy = useAssistantPanelStore((state) => state.busy);
  const canSend = ready && !busy && !!text.trim();
  const submit = () => {
    // Enter gets here without passing a button, so the check that disables Send has to be
    // repeated.
    if (!canSend) return;
    setText('');
    // Still the text of this render, although setText was called just before: the new state
    // arrives with the next render. It goes out untrimmed, and sendMessage trims it.
    send(text);
  };
  const placeholder = hasKey && !model ? 'Choose a model to start' : 'Connect a key to start';
  return (
    <footer className={styles.foot}>
      <Textarea
        ref={messageField}
        size="small"
        resize="vertical"
        aria-label="Message to the assistant"
        placeholder={ready ? 'Ask the assistant' : placeholder}
        disabled={!ready}
        value={text}
        onChange={(_, data) => setText(data.value)}
        onKeyDown={(event) => {
          // While letters are being composed, Enter chooses among them.
          if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
          // Runs even when nothing can be sent, so a plain Enter never adds a line break.
          // Shift+Enter returned earlier and keeps its usual effect.
          event.preventDefault();
          submit();
        }}
      />
      <div className={styles.row}>
        <AppTooltip content={model || 'The client chooses a model'} relationship="description">
          <span className={styles.model}>Model: {model || 'not chosen (Settings)'}</span>
        </AppTooltip>
        {busy ? (
          <Button size="small" onClick={stop}>
            Stop
          </Button>
        ) : (
          <Button size="small" appearance="primary" disabled={!canSend} onClick={submit}>
            Send
          </Button>
        )}
      </div>
    </footer>
  );
}
