/*
 * Finds the law of a predicted variable by formula from the answers of its parents, and names the
 * moments that a ratio lacks. Both exported functions first have `chosenExpression` settle which
 * expression of the table holds, then look up parents by name in `answers`, which must be filled
 * for them beforehand. Whatever does not fit a known pair of laws ends in undefined. Nothing is
 * kept between calls.
 */
import type { ExactForm, MixtureComponent, SummaryStatistics } from '../../common/document/resultTypes';
import { evaluateFormula } from '../../common/expressions/evaluateFormula';
import { type Formula, FormulaError, formulaNames } from '../../common/expressions/formula';
import { logBeta, logChoose, logFactorial, logGamma } from '../../common/laws/specialFunctions';
import type { VariableAnswer } from '../document/groupAnswer';
import type { CalculationGroup, Variable } from '../document/networkModel';
import type { NodeExpression } from '../document/nodeExpression';

/** Longer lists of whole numbers are better drawn. */
const MOST_VALUES = 2000;
const NEGLIGIBLE = 1e-12;
/** A window that ends here is open. */
const ENDLESS = 1e30;

/**
 * The law of a prediction whose only uncertain parameter has a closed law that goes with it: successes, events or
 * measurements of a new case. `answers`: of all variables before it.
 */
export function predictiveForm(
  { variables }: Pick<CalculationGroup, 'variables'>,
  variable: Variable,
  answers: readonly VariableAnswer[],
): ExactForm | undefined {
  const expression = chosenExpression(variables, variable, answers);
  if (!expression) return undefined;
  // A name that is no parent gives index -1, which finds no answer, so the lookup ends in
  // undefined instead of throwing.
  const parentOf = (name: string) => answers[variable.parents[variable.names.get(name) ?? -1]]?.marginal;
  const lawOf = (formula: Formula): MixtureComponent | undefined => {
    if (formula.kind !== 'name') return undefined;
    const marginal = parentOf(formula.name);
    const [component, ...others] =
      marginal?.kind === 'form' && marginal.form.kind === 'mixture' ? marginal.form.components : [];
    // The formulas below hold for one whole Gamma, Beta or Normal, so a blend of several or a
    // truncated law does not qualify.
    return others.length || component?.truncation ? undefined : component;
  };
  // Works for formulas whose parents are all known values; one without names passes as a constant.
  // An undefined result fails comparisons such as `!(time > 0)` further down, and so does NaN.
  const numberOf = (formula: Formula): number | undefined => {
    const names = formulaNames(formula).map((name) => [name, parentOf(name)] as const);
    if (!names.every(([, marginal]) => marginal?.kind === 'value')) return undefined;
    try {
      const scope = names.map(([name, marginal]) => [name, marginal?.kind === 'value' ? marginal.value : 0]);
      return Number(evaluateFormula(formula, Object.fromEntries(scope)));
    } catch (error) {
      if (error instanceof FormulaError) return undefined;
      throw error;
    }
  };

  if (expression.kind === 'value') {
    const component = lawOf(expression.formula);
    return component && { kind: 'mixture', components: [component] };
  }
  if (expression.kind !== 'law') return undefined;
  const [first, second] = expression.parameters;
  if (expression.law.name === 'Exponential') {
    const [from, to] = expression.window ? expression.window.map(numberOf) : [0, Infinity];
    const rate = lawOf(first);
    if (rate?.family !== 'Gamma' || !(from! >= 0 && to! >= ENDLESS)) return undefined;
    // With a Gamma rate, the chance to outlive t is (1 + scale·t)^-shape. Shape 4 and scale 0.5
    // give params 1 / 2 = 0.5 and 1 / 4 = 0.25, and (1 + 0.25·t / 0.5)^-4 is the same curve.
    const [shape, scale] = rate.params;
    // What is left of such a life does not depend on the age reached.
    const params = [from!, 1 / (shape * scale), 1 / shape];
    return { kind: 'mixture', components: [{ family: 'GeneralisedPareto', params, weight: 1 }] };
  }
  if (expression.window) return undefined;
  switch (expression.law.name) {
    case 'Binomial': {
      // A Beta may carry bounds after its first two numbers. Missing ones count as 0 and 1, and
      // any others are turned away because the formula holds for chances from 0 to 1.
      const [trials, chance] = [numberOf(first), lawOf(second)];
      if (
        trials === undefined ||
        chance?.family !== 'Beta' ||
        chance.params[2] ||
        (chance.params[3] ?? 1) !== 1
      )
        return undefined;
      const [a, b] = chance.params;
      if (!(Number.isInteger(trials) && trials >= 0 && trials < MOST_VALUES)) return undefined;
      // The chance is averaged out over its Beta: one trial with a = 2 and b = 3 has masses 0.6
      // and 0.4. Past the last trial the mass is 0, which lets the count end.
      return counted((k) =>
        k > trials ? -Infinity : logChoose(trials, k) + logBeta(a + k, b + trials - k) - logBeta(a, b),
      );
    }
    case 'Poisson': {
      const [rate, time] =
        first.kind === 'binary' && first.operator === '*' ? [first.left, numberOf(first.right)] : [first, 1];
      const law = lawOf(rate);
      if (law?.family !== 'Gamma' || !(time! > 0)) return undefined;
      // A Gamma times a fixed time is a Gamma with its scale multiplied: 0.5 over a time of 4
      // gives 2. With shape 1 and scale 1 the masses below run 1/2, 1/4, 1/8.
      const [shape, scale] = [law.params[0], law.params[1] * time!];
      return counted(
        (k) =>
          logGamma(shape + k) -
          logGamma(shape) -
          logFactorial(k) +
          k * Math.log(scale) -
          (shape + k) * Math.log1p(scale),
      );
    }
    case 'Normal': {
      const [mean, variance] = [lawOf(first), numberOf(second)];
      if (mean?.family !== 'Normal' || !(variance! > 0)) return undefined;
      // The uncertainty of the mean and the scatter of a measurement add as variances: 4 and 9
      // give 13.
      const params = [mean.params[0], mean.params[1] + variance!];
      return { kind: 'mixture', components: [{ family: 'Normal', params, weight: 1 }] };
    }
    default:
      return undefined;
  }
}

/** Moments that draws seem to have, of a number over a rate that may be next to 0. */
export function missingMoments(
  { variables }: Pick<CalculationGroup, 'variables'>,
  variable: Variable,
  answers: readonly VariableAnswer[],
): SummaryStatistics | undefined {
  const expression = chosenExpression(variables, variable, answers);
  const formula = expression?.kind === 'value' ? expression.formula : undefined;
  if (formula?.kind !== 'binary' || formula.operator !== '/') return undefined;
  if (formula.left.kind !== 'number' || formula.right.kind !== 'name') return undefined;
  const marginal = answers[variable.parents[variable.names.get(formula.right.name) ?? -1]]?.marginal;
  const [law] = marginal?.kind === 'form' && marginal.form.kind === 'mixture' ? marginal.form.components : [];
  // One over a Gamma has a mean only for a shape above 1 and a variance only above 2, so a shape
  // of 1.5 keeps its mean and loses its variance.
  if (law?.family !== 'Gamma' || law.truncation || law.params[0] > 2) return undefined;
  const without = { variance: null, standardDeviation: null, particleSamplingError: undefined };
  return law.params[0] > 1
    ? { ...without, momentsReason: 'no finite variance' }
    : { ...without, mean: null, momentsReason: 'no finite mean' };
}

/** The one expression that holds, where labelled parents that are certain choose it. */
function chosenExpression(
  variables: Variable[],
  { node, parents, copies }: Variable,
  answers: readonly VariableAnswer[],
): NodeExpression | undefined {
  const { table } = node;
  if (copies || node.states || table.kind !== 'expressions') return undefined;
  let chosen = 0;
  for (const position of table.partitions) {
    const marginal = answers[parents[position]]?.marginal;
    // The share must be exactly 1: a state that is merely likely leaves no single expression to
    // work with.
    const state = marginal?.kind === 'states' ? marginal.shares.indexOf(1) : -1;
    if (state < 0) return undefined;
    // Reads the states as digits, the last parent changing fastest: with 2 and 3 labels, states 1
    // and 2 give (0·2 + 1)·3 + 2 = 5, the last of six expressions.
    chosen = chosen * variables[parents[position]].node.states!.labels.length + state;
  }
  return table.expressions[chosen];
}

/** Whole numbers from 0 until nothing is left; not where there are too many. */
function counted(logMass: (k: number) => number): ExactForm | undefined {
  const probs: number[] = [];
  for (let k = 0, sum = 0; sum < 1 - NEGLIGIBLE; k++) {
    if (k > MOST_VALUES) return undefined;
    // Far below the bulk of a law this may underflow to 0. Such masses are kept, as a 0 ends the
    // loop only once more than half of the total is counted.
    const mass = Math.exp(logMass(k));
    // Rounding may leave the last of it open.
    if (!mass && sum > 0.5) break;
    probs.push(mass);
    sum += mass;
  }
  return { kind: 'pmf', values: probs.map((_, k) => k), probs };
}
