/*
 * Draws a verdict as a small coloured label, and draws nothing for an answer that has not been
 * fitted.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { ADJUSTED_GROUND } from '../charts/answerColours';
import type { Verdict } from './answerVerdicts';

/**
 * Leaving `not fitted` out of the keys makes the compiler demand a label for each other verdict,
 * also for one added later.
 */
const LABELS: Record<Exclude<Verdict, 'not fitted'>, string> = {
  held: 'Held',
  adjusted: 'Adjusted',
  'not held': 'Not held',
  'not asked': 'Not asked',
};

const useStyles = makeStyles({
  chip: {
    display: 'inline-block',
    padding: '0 6px',
    borderRadius: '3px',
    fontSize: '11px',
    lineHeight: '16px',
    whiteSpace: 'nowrap',
  },
  held: {
    background: 'var(--colorStatusSuccessBackground1)',
    color: 'var(--colorStatusSuccessForeground1)',
  },
  adjusted: { background: ADJUSTED_GROUND },
  'not held': {
    background: 'var(--colorStatusDangerBackground1)',
    color: 'var(--colorStatusDangerForeground1)',
  },
  'not asked': { color: 'var(--colorNeutralForeground3)' },
});

export function VerdictChip({ verdict }: { verdict: Verdict }) {
  const styles = useStyles();
  // Has to come before the lookups: it narrows `verdict` to the keys that `LABELS` has.
  if (verdict === 'not fitted') return null;
  return <span className={mergeClasses(styles.chip, styles[verdict])}>{LABELS[verdict]}</span>;
}
