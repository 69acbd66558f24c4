/*
 * Lists the checks that came with the fit, each as its message and a button that leads back to the
 * case it is about. The button works out the question's key from the check's config and the record
 * at the time of the click, and hands it to onGo. The component keeps no state, so the list
 * follows the fit it is given.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import type { ElicitationFit } from '../../../common/routes/elicitationRouteTypes';
import { answerKey } from '../record/questionCases';

const useStyles = makeStyles({
  region: {
    display: 'flex',
    flexDirection: 'column',
    gap: '6px',
    padding: '10px',
    borderRadius: '6px',
    background: 'var(--colorStatusWarningBackground1)',
  },
  row: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '8px' },
});

interface CasesStandApartProps {
  record: ElicitationRecord;
  fit: Pick<ElicitationFit, 'checks'> | undefined;
  /** Opens a question by its key. */
  onGo(key: string): void;
}

/** Where every case was asked: those that don't go with the others. */
export function CasesStandApart({ record, fit, onGo }: CasesStandApartProps) {
  const styles = useStyles();
  // A missing fit and a fit without checks both become an empty list, so one test below covers
  // them.
  const checks = fit?.checks ?? [];
  // Without this the heading would read "0 cases stand apart" over an empty list.
  if (!checks.length) return null;
  return (
    <section aria-label="Cases to look at again" className={styles.region}>
      <span>
        {checks.length === 1 ? 'One case stands apart' : `${checks.length} cases stand apart`} from the
        pattern the other cases make. Worth a second look:
      </span>
      {checks.map(({ message, part, config }) => (
        <div key={part} className={styles.row}>
          {message}
          <Button
            size="small"
            aria-label={`Go to this case: ${part}`}
            onClick={() => onGo(answerKey(config, record))}
          >
            Go to this case
          </Button>
        </div>
      ))}
    </section>
  );
}
