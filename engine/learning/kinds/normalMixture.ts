/*
 * Fits values to two to four normal classes whose membership is unknown. The builder writes
 * shares, means and spreads as network nodes together with one node for all the data, while
 * mixturePosterior supplies the joint prior and likelihood to soughtPosterior. Both take their
 * class count and laws from mixtureOf, and they must agree on the parameter names. The joint prior
 * is expressed through independent coordinates, from which the shares, the ordered means and the
 * spreads are worked out.
 */
import type { DistributionFitSpec } from '../../../common/document/learningTypes';
import type { PriorSlot } from '../../../common/routes/learningRouteTypes';
import { Refusal } from '../../work/refusal';
import { dataToken } from '../dataTokens';
import type { NetworkWriter } from '../networkWriter';
import { priorLaw } from '../priorLaws';
import { soughtPosterior } from '../soughtPosterior';
import type { KindRules } from './kindRules';
import { finite } from './rowGroups';

type Spec = DistributionFitSpec;

/** Values from several normal classes that nobody has told apart; their means are in order. */
export function buildMixture(spec: Spec, network: NetworkWriter): void {
  const { count, shared, laws } = mixtureOf(spec);
  const parameter = (id: string, name: string, law: string) =>
    network.numeric({ id: network.id(id), name }, law, { role: 'parameter' });
  const classes = Array.from({ length: count }, (_, k) => k + 1);
  // Beta(1, count - 1) is the law of a single share when all divisions among the classes are
  // equally likely.
  const weights = classes.map((k) =>
    parameter(`weight_${k}`, `Share of class ${k}`, `Beta(1, ${count - 1}, 0, 1)`),
  );
  const means = classes.map((k) => parameter(`mu_${k}`, `Mean of class ${k}`, laws.mean));
  const spreads = shared
    ? [parameter('sigma', 'Spread of the classes (σ)', laws.spread)]
    : classes.map((k) => parameter(`sigma_${k}`, `Spread of class ${k} (σ)`, laws.spread));
  const token = dataToken('distributionFit', spec, `${spec.rows.length} values`);
  network.numeric(
    { id: network.id('mixture'), name: 'All values' },
    `NormalMixture("${token}"${[...weights, ...means, ...spreads].map((id) => `, ${id}`).join('')})`,
    { role: 'regression', working: true },
  );
  if (!spec.predict) return;
  const [first, ...others] = weights;
  const chosen = network.states(
    { id: network.id('class_pred'), name: 'Class (new case)' },
    'Labelled',
    classes.map((k) => `class ${k}`),
    `MultinomialLogit(${others.map((id) => `ln(${id} / ${first})`).join(', ')})`,
    { role: 'switch', working: true },
  );
  network.partitioned(
    { id: network.id('y_pred'), name: 'Value (new case)' },
    [chosen],
    means.map((mean, k) => `Normal(${mean}, ${spreads[shared ? 0 : k]}^2)`),
    { role: 'prediction' },
  );
}

export function mixturePriors(spec: Spec): ReturnType<KindRules['priors']> {
  const { count, laws, standard } = mixtureOf(spec);
  // The default is the standard law, while the value is the law in force, which differs once the
  // user has set one.
  const slot = (key: string, node: string, label: string, value: string, own: string): PriorSlot => {
    return { key, node, label, default: own, value, form: 'free', exact: false };
  };
  return {
    model: [`y ~ one of ${count} Normal classes, their shares ~ Dirichlet(1)`],
    slots: [
      slot('paramPrior', 'mu_1', 'Mean of class 1 prior', laws.mean, standard.mean),
      // No node holds it.
      slot('gapPrior', 'gap', 'Gap between the means prior, above 0', laws.gap, standard.gap),
      slot('nuisancePrior', 'sigma', 'Spread (σ) prior', laws.spread, standard.spread),
    ],
  };
}

export const mixturePosterior: NonNullable<KindRules<Spec>['posterior']> = (spec, asked) => {
  const { count, shared, laws } = mixtureOf(spec);
  const values = Float64Array.from(spec.rows, ({ value }) => finite(value, 'Each value'));
  const [mean, gap, spread] = [
    priorLaw(laws.mean, 'the mean'),
    priorLaw(laws.gap, 'the gap between means', 'positive'),
    priorLaw(laws.spread, 'the spread', 'positive'),
  ].map(({ quantile }) => quantile);
  const spreads = shared ? 1 : count;
  // Turns one point into parameters. Its layout is count - 1 parts for the shares, the first mean,
  // count - 1 gaps, then one spread or one for each class; the quantiles below must keep this
  // order. For three classes, indices 0 and 1 are parts, 2 is the mean, 3 and 4 are gaps, and
  // spreads start at 5.
  const read = (own: ArrayLike<number>) => {
    // Each class takes its part of what those before it left, so that all shares are equally likely.
    let left = 1;
    const weights = Array.from({ length: count }, (_, k) => {
      // The last class takes all that is left, so the shares sum to 1. Parts 0.5 and 0.5 of three
      // classes give 0.5, 0.25 and 0.25.
      const part = k < count - 1 ? left * own[k] : left;
      left -= part;
      return part;
    });
    let at = 0;
    // A running sum: gaps come from a law above 0, so the means rise and the classes cannot swap
    // labels.
    const means = Array.from({ length: count }, (_, k) => (at += own[count - 1 + k]));
    const sigmas = Array.from({ length: count }, (_, k) => own[2 * count - 1 + (shared ? 0 : k)]);
    return { weights, means, sigmas };
  };
  return soughtPosterior(
    {
      model: `${count} Normal classes`,
      rows: values.length,
      quantiles: [
        // Beta(1, classes after it).
        ...Array.from(
          { length: count - 1 },
          (_, k) => (part: number) => 1 - (1 - part) ** (1 / (count - 1 - k)),
        ),
        mean,
        ...Array.from({ length: count - 1 }, () => gap),
        ...Array.from({ length: spreads }, () => spread),
      ],
      work: 12 * count * values.length,
      saddled: true,
      logLikelihood(own) {
        const { weights, means, sigmas } = read(own);
        // The factors that do not depend on the value are worked out once for each point, outside
        // the loop over the values.
        const scales = weights.map((weight, k) => weight / (sigmas[k] * Math.sqrt(2 * Math.PI)));
        let sum = 0;
        for (const value of values) {
          let density = 0;
          for (let k = 0; k < count; k++)
            density += scales[k] * Math.exp(-0.5 * ((value - means[k]) / sigmas[k]) ** 2);
          sum += Math.log(density);
        }
        return sum;
      },
      // The names must match the ids that buildMixture gives its nodes, including the plain sigma
      // of a shared spread.
      show(own, _random, put) {
        const { weights, means, sigmas } = read(own);
        weights.forEach((weight, k) => {
          put(`weight_${k + 1}`, weight);
          put(`mu_${k + 1}`, means[k]);
          if (!shared) put(`sigma_${k + 1}`, sigmas[k]);
        });
        if (shared) put('sigma', sigmas[0]);
      },
    },
    asked,
  );
};

/** The fewest values for each class. */
export const CLASS_VALUES = 3;

/** How many classes there are, and whether they share one spread. */
export function mixtureClasses({ classes = 2, spreads, rows = [] }: Spec): {
  count: number;
  shared: boolean;
} {
  // Rounds first and then clamps: 2.5 becomes 3, 1 becomes 2 and 7 becomes 4. The minimum of
  // values follows the clamped count, so 3 classes need 9.
  const count = Math.max(2, Math.min(4, Math.round(classes)));
  const least = CLASS_VALUES * count;
  if (rows.length < least) throw new Refusal(`${count} classes need at least ${least} values.`);
  return { count, shared: spreads !== 'perClass' };
}

/**
 * Standard laws scale with the center and spread of the specification. A spread of 2 gives a mean
 * variance of (10 * 2)² = 400, Exponential(0.5) for the gap and an upper limit of 10 for σ.
 */
function mixtureOf(spec: Spec) {
  const { center = 0, spread = 1 } = spec;
  const short = (value: number) => Number(value.toPrecision(4));
  const standard = {
    mean: `Normal(${center}, ${short((10 * spread) ** 2)})`,
    gap: `Exponential(${short(1 / spread)})`,
    spread: `Uniform(0.0, ${short(5 * spread)})`,
  };
  // An empty prior text falls back to the standard law, just like a missing one.
  const laws = {
    mean: priorLaw(spec.paramPrior || standard.mean, 'the mean').text,
    gap: priorLaw(spec.gapPrior || standard.gap, 'the gap between means', 'positive').text,
    spread: priorLaw(spec.nuisancePrior || standard.spread, 'the spread', 'positive').text,
  };
  return { ...mixtureClasses(spec), standard, laws };
}
