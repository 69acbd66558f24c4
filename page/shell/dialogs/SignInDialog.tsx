/*
 * Shows a modal that starts the sign-in kept in the model store and reflects its progress. The
 * store holds whether a sign-in is under way, and the dialog itself keeps only the last failure
 * text, which also turns the main button into a retry.
 */
import { Button, Spinner } from '@fluentui/react-components';
import { useState } from 'react';
import { Banner } from '../../kit/blocks/Banner';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { hasDesktopAccount } from '../../model/storage/account';
import { useModelStore } from '../../model/store/modelStore';

/** Signs the user in through the system's browser. */
export function SignInDialog({ onClose }: { onClose(): void }) {
  const signingIn = useModelStore((state) => state.signingIn);
  const [failure, setFailure] = useState('');
  const canSignIn = hasDesktopAccount();
  const signIn = async () => {
    // Clears the previous error first, so that it does not stand beside the spinner during a new
    // attempt.
    setFailure('');
    const result = await useModelStore.getState().signIn();
    // A cancelled attempt leaves no error, because the user ended it.
    if (result.ok) onClose();
    else if (!result.cancelled) setFailure(result.message || 'Sign-in didn’t finish. Try again.');
  };
  const close = () => {
    // Reads the store at the moment of closing. A sign-in under way is cancelled before the dialog
    // goes.
    const { signingIn: underWay, cancelSignIn } = useModelStore.getState();
    if (underWay) cancelSignIn();
    onClose();
  };
  return (
    <ModalFrame
      title="Sign in to Zorvik"
      onClose={close}
      actions={
        <>
          <Button onClick={close}>Cancel</Button>
          <Button appearance="primary" disabled={!canSignIn || signingIn} onClick={signIn}>
            {signingIn ? 'Waiting…' : failure ? 'Try again' : 'Open browser'}
          </Button>
        </>
      }
    >
      {canSignIn
        ? 'Your browser opens the Zorvik sign-in page. Sign in or register there, then come back here.'
        : 'Signing in needs the desktop app.'}
      {signingIn && <Spinner size="tiny" labelPosition="after" label="Waiting for the browser…" />}
      {failure && <Banner intent="error">{failure}</Banner>}
    </ModalFrame>
  );
}
