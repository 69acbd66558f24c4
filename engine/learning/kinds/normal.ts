/*
 * Turns averages of groups, and where needed the spread within them, into nodes of a network, and
 * also gives their closed-form classical estimates. The value of withinVar picks one of two paths:
 * estimates with given standard errors, or raw values whose spread is a parameter too. On the
 * second path the values enter as a mean for each group plus a scatter whenever isSummed allows
 * it, and layoutTerm then has to make up the difference in density. The builder, the priors text,
 * the fitted laws and the classical fit each read the specification afresh, so a change to the
 * model has to be made in all of them.
 */
import type { NormalSpec, TypicalSpread } from '../../../common/document/learningTypes';
import { regularizedBetaI } from '../../../common/laws/incompleteFunctions';
import { studentQuantile } from '../../../common/laws/inverseFunctions';
import { logGamma } from '../../../common/laws/specialFunctions';
import { NEW_GROUP } from '../../../common/learning/groupIds';
import type { ClassicalFitRecord, ClassicalTerm } from '../../../common/routes/learningRouteTypes';
import { Refusal } from '../../work/refusal';
import type { NetworkWriter } from '../networkWriter';
import { digits } from '../normalChain';
import { priorLaw } from '../priorLaws';
import { groupParameters, parameterOf } from './eventRate';
import type { KindRules } from './kindRules';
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

type Row = NormalSpec['rows'][number];

/** Averages of groups, from estimates with standard errors or from single values whose spread is learned too. */
export const normal: KindRules<NormalSpec> = {
  // Parameters are written before the data, because each law is text that holds the ids of the
  // nodes it depends on. The call to meanPriorOf is an argument of groupParameters, so any
  // population nodes come before the group means.
  build(spec, network) {
    const name = spec.parameter?.trim() || 'theta';
    const groups = groupsOf(spec);
    const known = isKnown(spec);
    // Read once for the unknown-spread path and kept in the order of the groups, so that index i
    // means the same group in sizes, nodes and sigma.
    const sizes = known ? [] : groups.map((group) => valuesOf(group));
    const { nodes, fresh } = groupParameters(network, spec, groups, {
      name,
      id: name,
      law: meanPriorOf(spec, network),
    });
    const sigma = known ? undefined : withinSpread(spec, network, groups);
    groups.forEach((group, i) => {
      const theta = parameterOf(nodes, i);
      if (known) {
        addEstimates(network, group, theta);
        return;
      }
      // The sigma nodes exist on this path, since withinSpread ran for the same value of known
      // that was tested above.
      const spread = parameterOf(sigma!.nodes, i);
      if (isSummed(spec)) {
        const { length } = sizes[i];
        const text = {
          id: network.id(`ybar_${group.id}`),
          name: groupLabel('Mean of the values', group.name),
        };
        // The mean of n values varies with σ²/n around θ. The values 1 and 3 become one
        // observation of 2 with variance σ²/2.
        network.data(text, `Normal(${theta}, ${spread}^2 / ${length})`, sum(sizes[i]) / length);
      } else {
        sizes[i].forEach((value, row) => {
          const text = {
            id: network.id(`y_${group.id}_${row + 1}`),
            name: groupLabel(`Value ${row + 1}`, group.name),
          };
          network.data(text, `Normal(${theta}, ${spread}^2)`, value);
        });
      }
    });
    // The group means above say nothing of how far the values lie from them, so σ would lose that
    // evidence without these nodes. Squares around a sample mean follow Gamma(freedom/2, 2σ²): the
    // values 1 and 3 give squares 2 with freedom 1, observed under Gamma(0.5, 2σ²). If every group
    // has a single value, the list is empty and no scatter node is written.
    if (!known && isSummed(spec)) {
      scattersOf(spec).forEach(({ group, squares, freedom }) => {
        // An entry without a group is the scatter of all groups together, which belongs to the one
        // common spread at index 0.
        const at = group ? groups.findIndex(({ id }) => id === group.id) : 0;
        network.data(
          {
            id: network.id(group ? `ss_${group.id}` : 'ss'),
            name: groupLabel('Scatter of the values', group?.name ?? ''),
          },
          `Gamma(${freedom / 2}, 2 * ${parameterOf(sigma!.nodes, at)}^2)`,
          squares,
        );
      });
    }
    if (!spec.predict) return;
    // The list holds a second entry only when σ is learned, so spread is used only after the test
    // of known below.
    const [theta, spread] = predictedParameter(network, spec.predict, groups, [
      { name, id: name, nodes, fresh },
      ...(sigma ? [{ name: 'Spread within groups (σ)', id: 'sigma', ...sigma }] : []),
    ]);
    const text = { id: network.id('y_pred'), name: 'Measurement (new case)' };
    if (!known) {
      network.numeric(text, `Normal(${theta}, ${spread}^2)`, { role: 'prediction' });
      return;
    }
    // A given input takes precedence over the number in se; a missing or negative se becomes 0.
    const se = network.input(
      { id: network.id('se_pred'), name: 'Standard error (new case)' },
      spec.predict.input ?? Math.max(0, spec.predict.se ?? 0),
    );
    // An error of 0 predicts the true value, for which a Normal law has no form.
    const error = network.numeric(
      { id: network.id('z_pred'), name: 'Error in standard errors' },
      'Normal(0, 1)',
      {
        role: 'transform',
        working: true,
      },
    );
    network.numeric(text, `Arithmetic(${theta} + ${se} * ${error})`, { role: 'prediction' });
  },

  // Text for the reader only: the laws that take effect are built by meanPriorOf and spreadNode,
  // and these lines have to be kept in step with them. The lines for μ and τ appear only for
  // learned pooling, the one for σ only for raw values.
  priors(spec) {
    const learned = isLearned(spec);
    return {
      model: [
        isKnown(spec) ? 'ȳ_g ~ Normal(θ_g, se_g²)' : 'y ~ Normal(θ_g, σ²)',
        learned ? 'θ_g ~ Normal(μ, τ²)' : `θ ~ Normal(${spec.mean}, ${spec.betweenSd}²)`,
        ...(learned
          ? [`mu ~ ${spec.meanPrior}`, spreadText('tau', spec, spec.betweenSpread, spec.betweenSdPrior)]
          : []),
        ...(isKnown(spec) ? [] : [spreadText('sigma', spec, spec.sigmaSpread, spec.sigmaPrior)]),
      ],
      slots: [],
    };
  },

  // With one common spread a single value is no concern, as the other groups inform σ; the message
  // is therefore kept to a spread for each group.
  checks(spec) {
    const rows = spec.rows ?? [];
    const single = isKnown(spec) ? [] : rows.filter(({ values }) => values?.length === 1);
    return spec.withinVar === 'perGroup' && single.length
      ? [
          `${single.map(({ group }) => `\`${group || 'all'}\``).join(', ')}: one value says nothing about a spread, so the prior decides it.`,
        ]
      : [];
  },

  data: ({ rows = [] }) =>
    rows.map(({ group, estimate, se, values }) => [group, ...(values ?? [estimate, se])]),

  // Log of the factor between the density of the single values and that of their means and
  // scatters, so that both layouts give the same total likelihood. Each mean contributes -½ ln n,
  // and each scatter S with freedom v contributes ln Γ(v/2) - (v/2) ln π + (1 - v/2) ln S. No
  // parameter occurs in it, so it shifts the likelihood without moving the estimates. The
  // logarithm of S is finite because isSummed demands squares above 0.
  layoutTerm(spec) {
    if (isKnown(spec) || !isSummed(spec)) return 0;
    const means = sum(groupsOf(spec).map((group) => -0.5 * Math.log(valuesOf(group).length)));
    const scatters = scattersOf(spec).map(
      ({ squares, freedom }) =>
        logGamma(freedom / 2) - (freedom / 2) * Math.log(Math.PI) + (1 - freedom / 2) * Math.log(squares),
    );
    return means + sum(scatters);
  },

  classical,

  fittedLaws(spec, estimate, error) {
    const { ids, ...groups } = fittedIds(spec, 'theta', ({ values }) => values?.length ?? 1);
    if (isKnown(spec)) {
      // With given errors the law describes the average itself, so its variance is the squared
      // error of the estimate.
      const laws = ids.map((id) => `Normal(${estimate(id)}, ${digits(error(id) ** 2)})`);
      return [{ id: 'average', name: 'Average', ...groups, laws }];
    }
    // Pooling is overridden here because the spreads stay separate for each group even where the
    // averages are learned together. The ids then line up by index with those of the averages.
    const spreads =
      spec.withinVar === 'common' ? undefined : fittedIds({ ...spec, pooling: 'perGroup' }, 'sigma').ids;
    // Several spreads around a single average cannot be paired one to one with its id, so the
    // request is refused before the laws are built.
    if (spreads && isShared(spec))
      throw new Refusal('One average with a spread for each group has no such form.');
    // These describe a single value: both the average and σ are put in at their estimates, and the
    // uncertainty of the average is not added.
    const laws = ids.map(
      (id, i) => `Normal(${estimate(id)}, ${digits(estimate(spreads?.[i] ?? 'sigma') ** 2)})`,
    );
    return [{ id: 'value', name: 'Value', ...groups, laws }];
  },

  // An alternative with learned pooling brings in a spread between groups, so it is given a form
  // for that spread unless it already has one.
  alternatives: (spec) =>
    poolingAlternatives('normal', spec, (other) => ({
      ...other,
      ...(isLearned(other) && { spreadForm: other.spreadForm ?? 'precision' }),
    })),
};

/**
 * Any other setting, a missing one included, counts as estimates with given errors.
 */
function isKnown({ withinVar }: NormalSpec) {
  return withinVar !== 'common' && withinVar !== 'perGroup';
}

/** The values stand in the network as means and scatter, not one by one. Without any scatter there is no such form. */
function isSummed(spec: NormalSpec) {
  // For separate spreads each group with two or more values needs some scatter of its own; for a
  // common spread the total is enough. Groups of one value each leave an empty list, which passes.
  return spec.compact !== false && scattersOf(spec).every(({ squares }) => squares > 0);
}

/**
 * Joins the values of all rows of a group in their order. An empty group is refused here, which
 * lets callers divide by the length.
 */
function valuesOf({ name, rows }: RowGroup<Row>): number[] {
  const whose = name ? `“${name}”` : 'the data';
  const values = rows
    .flatMap(({ values = [] }) => values)
    .map((value) => finite(value, `Each value of ${whose}`));
  if (!values.length) throw new Refusal(`There are no values in ${whose}.`);
  return values;
}

/** Squares around each group's mean: by group, or all together where they have one spread. */
function scattersOf(spec: NormalSpec): { group?: RowGroup<Row>; squares: number; freedom: number }[] {
  // Groups 1, 3 and 4, 4, 7 have means 2 and 5, squares 2 and 6, and freedoms 1 and 2. A common
  // spread sums these to squares 8 with freedom 3.
  const own = groupsOf(spec).map((group) => {
    const values = valuesOf(group);
    const mean = sum(values) / values.length;
    return { group, squares: sum(values.map((value) => (value - mean) ** 2)), freedom: values.length - 1 };
  });
  // A single value has freedom 0, for which the Gamma law of the scatter has no shape, so such
  // groups are left out.
  const several = own.filter(({ freedom }) => freedom > 0);
  if (spec.withinVar === 'perGroup' || !several.length) return several;
  return [
    { squares: sum(several.map((each) => each.squares)), freedom: sum(several.map((each) => each.freedom)) },
  ];
}

/**
 * Every row becomes an observation of its own around the same θ, not an average of the rows. Row
 * numbers enter the ids only when a group has several rows, which keeps the ids distinct.
 */
function addEstimates(network: NetworkWriter, { name, id, rows }: RowGroup<Row>, theta: string) {
  rows.forEach(({ estimate, se }, row) => {
    const whose = name ? `“${name}”` : 'the data';
    const error = positive(se, `The standard error of ${whose}`);
    network.data(
      {
        id: network.id(rows.length > 1 ? `ybar_${id}_${row + 1}` : `ybar_${id}`),
        name: groupLabel('Estimate', name),
      },
      `Normal(${theta}, ${error ** 2})`,
      finite(estimate, `The estimate of ${whose}`),
    );
  });
}

/**
 * Normal laws here take a variance, so standard deviations are squared. Learned pooling adds nodes
 * for μ and τ to the network as a side effect, so this must be called once for each build.
 */
function meanPriorOf(spec: NormalSpec, network: NetworkWriter): string {
  if (!isLearned(spec))
    return `Normal(${finite(spec.mean, 'The population mean')}, ${positive(spec.betweenSd, 'The spread between groups') ** 2})`;
  const mu = network.numeric(
    { id: network.id('mu'), name: 'Population mean (μ)' },
    priorLaw(spec.meanPrior, 'the population mean').text,
    { role: 'hyperparameter' },
  );
  const tau = spreadNode(network, spec, {
    id: 'tau',
    name: 'Spread between groups (τ)',
    typical: spec.betweenSpread,
    law: spec.betweenSdPrior,
    role: 'hyperparameter',
  });
  return `Normal(${mu}, ${tau}^2)`;
}

/** σ of the values within groups: one for all, or one for each group. */
function withinSpread(
  spec: NormalSpec,
  network: NetworkWriter,
  groups: RowGroup<Row>[],
): { nodes: string[]; fresh?: string } {
  const add = (id: string, group: string) =>
    spreadNode(network, spec, {
      id,
      name: groupLabel('Spread within groups (σ)', group),
      typical: spec.sigmaSpread,
      law: spec.sigmaPrior,
      role: 'parameter',
    });
  if (spec.withinVar === 'common') return { nodes: [add('sigma', '')] };
  // A new group cannot borrow the spread of a known one, so a prediction gets a further node under
  // the same prior.
  return {
    nodes: groups.map(({ id, name }) => add(`sigma_${id}`, name)),
    fresh: spec.predict && add('sigma_new', NEW_GROUP),
  };
}

/** A standard deviation by its own law, or by a typical size and how many observations that is worth. */
export function spreadNode(
  network: NetworkWriter,
  { spreadForm }: { spreadForm?: 'precision' | 'sd' },
  {
    id,
    name,
    typical,
    law,
    role,
  }: { id: string; name: string; typical?: TypicalSpread; law?: string; role: string },
): string {
  // A law is used when the form is 'sd', or when no typical size competes with it. Otherwise the
  // typical size decides, and a missing size or worth counts as 1.
  if (spreadForm === 'sd' || (!typical && law))
    return network.numeric({ id: network.id(id), name }, priorLaw(law, name, 'positive').text, { role });
  const size = positive(typical?.typical ?? 1, `The typical size of ${name}`);
  const weight = positive(typical?.weight ?? 1, `The worth of ${name}`);
  // The Gamma law on 1/σ² has mean 1/size², and its worth acts like degrees of freedom. A typical
  // size of 2 worth 4 gives Gamma(2, 0.125), whose mean is 0.25 = 1/2².
  const precision = network.numeric(
    { id: network.id(`precision_${id}`), name: `1 / ${name}²` },
    `Gamma(${weight / 2}, ${2 / (weight * size ** 2)})`,
    { role: 'transform', working: true },
  );
  return network.numeric({ id: network.id(id), name }, `Arithmetic(1 / sqrt(${precision}))`, { role });
}

function spreadText(id: string, { spreadForm }: NormalSpec, typical?: TypicalSpread, law?: string) {
  if (spreadForm === 'sd') return `${id} ~ ${law ?? ''}`;
  const { typical: size = 1, weight = 1 } = typical ?? {};
  return `1/${id}² ~ Gamma, typical ${id} ${size}, worth ${weight} ${weight === 1 ? 'observation' : 'observations'}`;
}

/**
 * The 0.975 quantile of the standard normal law, for two-sided 95% intervals: an estimate of 10
 * with error 2 gives about 6.08 to 13.92.
 */
const Z = 1.959963984540054;

/**
 * Given errors lead to weighted averages with normal intervals, raw values to least squares with
 * Student intervals. The ids of the terms follow the names of the network's nodes, so that both
 * fits can be set side by side.
 */
function classical(spec: NormalSpec): ClassicalFitRecord {
  const name = spec.parameter?.trim() || 'theta';
  const groups = groupsOf(spec);
  const term = (id: string, estimate: number, se: number, quantile = Z, ciMethod = 'Wald'): ClassicalTerm => {
    return {
      id,
      node: id,
      estimate,
      se,
      ci95: [estimate - quantile * se, estimate + quantile * se],
      ciMethod,
    };
  };
  if (isKnown(spec)) {
    const { averages, population } = knownAverages(spec);
    if (isShared(spec)) {
      const [{ estimate, se }] = averages;
      return { method: 'inverse-variance weights', failures: [], terms: [term(name, estimate, se)] };
    }
    // Both lists come from groupsOf in the same order, so the index pairs each average with its
    // group.
    const terms = averages.map(({ estimate, se }, i) => term(`${name}_${groups[i].id}`, estimate, se));
    if (!population) return { method: 'the estimates as given', failures: [], terms };
    const { mu, se, tau } = population;
    return {
      method: 'random effects, maximum likelihood',
      failures: [],
      terms: [...terms, term('mu', mu, se), { id: 'tau', node: 'tau', estimate: tau }],
    };
  }
  const samples = groups.map((group) => ({ id: group.id, values: valuesOf(group) }));
  const all = samples.flatMap(({ values }) => values);
  const means = samples.map(({ values }) => sum(values) / values.length);
  // Squares around the group means, against total below around the grand mean. For 1, 3 and 4, 4,
  // 7 they are 8 and 18.8, with freedom 3.
  const within = sum(samples.map(({ values }, i) => sum(values.map((value) => (value - means[i]) ** 2))));
  const freedom = all.length - samples.length;
  const grand = sum(all) / all.length;
  const total = sum(all.map((value) => (value - grand) ** 2));
  const t = (df: number) => studentQuantile(df, 0.975);
  if (all.length < 2) throw new Refusal('One value has no spread: a classical estimate needs two or more.');
  if (isShared(spec)) {
    const sd = Math.sqrt(total / (all.length - 1));
    const mean = term(name, grand, sd / Math.sqrt(all.length), t(all.length - 1), 't');
    return {
      method: 'least squares',
      failures: [],
      terms: [mean, ...(spec.withinVar === 'common' ? [{ id: 'sigma', node: 'sigma', estimate: sd }] : [])],
    };
  }
  if (freedom < 1) throw new Refusal('A classical estimate needs a group with two values or more.');
  const common = Math.sqrt(within / freedom);
  const terms = samples.flatMap(({ id, values }, i) => {
    // The floor of 1 avoids 0/0 for a single value. Such a group borrows the common spread for its
    // error, or with separate spreads reports its mean without an error.
    const own = sum(values.map((value) => (value - means[i]) ** 2)) / Math.max(1, values.length - 1);
    if (spec.withinVar === 'common')
      return [term(`${name}_${id}`, means[i], common / Math.sqrt(values.length), t(freedom), 't')];
    if (values.length < 2) return [{ id: `${name}_${id}`, node: `${name}_${id}`, estimate: means[i] }];
    return [
      term(`${name}_${id}`, means[i], Math.sqrt(own / values.length), t(values.length - 1), 't'),
      { id: `sigma_${id}`, node: `sigma_${id}`, estimate: Math.sqrt(own) },
    ];
  });
  const between = samples.length - 1;
  // In the same example F = (10.8 / 1) / (8 / 3) = 4.05. One group or no scatter within makes this
  // a division by 0, so it is reported only behind the two tests below.
  const f = (total - within) / between / (within / freedom);
  return {
    method: 'least squares',
    failures: [],
    terms: [
      ...terms,
      ...(spec.withinVar === 'common' ? [{ id: 'sigma', node: 'sigma', estimate: common }] : []),
    ],
    fitStats: {
      nUsed: all.length,
      ...(between > 0 &&
        within > 0 && {
          anova: 'one-way',
          anovaF: f,
          anovaDfBetween: between,
          anovaDfWithin: freedom,
          anovaP: regularizedBetaI(freedom / 2, between / 2, freedom / (freedom + between * f)),
        }),
    },
  };
}

/**
 * Weights are 1/se², so each se must be above 0. Estimates 10 and 16 with errors 1 and 2 weigh 1
 * and 0.25, giving 11.2 with error 0.894.
 */
function pooled(rows: Row[]) {
  const weights = rows.map(({ se }) => 1 / se ** 2);
  const all = sum(weights);
  return {
    estimate: sum(rows.map(({ estimate }, i) => weights[i] * estimate)) / all,
    se: 1 / Math.sqrt(all),
  };
}

/** Of estimates with known errors: one for all or one for each group, drawn to their population where it is learned. */
function knownAverages(spec: NormalSpec) {
  const averages = isShared(spec) ? [pooled(spec.rows)] : groupsOf(spec).map(({ rows }) => pooled(rows));
  if (isShared(spec) || !isLearned(spec)) return { averages };
  const population = randomEffects(averages);
  const { mu, tau } = population;
  return {
    population,
    averages: averages.map(({ estimate, se }) => {
      // The share of its own estimate that a group keeps. With τ = 2, se = 2 and μ = 10, an
      // estimate of 16 keeps half and moves to 13. With τ = 0 every group falls on μ.
      const own = tau ** 2 / (tau ** 2 + se ** 2);
      return {
        estimate: mu + own * (estimate - mu),
        se: Math.sqrt(own * se ** 2 + ((1 - own) * population.se) ** 2),
      };
    }),
  };
}

/** The spread between groups that makes their estimates most likely, found by golden sections on its logarithm. */
function randomEffects(groups: { estimate: number; se: number }[]) {
  // For a given τ the best μ is the weighted average, so only τ has to be searched. The fit is the
  // log-likelihood without its constant.
  const at = (tau: number) => {
    const weights = groups.map(({ se }) => 1 / (se ** 2 + tau ** 2));
    const all = sum(weights);
    const mu = sum(groups.map(({ estimate }, i) => weights[i] * estimate)) / all;
    const missed = sum(groups.map(({ estimate }, i) => weights[i] * (estimate - mu) ** 2));
    return { mu, se: 1 / Math.sqrt(all), fit: sum(weights.map(Math.log)) / 2 - missed / 2 };
  };
  const estimates = groups.map(({ estimate }) => estimate);
  // Equal estimates have range 0, and a width of 1 then keeps the interval from being empty.
  const widest = Math.max(...estimates) - Math.min(...estimates) || 1;
  let [low, high] = [0, widest];
  const ratio = (Math.sqrt(5) - 1) / 2;
  // Each step keeps about 0.618 of the interval, so 80 steps narrow it to the limit of double
  // precision. Ties move towards the smaller τ.
  for (let i = 0; i < 80; i++) {
    const [a, b] = [high - ratio * (high - low), low + ratio * (high - low)];
    if (at(a).fit >= at(b).fit) high = b;
    else low = a;
  }
  const found = (low + high) / 2;
  // The midpoint only comes near the lower end, so 0 is tried by itself and wins a tie.
  const tau = at(0).fit >= at(found).fit ? 0 : found;
  return { ...at(tau), tau };
}
