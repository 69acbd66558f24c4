/*
 * Decides, from a construct's kind and spec alone, in what ways its versions can differ and which
 * tooltip explains it. compareTip and compareChoices share the test for a single group, so the
 * text and the choices agree on when pooling has nothing to offer. Nothing here reads the store or
 * changes anything.
 */
import type { LearningConstruct, LearningKind } from '../../../common/document/learningTypes';
import { hasSeveralGroups } from '../../../common/learning/groupIds';
import { isSpecFromTable } from '../../model/document/constructSpecs';
import type { Variation } from './compareAlternatives';

const LATER = 'in the Analyses section. It is not calculated until you say.';
const LATER_ALL = 'in the Analyses section. They are not calculated until you say.';
const POOLINGS = `Make this network’s data into the other forms - one shared value (pooled), one per group (separate), one per group from a learned population (hierarchical) - as networks of their own, and compare which the data favour, ${LATER_ALL}`;

const FAMILIES = `Make versions of this network with other distributions, and compare which the data favour, ${LATER_ALL}`;
const ONE_GROUP = 'The data have a single group, so there are no other poolings to compare with.';

/**
 * A kind listed here does more than get its own text: hasOneGroup takes a missing entry as a sign
 * that the kind is compared by pooling. Adding an entry therefore also frees that kind from the
 * check for several groups.
 */
const TIPS: Partial<Record<LearningKind, string>> = {
  reliabilityGrowth: `Make a version of this network with no growth (a constant failure rate) and compare whether the data show the system improving, ${LATER}`,
  multinomial: `Make a version of this network with every category equally likely and compare whether the data favour learned shares, ${LATER}`,
  multiResponse: `Make versions of this network with the outcomes uncorrelated, without the grouping factor and without each covariate, and compare which the data favour, by their evidence, ${LATER_ALL}`,
  factorModel: `Make versions of this model with 1, 2 and 3 factors and compare how many the data favour, by their evidence, ${LATER_ALL}`,
  multivariateNormal:
    'Make a version of this network with the variables independent (no correlations) and compare whether the data favour them being related, in the Analyses section. Both are exact. It is not calculated until you say.',
  glm: `Make versions of this regression without each regressor (or with the other link) and compare which the data favour, ${LATER_ALL}`,
};

/** What "Compare with" does for the network, or why it has nothing to do. */
export function compareTip(construct: LearningConstruct): string {
  const { kind, spec } = construct;
  // Time series have a tip for each model, so they are answered before the look-up by kind. A
  // missing spec gives the text 'undefined', which falls through to the general set.
  if (kind === 'timeSeries') return timeSeriesCompareTip(String(spec?.model));
  if (!hasOneGroup(construct)) return TIPS[kind] ?? POOLINGS;
  // With one group, kinds that have families can still vary those, so they get that tip; for the
  // others the tip says why the button is off.
  return hasFamilies(kind) ? FAMILIES : ONE_GROUP;
}

/**
 * These kinds can differ in distribution as well as in pooling, so they keep a choice even when
 * the data have one group.
 */
const hasFamilies = (kind: LearningKind) => kind === 'lifetime' || kind === 'distributionFit';

/** The network could be pooled in other ways if its data had more groups. */
function hasOneGroup(construct: LearningConstruct): boolean {
  const { kind, spec } = construct;
  const isPooled = kind !== 'timeSeries' && !TIPS[kind];
  // A spec whose table has not been read is not judged by its rows, so it does not count as having
  // one group.
  return isPooled && !isSpecFromTable(construct) && !hasSeveralGroups(spec?.rows as { group?: unknown }[]);
}

const RATE_CHANGES = 'a count series, a constant rate (no change) and one, two and three changes in rate';
const VOLATILITIES = 'GARCH(1, 1) and stochastic volatility networks';
/**
 * Keyed by the model name in the spec; a name that is not listed gets the general set in
 * timeSeriesCompareTip.
 */
const SERIES_SETS: Record<string, string> = {
  var: 'VAR(1), VAR(2) and VAR(3) networks',
  counts: RATE_CHANGES,
  changeRate: RATE_CHANGES,
  commonTrend: 'one and more common trends, VAR(1) and VAR(2) networks',
  changePoint: 'no change and one, two and three changes',
  garch: VOLATILITIES,
  stochasticVolatility: VOLATILITIES,
};

function timeSeriesCompareTip(model: string): string {
  const set =
    SERIES_SETS[model] ??
    'AR(1), AR(2), ARMA(1, 1), local level, local and damped trend networks (and seasonal ones for a seasonal series)';
  return `Make the same series as ${set}, all explaining the same values, and compare which the data favour, ${LATER_ALL}`;
}

/**
 * In what the versions of a network can differ: the entries of a menu, none where there is nothing to compare with, or
 * the one way where a menu has no use.
 */
export function compareChoices(
  construct: LearningConstruct,
): { vary: Variation; label: string }[] | Variation {
  const { kind, spec } = construct;
  // False for glm and time series whatever their rows hold, because hasOneGroup leaves out those
  // kinds.
  const isAlone = hasOneGroup(construct);
  const { family, covariates } = spec ?? {};
  const factors = Array.isArray(spec?.factors) ? spec.factors : [];
  // Each entry depends on its own condition, so the list can be empty. A bernoulli regression with
  // one covariate and no factors gets two entries, regressor and link; a gaussian one without
  // covariates or factors gets none, which disables the button.
  if (kind === 'glm')
    return [
      ...(covariates?.length || factors.some(({ effect }) => effect === 'fixed')
        ? [{ vary: 'regressor' as const, label: 'Without each regressor — and the intercept alone' }]
        : []),
      ...(factors.length
        ? [{ vary: 'factor' as const, label: 'Grouping factors — fixed, random, left out' }]
        : []),
      ...(family === 'bernoulli' || family === 'binomial'
        ? [{ vary: 'link' as const, label: 'The other link — logit or probit' }]
        : []),
    ];
  // A list even when only the family entry is left, so these kinds get a menu also with one group.
  if (hasFamilies(kind))
    return [
      ...(isAlone
        ? []
        : [{ vary: 'pooling' as const, label: 'Other poolings — pooled, separate, hierarchical' }]),
      {
        vary: 'family',
        label:
          kind === 'lifetime'
            ? 'Other families — exponential, Weibull, LogNormal, Gamma'
            : 'Other families — every one the values allow',
      },
    ];
  if (isAlone) return [];
  // A bare value tells the caller to compare at once. For example, betaBinomial data with groups A
  // and B give 'pooling', while A alone has already returned the empty list above.
  return kind === 'timeSeries' ? 'model' : 'pooling';
}
