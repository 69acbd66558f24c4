/*
 * Draws the table cells in which elicitation answers are typed, for yes-no nodes, numeric nodes
 * and nodes with a count for each state. What is typed stays in local state and goes to the parent
 * when a field is left, and only once it can be read and forms a usable answer. Until then a
 * yes-no text stays marked in its field, numeric values out of order wait beside the stored
 * answer, and counts wait for a total of 100. Emptying can take an answer away, which is passed up
 * as undefined.
 */
import { Button, makeStyles, mergeClasses } from '@fluentui/react-components';
import { useState } from 'react';
import type { Node } from '../../../common/document/documentTypes';
import { formatSignificant } from '../../../common/document/stateIntervals';
import type { ElicitationAnswer, ElicitationRecord } from '../../../common/document/tableTypes';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { isRising, NOT_RISING } from '../record/answers';
import { addsTo100, countText, normalisedCounts, oneDecimal, sharesOf, sumOf } from '../record/outOf100';
import { binaryProbabilities, trueProbabilityOf } from '../record/yesNoAnswers';
import { parseOutOf100, parsePlainNumber, parseYesNoCell, yesNoCellText } from './answerCellTexts';

const useStyles = makeStyles({
  /** A plain field: a table may hold thousands of them. */
  input: {
    boxSizing: 'border-box',
    width: '68px',
    height: '24px',
    padding: '0 6px',
    border: '1px solid var(--colorNeutralStroke1)',
    borderBottom: '1px solid var(--colorNeutralStrokeAccessible)',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground1)',
    color: 'inherit',
    font: 'inherit',
    textAlign: 'right',
    fontVariantNumeric: 'tabular-nums',
    ':focus': { outline: 'none', borderBottom: '2px solid var(--colorBrandStroke1)' },
    ':disabled': {
      background: 'transparent',
      border: '1px solid var(--colorNeutralStroke2)',
      color: 'var(--colorNeutralForegroundDisabled)',
    },
    '&[aria-invalid=true]': { border: '1px solid var(--colorStatusWarningForeground1)' },
  },
  words: { width: '92px' },
  none: { color: 'var(--colorNeutralForeground3)' },
  total: { whiteSpace: 'nowrap' },
  off: { color: 'var(--colorStatusWarningForeground1)' },
  waiting: { display: 'block', fontSize: '11px', color: 'var(--colorStatusWarningForeground1)' },
  normalise: { minWidth: 0, marginLeft: '6px' },
});

interface AnswerCellInputProps {
  /**
   * The text for the stored answer; when it changes, it replaces whatever is in the field.
   */
  value: string;
  /** Answers whether the text could be read; one that couldn't stays in the field. */
  onCommit(text: string): boolean;
  /**
   * The only label of the field, which has no visible one of its own.
   */
  ariaLabel: string;
  disabled?: boolean;
  /** What was read from it can't be stored yet. */
  invalid?: boolean;
  /** Holds more than a number, as "12.5 in 100". */
  words?: boolean;
}

/** Hands its text over when it is left. */
function AnswerCellInput({ value, onCommit, ariaLabel, disabled, invalid, words }: AnswerCellInputProps) {
  const styles = useStyles();
  // Remembers the `value` that the text started from, so that a new one from the parent can be
  // noticed.
  const [shown, setShown] = useState({ value, text: value, unread: false });
  // Setting state while rendering makes React start again before the old text is shown. It happens
  // once for each change, because the two values are equal the next time.
  if (shown.value !== value) setShown({ value, text: value, unread: false });
  return (
    <input
      className={mergeClasses(styles.input, words && styles.words)}
      inputMode="decimal"
      aria-label={ariaLabel}
      aria-invalid={shown.unread || invalid || undefined}
      disabled={disabled}
      value={shown.text}
      onChange={({ target }) => setShown({ value, text: target.value, unread: false })}
      onBlur={() => {
        // Text that is unchanged is not handed over. Some cells show a rounded value, and passing
        // through one must not store the rounded number in place of the exact one.
        if (shown.text !== value && !onCommit(shown.text)) setShown({ ...shown, unread: true });
      }}
    />
  );
}

/**
 * A field that is present but undefined, as after emptying the low value, differs from a field
 * that is left out.
 */
export type AnswerPatch = Partial<ElicitationAnswer>;

interface AnswerCellProps {
  answer: ElicitationAnswer | undefined;
  caseLabel: string;
  /** Nothing takes the answer away. */
  onCommit(patch: AnswerPatch | undefined): void;
}

interface YesNoAnswerCellProps extends AnswerCellProps {
  node: Node;
  phrasing: ElicitationRecord['phrasing'];
  /** The answer that a ratio compares with. */
  baseline: ElicitationAnswer | undefined;
}

export function YesNoAnswerCell({
  node,
  phrasing,
  answer,
  baseline,
  caseLabel,
  onCommit,
}: YesNoAnswerCellProps) {
  const share = answer && trueProbabilityOf(node, answer);
  const base = baseline && trueProbabilityOf(node, baseline);
  // A frequency stands on its own; any other phrasing is read against the baseline's probability
  // and so needs that first.
  const isWaiting = phrasing !== 'frequency' && base === undefined;
  const input = (
    <AnswerCellInput
      value={yesNoCellText(phrasing, share, base)}
      ariaLabel={`Answer: ${caseLabel}`}
      disabled={isWaiting}
      words
      onCommit={(text) => {
        const typed = parseYesNoCell(phrasing, text, base);
        // Empty text is allowed and takes the answer away. Other text that cannot be read is
        // refused, so it stays in the field, marked.
        if (text.trim() && typed === undefined) return false;
        // One typed probability is turned into the probabilities of the node's states.
        onCommit(typed === undefined ? undefined : { probabilities: binaryProbabilities(node, typed) });
        return true;
      }}
    />
  );
  return (
    <td>
      {isWaiting ? (
        <AppTooltip content="Answer the baseline first." relationship="description">
          <span>{input}</span>
        </AppTooltip>
      ) : (
        input
      )}
    </td>
  );
}

/** The columns of a numeric node's answers. */
export const NUMERIC_ANSWER_COLUMNS = {
  low10: '1 in 10 below',
  typical: 'Typical',
  high10: '1 in 10 above',
  high100: '1 in 100 above',
} as const;

type NumericField = keyof typeof NUMERIC_ANSWER_COLUMNS;

interface NumericAnswerCellsProps extends AnswerCellProps {
  /** The node's values follow from its parents': one value is the whole answer. */
  isFunction: boolean;
  /**
   * Only the baseline row asks for the value that 1 in 100 exceed; the other rows show a dash.
   */
  isBaseline: boolean;
}

export function NumericAnswerCells({
  isFunction,
  isBaseline,
  answer,
  caseLabel,
  onCommit,
}: NumericAnswerCellsProps) {
  const styles = useStyles();
  // Values out of order wait for the others, which are typed next.
  const [waiting, setWaiting] = useState<{ answer: typeof answer; values: AnswerPatch }>();
  // Waiting values belong to the very answer object they were typed against, so a new answer from
  // the parent ends the wait without any reset.
  const isWaiting = !!waiting && waiting.answer === answer;
  // Waiting values lie over the stored ones, so the cells go on showing what was typed.
  const values: AnswerPatch = { ...answer, ...(isWaiting && waiting.values) };
  // A plain function and not a component: a component defined anew at each render would be mounted
  // again each time, losing the focus and the typed text.
  const cell = (field: NumericField | 'value', name: string, shown: string) => {
    const invalid = isWaiting && field in waiting.values;
    const input = (
      <AnswerCellInput
        value={shown}
        ariaLabel={`${name}: ${caseLabel}`}
        disabled={field !== 'typical' && field !== 'value' && answer?.typical === undefined}
        invalid={invalid}
        onCommit={(text) => {
          const typed = parsePlainNumber(text);
          // NaN stands for text that cannot be read, undefined for an emptied field, which goes on
          // below.
          if (Number.isNaN(typed)) return false;
          // The other values hang on the typical one, so emptying it gives up the whole answer, as
          // does emptying the single value of a function. Emptying any other field clears that
          // field alone.
          const isGone = (field === 'typical' || field === 'value') && typed === undefined;
          // Earlier waiting values go along, so that they are handed over together. With 10, 20
          // and 30 stored, a typical value of 40 waits because it is above 30; once the high value
          // becomes 50, the patch holds both 40 and 50.
          const patch = { ...(isWaiting && waiting.values), [field]: typed };
          const isReady = isGone || isRising({ ...answer, ...patch });
          setWaiting(isReady ? undefined : { answer, values: patch });
          if (isReady) onCommit(isGone ? undefined : patch);
          // Also true for a value that has to wait: the text was read, and `invalid` marks the
          // field instead.
          return true;
        }}
      />
    );
    return (
      <>
        {input}
        {invalid && (
          <AppTooltip content={NOT_RISING} relationship="description">
            <span className={styles.waiting}>not in order</span>
          </AppTooltip>
        )}
      </>
    );
  };
  if (isFunction) {
    const value = answer?.value;
    return <td>{cell('value', 'Value', value === undefined ? '' : formatSignificant(value, 3))}</td>;
  }
  // The columns come in the order of NUMERIC_ANSWER_COLUMNS. The cast is needed because
  // Object.entries types its keys as plain strings.
  return (Object.entries(NUMERIC_ANSWER_COLUMNS) as [NumericField, string][]).map(([field, name]) => (
    <td key={field} align="right">
      {field === 'high100' && !isBaseline ? (
        <span className={styles.none}>–</span>
      ) : (
        cell(field, name, String(values[field] ?? ''))
      )}
    </td>
  ));
}

interface StateCountInputsProps {
  states: string[];
  answer: ElicitationAnswer | undefined;
  caseLabel: string;
  /** Nothing takes the answer away. */
  onCommit(probabilities: number[] | undefined): void;
}

/** A cell for each state and one for their total; an answer is handed over once it adds to 100. */
export function StateCountInputs({ states, answer, caseLabel, onCommit }: StateCountInputsProps) {
  const styles = useStyles();
  const probabilities = answer?.probabilities;
  // The answer as text, so that a new array with the same probabilities does not count as a
  // change.
  const stored = JSON.stringify([states.length, probabilities]);
  // The state that matches the stored answer, its probabilities shown out of 100: 0.25 becomes a
  // count of 25.
  const fresh = () => ({
    stored,
    typed: false,
    texts: states.map((_, i) => countText(probabilities && probabilities[i] * 100)),
  });
  const [edit, setEdit] = useState(fresh);
  const { texts, typed } = edit;
  // A changed answer refills the cells only while nothing is being typed. A changed number of
  // states refills them at any time, because the texts no longer fit the cells.
  if ((!typed && edit.stored !== stored) || texts.length !== states.length) setEdit(fresh());

  const counts = texts.map(parseOutOf100);
  const isBlank = counts.every((count) => count === undefined);
  // Empty cells are accepted here; a negative number or NaN makes the total show as unreadable.
  const isReadable = counts.every((count) => count === undefined || count >= 0);
  const sum = sumOf(counts);
  const isWhole = isReadable && addsTo100(sum);
  const normalised = isReadable ? normalisedCounts(counts) : undefined;

  // Ends the typing before the answer is handed over, so that the cells follow the stored answer
  // again and lose the typed form of the numbers.
  const finish = (answered: number[] | undefined) => {
    setEdit({ ...edit, typed: false, stored: '' });
    onCommit(answered);
  };
  // Runs whenever one of the cells is left, also when moving to the next one. A total other than
  // 100 hands nothing over and keeps the texts: 20 and 30 wait until a third state gets 50.
  const leave = () => {
    if (!typed) return;
    if (isBlank) {
      // With every cell emptied, a stored answer is taken away; if there was none, the parent is
      // not called.
      if (probabilities) finish(undefined);
      else setEdit({ ...edit, typed: false });
    } else if (isWhole) finish(sharesOf(counts));
  };
  return (
    <>
      {states.map((state, i) => (
        <td key={i}>
          <input
            className={styles.input}
            inputMode="decimal"
            aria-label={`${state} out of 100: ${caseLabel}`}
            value={texts[i] ?? ''}
            onChange={({ target }) =>
              setEdit({
                ...edit,
                typed: true,
                texts: states.map((_, j) => (j === i ? target.value : texts[j])),
              })
            }
            onBlur={leave}
          />
        </td>
      ))}
      <td
        align="right"
        className={mergeClasses(styles.total, !isWhole && !isBlank && styles.off)}
        aria-label={`Total: ${caseLabel}`}
      >
        {!isReadable && 'unreadable'}
        {isReadable && !isBlank && (isWhole ? '100' : oneDecimal(sum))}
        {isReadable && !isBlank && !isWhole && (
          <AppTooltip
            content={
              normalised
                ? `Adds to ${oneDecimal(sum)}: scale it to 100`
                : 'Give all states but one a number first.'
            }
            relationship="description"
          >
            <Button
              size="small"
              className={styles.normalise}
              disabledFocusable={!normalised}
              onClick={(event) => {
                // Keeps the click from reaching handlers on the elements around the button.
                event.stopPropagation();
                // The disabled button can still be focused, so that its tooltip can be reached;
                // the test here also assures the types that there are counts to share out.
                if (normalised) finish(sharesOf(normalised));
              }}
            >
              Normalise
            </Button>
          </AppTooltip>
        )}
      </td>
    </>
  );
}
