/*
 * Asks one question and takes its answer: shares for the states, a single number under a function
 * model, or a typical value with its tails for other numeric nodes. The stored answer is found by
 * the question's key, checked, and compared with what the fit made of it; the summary and the box
 * for an answer not held come from that. Answers go up through onSave, while scale and curve shape
 * belong to the whole record and go through commit. Numbers that form no answer yet wait in a
 * draft.
 */
import { makeStyles } from '@fluentui/react-components';
import { intervalBoundaries } from '../../../common/document/stateIntervals';
import type { ElicitationAnswer } from '../../../common/document/tableTypes';
import type { FittedFigures } from '../../../common/routes/elicitationRouteTypes';
import { FoldedPart } from '../../kit/blocks/FoldedPart';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import type { DraftPlace } from '../../model/store/drafts';
import { tailNote } from '../answers/answerCellTexts';
import { BaselineDifferences } from '../answers/BaselineComparison';
import { HowSurePicker } from '../answers/HowSurePicker';
import { OutOf100Editor } from '../answers/OutOf100Editor';
import type { StateCounts } from '../answers/pastedAnswer';
import { BaselineAnswerLine } from '../answers/QuestionNotes';
import { useAnswerDraft } from '../answers/useAnswerDraft';
import { lawOfDistribution } from '../charts/fittedCurves';
import { TypicalTailsCurveEditor } from '../charts/TypicalTailsCurveEditor';
import {
  adjustedAnswer,
  beSurePatch,
  isNumericKind,
  predictionsByKey,
  tableValuesPatch,
} from '../fit/answerVerdicts';
import { NotHeldBox } from '../fit/NotHeldBox';
import { answerForKey, answerProblem, isRising, NOT_RISING } from '../record/answers';
import { caseDescription, formatThreeSignificant, questionText } from '../record/answerTexts';
import { partReferenceConfig } from '../record/elicitationParts';
import { outOf100Text } from '../record/outOf100';
import { answerKey, type ElicitationQuestion } from '../record/questionCases';
import { hasExtraAnswers } from '../record/questionCounts';
import { CurveShapeChooser } from '../setup/CurveShapeChooser';
import { NumberField } from '../setup/SetupFields';
import type { ElicitationSession } from './useElicitationSession';

const useStyles = makeStyles({
  body: { display: 'flex', flexDirection: 'column', gap: '10px', minWidth: 0 },
  question: { margin: 0, fontSize: '15px', lineHeight: '20px', fontWeight: 600 },
  line: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '8px' },
  fields: { display: 'flex', flexWrap: 'wrap', gap: '10px' },
  field: { display: 'flex', flexDirection: 'column', gap: '4px' },
  // The line is there before the answer: the buttons below must not move away under the pointer.
  summary: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '8px 16px', minHeight: '24px' },
});

/**
 * The fields to change, or undefined to take the whole answer away.
 */
export type AnswerPatch = Partial<ElicitationAnswer> | undefined;

interface QuestionAnswerProps {
  session: ElicitationSession;
  question: ElicitationQuestion;
  /** Shows the answer beside the baseline's. */
  compare: boolean;
  /** Nothing takes the answer away. An answer that still moves is fitted, but not stored. */
  onSave(patch: AnswerPatch, isFinal?: boolean): void;
  /** Numbers that are not an answer yet. */
  onLive(shares: StateCounts | undefined, addsTo100: boolean): void;
}

/** The question in words, and the answer in the form that the node takes. */
export function QuestionAnswer(props: QuestionAnswerProps) {
  const { session, question, compare, onSave } = props;
  const { network, node, kind, record, fitting, plan } = session;
  const styles = useStyles();
  const stored = answerForKey(record, question.key);
  // A stored answer with a problem is treated as none from here on: the editors are given no
  // answer and the reason is shown, but the record keeps the old one until something is saved.
  const problem = stored && answerProblem(network, node, record, stored);
  const answer = problem ? undefined : stored;
  const outside = fittedOutside(props, answer);
  const sure = answer && beSurePatch(kind, node, answer);
  // An answer can't be both outside and moved, as movedByFit gives up on outside entries. When it
  // has moved, the summary quotes the table's figures under "The table has"; otherwise it quotes
  // the answer's own under "So".
  const moved = movedByFit(props, answer);
  const summary = answerWords(props, moved ?? answer);
  // The fit proposes a case, which is looked up in the plan by its key. Without a proposal there
  // is no index, and -1 means that the plan doesn't have the case. An index of 4 is shown as
  // number 5.
  const next = fitting.next && plan.findIndex(({ key }) => key === answerKey(fitting.next!.config, record));
  // No hint is given for the question on show or for one that already has an answer. The order of
  // the tests matters: plan[next] may be read only once next is known to be a real index.
  const isNextElsewhere =
    next !== undefined &&
    next >= 0 &&
    plan[next].key !== question.key &&
    !answerForKey(record, plan[next].key);
  return (
    <div className={styles.body}>
      <h3 className={styles.question}>{questionText(network, node, record, question)}</h3>
      {problem && <WarningText>{problem} Please answer again.</WarningText>}
      {isNumericKind(kind) ? (
        record.model.family === 'function' ? (
          <LabelledNumberField
            label={node.name}
            value={answer?.value}
            onCommit={(value) => onSave(value === undefined ? undefined : { value })}
          />
        ) : (
          <QuantileAnswer key={question.key} {...props} answer={answer} />
        )
      ) : (
        <StateAnswer {...props} answer={answer} />
      )}
      <div className={styles.summary}>
        {summary && (
          <b>
            {moved ? 'The table has' : 'So'}: {summary}
          </b>
        )}
        {answer?.probabilities && hasExtraAnswers(network, node, record) && (
          <HowSurePicker value={answer.confidence} onChange={(confidence) => onSave({ confidence })} />
        )}
        {isNextElsewhere && <MutedText>The most useful question to ask next is number {next + 1}.</MutedText>}
      </div>
      {compare && question.role !== 'baseline' && (kind === 'discrete' || kind === 'ranked') && (
        <BaselineDifferences
          states={node.configuration.states ?? []}
          answer={answer?.probabilities}
          baseline={baselineAnswer(props)?.probabilities}
        />
      )}
      {outside && (
        <NotHeldBox
          node={node}
          kind={kind}
          fitted={outside}
          hasSeveralFactors={record.parents.length > 1}
          onUseTable={() => onSave(tableValuesPatch(kind, outside))}
          onBeSure={sure && (() => onSave(sure))}
        />
      )}
    </div>
  );
}

/** What was typed for the question and is no answer yet. */
export function draftPlace(
  { network, node }: Pick<ElicitationSession, 'network' | 'node'>,
  { key }: ElicitationQuestion,
): DraftPlace {
  // The question's key is part of the field, so each question keeps its own draft. The state
  // editor and the quantile form share this place, which works because a question shows only one
  // of them.
  return { network: network.id, node: node.id, field: `answer ${key}` };
}

/**
 * The answer here has passed the check in QuestionAnswer, so undefined covers both a missing
 * answer and one with a problem.
 */
type AnswerProps = QuestionAnswerProps & { answer: ElicitationAnswer | undefined };

/** The answer that this one is a change from. */
function baselineAnswer({ session: { record }, question }: QuestionAnswerProps) {
  // The question's case is first mapped to its reference case, and the answer is then found under
  // that case's key. It is undefined while the reference has no answer.
  return answerForKey(record, answerKey(partReferenceConfig(record, question.config), record));
}

function fittedEntry({ session }: QuestionAnswerProps, answer: ElicitationAnswer | undefined) {
  // Matched by the answer's id, not by its case. An answer that the fit has no entry for counts as
  // neither outside nor moved.
  return answer && session.fitting.fit?.answers.find(({ id }) => id === answer.id);
}

/** What the table has in place of an answer that it can't hold. */
function fittedOutside(props: QuestionAnswerProps, answer: ElicitationAnswer | undefined) {
  const entry = fittedEntry(props, answer);
  return entry?.outside ? entry.fitted : undefined;
}

/** What the table has for an answer that it could only come near to. */
function movedByFit(props: QuestionAnswerProps, answer: ElicitationAnswer | undefined) {
  const { kind, fitting } = props.session;
  const entry = fittedEntry(props, answer);
  // While a fit is pending or has failed, the entry may belong to earlier numbers, and comparing
  // it with the present answer could report a move that didn't happen. Outside entries are left to
  // fittedOutside.
  if (!answer || !entry || entry.outside || fitting.pending || fitting.error) return undefined;
  return adjustedAnswer(kind, answer, entry.fitted) ? entry.fitted : undefined;
}

/**
 * Answers and fitted figures carry the same fields, so one function words both. No figures at all
 * give undefined, and the summary line then stays empty.
 */
function answerWords({ session: { node } }: QuestionAnswerProps, figures: FittedFigures = {}) {
  const { probabilities, value, typical, low10, high10 } = figures;
  const { states = [] } = node.configuration;
  if (probabilities)
    return probabilities.map((share, state) => `${states[state]} ${outOf100Text(share)}`).join(' · ');
  // Without a typical value, the text is the single value or nothing. With 20.5 as typical, 12.5
  // and 35.5 as tails, it reads "typically 20.5; 1 in 10 below 12.5, 1 in 10 above 35.5"; if
  // either tail is missing, both are left out.
  if (typical === undefined) return value === undefined ? undefined : formatThreeSignificant(value);
  const typically = `typically ${formatThreeSignificant(typical)}`;
  if (low10 === undefined || high10 === undefined) return typically;
  return `${typically}; 1 in 10 below ${formatThreeSignificant(low10)}, 1 in 10 above ${formatThreeSignificant(high10)}`;
}

/**
 * Cleared shares arrive as undefined and are passed on unwrapped, which takes the answer away
 * instead of saving an empty patch. The question's key remounts the editor, so nothing held inside
 * it carries over to the next question.
 */
function StateAnswer(props: AnswerProps) {
  const { session, question, compare, answer, onSave, onLive } = props;
  const { network, node, record } = session;
  // The baseline question has no other answer to be set beside, so it gets no comparison even when
  // comparing is on.
  const baseline = compare && question.role !== 'baseline' ? baselineAnswer(props) : undefined;
  return (
    <OutOf100Editor
      key={question.key}
      place={draftPlace(session, question)}
      states={node.configuration.states ?? []}
      probabilities={answer?.probabilities}
      fitted={fittedOutside(props, answer)?.probabilities}
      compare={baseline?.probabilities}
      caption={{
        node: node.name,
        case: record.parents.length ? caseDescription(network, record, question.config) : 'no factors',
      }}
      ariaLabel={questionText(network, node, record, question)}
      onCommit={(probabilities) => onSave(probabilities && { probabilities })}
      onLive={onLive}
    />
  );
}

type Quantiles = Pick<ElicitationAnswer, 'typical' | 'low10' | 'high10' | 'high100'>;

/**
 * Listed from low to high, which is also the order of the fields on the page.
 */
const QUANTILES: [keyof Quantiles, string][] = [
  ['low10', '1 in 10 below'],
  ['typical', 'Typical'],
  ['high10', '1 in 10 above'],
];
/**
 * Kept apart from the others because only the baseline question asks for it.
 */
const TAIL: (typeof QUANTILES)[number] = ['high100', '1 in 100 above (optional)'];

/**
 * Works on three sets of numbers: the draft, the stored answer and what the fit has for it. The
 * chart and the number fields both end in save, so the same rules decide what is stored, whichever
 * of them was used.
 */
function QuantileAnswer(props: AnswerProps) {
  const { session, question, compare, answer, onSave } = props;
  const { network, node, kind, record, fitting, commit } = session;
  const styles = useStyles();
  // Typed one by one, the values are no answer before there is a typical one and all are in order.
  const stored = JSON.stringify([answer?.low10, answer?.typical, answer?.high10, answer?.high100]);
  // The stored answer goes in as one string, which compares equal from render to render; a fresh
  // array of the same four numbers wouldn't.
  const [waiting, setWaiting] = useAnswerDraft<Quantiles>(draftPlace(session, question), stored);
  // A draft replaces the stored answer as a whole and isn't merged with it. A field that was
  // emptied in the draft stays empty and doesn't fall back to the stored number.
  const { typical, low10, high10, high100 }: Quantiles = waiting ?? answer ?? {};
  const isInOrder = isRising({ low10, typical, high10 });
  const isBaseline = question.role === 'baseline';
  const baseline = isBaseline ? undefined : baselineAnswer(props);
  const fitted = fittedEntry(props, answer)?.fitted;
  // Marks the curve as near when the table only came close to the answer or couldn't hold it.
  // Without an answer the curve is marked as inferred instead.
  const isNear = !!movedByFit(props, answer) || !!fittedOutside(props, answer);
  const prediction = predictionsByKey(record, fitting.fit).get(question.key);
  // The baseline counts too, because it can be drawn on the same axis.
  const given = [answer, baseline].flatMap((each) => [each?.low10, each?.typical, each?.high10]);
  // A log axis has no place for 0 or less. Values 0, 5 and 12 lock the choice and keep the chart
  // linear even if the record says log; 0.1, 5 and 12 don't, and missing values are no hindrance.
  const canBeLog = given.every((value) => value === undefined || value > 0);
  // Lays the changes over the current values and decides where the result goes: to the draft, to
  // the record, or, when the typical value of a stored answer is cleared, to taking that answer
  // away.
  const save = (changes: Quantiles, isFinal = true) => {
    // The changes come last, so a cleared field, given as undefined, overwrites the current value.
    // The 1-in-100 value is carried over only on the baseline.
    const values = { typical, low10, high10, ...(isBaseline && { high100 }), ...changes };
    // Values that don't rise are kept as typed but not saved: with 12 below and 20 typical, a high
    // value of 15 sends all of them to the draft.
    if (!isRising(values)) return setWaiting(values);
    const isAnswer = values.typical !== undefined;
    // Typing 12 as the low value first leaves it waiting, as there is neither a typical value nor
    // a stored answer. Adding 20 as typical then empties the draft and saves both.
    setWaiting(isAnswer || answer ? undefined : values);
    if (isAnswer || answer) onSave(isAnswer ? values : undefined, isFinal);
  };
  return (
    <>
      <TypicalTailsCurveEditor
        value={isInOrder ? { typical, low10, high10 } : (answer ?? {})}
        law={lawOfDistribution(prediction?.distribution ?? fitted?.distribution)}
        curveKind={answer ? (isNear ? 'near' : 'fitted') : 'inferred'}
        bounds={nodeBounds(session)}
        log={record.scale === 'log' && canBeLog}
        isCount={kind === 'integer'}
        tail={isBaseline ? { stated: high100, fitted: fitted?.high100 } : undefined}
        baseline={baseline}
        showBaseline={compare}
        label={questionText(network, node, record, question)}
        onChange={save}
      />
      <div className={styles.line}>
        <span>Scale</span>
        <ScaleChoice session={session} canBeLog={canBeLog} />
      </div>
      {compare && !isBaseline && <BaselineAnswerLine answer={baseline} />}
      <div className={styles.fields}>
        {(isBaseline ? [...QUANTILES, TAIL] : QUANTILES).map(([key, label]) => (
          <LabelledNumberField
            key={key}
            label={label}
            value={{ typical, low10, high10, high100 }[key]}
            onCommit={(value) => save({ [key]: value })}
          />
        ))}
      </div>
      {!isInOrder && (
        <span role="status">
          <WarningText>{NOT_RISING}</WarningText>
        </span>
      )}
      {isBaseline && answer?.high100 !== undefined && (
        <TailLine session={session} answer={answer} fitted={fitted?.high100} />
      )}
      <FoldedPart title="Curve shape">
        <CurveShapeChooser
          network={network}
          record={record}
          kind={kind}
          fit={fitting.fit}
          onCommit={commit}
        />
      </FoldedPart>
    </>
  );
}

/** How the values of a numeric node are drawn. */
export function ScaleChoice({
  session: { record, commit },
  canBeLog = true,
}: {
  session: ElicitationSession;
  /**
   * A caller that doesn't look at the values can leave this out, and the log choice stays open.
   */
  canBeLog?: boolean;
}) {
  // The scale is stored on the record, so a choice made at one question holds for the node's other
  // questions too. A record without one counts as linear.
  return (
    <SegmentedChoice
      ariaLabel="Scale"
      value={record.scale ?? 'linear'}
      options={[
        ['linear', 'Linear'],
        ['log', 'Log', { tip: LOG_TIP, locked: !canBeLog }],
      ]}
      onChange={(scale) => commit({ ...record, scale })}
    />
  );
}

/**
 * ScaleChoice above reads this only while rendering, when the module has already run to its end.
 */
const LOG_TIP =
  'Equal steps for each tenfold change: for values spread over many orders of magnitude. Needs every value above 0.';

/** From the first to the last number that the node's states end at. */
function nodeBounds({ node }: ElicitationSession): [number, number] | undefined {
  const { type, states = [] } = node.configuration;
  // Open ends are dropped: boundaries of -Infinity, 0, 10 and Infinity give [0, 10]. Fewer than
  // two finite numbers make no range, so the result is undefined. The first and last are taken as
  // they come, which relies on the boundaries being in order.
  const finite = intervalBoundaries(states, type === 'IntegerInterval').filter(Number.isFinite);
  return finite.length > 1 ? [finite[0], finite.at(-1)!] : undefined;
}

/** Whether the table's tail is as long as the expert says. */
function TailLine({ session, answer, fitted }: TailLineProps) {
  const note = tailNote(answer.high100, fitted);
  if (!note) return null;
  // A hand-off suggested for this very answer turns the note into a warning. Its message is joined
  // on with a small first letter, so "Try another" continues the sentence as "try another".
  const handOff = session.fitting.fit?.suggestions.find(
    ({ kind, answer: id }) => kind === 'handOff' && id === answer.id,
  );
  return (
    <span role="status">
      {handOff ? (
        <WarningText>
          {note} — {handOff.message.charAt(0).toLowerCase() + handOff.message.slice(1)}
        </WarningText>
      ) : (
        <MutedText>{note}</MutedText>
      )}
    </span>
  );
}

interface TailLineProps {
  session: ElicitationSession;
  answer: ElicitationAnswer;
  /** The table's 1-in-100 value. */
  fitted: number | undefined;
}

interface LabelledNumberFieldProps {
  label: string;
  value: number | undefined;
  /**
   * Undefined stands for no value: the function form then takes its answer away, and the quantile
   * form checks its remaining values again.
   */
  onCommit(value: number | undefined): void;
}

/**
 * The same words serve as the visible caption and as the field's accessible name.
 */
function LabelledNumberField({ label, value, onCommit }: LabelledNumberFieldProps) {
  return (
    <span className={useStyles().field}>
      <MutedText>{label}</MutedText>
      <NumberField ariaLabel={label} width={96} value={value} onCommit={onCommit} />
    </span>
  );
}
