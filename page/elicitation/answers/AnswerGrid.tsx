/*
 * Lays out the planned questions as a table in which answers are typed, cleared or replaced,
 * beside what the fit made of them. answerVerdicts joins the record, the plan and the fit into
 * rows, and a map of answers taken from those rows lets a yes/no cell find the baseline it is
 * relative to. No answer is kept in state here: an edit goes through its row's commit to
 * setAnswer, and the resulting record goes to onCommit, so the grid shows whatever record the
 * parent passes next. The headings and the cells are picked by two separate functions that branch
 * on the kind in the same way, so they have to change together.
 */
import { Button, makeStyles, mergeClasses } from '@fluentui/react-components';
import { EraserRegular } from '@fluentui/react-icons';
import { Fragment, type MouseEvent, type ReactNode, useMemo } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import type { ElicitationAnswer, ElicitationRecord } from '../../../common/document/tableTypes';
import type { ElicitationCase } from '../../../common/routes/elicitationRouteTypes';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { IconButton } from '../../kit/controls/IconButton';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import type { ElicitationKind } from '../../model/elicitation/elicitationTypes';
import {
  type AnswerVerdict,
  answerVerdicts,
  beSurePatch,
  isNumericKind,
  questionLabel,
  tableValuesPatch,
} from '../fit/answerVerdicts';
import type { AnswersFit } from '../fit/elicitationClient';
import { VerdictChip } from '../fit/VerdictChip';
import { answerProblem, setAnswer } from '../record/answers';
import { caseDescription } from '../record/answerTexts';
import { partReferenceConfig } from '../record/elicitationParts';
import { answerKey, type ElicitationQuestion } from '../record/questionCases';
import { trueStateRow } from '../record/yesNoAnswers';
import {
  type AnswerPatch,
  NUMERIC_ANSWER_COLUMNS,
  NumericAnswerCells,
  StateCountInputs,
  YesNoAnswerCell,
} from './AnswerCells';
import { toNextBox } from './answerBoxes';
import { tableHasText } from './answerCellTexts';
import { partHeadings } from './partHeadings';
import { TagChip } from './TagChip';

/**
 * The inset and offsets of a shadow drawn inside a row's first cell; each use appends its colour.
 * A selected row and a conflicting row both set this same shadow, and the conflict's class is
 * merged last, so a row that is both keeps the brand background but shows the danger bar.
 */
const BAR = 'inset 3px 0';

const useStyles = makeStyles({
  frame: { width: 'fit-content' },
  row: { cursor: 'pointer' },
  selected: {
    '& > td': { background: 'var(--colorBrandBackground2)' },
    '& > td:first-child': { boxShadow: `${BAR} var(--colorBrandStroke1)` },
  },
  conflict: { '& > td:first-child': { boxShadow: `${BAR} var(--colorStatusDangerForeground1)` } },
  number: {
    display: 'inline-flex',
    alignItems: 'center',
    justifyContent: 'center',
    minWidth: '20px',
    height: '20px',
    boxSizing: 'border-box',
    padding: '0 4px',
    borderRadius: '10px',
    background: 'var(--colorNeutralBackground4)',
    fontSize: '11px',
  },
  answered: {
    background: 'var(--colorStatusSuccessBackground2)',
    color: 'var(--colorStatusSuccessForeground1)',
  },
  /** The row's own click selects it; this lets the keyboard do the same. */
  case: {
    padding: 0,
    border: 'none',
    background: 'none',
    color: 'inherit',
    font: 'inherit',
    textAlign: 'left',
    cursor: 'pointer',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
  caseCell: { display: 'flex', alignItems: 'center', gap: '6px', minWidth: '120px' },
  part: { fontWeight: 600, background: 'var(--colorNeutralBackground2)' },
  fitted: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '2px 6px', whiteSpace: 'nowrap' },
});

interface AnswerGridProps {
  network: Network;
  node: Node;
  record: ElicitationRecord;
  kind: ElicitationKind;
  plan: ElicitationQuestion[];
  /**
   * Undefined while there is no fit: no row is then marked as a conflict.
   */
  fit: AnswersFit | undefined;
  /** The question whose answer would tell the most. */
  next: { config: ElicitationCase } | undefined;
  /** A question's key. */
  selected: string | undefined;
  onSelect(key: string): void;
  /**
   * Takes the whole record with the change in it, not just the changed answer.
   */
  onCommit(record: ElicitationRecord): void;
}

/** Every question with cells for its answer and what the fitted table makes of it. */
export function AnswerGrid(props: AnswerGridProps) {
  const { network, node, record, kind, plan, fit, next, selected, onSelect, onCommit } = props;
  const styles = useStyles();
  const table = useTableStyles();
  const rows = useMemo(() => answerVerdicts(record, kind, plan, fit), [record, kind, plan, fit]);
  // Keyed by question, with an undefined value for a question that has no answer yet, so a lookup
  // gives undefined both for an unanswered question and for one outside the rows.
  const answers = useMemo(() => new Map(rows.map(({ question, answer }) => [question.key, answer])), [rows]);
  const headings = useMemo(() => partHeadings(network, record, plan), [network, record, plan]);
  // Holds answer ids, not question keys. Without a fit the argument is undefined, which makes an
  // empty set.
  const conflicts = new Set(fit?.conflicts.flatMap(({ answers }) => answers));
  // Put in the same key form as the questions, so that it can be compared with question.key; it
  // stays undefined when there is no next question, and then no row gets the chip.
  const nextKey = next && answerKey(next.config, record);
  const columns = answerColumns(node, record, kind);
  // The four are the number, the case, what the table has and the eraser. It is the span of the
  // heading and warning rows, so a new fixed column must be counted here: three states plus their
  // total give 4 + 4 = 8.
  const width = columns.length + 4;
  return (
    <div className={mergeClasses(table.frame, styles.frame)}>
      <table className={table.table} aria-label="The questions and the answers">
        <thead>
          <tr>
            <th>#</th>
            <th>Case</th>
            {columns.map((name, i) => (
              <th key={i} align="right">
                {name}
              </th>
            ))}
            <th style={{ whiteSpace: 'nowrap' }}>The table has</th>
            <th />
          </tr>
        </thead>
        <tbody onKeyDown={toNextBox}>
          {rows.map((row) => {
            const { question, index, answer } = row;
            // An undefined patch is passed on as it is, which is how the eraser clears an answer.
            // The source comes after the spread, so it replaces one carried by the patch: the
            // quick answers are recorded as typed too.
            const commit = (patch: AnswerPatch | undefined) =>
              onCommit(setAnswer(record, question, patch && { ...patch, source: 'typed' }));
            const problem = answer && answerProblem(network, node, record, answer);
            const label = questionLabel(network, record, question);
            // An unanswered question can't be in conflict, since the fit names its conflicts by
            // the answers' ids.
            const isConflict = !!answer && conflicts.has(answer.id);
            return (
              <Fragment key={question.key}>
                {headings[index] && (
                  <tr>
                    <td colSpan={width} className={styles.part}>
                      {headings[index]}
                    </td>
                  </tr>
                )}
                <tr
                  aria-selected={question.key === selected}
                  className={mergeClasses(
                    styles.row,
                    question.key === selected && styles.selected,
                    isConflict && styles.conflict,
                  )}
                  onClick={() => onSelect(question.key)}
                >
                  <td>
                    <span className={mergeClasses(styles.number, answer && styles.answered)}>
                      {index + 1}
                    </span>
                  </td>
                  <td>
                    <span className={styles.caseCell}>
                      <button type="button" className={styles.case}>
                        {label}
                      </button>
                      {question.key === nextKey && !answer && <TagChip tone="brand">ask next</TagChip>}
                    </span>
                  </td>
                  <AnswerCellsOf {...props} question={question} answers={answers} commit={commit} />
                  <td>
                    <TableHas node={node} kind={kind} row={row} commit={commit} />
                  </td>
                  <td>
                    {answer && (
                      <IconButton
                        icon={<EraserRegular />}
                        tip={`Clear the answer: ${label}`}
                        onClick={(event: MouseEvent) => {
                          // Without this the click would also reach the row and select the
                          // question that is being cleared.
                          event.stopPropagation();
                          commit(undefined);
                        }}
                      />
                    )}
                  </td>
                </tr>
                {problem && (
                  <tr>
                    <td colSpan={width}>
                      <WarningText>{problem} It is left out of the fit.</WarningText>
                    </td>
                  </tr>
                )}
              </Fragment>
            );
          })}
        </tbody>
      </table>
    </div>
  );
}

/**
 * The headings between the case and the fitted values. Their number and order must match the cells
 * that AnswerCellsOf renders for the same kind and model.
 */
function answerColumns(node: Node, record: ElicitationRecord, kind: ElicitationKind): string[] {
  const { states = [] } = node.configuration;
  if (isNumericKind(kind))
    return record.model.family === 'function' ? ['Value'] : Object.values(NUMERIC_ANSWER_COLUMNS);
  // One column for each state and one for the sum, so a node with three states gets four.
  if (kind !== 'binary') return [...states, 'Total'];
  // The frequency heading names the state that counts as true: if that row is called Yes, it reads
  // "Yes, out of 100". "True" stands in when the node has no state at that row.
  const names: Record<ElicitationRecord['phrasing'], string> = {
    frequency: `${states[trueStateRow(node)] ?? 'True'}, out of 100`,
    timesAsLikely: 'Times as likely',
    odds: 'Odds times',
  };
  return [names[record.phrasing]];
}

interface AnswerCellsOfProps extends AnswerGridProps {
  question: ElicitationQuestion;
  /** By their questions' keys. */
  answers: ReadonlyMap<string, ElicitationAnswer | undefined>;
  commit(patch: AnswerPatch | undefined): void;
}

/**
 * Picks the answer cells for one question by the kind. The row's commit reaches the numeric and
 * yes/no cells unchanged, while the state counts need it wrapped.
 */
function AnswerCellsOf({
  network,
  node,
  record,
  kind,
  question,
  answers,
  commit,
}: AnswerCellsOfProps): ReactNode {
  const isBaseline = question.role === 'baseline';
  // Without parents there is no case to describe, so the question's own label names the cells.
  const caseLabel = record.parents.length
    ? caseDescription(network, record, question.config)
    : questionLabel(network, record, question);
  const cell = { answer: answers.get(question.key), caseLabel, onCommit: commit };
  if (isNumericKind(kind))
    return (
      <NumericAnswerCells {...cell} isBaseline={isBaseline} isFunction={record.model.family === 'function'} />
    );
  // The onCommit given after the spread replaces the one inside it: the inputs report bare
  // probabilities, which are wrapped into a patch here, and undefined still passes through.
  if (kind !== 'binary')
    return (
      <StateCountInputs
        {...cell}
        states={node.configuration.states ?? []}
        onCommit={(probabilities) => commit(probabilities && { probabilities })}
      />
    );
  // The baseline of the question's own partition, turned into a key so its answer can be looked
  // up. The baseline question itself is always asked as a frequency, whatever the record's
  // phrasing, because a ratio needs something to refer to.
  const reference = answerKey(partReferenceConfig(record, question.config), record);
  return (
    <YesNoAnswerCell
      {...cell}
      node={node}
      phrasing={isBaseline ? 'frequency' : record.phrasing}
      baseline={answers.get(reference)}
    />
  );
}

interface TableHasProps {
  node: Node;
  kind: ElicitationKind;
  row: AnswerVerdict;
  /**
   * Narrower than the row's commit: this cell can replace an answer but never clears one.
   */
  commit(patch: AnswerPatch): void;
}

function TableHas({ node, kind, row: { answer, entry, verdict }, commit }: TableHasProps) {
  const styles = useStyles();
  // Nothing to compare until the question has an answer and the fit has an entry for it.
  if (!answer || !entry) return null;
  const shown = tableHasText(kind, node, entry.fitted, answer.high100);
  // Worked out only when the fit puts the answer outside; the result may still be undefined, and
  // then its button is not shown.
  const sure = entry.outside ? beSurePatch(kind, node, answer) : undefined;
  // Both buttons overwrite the expert's answer through the row's commit, so the change takes the
  // same path as typing it.
  const quickAnswer = (label: string, patch: AnswerPatch) => (
    <Button
      size="small"
      onClick={(event) => {
        // Keeps the row from being selected by the same click.
        event.stopPropagation();
        commit(patch);
      }}
    >
      {label}
    </Button>
  );
  return (
    <span className={styles.fitted}>
      {shown && (
        <DelayedTooltip content={shown.note ? `${shown.text}; ${shown.note}` : shown.text}>
          <span>
            {shown.text}
            {shown.note && <MutedText> · tail</MutedText>}
          </span>
        </DelayedTooltip>
      )}
      <VerdictChip verdict={verdict} />
      {entry.outside && quickAnswer('Use the table’s values', tableValuesPatch(kind, entry.fitted))}
      {sure && quickAnswer('Be sure of the answer', sure)}
    </span>
  );
}
