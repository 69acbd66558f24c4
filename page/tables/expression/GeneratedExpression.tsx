/*
 * Displays an expression that a form has built, with a button that copies it. The text comes from
 * the owner and can't be edited here. The only state is whether the last copy succeeded, which
 * swaps the button's icon for a check mark for a moment. Without a text there is no button, and a
 * sentence says that the form is incomplete.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { CheckmarkRegular, CopyRegular } from '@fluentui/react-icons';
import { type ReactNode, useEffect, useState } from 'react';
import { IconButton } from '../../kit/controls/IconButton';
import { copyToClipboard } from '../../kit/text/clipboardText';

/**
 * Milliseconds for which the check mark stays.
 */
const COPIED_MS = 1200;

/**
 * Line breaks in the text are kept, and a long run without spaces may break anywhere, so the block
 * never needs to grow wider.
 */
const useStyles = makeStyles({
  block: { display: 'flex', flexDirection: 'column', minWidth: 0 },
  head: { display: 'flex', alignItems: 'center', minHeight: '24px' },
  label: {
    flex: 1,
    fontSize: '10.5px',
    lineHeight: '14px',
    fontWeight: 600,
    letterSpacing: '0.06em',
    textTransform: 'uppercase',
    color: 'var(--colorNeutralForeground3)',
  },
  text: {
    padding: '6px 8px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground2)',
    fontFamily: 'var(--fontFamilyMonospace)',
    fontVariantLigatures: 'none',
    fontSize: '12px',
    lineHeight: '18px',
    whiteSpace: 'pre-wrap',
    overflowWrap: 'anywhere',
    userSelect: 'text',
  },
  nothing: { color: 'var(--colorNeutralForeground3)' },
  note: { marginTop: '4px', fontSize: '11px', lineHeight: '15px', color: 'var(--colorNeutralForeground3)' },
});

interface GeneratedExpressionProps {
  /**
   * Null, undefined and "" all count as nothing yet.
   */
  text?: string | null;
  note?: ReactNode;
  label?: string;
}

/** The expression that a form makes, to read and to copy. */
export function GeneratedExpression({
  text,
  note,
  label = 'Generated expression',
}: GeneratedExpressionProps) {
  const styles = useStyles();
  // Set to the outcome of the copy, so a clipboard that refuses shows no check mark.
  const [copied, setCopied] = useState(false);
  // Runs when copied changes, not on each click: after copies at 0 ms and 1000 ms the mark still
  // goes at about 1200 ms, because the second one changes no state.
  useEffect(() => {
    if (!copied) return;
    const timer = setTimeout(() => setCopied(false), COPIED_MS);
    // Stops the timer when the block goes away before it fires.
    return () => clearTimeout(timer);
  }, [copied]);
  return (
    <div className={styles.block}>
      <div className={styles.head}>
        <span className={styles.label}>{label}</span>
        {text && (
          <IconButton
            icon={copied ? <CheckmarkRegular /> : <CopyRegular />}
            tip={copied ? 'Copied' : 'Copy'}
            onClick={async () => setCopied(await copyToClipboard(text))}
          />
        )}
      </div>
      <div className={mergeClasses(styles.text, !text && styles.nothing)}>
        {text || 'Nothing yet — the form is incomplete.'}
      </div>
      {note && <div className={styles.note}>{note}</div>}
    </div>
  );
}
