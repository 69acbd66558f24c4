/*
 * Draws a small status label: the status picks both the text, from ELICITATION_STATUS_LABELS, and
 * the colours laid over a shared badge style.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { ELICITATION_STATUS_LABELS, type ElicitationStatus } from '../record/elicitationStatus';

/**
 * The keys other than badge are looked up by status, so a status keeps an entry even when it is
 * empty: written and inProgress show the plain badge.
 */
const useStyles = makeStyles({
  badge: {
    flexShrink: 0,
    padding: '0 6px',
    borderRadius: '8px',
    fontSize: '11px',
    lineHeight: '16px',
    fontWeight: 600,
    whiteSpace: 'nowrap',
    background: 'var(--colorNeutralBackground4)',
    color: 'var(--colorNeutralForeground2)',
  },
  signedOff: {
    background: 'var(--colorStatusSuccessBackground2)',
    color: 'var(--colorStatusSuccessForeground1)',
  },
  coherent: { background: 'var(--colorBrandBackground2)', color: 'var(--colorBrandForeground1)' },
  needsReview: {
    background: 'var(--colorStatusWarningBackground2)',
    color: 'var(--colorStatusWarningForeground1)',
  },
  written: {},
  inProgress: {},
  notStarted: {
    background: 'none',
    color: 'var(--colorNeutralForeground3)',
    boxShadow: 'inset 0 0 0 1px var(--colorNeutralStroke2)',
    fontWeight: 400,
  },
});

/**
 * mergeClasses lets the later class win, so the status colours must come after the badge style to
 * replace its background and text colour.
 */
export function ElicitationStatusBadge({ status }: Pick<ElicitationStatus, 'status'>) {
  const styles = useStyles();
  return (
    <span className={mergeClasses(styles.badge, styles[status])}>{ELICITATION_STATUS_LABELS[status]}</span>
  );
}
