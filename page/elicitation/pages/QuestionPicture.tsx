/*
 * Picks one of two pictures to stand beside the question, or nothing. Curves are tried first, and
 * the table's grid is looked at only when the session has no curves. Both pictures mark the
 * question being asked, the chart by its key and the table by its column.
 */
import { FittedCurvesChart } from '../charts/FittedCurvesChart';
import { type AnsweredGrid, columnIndexOf } from '../record/answeredColumns';
import type { ElicitationQuestion } from '../record/questionCases';
import { ElicitedTablePanel } from '../table/ElicitedTablePanel';
import { useQuestionStyles } from './EstimatedCard';
import { ScaleChoice } from './QuestionAnswerCard';
import { type ElicitationSession, hasCurves } from './useElicitationSession';

interface QuestionPictureProps {
  session: ElicitationSession;
  question: ElicitationQuestion;
  grid: AnsweredGrid | undefined;
  /**
   * Gets the index of the clicked column, not a question key, so the caller has to find the
   * question that belongs to it.
   */
  onColumn(column: number): void;
}

/** What the answers come to so far, beside the question: every case's curve, or the table. */
export function QuestionPicture({ session, question, grid, onColumn }: QuestionPictureProps) {
  const { network, node, record, plan, fitting, commit } = session;
  const styles = useQuestionStyles();
  if (hasCurves(session))
    return (
      <>
        <div className={styles.split}>
          <h3 className={styles.heading}>All cases so far</h3>
          <span className={styles.line}>
            Scale
            <ScaleChoice session={session} />
          </span>
        </div>
        <FittedCurvesChart
          network={network}
          node={node}
          record={record}
          fit={fitting.fit}
          plan={plan}
          current={question.key}
          log={record.scale === 'log'}
        />
      </>
    );
  // A table that is too large, or has a number among its factors, has no columns to show.
  if (!grid) return null;
  // The outlined column is found from the question's own case, so it follows the question without
  // any state here. `commit` is passed on, unlike in the table review, which shows the same panel
  // without it.
  return (
    <>
      <h3 className={styles.heading}>{node.name}’s table</h3>
      <ElicitedTablePanel
        network={network}
        node={node}
        record={record}
        probabilities={grid}
        current={columnIndexOf(network, node, question.config)}
        intro="The outlined column is this question; click any column to go to it."
        onColumnClick={onColumn}
        onCommit={commit}
      />
    </>
  );
}
