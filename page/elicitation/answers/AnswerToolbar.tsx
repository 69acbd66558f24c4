/*
 * Offers copying, pasting and picture export for one answer, and shows a short message on how the
 * last action went. The message is not held by the toolbar: useAnswerStatus keeps it in the
 * parent, and the pair it returns fits the status and say props, so other controls can write to
 * the same line. Pasted text is handed over raw through onPaste, and reading numbers out of it is
 * left to the caller.
 */
import { Menu, MenuItem, MenuList, MenuPopover, MenuTrigger, makeStyles } from '@fluentui/react-components';
import { ArrowDownloadRegular, ClipboardPasteRegular, CopyRegular } from '@fluentui/react-icons';
import { useCallback, useEffect, useState } from 'react';
import { exportChartText, type PictureFormat } from '../../kit/charts/chartExport';
import { IconButton } from '../../kit/controls/IconButton';
import { copyToClipboard } from '../../kit/text/clipboardText';
import { keyNames } from '../../kit/text/keyNames';
import { answerFileBase, answerPictureSvg } from './answerPicture';
import { type AnswerCaption, answerTsv, type StateCounts } from './pastedAnswer';

const useStyles = makeStyles({
  tools: { display: 'flex', alignItems: 'center', justifyContent: 'flex-end', gap: '4px', minHeight: '24px' },
  status: { color: 'var(--colorNeutralForeground3)', fontSize: '11px', lineHeight: '15px' },
  error: { color: 'var(--colorStatusDangerForeground1)', fontSize: '11px', lineHeight: '15px' },
});

interface AnswerStatus {
  text: string;
  /**
   * Left out counts as no error, so the message goes by itself.
   */
  error?: boolean;
}

/** A message that goes after a moment; an error stays until the next one. */
/** What was said goes after a moment, but a refusal stays until something is said or done anew. */
export function useAnswerStatus() {
  const [status, setStatus] = useState<AnswerStatus>();
  useEffect(() => {
    // An error gets no timer, so it stays until the status is set again.
    if (!status || status.error) return;
    const timer = setTimeout(() => setStatus(undefined), 2500);
    // Stops the old timer when the status changes or the component goes. A second message said 2
    // seconds after the first thus gets its own full 2.5 seconds instead of vanishing after half a
    // second.
    return () => clearTimeout(timer);
  }, [status]);
  // The setter keeps its identity between renders, so it can be a dependency of effects. Calling
  // it with no text, or an empty one, clears the message.
  return [
    status,
    useCallback((text?: string, error?: boolean) => setStatus(text ? { text, error } : undefined), []),
  ] as const;
}

interface AnswerToolbarProps {
  states: string[];
  counts: StateCounts;
  caption?: AnswerCaption;
  status?: AnswerStatus;
  say(text: string, error?: boolean): void;
  onPaste(text: string): void;
}

/** Copies an answer, takes one from the clipboard, and saves its picture. */
export function AnswerToolbar({ states, counts, caption, status, say, onPaste }: AnswerToolbarProps) {
  const styles = useStyles();
  // A count of 0 is an answer; only undefined means not given. An empty list also counts as empty,
  // and then copying and saving are disabled while pasting stays possible.
  const isEmpty = counts.every((count) => count === undefined);
  const copy = async () => {
    const copied = await copyToClipboard(answerTsv(states, counts, caption));
    if (copied) say('Copied, with the states.');
    else say('The clipboard is not available here.', true);
  };
  const paste = async () => {
    // Covers both a browser that offers no clipboard object and a user who refuses permission, and
    // points to the keyboard instead.
    try {
      onPaste(await navigator.clipboard.readText());
    } catch {
      say(keyNames('The clipboard could not be read: press Ctrl+V on the bars instead.'), true);
    }
  };
  // The export is asynchronous, so its failure arrives as a rejection and is shown with its own
  // message.
  const save = (format: PictureFormat) =>
    exportChartText(answerPictureSvg(states, counts, caption), answerFileBase(caption), format).catch(
      (error: Error) => say(`The picture could not be made: ${error.message}`, true),
    );
  return (
    <div className={styles.tools}>
      <span role="status" className={status?.error ? styles.error : styles.status}>
        {status?.text}
      </span>
      <IconButton
        icon={<CopyRegular />}
        name="Copy the answer"
        tip="Copy the states and numbers (pastes into Excel or another answer)"
        disabled={isEmpty}
        onClick={copy}
      />
      <IconButton
        icon={<ClipboardPasteRegular />}
        name="Paste an answer"
        tip="Paste numbers copied from another answer or a spreadsheet"
        onClick={paste}
      />
      <Menu positioning="below-end">
        <MenuTrigger disableButtonEnhancement>
          <IconButton tip="Download image" icon={<ArrowDownloadRegular />} disabled={isEmpty} />
        </MenuTrigger>
        <MenuPopover>
          <MenuList>
            <MenuItem onClick={() => save('svg')}>SVG (vector)</MenuItem>
            <MenuItem onClick={() => save('png')}>PNG (image)</MenuItem>
          </MenuList>
        </MenuPopover>
      </Menu>
    </div>
  );
}
