/*
 * Collects the starting point for the questions: a usual value for each factor, the direction in
 * which it moves the node, and for numeric nodes the scale they are drawn on. Nothing chosen is
 * held here. Each pick builds a changed record and hands it to onCommit, and the cards show it as
 * chosen once the new record comes back as a prop. Discrete factors and directions go through the
 * same radio cards, other factors through a number field. The button at the foot only calls
 * onStart, so choices left alone keep what the record already says.
 */
import { Button, makeStyles, mergeClasses } from '@fluentui/react-components';
import { useId } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import type { ElicitationFactor, ElicitationRecord } from '../../../common/document/tableTypes';
import type { ElicitationCase } from '../../../common/routes/elicitationRouteTypes';
import { MutedText } from '../../kit/text/MutedText';
import { isDiscreteFactor, partitionFactors } from '../../model/elicitation/partitionFactors';
import { caseDescription, factorValueWords } from '../record/answerTexts';
import { factorNode, factorValues } from '../record/questionCases';
import { hasDirection } from '../setup/FactorCard';
import { RangeNote } from '../setup/RangeNote';
import { NumberField } from '../setup/SetupFields';
import { type Direction, directionOf, withDirection, withFactor } from '../setup/setupChanges';

/**
 * A chosen card has a border 1px thicker and padding 1px smaller on each side: 2 + 3 is the same
 * 5px as 1 + 4, and 2 + 11 the same 13px as 1 + 12. Change one and the other must follow, or the
 * border and padding shift the label when a card is picked.
 */
const useStyles = makeStyles({
  page: { display: 'flex', flexDirection: 'column', gap: '16px', maxWidth: '720px' },
  title: { margin: '2px 0 6px', fontSize: '18px', lineHeight: '24px', fontWeight: 600 },
  lead: { margin: 0, fontSize: '13px', lineHeight: '18px' },
  section: {
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    padding: '10px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
    background: 'var(--colorNeutralBackground1)',
  },
  name: { margin: 0, fontSize: '13px', lineHeight: '18px', fontWeight: 600 },
  choices: { display: 'flex', flexWrap: 'wrap', gap: '8px', margin: 0, padding: 0, border: 'none' },
  question: { padding: 0, marginBottom: '6px' },
  card: {
    display: 'inline-flex',
    alignItems: 'center',
    gap: '6px',
    minHeight: '32px',
    boxSizing: 'border-box',
    padding: '4px 12px',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '6px',
    cursor: 'pointer',
    ':hover': { background: 'var(--colorSubtleBackgroundHover)' },
    ':focus-within': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
    '& input': { margin: 0, accentColor: 'var(--colorBrandBackground)' },
  },
  chosen: {
    border: '2px solid var(--colorBrandStroke1)',
    padding: '3px 11px',
    fontWeight: 600,
    background: 'var(--colorBrandBackground2)',
  },
  foot: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '16px' },
});

interface ElicitationWarmupProps {
  network: Network;
  node: Node;
  record: ElicitationRecord;
  /** The node is a number, not a state. */
  numeric: boolean;
  /**
   * Shown in the foot, where any number but 1 takes the plural: 0 questions, 1 question, 5
   * questions.
   */
  questionCount: number;
  firstCase: ElicitationCase;
  onCommit(record: ElicitationRecord): void;
  onStart(): void;
}

/** Before the first question: each factor's usual case, and which way it pushes. */
export function ElicitationWarmup({
  network,
  node,
  record,
  numeric,
  questionCount,
  firstCase,
  onCommit,
  onStart,
}: ElicitationWarmupProps) {
  const styles = useStyles();
  // A factor whose node isn't found in the network is called by its id, here and in
  // FactorQuestions, so the text never has a gap.
  const names = record.parents.map(({ id }) => factorNode(network, id)?.name ?? id);
  return (
    <div className={styles.page}>
      <div>
        <MutedText>Before we start</MutedText>
        <h2 className={styles.title}>Two quick questions about each factor</h2>
        <p className={styles.lead}>
          {node.name} depends on {names.join(' and ')}. Say which case of each is most usual: every question
          starts there and changes one thing at a time. These can be changed later.
        </p>
      </div>
      {record.parents.map((factor) => (
        <FactorQuestions key={factor.id} {...{ network, node, record, factor, onCommit }} />
      ))}
      {numeric && (
        <section className={styles.section} aria-label={`How to show ${node.name}`}>
          <h3 className={styles.name}>How to show {node.name}</h3>
          <ChoiceCards
            question={`Do the values of ${node.name} span several orders of magnitude, say from 10 to 100,000?`}
            options={[
              ['linear', 'No: a linear scale'],
              ['log', 'Yes: a log scale'],
            ]}
            value={record.scale ?? 'linear'}
            onPick={(scale) => onCommit({ ...record, scale })}
          />
          <MutedText>Only how the values are drawn; it can be switched at any question.</MutedText>
        </section>
      )}
      <div className={styles.foot}>
        <Button size="small" appearance="primary" onClick={onStart}>
          Start the questions
        </Button>
        <MutedText>
          Next: {questionCount} question{questionCount !== 1 && 's'}, starting with{' '}
          {caseDescription(network, record, firstCase)}.
        </MutedText>
      </div>
    </div>
  );
}

interface FactorQuestionsProps
  extends Pick<ElicitationWarmupProps, 'network' | 'node' | 'record' | 'onCommit'> {
  factor: ElicitationFactor;
}

/**
 * Asks up to two things about one factor. The first depends on whether it is discrete: a choice
 * among its cases, or a typical number. The second, on direction, is asked only if the factor is
 * not split into partitions and hasDirection allows it; a split factor gets a note instead.
 */
function FactorQuestions({ network, node, record, factor, onCommit }: FactorQuestionsProps) {
  const styles = useStyles();
  const { id, reference } = factor;
  const parent = factorNode(network, id);
  const name = parent?.name ?? id;
  // values and words run in parallel: words[i] is the label of values[i]. Their order also matters
  // for the direction question, which names the first and the last: with Low, Medium and High it
  // reads as moving from Low towards High.
  const values = factorValues(network, id);
  const words = values.map((value) => factorValueWords(parent, value));
  // Looked up in the whole record by id, as partitionFactors works out the split from the record
  // and not from one factor.
  const isSplit = partitionFactors(record).some((each) => each.id === id);
  // Radio cards carry strings, so a picked case is first matched back to its entry in values and a
  // numeric case stays a number: picking "2" stores 2. The number field skips undefined, so an
  // emptied field leaves the earlier reference in place, while 0 is accepted.
  const setReference = (value: string | number) => onCommit(withFactor(record, id, { reference: value }));
  return (
    <section className={styles.section} aria-label={name}>
      <h3 className={styles.name}>
        {name}
        {isDiscreteFactor(factor) && <MutedText> · {values.length} cases</MutedText>}
      </h3>
      {isDiscreteFactor(factor) ? (
        <ChoiceCards
          question={`Which case of ${name} is most usual?`}
          options={values.map((value, i) => [String(value), words[i]])}
          value={String(reference)}
          onPick={(chosen) => setReference(values.find((value) => String(value) === chosen)!)}
        />
      ) : (
        <div className={styles.foot}>
          <span>What is a typical value of {name}?</span>
          <NumberField
            ariaLabel={`Typical value of ${name}`}
            width={96}
            value={factor.reference}
            onCommit={(value) => value !== undefined && setReference(value)}
          />
          <RangeNote
            network={network}
            factor={factor}
            hint=" Its range is set in Facilitator view → Set-up."
          />
        </div>
      )}
      {isSplit ? (
        <MutedText>
          {name}’s cases are treated separately (partitions), so each of them gets its own starting question.
        </MutedText>
      ) : (
        hasDirection(factor, parent) && (
          <ChoiceCards
            question={`${
              isDiscreteFactor(factor)
                ? `Moving from ${words[0]} towards ${words.at(-1)}`
                : `As ${name} increases`
            }, does ${node.name} tend to go up or down?`}
            options={DIRECTIONS}
            value={directionOf(record, id) ?? 'none'}
            onPick={(chosen) => onCommit(withDirection(record, id, chosen === 'none' ? undefined : chosen))}
          />
        )
      )}
    </section>
  );
}

/**
 * The record has no word for none: a direction that is missing is shown as none, and picking none
 * passes undefined to withDirection. A factor not yet answered therefore looks the same as one
 * answered with neither.
 */
const DIRECTIONS: [Direction | 'none', string][] = [
  ['increasing', 'Up'],
  ['decreasing', 'Down'],
  ['none', 'Neither, or not sure'],
];

/**
 * Value is inferred from the options, so onPick hands back one of the listed strings with its
 * exact type, such as linear or log, and needs no cast at the call.
 */
interface ChoiceCardsProps<Value extends string> {
  question: string;
  options: (readonly [value: Value, label: string])[];
  value: Value;
  onPick(value: Value): void;
}

/**
 * The current value is compared with each option by identity, so a value that matches none leaves
 * every card unchecked.
 */
function ChoiceCards<Value extends string>({ question, options, value, onPick }: ChoiceCardsProps<Value>) {
  const styles = useStyles();
  // Browsers treat radio buttons of one name as one group. A fresh id for each set of cards keeps
  // a pick for one factor from unchecking the cards of another on the same page.
  const group = useId();
  return (
    <fieldset className={styles.choices}>
      <legend className={styles.question}>{question}</legend>
      {options.map(([option, label]) => (
        <ChoiceCard
          key={option}
          group={group}
          label={label}
          checked={option === value}
          onPick={() => onPick(option)}
        />
      ))}
    </fieldset>
  );
}

interface ChoiceCardProps {
  group: string;
  label: string;
  checked: boolean;
  onPick(): void;
}

/**
 * The label wraps its input, so a click anywhere on the card picks it. checked comes from the
 * parent, so the card changes only after the pick has gone through the record and back.
 */
function ChoiceCard({ group, label, checked, onPick }: ChoiceCardProps) {
  const styles = useStyles();
  return (
    <label className={mergeClasses(styles.card, checked && styles.chosen)}>
      <input type="radio" name={group} checked={checked} onChange={onPick} />
      {label}
    </label>
  );
}
