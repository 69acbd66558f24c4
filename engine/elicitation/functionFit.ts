import type { ElicitationFitRequest, FittedAnswer } from '../../common/routes/elicitationRouteTypes';
import { dot } from '../numeric/linear';
import { contradictions, errorOf, HELD } from './answers';
import { type CaseFit, directionConflicts, isKnown, missingEffects, openColumns, statusOf } from './caseFit';
import { chooseDesign } from './chooseDesign';
import { type Parts, predictorTerms, rowOf } from './design';
import { fitEffects } from './effectFit';
import { effectTerm } from './effectTerm';
import { multiplied } from './jointRules';
import { isPinned, openDirections } from './leastSquares';
import { suggestionsFor } from './suggestions';
import { sumText } from './writing';

/** How exactly a single value is meant, as a share of what the answers span. */
const TOLERANCE = 0.06;

/** A numeric node that is a fixed function of its factors: a sum of their effects, without any spread. */
export function fitFunction(request: ElicitationFitRequest, parts?: Parts): CaseFit {
  const { parents } = request;
  const answers = request.answers.filter(({ value }) => Number.isFinite(value));
  const asked = { ...request, answers };
  const values = answers.map(({ value }) => value!);
  const span = Math.max(...values) - Math.min(...values);
  const unit = TOLERANCE * (span || Math.max(1e-9, ...values.map(Math.abs)) || 1);
  const errors = answers.map((answer) => errorOf(answer) * unit);
  const quantity = { values, errors, none: values.map(() => false), turn: 1 };
  const { columns, alternatives, messages } = chooseDesign(asked, [quantity], parts);
  const rows = answers.map(({ config }) => rowOf(columns, config));
  const open = openDirections(rows, columns.length);
  const isOpen = openColumns(open, columns);
  const [{ effects }] = fitEffects(asked, columns, [quantity], [multiplied(columns)], parts);
  const [coefficients] = effects;
  const figures: CaseFit['figures'] = (config) => {
    const row = rowOf(columns, config);
    return isPinned(row, open) ? { value: dot(row, coefficients) } : undefined;
  };
  const judged = answers.flatMap(({ id, config }, i): FittedAnswer[] => {
    const fitted = figures(config);
    if (!fitted) return [];
    const residual = (values[i] - fitted.value!) / errors[i];
    return [{ id, fitted, outside: Math.abs(residual) > HELD, residual }];
  });
  const conflicts = [
    ...contradictions(answers, parents, (a, b) => a.value !== b.value),
    ...directionConflicts(asked, values, errors, parts),
  ];
  return {
    status: statusOf(rows, columns.length, open, conflicts),
    family: 'function',
    columns,
    coefficients: effects,
    terms: columns.map((column, i) => effectTerm(column, coefficients[i], isOpen[i], 'shift')),
    answers: judged,
    missing: missingEffects(isOpen, columns, parents),
    conflicts,
    suggestions: suggestionsFor(request, judged, parts),
    messages,
    alternatives,
    figures,
    expression(part) {
      if (!answers.length || !isKnown(columns, isOpen, part)) return null;
      return `Arithmetic(${sumText(predictorTerms(columns, coefficients, part))})`;
    },
  };
}
