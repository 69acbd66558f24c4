import type { DistributionFitSpec } from '../../../common/document/learningTypes';
import {
  centerAndSpread,
  FIT_FAMILIES,
  type FitFamilyValue,
  fitFamilyEntry,
  SUPPORT_PHRASES,
  valuesFitSupport,
} from '../../../common/learning/fitFamilies';
import { NEW_GROUP } from '../../../common/learning/groupIds';
import { isHeld } from '../../../common/learning/heldRows';
import type { Alternative, PriorSlot } from '../../../common/routes/learningRouteTypes';
import { Refusal } from '../../work/refusal';
import { lawLikelihood, maximumFit } from '../maximumLikelihood';
import type { NetworkWriter } from '../networkWriter';
import { priorLaw, type Support } from '../priorLaws';
import { groupParameters, parameterOf } from './eventRate';
import {
  finite,
  fittedIds,
  groupLabel,
  groupsOf,
  isLearned,
  poolingAlternatives,
  positive,
  predictedParameter,
  type RowGroup,
  sum,
} from './groups';
import { heldPosterior, heldToken } from './heldValues';
import type { KindRules } from './kindRules';
import { mixtureClassical, mixtureLaw } from './mixtureFit';
import { buildMixture, mixturePosterior, mixturePriors } from './normalMixture';

type Spec = DistributionFitSpec;
type PriorKey = 'paramPrior' | 'nuisancePrior' | 'shapePrior' | 'meanPrior' | 'spreadPrior';

/** Values with a law of some family: each group has its typical value, and what shapes the law is shared. */
export const distributionFit: KindRules<Spec> = {
  build(spec, network) {
    if (isMixture(spec)) {
      buildMixture(spec, network);
      return;
    }
    const family = familyOf(spec);
    const groups = groupsOf(spec.rows);
    const values = spec.rows.map(({ value }) => finite(value, 'Each value'));
    if (!valuesFitSupport(spec.family, values)) {
      const { label, support } = fitFamilyEntry(spec.family);
      throw new Refusal(`${label} needs ${SUPPORT_PHRASES[support]}, and these values are not.`);
    }
    const data = scaleOf(spec);
    const shared = family.shared.map(({ id, name, key, prior, support }) =>
      network.numeric({ id: network.id(id), name }, priorLaw(spec[key] || prior(data), name, support).text, {
        role: 'parameter',
      }),
    );
    const { nodes, fresh } = parametersOf(spec, network, groups);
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
    const slot = (key: PriorKey, node: string, label: string, standard: string): PriorSlot => {
      const value = spec[key] || standard;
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

  hasPosterior: (spec) => isMixture(spec) || isHeld(spec),
  posterior: (spec, random, stop, ...others) =>
    isMixture(spec)
      ? mixturePosterior(spec, random, stop, ...others)
      : heldPosterior(spec, distributionFit, stop),

  classical(spec, stop) {
    if (isMixture(spec)) return mixtureClassical(spec, stop);
    const { parameter, shared, law } = familyOf(spec);
    const data = scaleOf(spec);
    const groups = spec.pooling === 'perGroup' ? groupsOf(spec.rows) : [{ id: '', rows: spec.rows ?? [] }];
    if (!groups[0].rows.length) throw new Refusal('There are no values yet.');
    const middle = (prior: string) => priorLaw(prior, 'the parameter').quantile(0.5);
    const own = groups.map(({ id }) => ({
      id: [parameter.id, id].filter(Boolean).join('_'),
      support: parameter.support,
      start: middle(parameter.prior(data)),
    }));
    const others = shared.map(({ id, support, prior }) => ({
      id,
      support,
      start: id === 'sigma' ? data.spread : id === 'xi' ? 0.1 : Math.min(2, middle(prior(data))),
    }));
    const names = shared.map((_, i) => `shared${i}`);
    const text = law('own', names, data);
    const values = groups.map(({ rows }) => ({ values: rows.map(({ value }) => value) }));
    return maximumFit(
      [...own, ...others],
      (found) => {
        const scope = Object.fromEntries(names.map((name, i) => [name, found[own.length + i]]));
        return sum(values.map((each, i) => lawLikelihood(text, { ...scope, own: found[i] }, each)));
      },
      spec.rows.length,
    );
  },

  fittedLaws(spec, estimate) {
    if (isMixture(spec)) return [mixtureLaw(spec, estimate)];
    const { parameter, shared, law } = familyOf(spec);
    const { groups, ids } = fittedIds(spec, parameter.id, spec.rows);
    const others = shared.map(({ id }) => `${estimate(id)}`);
    const laws = ids.map((id) => law(`${estimate(id)}`, others, scaleOf(spec)));
    return [{ id: 'value', name: 'Value', type: typeOf(spec), groups, laws }];
  },

  alternatives: (spec) => [
    ...poolingAlternatives(
      spec,
      spec.rows,
      ({ paramPrior: _, meanPrior: __, spreadPrior: ___, ...other }) => other,
    ),
    ...FIT_FAMILIES.filter(
      ({ value, support }) =>
        value !== spec.family &&
        (FAMILIES[value] || value === 'normalmix') &&
        value !== 'negbinr' &&
        // Counts are fitted as counts: no law of measured values is a rival, and each would take minutes.
        (typeOf(spec) === 'ContinuousInterval' || support.startsWith('count')) &&
        valuesFitSupport(
          value,
          spec.rows.map((row) => row.value),
        ),
    ).map(({ value, label, what }): Alternative => {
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

/** Classes take the place of groups. */
const MIXED = { classes: 2, spreads: 'shared', pooling: 'shared', priorTreatment: 'fixed' } as const;

/** Where the data lie. */
interface Scale {
  center: number;
  spread: number;
  least: number;
  r: number;
}

interface Family {
  text: string;
  /** A group's own parameter. `scale`: on which its population is normal. */
  parameter: {
    id: string;
    name: string;
    support: Support;
    scale: 'real' | 'log' | 'logit';
    prior(data: Scale): string;
  };
  shared: { id: string; name: string; key: PriorKey; support: Support; prior(data: Scale): string }[];
  /** The law that the parameter's prior must have for a closed form. */
  conjugate?: string;
  law(parameter: string, shared: string[], data: Scale): string;
}

const place = (name: string): Family['parameter'] => ({
  id: 'mu',
  name,
  support: 'real',
  scale: 'real',
  prior: ({ center, spread }) => `Normal(${center}, ${short((10 * spread) ** 2)})`,
});
const width: Family['shared'][number] = {
  id: 'sigma',
  name: 'Spread (σ)',
  key: 'nuisancePrior',
  support: 'positive',
  prior: ({ spread }) => `Uniform(0.0, ${short(10 * spread)})`,
};
const typical: Family['parameter'] = {
  id: 'eta',
  name: 'Typical value (η)',
  support: 'positive',
  scale: 'log',
  prior: ({ center }) => `LogNormal(${short(Math.log(center))}, 2)`,
};
const shape: Family['shared'][number] = {
  id: 'k',
  name: 'Shape (k)',
  key: 'shapePrior',
  support: 'positive',
  prior: () => 'Uniform(0.1, 20.0)',
};
const tail: Family['shared'][number] = {
  id: 'xi',
  name: 'Tail shape (ξ)',
  key: 'shapePrior',
  support: 'real',
  prior: () => 'TNormal(0, 0.09, -0.5, 1)',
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
  prior: ({ center }) => `Gamma(1, ${center})`,
};

/** A family without a row cannot be learned. */
const FAMILIES: Partial<Record<FitFamilyValue, Family>> = {
  normal: located('Normal', ([sigma]) => `${sigma}^2`, 'Mean (μ)'),
  logistic: located('Logistic', ([sigma]) => sigma),
  cauchy: located('Cauchy', ([sigma]) => sigma),
  laplace: located('Laplace', ([sigma]) => sigma),
  gumbel: located('GEV', ([sigma]) => `${sigma}, 0`),
  gev: { ...located('GEV', ([sigma, xi]) => `${sigma}, ${xi}`), shared: [width, tail] },
  lognormal: {
    text: 'ln y ~ Normal(μ, σ²)',
    parameter: { ...place('Log mean (μ)'), prior: ({ center }) => `Normal(${short(Math.log(center))}, 25)` },
    shared: [{ ...width, prior: () => 'Uniform(0.0, 5.0)' }],
    law: (mu, [sigma]) => `LogNormal(${mu}, ${sigma})`,
  },
  gamma: {
    text: 'y ~ Gamma(k, η/k), mean η',
    parameter: typical,
    shared: [shape],
    law: (eta, [k]) => `Gamma(${k}, ${eta} / ${k})`,
  },
  weibull: {
    text: 'y ~ Weibull(k, η)',
    parameter: typical,
    shared: [shape],
    law: (eta, [k]) => `Weibull(${k}, ${eta})`,
  },
  exponential: {
    text: 'y ~ Exponential(rate)',
    parameter: {
      id: 'rate',
      name: 'Rate',
      support: 'positive',
      scale: 'log',
      prior: ({ center }) => `Gamma(1, ${short(1 / center)})`,
    },
    shared: [],
    conjugate: 'Gamma',
    law: (rate) => `Exponential(${rate})`,
  },
  gpd: {
    text: 'y − u ~ GeneralisedPareto(σ, ξ), u the smallest value',
    parameter: {
      id: 'sigma',
      name: 'Scale (σ)',
      support: 'positive',
      scale: 'log',
      prior: ({ spread }) => `LogNormal(${short(Math.log(spread))}, 2)`,
    },
    shared: [tail],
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
    parameter: {
      id: 'alpha',
      name: 'Tail index (α)',
      support: 'positive',
      scale: 'log',
      prior: () => 'Gamma(1, 2)',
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

function familyOf({ family }: Spec): Family {
  const { value, label } = fitFamilyEntry(family);
  const found = FAMILIES[value];
  if (found) return found;
  throw new Refusal(`This engine cannot learn the family “${label}” yet. Choose another one.`);
}

function typeOf({ family }: Spec) {
  return fitFamilyEntry(family).support.startsWith('count') ? 'IntegerInterval' : 'ContinuousInterval';
}

function scaleOf(spec: Spec): Scale {
  const values = (spec.rows ?? []).map(({ value }) => value);
  const own = centerAndSpread(values);
  const real = ['real', 'unit'].includes(fitFamilyEntry(spec.family).support);
  const center = spec.center ?? own.center;
  return {
    // Families above 0 take logarithms of the typical value.
    center: real || center > 0 ? center : own.center > 0 ? own.center : 1,
    spread: spec.spread > 0 ? spec.spread : own.spread,
    least: values.reduce((least, value) => Math.min(least, value), Infinity),
    r: spec.family === 'negbinr' ? positive(spec.r ?? 1, 'The known number of successes r') : 1,
  };
}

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
  if (scale === 'log')
    return groupParameters(network, spec, groups, { name, id, law: `LogNormal(${mean}, ${spread})` });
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
  return {
    nodes: groups.map((group) => add(`${id}_${group.id}`, group.name)),
    fresh: spec.predict && add(`${id}_new`, NEW_GROUP),
  };
}

/** On the scale on which the groups' parameters are normal. */
function populationPriors(spec: Spec) {
  const { scale, prior } = familyOf(spec).parameter;
  const data = scaleOf(spec);
  if (scale === 'real') return { mean: prior(data), spread: `Uniform(0.0, ${short(10 * data.spread)})` };
  if (scale === 'logit') return { mean: 'Normal(0, 4)', spread: 'Uniform(0.0, 3.0)' };
  const middle = priorLaw(prior(data), 'the parameter').quantile(0.5);
  return { mean: `Normal(${short(Math.log(middle))}, 4)`, spread: 'Uniform(0.0, 3.0)' };
}

/** Priors need few digits. */
function short(value: number) {
  return Number(value.toPrecision(4));
}
