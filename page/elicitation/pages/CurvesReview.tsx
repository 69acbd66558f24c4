/*
 * Shows every case of a node in one table, the expert's answer beside the value of the fit, with a
 * chart of the curves above it when the session has any. The rows come from answerVerdicts and the
 * fitted values from predictionsByKey, and the two are joined by question key while drawing. A
 * closing sentence sums up how well the fit holds the answers. Clicking a case hands its key to
 * onQuestion, which leaves the navigation to the page around.
 */
import { Link } from '@fluentui/react-components';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { FittedCurvesChart } from '../charts/FittedCurvesChart';
import { answerValueText, answerVerdicts, predictionsByKey, questionLabel } from '../fit/answerVerdicts';
import type { ReviewProps } from './questionPageProps';
import { ReviewHead, useReviewStyles } from './TableReview';
import { hasCurves } from './useElicitationSession';

/** Facilitator and expert go through every case of a node whose table is no grid. */
export function CurvesReview(props: ReviewProps) {
  const { session, status, onQuestion } = props;
  const { network, node, kind, record, plan, fitting } = session;
  const { fit } = fitting;
  const styles = useReviewStyles();
  const table = useTableStyles();
  // There is a row for a question without an answer too: its cell then reads "not answered". The
  // fit may still be undefined here, in which case the last column has dashes.
  const rows = answerVerdicts(record, kind, plan, fit);
  const predictions = predictionsByKey(record, fit);
  // This matters when no answer falls outside the fit: it then chooses between the sentence about
  // a near fit and the one that says every answer is held.
  const isAdjusted = rows.some(({ verdict }) => verdict === 'adjusted');
  // These are the numbers of the # column, not indexes: rows with index 1 and 4 give "2, 5", so
  // the reader can find them in the table. Both places have to add the same 1.
  const notHeld = rows.filter(({ entry }) => entry?.outside).map(({ index }) => index + 1);
  return (
    <div className={styles.review}>
      <ReviewHead {...props} title="Review with the expert" />
      <span>
        Every case’s curve as the fit has it, on one scale. Check with the expert that each looks right, and
        that they sit in the order expected.
      </span>
      {hasCurves(session) && (
        <div style={{ maxWidth: 640 }}>
          <FittedCurvesChart
            network={network}
            node={node}
            record={record}
            fit={fit}
            plan={plan}
            current={undefined}
            log={record.scale === 'log'}
          />
        </div>
      )}
      <div className={table.frame} style={{ width: 'fit-content' }}>
        <table className={table.table} aria-label="The answers and the fit">
          <thead>
            <tr>
              <th align="right">#</th>
              <th>Case</th>
              <th>The expert said</th>
              <th>The fit has</th>
            </tr>
          </thead>
          <tbody>
            {rows.map(({ question, index, answer }) => (
              <tr key={question.key}>
                <td align="right">{index + 1}</td>
                <td>
                  <Link as="button" style={{ fontSize: 'inherit' }} onClick={() => onQuestion(question.key)}>
                    {questionLabel(network, record, question)}
                  </Link>
                </td>
                <td>{answer ? answerValueText(kind, answer) : 'not answered'}</td>
                <td>{answerValueText(kind, predictions.get(question.key)) || '—'}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      {notHeld.length > 0 ? (
        <span>
          {notHeld.length === 1 ? 'One answer is' : `${notHeld.length} answers are`} not held by the fit:{' '}
          {notHeld.join(', ')}. Click a case to go back to it.
        </span>
      ) : (
        fit && (
          <span>
            {isAdjusted
              ? 'No one curve has all of these values: the fit comes as near as it can. Check what it has instead.'
              : 'The fit holds every answer.'}
          </span>
        )
      )}
      {status}
    </div>
  );
}
