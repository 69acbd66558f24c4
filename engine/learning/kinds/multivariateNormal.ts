/*
 * Learns the means, spreads and correlations of 2 to 12 numeric columns under a normal law with a
 * normal–inverse-Wishart prior, and predicts a new row. tableOf keeps the complete rows; posterior
 * cuts the variables into blocks, and partOf updates the prior for each block. These parts yield
 * the exact laws, the evidence and the joint draws, while conditionalOf and drawPart bring in
 * values known of the new row. Matrices are flat arrays, row by row, and inside a part they are
 * indexed by position in the block, not by variable.
 */
import { safeIdentifiers } from '../../../common/document/identifiers';
import type { MultivariateSpec } from '../../../common/document/learningTypes';
import type { ExactForm } from '../../../common/document/resultTypes';
import { regularizedGammaQ } from '../../../common/laws/incompleteFunctions';
import { gammaQuantile } from '../../../common/laws/inverseFunctions';
import { LAWS } from '../../../common/laws/lawTable';
import type { Alternative } from '../../../common/routes/learningRouteTypes';
import type { RandomStream } from '../../numeric/random';
import { Refusal } from '../../work/refusal';
import { correlationTerm, waldTerm } from '../classicalTerms';
import { dataToken } from '../dataTokens';
import { drawCovarianceRoot, logDeterminantOf, logGammaOf, lowerOf } from '../multivariate/wishart';
import { chainedMean, digits, normalChain } from '../normalChain';
import { chosenDraws } from '../posteriorPlaces';
import { tabulatedDensity, tabulatedLaw } from '../tabulated';
import type { KindRules } from './kindRules';
import { leftOutNote, sum, usedRows } from './rowGroups';

const MOST_VARIABLES = 12;

/** Several measurements of the same things: their means, spreads and correlations, learned in closed form. */
export const multivariateNormal: KindRules<MultivariateSpec> = {
  build(spec, network) {
    const { variables, ids, rows, leftOut } = tableOf(spec);
    if (leftOut) network.note(leftOutNote(leftOut));
    const token = dataToken('multivariateNormal', spec, `${rows.length} rows`);
    // One node holds the joint law of everything, and the nodes below read their own quantity from
    // it by a position that starts at 1.
    const holder = network.numeric(
      { id: network.id('mvn'), name: 'All measurements' },
      `MultivariateNormal("${token}")`,
      { role: 'regression', working: true },
    );
    const add = (id: string, name: string, call: string, role: string) =>
      network.numeric({ id: network.id(id), name }, call, { role });
    for (const [i, name] of variables.entries())
      add(`mu_${ids[i]}`, `Mean of ${name}`, `MvnMean(${holder}, ${i + 1})`, 'parameter');
    for (const [i, name] of variables.entries())
      add(`sd_${ids[i]}`, `Spread of ${name}`, `MvnSd(${holder}, ${i + 1})`, 'parameter');
    if (!spec.independent) {
      // pairsOf puts the smaller index first. posterior, classical and drawPart build the same
      // cor_ ids, so the order of the two names must agree in all of them.
      for (const [i, j] of pairsOf(variables.length)) {
        const name = `Correlation of ${variables[i]} and ${variables[j]}`;
        add(`cor_${ids[i]}_${ids[j]}`, name, `MvnCorrelation(${holder}, ${i + 1}, ${j + 1})`, 'parameter');
      }
    }
    for (const [i, name] of spec.predict ? variables.entries() : [])
      add(`new_${ids[i]}`, `${name} (new row)`, `MvnPredict(${holder}, ${i + 1})`, 'prediction');
  },

  priors: (spec) => ({
    model: [
      spec.independent ? 'each variable ~ Normal(μ, σ²), independent of the others' : 'a row ~ Normal(μ, Σ)',
      'Σ ~ InverseWishart(d + 2, the variables’ own variances), μ ~ Normal(the means, Σ / 0.01)',
    ],
    slots: [],
  }),

  checks(spec) {
    const { variables, rows } = tableOf(spec);
    // Products around the rows' own means have a rank of at most n − 1. With n no larger than the
    // number of variables, some directions therefore get their spread from the prior alone.
    return rows.length <= variables.length
      ? [
          `There are ${rows.length} complete rows for ${variables.length} variables: the priors decide much of the correlations.`,
        ]
      : [];
  },

  data: ({ variables, table }) => [variables, table],

  hasClosedEvidence: () => true,
  // posterior cuts this prefix off to find the variable, so findings on other nodes could not be
  // matched there.
  takesFindings: (node) => node.startsWith('new_'),

  posterior(spec, { found }) {
    const { variables, ids, rows } = tableOf(spec);
    // Independent variables get a block each, which leaves no covariances to learn; otherwise one
    // block holds them all.
    const blocks = spec.independent ? variables.map((_, i) => [i]) : [variables.map((_, i) => i)];
    const parts = blocks.map((block) => partOf(rows, block));
    const known = new Map([...found].map(([node, value]) => [ids.indexOf(node.slice('new_'.length)), value]));
    const forms = new Map<string, ExactForm>();
    let logEvidence = 0;
    parts.forEach((part) => {
      const { block, scale, mean, freedom, weight } = part;
      const size = block.length;
      // Degrees of freedom for a single variable of the block. As freedom is size + 2 + n, this is
      // n + 3 whatever the size: 13 for ten rows, with 2 variables or with 12.
      const own = freedom - size + 1;
      logEvidence += part.logEvidence;
      // Positions within the block, not variable numbers; known itself is keyed by variable
      // number.
      const given = block.flatMap((variable, i) => (known.has(variable) ? [i] : []));
      const conditional = conditionalOf(
        part,
        given,
        given.map((i) => known.get(block[i])!),
      );
      // The density of the known values given the rows, so that the evidence covers both. It is 0
      // for a block in which nothing is known.
      logEvidence += conditional.logDensity;
      block.forEach((variable, i) => {
        const variance = scale[i * size + i];
        // A known value also shifts the means and covariances of its block, so these get no closed
        // form then and are left to draw. Blocks without a known value keep theirs.
        if (!given.length) {
          forms.set(`mu_${ids[variable]}`, student(own, mean[i], Math.sqrt(variance / (weight * own))));
          // The variance is inverse gamma with shape own / 2 and rate variance / 2. A small spread
          // goes with a large gamma value, which is why the lower share of the one is the upper
          // tail of the other, and share and rest change places in the quantile.
          forms.set(
            `sd_${ids[variable]}`,
            tabulatedLaw(
              (x) => regularizedGammaQ(own / 2, variance / (2 * x * x)),
              (share, rest) => Math.sqrt(variance / (2 * gammaQuantile(own / 2, rest, share))),
            ),
          );
          for (let j = 0; j < i; j++) {
            // The prior adds to the diagonal only, so this is the sample correlation times (n − 1)
            // / n. Even perfectly correlated columns stay below 1, at 0.8 for five rows, and atanh
            // in correlationLaw remains finite.
            const r = scale[i * size + j] / Math.sqrt(variance * scale[j * size + j]);
            forms.set(
              `cor_${ids[block[j]]}_${ids[variable]}`,
              correlationLaw(r, freedom - size + 2, rows.length),
            );
          }
        }
        // A variable that is known itself is not in rest and gets no law for its new value.
        const at = conditional.rest.indexOf(i);
        if (at >= 0)
          forms.set(
            `new_${ids[variable]}`,
            student(conditional.freedom, conditional.mean[at], conditional.sd[at]),
          );
      });
    });
    return {
      rows: rows.length,
      forms,
      logEvidence,
      learned: () => ({
        model: 'multivariate normal',
        rows: rows.length,
        method: 'closed form',
        exact: 'exact: the normal–inverse-Wishart law of means and covariances',
      }),
      draw(count, random) {
        const names = [...variables.flatMap((_, i) => [`mu_${ids[i]}`, `sd_${ids[i]}`, `new_${ids[i]}`])];
        const columns = new Map(names.map((id) => [id, new Float64Array(count)]));
        for (const part of parts) {
          for (const [i, j] of pairsOf(part.block.length))
            columns.set(`cor_${ids[part.block[i]]}_${ids[part.block[j]]}`, new Float64Array(count));
        }
        if (!known.size) {
          for (let i = 0; i < count; i++)
            for (const part of parts) drawPart(part, ids, known, columns, i, random);
          return { columns, logEvidence };
        }
        // What is known of the new row says something of means and covariances too.
        const tried = 4 * count;
        for (const id of columns.keys()) columns.set(id, new Float64Array(tried));
        const weights = new Float64Array(tried);
        for (let i = 0; i < tried; i++)
          for (const part of parts) weights[i] += drawPart(part, ids, known, columns, i, random);
        // Only the ratios of the weights matter. Taking the highest out before the exponential
        // keeps very small densities from all becoming 0.
        const highest = weights.reduce((most, each) => Math.max(most, each), -Infinity);
        const chosen = chosenDraws(
          weights.map((each) => Math.exp(each - highest)),
          count,
          random,
        );
        // The same chosen draws are taken from each column, so that values drawn together stay
        // together.
        for (const [id, column] of columns)
          columns.set(
            id,
            Float64Array.from(chosen, (i) => column[i]),
          );
        return { columns, logEvidence };
      },
    };
  },

  classical(spec) {
    const { variables, ids, rows } = tableOf(spec);
    const n = rows.length;
    if (n < 4) throw new Refusal('A classical estimate needs at least 4 complete rows.');
    const { means, products } = momentsOf(
      rows,
      variables.map((_, i) => i),
    );
    const size = variables.length;
    const sds = variables.map((_, i) => Math.sqrt(products[i * size + i] / (n - 1)));
    const terms = variables.flatMap((_, i) => [
      waldTerm({ id: `mu_${ids[i]}`, estimate: means[i], se: sds[i] / Math.sqrt(n) }),
      waldTerm({
        id: `sd_${ids[i]}`,
        estimate: sds[i],
        se: sds[i] / Math.sqrt(2 * (n - 1)),
        positive: true,
      }),
    ]);
    for (const [i, j] of spec.independent ? [] : pairsOf(size)) {
      const r = products[i * size + j] / ((n - 1) * sds[i] * sds[j]);
      const id = `cor_${ids[i]}_${ids[j]}`;
      terms.push(correlationTerm(id, r, n));
    }
    return { method: 'sample moments', failures: [], terms, fitStats: usedRows(tableOf(spec)) };
  },

  writeFitted(spec, network) {
    const { variables, ids, rows } = tableOf(spec);
    const size = variables.length;
    const { means, products } = momentsOf(
      rows,
      variables.map((_, i) => i),
    );
    // The diagonal lies at multiples of size + 1, for three variables at 0, 4 and 8; with
    // independent variables everything else is set to 0.
    const covariance = products.map((each, k) =>
      spec.independent && k % (size + 1) ? 0 : each / (rows.length - 1),
    );
    const centred: string[] = [];
    // Each variable gets its law given those before it. Its deviation from the mean joins centred
    // only after its own law is written, so a law refers to earlier nodes alone.
    normalChain(means, covariance).forEach((link, i) => {
      const law = `Normal(${chainedMean(link, centred)}, ${digits(link.variance)})`;
      const text = { id: network.id(ids[i]), name: variables[i] };
      centred.push(`${network.numeric(text, law, { role: 'prediction' })} - ${digits(means[i])}`);
    });
    return { n: rows.length, method: 'sample moments', failures: [] };
  },

  alternatives: (spec): Alternative[] =>
    [
      {
        id: 'own',
        label: 'Correlated',
        description: 'The variables may go together.',
        independent: undefined,
      },
      {
        id: 'independent',
        label: 'Independent',
        description: 'No variable says anything of another.',
        independent: true as const,
      },
    ].map(({ id, label, description, independent }) => ({
      id,
      type: 'pooling',
      label,
      description,
      spec: { ...spec, independent },
      ...(!!spec.independent === !!independent && { current: true as const }),
    })),
};

function tableOf({ variables = [], table = [], labelIds }: MultivariateSpec) {
  if (variables.length < 2) throw new Refusal('A multivariate normal needs at least 2 variables.');
  if (variables.length > MOST_VARIABLES)
    throw new Refusal(`A multivariate normal takes at most ${MOST_VARIABLES} variables.`);
  // One gap drops the whole row, so that all means and products rest on the same n.
  const rows = table.filter((row): row is number[] =>
    variables.every((_, i) => typeof row[i] === 'number' && Number.isFinite(row[i])),
  );
  if (rows.length < 2) throw new Refusal('At least 2 rows must have a number in every column.');
  return {
    variables,
    ids: safeIdentifiers(variables, labelIds?.variable),
    rows,
    leftOut: table.length - rows.length,
  };
}

/**
 * Pairs with i < j, by rising j: a size of 3 gives [0, 1], [0, 2], [1, 2], and a size of 1 gives
 * none.
 */
function pairsOf(size: number): [number, number][] {
  return Array.from({ length: size }, (_, j) =>
    Array.from({ length: j }, (__, i): [number, number] => [i, j]),
  ).flat();
}

/** Means and summed products around them. */
function momentsOf(rows: number[][], block: number[]) {
  const means = block.map((variable) => sum(rows.map((row) => row[variable])) / rows.length);
  const size = block.length;
  // Sums, not averages: callers divide by n − 1 where they want a covariance.
  const products = new Float64Array(size * size);
  for (const row of rows) {
    for (let i = 0; i < size; i++)
      for (let j = 0; j < size; j++)
        products[i * size + j] += (row[block[i]] - means[i]) * (row[block[j]] - means[j]);
  }
  return { means, products };
}

interface Part {
  block: number[];
  mean: number[];
  /** Of the inverse Wishart law. */
  scale: Float64Array;
  /**
   * The lower triangular root of scale, kept so that drawPart need not factor it again for each
   * draw.
   */
  lower: Float64Array;
  freedom: number;
  /** How many rows the mean is worth. */
  weight: number;
  logEvidence: number;
}

const PRIOR_WEIGHT = 0.01;

function partOf(rows: number[][], block: number[]): Part {
  const size = block.length;
  const n = rows.length;
  const { means, products } = momentsOf(rows, block);
  const before = new Float64Array(size * size);
  for (let i = 0; i < size; i++) {
    // The negated comparison also refuses NaN. A constant column would put a 0 on the diagonal of
    // the prior scale, whose log determinant is needed below.
    const variance = products[i * size + i] / (n - 1);
    if (!(variance > 0)) throw new Refusal('A column has the same value in every row: leave it out.');
    // With size + 2 degrees of freedom the prior expects just these variances. A positive diagonal
    // also makes scale positive definite when columns are collinear or rows are few, and without
    // that lowerOf would have no root to find. Summed squares of 8 in five rows give a variance of
    // 2 and a scale of 10.
    before[i * size + i] = variance;
  }
  // The prior mean is the rows' own, so nothing is added for the distance between them.
  const scale = products.map((each, i) => each + before[i]);
  const [freedomBefore, freedom, weight] = [size + 2, size + 2 + n, PRIOR_WEIGHT + n];
  const lower = lowerOf(scale, size);
  // The rows' density with means and covariances integrated out: a ratio of the normalizing
  // constants after and before the rows. The prior must therefore enter here exactly as it enters
  // scale, freedom and weight.
  const logEvidence =
    (-n * size * Math.log(Math.PI)) / 2 +
    logGammaOf(size, freedom / 2) -
    logGammaOf(size, freedomBefore / 2) +
    (freedomBefore / 2) * logDeterminantOf(lowerOf(before, size), size) -
    (freedom / 2) * logDeterminantOf(lower, size) +
    (size / 2) * Math.log(PRIOR_WEIGHT / weight);
  return { block, mean: means, scale, lower, freedom, weight, logEvidence };
}

/** A new row of which some values are known: Student laws of the others. */
function conditionalOf({ block, mean, scale, freedom, weight }: Part, given: number[], values: number[]) {
  const size = block.length;
  const own = freedom - size + 1;
  // Turns scale into the squared scale of a new row's Student law. The 1 added to weight is the
  // new row's own scatter, on top of the uncertainty of the mean.
  const factor = (weight + 1) / (weight * own);
  const rest = block.flatMap((_, i) => (given.includes(i) ? [] : [i]));
  // With the known positions first, one triangular root serves both the density of the known
  // values and the laws of the others given them.
  const order = [...given, ...rest];
  const lower = lowerOf(
    Float64Array.from(
      { length: size * size },
      (_, k) => factor * scale[order[Math.floor(k / size)] * size + order[k % size]],
    ),
    size,
  );
  const standard = new Float64Array(size);
  let distance = 0;
  let determinant = 0;
  // Solves lower · standard = values − means from the top down. The squares add up to the squared
  // distance of the known values from their means, and the logarithms of the diagonal to half the
  // log determinant.
  given.forEach((_, i) => {
    let left = values[i] - mean[given[i]];
    for (let k = 0; k < i; k++) left -= lower[i * size + k] * standard[k];
    standard[i] = left / lower[i * size + i];
    distance += standard[i] ** 2;
    determinant += Math.log(lower[i * size + i]);
  });
  // Known values far from their means widen the laws of the others, and near ones narrow them.
  // With own = 13 and one known value, a squared distance of 1 gives a factor of 1, and 15 gives
  // √(28 / 14) = 1.41.
  const stretch = Math.sqrt((own + distance) / (own + given.length));
  const logDensity = given.length
    ? logGammaOf(1, (own + given.length) / 2) -
      logGammaOf(1, own / 2) -
      (given.length / 2) * Math.log(own * Math.PI) -
      determinant -
      ((own + given.length) / 2) * Math.log1p(distance / own)
    : 0;
  return {
    rest,
    freedom: own + given.length,
    logDensity,
    mean: rest.map((variable, r) => {
      // In this row of lower, the first given.length entries carry the shift that the known values
      // cause; the entries from there to the diagonal hold the variance they leave, which sd sums
      // below.
      const row = given.length + r;
      return mean[variable] + given.reduce((total, _, k) => total + lower[row * size + k] * standard[k], 0);
    }),
    sd: rest.map((_, r) => {
      const row = given.length + r;
      let variance = 0;
      for (let k = given.length; k <= row; k++) variance += lower[row * size + k] ** 2;
      return stretch * Math.sqrt(variance);
    }),
  };
}

function student(freedom: number, centre: number, scale: number): ExactForm {
  const { cdf, quantile } = LAWS.Student;
  return tabulatedLaw(
    (x) => cdf((x - centre) / scale, freedom, 0, 0, 0),
    (share, rest) => centre + scale * quantile(share, freedom, 0, 0, 0, rest),
  );
}

/** The law of a correlation whose sample value is r. */
function correlationLaw(r: number, freedom: number, rows: number): ExactForm {
  // A high power of the cosine makes large angles negligible, so the range shrinks as freedom
  // grows. Up to 317 degrees it is the full quarter turn; at 1000, wide is 14 / 31.6 = 0.44 and
  // the steps cover angles up to 0.89.
  const wide = Math.min(Math.PI / 4, 14 / Math.sqrt(freedom));
  const steps = 160;
  const logarithm = (rho: number) => {
    const terms = Array.from({ length: steps }, (_, i) => {
      const s = Math.cos(2 * wide * ((i + 0.5) / steps));
      return s > 0 ? (freedom - 1) * Math.log(s) - freedom * Math.log(1 - rho * r * s) : -Infinity;
    });
    // With much freedom each term alone could underflow to 0, so the sum is taken relative to the
    // highest. The width of a step is left out, since it changes the density by a constant factor
    // only.
    const highest = Math.max(...terms);
    const integral = terms.reduce((total, term) => total + Math.exp(term - highest), 0);
    return ((freedom - 3) / 2) * Math.log(1 - rho * rho) + highest + Math.log(integral);
  };
  // Nine standard errors or so on the atanh scale, and tanh brings the limits back between −1 and
  // 1. For 81 rows spread is 1, so r = 0 is tabulated from −0.76 to 0.76.
  const spread = 9 / Math.sqrt(Math.max(4, rows));
  const lower = Math.tanh(Math.atanh(r) - spread);
  const upper = Math.tanh(Math.atanh(r) + spread);
  const peak = logarithm(r);
  return tabulatedDensity((rho) => Math.exp(logarithm(rho) - peak), lower, upper);
}

/** Gives the logarithm of the known values' density. */
function drawPart(
  { block, mean, lower, freedom, weight }: Part,
  ids: string[],
  known: ReadonlyMap<number, number>,
  columns: ReadonlyMap<string, Float64Array>,
  at: number,
  random: RandomStream,
): number {
  const size = block.length;
  // This one root serves the covariance and the means, so both belong to the same draw.
  const root = drawCovarianceRoot(lower, size, freedom, random);
  const standard = block.map(() => random.normal());
  const covariance = Float64Array.from({ length: size * size }, (_, k) => {
    const [i, j] = [Math.floor(k / size), k % size];
    let product = 0;
    for (let m = 0; m < size; m++) product += root[i * size + m] * root[j * size + m];
    return product;
  });
  // The root times independent standard normals has the drawn covariance; dividing by √weight
  // narrows it to the uncertainty of a mean that is worth that many rows.
  const centre = block.map((_, i) => {
    let along = 0;
    for (let k = 0; k < size; k++) along += root[i * size + k] * standard[k];
    return mean[i] + along / Math.sqrt(weight);
  });
  const spread = block.map((_, i) => Math.sqrt(covariance[i * size + i]));
  block.forEach((variable, i) => {
    columns.get(`mu_${ids[variable]}`)![at] = centre[i];
    columns.get(`sd_${ids[variable]}`)![at] = spread[i];
  });
  for (const [i, j] of pairsOf(size))
    columns.get(`cor_${ids[block[i]]}_${ids[block[j]]}`)![at] =
      covariance[i * size + j] / spread[i] / spread[j];

  // The known values come first, then each of the others given all before it.
  const order = [...block.keys()].sort((i, j) => Number(known.has(block[j])) - Number(known.has(block[i])));
  // The root drawn above belongs to the block's own order, so the reordered covariance has to be
  // factored anew.
  const turned = lowerOf(
    Float64Array.from(covariance, (_, k) => covariance[order[Math.floor(k / size)] * size + order[k % size]]),
    size,
  );
  let logDensity = 0;
  const steps: number[] = [];
  order.forEach((i, k) => {
    // The mean of this variable given those already placed: its centre plus their steps times the
    // entries of its row in turned.
    const before = steps.reduce((total, step, m) => total + turned[k * size + m] * step, centre[i]);
    const pivot = turned[k * size + k];
    const value = known.get(block[i]);
    // A known value fixes its step instead of having one drawn, and through before it moves the
    // variables that follow.
    steps.push(value === undefined ? random.normal() : (value - before) / pivot);
    // Adds the normal log density of a known value given the known ones before it. Drawn values
    // add nothing, so the result is 0 when the block has no known value.
    if (value !== undefined)
      logDensity -= 0.5 * steps[k] ** 2 + Math.log(pivot) + 0.5 * Math.log(2 * Math.PI);
    columns.get(`new_${ids[block[i]]}`)![at] = before + pivot * steps[k];
  });
  return logDensity;
}
