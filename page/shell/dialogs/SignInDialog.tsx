import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogSurface,
  DialogTitle,
  Spinner,
} from '@fluentui/react-components';
import { useState } from 'react';
import { Banner } from '../../kit/blocks/Banner';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { useDialogStyles } from '../../kit/blocks/useDialogStyles';
import { hasDesktopAccount } from '../../model/storage/account';
import { useModelStore } from '../../model/store/modelStore';

/** Signs the user in through the system's browser. */
export function SignInDialog({ onClose }: { onClose(): void }) {
  const styles = useDialogStyles();
  const signingIn = useModelStore((state) => state.signingIn);
  const [failure, setFailure] = useState('');
  const canSignIn = hasDesktopAccount();
  const signIn = async () => {
    setFailure('');
    const result = await useModelStore.getState().signIn();
    if (result.ok) onClose();
    else if (!result.cancelled) setFailure(result.message || 'Sign-in didn’t finish. Try again.');
  };
  const close = () => {
    const { signingIn: underWay, cancelSignIn } = useModelStore.getState();
    if (underWay) cancelSignIn();
    onClose();
  };
  return (
    <Dialog open surfaceMotion={fadeMotion} onOpenChange={close}>
      <DialogSurface className={styles.surface}>
        <DialogBody className={styles.body}>
          <DialogTitle className={styles.title}>Sign in to Zorvik</DialogTitle>
          <DialogContent className={styles.content}>
            {canSignIn
              ? 'Your browser opens the Zorvik sign-in page. Sign in or register there, then come back here.'
              : 'Signing in needs the desktop app.'}
            {signingIn && <Spinner size="tiny" labelPosition="after" label="Waiting for the browser…" />}
            {failure && <Banner intent="error">{failure}</Banner>}
          </DialogContent>
          <div className={styles.actions}>
            <Button onClick={close}>Cancel</Button>
            <Button appearance="primary" disabled={!canSignIn || signingIn} onClick={signIn}>
              {signingIn ? 'Waiting…' : failure ? 'Try again' : 'Open browser'}
            </Button>
          </div>
        </DialogBody>
      </DialogSurface>
    </Dialog>
  );
}
