import type { Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type {
  ElicitationAnswer,
  ElicitationFactor,
  ElicitationRecord,
  FactorValue,
} from '../../../common/document/tableTypes';
import type { ElicitationCase, FittedFigures } from '../../../common/routes/elicitationRouteTypes';
import type { ElicitationKind } from '../../model/elicitation/elicitationTypes';
import type { AnswersFit } from '../fit/elicitationClient';
import { answerForKey, setAnswer } from '../record/answers';
import { factorValueWords } from '../record/answerTexts';
import { answerKey, factorNode, factorValues, rangeOf, referenceConfig } from '../record/questionCases';
import { binaryProbabilities, trueProbabilityOf } from '../record/yesNoAnswers';
import { axisSamples, type ChartPlace } from './chartAxes';

export type ContinuousFactor = Extract<ElicitationFactor, { kind: 'continuous' }>;

/** What a node has along the factor. */
export interface FittedPoint extends ChartPlace {
  lo?: number;
  hi?: number;
}

export interface ChartPoint extends FittedPoint {
  /** The answer's id. */
  key: string;
  /** The 1-in-100 value. */
  top?: number;
  /** It may have a 1-in-100 value. */
  allowTop?: boolean;
  /** The factor's value in words. */
  label: string;
  /** The fit doesn't hold the answer. */
  flagged?: boolean;
  /** The baseline: it can't move along the factor or be removed. */
  fixed?: boolean;
}

/** What a drag changes of a point. */
export type PointPatch = Partial<Pick<ChartPoint, 'x' | 'y' | 'lo' | 'hi' | 'top'>>;

/** The cases that a chart is about: one factor varies, the others are held. */
export interface Section {
  node: Node;
  kind: ElicitationKind;
  record: ElicitationRecord;
  factor: ContinuousFactor;
  context: ElicitationCase;
}

const LINE_POINTS = 32;

/** The cases that the fit must predict for a line across the factor; also at the usual case, to compare with. */
export function predictionPointsAcross(
  network: Network,
  record: ElicitationRecord,
  factorId: string,
  context: ElicitationCase,
): ElicitationCase[] {
  const factor = record.parents.find(({ id }) => id === factorId);
  if (!factor) return [];
  const values: FactorValue[] = isContinuousFactor(factor)
    ? axisSamples(factorAxisRange(factor).range, factorAxisRange(factor).log, LINE_POINTS)
    : factorValues(network, factorId);
  const reference = referenceConfig(record);
  const ids = record.parents.map(({ id }) => id);
  const bases = sameExceptFactor(context, reference, factorId, ids) ? [context] : [context, reference];
  return bases.flatMap((base) => values.map((value) => ({ ...base, [factorId]: value })));
}

export function isContinuousFactor(factor: ElicitationFactor): factor is ContinuousFactor {
  return factor.kind === 'continuous';
}

function sameExceptFactor(
  one: ElicitationCase,
  other: ElicitationCase,
  factorId: string,
  factorIds: string[],
): boolean {
  return factorIds.every((id) => id === factorId || entryOf(one, id) === entryOf(other, id));
}

export function factorAxisRange(factor: ContinuousFactor): { range: [number, number]; log: boolean } {
  const { shape } = factor;
  const range = rangeOf(factor) ?? [0, 1];
  const isWide = range[0] > 0 && range[1] >= 100 * range[0];
  return { range, log: shape === 'log' || shape === 'loglog' || (shape !== 'linear' && isWide) };
}

/** The section's cases agree with this one, or with the usual case. */
function isInSection({ record, factor }: Section, held: ElicitationCase, config: ElicitationCase) {
  const ids = record.parents.map(({ id }) => id);
  return sameExceptFactor(held, config, factor.id, ids);
}

export function isAtReference(section: Section, reference = referenceConfig(section.record)): boolean {
  return isInSection(section, reference, section.context);
}

export function sectionAnswers(section: Section): ElicitationAnswer[] {
  return section.record.answers.filter(({ config }) => isInSection(section, section.context, config));
}

/** A residual beyond this many standard errors is out of line. */
const OUT_OF_LINE = 2;

/** The section's answers as points; one without its value gives none. */
export function answerPoints(network: Network, section: Section, fit: AnswersFit | undefined): ChartPoint[] {
  const { node, record, factor, kind } = section;
  const parent = factorNode(network, factor.id);
  const baseline = answerKey(referenceConfig(record), record);
  const entries = new Map(fit?.answers.map((entry) => [entry.id, entry]));
  return sectionAnswers(section).flatMap((answer) => {
    const x = answer.config[factor.id];
    const range = kind === 'binary' ? { lo: answer.range?.[0], hi: answer.range?.[1] } : {};
    const value = sectionFigures(node, kind, answer);
    if (!value || typeof x !== 'number') return [];
    const entry = entries.get(answer.id);
    const fixed = answerKey(answer.config, record) === baseline;
    return {
      ...value,
      ...range,
      x,
      top: answer.high100,
      allowTop: fixed && kind !== 'binary',
      key: answer.id,
      label: factorValueWords(parent, x),
      flagged: !!entry && (entry.outside || Math.abs(entry.residual) > OUT_OF_LINE),
      fixed,
    };
  });
}

/** What the fit has along the factor, where the others are held so. */
export function fittedPoints(
  section: Section,
  held: ElicitationCase,
  fit: AnswersFit | undefined,
): FittedPoint[] {
  const { node, kind, factor } = section;
  return (fit?.predictions ?? [])
    .filter(({ config }) => isInSection(section, held, config))
    .flatMap((prediction) => {
      const x = prediction.config[factor.id];
      const value = sectionFigures(node, kind, prediction);
      return value && typeof x === 'number' ? { ...value, x } : [];
    })
    .sort((one, other) => one.x - other.x);
}

function sectionFigures(node: Node, kind: ElicitationKind, figures: FittedFigures) {
  const { typical, low10, high10, value } = figures;
  if (kind === 'binary') {
    const y = trueProbabilityOf(node, figures);
    return y === undefined ? undefined : { y };
  }
  if (typical !== undefined) return { y: typical, lo: low10, hi: high10 };
  return value === undefined ? undefined : { y: value };
}

/**
 * The record after the answer at a value of the factor was changed or begun there. A point that is moved onto
 * another answer stops beside it.
 */
export function withPointChanged(section: Section, at: number, patch: PointPatch): ElicitationRecord {
  const { record, factor } = section;
  const isAnswered = answerForKey(record, answerKey({ ...section.context, [factor.id]: at }, record));
  const x = isAnswered ? at : inRange(factor, at);
  const config = { ...section.context, [factor.id]: x };
  const key = answerKey(config, record);
  const question = { key, config, role: roleOf(section, config) };
  const answer = answerForKey(record, key);
  const changed = setAnswer(record, question, {
    ...answerPatch(section, answer, drawnFigures(section, patch)),
    source: 'drawn',
  });
  if (patch.x === undefined || patch.x === x) return changed;
  const moved = { ...config, [factor.id]: inRange(factor, patch.x) };
  const movedKey = answerKey(moved, record);
  if (answerForKey(changed, movedKey)) return changed;
  const role = roleOf(section, moved);
  const answers = changed.answers.map((each) =>
    answerKey(each.config, record) === key
      ? { ...each, config: moved, ...(role === 'baseline' && { role }) }
      : each,
  );
  return { ...changed, answers };
}

export function withoutPoint(section: Section, x: number): ElicitationRecord {
  const config = { ...section.context, [section.factor.id]: x };
  return setAnswer(
    section.record,
    { key: answerKey(config, section.record), config, role: 'effect' },
    undefined,
  );
}

/** An answer at each point of a sketched line. */
export function withSketch(section: Section, points: ChartPlace[]): ElicitationRecord {
  return points.reduce(
    (record, { x, y }) => withPointChanged({ ...section, record }, roundToThree(x), { y }),
    section.record,
  );
}

/** The axis may reach beyond the values that are asked about. */
function inRange(factor: ContinuousFactor, x: number) {
  const [low, high] = rangeOf(factor) ?? [-Infinity, Infinity];
  return Math.min(high, Math.max(low, x));
}

/** Nobody draws more than three digits, or four where years or pressures differ in the last; no chance becomes certain. */
function drawnFigures({ kind }: Section, { x, ...figures }: PointPatch): PointPatch {
  const rounded = (value: number) => {
    if (kind !== 'binary') return Number(value.toPrecision(4));
    const share = Math.round(value * 1000) / 1000;
    return share === 0 || share === 1 ? value : share;
  };
  return Object.fromEntries(
    Object.entries(figures).flatMap(([name, value]) => (value === undefined ? [] : [[name, rounded(value)]])),
  );
}

export function roundToThree(value: number): number {
  return Number(value.toPrecision(3));
}

function roleOf(section: Section, config: ElicitationCase): ElicitationAnswer['role'] {
  const { record } = section;
  if (answerKey(config, record) === answerKey(referenceConfig(record), record)) return 'baseline';
  return isAtReference(section) ? 'effect' : 'check';
}

function answerPatch(
  { node, kind, record }: Section,
  answer: ElicitationAnswer | undefined,
  { y, lo, hi, top }: PointPatch,
): Partial<ElicitationAnswer> {
  if (kind === 'binary') {
    const share = (answer && trueProbabilityOf(node, answer)) ?? y ?? 0.5;
    const [low = share, high = share] = answer?.range ?? [];
    const isRange = lo !== undefined || hi !== undefined;
    return {
      ...(y !== undefined && { probabilities: binaryProbabilities(node, y) }),
      ...(isRange && { range: [Math.min(lo ?? low, share), Math.max(hi ?? high, share)] }),
    };
  }
  if (record.model.family === 'function') return y === undefined ? {} : { value: y };
  return {
    ...(y !== undefined && { typical: y }),
    ...(lo !== undefined && { low10: lo }),
    ...(hi !== undefined && { high10: hi }),
    ...(top !== undefined && { high100: top }),
  };
}
