/*
 * Puts the assistant's side panel together and decides whether a message may go out. OpenPanel
 * joins the desktop bridge, the key status and the chosen model into one ready flag, which it
 * hands down with a send callback to the conversation and the message field. Both therefore send
 * along the same path, through sendMessage, which writes what happens into the panel store, from
 * where the parts of the panel read it back.
 */
import { makeStyles } from '@fluentui/react-components';
import { ChatAddRegular, DismissRegular, SettingsRegular } from '@fluentui/react-icons';
import { useEffect } from 'react';
import { IconButton } from '../../kit/controls/IconButton';
import { openAssistantSettings, useAssistantPanelStore } from '../../model/views/assistantPanelStore';
import { useFunctionsMeta } from '../../widgets/useFunctionsMeta';
import { Conversation } from './Conversation';
import { FirstUseNotice } from './FirstUseNotice';
import { MessageField } from './MessageField';
import { returnToMessage } from './messageFocus';
import { sendMessage, stopTurn } from './sendMessage';
import { useAssistantReady } from './useAssistantReady';

const useStyles = makeStyles({
  panel: {
    display: 'flex',
    flexDirection: 'column',
    flexShrink: 0,
    width: '360px',
    boxSizing: 'border-box',
    borderLeft: '1px solid var(--colorNeutralStroke2)',
    background: 'var(--colorNeutralBackground1)',
  },
  head: {
    display: 'flex',
    alignItems: 'center',
    flexShrink: 0,
    height: '34px',
    boxSizing: 'border-box',
    padding: '0 5px 0 12px',
    borderBottom: '1px solid var(--colorNeutralStroke2)',
  },
  title: { flex: 1, margin: 0, fontSize: '12px', lineHeight: '16px', fontWeight: 600 },
});

/** The assistant beside the work, while it is open. */
export function AssistantPanel() {
  const open = useAssistantPanelStore((state) => state.open);
  // OpenPanel exists only while the panel is open, so its effects run only then. Closing unmounts
  // it, and with it goes what React state holds, such as a half-written message.
  return open && <OpenPanel />;
}

function OpenPanel() {
  const styles = useStyles();
  const bridge = window.desktop?.assistant;
  const { hasKey, setHasKey, model } = useAssistantReady();
  const busy = useAssistantPanelStore((state) => state.busy);
  const isEmpty = useAssistantPanelStore((state) => !state.entries.length);
  const { clear, setOpen, setProgress } = useAssistantPanelStore.getState();
  // An unknown key status (undefined) counts as not ready, the same as a missing key.
  const ready = !!bridge && !!hasKey && !!model;
  // The tools that look up functions find them read.
  useFunctionsMeta();
  // What onProgress returns becomes the effect's cleanup, which React runs when the panel closes
  // or the bridge changes.
  useEffect(() => bridge?.onProgress(setProgress), [bridge, setProgress]);

  const send = async (text: string) => {
    if (!ready) return;
    returnToMessage();
    const result = await sendMessage(bridge, model, text);
    // The result is undefined when the message was refused or the turn threw; the key status then
    // stays as it was. After noKey the conversation shows the step for connecting a key.
    if (result?.noKey) setHasKey(false);
  };
  return (
    <aside className={styles.panel} aria-label="Assistant">
      <header className={styles.head}>
        <h2 className={styles.title}>Assistant</h2>
        <IconButton
          icon={<ChatAddRegular />}
          tip="Start a new conversation"
          disabled={busy || isEmpty}
          onClick={() => {
            clear();
            returnToMessage();
          }}
        />
        <IconButton icon={<SettingsRegular />} tip="Assistant settings" onClick={openAssistantSettings} />
        <IconButton icon={<DismissRegular />} tip="Close the assistant" onClick={() => setOpen(false)} />
      </header>
      {bridge && hasKey && <FirstUseNotice />}
      <Conversation inDesktop={!!bridge} hasKey={hasKey} hasModel={!!model} ready={ready} send={send} />
      <MessageField
        ready={ready}
        hasKey={!!hasKey}
        model={model}
        send={send}
        stop={() => {
          if (bridge) stopTurn(bridge);
          returnToMessage();
        }}
      />
    </aside>
  );
}
