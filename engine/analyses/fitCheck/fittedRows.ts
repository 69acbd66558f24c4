/*
 * Pairs observed values with distributions whose chances and quantiles can be read draw by draw.
 * Separate builders serve written networks, regressions and normal mixtures, and all take their
 * posterior draws through a callback that turns a node name into an array. The laws they return
 * are closures over such arrays, so a draw number must mean the same position in every array of a
 * model. Network rows are matched to the rows of the spec by order alone, regression rows through
 * the positions kept in the design.
 */
import type { DistributionFitSpec, GlmSpec, LearningSpec } from '../../../common/document/learningTypes';
import { evaluateFormula } from '../../../common/expressions/evaluateFormula';
import { formulaNames, parseFormula } from '../../../common/expressions/formula';
import { lawOf, lawParameters } from '../../../common/laws/lawTable';
import type { Law, LawParameters } from '../../../common/laws/lawTypes';
import { standardNormalCdf, standardNormalQuantile } from '../../../common/laws/standardNormal';
import { readExpression } from '../../document/nodeExpression';
import { buildNetwork } from '../../learning/build';
import { groupsOf, isShared } from '../../learning/kinds/rowGroups';
import { suffixesOf } from '../../learning/regression/equations';
import { type Design, designOf, shownTerms } from '../../learning/regression/regressionDesign';
import { Refusal } from '../../work/refusal';

/** One value of the data, with the law that the network gives it under each draw of its parameters. */
export interface FittedRow {
  /** Position in the rows of the spec. */
  row: number;
  group: string;
  node: string;
  value: number;
  /** Only known to be at least `value`. */
  open?: true;
  /**
   * May be one object shared by many rows, so nothing about a single row can be stored on it.
   */
  law: RowLaw;
}

/** Figures under one draw of the parameters. */
interface RowLaw {
  discrete: boolean;
  /** P(Y ≤ y). */
  cdf(y: number, draw: number): number;
  /** P(Y = y), 0 on the number line. */
  mass(y: number, draw: number): number;
  quantile(share: number, draw: number): number;
}

/** Draws of a node's parameter, or a refusal when it has none. */
export type Parameters = (node: string) => Float64Array;

/** The rows of kinds whose every value has a node of its own, or could have. */
export async function builtRows(
  construct: string,
  spec: LearningSpec,
  parameters: Parameters,
  changed: ReadonlyMap<string, number>,
): Promise<FittedRow[]> {
  // Both settings stand after the spread below, so they replace whatever the caller's spec says
  // about them.
  const compact = construct === 'betaBinomial';
  const { nodes, observations } = await buildNetwork(
    { construct, spec: { ...spec, compact, predict: undefined } },
    'apart',
  );
  const expressions = new Map(
    nodes.map(({ id, configuration }) => [id, configuration.table?.expressions?.[0] ?? '']),
  );
  const rows = spec.rows as { group: string; values?: number[] }[];
  // In the order in which the nodes are written.
  const places = groupsOf({ rows }).flatMap(({ name, rows: own }) =>
    own.flatMap((row) => {
      // Grouping may change the order, so the position is looked up by the row object itself in
      // the original list.
      const place = { row: rows.indexOf(row), group: name };
      // Here a row holds several values with a node each, so its place is repeated: three values
      // give three places with the same row number.
      return construct === 'normal' && spec.withinVar !== 'known'
        ? (row.values ?? []).map(() => place)
        : [place];
    }),
  );
  // What other data are read with, such as the number of trials, is known and no value to be checked.
  const read = new Set(
    observations.flatMap(({ node }) => formulaNames(parseFormula(expressions.get(node)!))),
  );
  // A changed number wins over the data, even when it is 0, because only a missing entry falls
  // through.
  const numberOf = (node: string, value: unknown) => changed.get(node) ?? Number(value);
  // Wrapped as arrays of length one, so that a law can read them in the same way as draws.
  const known = new Map(
    observations
      .filter(({ node }) => read.has(node))
      .map(({ node, entries }) => [node, Float64Array.of(numberOf(node, entries[0].value))]),
  );
  // Keyed by the text of the expression: nodes with the same text share one law, and its numbers
  // are worked out once.
  const laws = new Map<string, RowLaw>();
  const values = observations.filter(({ node }) => !known.has(node));
  // The i-th value left belongs to the i-th place. This holds only while the known nodes are
  // filtered out and both lists keep the order of writing.
  return values.map(({ node, entries: [entry] }, i): FittedRow => {
    const text = expressions.get(node)!;
    let law = laws.get(text);
    // Known numbers are asked for first, because `parameters` refuses a node that has no draws.
    if (!law) laws.set(text, (law = writtenLaw(text, (name) => known.get(name) ?? parameters(name))));
    const { censoring } = entry;
    // With a lower limit alone the row goes on as an open one, the limit being its value.
    if (censoring && censoring.max !== undefined)
      throw new Refusal('Counts that are only known within a range cannot be checked against the network.');
    const value = numberOf(node, censoring ? censoring.min : entry.value);
    return { ...places[i], node, value, ...(censoring && { open: true }), law };
  });
}

/** The law that an expression says, its names being parameters. */
function writtenLaw(text: string, parameters: Parameters): RowLaw {
  const expression = readExpression(text, 'ContinuousInterval');
  if (expression.kind !== 'law' || expression.window)
    throw new Refusal(`“${text}” is no plain distribution, so the data cannot be checked against it.`);
  const { law } = expression;
  // A name may occur in several parameters of the law but needs only one column.
  const names = [...new Set(expression.parameters.flatMap(formulaNames))];
  const columns = names.map(parameters);
  // The longest column sets the number of draws; the 1 covers a law without any names.
  const count = Math.max(1, ...columns.map(({ length }) => length));
  // Evaluates the formulas once per draw in advance, so that later calls only look numbers up.
  // With 1000 draws and a known column of length 1, draw 7 reads 7 % 1 = 0, the known number.
  const numbers = Array.from({ length: count }, (_, draw) => {
    // What is known has one number for all draws.
    const scope = Object.fromEntries(names.map((name, k) => [name, columns[k][draw % columns[k].length]]));
    return lawParameters(
      law,
      expression.parameters.map((formula) => Number(evaluateFormula(formula, scope))),
    );
  });
  // The remainder matters when everything is known: `count` is then 1 and any draw gets the same
  // numbers.
  return lawOfDraws(law, (draw) => numbers[draw % count]);
}

function lawOfDraws(law: Law, at: (draw: number) => LawParameters): RowLaw {
  const discrete = law.kind === 'discrete';
  return {
    discrete,
    cdf: (y, draw) => law.cdf(y, ...at(draw)),
    // A density on the number line is no probability, so it must not be passed on as one.
    mass: (y, draw) => (discrete ? law.density(y, ...at(draw)) : 0),
    quantile: (share, draw) => law.quantile(share, ...at(draw)),
  };
}

export interface RegressionRows {
  design: Design;
  rows: FittedRow[];
  /** The chance of each class of a categorical outcome; by row, then class, then draw. */
  classes?: Float64Array[][];
}

/** The rows of a regression: their means follow from the coefficients. `pick` says which of so many are read. */
export function regressionRows(
  spec: GlmSpec,
  parameters: Parameters,
  pick: (count: number) => number[],
): RegressionRows {
  const design = designOf(spec);
  const { family, link, outcome, trials, offset, positions, categories } = design;
  const terms = shownTerms(design);
  // One function per suffix, giving a row's linear predictor under all draws. The coefficient
  // columns are fetched once here, not again for each row.
  const predictors = suffixesOf(design).map((suffix) => {
    const columns = terms.map(({ id }) => parameters(`${id}${suffix}`));
    return (row: number) => {
      // Without terms there is no coefficient to take the number of draws from, so the first cut
      // supplies it.
      const sum = new Float64Array(columns[0]?.length ?? parameters('cut_1').length).fill(offset[row]);
      terms.forEach(({ values }, k) => {
        const value = values[row];
        // An offset of 0 and terms of 1 and 2.5 with coefficients 0.3 and 0.2 add up to 0.8. Zeros
        // add nothing and are skipped.
        if (value) for (let i = 0; i < sum.length; i++) sum[i] += value * columns[k][i];
      });
      return sum;
    };
  });
  const chance = (x: number) => (link === 'probit' ? standardNormalCdf(x) : 1 / (1 + Math.exp(-x)));
  // `row` counts within the design; `positions` leads back to the row of the spec.
  const rowOf = (row: number, law: RowLaw): FittedRow => ({
    row: positions[row],
    group: '',
    node: '',
    value: outcome[row],
    law,
  });
  const picked = pick(outcome.length);
  const every = <T>(make: (row: number) => T) => picked.map((row) => make(row));

  if (family === 'gaussian') {
    const sigma = parameters('sigma');
    const law = lawOf('Normal')!;
    return {
      design,
      rows: every((row) => {
        // Worked out once per row and kept by the closure, so asking for many draws does not
        // repeat the sum.
        const mean = predictors[0](row);
        return rowOf(
          row,
          lawOfDraws(law, (draw) => [mean[draw], sigma[draw] ** 2, 0, 0]),
        );
      }),
    };
  }
  if (family === 'poisson' || family === 'binomial') {
    const law = lawOf(family === 'poisson' ? 'Poisson' : 'Binomial')!;
    return {
      design,
      rows: every((row) => {
        const predictor = predictors[0](row);
        const mean = predictor.map(family === 'poisson' ? Math.exp : chance);
        return rowOf(
          row,
          lawOfDraws(law, (draw) =>
            family === 'poisson' ? [mean[draw], 0, 0, 0] : [trials[row], mean[draw], 0, 0],
          ),
        );
      }),
    };
  }
  const count = family === 'bernoulli' ? 2 : categories.length;
  // One cut fewer than categories, numbered from 1: four categories read cut_1 to cut_3.
  const cuts = family === 'ordinal' ? categories.slice(1).map((_, k) => parameters(`cut_${k + 1}`)) : [];
  const classes = every((row) => {
    const own = predictors.map((predictor) => predictor(row));
    const length = own[0].length;
    const shares = Array.from({ length: count }, () => new Float64Array(length));
    for (let i = 0; i < length; i++) {
      if (family === 'bernoulli') {
        shares[1][i] = chance(own[0][i]);
        shares[0][i] = 1 - shares[1][i];
      } else if (family === 'ordinal') {
        let below = 0;
        for (let k = 0; k < count; k++) {
          // Each share is the difference of neighbouring cumulative chances, and the last one ends
          // at 1, so they add up to 1. Cuts 0 and 1 with predictor 0 give 0.5, 0.341 and 0.159.
          // Cuts must ascend within a draw, or a share would be negative.
          const upTo = k < cuts.length ? standardNormalCdf(cuts[k][i] - own[0][i]) : 1;
          shares[k][i] = upTo - below;
          below = upTo;
        }
      } else {
        // The first category is the reference with weight exp(0) = 1. Predictors 0 and ln 2 give
        // weights 1, 1 and 2, so shares 0.25, 0.25 and 0.5.
        const weights = [1, ...own.map((each) => Math.exp(each[i]))];
        const all = weights.reduce((sum, weight) => sum + weight, 0);
        for (let k = 0; k < count; k++) shares[k][i] = weights[k] / all;
      }
    }
    return shares;
  });
  // `classes` follows the picked rows, not the design, so it is indexed by `i` here.
  return { design, classes, rows: picked.map((row, i) => rowOf(row, classLaw(classes[i]))) };
}

/** Classes by their positions. */
function classLaw(shares: Float64Array[]): RowLaw {
  const cdf = (y: number, draw: number) => {
    let sum = 0;
    for (let k = 0; k <= y && k < shares.length; k++) sum += shares[k][draw];
    // Rounding can push the sum of all shares slightly over 1.
    return Math.min(1, sum);
  };
  return {
    discrete: true,
    cdf,
    mass: (y, draw) => shares[y]?.[draw] ?? 0,
    // Finds the first class whose cumulative chance exceeds the share. With shares 0.2, 0.5 and
    // 0.3, a share of 0.2 already gives class 1; the last class takes whatever remains.
    quantile(share, draw) {
      let state = 0;
      while (state < shares.length - 1 && cdf(state, draw) <= share) state++;
      return state;
    },
  };
}

/** Values from several normal classes, and how likely each row belongs to each. */
export function mixtureRows(spec: DistributionFitSpec, parameters: Parameters) {
  // Kept between 2 and 4: no setting gives 2, and 7 gives 4.
  const count = Math.max(2, Math.min(4, Math.round(spec.classes ?? 2)));
  const classes = Array.from({ length: count }, (_, k) => {
    const [weight, mean] = [parameters(`weight_${k + 1}`), parameters(`mu_${k + 1}`)];
    return { weight, mean, spread: parameters(spec.spreads === 'perClass' ? `sigma_${k + 1}` : 'sigma') };
  });
  const cdf = (y: number, draw: number) =>
    classes.reduce(
      (sum, { weight, mean, spread }) =>
        sum + weight[draw] * standardNormalCdf((y - mean[draw]) / spread[draw]),
      0,
    );
  const law: RowLaw = {
    discrete: false,
    cdf,
    mass: () => 0,
    // The share first picks a class by weight, and what is left of it picks a place within that
    // class. With weights 0.3 and 0.7, 0.65 leaves 0.35, half of the second class, hence its mean.
    // Uniform shares thus yield values spread like the mixture, but where classes overlap this is
    // not the inverse of `cdf`.
    quantile(share, draw) {
      let left = share;
      let k = 0;
      while (k < count - 1 && left >= classes[k].weight[draw]) left -= classes[k++].weight[draw];
      const { weight, mean, spread } = classes[k];
      // The cap keeps the result finite when the remaining share reaches the whole weight.
      return mean[draw] + spread[draw] * standardNormalQuantile(Math.min(1 - 1e-12, left / weight[draw]));
    },
  };
  const draws = classes[0].weight.length;
  const membership = spec.rows.map(({ value }) => {
    const shares = classes.map(() => 0);
    for (let draw = 0; draw < draws; draw++) {
      // The constant factor of the normal density is left out, since it cancels in the division
      // below.
      const densities = classes.map(
        ({ weight, mean, spread }) =>
          (weight[draw] / spread[draw]) * Math.exp(-0.5 * ((value - mean[draw]) / spread[draw]) ** 2),
      );
      // Far from every class all densities can underflow to 0; the row is then split evenly
      // instead of becoming NaN. Dividing by `draws` makes the sums averages.
      const all = densities.reduce((sum, density) => sum + density, 0);
      densities.forEach((density, k) => {
        shares[k] += (all > 0 ? density / all : 1 / count) / draws;
      });
    }
    return shares;
  });
  const rows = spec.rows.map(({ value }, row): FittedRow => ({ row, group: '', node: '', value, law }));
  return { rows, labels: classes.map((_, k) => `class ${k + 1}`), membership };
}

/** Whether all groups have the same parameters, so that their values go together. */
export function isOneLaw(spec: LearningSpec): boolean {
  return isShared(spec);
}
