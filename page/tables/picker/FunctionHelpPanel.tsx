/*
 * Shows help on one function in a side column, or a hint while there is none. With a law it draws
 * the shapes and lists the parameter names; without one it shows the signature and description. A
 * formula, if the entry has one, follows in both cases.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import type { EngineFunctionInfo } from '../../../common/routes/functionTypes';
import { MathText } from '../../kit/text/MathText';
import type { FunctionPickerEntry } from '../functions/pickerEntries';
import { DistributionPreview } from './DistributionPreview';

/**
 * The width includes padding and border, which leaves 273 px for the content, enough for the
 * preview's default 236. A long formula scrolls sideways in its own box, and that box must not
 * shrink or its height would be cut.
 */
const useStyles = makeStyles({
  panel: {
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    width: '290px',
    boxSizing: 'border-box',
    flexShrink: 0,
    overflowY: 'auto',
    padding: '4px 4px 4px 12px',
    borderLeft: '1px solid var(--colorNeutralStroke2)',
    fontSize: '12px',
    lineHeight: '16px',
  },
  title: { fontWeight: 600, overflowWrap: 'anywhere' },
  mono: { fontFamily: 'var(--fontFamilyMonospace)' },
  ruled: {
    flexShrink: 0,
    padding: '8px 0 6px',
    borderTop: '1px solid var(--colorNeutralStroke2)',
    overflow: 'auto hidden',
  },
  muted: { color: 'var(--colorNeutralForeground3)' },
});

interface FunctionHelpPanelProps {
  /**
   * Decides whether anything but the hint appears; a law without an entry is ignored.
   */
  entry?: FunctionPickerEntry;
  /** The engine's function, when its shapes are to be shown in place of a description. */
  law?: EngineFunctionInfo;
}

/** What the function under the pointer does. */
export function FunctionHelpPanel({ entry, law }: FunctionHelpPanelProps) {
  const styles = useStyles();
  // The polite live region lets screen readers announce the new help without interrupting.
  return (
    <aside className={styles.panel} aria-live="polite">
      {!entry && <div className={styles.muted}>Hover a function to see what it does.</div>}
      {entry && law && (
        <>
          <div>
            <div className={styles.title}>{entry.label}</div>
            {law.parameters.length > 0 && (
              <div className={mergeClasses(styles.mono, styles.muted)}>({law.parameters.join(', ')})</div>
            )}
          </div>
          <DistributionPreview token={law.token} paramNames={law.parameters} />
        </>
      )}
      {entry && !law && (
        <>
          <div className={mergeClasses(styles.title, entry.kind === 'recipe' && styles.mono)}>
            {entry.label}
            {entry.signature}
          </div>
          <div>
            <MathText text={entry.description} />
          </div>
        </>
      )}
      {entry?.formula && (
        <div className={styles.ruled}>
          <MathText text={entry.formula} />
        </div>
      )}
    </aside>
  );
}
