import { joinCall, parseExpressionCall } from '../../../common/expressions/expressionCall';
import { standardNormalCdf, standardNormalQuantile } from '../../../common/laws/standardNormal';
import type { StateMoves } from './stateMoves';

type MaybeText = string | null | undefined;

/** A Probit expression: ordered states between cut-points on a hidden scale. */
export interface ProbitSpec {
  predictor: string;
  scale: string;
  cutpoints: string[];
}

export function isMultinomialLogit(expression: MaybeText): boolean {
  return !!parseMultinomialLogit(expression);
}

export function isProbit(expression: MaybeText): boolean {
  return !!parseProbit(expression);
}

/** The linear predictors of the second to the last state; the first is the reference. */
export function parseMultinomialLogit(expression: MaybeText): string[] | undefined {
  const call = parseExpressionCall(expression);
  return call?.token === 'MultinomialLogit' ? call.args : undefined;
}

export function multinomialLogitExpression(predictors: readonly string[]): string {
  return joinCall(
    'MultinomialLogit',
    predictors.map((predictor) => predictor.trim() || '0'),
  );
}

/** A predictor for each state but the first. */
export function fitPredictors(predictors: readonly string[], stateCount: number): string[] {
  return Array.from({ length: Math.max(0, stateCount - 1) }, (_, i) => predictors[i] ?? '0');
}

export function parseProbit(expression: MaybeText): ProbitSpec | undefined {
  const call = parseExpressionCall(expression);
  if (call?.token !== 'Probit') return undefined;
  const [predictor = '', scale = '', ...cutpoints] = call.args;
  return { predictor: predictor || '0', scale: scale || '1', cutpoints };
}

export function probitExpression({ predictor, scale, cutpoints }: ProbitSpec): string {
  return joinCall('Probit', [
    predictor.trim() || '0',
    scale.trim() || '1',
    ...cutpoints.map((text) => text.trim()).filter(Boolean),
  ]);
}

/** Every state as likely as the others while the predictor is 0. */
export function newProbit(stateCount: number): ProbitSpec {
  return { predictor: '0', scale: '1', cutpoints: evenSplitCutpoints(stateCount).map(sixDecimalText) };
}

/** With a cut-point between any two neighbouring states; an even split where there are too few. */
export function fitCutpoints(spec: ProbitSpec, stateCount: number): ProbitSpec {
  const wanted = Math.max(0, stateCount - 1);
  if (spec.cutpoints.length === wanted) return spec;
  const { cutpoints } = spec.cutpoints.length > wanted ? spec : newProbit(stateCount);
  return { ...spec, cutpoints: cutpoints.slice(0, wanted) };
}

/** The score of a state that is as good as impossible, beside those of any table that an expert gave. */
const NEVER = '-30';

/**
 * A logit or probit after the states of its node changed: what it says of a state stays with that state. The shares
 * of a removed ordered state go to the next one. Any other expression stays as it is. `elicited`: it was written from
 * an expert's answers, so a new state gets nothing of what was said of the others, also in a ranked law.
 */
export function choiceModelAfter(expression: string, moves: StateMoves, elicited = false): string {
  const predictors = parseMultinomialLogit(expression);
  if (predictors)
    return multinomialLogitExpression(predictorsAfter(predictors, moves, elicited ? NEVER : '0'));
  const probit = parseProbit(expression);
  if (probit) return probitExpression(probitAfter(probit, moves));
  return elicited ? rankedLawAfter(expression, moves) : expression;
}

/**
 * A ranked node's law lies between 0 and 1, in equal parts for its grades. It keeps to those that it reaches, as long as
 * they stay side by side.
 */
function rankedLawAfter(expression: string, { from, before }: StateMoves): string {
  const law = parseExpressionCall(expression);
  if (law?.token !== 'TNormal' || law.args.length !== 4) return expression;
  const [mean, variance, ...ends] = law.args;
  const [low, high] = ends.map((end) => Math.round(Number(end) * before));
  const first = from.indexOf(low);
  const reached = from.slice(first, first + high - low);
  const isTogether =
    first >= 0 && reached.length === high - low && reached.every((old, i) => old === low + i);
  const [share, start] = [before / from.length, (first - low) / from.length];
  if (!isTogether || (share === 1 && !start)) return expression;
  const meanNow = `${start ? `${start} + ` : ''}${share} * (${mean})`;
  const endsNow = [first, first + high - low].map((grade) => String(grade / from.length));
  return joinCall('TNormal', [meanNow, `${share ** 2} * (${variance})`, ...endsNow]);
}

function predictorsAfter(predictors: string[], { from, before }: StateMoves, fresh: string) {
  const old = ['0', ...fitPredictors(predictors, before)];
  const [reference, ...others] = from.map((state) => (state === undefined ? fresh : old[state]));
  return others.map((predictor) => difference(predictor, reference ?? '0'));
}

/** Every predictor is relative to that of the first state. */
function difference(predictor: string, reference: string) {
  if (predictor === reference) return '0';
  if (numberIn(reference) === 0) return predictor;
  return `${numberIn(predictor) === 0 ? '' : `(${predictor}) `}- (${reference})`.replace(/^- /, '-');
}

function probitAfter(probit: ProbitSpec, { from, before }: StateMoves): ProbitSpec {
  const { predictor, scale, cutpoints } = fitCutpoints(probit, before);
  const last = before - 1;
  if (last > 0 && from.length === before && from.every((state, i) => state === last - i))
    return { predictor: negative(predictor), scale, cutpoints: cutpoints.map(negative).reverse() };
  const kept = from.filter((state) => state !== undefined);
  const isInOrder = kept.every((state, i) => i === 0 || state > kept[i - 1]);
  // Its bands follow the order of the states, whatever that is.
  if (kept.length < from.length || !isInOrder) return fitCutpoints(probit, from.length);
  return { predictor, scale, cutpoints: kept.slice(0, -1).map((state) => cutpoints[state]) };
}

function negative(text: string) {
  const value = numberIn(text);
  return value === undefined ? `-(${text})` : String(0 - value);
}

/** The cut-points that give the states these shares while the predictor is 0; NaN where there is no finite one. */
export function cutpointsFromSplit(shares: readonly number[]): number[] {
  const total = shares.reduce((sum, share) => sum + (share || 0), 0);
  if (!(total > 0)) return [];
  let sum = 0;
  return shares.slice(0, -1).map((share) => {
    sum += share || 0;
    return sum > 0 && sum < total ? standardNormalQuantile(sum / total) : Number.NaN;
  });
}

function evenSplitCutpoints(stateCount: number): number[] {
  return cutpointsFromSplit(Array(Math.max(2, stateCount)).fill(1));
}

/** Each state's probability while the predictor is 0 and the scale 1. */
export function probabilitiesFromCutpoints(cutpoints: readonly number[]): number[] {
  const below = [0, ...cutpoints.map(standardNormalCdf), 1];
  return below.slice(1).map((share, i) => share - below[i]);
}

export function sixDecimalText(value: number): string {
  return roundedText(value, 1e6);
}

export function fourDecimalText(value: number): string {
  return roundedText(value, 1e4);
}

function roundedText(value: number, unit: number) {
  // Adding 0 takes the sign from a zero.
  return Number.isFinite(value) ? String(Math.round(value * unit) / unit + 0) : '0';
}

/** Something to say about a Probit expression. */
interface ProbitFinding {
  severity: 'error' | 'note';
  message: string;
}

/** A number that ends a term. */
const CONSTANT_TERM = /(?:^|[-+*/(,\s])\d+(?:\.\d+)?\s*(?:$|[-+)])/;

export function probitChecks({ predictor, scale, cutpoints }: ProbitSpec): ProbitFinding[] {
  const findings: ProbitFinding[] = [];
  const error = (message: string) => findings.push({ severity: 'error', message });
  const spread = numberIn(scale);
  if (spread !== undefined && spread <= 0) error(`The scale must be positive, but it is ${scale.trim()}.`);

  for (let i = 1; i < cutpoints.length; i++) {
    const [before, here] = [numberIn(cutpoints[i - 1]), numberIn(cutpoints[i])];
    if (before === undefined || here === undefined || here > before) continue;
    error(
      `Cutpoints must be strictly increasing, but ${cutpoints[i]} does not exceed ${before}. Out of order, the bands overlap and every probability is wrong.`,
    );
    break;
  }
  if (cutpoints.length && CONSTANT_TERM.test(predictor))
    findings.push({
      severity: 'note',
      message:
        'The predictor has a constant term. That is fine, but a constant and the cutpoints are not separately identified — only (cutpoint − constant) affects the answer — so a fitted model reports cutpoints and no intercept.',
    });
  return findings;
}

/** The finite number that a text is. */
export function numberIn(text: string): number | undefined {
  return text.trim() && Number.isFinite(Number(text)) ? Number(text) : undefined;
}
