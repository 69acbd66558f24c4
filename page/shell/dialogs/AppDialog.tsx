/*
 * Shows the dialog that the store currently asks for and sends the answer back to it. One
 * component covers four kinds: a notice, a confirmation, a text prompt and a list of choices. The
 * kind decides which buttons appear, whether the frame can be dismissed and what sort of value is
 * the answer. Only typed text is local state; closing goes through the store.
 */
import { Button, Field, Input, makeStyles, useFocusFinders } from '@fluentui/react-components';
import { useState } from 'react';
import { Answers } from '../../kit/blocks/Answers';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { keyNames } from '../../kit/text/keyNames';
import { MultilineText } from '../../kit/text/MultilineText';
import { useModelStore } from '../../model/store/modelStore';
import type { AppDialogRequest } from '../../model/views/appDialogs';
import { useInk } from '../../widgets/charts/useInk';

const useStyles = makeStyles({
  danger: {
    background: 'var(--colorStatusDangerBackground3)',
    ':hover': { background: 'var(--colorStatusDangerBackground3Hover)' },
    ':hover:active': { background: 'var(--colorStatusDangerBackground3Pressed)' },
  },
  choice: { justifyContent: 'flex-start', width: '100%', gap: '8px', fontWeight: 400 },
  swatch: { width: '10px', height: '10px', borderRadius: '2px', flexShrink: 0 },
});

/**
 * There is no entry for 'choice', because that kind has no confirming button: picking a choice is
 * the answer.
 */
const CONFIRM_LABELS = { notice: 'OK', confirm: 'Confirm', prompt: 'OK' };

/** The one question or notice that stops the user. Everything asks through the store. */
export function AppDialog() {
  const request = useModelStore((state) => state.appDialog);
  // While anything uses the kit's keyboard help, that shows again what a dialog has hidden from screen readers. Behind
  // the first dialogs there may be nothing else yet.
  useFocusFinders();
  // Each request starts afresh, also one that takes the place of another.
  return request && <RequestDialog key={requestKey(request)} request={request} />;
}

/**
 * Weak keys let a request be freed once nothing else holds it; a plain Map would keep each one for
 * the life of the page.
 */
const keys = new WeakMap<AppDialogRequest, number>();
let asked = 0;

/**
 * Numbers requests by identity, not by content. The same object keeps its number over many
 * renders, so typed text survives, while a second request with the same words gets the next number
 * and starts with fresh fields.
 */
function requestKey(request: AppDialogRequest) {
  if (!keys.has(request)) keys.set(request, ++asked);
  return keys.get(request);
}

function RequestDialog({ request }: { request: AppDialogRequest }) {
  const { kind, title, message, label, choices = [], danger } = request;
  const { confirmLabel, cancelLabel, otherLabel } = request;
  const styles = useStyles();
  const ink = useInk();
  const close = useModelStore((state) => state.closeAppDialog);
  // The given value only fills the field at the start. It takes effect for each request because
  // the key mounts this component anew.
  const [text, setText] = useState(request.value ?? '');
  const isPrompt = kind === 'prompt';
  const dismissable = isPrompt || kind === 'choice';
  // Null stands for no answer where text or an id is expected, and false for a no where the answer
  // is a yes or no.
  const cancel = () => close(dismissable ? null : false);
  // The text is trimmed, so "  Main " answers "Main". Blank text gives null, the same as
  // cancelling, so whoever asked never receives an empty name.
  const confirm = () => close(isPrompt ? text.trim() || null : true);
  return (
    <ModalFrame
      title={title}
      // Notices and confirmations close only by their buttons.
      onClose={dismissable ? cancel : undefined}
      onEnter={isPrompt ? confirm : undefined}
      withoutEnter={!isPrompt}
      actions={
        <Answers question={request}>
          {kind !== 'notice' && <Button onClick={cancel}>{cancelLabel ?? 'Cancel'}</Button>}
          {otherLabel && <Button onClick={() => close('other')}>{otherLabel}</Button>}
          {kind !== 'choice' && (
            <Button appearance="primary" className={danger ? styles.danger : undefined} onClick={confirm}>
              {confirmLabel ?? CONFIRM_LABELS[kind]}
            </Button>
          )}
        </Answers>
      }
    >
      {!isPrompt && message && <MultilineText text={keyNames(message)} />}
      {isPrompt && (
        <Field label={label}>
          <Input size="small" value={text} onChange={(_, data) => setText(data.value)} />
        </Field>
      )}
      {kind === 'choice' && (
        <Answers question={request}>
          {choices.map((choice) => (
            <Button key={choice.id} className={styles.choice} onClick={() => close(choice.id)}>
              {choice.color && <span className={styles.swatch} style={{ background: ink(choice.color) }} />}
              {choice.label}
            </Button>
          ))}
        </Answers>
      )}
    </ModalFrame>
  );
}
