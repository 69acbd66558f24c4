/*
 * Puts together the assistant's settings and scrolls to them when the panel store asks for it.
 * Whether a key is saved is held here, above the key field and the model field, because the first
 * changes it and the second depends on it.
 */
import { Field, makeStyles } from '@fluentui/react-components';
import { useEffect, useRef, useState } from 'react';
import type { AssistantBridge } from '../../../common/bridge/assistantTypes';
import { useAssistantPanelStore } from '../../model/views/assistantPanelStore';
import { assistantDataNotice, DESKTOP_ONLY } from '../panel/assistantNotices';
import { AssistantKeyField } from './AssistantKeyField';
import { AssistantModelField } from './AssistantModelField';
import { AssistantPermissions } from './AssistantPermissions';

const useStyles = makeStyles({
  text: { margin: 0, fontSize: '12px', lineHeight: '16px', color: 'var(--colorNeutralForeground2)' },
});

/** The key, the model and the rights of the assistant. */
export function AssistantSettingsSection() {
  const styles = useStyles();
  const bridge = window.desktop?.assistant;
  const top = useRef<HTMLDivElement>(null);
  const wanted = useAssistantPanelStore((state) => state.settingsWanted);
  useEffect(() => {
    // The marker div is hidden and has no box to scroll to, so its parent is scrolled instead.
    if (!wanted) return;
    // With the heading above it.
    top.current?.parentElement?.scrollIntoView({ block: 'start' });
    // The request is used up, so that setting it again later counts as a change and scrolls once
    // more.
    useAssistantPanelStore.setState({ settingsWanted: false });
  }, [wanted]);
  if (!bridge) return <p className={styles.text}>{DESKTOP_ONLY}</p>;
  return (
    <>
      <div ref={top} hidden />
      <ProviderFields bridge={bridge} />
      <Field label="What the assistant sends">
        {() => <p className={styles.text}>{assistantDataNotice}</p>}
      </Field>
      <AssistantPermissions />
    </>
  );
}

function ProviderFields({ bridge }: { bridge: AssistantBridge }) {
  // Undefined until the host has answered, which the fields treat as no key; a failed status call
  // ends as false.
  const [saved, setSaved] = useState<boolean>();
  // Used as the key of the model field. Replacing one key with another leaves `saved` at true, so
  // only the new count, say 0 to 1, remounts that field and loads the models again.
  const [changes, setChanges] = useState(0);
  useEffect(() => {
    bridge.keyStatus().then(
      (status) => setSaved(status.saved),
      () => setSaved(false),
    );
  }, [bridge]);
  return (
    <>
      <AssistantKeyField
        bridge={bridge}
        saved={!!saved}
        setSaved={(isSaved) => {
          setSaved(isSaved);
          setChanges(changes + 1);
        }}
      />
      {/* Another key may lead to other models. */}
      <AssistantModelField key={changes} bridge={bridge} hasKey={!!saved} />
    </>
  );
}
