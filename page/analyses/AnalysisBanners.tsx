/*
 * Renders the band that tells how far a shown result can be relied on: a neutral one for a locked
 * result, a warning for an outdated one, and nothing for a result that is neither. It keeps no
 * state; the caller decides both conditions.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { LockClosedRegular, WarningRegular } from '@fluentui/react-icons';

/**
 * The band class holds the layout that both banners share; the other two add only colours and are
 * merged with it.
 */
const useStyles = makeStyles({
  band: {
    display: 'flex',
    alignItems: 'center',
    gap: '8px',
    minHeight: '30px',
    boxSizing: 'border-box',
    padding: '6px 10px',
    borderRadius: '4px',
    fontSize: '12px',
    lineHeight: '16px',
    '& svg': { flexShrink: 0, fontSize: '16px' },
  },
  locked: {
    background: 'var(--colorNeutralBackground2)',
    border: '1px solid var(--colorNeutralStroke2)',
    color: 'var(--colorNeutralForeground2)',
  },
  stale: {
    background: 'var(--colorStatusWarningBackground1)',
    border: '1px solid var(--colorStatusWarningBorder1)',
    color: 'var(--colorStatusWarningForeground1)',
  },
});

interface AnalysisBannersProps {
  locked?: boolean;
  /** The model changed since the result that the page shows. */
  stale: boolean;
  /** "this matrix"; what the page shows was computed. */
  what?: string;
}

/** Says that a result is kept as it is, or that it is out of date. */
export function AnalysisBanners({ locked = false, stale, what = 'this analysis' }: AnalysisBannersProps) {
  const styles = useStyles();
  // Locked is tested first, so a locked result gets no warning even when the model has changed;
  // the change is then only mentioned within the sentence.
  if (locked)
    return (
      <div className={mergeClasses(styles.band, styles.locked)}>
        <LockClosedRegular />
        <span>
          Locked — a preserved baseline. It won’t be flagged stale or recomputed
          {stale && ', though the model has changed since it was computed'}. Unlock (top right) to allow
          recompute.
        </span>
      </div>
    );
  // From here on the result is unlocked, so only staleness is left to report.
  if (!stale) return null;
  return (
    <div className={mergeClasses(styles.band, styles.stale)}>
      <WarningRegular />
      <span>
        The model has changed since {what} was computed — Recalculate to bring it up to date, or Lock it (top
        right) to keep as a baseline.
      </span>
    </div>
  );
}
