/*
 * Fits a chosen family of laws to single values, with a parameter for each group or one for all,
 * and further parameters that the groups share. A table gives each family its parameters, standard
 * priors and law as functions that return text; the same entry writes the network, the displayed
 * model, the maximum likelihood fit and the fitted laws. The standard priors draw on figures of
 * the data, such as centre and spread, which are worked out from the rows and then adjusted by the
 * spec. A mixture of normals has no entry in that table, so methods must branch off to the mixture
 * code before they look up the family.
 */
import type { DistributionFitSpec } from '../../../common/document/learningTypes';
import { centerAndSpread, logSpread } from '../../../common/learning/dataFigures';
import {
  FIT_FAMILIES,
  type FitFamilyValue,
  fitFamilyEntry,
  SUPPORT_PHRASES,
  valuesFitSupport,
} from '../../../common/learning/fitFamilies';
import { NEW_GROUP } from '../../../common/learning/groupIds';
import { isHeld } from '../../../common/learning/heldRows';
import { keptFor } from '../../../common/lists/keptFor';
import type { Alternative, PriorSlot } from '../../../common/routes/learningRouteTypes';
import { Refusal } from '../../work/refusal';
import { lawLikelihood, maximumFit } from '../maximumLikelihood';
import type { NetworkWriter } from '../networkWriter';
import { priorLaw, type Support } from '../priorLaws';
import { groupParameters, parameterOf } from './eventRate';
import { heldPosterior, heldToken } from './heldValues';
import type { KindRules } from './kindRules';
import { mixtureClassical, mixtureLaw } from './mixtureFit';
import { buildMixture, CLASS_VALUES, mixturePosterior, mixturePriors } from './normalMixture';
import {
  finite,
  fittedIds,
  groupLabel,
  groupsOf,
  isLearned,
  isShared,
  poolingAlternatives,
  positive,
  predictedParameter,
  type RowGroup,
  sum,
} from './rowGroups';

type Spec = DistributionFitSpec;
/**
 * The fields of the spec that may hold a prior as text. Table entries name one of these, so a
 * user's own prior finds the parameter it belongs to.
 */
type PriorKey = 'paramPrior' | 'nuisancePrior' | 'shapePrior' | 'meanPrior' | 'spreadPrior';

/** Values with a law of some family: each group has its typical value, and what shapes the law is shared. */
export const distributionFit: KindRules<Spec> = {
  build(spec, network) {
    if (isMixture(spec)) {
      buildMixture(spec, network);
      return;
    }
    const family = familyOf(spec);
    const groups = groupsOf(spec);
    const values = spec.rows.map(({ value }) => finite(value, 'Each value'));
    // Values outside the family's support have probability 0 whatever the parameters, so they are
    // refused before any node is written.
    if (!valuesFitSupport(spec.family, values)) {
      const { label, support } = fitFamilyEntry(spec.family);
      throw new Refusal(`${label} needs ${SUPPORT_PHRASES[support]}, and these values are not.`);
    }
    const data = scaleOf(spec);
    // These come before the groups' laws, which name them. Their order is that of the family's
    // list, and the law picks them out by position.
    const shared = family.shared.map(({ id, name, key, prior, support }) =>
      network.numeric({ id: network.id(id), name }, priorLaw(spec[key] || prior(data), name, support).text, {
        role: 'parameter',
      }),
    );
    const { nodes, fresh } = parametersOf(spec, network, groups);
    // All values of a group share one law, and the law differs between groups only in the group's
    // own parameter.
    groups.forEach((group, i) => {
      const law = family.law(parameterOf(nodes, i), shared, data);
      network.values(
        `y_${group.id}`,
        (row) => groupLabel(`Value ${row + 1}`, group.name),
        law,
        group.rows.map(({ value }) => value),
        { many: isHeld(spec), type: typeOf(spec) },
      );
    });
    network.holder({ id: 'all_values', name: 'All values' }, () => heldToken('distributionFit', spec));
    if (!spec.predict) return;
    const { id, name } = family.parameter;
    // The new case uses the same law and the same shared nodes as the data, so what is uncertain
    // about the shared parameters carries over into the prediction.
    const [parameter] = predictedParameter(network, spec.predict, groups, [{ name, id, nodes, fresh }]);
    network.numeric(
      { id: network.id('y_pred'), name: 'Value (new case)' },
      family.law(parameter, shared, data),
      { role: 'prediction' },
      typeOf(spec),
    );
  },

  priors(spec) {
    if (isMixture(spec)) return mixturePriors(spec);
    const { parameter, shared, conjugate, text } = familyOf(spec);
    const data = scaleOf(spec);
    // Sets what the user wrote beside the standard prior, so that both can be shown.
    const slot = (key: PriorKey, node: string, label: string, standard: string): PriorSlot => {
      const value = spec[key] || standard;
      // A closed form needs the conjugate law by name at the start of the prior: for Poisson
      // counts, “Gamma(1, 5)” counts as exact and “LogNormal(0, 1)” does not. The form below says
      // only that the family has such a law, not that it is in use.
      const closed =
        key === 'paramPrior' && !!conjugate && new RegExp(`^\\s*${conjugate}\\s*\\(`).test(value);
      return {
        key,
        node,
        label,
        default: standard,
        value,
        form: key === 'paramPrior' && conjugate ? 'conjugate' : 'free',
        ...(key === 'paramPrior' && conjugate && { conjugate }),
        exact: closed,
      };
    };
    // A learned population replaces the parameter's own prior by two slots, neither of which can
    // be exact.
    const population = populationPriors(spec);
    const slots = [
      ...(isLearned(spec)
        ? [
            slot('meanPrior', 'pop_mean', 'Population mean prior', population.mean),
            slot('spreadPrior', 'pop_sd', 'Spread between groups prior, above 0', population.spread),
          ]
        : [slot('paramPrior', parameter.id, `${parameter.name} prior`, parameter.prior(data))]),
      ...shared.map(({ key, id, name, prior }) => slot(key, id, `${name} prior`, prior(data))),
    ];
    return { model: [text, ...slots.map(({ node, value }) => `${node} ~ ${value}`)], slots };
  },

  checks(spec) {
    const values = (spec.rows ?? []).map(({ value }) => value);
    if (!values.length) return [];
    // A mixture of 2 classes counts as 3 · 2 − 1 = 5 parameters, a normal law as 2. The warning
    // comes when there are not more values than parameters, so at 1 or 2 values for a normal law.
    const parameters = isMixture(spec) ? 3 * (spec.classes ?? 2) - 1 : 1 + familyOf(spec).shared.length;
    return [
      ...(values.length < parameters + 1
        ? [
            `${values.length === 1 ? 'One value is' : `${values.length} values are`} few for ${parameters} parameters: the priors decide much.`,
          ]
        : []),
      ...(values.length > 2 && new Set(values).size === 1
        ? ['All values are the same, so nothing is learned of their spread.']
        : []),
    ];
  },

  data: ({ rows = [] }) => rows.map(({ group, value }) => [group, value]),

  // The mixture has to be caught first: looking up its family would end in a refusal.
  layoutTerm: (spec) => (isMixture(spec) ? 0 : thresholdTerm(spec)),

  hasPosterior: (spec) => isMixture(spec) || isHeld(spec),
  posterior(spec, asked) {
    if (isMixture(spec)) return mixturePosterior(spec, asked);
    const found = heldPosterior(spec, distributionFit, asked.stop);
    return {
      ...found,
      // Only the evidence is changed; the drawn parameters are passed on as they are. The term
      // weighs the whole model and says nothing about which parameter values are likelier.
      draw(count, random) {
        const drawn = found.draw(count, random);
        return { ...drawn, logEvidence: drawn.logEvidence + thresholdTerm(spec) };
      },
    };
  },

  classical(spec, stop) {
    if (isMixture(spec)) return mixtureClassical(spec, stop);
    const { parameter, shared, law } = familyOf(spec);
    const data = scaleOf(spec);
    // Groups get separate estimates even where the spec learns a population, since maximum
    // likelihood has no prior to draw them together.
    const groups = spec.pooling === 'perGroup' ? groupsOf(spec) : [{ id: '', rows: spec.rows ?? [] }];
    if (!groups[0].rows.length) throw new Refusal('There are no values yet.');
    // The median of a standard prior is a starting point near the data. The user's own priors are
    // not consulted here.
    const middle = (prior: string) => priorLaw(prior, 'the parameter').quantile(0.5);
    const own = groups.map(({ id }) => ({
      id: [parameter.id, id].filter(Boolean).join('_'),
      support: parameter.support,
      start: middle(parameter.prior(data)),
      step: parameter.size && 0.02 * parameter.size(data),
    }));
    // A shared parameter without a start of its own begins at its prior's median, but no higher
    // than 2: LogNormal(2, 2) has its median near 7.4 and so begins at 2.
    const others = shared.map(({ id, support, range, prior, start }) => ({
      ...{ id, support, range },
      start: start ? start(data) : Math.min(2, middle(prior(data))),
    }));
    const names = shared.map((_, i) => `shared${i}`);
    const text = law('own', names, data);
    const values = groups.map(({ rows }) => ({ values: rows.map(({ value }) => value) }));
    return maximumFit(
      [...own, ...others],
      (found) => {
        // The search returns one list in the order it was given: first a figure for each group,
        // then the shared ones. With three groups and a normal law, places 0 to 2 are the means
        // and place 3 is the spread. Changing the order above without this line would swap them.
        const scope = Object.fromEntries(names.map((name, i) => [name, found[own.length + i]]));
        return sum(values.map((each, i) => lawLikelihood(text, { ...scope, own: found[i] }, each)));
      },
      spec.rows.length,
    );
  },

  fittedLaws(spec, estimate) {
    if (isMixture(spec)) return [mixtureLaw(spec, estimate)];
    const { parameter, shared, law } = familyOf(spec);
    const { ids, ...groups } = fittedIds(spec, parameter.id);
    const others = shared.map(({ id }) => `${estimate(id)}`);
    // The estimates are written into the law as numbers, in the place where the network has node
    // names. A threshold still comes from the data, through the scale.
    const laws = ids.map((id) => law(`${estimate(id)}`, others, scaleOf(spec)));
    return [{ id: 'value', name: 'Value', type: typeOf(spec), ...groups, laws }];
  },

  // Rivals by pooling drop the priors of the groups' parameter, which mean something else once the
  // pooling changes, but keep those of the shared ones. Rivals by family must have an entry in the
  // table or be a mixture that the data can bear, and must allow all of the values. The negative
  // binomial with known r is left out because its r is not learned.
  alternatives: (spec) => [
    ...poolingAlternatives(
      'distributionFit',
      spec,
      ({ paramPrior: _, meanPrior: __, spreadPrior: ___, ...other }) => other,
    ),
    ...FIT_FAMILIES.filter(
      ({ value, support }) =>
        value !== spec.family &&
        (FAMILIES[value] || (value === 'normalmix' && canBeMixed(spec))) &&
        value !== 'negbinr' &&
        // Counts are fitted as counts: no law of measured values is a rival, and each would take minutes.
        (typeOf(spec) === 'ContinuousInterval' || support.startsWith('count')) &&
        valuesFitSupport(
          value,
          spec.rows.map((row) => row.value),
        ),
    ).map(({ value, label, what }): Alternative => {
      // All priors are dropped: the same field belongs to another parameter in another family, so
      // a shape's prior could end up on a tail index.
      const { paramPrior, nuisancePrior, shapePrior, meanPrior, spreadPrior, ...other } = spec;
      return {
        id: `family:${value}`,
        type: 'family',
        label,
        description: what,
        spec: { ...other, family: value, ...(value === 'normalmix' && MIXED) },
      };
    }),
  ],
};

/**
 * A threshold that is the smallest value itself makes all values likelier than one that had to be found would: it counts
 * as found among ten places for each value.
 */
function thresholdTerm(spec: Spec): number {
  // With 20 values the term is −log 200, about −5.3, so such a family has to explain the data that
  // much better to draw level with one without a threshold.
  return familyOf(spec).hasThreshold ? -Math.log(10 * spec.rows.length) : 0;
}

/**
 * The setting for a mixture offered as a rival. The number of classes is also what decides below
 * whether there are enough values for it.
 */
const MIXED = { classes: 2, spreads: 'shared', pooling: 'shared', priorTreatment: 'fixed' } as const;

/** Classes take the place of groups: beside separate ones, a mixture would win or lose by its pooling. */
function canBeMixed(spec: Spec): boolean {
  // Enough values for each class, and no real division into groups: separate pooling with a single
  // group still passes.
  return spec.rows.length >= CLASS_VALUES * MIXED.classes && (isShared(spec) || groupsOf(spec).length < 2);
}

/** Where the data lie. */
interface Scale {
  /**
   * Taken from the spec where given, otherwise from the data. For families that are not on the
   * real line or between 0 and 1 it is made positive, so its logarithm exists.
   */
  center: number;
  spread: number;
  /** Of their logarithms, for values above 0. */
  logSpread: number;
  /** The same of values that share a typical one: what their shape says. */
  withinGroups: number;
  /**
   * The threshold of the families that begin at the smallest value; it enters their law as a plain
   * number.
   */
  least: number;
  /** The average of the groups' own rates: one may have far smaller values than the others. */
  rate: number;
  /** How steeply the values fall off above the least one, on logarithms. */
  fall: number;
  /**
   * The known number of successes, read by one family only; the others carry a 1 that they do not
   * use.
   */
  r: number;
}

interface Family {
  text: string;
  /** A group's own parameter. `scale`: on which its population is normal. */
  parameter: {
    id: string;
    name: string;
    support: Support;
    /**
     * Decides how a learned population is built: Normal for real, LogNormal for log, and for logit
     * a normal on the log odds that is turned back into a probability.
     */
    scale: 'real' | 'log' | 'logit';
    prior(data: Scale): string;
    /** How far values spread around it, on a logarithm where it is above 0, and groups apart from each other. */
    size?(data: Scale): number;
    between?(data: Scale): string;
  };
  /**
   * The order is part of the contract with the law, which takes these by position.
   */
  shared: SharedParameter[];
  /** The law that the parameter's prior must have for a closed form. */
  conjugate?: string;
  /** Its law begins at the smallest value. */
  hasThreshold?: true;
  law(parameter: string, shared: string[], data: Scale): string;
}

interface SharedParameter {
  id: string;
  name: string;
  key: PriorKey;
  support: Support;
  prior(data: Scale): string;
  /** In which a likeliest value exists and has an error; beyond it a single value can make all others worthless. */
  range?: [lower: number, upper: number];
  /** Where the search for the likeliest value begins. */
  start?(data: Scale): number;
}

const place = (name: string): Family['parameter'] => ({
  id: 'mu',
  name,
  support: 'real',
  scale: 'real',
  // The second figure of Normal is a variance, hence the square: a spread of 2 gives a standard
  // deviation of 20 and so 400.
  prior: ({ center, spread }) => `Normal(${center}, ${short((10 * spread) ** 2)})`,
  size: ({ spread }) => spread,
  // The population's spread is on the values' own scale here, so its prior grows with the data.
  between: ({ spread }) => `Uniform(0.0, ${short(10 * spread)})`,
});
const width: SharedParameter = {
  id: 'sigma',
  name: 'Spread (σ)',
  key: 'nuisancePrior',
  support: 'positive',
  prior: ({ spread }) => `Uniform(0.0, ${short(10 * spread)})`,
  start: ({ spread }) => spread,
};
/** Wide on a logarithm, and no wider than the data need it. */
const wideLog = ({ logSpread: spread }: Scale, most = Math.max(2, spread)) =>
  short(Math.min(most, 10 * spread));
const typical: Family['parameter'] = {
  id: 'eta',
  name: 'Typical value (η)',
  support: 'positive',
  scale: 'log',
  // The second figure of LogNormal is a standard deviation, so it is not squared. A log spread of
  // 0.05 gives a width of 0.5, one of 0.5 gives 2, and one of 3 gives 3.
  prior: (data) => `LogNormal(${logarithm(data.center)}, ${wideLog(data)})`,
  size: ({ logSpread: spread }) => Math.min(1, spread),
};
/** `times`: how far above the likely shape it may lie; one that goes with the square of the spread lies twice as far. */
const shape = (likely: (logSpread: number) => number, times = 2.5): SharedParameter => ({
  id: 'k',
  name: 'Shape (k)',
  key: 'shapePrior',
  support: 'positive',
  // The upper end follows the data but is never below 20. For the gamma family a log spread of 0.1
  // makes the likely shape 100 and the end 500; one of 0.5 makes them 4 and 20. A fixed end would
  // cut off the shape of closely packed values.
  prior: (data) => `Uniform(0.1, ${Math.max(20, short(times * likely(data.withinGroups)))})`,
  start: (data) => likely(data.withinGroups),
});
const tail: SharedParameter = {
  id: 'xi',
  name: 'Tail shape (ξ)',
  key: 'shapePrior',
  support: 'real',
  prior: () => 'TNormal(0, 0.09, -0.5, 1)',
  range: [-0.5, 2],
  // Beside 0 and not on it, as the usual formulas of these laws divide by ξ.
  start: () => 0.1,
};
const chance: Family['parameter'] = {
  id: 'p',
  name: 'Probability (p)',
  support: 'unit',
  scale: 'logit',
  prior: () => 'Beta(1, 1, 0, 1)',
};
const average: Family['parameter'] = {
  id: 'mu',
  name: 'Mean (μ)',
  support: 'positive',
  scale: 'log',
  // Gamma takes a shape and a scale, so with shape 1 this is an exponential law whose mean is the
  // data's centre. The scale must be above 0, which scaleOf sees to for counts.
  prior: ({ center }) => `Gamma(1, ${center})`,
};

/** A family without a row cannot be learned. */
const FAMILIES: Partial<Record<FitFamilyValue, Family>> = {
  normal: located('Normal', ([sigma]) => `${sigma}^2`, 'Mean (μ)'),
  logistic: located('Logistic', ([sigma]) => sigma),
  cauchy: located('Cauchy', ([sigma]) => sigma),
  laplace: located('Laplace', ([sigma]) => sigma),
  gumbel: { ...located('GEV', ([sigma]) => `${sigma}, 0`), text: 'y ~ Gumbel(μ, σ)' },
  gev: {
    ...located('GEV', ([sigma, xi]) => `${sigma}, ${xi}`),
    text: 'y ~ GEV(μ, σ, ξ)',
    shared: [width, tail],
  },
  lognormal: {
    text: 'ln y ~ Normal(μ, σ²)',
    parameter: {
      ...place('Log mean (μ)'),
      // μ is itself a logarithm, so its prior is normal and the width is squared: a centre of 20
      // and a width of 2 give Normal(2.99573, 4).
      prior: (data) => `Normal(${logarithm(data.center)}, ${short(wideLog(data) ** 2)})`,
      // Steps are on logarithms as well. The prior for the spread between groups that comes with a
      // location is unset after this, since it is on the values' own scale; the general one takes
      // its place.
      size: ({ logSpread: spread }) => spread,
      between: undefined,
    },
    shared: [
      {
        ...width,
        // The limit is 5 here and not the usual one: a log spread of 0.3 gives 3, one of 0.8 gives
        // 5.
        prior: (data) => `Uniform(0.0, ${wideLog(data, 5)})`,
        start: ({ logSpread: spread }) => spread,
      },
    ],
    law: (mu, [sigma]) => `LogNormal(${mu}, ${sigma})`,
  },
  gamma: {
    text: 'y ~ Gamma(k, η/k), mean η',
    parameter: typical,
    shared: [shape((spread) => 1 / spread ** 2, 5)],
    // Shape times scale is k · η/k = η, so the typical value is the mean whatever the shape.
    law: (eta, [k]) => `Gamma(${k}, ${eta} / ${k})`,
  },
  weibull: {
    text: 'y ~ Weibull(k, η)',
    parameter: typical,
    shared: [shape((spread) => 1.28 / spread)],
    // Here η is the law's scale, below which about 63% of values lie, and not the mean as in the
    // gamma family.
    law: (eta, [k]) => `Weibull(${k}, ${eta})`,
  },
  exponential: {
    text: 'y ~ Exponential(rate)',
    parameter: {
      id: 'rate',
      name: 'Rate',
      support: 'positive',
      scale: 'log',
      // One centre for all would give groups of small values far too low a rate. Means of 10 and
      // 0.1 have the rates 0.1 and 10, on average 5.05, which wins over 1/5 from a centre of 5.
      // Without separate groups the average is 0 and the centre decides.
      prior: ({ center, rate }) => `Gamma(1, ${short(Math.max(1 / center, rate))})`,
    },
    shared: [],
    conjugate: 'Gamma',
    law: (rate) => `Exponential(${rate})`,
  },
  gpd: {
    text: 'y − u ~ GeneralisedPareto(σ, ξ), u the smallest value',
    hasThreshold: true,
    parameter: {
      id: 'sigma',
      name: 'Scale (σ)',
      support: 'positive',
      scale: 'log',
      prior: ({ spread }) => `LogNormal(${logarithm(spread)}, 2)`,
    },
    shared: [tail],
    // The law begins exactly at the smallest value, so σ and ξ describe only how far the others
    // exceed it.
    law: (sigma, [xi], { least }) => `GeneralisedPareto(${least}, ${sigma}, ${xi})`,
  },
  beta: {
    text: 'y ~ Beta(μκ, (1 − μ)κ)',
    parameter: { ...chance, id: 'mu', name: 'Mean (μ)' },
    shared: [
      {
        id: 'kappa',
        name: 'Concentration (κ)',
        key: 'nuisancePrior',
        support: 'positive',
        prior: () => 'LogNormal(2, 2)',
      },
    ],
    law: (mu, [kappa]) => `Beta(${mu} * ${kappa}, (1 - ${mu}) * ${kappa}, 0, 1)`,
  },
  pareto: {
    text: 'y ~ Pareto(u, α), u the smallest value',
    hasThreshold: true,
    parameter: {
      id: 'alpha',
      name: 'Tail index (α)',
      support: 'positive',
      scale: 'log',
      // An exponential law with a mean of twice the steepness seen in the data, and at least 2: a
      // fall of 0.96 gives 2, one of 5 gives 10.
      prior: ({ fall }) => `Gamma(1, ${Math.max(2, short(2 * fall))})`,
    },
    shared: [],
    conjugate: 'Gamma',
    law: (alpha, _, { least }) => `Pareto(${least}, ${alpha})`,
  },
  poisson: {
    text: 'y ~ Poisson(μ)',
    parameter: average,
    shared: [],
    conjugate: 'Gamma',
    law: (mu) => `Poisson(${mu})`,
  },
  negbin: {
    text: 'y ~ NegativeBinomial with mean μ and dispersion r',
    parameter: average,
    shared: [
      {
        id: 'r',
        name: 'Dispersion (r)',
        key: 'shapePrior',
        support: 'positive',
        prior: () => 'LogNormal(1, 2)',
      },
    ],
    // The law takes a probability, so the mean is turned into one: r = 2 and μ = 6 give 2/8 =
    // 0.25, and 2 · 0.75 / 0.25 is 6 again.
    law: (mu, [r]) => `NegativeBinomial(${r}, ${r} / (${r} + ${mu}))`,
  },
  negbinr: {
    text: 'y ~ NegativeBinomial(r, p), r known',
    parameter: chance,
    shared: [],
    conjugate: 'Beta',
    law: (p, _, { r }) => `NegativeBinomial(${r}, ${p})`,
  },
  geometric: {
    text: 'y ~ Geometric(p)',
    parameter: chance,
    shared: [],
    conjugate: 'Beta',
    law: (p) => `Geometric(${p})`,
  },
};

/**
 * Builds a family with a location and a spread. The second argument writes what follows the
 * location in the law: the normal needs its spread squared, the GEV a tail shape after it, which
 * is fixed at 0 for the Gumbel.
 */
function located(law: string, others: (shared: string[]) => string, name = 'Location (μ)'): Family {
  return {
    text: `y ~ ${law === 'Normal' ? 'Normal(μ, σ²)' : `${law}(μ, σ)`}`,
    parameter: place(name),
    shared: [width],
    law: (mu, shared) => `${law}(${mu}, ${others(shared)})`,
  };
}

function isMixture({ family }: Spec): boolean {
  return family === 'normalmix';
}

/**
 * Refuses a family without an entry in the table. The mixture is one of these, so isMixture has to
 * be asked first.
 */
function familyOf({ family }: Spec): Family {
  const { value, label } = fitFamilyEntry(family);
  const found = FAMILIES[value];
  if (found) return found;
  throw new Refusal(`This engine cannot learn the family “${label}” yet. Choose another one.`);
}

function typeOf({ family }: Spec) {
  return fitFamilyEntry(family).support.startsWith('count') ? 'IntegerInterval' : 'ContinuousInterval';
}

/**
 * Rests on the rows alone. What depends on the pooling, the family or the user's own figures is
 * left to scaleOf, so that specs that differ only in those can share the result.
 */
const figuresOf = keptFor((rows: Spec['rows']) => {
  const values = rows.map(({ value }) => value);
  const groups = groupsOf({ rows }).map((group) => group.rows.map(({ value }) => value));
  const rates = groups.map((own) => own.length / sum(own));
  // Folding avoids passing one argument for each value, which fails for very long lists. Without
  // values the result is Infinity.
  const least = values.reduce((a, b) => Math.min(a, b), Infinity);
  const above = least > 0 ? sum(values.map((value) => Math.log(value / least))) : 0;
  // Where a value is 0 or below there are no logarithms, and neutral figures stand in. The fall is
  // the number of values less one, over the summed logarithms above the least: 1, 2 and 4 give 2 /
  // 2.08 = 0.96. If all values are equal that sum is 0, and 1 is used.
  return {
    ...centerAndSpread(values),
    logSpread: least > 0 ? logSpread([values]) : 1,
    withinGroups: least > 0 ? logSpread(groups) : 1,
    least,
    rate: least > 0 ? sum(rates) / rates.length : 0,
    fall: above > 0 ? (values.length - 1) / above : 1,
  };
});

/**
 * Adjusts the figures of the rows to the spec. A positive family whose given centre is −3 takes
 * the data's centre if that is above 0, and otherwise 1. Rates and spreads within groups count
 * only where groups have parameters of their own.
 */
function scaleOf(spec: Spec): Scale {
  const own = figuresOf(spec.rows ?? []);
  const real = ['real', 'unit'].includes(fitFamilyEntry(spec.family).support);
  const center = spec.center ?? own.center;
  return {
    ...own,
    // Families above 0 take logarithms of the typical value.
    center: real || center > 0 ? center : own.center > 0 ? own.center : 1,
    spread: spec.spread > 0 ? spec.spread : own.spread,
    rate: spec.pooling === 'perGroup' ? own.rate : 0,
    withinGroups: spec.pooling === 'perGroup' ? own.withinGroups : own.logSpread,
    r: spec.family === 'negbinr' ? positive(spec.r ?? 1, 'The known number of successes r') : 1,
  };
}

/**
 * Writes the groups' parameters and, where a prediction may need it, one for a new group. A fixed
 * prior is used as it stands; a learned one first writes the population's mean and spread, which
 * the laws after it name.
 */
function parametersOf(spec: Spec, network: NetworkWriter, groups: RowGroup<unknown>[]) {
  const { id, name, support, scale, prior } = familyOf(spec).parameter;
  if (!isLearned(spec)) {
    const law = priorLaw(spec.paramPrior || prior(scaleOf(spec)), name, support).text;
    return groupParameters(network, spec, groups, { name, id, law });
  }
  const standard = populationPriors(spec);
  const mean = network.numeric(
    { id: network.id('pop_mean'), name: 'Population mean' },
    priorLaw(spec.meanPrior || standard.mean, 'the population mean').text,
    { role: 'hyperparameter' },
  );
  const spread = network.numeric(
    { id: network.id('pop_sd'), name: 'Spread between groups' },
    priorLaw(spec.spreadPrior || standard.spread, 'the spread between groups', 'positive').text,
    { role: 'hyperparameter' },
  );
  if (scale === 'real')
    return groupParameters(network, spec, groups, { name, id, law: `Normal(${mean}, ${spread}^2)` });
  // The population's mean and spread are on logarithms here, so the mean node is not on the scale
  // of the values.
  if (scale === 'log')
    return groupParameters(network, spec, groups, { name, id, law: `LogNormal(${mean}, ${spread})` });
  // Two nodes for each probability: normal log odds, and the expit of them, which always lies
  // between 0 and 1. The data's laws use the second.
  const add = (own: string, group: string) => {
    const text = { id: network.id(`logit_${own}`), name: groupLabel(`Log odds of ${name}`, group) };
    const odds = network.numeric(text, `Normal(${mean}, ${spread}^2)`, { role: 'transform', working: true });
    return network.numeric(
      { id: network.id(own), name: groupLabel(name, group) },
      `Arithmetic(expit(${odds}))`,
      {
        role: 'parameter',
      },
    );
  };
  if (spec.pooling !== 'perGroup') return { nodes: [add(id, '')] };
  // The new group gets log odds of its own from the same population, and only if a prediction is
  // asked for.
  return {
    nodes: groups.map((group) => add(`${id}_${group.id}`, group.name)),
    fresh: spec.predict && add(`${id}_new`, NEW_GROUP),
  };
}

/** On the scale on which the groups' parameters are normal. */
function populationPriors(spec: Spec) {
  const { scale, prior, between } = familyOf(spec).parameter;
  const data = scaleOf(spec);
  // A real parameter's own prior serves for the population's mean, since both are on the same
  // scale.
  if (scale === 'real') return { mean: prior(data), spread: between?.(data) ?? 'Uniform(0.0, 3.0)' };
  // A variance of 4 puts two standard deviations at log odds of ±4, which are probabilities of
  // about 0.02 and 0.98.
  if (scale === 'logit') return { mean: 'Normal(0, 4)', spread: 'Uniform(0.0, 3.0)' };
  // The parameter's prior is on the values' scale, so its median is carried over to logarithms.
  // For Poisson counts with a centre of 10 the median is 6.93, and the mean's prior becomes
  // Normal(1.93607, 4).
  const middle = priorLaw(prior(data), 'the parameter').quantile(0.5);
  return { mean: `Normal(${logarithm(middle)}, 4)`, spread: 'Uniform(0.0, 3.0)' };
}

/** More of them than of other figures: a spread may be small beside it. */
function logarithm(value: number) {
  // An error here is multiplied by the value itself: log 5000 cut to 8.517 is off by about 1 on
  // the values' scale, while 8.51719 is off by less than 0.02.
  return Number(Math.log(value).toPrecision(6));
}

/** Priors need few digits. */
function short(value: number) {
  // Turning the text back into a number removes the exponent that rounding may leave: 123456
  // becomes “1.235e+5” and then 123500.
  return Number(value.toPrecision(4));
}
