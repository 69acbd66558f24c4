import type { ElicitationRecord } from '../../../common/document/tableTypes';
import type { FittedFigures } from '../../../common/routes/elicitationRouteTypes';
import { parseLawCall, plainLawExpression } from '../../kit/text/lawText';
import type { DrawnLaw } from '../../tables/laws/LawShapePreview';
import { predictionsByKey } from '../fit/answerVerdicts';
import type { AnswersFit } from '../fit/elicitationClient';
import { answerKey, type ElicitationQuestion } from '../record/questionCases';

/** A case with the law that the fitted table has for it. */
export interface CaseCurve {
  question: ElicitationQuestion;
  /** The question's place in the plan, from 0. */
  index: number;
  figures: FittedFigures;
  law: DrawnLaw;
  /** Nobody was asked about the case. */
  inferred: boolean;
}

/** In the order of the plan; a case without a law is left out. */
export function caseCurves(
  record: ElicitationRecord,
  plan: ElicitationQuestion[],
  fit: AnswersFit | undefined,
): CaseCurve[] {
  const predictions = predictionsByKey(record, fit);
  const answers = new Map(record.answers.map(({ id, config }) => [answerKey(config, record), id]));
  const entries = new Map(fit?.answers.map(({ id, fitted }) => [id, fitted]));
  return plan.flatMap((question, index) => {
    const answer = answers.get(question.key);
    for (const figures of [predictions.get(question.key), answer && entries.get(answer)]) {
      const law = figures && lawOfDistribution(figures.distribution);
      if (law) return { question, index, figures, law, inferred: !answer };
    }
    return [];
  });
}

/** Nothing for what is no law with plain numbers. */
export function lawOfDistribution(text: string | undefined): DrawnLaw | undefined {
  if (!text || !plainLawExpression(text)) return undefined;
  const { token, params } = parseLawCall(text);
  return { law: { family: token!, params: params.map(Number) } };
}

/** So many usual widths are shown beyond the outermost typical values. */
const WIDTHS_BEYOND = 2.5;

interface Spread {
  typical: number;
  low: number;
  high: number;
}

/** The values over which all curves are drawn: what they reach, but no long tails. */
export function fittedCurvesRange(predictions: FittedFigures[], log: boolean): [number, number] | undefined {
  const finite = predictions.filter(({ typical }) => Number.isFinite(typical));
  if (!finite.length) return undefined;
  if (log && finite.every(({ typical }) => typical! > 0)) {
    const logOr = (value: number | undefined, other: number) =>
      Math.log10(value !== undefined && value > 0 && Number.isFinite(value) ? value : other);
    const spreads = finite.map(({ typical, low10, high10 }) => ({
      typical: Math.log10(typical!),
      low: logOr(low10, typical! / 10),
      high: logOr(high10, typical! * 10),
    }));
    const [start, end] = reachOf(spreads, Math.max(medianWidth(spreads), 0.1));
    return [10 ** start, 10 ** end];
  }
  const spreads = finite.map(({ typical, low10, high10 }) => ({
    typical: typical!,
    low: Number.isFinite(low10) ? low10! : typical!,
    high: Number.isFinite(high10) ? high10! : typical!,
  }));
  const typicals = spreads.map(({ typical }) => typical);
  const [least, most] = [Math.min(...typicals), Math.max(...typicals)];
  const width = Math.max(medianWidth(spreads), (most - least) * 0.1, Math.abs(most) * 0.1, 1e-9);
  const [start, end] = reachOf(spreads, width);
  const isNeverNegative = !finite.some(({ low10 }) => low10 !== undefined && low10 < 0);
  return [isNeverNegative ? Math.max(0, start) : start, end];
}

/** As far again beyond the 1-in-10 values as they lie from the typical one. */
function reachOf(spreads: Spread[], width: number): [number, number] {
  const typicals = spreads.map(({ typical }) => typical);
  return [
    Math.max(
      Math.min(...spreads.map(({ typical, low }) => 2 * low - typical)),
      Math.min(...typicals) - WIDTHS_BEYOND * width,
    ),
    Math.min(
      Math.max(...spreads.map(({ typical, high }) => 2 * high - typical)),
      Math.max(...typicals) + WIDTHS_BEYOND * width,
    ),
  ];
}

function medianWidth(spreads: Spread[]) {
  return medianOf(spreads.map(({ low, high }) => high - low));
}

function medianOf(numbers: number[]): number {
  const sorted = numbers.toSorted((one, other) => one - other);
  const middle = sorted.length >> 1;
  return sorted.length % 2 ? sorted[middle] : (sorted[middle - 1] + sorted[middle]) / 2;
}
