/*
 * Sets what the expert stated for each planned question beside the figures of the fitted table,
 * under a summary of the answers that moved. `answerVerdicts` joins the record, the plan and the
 * fit into rows, and both the summary and the table body read those same rows. `partHeadings` gets
 * the same plan, so a row's `index` also finds the heading that goes above it. Nothing is kept in
 * state here: new answers or a new fit arrive through the props, and a click on a case goes out
 * through `onGo`.
 */
import { Link, makeStyles, mergeClasses } from '@fluentui/react-components';
import { Fragment } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { MutedText } from '../../kit/text/MutedText';
import type { ElicitationKind } from '../../model/elicitation/elicitationTypes';
import { partHeadings } from '../answers/partHeadings';
import type { ElicitationQuestion } from '../record/questionCases';
import {
  type AnswerVerdict,
  answerValueText,
  answerVerdicts,
  isNumericKind,
  questionLabel,
  type Verdict,
} from './answerVerdicts';
import type { AnswersFit } from './elicitationClient';
import { VerdictChip } from './VerdictChip';

/**
 * A cell's background is painted over that of its row, so `notHeldRow` colours the `td` cells
 * through a class on the `tr`.
 */
const useStyles = makeStyles({
  root: { display: 'flex', flexDirection: 'column', gap: '6px', fontSize: '12px', lineHeight: '16px' },
  frame: { width: 'fit-content' },
  notHeld: { color: 'var(--colorStatusDangerForeground1)', fontWeight: 600 },
  notHeldRow: { '& td': { background: 'var(--colorStatusDangerBackground1)' } },
  part: { fontWeight: 600, background: 'var(--colorNeutralBackground2)' },
  link: { fontSize: 'inherit', lineHeight: 'inherit', textAlign: 'left' },
  figures: { whiteSpace: 'nowrap' },
  faint: { color: 'var(--colorNeutralForeground3)' },
});

/**
 * The record, the plan and the fit must belong to the same node, since answers are matched to
 * questions by key and to the fit by id. `kind` decides which figures of an answer are shown.
 * Without `onGo` the cases are plain text instead of links.
 */
interface FitVerdictTableProps {
  network: Network;
  node: Node;
  record: ElicitationRecord;
  kind: ElicitationKind;
  plan: ElicitationQuestion[];
  fit: AnswersFit | undefined;
  /** Opens a question by its key. */
  onGo?(key: string): void;
}

/** What the expert said beside what the table has, with what became of each answer. */
export function FitVerdictTable({ network, node, record, kind, plan, fit, onGo }: FitVerdictTableProps) {
  const styles = useStyles();
  const table = useTableStyles();
  // The style hooks stand above this return because React needs the same hooks in the same order
  // on each render. Below it `fit` is known to be there.
  if (!fit || !record.answers.length)
    return <MutedText>The fit appears here as the answers come in.</MutedText>;
  // Questions without an answer get a row too, so the "#" column numbers the questions of the plan
  // and not the answers.
  const rows = answerVerdicts(record, kind, plan, fit);
  // Read by the row's `index`; where it has nothing for a question, no heading row is put above
  // it.
  const headings = partHeadings(network, record, plan);
  return (
    <div className={styles.root}>
      <VerdictSummary rows={rows} />
      <div className={mergeClasses(table.frame, styles.frame)}>
        <table className={table.table} aria-label={`${node.name}: the answers and the table`}>
          <thead>
            <tr>
              <th align="right">#</th>
              <th>Case</th>
              <th className={styles.figures}>The expert said</th>
              <th className={styles.figures}>The table has</th>
              <th />
            </tr>
          </thead>
          <tbody>
            {rows.map(({ question, index, answer, table: fitted, verdict }) => {
              // The row's `table` is renamed `fitted` because `table` already names the shared
              // styles in this scope. It may be undefined: `answerValueText` then gives an empty
              // string and the cell shows a dash. An answer without a `source` still shows its
              // figures, marked as coming from a table.
              const label = questionLabel(network, record, question);
              return (
                <Fragment key={question.key}>
                  {headings[index] && (
                    <tr>
                      <td colSpan={5} className={styles.part}>
                        {headings[index]}
                      </td>
                    </tr>
                  )}
                  <tr className={mergeClasses(verdict === 'not held' && styles.notHeldRow)}>
                    <td align="right">{index + 1}</td>
                    <td>
                      {onGo ? (
                        <Link as="button" className={styles.link} onClick={() => onGo(question.key)}>
                          {label}
                        </Link>
                      ) : (
                        label
                      )}
                    </td>
                    <td className={styles.figures}>
                      {answer && answerValueText(kind, answer)}
                      {!answer?.source && (
                        <span className={styles.faint}>{answer ? ' (from a table)' : 'not asked'}</span>
                      )}
                    </td>
                    <td className={styles.figures}>{answerValueText(kind, fitted) || '—'}</td>
                    <td>
                      <VerdictChip verdict={verdict} />
                    </td>
                  </tr>
                </Fragment>
              );
            })}
          </tbody>
        </table>
      </div>
      <MutedText>
        {isNumericKind(kind)
          ? 'Values: typical (1 in 10 below to 1 in 10 above).'
          : `Out of 100, in the order ${(node.configuration.states ?? []).join(' / ')}.`}
      </MutedText>
    </div>
  );
}

/**
 * Names the questions by their number in the first column. For rows that are held, not held,
 * adjusted and not held, it says that 2 answers are not held (2, 4) and that 1 was adjusted (3).
 */
function VerdictSummary({ rows }: { rows: AnswerVerdict[] }) {
  const styles = useStyles();
  // Adds 1 just as the "#" column does; if the two differed, the sentences would point to the
  // wrong rows.
  const numbers = (verdict: Verdict) =>
    rows.filter((row) => row.verdict === verdict).map(({ index }) => index + 1);
  const notHeld = numbers('not held');
  const adjusted = numbers('adjusted');
  return (
    <>
      {notHeld.length > 0 && (
        <span className={styles.notHeld}>
          {notHeld.length === 1 ? '1 answer is' : `${notHeld.length} answers are`} not held by the fit:{' '}
          {notHeld.join(', ')}.
        </span>
      )}
      {adjusted.length > 0 && (
        <span>
          {adjusted.length === 1 ? '1 answer was' : `${adjusted.length} answers were`} adjusted to agree with
          the others: {adjusted.join(', ')}.
        </span>
      )}
      {!notHeld.length && !adjusted.length && <span>The fit holds every answer as given.</span>}
      <MutedText>
        Held: in the table as the expert said. Adjusted: moved a little so that one consistent table agrees
        with every answer. Not held: the table cannot come close; ask the question again, or look at the
        set-up (an interaction or a partition).
      </MutedText>
    </>
  );
}
