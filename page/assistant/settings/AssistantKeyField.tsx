/*
 * Lets the user enter, replace or remove the OpenRouter key. The typed text lives only in this
 * component's state until it is handed to the bridge; the parent learns merely whether a key is
 * saved, and passes that back as `saved`.
 */
import { Button, Field, Input, makeStyles, mergeClasses } from '@fluentui/react-components';
import { useState } from 'react';
import type { AssistantBridge } from '../../../common/bridge/assistantTypes';
import { ExternalLink } from '../../kit/text/externalLinks';

/**
 * The masking class is joined to the input only while something is typed, so the placeholder stays
 * readable.
 */
const useStyles = makeStyles({
  row: { display: 'flex', gap: '6px' },
  field: { flex: 1, minWidth: 0 },
  // The browser offers to keep what is typed into a password field.
  hidden: { '& input': { WebkitTextSecurity: 'disc' } as object },
});

const KEY_PAGE = 'https://openrouter.ai/keys';

interface AssistantKeyFieldProps {
  bridge: AssistantBridge;
  saved: boolean;
  setSaved(saved: boolean): void;
}

/** Stores the key of the models' provider in the host, which never gives it back. */
export function AssistantKeyField({ bridge, saved, setSaved }: AssistantKeyFieldProps) {
  const styles = useStyles();
  const [typed, setTyped] = useState('');
  const [saving, setSaving] = useState(false);
  const [error, setError] = useState('');
  // Serves saving and removing alike: the Remove button passes an empty key. `saved` follows the
  // host's answer even when that answer is a refusal, but stays as it was when the call itself
  // rejects.
  const save = async (key: string) => {
    setSaving(true);
    setError('');
    try {
      const result = await bridge.setKey(key);
      setSaved(result.saved);
      // The field is emptied only on success; after a failure the text stays, so the user can
      // correct it or try again.
      if (result.ok) setTyped('');
      else setError(result.message || 'The key could not be saved.');
    } catch {
      setError('The key could not be saved.');
    }
    // Reached after a failure too, because the catch swallows the error; otherwise the buttons
    // would stay disabled.
    setSaving(false);
  };
  // Governs both the Save button and the Enter key, so Enter cannot start a second save while one
  // is running. Blanks alone do not count as a key.
  const canSave = !saving && !!typed.trim();
  return (
    <Field
      label="OpenRouter key"
      hint={
        <>
          {saved && 'A key is saved. To replace it, enter a new one. '}
          The assistant reaches the model you choose through OpenRouter. Ventrix uses the same key, so a key
          saved in either app works in both. <ExternalLink href={KEY_PAGE}>Get a key</ExternalLink>
        </>
      }
      validationState={error ? 'error' : 'none'}
      validationMessage={error || undefined}
    >
      {(field) => (
        <div className={styles.row}>
          <Input
            {...field}
            size="small"
            // Recovery copies leave it out too.
            autoComplete="new-password"
            spellCheck={false}
            className={mergeClasses(styles.field, !!typed && styles.hidden)}
            placeholder={saved ? '•'.repeat(24) : 'sk-or-v1-…'}
            value={typed}
            onChange={(_, { value }) => setTyped(value)}
            onKeyDown={({ key }) => key === 'Enter' && canSave && save(typed)}
          />
          <Button size="small" appearance="primary" disabled={!canSave} onClick={() => save(typed)}>
            {saving ? 'Saving…' : 'Save'}
          </Button>
          {saved && (
            <Button size="small" disabled={saving} onClick={() => save('')}>
              Remove
            </Button>
          )}
        </div>
      )}
    </Field>
  );
}
