/*
 * Puts a table's text on the clipboard and shows a check mark for a moment as confirmation. The
 * text is asked for at the press, not at rendering, so it is as recent as the tsv callback makes
 * it.
 */
import { CheckmarkRegular, CopyRegular } from '@fluentui/react-icons';
import { useEffect, useRef, useState } from 'react';
import { IconButton } from './IconButton';

const CHECK_MARK_MS = 1500;

interface CopyTsvButtonProps {
  /** The table as text: a head, then the rows; nothing when there is none to copy. */
  tsv(): string | undefined | null;
  what?: string;
  /** In place of the usual words on what is copied. */
  tip?: string;
  disabled?: boolean;
}

export function CopyTsvButton({ tsv, what = 'this table', tip, disabled }: CopyTsvButtonProps) {
  const [copied, setCopied] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Stops a pending timer from setting state after the button has gone.
  useEffect(() => () => clearTimeout(timer.current), []);
  const copy = async () => {
    const text = tsv();
    if (!text) return;
    try {
      await navigator.clipboard.writeText(text);
    } catch (error) {
      console.warn('[copy] the clipboard refused the text', error);
      return;
    }
    setCopied(true);
    // A second press restarts the wait: with presses at 0 and 1000 ms the mark stays until 2500.
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setCopied(false), CHECK_MARK_MS);
  };
  return (
    <IconButton
      name={`Copy ${what}`}
      tip={
        copied && tip
          ? 'Copied'
          : (tip ?? `Copy ${what} as tab-separated text (with a header row) for a spreadsheet or a .tsv file`)
      }
      disabled={disabled}
      icon={copied ? <CheckmarkRegular /> : <CopyRegular />}
      onClick={copy}
    />
  );
}
