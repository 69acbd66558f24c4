/*
 * Shows the outcome of a fit check as an icon beside a fixed question and the report's own text.
 * The flag in the verdict picks the icon and nothing else, so the wording has to come from the
 * report.
 */
import { makeStyles } from '@fluentui/react-components';
import { CheckmarkCircleRegular, WarningRegular } from '@fluentui/react-icons';
import type { ReactNode } from 'react';
import type { FitCheckReport } from '../../../common/routes/learningRouteTypes';

const useStyles = makeStyles({
  verdict: {
    display: 'flex',
    gap: '8px',
    padding: '10px 12px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
    '& > svg': { flexShrink: 0, marginTop: '2px', fontSize: '18px' },
  },
  question: { fontSize: '13px', lineHeight: '20px', fontWeight: 600 },
  answer: { fontSize: '15px', lineHeight: '21px' },
  small: { fontSize: '12px', lineHeight: '17px' },
});

interface FitVerdictProps {
  /**
   * Both icons are hidden from screen readers. The text must therefore state the outcome by
   * itself, without relying on the tick or the warning sign.
   */
  verdict: FitCheckReport['verdict'];
  /** It stands beside another answer. */
  isAside?: boolean;
  /**
   * Follows the text inside the same block and takes on its size.
   */
  children?: ReactNode;
}

/** Whether a network could have made the data that it was fitted to. */
export function FitVerdict({ verdict: { fits, text }, isAside, children }: FitVerdictProps) {
  const styles = useStyles();
  return (
    <section className={styles.verdict}>
      {fits ? (
        <CheckmarkCircleRegular color="var(--colorStatusSuccessForeground1)" aria-hidden />
      ) : (
        <WarningRegular color="var(--colorStatusWarningForeground1)" aria-hidden />
      )}
      <div>
        <div className={styles.question}>Does the network describe its data?</div>
        <div className={isAside ? styles.small : styles.answer}>
          {text}
          {children}
        </div>
      </div>
    </section>
  );
}
