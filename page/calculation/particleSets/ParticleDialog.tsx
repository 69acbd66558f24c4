/*
 * Draws a modal frame with a title, scrolling content and a row of buttons around what the caller
 * passes in. It keeps no open state: it is open for as long as it is rendered.
 */
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogSurface,
  DialogTitle,
  makeStyles,
  mergeClasses,
} from '@fluentui/react-components';
import type { ReactNode } from 'react';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { useDialogStyles } from '../../kit/blocks/useDialogStyles';

const useStyles = makeStyles({
  content: { gap: '14px', paddingTop: '8px', fontSize: '12px', lineHeight: '16px' },
});

interface ParticleDialogProps {
  title: string;
  /** In pixels. */
  maxWidth: number;
  /**
   * Runs when the dialog asks to close, for example on Escape. The caller must then stop rendering
   * the dialog.
   */
  onClose(): void;
  /** The buttons at the foot. */
  actions: ReactNode;
  children: ReactNode;
}

/** The frame of the dialogs about particles. */
export function ParticleDialog({ title, maxWidth, onClose, actions, children }: ParticleDialogProps) {
  const dialog = useDialogStyles();
  // Merged after the shared content class, so these values win where both set the same property.
  const styles = useStyles();
  return (
    <Dialog open surfaceMotion={fadeMotion} onOpenChange={onClose}>
      <DialogSurface className={dialog.surface} style={{ maxWidth }}>
        <DialogBody className={dialog.body}>
          <DialogTitle className={dialog.title}>{title}</DialogTitle>
          <DialogContent className={mergeClasses(dialog.content, styles.content)}>{children}</DialogContent>
          <div className={dialog.actions}>{actions}</div>
        </DialogBody>
      </DialogSurface>
    </Dialog>
  );
}
