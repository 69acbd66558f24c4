import type { FactorShape, FitAlternative, FitFactor } from '../../common/routes/elicitationRouteTypes';
import { nameOf } from './answers';
import { type Column, type DesignChoice, designColumns, isDiscrete, type Parts, rowOf } from './design';
import { type JointRule, type JointRuleOf, multiplied } from './jointRules';
import { jointSquares, openDirections } from './leastSquares';

/** Cases on the scale on which effects add up. */
export interface Targets {
  configs: Record<string, string | number>[];
  /** One list for each quantity that the factors act on. */
  values: number[][];
  /** 1 / variance of each. */
  weights: number[][];
  /** How the effects of several factors go together. */
  joint?: JointRuleOf;
  /** Effects multiply the value itself, so that a percentage of more gives a percentage of more. */
  scales?: boolean;
}

export interface ChosenDesign {
  columns: Column[];
  joint: JointRule;
  choice: DesignChoice;
  alternatives: FitAlternative[];
  messages: string[];
}

const SHAPE_LABELS: Record<FactorShape, string> = {
  linear: 'the same for each unit',
  log: 'the same for each doubling',
  loglog: 'a percentage for each per cent',
  piecewise: 'through the answers',
};
const CODING_LABELS = { perState: 'each state on its own', equalSteps: 'equal steps' };

/** A difference in score below which two forms fit about as well. */
const TIE = 1;

/** The form of each factor's effect: as it was asked for, or the one that fits the answers best. */
export function chooseDesign(
  factors: FitFactor[],
  interactions: { parents: [string, string] }[],
  targets: Targets,
  parts?: Parts,
): ChosenDesign {
  const choice: DesignChoice = { shapes: {}, codings: {} };
  const messages: string[] = [];
  for (const factor of factors) {
    const { id, shape = 'auto', coding = 'perState' } = factor;
    if (isDiscrete(factor)) choice.codings[id] = coding === 'equalSteps' ? 'equalSteps' : 'perState';
    else choice.shapes[id] = shape === 'auto' ? 'linear' : shape;
    if (!isDiscrete(factor) && (shape === 'log' || shape === 'loglog') && !staysPositive(factor)) {
      choice.shapes[id] = 'linear';
      messages.push(`${nameOf(factor)} can be 0 or less, so its effect is taken as the same for each unit.`);
    }
  }
  const { joint = multiplied } = targets;
  const columnsOf = (tried: DesignChoice) => designColumns(factors, interactions, tried, parts);
  const alternatives: FitAlternative[] = [];
  for (const factor of factors) {
    const options = optionsOf(factor, targets.scales);
    if (!options.length || parts?.by.includes(factor.id)) continue;
    const axis = isDiscrete(factor) ? 'coding' : 'shape';
    const tried = options.map(({ value, label }) => {
      const next = structuredClone(choice);
      if (axis === 'coding') next.codings[factor.id] = value as 'perState';
      else next.shapes[factor.id] = value as FactorShape;
      const columns = columnsOf(next);
      return { value, label, next, score: designScore(columns, joint(columns, parts), targets) };
    });
    const best = tried.reduce((a, b) => (b.score < a.score - 1e-9 ? b : a));
    Object.assign(choice, best.next);
    for (const { value, label, score } of tried) {
      const chosen = value === best.value;
      const nearTie = !chosen && score - best.score < TIE;
      alternatives.push({
        axis,
        value,
        parent: factor.id,
        label: `${nameOf(factor)}: ${label}`,
        chosen,
        score,
        nearTie,
      });
    }
  }
  const columns = columnsOf(choice);
  return { columns, joint: joint(columns, parts), choice, alternatives, messages };
}

function optionsOf(factor: FitFactor, scales = false): { value: string; label: string }[] {
  if (isDiscrete(factor)) {
    if (factor.coding !== 'auto' || (factor.states ?? []).length < 3) return [];
    return (['equalSteps', 'perState'] as const).map((value) => ({ value, label: CODING_LABELS[value] }));
  }
  if ((factor.shape ?? 'auto') !== 'auto') return [];
  // Doublings and percentages are one curve; its name follows from what it acts on.
  const curve: FactorShape[] = staysPositive(factor) ? [scales ? 'loglog' : 'log'] : [];
  return (['linear', ...curve, 'piecewise'] as const).map((value) => ({ value, label: SHAPE_LABELS[value] }));
}

function staysPositive({ reference, range = [0, 0], knots = [] }: FitFactor) {
  return [Number(reference), range[0], ...knots].every((x) => x > 0);
}

/** Misfit in standard errors and 2 for each coefficient; coefficients that stay open cost more than any misfit. */
function designScore(columns: Column[], joint: JointRule, { configs, values, weights }: Targets) {
  const rows = configs.map((config) => rowOf(columns, config));
  const open = openDirections(rows, columns.length).length;
  const misfit = values.reduce((sum, each, i) => sum + jointSquares(rows, each, weights[i], joint).misfit, 0);
  return misfit + values.length * (2 * columns.length + 1000 * open);
}
