/*
 * Heads a question with the node being estimated, the question's place in the plan and the factor
 * values of its case. It only shows: network, node, record and plan come from the session, and
 * nothing is written back. The question goes into both cards below as its configuration, together
 * with the record that gives the configuration its meaning.
 */
import { makeStyles } from '@fluentui/react-components';
import { MutedText } from '../../kit/text/MutedText';
import { CaseFactorsCard } from '../answers/CaseFactorsCard';
import { CombinedChangesNote } from '../answers/QuestionNotes';
import { answerForKey } from '../record/answers';
import { partReferenceConfig } from '../record/elicitationParts';
import { answerKey, type ElicitationQuestion } from '../record/questionCases';
import type { ElicitationSession } from './useElicitationSession';

/**
 * Exported beside the component, so a change to these classes reaches each page that calls the
 * hook.
 */
export const useQuestionStyles = makeStyles({
  card: {
    display: 'flex',
    flexDirection: 'column',
    gap: '10px',
    padding: '10px 16px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
    background: 'var(--colorNeutralBackground1)',
  },
  split: { display: 'flex', justifyContent: 'space-between', flexWrap: 'wrap', gap: '8px' },
  line: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '8px' },
  name: { fontSize: '18px', lineHeight: '24px', fontWeight: 600 },
  heading: { margin: 0, fontSize: '13px', lineHeight: '18px', fontWeight: 600 },
  back: { marginRight: 'auto' },
  short: { maxWidth: '360px', overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
});

interface EstimatedCardProps {
  session: ElicitationSession;
  question: ElicitationQuestion;
}

/** What is being estimated, and for which case. */
export function EstimatedCard({ session, question }: EstimatedCardProps) {
  // The question must be one of the plan's own objects, because indexOf compares by identity: a
  // copy would read "Question 0". The note further down looks questions up by key instead, and
  // turns a miss, -1 + 1 = 0, into undefined.
  const { network, node, kind, record, plan } = session;
  const styles = useQuestionStyles();
  const { role, config } = question;
  const { states = [] } = node.configuration;
  // Only the two numeric kinds have words here. Another kind gives undefined, and the text falls
  // back to the states, as in "one of 3 states: low, medium, high".
  const what = { continuous: 'a quantity', integer: 'a count' }[kind as string];
  return (
    <section className={styles.card} aria-label="You are estimating">
      <div className={styles.split}>
        <MutedText>You are estimating</MutedText>
        <MutedText>
          Question {plan.indexOf(question) + 1} of {plan.length}
          {role === 'check' && ' · a check on the others'}
        </MutedText>
      </div>
      <div className={styles.line}>
        <span className={styles.name}>{node.name}</span>
        <MutedText>{what ?? `one of ${states.length} states: ${states.join(', ')}`}</MutedText>
      </div>
      <CaseFactorsCard
        network={network}
        node={node}
        record={record}
        config={config}
        previous={role === 'baseline' ? undefined : partReferenceConfig(record, config)}
      />
      <CombinedChangesNote
        network={network}
        node={node}
        record={record}
        kind={kind}
        configuration={config}
        answerOf={(each) => answerForKey(record, answerKey(each, record))}
        questionNumberOf={(each) =>
          plan.findIndex(({ key }) => key === answerKey(each, record)) + 1 || undefined
        }
      />
    </section>
  );
}
