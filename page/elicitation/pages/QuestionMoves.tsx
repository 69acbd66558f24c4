/*
 * Renders the row of moves under a question and hands what was clicked to `onMove` as a `Move`; it
 * keeps no state. The choices are worked out afresh at each render from the session's plan and
 * record, so an answer that changes the record also changes where the buttons lead. `status` is
 * placed between the main row and the list of open questions.
 */
import { Button } from '@fluentui/react-components';
import type { ReactNode, Ref } from 'react';
import { MutedText } from '../../kit/text/MutedText';
import { questionLabel } from '../fit/answerVerdicts';
import { answerForKey } from '../record/answers';
import type { ElicitationQuestion } from '../record/questionCases';
import { useQuestionStyles } from './EstimatedCard';
import { nextQuestion, openQuestions, previousQuestion } from './questionNavigation';
import type { Move } from './questionSteps';
import type { ElicitationSession } from './useElicitationSession';

interface QuestionMovesProps {
  session: ElicitationSession;
  question: ElicitationQuestion;
  visited: string[];
  status: ReactNode;
  /** The button that leads on. */
  onwards: Ref<HTMLButtonElement>;
  onMove(move: Move): void;
}

/** The buttons that lead on from a question, and back. */
export function QuestionMoves({ session, question, visited, status, onwards, onMove }: QuestionMovesProps) {
  const { network, record, plan } = session;
  const styles = useQuestionStyles();
  // Without a next question the main button itself becomes the way to the review, and the subtle
  // review button is left out so that the same move is not offered twice.
  const next = nextQuestion(plan, record, question.key);
  // This result is spread into the move, so whatever it carries besides the key reaches `onMove`
  // too; the other question moves pass the key alone.
  const previous = previousQuestion(plan, visited, question.key);
  // These must be the plan's own objects: the current question is recognised by identity, and
  // `indexOf` gives the number on the button. The third question in the plan is labelled 3 even
  // when the first two are answered and gone from this list.
  const open = openQuestions(plan, record);
  const review = () => onMove({ to: 'review' });
  return (
    <>
      <div className={styles.line}>
        <Button
          size="small"
          className={styles.back}
          disabled={!previous}
          onClick={() => previous && onMove({ to: 'question', ...previous })}
        >
          Previous
        </Button>
        {next && (
          <Button size="small" appearance="subtle" onClick={review}>
            Review the table
          </Button>
        )}
        <Button
          ref={onwards}
          size="small"
          appearance={answerForKey(record, question.key) ? 'primary' : 'secondary'}
          onClick={next ? () => onMove({ to: 'question', key: next.key }) : review}
        >
          <span className={styles.short}>
            {next ? `Next: ${questionLabel(network, record, next)}` : 'Review the table'}
          </span>
        </Button>
      </div>
      {status}
      {open.length > 0 && (
        <div className={styles.line}>
          <MutedText>Still to answer:</MutedText>
          {open.map((each) => (
            <Button
              key={each.key}
              size="small"
              disabled={each === question}
              onClick={() => onMove({ to: 'question', key: each.key })}
            >
              {plan.indexOf(each) + 1} · {questionLabel(network, record, each)}
            </Button>
          ))}
        </div>
      )}
    </>
  );
}
