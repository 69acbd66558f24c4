import type {
  ElicitationFitRequest,
  FactorShape,
  FitAlternative,
  FitAnswer,
  FitFactor,
} from '../../common/routes/elicitationRouteTypes';
import {
  type Column,
  type ColumnShape,
  type DesignChoice,
  designColumns,
  isDiscrete,
  type Parts,
  rowOf,
} from './design';
import type { Quantity } from './effectFit';
import { nameOf } from './expertAnswers';
import { actingGroups, actingIn, multiplied } from './jointRules';
import { jointSquares, openDirections } from './leastSquares';

export interface ChosenDesign {
  columns: Column[];
  choice: DesignChoice;
  alternatives: FitAlternative[];
  messages: string[];
}

/** What the effects change: an amount also as it is, unless a curve that scales was asked for. */
export type ActedOn = 'value' | 'amount' | 'scale';

const SHAPE_LABELS: Record<FactorShape, string> = {
  linear: 'the same for each unit',
  log: 'the same for each doubling',
  loglog: 'a percentage for each per cent',
  piecewise: 'through the answers',
};
const CODING_LABELS = { perState: 'each state on its own', equalSteps: 'equal steps' };

/** A difference in score below which two forms fit about as well. */
const TIE = 1;

/**
 * The form of each factor's effect: as it was asked for, or the one that fits the answers best. While one is chosen, the
 * others follow the answers, so that none has to make up for another.
 */
export function chooseDesign(
  { parents: factors, interactions = [], answers }: ElicitationFitRequest,
  quantities: Quantity[],
  parts?: Parts,
  actedOn: ActedOn = 'value',
): ChosenDesign {
  const choice: DesignChoice = { shapes: {}, codings: {} };
  const messages: string[] = [];
  for (const factor of factors) {
    const { id, shape = 'auto', coding = 'perState' } = factor;
    if (isDiscrete(factor)) choice.codings[id] = coding === 'equalSteps' ? 'equalSteps' : 'perState';
    else choice.shapes[id] = shape === 'auto' ? 'piecewise' : shape;
    if (!isDiscrete(factor) && (shape === 'log' || shape === 'loglog') && !staysPositive(factor)) {
      choice.shapes[id] = 'linear';
      messages.push(`${nameOf(factor)} can be 0 or less, so its effect is taken as the same for each unit.`);
    }
  }
  const columnsOf = (tried: DesignChoice) => {
    const columns = designColumns(factors, interactions, tried, parts);
    if (actedOn === 'value') return columns;
    return columns.map(
      (column): Column =>
        column.shape === 'straight' || column.shape === 'piecewise' ? { ...column, ofAmount: true } : column,
    );
  };
  const alternatives: FitAlternative[] = [];
  for (const factor of factors) {
    const options = optionsOf(factor, actedOn);
    if (!options.length || parts?.by.includes(factor.id)) continue;
    const axis = isDiscrete(factor) ? 'coding' : 'shape';
    const tried = options.map(({ value, label }) => {
      const next = structuredClone(choice);
      if (axis === 'coding') next.codings[factor.id] = value as 'perState';
      else next.shapes[factor.id] = value as ColumnShape;
      return { value, label, next, score: designScore(columnsOf(next), answers, quantities, parts) };
    });
    const best = tried.reduce((a, b) => (b.score < a.score - 1e-9 ? b : a));
    Object.assign(choice, best.next);
    if ((factor.shape ?? 'auto') !== 'auto') continue;
    // To a person both lines are one shape.
    for (const [label, named] of byLabel(tried)) {
      const { value, score } = named.reduce((a, b) => (b.score < a.score ? b : a));
      const chosen = label === best.label;
      alternatives.push({
        axis,
        value: value === 'straight' ? 'linear' : value,
        parent: factor.id,
        label: `${nameOf(factor)}: ${label}`,
        chosen,
        score,
        nearTie: !chosen && score - best.score < TIE,
      });
    }
  }
  return { columns: columnsOf(choice), choice, alternatives, messages };
}

function byLabel<Option extends { label: string }>(options: Option[]): Map<string, Option[]> {
  const named = new Map<string, Option[]>();
  for (const option of options) named.set(option.label, [...(named.get(option.label) ?? []), option]);
  return named;
}

function optionsOf(factor: FitFactor, actedOn: ActedOn): { value: string; label: string }[] {
  if (isDiscrete(factor)) {
    if (factor.coding !== 'auto' || (factor.states ?? []).length < 3) return [];
    return (['equalSteps', 'perState'] as const).map((value) => ({ value, label: CODING_LABELS[value] }));
  }
  const { shape = 'auto' } = factor;
  const lines: ColumnShape[] = actedOn === 'value' ? ['linear'] : ['straight', 'linear'];
  if (shape === 'linear' && actedOn === 'amount') return lines.map(shapeOption);
  if (shape !== 'auto') return [];
  // Doublings and percentages are one curve; its name follows from what it acts on.
  const curve: FactorShape[] = staysPositive(factor) ? [actedOn === 'value' ? 'log' : 'loglog'] : [];
  return [...lines, ...curve, 'piecewise' as const].map(shapeOption);
}

function shapeOption(value: ColumnShape) {
  return { value, label: SHAPE_LABELS[value === 'straight' ? 'linear' : value] };
}

function staysPositive({ reference, range = [0, 0], knots = [] }: FitFactor) {
  return [Number(reference), range[0], ...knots].every((x) => x > 0);
}

/**
 * Misfit in standard errors and 1 for each coefficient; coefficients that stay open cost more than any misfit. Answers
 * about several factors at once have no say: they may contradict the others.
 */
function designScore(columns: Column[], answers: FitAnswer[], quantities: Quantity[], parts?: Parts) {
  const groups = actingGroups(columns, parts);
  const rows = answers.map(({ config }) => rowOf(columns, config));
  const alone = rows.flatMap((row, r) => (actingIn(row, groups).length < 2 ? [r] : []));
  const open = openDirections(rows, columns.length).length;
  const rule = multiplied(columns, parts);
  const misfits = quantities.map(
    ({ values, errors, atMost }) =>
      jointSquares(
        alone.map((r) => rows[r]),
        alone.map((r) => values[r]),
        alone.map((r) => errors[r] ** -2),
        rule,
        undefined,
        atMost && alone.map((r) => atMost[r]),
      ).misfit,
  );
  return misfits.reduce((sum, misfit) => sum + misfit + columns.length + 1000 * open, 0);
}
