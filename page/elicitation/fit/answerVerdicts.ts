/*
 * Judges each answer of a record against the fit, and words the questions, the figures and the
 * changes that may follow. `answerVerdicts` joins three sources: answers and predictions are found
 * by the key of their case, fit entries by the id of the answer. `verdictOn` and `adjustedAnswer`
 * then decide from an answer and its entry. `isNumericKind` settles throughout whether
 * probabilities or numeric figures count. The functions keep no state, and the patches are new
 * objects that leave the answer as it was.
 */
import type { Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { ElicitationAnswer, ElicitationRecord } from '../../../common/document/tableTypes';
import type { FittedAnswer, FittedFigures } from '../../../common/routes/elicitationRouteTypes';
import type { ElicitationKind } from '../../model/elicitation/elicitationTypes';
import { asksEveryCase, partitionFactors } from '../../model/elicitation/partitionFactors';
import { caseDescription, factorValueWords, formatThreeSignificant } from '../record/answerTexts';
import { outOf100Text, sharesOf } from '../record/outOf100';
import { answerKey, type ElicitationQuestion, factorNode } from '../record/questionCases';
import { trueProbabilityOf } from '../record/yesNoAnswers';
import type { AnswersFit, PredictedCase } from './elicitationClient';

/** What the fitted table makes of an answer. */
export type Verdict = 'held' | 'adjusted' | 'not held' | 'not asked' | 'not fitted';

export interface AnswerVerdict {
  question: ElicitationQuestion;
  /** Its place in the plan, from 0. */
  index: number;
  answer?: ElicitationAnswer;
  /** What the fit says about the answer. */
  entry?: FittedAnswer;
  /** What the table has for the case. */
  table?: FittedFigures;
  verdict: Verdict;
}

/** One for each question, in their order. */
export function answerVerdicts(
  record: ElicitationRecord,
  kind: ElicitationKind,
  questions: ElicitationQuestion[],
  fit: AnswersFit | undefined,
): AnswerVerdict[] {
  const answers = firstByKey(record.answers, record);
  const predictions = predictionsByKey(record, fit);
  // Without a fit this is an empty map, so each answered question comes out as not fitted.
  const entries = new Map(fit?.answers.map((entry) => [entry.id, entry]));
  return questions.map((question, index) => {
    const answer = answers.get(question.key);
    const entry = answer && entries.get(answer.id);
    // The entry goes first because it belongs to the answer itself; a prediction serves questions
    // that have no answer or no entry.
    const table = entry?.fitted ?? predictions.get(question.key);
    return { question, index, answer, entry, table, verdict: verdictOn(kind, answer, entry) };
  });
}

/**
 * The order matters: an answer that the fit marks as `outside` is not held, however close its
 * figures are.
 */
function verdictOn(kind: ElicitationKind, answer?: ElicitationAnswer, entry?: FittedAnswer): Verdict {
  if (!answer) return 'not asked';
  if (!entry) return 'not fitted';
  if (entry.outside) return 'not held';
  return adjustedAnswer(kind, answer, entry.fitted) ? 'adjusted' : 'held';
}

/** What the table has at the cases that the fit was asked about, by their keys. */
export function predictionsByKey(
  record: ElicitationRecord,
  fit: AnswersFit | undefined,
): Map<string, PredictedCase> {
  return firstByKey(fit?.predictions ?? [], record);
}

function firstByKey<T extends Pick<ElicitationAnswer, 'config'>>(cases: T[], record: ElicitationRecord) {
  // A Map keeps the last of equal keys, so the reversal lets the first case win: of A1, B, A2,
  // where A1 and A2 share a key, A1 stays.
  return new Map(cases.map((each) => [answerKey(each.config, record), each] as const).reverse());
}

/** By how much a value may move before the answer counts as adjusted. */
const MOVED = { typical: 0.02, low10: 0.05, high10: 0.05 };
/**
 * An absolute distance, unlike the relative limits in `MOVED`.
 */
const MOVED_PROBABILITY = 0.005;

/**
 * One figure beyond its limit is enough. `value` has no limit, so it never makes an answer
 * adjusted.
 */
export function adjustedAnswer(kind: ElicitationKind, answer: FittedFigures, fitted: FittedFigures): boolean {
  if (isNumericKind(kind))
    return (Object.keys(MOVED) as (keyof typeof MOVED)[]).some(
      (key) => relativeChange(answer[key], fitted[key]) > MOVED[key],
    );
  // A state without a fitted share gives NaN, which is not greater than anything, so it does not
  // count as moved.
  return !!answer.probabilities?.some(
    (stated, state) => Math.abs(stated - (fitted.probabilities?.[state] ?? NaN)) > MOVED_PROBABILITY,
  );
}

function relativeChange(stated: number | undefined, fitted: number | undefined) {
  // A figure that is missing on either side can't be compared and counts as unmoved.
  if (stated === undefined || fitted === undefined) return 0;
  // The floor prevents a division by zero: 0 against 0 gives 0, and 0 against 0.001 gives a huge
  // change.
  return Math.abs(stated - fitted) / Math.max(Math.abs(stated), 1e-12);
}

export function isNumericKind(kind: ElicitationKind | undefined): boolean {
  return kind === 'continuous' || kind === 'integer';
}

/** "Baseline", or what the question moves away from it. */
export function questionLabel(
  network: Network,
  record: ElicitationRecord,
  { role, moved, config }: ElicitationQuestion,
): string {
  // The answer may have been given before a factor was there.
  const unnamed = record.parents.filter(({ id }) => entryOf(config, id) === undefined);
  const before = unnamed.length
    ? ` (before ${unnamed.map(({ id }) => factorNode(network, id)?.name ?? id).join(', ')})`
    : '';
  if (role === 'baseline')
    return (asksEveryCase(record) ? caseDescription(network, record, config) : 'Baseline') + before;
  const split = new Set(partitionFactors(record).map(({ id }) => id));
  // A factor without a value in `config` has nothing to be worded with; if it is a parent,
  // `before` names it.
  const named = moved.filter((id) => entryOf(config, id) !== undefined);
  const others = named.filter((id) => !split.has(id));
  // With `season` splitting the table, a move of `season` and `guard` reads "GUARD is Yes", while
  // a move of `season` alone still reads "SEASON is wet" and leaves no empty label.
  const changes = (others.length ? others : named)
    .map((id) => {
      const parent = factorNode(network, id);
      return `${parent?.name ?? id} is ${factorValueWords(parent, config[id])}`;
    })
    .join(', ');
  return (role === 'check' ? `Check: ${changes}` : changes) + before;
}

/** An answer, or what the table has in its place. */
export function answerValueText(kind: ElicitationKind, figures: FittedFigures | undefined): string {
  if (!figures) return '';
  if (!isNumericKind(kind))
    return (figures.probabilities ?? [])
      .map((share) => (Number.isFinite(share) ? outOf100Text(share) : '–'))
      .join(' / ');
  const { typical, low10, high10, value } = figures;
  // A single `value` is shown only when there is no typical one.
  if (typical === undefined) return value === undefined ? '' : formatThreeSignificant(value);
  // Half a range is left out: both ends must be there.
  const range =
    low10 === undefined || high10 === undefined
      ? ''
      : ` (${formatThreeSignificant(low10)} to ${formatThreeSignificant(high10)})`;
  return formatThreeSignificant(typical) + range;
}

/** The answer after the expert accepts what the table has. */
export function tableValuesPatch(kind: ElicitationKind, fitted: FittedFigures): Partial<ElicitationAnswer> {
  const { probabilities, typical, low10, high10, value } = fitted;
  // `range` is named as undefined so that spreading the patch over an answer also clears the range
  // it had.
  if (!isNumericKind(kind) && probabilities)
    return { probabilities: sharesOf(probabilities), range: undefined };
  return typical === undefined && value !== undefined ? { value } : { typical, low10, high10 };
}

/** The answer with more weight than the others; nothing when it has that already. */
export function beSurePatch(
  kind: ElicitationKind,
  node: Node,
  answer: ElicitationAnswer,
): Partial<ElicitationAnswer> | undefined {
  // Numeric answers can't get more weight this way.
  if (isNumericKind(kind)) return undefined;
  if (kind !== 'binary') return answer.confidence === 'high' ? undefined : { confidence: 'high' };
  const share = trueProbabilityOf(node, answer);
  if (share === undefined) return undefined;
  // Keeps the range off 0 and 1, and rounds away the tail of the subtraction: a share of 0.5 gives
  // 0.48 to 0.52, one of 0.99 gives 0.97 to 0.999.
  const low = Number(Math.max(0.001, share - 0.02).toFixed(3));
  const high = Number(Math.min(0.999, share + 0.02).toFixed(3));
  const { range } = answer;
  // A range that is already as narrow gives nothing, so applying the patch and asking again ends
  // here.
  return range && range[0] >= low && range[1] <= high ? undefined : { range: [low, high] };
}
