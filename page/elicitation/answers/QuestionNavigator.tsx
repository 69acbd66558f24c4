/*
 * Renders the plan of questions as a navigation panel with a progress bar, an optional warm-up
 * step, headings and one button for each question. The plan gives the order and the total, the
 * record's answers decide which entries count as done, and the current key marks where the expert
 * stands. Nothing is held in state here: a click only calls back to the parent, and the highlight
 * moves when the parent passes a new key. The same markup serves as a list or, in a narrow
 * container, as a wrapped row of numbers, and only the styles switch between the two.
 */
import { Button, makeStyles, mergeClasses, ProgressBar } from '@fluentui/react-components';
import { CheckmarkRegular } from '@fluentui/react-icons';
import { Fragment, type ReactNode } from 'react';
import type { Network } from '../../../common/document/documentTypes';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { MutedText } from '../../kit/text/MutedText';
import { useInk } from '../../widgets/charts/useInk';
import { questionColour } from '../charts/answerColours';
import { questionLabel } from '../fit/answerVerdicts';
import { answerKey, type ElicitationQuestion } from '../record/questionCases';
import { partHeadings } from './partHeadings';

/** Where the questions stand above the one being asked, they are a row of numbers: it must stay in sight. */
export const ABOVE_THE_QUESTION = '@container (width < 636px)';

/**
 * The narrow layout depends on the width of the surrounding container, not of the window, so it
 * takes effect only inside an ancestor that is declared as a CSS container. There the headings and
 * labels are hidden and an entry shrinks to its mark and swatch. The buttons still have a full
 * name for screen readers, because that comes from aria-label and not from the hidden label.
 */
const useStyles = makeStyles({
  panel: {
    display: 'flex',
    flexDirection: 'column',
    gap: '2px',
    fontSize: '12px',
    lineHeight: '16px',
    [ABOVE_THE_QUESTION]: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center' },
  },
  progress: { display: 'flex', justifyContent: 'space-between', gap: '8px', whiteSpace: 'nowrap' },
  bar: { margin: '4px 0 6px', [ABOVE_THE_QUESTION]: { width: '80px', margin: '0 8px' } },
  heading: {
    padding: '8px 0 2px',
    fontSize: '10.5px',
    lineHeight: '14px',
    fontWeight: 600,
    textTransform: 'uppercase',
    letterSpacing: '0.06em',
    color: 'var(--colorNeutralForeground3)',
    [ABOVE_THE_QUESTION]: { display: 'none' },
  },
  entry: {
    display: 'flex',
    alignItems: 'center',
    gap: '8px',
    minHeight: '26px',
    padding: '3px 6px',
    border: 'none',
    borderRadius: '4px',
    background: 'none',
    color: 'inherit',
    font: 'inherit',
    textAlign: 'left',
    cursor: 'pointer',
    ':hover': { background: 'var(--colorSubtleBackgroundHover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-1px' },
  },
  current: {
    background: 'var(--colorBrandBackground2)',
    fontWeight: 600,
    ':hover': { background: 'var(--colorBrandBackground2)' },
  },
  mark: {
    display: 'inline-flex',
    alignItems: 'center',
    justifyContent: 'center',
    flexShrink: 0,
    minWidth: '20px',
    height: '20px',
    boxSizing: 'border-box',
    padding: '0 4px',
    borderRadius: '10px',
    fontSize: '11px',
    background: 'var(--colorNeutralBackground4)',
  },
  done: {
    background: 'var(--colorStatusSuccessBackground2)',
    color: 'var(--colorStatusSuccessForeground1)',
  },
  here: { background: 'var(--colorBrandBackground)', color: 'var(--colorNeutralForegroundOnBrand)' },
  label: {
    flexGrow: 1,
    minWidth: 0,
    overflowWrap: 'anywhere',
    [ABOVE_THE_QUESTION]: { display: 'none' },
  },
  swatch: { flexShrink: 0, width: '10px', height: '10px', borderRadius: '2px' },
  footer: {
    marginTop: '8px',
    paddingTop: '8px',
    borderTop: '1px solid var(--colorNeutralStroke2)',
    [ABOVE_THE_QUESTION]: { width: '100%', margin: 0, padding: 0, border: 'none' },
  },
  countLine: {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'flex-start',
    gap: '6px',
    [ABOVE_THE_QUESTION]: { flexDirection: 'row', alignItems: 'center', '& > button': { flexShrink: 0 } },
  },
});

interface QuestionNavigatorProps {
  network: Network;
  record: ElicitationRecord;
  /**
   * The order matters: a question's position gives its number, its chart colour and the heading
   * that is looked up for it.
   */
  plan: ElicitationQuestion[];
  /** The question's key; nothing while the factors are gone through. */
  current: string | undefined;
  /** Offers the factors as the first step. */
  warmup?: boolean;
  /**
   * May be left out even where the warm-up is shown; its entry then does nothing when clicked.
   */
  onWarmup?(): void;
  /**
   * Gets the key from the plan, the same value that `current` is compared with, and not the
   * position.
   */
  onSelect(key: string): void;
  /** Shows the colour that each question has in the charts. */
  colours?: boolean;
  footer?: ReactNode;
}

/** The questions in their order, with how far the expert has come. */
export function QuestionNavigator({
  network,
  record,
  plan,
  current,
  warmup,
  onWarmup,
  onSelect,
  colours,
  footer,
}: QuestionNavigatorProps) {
  const styles = useStyles();
  const ink = useInk();
  // Both sides must use the same kind of key: the answers' configurations go through answerKey
  // with this record to match the keys in the plan. As a set, two answers with the same key count
  // once.
  const answered = new Set(record.answers.map(({ config }) => answerKey(config, record)));
  // Counts planned questions and not stored answers, so an answer to a case outside the plan adds
  // nothing. With 5 questions planned and 6 answers stored, the line can't say more than 5 of 5,
  // and the bar can't run past its maximum.
  const count = plan.filter(({ key }) => answered.has(key)).length;
  // Runs parallel to the plan: entry i is the heading above question i, and an empty one means
  // that no heading goes there. If none is set, a single general heading stands above the list
  // instead.
  const headings = partHeadings(network, record, plan);
  // An empty plan gives the bar a maximum of 1 and a value of 0, so it is drawn empty rather than
  // with a range of nothing. The warm-up entry is the current one exactly when no question key is
  // given.
  return (
    <nav aria-label="Questions" className={styles.panel}>
      <span className={styles.progress}>
        <b>Progress</b>
        <MutedText>
          {count} of {plan.length} answered
        </MutedText>
      </span>
      <ProgressBar
        className={styles.bar}
        aria-label="Questions answered"
        aria-valuetext={`${count} of ${plan.length}`}
        max={Math.max(1, plan.length)}
        value={count}
      />
      {warmup && (
        <>
          <span className={styles.heading}>Before we start</span>
          <Entry
            name="The factors"
            mark={record.warmedUp ? <CheckmarkRegular /> : '·'}
            isDone={!!record.warmedUp}
            isCurrent={current === undefined}
            onClick={onWarmup}
          >
            The factors
          </Entry>
        </>
      )}
      {!headings.some(Boolean) && <span className={styles.heading}>The questions</span>}
      {plan.map((question, i) => {
        // One key serves for the list identity, the answered lookup, the comparison with the
        // current question and the selection, so it has to be unique within the plan.
        const { key } = question;
        // Used twice: as the visible text and within the spoken name. The third question, once
        // answered, is announced as "3", its label and ", answered".
        const label = questionLabel(network, record, question);
        return (
          <Fragment key={key}>
            {headings[i] && <span className={styles.heading}>{headings[i]}</span>}
            <Entry
              name={`${i + 1} ${label}${answered.has(key) ? ', answered' : ''}`}
              mark={i + 1}
              isDone={answered.has(key)}
              isCurrent={key === current}
              colour={colours ? ink(questionColour(i)) : undefined}
              onClick={() => onSelect(key)}
            >
              {label}
            </Entry>
          </Fragment>
        );
      })}
      {footer && <div className={styles.footer}>{footer}</div>}
    </nav>
  );
}

interface EntryProps {
  /**
   * Replaces the button's content for screen readers, so it has to carry whatever the mark shows
   * by number or colour alone.
   */
  name: string;
  mark: ReactNode;
  isDone: boolean;
  /**
   * Can hold together with isDone. The mark's classes are merged with the current one last, so its
   * colours win over those of a finished entry.
   */
  isCurrent: boolean;
  /** Of the swatch. */
  colour?: string;
  onClick?(): void;
  children: ReactNode;
}

/**
 * Shared by the warm-up step and the questions, so both get the same highlight and the same
 * aria-current="step". The explicit button type keeps a click from submitting a form around it.
 */
function Entry({ name, mark, isDone, isCurrent, colour, onClick, children }: EntryProps) {
  const styles = useStyles();
  return (
    <button
      type="button"
      aria-label={name}
      aria-current={isCurrent ? 'step' : undefined}
      className={mergeClasses(styles.entry, isCurrent && styles.current)}
      onClick={onClick}
    >
      <span className={mergeClasses(styles.mark, isDone && styles.done, isCurrent && styles.here)}>
        {mark}
      </span>{' '}
      <span className={styles.label}>{children}</span>
      {colour && <span aria-hidden className={styles.swatch} style={{ background: colour }} />}
    </button>
  );
}

interface QuestionCountLineProps {
  text: string;
  /** Leaves the check questions out, or adds them; nothing where there is no choice. */
  toggle?: string;
  /**
   * Reached only through the button, which is drawn only where `toggle` has a text.
   */
  onToggleChecks(): void;
}

/**
 * Doesn't know whether the check questions are in the plan at the moment: the caller passes the
 * wording that fits and changes the plan itself.
 */
export function QuestionCountLine({ text, toggle, onToggleChecks }: QuestionCountLineProps) {
  const styles = useStyles();
  return (
    <div className={styles.countLine}>
      <MutedText>{text}</MutedText>
      {toggle && (
        <Button size="small" onClick={onToggleChecks}>
          {toggle}
        </Button>
      )}
    </div>
  );
}
