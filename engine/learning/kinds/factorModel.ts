/*
 * Explains correlated measurements by up to three hidden factors, with loadings on them and a
 * spread of its own for each variable. `tableOf` checks the spec and keeps the complete rows;
 * `likelihoodOf` turns these into a likelihood in units of each variable's standard deviation,
 * along with a starting place. The posterior and the classical fit both search from there and
 * multiply by the standard deviations to return to the original units. Throughout, values are
 * ordered with the loadings first, as `loadingsOf` lists them, then the own spreads.
 */
import { safeIdentifiers } from '../../../common/document/identifiers';
import type { MultivariateSpec } from '../../../common/document/learningTypes';
import { standardNormalCdf, standardNormalQuantile } from '../../../common/laws/standardNormal';
import type { Alternative } from '../../../common/routes/learningRouteTypes';
import { counted } from '../../../common/text/countTexts';
import { factorise, solveLower } from '../../numeric/linear';
import { deviationOf, meanOf } from '../../numeric/moments';
import { Refusal } from '../../work/refusal';
import { neverStop } from '../../work/stop';
import { waldTerm } from '../classicalTerms';
import { dataToken } from '../dataTokens';
import { highestLikelihood } from '../likelihoodSearch';
import { logDeterminantOf } from '../multivariate/wishart';
import { digits } from '../normalChain';
import { soughtPosterior } from '../soughtPosterior';
import { type FactorLoadings, likelyFactors } from './factorSearch';
import type { KindRules } from './kindRules';
import { leftOutNote, usedRows } from './rowGroups';

/**
 * With 3 factors, 15 variables already mean 42 loadings and 15 own spreads, 57 values to search.
 */
const MOST_VARIABLES = 15;
/** The rows that the prior of the means is worth. */
const PRIOR_WEIGHT = 0.01;

/** Measurements that go together because a few hidden factors are behind them. */
export const factorModel: KindRules<MultivariateSpec> = {
  build(spec, network) {
    // Refusals come from here, before any node is written.
    const { variables, ids, rows, factors, sds, leftOut } = tableOf(spec);
    if (leftOut) network.note(leftOutNote(leftOut));
    const loadings = loadingsOf(variables.length, factors).map(([i, k]) => {
      const text = {
        id: network.id(`l_${ids[i]}_${k + 1}`),
        name: `Loading of ${variables[i]} on factor ${k + 1}`,
      };
      // The second argument of Normal is a variance, hence the square. In units of the variable's
      // spread this prior is Normal(0, 1), which the quantiles in `likelihoodOf` rely on; change
      // both together.
      return { i, node: network.numeric(text, `Normal(0, ${sds[i] ** 2})`, { role: 'parameter' }) };
    });
    // Cut off at 0, the normal becomes a half-normal; 1e30 stands for no upper limit. `half` in
    // `likelihoodOf` is the same prior in standard units.
    const unique = variables.map((name, i) =>
      network.numeric(
        { id: network.id(`unique_${ids[i]}`), name: `Own spread of ${name}` },
        `TNormal(0, ${sds[i] ** 2}, 0, 1e30)`,
        {
          role: 'parameter',
        },
      ),
    );
    variables.forEach((name, i) => {
      const own = loadings.filter((loading) => loading.i === i).map(({ node }) => `${node}^2`);
      // Without factors there is nothing to add up, and '0' keeps the expression valid with a
      // share of 0. Loadings of 0.8 and an own spread of 0.6 would give 0.64 / (0.64 + 0.36) =
      // 0.64.
      const shared = own.join(' + ') || '0';
      network.numeric(
        { id: network.id(`communality_${ids[i]}`), name: `Share of ${name} that the factors explain` },
        `Arithmetic((${shared}) / (${[...own, `${unique[i]}^2`].join(' + ')}))`,
        { role: 'parameter' },
      );
    });
    const token = dataToken('factorModel', spec, `${rows.length} rows`);
    network.numeric(
      { id: network.id('factors'), name: 'All measurements' },
      `FactorModel("${token}"${[...loadings.map(({ node }) => node), ...unique].map((node) => `, ${node}`).join('')})`,
      { role: 'regression', working: true },
    );
  },

  priors: (spec) => ({
    model: [
      `each variable = mean + loadings · ${counted(spec.factors ?? 2, 'hidden factor')} + noise of its own`,
      'loadings ~ Normal(0, SD²), own spreads ~ half-normal(SD)',
    ],
    slots: [],
  }),

  checks(spec) {
    const { rows, variables } = tableOf(spec);
    // Five rows for each variable is the mark: 11 variables want 55 rows, so 32 bring the note.
    return rows.length < 5 * variables.length
      ? [
          `There are ${rows.length} complete rows for ${variables.length} variables: loadings will be uncertain.`,
        ]
      : [];
  },

  data: ({ variables, table }) => [variables, table],

  posterior(spec, asked) {
    const { variables, ids, rows, factors, sds } = tableOf(spec);
    const { places, quantiles, work, logLikelihood, start } = likelihoodOf(spec);
    const n = rows.length;
    // A factor and its mirror image say the same: that which points as the likeliest one does stands for both.
    const pointsAway = (values: Float64Array) => {
      // Sums, for each factor, the products of the loadings with the likeliest ones. Likeliest
      // loadings of 0.9 and -0.8 against -0.9 and 0.8 give -1.45, so that place is the mirror
      // image. `start` can be used directly because a loading is its own standard normal score.
      const along = new Float64Array(factors);
      places.forEach(([, k], a) => {
        along[k] += values[a] * start[a];
      });
      return along.some((each) => each < 0);
    };
    // The `turn` gathers constants that the likelihood in standard units leaves out. Each factor
    // adds log 2, as only one of its two mirrored halves is kept. The next term comes from
    // averaging over means whose prior is worth `PRIOR_WEIGHT` rows, instead of solving for them.
    // The last one changes the density back to the original units.
    return soughtPosterior(
      {
        model: `factor model, ${factors} ${factors === 1 ? 'factor' : 'factors'}`,
        rows: n,
        quantiles,
        work,
        start,
        bent: factors > 0,
        logLikelihood: (values) => (pointsAway(values) ? -Infinity : logLikelihood(values)),
        turn:
          factors * Math.LN2 +
          (variables.length / 2) * Math.log(PRIOR_WEIGHT / (PRIOR_WEIGHT + n)) -
          n * sds.reduce((sum, each) => sum + Math.log(each), 0),
        show(values, _random, put) {
          places.forEach(([i, k], a) => {
            put(`l_${ids[i]}_${k + 1}`, values[a] * sds[i]);
          });
          variables.forEach((_, i) => {
            put(`unique_${ids[i]}`, values[places.length + i] * sds[i]);
          });
        },
      },
      asked,
    );
  },

  classical(spec, stop = neverStop) {
    const { variables, ids, rows, sds, leftOut } = tableOf(spec);
    const { places, quantiles, logLikelihood, start } = likelihoodOf(spec);
    const size = variables.length;
    const loadings = places.map(([i, k]) => `l_${ids[i]}_${k + 1}`);
    const nodes = [...loadings, ...ids.map((id) => `unique_${id}`), ...ids.map((id) => `communality_${id}`)];
    const found = highestLikelihood(
      {
        quantiles,
        names: [
          ...places.map(([i, k]) => `the loading of ${variables[i]} on factor ${k + 1}`),
          ...variables.map((name) => `the own spread of ${name}`),
        ],
        start,
        logLikelihood,
        // The order must be that of `nodes`, because estimates and errors are matched to ids by
        // position. Communalities need no scaling, being ratios of variances in the same units.
        shown(values) {
          const own = values.subarray(places.length);
          const shared = new Float64Array(size);
          places.forEach(([i], a) => {
            shared[i] += values[a] ** 2;
          });
          return [
            ...places.map(([i], a) => values[a] * sds[i]),
            ...Array.from(own, (each, i) => each * sds[i]),
            ...Array.from(shared, (each, i) => each / (each + own[i] ** 2)),
          ];
        },
      },
      stop,
    );
    // Measuring in units of the standard deviation raises the log density of each row by the sum
    // of their logarithms, which is taken off again here.
    const logLik = found.logLik - rows.length * sds.reduce((sum, each) => sum + Math.log(each), 0);
    // The means are solved for and not searched, yet they count as free parameters: 11 variables
    // on 2 factors have 21 loadings, 11 own spreads and 11 means, 43 in all.
    const free = quantiles.length + size;
    return {
      method: 'maximum likelihood',
      failures: found.failures,
      terms: nodes.map((id, i) => waldTerm({ id, estimate: found.estimates[i], se: found.errors[i] })),
      fitStats: { logLik, aic: 2 * free - 2 * logLik, ...usedRows({ rows, leftOut }) },
    };
  },

  // Writes the model at its estimates: factors become standard normal nodes, and each variable is
  // normal around its mean plus loadings times factors. The variables are thus correlated only
  // through the factors.
  writeFitted(spec, network) {
    const { variables, ids, factors, means, rows } = tableOf(spec);
    const { terms, method, failures } = factorModel.classical!(spec);
    const estimates = new Map(terms.map(({ id, estimate }) => [id, estimate]));
    const hidden = Array.from({ length: factors }, (_, k) =>
      network.numeric({ id: network.id(`factor_${k + 1}`), name: `Factor ${k + 1}` }, 'Normal(0, 1)', {
        role: 'transform',
      }),
    );
    variables.forEach((name, i) => {
      const parts = hidden.flatMap((factor, k) => {
        const loading = estimates.get(`l_${ids[i]}_${k + 1}`);
        // Skips loadings that are 0 or have no estimate, such as that of the first variable on the
        // second factor.
        return loading ? [`${digits(loading)} * ${factor}`] : [];
      });
      // A negative loading would read `5 + -0.3 * f`; the replacement makes it `5 - 0.3 * f`.
      const mean = [digits(means[i]), ...parts].join(' + ').replaceAll('+ -', '- ');
      // The floor keeps the variance above 0 when the own spread is estimated at next to nothing.
      const variance = digits(Math.max(1e-12, estimates.get(`unique_${ids[i]}`)! ** 2));
      network.numeric({ id: network.id(ids[i]), name }, `Normal(${mean}, ${variance})`, {
        role: 'prediction',
      });
    });
    return { n: rows.length, method, failures };
  },

  alternatives(spec): Alternative[] {
    const n = spec.variables?.length ?? 0;
    // The largest number of factors k for which (n - k)² is at least n + k, so that the model has
    // no more free values than there are variances and covariances. It is held between 1 and 3: 5
    // variables give 2.3, so 2, and 6 give exactly 3.
    const most = Math.max(1, Math.min(3, Math.floor((2 * n + 1 - Math.sqrt(8 * n + 1)) / 2)));
    return [
      ...Array.from({ length: most }, (_, k): Alternative => {
        // `independent` overrides the number of factors, so at most one alternative is marked as
        // current.
        const current = !spec.independent && (spec.factors ?? 2) === k + 1;
        return {
          id: `factors${k + 1}`,
          type: 'pooling',
          label: k ? `${k + 1} factors` : '1 factor',
          description: `${k ? `${k + 1} hidden factors are` : 'One hidden factor is'} behind the measurements.`,
          spec: { ...spec, factors: k + 1, independent: undefined },
          ...(current && { current }),
        };
      }),
      {
        id: 'independent',
        type: 'pooling',
        label: 'Independent',
        description: 'No variable says anything of another.',
        spec: { ...spec, independent: true },
        ...(spec.independent && { current: true as const }),
      },
    ];
  },
};

function tableOf(spec: MultivariateSpec) {
  const { variables = [], table = [] } = spec;
  if (variables.length < 3) throw new Refusal('A factor model needs at least 3 variables.');
  if (variables.length > MOST_VARIABLES)
    throw new Refusal(`A factor model takes at most ${MOST_VARIABLES} variables.`);
  // A row with a gap in any variable is dropped whole, as the likelihood needs complete rows.
  const rows = table.filter((row): row is number[] =>
    variables.every((_, i) => typeof row[i] === 'number' && Number.isFinite(row[i])),
  );
  // Centred products of n rows have a rank of at most n - 1, so with too few rows the matrix would
  // have no triangular root. For 11 variables the least is 13.
  if (rows.length < variables.length + 2)
    throw new Refusal(
      `A factor model of ${variables.length} variables needs at least ${variables.length + 2} complete rows.`,
    );
  const columns = variables.map((_, i) => rows.map((row) => row[i]));
  const sds = columns.map(deviationOf);
  // Columns are divided by their deviations later, so 0 is refused; written this way, the test
  // catches NaN too.
  if (sds.some((sd) => !(sd > 0)))
    throw new Refusal('A column has the same value in every row: leave it out.');
  return {
    variables,
    ids: safeIdentifiers(variables, spec.labelIds?.variable),
    rows,
    factors: spec.independent ? 0 : Math.max(1, Math.min(3, Math.round(spec.factors ?? 2))),
    sds,
    means: columns.map(meanOf),
    leftOut: table.length - rows.length,
  };
}

/** Variable and factor of each loading: the first variables read the first factors only, so that there is one solution. */
function loadingsOf(variables: number, factors: number): [variable: number, factor: number][] {
  // Four variables on two factors give (0,0), (1,0), (1,1), (2,0), (2,1), (3,0) and (3,1), counted
  // from 0. No factors give an empty list.
  return Array.from({ length: variables }, (_, i) =>
    Array.from({ length: Math.min(i + 1, factors) }, (__, k): [number, number] => [i, k]),
  ).flat();
}

/** Of loadings and own spreads in units of each variable's spread, its mean solved for. */
function likelihoodOf(spec: MultivariateSpec) {
  const { variables, rows, factors, sds, means } = tableOf(spec);
  const size = variables.length;
  const n = rows.length;
  const products = new Float64Array(size * size);
  for (const row of rows)
    for (let i = 0; i < size; i++)
      for (let j = 0; j < size; j++)
        products[i * size + j] += ((row[i] - means[i]) / sds[i]) * ((row[j] - means[j]) / sds[j]);
  // The likelihood needs a trace alone, which takes half the work with a triangular root of the products.
  const roots = products.slice();
  factorise(roots, size);
  const places = loadingsOf(size, factors);
  // Quantile of the half-normal: the share 0.5 asks the normal for 0.75 and gives 0.674. The upper
  // tail is passed as well, as it keeps its precision when the share is close to 1.
  const half = (share: number) => standardNormalQuantile(0.5 + share / 2, 0.5 - share / 2);
  const covariance = new Float64Array(size * size);
  const column = new Float64Array(size);
  const logLikelihood = (values: ArrayLike<number>) => {
    // The matrix and the column are reused by each call, so what the last one left has to be
    // cleared first.
    covariance.fill(0);
    places.forEach(([i, k], a) => {
      places.forEach(([j, other], b) => {
        // Factors are independent with variance 1, so only loadings on the same factor add to a
        // covariance.
        if (k === other) covariance[i * size + j] += values[a] * values[b];
      });
    });
    // The small addition keeps the diagonal positive even where loadings and own spread are all 0.
    for (let i = 0; i < size; i++) covariance[i * size + i] += values[places.length + i] ** 2 + 1e-9;
    factorise(covariance, size, 0);
    let trace = 0;
    for (let j = 0; j < size; j++) {
      // The trace is the sum of squares of the solved columns of the root. A column of a lower
      // triangle is 0 above its diagonal and stays so when solved, so the sum below can start at
      // j.
      for (let i = 0; i < size; i++) column[i] = i < j ? 0 : roots[i * size + j];
      solveLower(covariance, size, column);
      for (let i = j; i < size; i++) trace += column[i] ** 2;
    }
    // The trace already runs over all rows, so unlike the determinant it is not multiplied by n.
    return -0.5 * n * (size * Math.log(2 * Math.PI) + logDeterminantOf(covariance, size)) - 0.5 * trace;
  };
  // The search returns variances for `own`, while the likelihood takes spreads, hence the root.
  const valuesOf = ({ loadings, own }: FactorLoadings) => [
    ...places.map(([i, k]) => loadings[i][k]),
    ...own.map(Math.sqrt),
  ];
  const likely = likelyFactors(
    products.map((each) => each / n),
    { size, factors },
    (found) => logLikelihood(valuesOf(found)),
  );
  return {
    places,
    quantiles: [
      ...places.map(() => (share: number) => standardNormalQuantile(share, 1 - share)),
      ...variables.map(() => half),
    ],
    work: size ** 3 + 100,
    logLikelihood,
    /** The likeliest place, as the priors' quantiles measure it. */
    start: Float64Array.from(valuesOf(likely), (value, a) => {
      // The upper tail of the half-normal beyond this spread. The normal score with the same tail
      // becomes the start: a spread of 0.674 leaves 0.5 above it and starts at 0.
      const above = 2 * standardNormalCdf(-value);
      return a < places.length ? value : standardNormalQuantile(1 - above, above);
    }),
  };
}
