/*
 * Writes one sentence on a regression's prediction for a new row: the values it is for, the law of
 * the outcome and, where the first case has results, the figures. The spec gives the first two,
 * the node with the prediction role the third. Levels set on the network are checked against the
 * data first, and one that is gone turns the sentence into a notice without figures. Factors are
 * matched by position throughout, so the chosen levels, the main factors and the factor input
 * nodes must keep the same order.
 */
import type { Model } from '../../../common/document/documentTypes';
import type { GlmFactor, GlmSpec, LearningConstruct } from '../../../common/document/learningTypes';
import type { NodeResult } from '../../../common/document/resultTypes';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { mainFactors, regressionRows } from '../../../common/learning/regressionRows';
import { regressionTerms } from '../../../common/learning/regressionTerms';
import { countOf } from '../../../common/text/countTexts';
import { firstCase, nodeResult } from '../../engine/constructs/learningNetworks';
import { isFiniteNumber, threeSignificant } from '../../kit/text/displayNumbers';
import { networkById } from '../../model/document/modelLookUps';
import { centralInterval, joinWithAnd } from './learningTexts';

/** What a regression predicts for its new row, by which law; nothing where it predicts none. */
export function describeNewRowPrediction(model: Model, construct: LearningConstruct): string | undefined {
  const { network, roles = {} } = construct;
  const spec = construct.spec as Partial<GlmSpec>;
  const node = Object.keys(roles).find((id) => roles[id].role === 'prediction');
  if (!spec.predict || !network || !node) return undefined;
  // `||` rather than `??`, so that a name of blanks alone also becomes "y".
  const outcome = spec.outcome?.trim() || 'y';
  const factors = mainFactors(spec);
  const levels = spec.predict.levels ?? [];
  // A factor that isn't fixed and has no chosen level stands for a group not yet seen. Its spread
  // then belongs in the law, which is why these names go on to lawText.
  const isNew = ({ effect }: GlmFactor, i: number) => effect !== 'fixed' && !levels[i];
  const drawn = factors.filter(isNew).map(({ name }) => name);
  const gone = goneLevels(model, construct);
  // goneLevels gives an empty string when every level is still known, so the sentence goes on.
  if (gone)
    return `A new row (${rowText(spec)}): no prediction, as the data no longer have ${gone}. Choose another in Settings.`;
  // Without a result this is an empty string, and the sentence ends after the law.
  const figures = figuresText(nodeResult(firstCase(model), network, node));
  return `A new row (${rowText(spec)}): ${outcome} ~ ${lawText(spec, outcome, drawn)}${figures}.`;
}

/** What stands on the network for the new row although no row of the data has it. */
function goneLevels(model: Model, { network, spec }: LearningConstruct): string {
  const { levels, inputs } = regressionTerms(spec as Partial<GlmSpec>);
  const nodes = networkById(model, network)?.nodes;
  const gone = mainFactors(spec as Partial<GlmSpec>).flatMap(({ name }, i) => {
    const { states = [], table } = nodes?.find(({ id }) => id === inputs.factors[i])?.configuration ?? {};
    // "a new ..." is a state that no row of the data has, so it is added here; otherwise each
    // prediction for a new group would be reported as gone.
    const known = [...(levels.get(name) ?? []), `a new ${name}`];
    // Only states with a positive probability count as set: with states A and B at 0 and 1, B
    // alone is looked up. A state without a probability is taken as 0.
    return states.filter((state, k) => (table?.probabilities?.[k]?.[0] ?? 0) > 0 && !known.includes(state));
  });
  return joinWithAnd(gone);
}

function rowText(spec: Partial<GlmSpec>) {
  // Trials fall back on the spec's number for each row, then on 1.
  const { x = [], levels = [], exposure = 1, trials = spec.trialsEach ?? 1 } = spec.predict ?? {};
  const hasExposure = spec.rows?.some((row) => row.exposure !== undefined);
  const rows = regressionRows(spec);
  const parts = [
    ...(spec.covariates ?? []).map((name, i) => `${name} = ${x[i] ?? '?'}`),
    ...mainFactors(spec).map(({ name, effect }, i) => {
      if (levels[i]) return `${name} ${levels[i]}`;
      // A fixed factor without a choice shows its first level, as it can't have a new one. trimEnd
      // drops the space that is left when it has no levels at all.
      return effect === 'fixed' ? `${name} ${rows.levels.get(name)?.[0] ?? ''}`.trimEnd() : `a new ${name}`;
    }),
    ...(hasExposure ? [`an exposure of ${exposure}`] : []),
    ...(spec.family === 'binomial' ? [countOf(trials, 'trial')] : []),
  ];
  // No covariates, factors, exposure or trials leave an empty text, which is falsy.
  return parts.join(', ') || 'the intercept only';
}

/**
 * Keys are in lower case because lawText lowers the family before it looks here. A family that is
 * not listed is shown by its own lowered name.
 */
const LAW_NAMES: Record<string, string> = { poisson: 'Poisson', bernoulli: 'Bernoulli' };

/** `drawn`: the factors whose new level comes from their population. */
function lawText(spec: Partial<GlmSpec>, outcome: string, drawn: readonly string[]) {
  const family = (spec.family ?? 'gaussian').toLowerCase();
  // Each drawn factor adds its own variance: outcome y with a new school gives "Normal(E[y], σ² +
  // τ²(school))".
  if (family === 'gaussian')
    return `Normal(E[${outcome}], σ²${drawn.map((name) => ` + τ²(${name})`).join('')})`;
  const population = drawn.length ? ` (with a new ${joinWithAnd(drawn)} drawn from its population)` : '';
  return `its ${LAW_NAMES[family] ?? family} law at the new row's mean${population}`;
}

function figuresText(result: NodeResult | undefined) {
  const four = (x: number) => formatSignificant(x, 4);
  const { mean, standardDeviation: sd } = result?.summaryStatistics ?? {};
  // A finite mean decides for the numeric form; only without one are the states read. The sd and
  // the interval are each left out on their own when they are not known.
  if (isFiniteNumber(mean)) {
    const interval = centralInterval(result?.summaryStatistics, 0.95);
    const spread = isFiniteNumber(sd) ? `, sd ${four(sd)}` : '';
    return ` - posterior predictive mean ${four(mean)}${spread}${interval ? `, 95% [${interval.map(four).join(', ')}]` : ''}`;
  }
  const states = (result?.resultValues ?? [])
    .filter(({ label, value }) => label && isFiniteNumber(value))
    .map(({ label, value }) => `${label} ${threeSignificant(100 * value)}%`);
  return states.length ? ` - posterior predictive ${states.join(', ')}` : '';
}
