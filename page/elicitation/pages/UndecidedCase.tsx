import { Button } from '@fluentui/react-components';
import type { ElicitationCase } from '../../../common/routes/elicitationRouteTypes';
import { answerForKey } from '../record/answers';
import { answerKey } from '../record/questionCases';
import { undecidedText } from '../record/undecidedText';
import { useQuestionStyles } from './EstimatedCard';
import type { ElicitationSession } from './useElicitationSession';

interface UndecidedCaseProps {
  session: ElicitationSession;
  onAsk(config: ElicitationCase): void;
}

/** The one case that would tell whether two factors reinforce each other, where that matters. */
export function UndecidedCase({ session, onAsk }: UndecidedCaseProps) {
  const { network, node, record, fitting } = session;
  const styles = useQuestionStyles();
  const { next } = fitting;
  // The next question may still be the one from before the last answer.
  if (!next || answerForKey(record, answerKey(next.config, record))) return null;
  const text = undecidedText(network, node, record, next);
  if (!text) return null;
  return (
    <div className={styles.line}>
      {text}
      <Button size="small" onClick={() => onAsk(next.config)}>
        Ask about this case
      </Button>
    </div>
  );
}
