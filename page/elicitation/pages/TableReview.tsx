/*
 * Leads through the finished table by comparing the answers with the fitted grid, column by
 * column. `columnReviews` pairs the two, and `TableReview` sorts the pairs into answers that could
 * not be held and answers that were merely adjusted. The position among the answered columns
 * belongs to the caller, which gets each step through `onPosition`; a jump to a question goes
 * through `onColumn`. Nothing is written to the table here: `ReviewHead` just calls `onWrite`.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { ArrowLeftRegular } from '@fluentui/react-icons';
import { counted } from '../../../common/text/countTexts';
import { MutedText } from '../../kit/text/MutedText';
import { RankedHandOffNote } from '../answers/RankedHandOffNote';
import { answerVerdicts } from '../fit/answerVerdicts';
import { type AnsweredGrid, answersByColumn, columnIndexOf, configOfColumn } from '../record/answeredColumns';
import { caseDescription } from '../record/answerTexts';
import { askedParts, elicitationParts } from '../record/elicitationParts';
import { outOf100Text } from '../record/outOf100';
import { ElicitedTablePanel } from '../table/ElicitedTablePanel';
import type { ReviewProps } from './questionPageProps';

export const useReviewStyles = makeStyles({
  review: { display: 'flex', flexDirection: 'column', gap: '10px' },
  head: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '8px' },
  title: {
    flex: '1 1 240px',
    margin: 0,
    fontSize: '18px',
    lineHeight: '24px',
    fontWeight: 600,
    outline: 'none',
  },
  line: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '8px' },
});

/** The heading of a review, with the ways out of it. */
export function ReviewHead({
  title,
  start,
  session,
  written,
  canWrite,
  onWrite,
  onBack,
}: ReviewProps & { title: string }) {
  // The heading has a `tabIndex` of -1 so that the holder of `start` can move the focus to it
  // without making it a stop for the Tab key. The write button disappears once the table is
  // written, and is merely disabled while it cannot be.
  const styles = useReviewStyles();
  return (
    <div className={styles.head}>
      <h2 ref={start} tabIndex={-1} className={styles.title}>
        {title}
      </h2>
      <Button size="small" icon={<ArrowLeftRegular />} onClick={onBack}>
        Back to the questions
      </Button>
      {!written && (
        <Button size="small" appearance="primary" disabled={!canWrite} onClick={onWrite}>
          Use as {session.node.name}’s table
        </Button>
      )}
    </div>
  );
}

/** A column counts as adjusted when a state moved by more than this. */
const ADJUSTED = 0.005;

/**
 * `answer` and `cells` both run over the node's states in the same order, and are compared and
 * shown by that index.
 */
interface ColumnReview {
  column: number;
  answer: number[];
  cells: number[];
  adjusted: boolean;
}

/** The answered columns beside what the table has in them. */
export function columnReviews(answers: ReadonlyMap<number, number[]>, grid: AnsweredGrid): ColumnReview[] {
  // Sorted by column because a map keeps the order in which its entries were added; stepping
  // through the answers then goes left to right through the table.
  return [...answers]
    .sort(([one], [other]) => one - other)
    .map(([column, answer]) => {
      // The grid has a row for each state and a column for each case, so one case is read down the
      // rows.
      const cells = grid.map((row) => row[column]);
      // One state that moved is enough. An answer of 0.33 against a cell of 0.338 differs by 0.008
      // and counts as adjusted; 0.334 does not. Cells without a finite number are passed over, and
      // a state missing from the answer is taken as 0.
      const adjusted = cells.some(
        (cell, state) => Number.isFinite(cell) && Math.abs(cell - (answer[state] ?? 0)) > ADJUSTED,
      );
      return { column, answer, cells, adjusted };
    });
}

interface TableReviewProps extends ReviewProps {
  grid: AnsweredGrid;
  /** Which of the answered columns is looked at. */
  position: number;
  /**
   * Gets an index into the answered columns in column order, not a column number.
   */
  onPosition(position: number): void;
}

/** Facilitator and expert go through the table, one column at a time. */
export function TableReview(props: TableReviewProps) {
  const { session, grid, position, status, onPosition, onColumn } = props;
  const { network, node, kind, record, plan, fitting, commit } = session;
  const styles = useReviewStyles();
  const reviews = columnReviews(answersByColumn(network, node, record), grid);
  // Holds the position within the answers when there are fewer of them than before: position 5
  // with three answers shows the last, at 2. With no answers this is -1, so `shown` is undefined
  // and the stepping row is left out.
  const at = Math.min(position, reviews.length - 1);
  const shown = reviews[at] as ColumnReview | undefined;
  const columns = grid[0]?.length ?? 0;
  const parts = elicitationParts(network, record).length;
  // Counts only the share of the columns that belongs to the parts asked about. With 6 columns,
  // two parts and one of them asked, that is 6 * 1 / 2 = 3, and two answers then leave 1 inferred.
  // Without parts all columns count, which also avoids dividing by zero.
  const asked = parts ? (columns * askedParts(network, record).length) / parts : columns;
  const inferred = asked - reviews.length;
  // Verdicts come per question, while the review works per column, so they are translated here; a
  // question with any other verdict adds nothing.
  const notHeld = new Set(
    answerVerdicts(record, kind, plan, fitting.fit).flatMap(({ verdict, question }) =>
      verdict === 'not held' ? columnIndexOf(network, node, question.config) : [],
    ),
  );
  const contradicted = reviews.filter(({ column }) => notHeld.has(column));
  // A column that is not held usually differs from its answer as well. Leaving those out keeps the
  // two lists apart, so no answer is listed twice.
  const adjusted = reviews.filter((each) => each.adjusted && !notHeld.has(each.column));
  const words = ({ column, answer, cells }: ColumnReview) => {
    const config = configOfColumn(network, node, column) ?? {};
    return `${caseDescription(network, record, config)}: the expert said ${outOf100(answer)}; the table has ${outOf100(cells)}.`;
  };
  const difference = (each: ColumnReview) => (
    <div key={each.column} className={styles.line}>
      {words(each)}
      <Button size="small" onClick={() => onColumn(each.column)}>
        Go to the question
      </Button>
    </div>
  );
  // The stepping buttons use `disabledFocusable` so that the keyboard focus stays on the button
  // when a step reaches the first or last answer.
  return (
    <div className={styles.review}>
      <ReviewHead {...props} title="Review the table with the expert" />
      <span>
        Go through it column by column: each column is one case, and its bars show how {node.name} is spread
        in that case.
        {inferred > 0 &&
          (inferred === 1
            ? ` 1 of the ${columns} columns was not asked about; it follows from the answers. Check it looks right too.`
            : ` ${inferred} of the ${columns} columns were not asked about; they follow from the answers. Check they look right too.`)}
      </span>
      {shown && (
        <div className={styles.line}>
          <Button size="small" disabledFocusable={at === 0} onClick={() => onPosition(at - 1)}>
            Previous answered
          </Button>
          <Button
            size="small"
            disabledFocusable={at === reviews.length - 1}
            onClick={() => onPosition(at + 1)}
          >
            Next answered
          </Button>
          <span>
            {at + 1} of {reviews.length}: {words(shown)}
          </span>
        </div>
      )}
      <ElicitedTablePanel
        network={network}
        node={node}
        record={record}
        probabilities={grid}
        current={shown?.column}
        initialView="bars"
        onColumnClick={onColumn}
      />
      {contradicted.length > 0 && (
        <span>
          <b>{counted(contradicted.length, 'answer')} can’t be matched</b> together with the others:
        </span>
      )}
      {contradicted.map(difference)}
      {adjusted.length > 0 && (
        <span>
          <b>
            {adjusted.length === 1 ? 'One answer was adjusted' : `${adjusted.length} answers were adjusted`}
          </b>{' '}
          to fit the others:
        </span>
      )}
      {adjusted.map(difference)}
      {contradicted.length + adjusted.length ? (
        <MutedText>
          If the expert prefers what they said, revise another answer, or say that one factor’s effect changes
          with another (Facilitator view, Set-up).
        </MutedText>
      ) : (
        <span>Every answer is in the table as the expert gave it.</span>
      )}
      <RankedHandOffNote network={network} node={node} record={record} fit={fitting.fit} onCommit={commit} />
      {status}
    </div>
  );
}

/**
 * Keeps the order of the states and puts a dash for a share that is not a finite number, so the
 * places still line up between the answer and the table.
 */
function outOf100(shares: number[]) {
  return shares.map((share) => (Number.isFinite(share) ? outOf100Text(share) : '–')).join(' / ');
}
