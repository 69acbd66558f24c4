/*
 * Turns an expert's answers about a node into normal priors for the coefficients of a regression.
 * The answers are first fitted on the scale of the regression's link, which gives a function from
 * a case to its predictors. A coefficient's centre is then the difference between two cases that
 * vary in one factor alone, brought to the units in which the regression counts. The rows of data
 * supply the standard deviations for this and for the width of the priors. Factors without a
 * matching regressor are listed as unmatched, while an outcome that does not match ends in a
 * `Refusal`.
 */
import { TRUE_STATE_NAMES, trueStateIndex } from '../../common/document/booleanStates';
import { entryOf } from '../../common/document/entryOf';
import { safeIdentifier } from '../../common/document/identifiers';
import type { GlmSpec } from '../../common/document/learningTypes';
import { CODED_OUTCOME } from '../../common/learning/outcomeLabels';
import { LOGITS_PER_PROBIT, regressionLink } from '../../common/learning/regressionKinds';
import { mainFactors } from '../../common/learning/regressionRows';
import { coefficientId, type RegressionTerms, regressionTerms } from '../../common/learning/regressionTerms';
import type {
  ElicitationCase,
  ElicitationFitRequest,
  ElicitedPriors,
  FactorValue,
  FitChild,
  FitFactor,
} from '../../common/routes/elicitationRouteTypes';
import { dot } from '../numeric/linear';
import { Refusal } from '../work/refusal';
import type { CaseFit } from './caseFit';
import { isDiscrete, referenceCase, rowOf } from './design';
import { valueWords } from './expertAnswers';
import { checkRequest, fitCases } from './fit';
import { numberText } from './writing';

export interface PriorsRequest {
  elicitation: ElicitationFitRequest;
  glm: GlmSpec;
}

/** The default standard deviation of a coefficient's prior. */
const USUAL_SCALE = 2.5;

/** Priors of a regression's coefficients, centred on the effects that an expert's answers imply. */
export function regressionPriors({ elicitation, glm }: PriorsRequest): ElicitedPriors {
  checkRequest(elicitation ?? {});
  if (!Array.isArray(glm?.covariates) || !Array.isArray(glm.rows))
    throw new Refusal('The regression is incomplete.');
  const regression = regressionTerms(glm);
  const { terms } = regression;
  const outcomes = outcomesOf(elicitation, glm, regression);
  const typed = glm.coefPrior?.treatment === 'fixed' ? glm.coefPrior.scale : undefined;
  // A scale that nobody typed counts on standardised covariates, whatever the coefficients do.
  const scale = typed ? typed * outcomeScale(glm) : USUAL_SCALE * outcomeScale({ ...glm, standardise: true });
  const result: ElicitedPriors = { coefPriors: {}, unmatched: [] };
  const add = (
    term: RegressionTerms['terms'][number],
    effect: (config: ElicitationCase) => number[],
    size: number,
    from: ElicitationCase,
    to: ElicitationCase,
    usualSpread = 1,
  ) => {
    const [low, high] = [effect(from), effect(to)];
    // Effects and equations are paired by index, so `predictors` must keep the order of
    // `equations`.
    outcomes.equations.forEach((equation, i) => {
      const centre = (high[i] - low[i]) * size;
      // Half the effect, yet at least a fifth of the scale, so that an effect of 0 still leaves
      // the data room. Take a raw covariate with deviation 4 in a logit regression with no typed
      // scale: if going from 0 to 10 adds 3, the centre is 0.3 and the floor 0.2 · 2.5 / 4 =
      // 0.125, so the spread is 0.15 and the variance 0.0225.
      const spread = Math.max(Math.abs(centre) / 2, (0.2 * scale) / usualSpread);
      result.coefPriors[coefficientId(term, equation)] =
        `Normal(${numberText(centre)}, ${numberText(spread ** 2)})`;
    });
  };
  const usual = referenceCase(elicitation.parents);
  for (const parent of elicitation.parents) {
    const { id, states = [] } = parent;
    const covariate = glm.covariates.findIndex((name) => isNamed(name, id));
    const factor = mainFactors(glm).find(({ name }) => isNamed(name, id));
    const ends = covariate >= 0 ? numericEnds(parent) : undefined;
    if (ends) {
      const [low, high] = ends;
      // Brings the effect from end to end down to one unit of the covariate, or to one standard
      // deviation where the regression standardises.
      const size = deviationOf(glm, covariate) / (high.number - low.number);
      const slope = terms.find((term) => term.covariate === covariate)!;
      // The default scale counts per standard deviation. For a raw covariate it is divided by that
      // deviation, so a column of widely spread numbers gets a narrower floor.
      const usualSpread =
        typed || glm.standardise ? 1 : deviationOf({ ...glm, standardise: true }, covariate);
      const [from, to] = [low, high].map(({ value }) => ({ ...usual, [id]: value }));
      add(slope, outcomes.predictors, size, from, to, usualSpread);
    } else if (factor?.effect === 'fixed' && isDiscrete(parent)) {
      // The first level is the baseline for the others, so if no state matches it, each of them
      // ends up unmatched.
      const levels = regression.levels.get(factor.name)!;
      // Data name the states of a yes/no factor as people do.
      const stateOf = (level: string) =>
        [(state: FactorValue) => valueWords(parent, state), String]
          .map((nameOf) => states.find((state) => nameOf(state).toLowerCase() === level.toLowerCase()))
          .find((state) => state !== undefined);
      const first = stateOf(levels[0] ?? '');
      for (const level of levels.slice(1)) {
        const state = stateOf(level);
        if (first === undefined || state === undefined) {
          result.unmatched.push({ term: `${id}: ${level}`, reason: 'the elicited node has no such state' });
          continue;
        }
        const term = terms.find((each) => each.factor === factor.name && each.level === level)!;
        add(term, outcomes.predictors, 1, { ...usual, [id]: first }, { ...usual, [id]: state });
      }
    } else result.unmatched.push({ term: id, reason: 'not a regressor of this regression' });
  }
  return result;
}

function isNamed(name: string, id: string) {
  return [name, safeIdentifier(name)].some((each) => each.toLowerCase() === id.toLowerCase());
}

/** Two values of a factor with the numbers that stand for them in a column of data. */
function numericEnds(parent: FitFactor): { value: string | number; number: number }[] | undefined {
  const { type, states = [], range } = parent;
  const values: { value: string | number; number: number }[] = range
    ? range.map((value) => ({ value, number: value }))
    : type === 'Boolean'
      ? states.map((value, number) => ({ value, number }))
      : states.map((value) => ({ value, number: Number(value) }));
  // Only the first and last values count: states 10, 20 and 40 give 10 and 40. A single value, or
  // ends that are not distinct finite numbers, gives undefined, and the caller then tries the
  // parent as a factor.
  const ends = [values[0], values[values.length - 1]];
  return values.length > 1 &&
    ends.every(({ number }) => Number.isFinite(number)) &&
    ends[0].number !== ends[1].number
    ? ends
    : undefined;
}

interface Outcomes {
  /** One for each quantity that the regressors move. */
  equations: RegressionTerms['equations'];
  /** Those quantities in a case, on the regression's scale. */
  predictors(config: ElicitationCase): number[];
}

/** The answers fitted on the scale of the regression. */
function outcomesOf(request: ElicitationFitRequest, glm: GlmSpec, regression: RegressionTerms): Outcomes {
  const { equations } = regression;
  const { child } = request;
  const link = regressionLink(glm);
  const numeric = child.type === 'ContinuousInterval' || child.type === 'IntegerInterval';
  if (child.type === 'Ranked')
    throw new Refusal(
      `“${child.id}” weighs its factors as grades, which says nothing about a regression’s coefficients.`,
    );
  if (numeric !== (link === 'identity' || link === 'log'))
    throw new Refusal(`“${child.id}” and the outcome of this regression are of different kinds.`);
  const family = link === 'identity' ? 'Normal' : child.type === 'IntegerInterval' ? 'Poisson' : 'LogNormal';
  // An identity link takes a normal fit, so whole numbers are fitted as continuous ones. The
  // second call has the changed type and passes this test.
  if (link === 'identity' && child.type === 'IntegerInterval') {
    return outcomesOf({ ...request, child: { ...child, type: 'ContinuousInterval' } }, glm, regression);
  }
  const model = {
    ...request.model,
    link: 'logit',
    ...(numeric && request.model.family !== 'function' && { family }),
  };
  const fit = fitCases({ ...request, model });
  if (fit.status === 'underdetermined')
    throw new Refusal(
      `The answers for “${child.id}” don’t pin down every effect yet: answer the open questions first.`,
    );
  if (numeric) {
    // Differences between predictors become coefficients, so a log link needs the value's
    // logarithm: going from 10 to 20 counts as ln 2 ≈ 0.69.
    const valueAt = (config: ElicitationCase) => {
      const { value = 0 } = fit.figures(config) ?? {};
      if (link === 'identity') return value;
      if (value > 0) return Math.log(value);
      throw new Refusal(`“${child.id}” can be 0 or less, which the outcome of this regression cannot.`);
    };
    return { equations, predictors: (config) => [fit.place?.(config) ?? valueAt(config)] };
  }
  const at = (config: ElicitationCase) => predictorsOf(fit, config);
  const states = child.states ?? [];
  if (glm.family !== 'categorical') {
    if (states.length > 2)
      throw new Refusal(`“${child.id}” has more than two states, and this regression’s outcome has not.`);
    // The fit's log odds are for the second state against the first, so they change sign when the
    // regression's yes is the first state.
    const turn = (yesState(child, glm) === 0 ? -1 : 1) / (link === 'probit' ? LOGITS_PER_PROBIT : 1);
    return { equations, predictors: (config) => at(config).map((odds) => odds * turn) };
  }
  // The node may have states that the regression lacks, but each category needs a state.
  const categories = regression.categories.map((name) => ({ name, state: stateNamed(child, name) }));
  const unknown = categories.find(({ state }) => state < 0);
  if (unknown || categories.length < 2) throw noSuchState(child, unknown?.name);
  const [first, ...others] = categories;
  return {
    equations,
    predictors(config) {
      // The node's first state is the zero of the fit, while the regression counts from its own
      // first category. With A, B, C at 0, 0.5, 1.2 and B as that category, A gets −0.5 and C 0.7.
      const odds = [0, ...at(config)];
      return others.map(({ state }) => odds[state] - odds[first.state]);
    },
  };
}

/** The position of the node's state that the regression counts as a yes, by what both call it. */
function yesState(child: FitChild, { outcomeStates = CODED_OUTCOME }: GlmSpec): number {
  const [yes, no] = ['True', 'False'].map(
    (state) => Object.keys(outcomeStates).find((label) => entryOf(outcomeStates, label) === state) ?? '',
  );
  const named = stateNamed(child, yes);
  if (named >= 0) return named;
  const other = stateNamed(child, no);
  // The caller has refused more than two states, so a no at position 0 puts the yes at 1.
  if (other >= 0) return 1 - other;
  const { id, states = [], type } = child;
  // With neither label among the states, the label must itself be a word for yes, and the node
  // must be Boolean or have a state named as true.
  if (!/^(1|y|yes|t|true)$/i.test(yes)) throw noSuchState(child, yes);
  if (type === 'Boolean' || TRUE_STATE_NAMES.some((name) => states.includes(name)))
    return trueStateIndex(states);
  throw new Refusal(
    `“${id}” has no state “Yes”, so nobody can tell which of its states counts as yes in this regression.`,
  );
}

function stateNamed({ states = [] }: FitChild, name: string) {
  return states.findIndex((state) => state.trim().toLowerCase() === name.trim().toLowerCase());
}

function noSuchState({ id }: FitChild, name = '') {
  return new Refusal(`“${id}” has no state “${name}” like the outcome of this regression.`);
}

function predictorsOf({ columns, coefficients = [] }: CaseFit, config: ElicitationCase) {
  // The row must be built from the fit's own columns, since each list of coefficients follows
  // their order.
  const row = rowOf(columns, config);
  return coefficients.map((each) => dot(row, each));
}

/** Coefficients of standardised covariates count per standard deviation. */
function deviationOf({ standardise, rows }: GlmSpec, covariate: number) {
  // A constant column has deviation 0, which would wipe out the centre or divide by zero, so it
  // counts as 1.
  return standardise ? sampleDeviation(rows.map(({ x }) => x[covariate])) || 1 : 1;
}

function outcomeScale({ family, standardise, rows }: GlmSpec) {
  return family === 'gaussian' && standardise ? sampleDeviation(rows.map(({ y }) => Number(y))) || 1 : 1;
}

function sampleDeviation(values: number[]) {
  const mean = values.reduce((a, b) => a + b, 0) / values.length;
  // Divides by n − 1, but by no less than 1, so a single row gives 0 and leads callers to their
  // fallback of 1. The values 2, 4 and 6 give √(8 / 2) = 2.
  return Math.sqrt(
    values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / Math.max(1, values.length - 1),
  );
}
