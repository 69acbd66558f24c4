import type {
  ElicitationFitRequest,
  FitAnswer,
  FitTerm,
  FittedAnswer,
  FittedFigures,
} from '../../common/routes/elicitationRouteTypes';
import { dot } from '../numeric/linear';
import { contradictions, weightOf } from './answers';
import {
  type CaseFit,
  constraintConflicts,
  expectedSigns,
  missingEffects,
  openColumns,
  signedSquares,
  statusOf,
} from './caseFit';
import { fitWithChecks } from './checkAnswers';
import { chooseDesign } from './chooseDesign';
import { type Column, type Parts, predictorTerms, rowOf } from './design';
import { isPinned, openDirections } from './leastSquares';
import { suggestionsFor } from './suggestions';
import { sumText } from './writing';

/** How exactly a single value is meant, as a share of what the answers span. */
const TOLERANCE = 0.02;

/** A numeric node that is a fixed function of its factors: a sum of their effects, without any spread. */
export function fitFunction(request: ElicitationFitRequest, parts?: Parts): CaseFit {
  const answers = request.answers.filter(({ value }) => Number.isFinite(value));
  const values = answers.map(({ value }) => value!);
  const span = Math.max(...values) - Math.min(...values);
  const error = TOLERANCE * (span || Math.max(1e-9, ...values.map(Math.abs)) || 1);
  const weightIn = (answer: FitAnswer) => weightOf(answer) / 40 / error ** 2;
  const judge = (answer: FitAnswer, fitted: FittedFigures): FittedAnswer => {
    const residual = (answer.value! - fitted.value!) * Math.sqrt(weightIn(answer));
    return { id: answer.id, fitted, outside: Math.abs(residual) > 2, residual };
  };
  const fitTo = (asked: ElicitationFitRequest) => fitSum(asked, weightIn, judge, parts);
  const isNear = (answer: FitAnswer, fitted: FittedFigures) => !judge(answer, fitted).outside;
  return fitWithChecks({ ...request, answers }, parts, { fitTo, judge, isNear }).fit;
}

function fitSum(
  request: ElicitationFitRequest,
  weightIn: (answer: FitAnswer) => number,
  judge: (answer: FitAnswer, fitted: FittedFigures) => FittedAnswer,
  parts?: Parts,
): CaseFit {
  const { parents, interactions = [], answers } = request;
  const values = answers.map(({ value }) => value!);
  const weights = answers.map(weightIn);
  const configs = answers.map(({ config }) => config);
  const { columns, alternatives, messages } = chooseDesign(
    parents,
    interactions,
    { configs, values: [values], weights: [weights] },
    parts,
  );
  const rows = configs.map((config) => rowOf(columns, config));
  const open = openDirections(rows, columns.length);
  const isOpen = openColumns(open, columns);
  const signs = expectedSigns(columns, request);
  const { coefficients, held } = signedSquares(rows, values, weights, columns, signs);
  const figures: CaseFit['figures'] = (config) => {
    const row = rowOf(columns, config);
    return isPinned(row, open) ? { value: dot(row, coefficients) } : undefined;
  };
  const judged = answers.flatMap((answer) => {
    const fitted = figures(answer.config);
    return fitted ? [judge(answer, fitted)] : [];
  });
  const conflicts = [
    ...contradictions(answers, parents, (a, b) => a.value !== b.value),
    ...constraintConflicts(held, request, judged),
  ];
  return {
    status: statusOf(rows, columns.length, open, conflicts),
    family: 'function',
    columns,
    coefficients: [coefficients],
    terms: columns.map(
      ({ key, label, parent, state, intercept }, i): FitTerm => ({
        key,
        label,
        kind: intercept ? 'intercept' : 'effect',
        value: coefficients[i],
        ...(!intercept && { effect: { kind: 'shift', value: coefficients[i] } }),
        ...(parent && { parent }),
        ...(state !== undefined && { state }),
        ...(isOpen[i] && { identified: false }),
      }),
    ),
    answers: judged,
    missing: missingEffects(isOpen, columns, parents),
    conflicts,
    suggestions: suggestionsFor(request, judged, parts),
    messages,
    alternatives,
    figures,
    expression(part) {
      const ofPart = ({ part: own }: Column) => own === undefined || own === part;
      if (!answers.length || columns.some((column, i) => isOpen[i] && ofPart(column))) return null;
      return `Arithmetic(${sumText(predictorTerms(columns, coefficients, part))})`;
    },
  };
}
