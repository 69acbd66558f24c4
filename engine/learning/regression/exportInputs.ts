/*
 * Writes the nodes that a regression's outcome depends on and hands back their ids, which the
 * formulas of the outcome refer to. Each covariate becomes a value to set, a table of shares, a
 * link in a joint normal chain or the best of several fitted laws, as the options and the data
 * decide; the factors follow as tables of shares. Laws from the data use one set of row weights,
 * in which a row counts by its exposure or trials. Covariates are written in their given order,
 * because a link of the chain refers to the ones before it.
 */
import { safeIdentifier } from '../../../common/document/identifiers';
import type { GlmSpec } from '../../../common/document/learningTypes';
import { roundedMiddle } from '../../../common/learning/dataFigures';
import { mainFactors, parentFactor, regressionRows } from '../../../common/learning/regressionRows';
import type { ExportOptions } from '../../../common/routes/learningRouteTypes';
import { deviationOf, meanOf } from '../../numeric/moments';
import type { FittedNetwork } from '../exportFitted';
import { lawLikelihood, maximumFit } from '../maximumLikelihood';
import type { NetworkWriter } from '../networkWriter';
import { chainedMean, digits, normalChain, signed } from '../normalChain';
import type { Design } from './regressionDesign';

export interface ExportedInputs {
  /** The nodes of the covariates, in their order, and of the factors by name. */
  covariates: string[];
  /**
   * From a factor's name to the id of its node.
   */
  factors: ReadonlyMap<string, string>;
  /**
   * The laws compared for each covariate that was fitted by itself; empty when covariates are set
   * by hand or joined.
   */
  families: NonNullable<FittedNetwork['inputFamilies']>;
  /** Why covariates that were to go together stand apart. */
  dropped: string | undefined;
}

const ROLE = { role: 'input' };

/** What the outcome depends on as nodes with laws from the data, or with values to set. */
export function writeInputs(
  spec: GlmSpec,
  design: Design,
  options: ExportOptions,
  network: NetworkWriter,
): ExportedInputs {
  const { covariates: names = [] } = spec;
  const weights = rowWeights(design);
  const columns = names.map((_, k) => design.rows.map(({ x }) => x[k]));
  // Values to set take precedence: neither `categorical` nor `dependence` has an effect then.
  const isSet = options.covariates === 'inputs';
  const isCategorical = (name: string) => !isSet && !!options.categorical?.includes(name);
  const continuous = columns.filter((_, k) => !isCategorical(names[k]));
  const together = !isSet && !!options.dependence;
  // Three continuous covariates, for instance, need at least six rows; with fewer, each gets a law
  // of its own and `dropped` says so.
  const joined = together && continuous.length > 1 && design.rows.length > continuous.length + 2;
  const chain = joined ? jointNormal(continuous, weights) : [];
  // Formulas of the joined covariates so far, each less its mean. The length is also the place in
  // `chain`, which holds no categorical covariates: of a, b and c with b categorical, c takes
  // `chain[1]`.
  const centred: string[] = [];
  const families: ExportedInputs['families'] = [];
  const covariates: string[] = [];
  names.forEach((name, k) => {
    const text = { id: network.id(safeIdentifier(name)), name };
    covariates.push(text.id);
    if (isSet) network.numeric(text, `Arithmetic(${middleOf(columns[k])})`, ROLE);
    else if (isCategorical(name)) {
      // Sorted as numbers before they become texts, so that 2 stands before 10. Both the states
      // and the rows go through `String`, which lets `columnOf` find each one.
      const values = [...new Set(columns[k])].sort((a, b) => a - b).map(String);
      const column = columnOf(text, columns[k].map(String), values, 'DiscreteReal');
      writeLabelled(column, undefined, { weights, network });
    } else if (joined) {
      const link = chain[centred.length];
      network.numeric(text, `Normal(${chainedMean(link, centred)}, ${digits(link.variance)})`, ROLE);
      centred.push(signed(`${text.id} + ${digits(-link.mean)}`));
    } else {
      // The first law has the lowest AIC and is written; the others are handed on so that another
      // can be chosen.
      const found = fittedFamilies(columns[k], weights);
      const [{ family, expression }] = found;
      families.push({ node: text.id, chosen: family, families: found });
      network.numeric(text, expression, ROLE, family === 'Poisson' ? 'IntegerInterval' : undefined);
    }
  });
  const main = mainFactors(spec);
  const { texts } = regressionRows(spec);
  // Each factor has its id before any is written, so that one can name its parent wherever that
  // stands in the list.
  const factors = main.map(({ name }) =>
    columnOf({ id: network.id(safeIdentifier(name)), name }, texts.get(name)!, design.levels.get(name)!),
  );
  factors.forEach((factor, k) => {
    writeLabelled(factor, factors[parentFactor(main, k)], { weights, network });
  });
  return {
    covariates,
    factors: new Map(factors.map(({ text }) => [text.name, text.id])),
    families,
    dropped:
      together && !joined
        ? 'The dependence was left out: it needs two continuous covariates and enough rows.'
        : undefined,
  };
}

/** A row of counts stands for as many cases as its exposure or its trials; together they weigh as much as the rows. */
function rowWeights({ family, trials, offset }: Design): Float64Array {
  // Offsets are logarithms, which `Math.exp` turns back into exposures. Trials of 10 and 30
  // average 20 and give weights 0.5 and 1.5; families without trials or exposures have weight 1
  // throughout.
  const sizes = family === 'poisson' ? offset.map(Math.exp) : trials;
  const average = meanOf(sizes);
  return sizes.map((size) => size / average);
}

interface LabelledColumn {
  text: { id: string; name: string };
  type?: 'DiscreteReal';
  states: string[];
  /** The position of each row's state. */
  rows: Int32Array;
}

/**
 * Replaces texts by their places in `states`. Each text must be among them: an `Int32Array` stores
 * a failed lookup as 0, which would count as the first state.
 */
function columnOf(
  text: LabelledColumn['text'],
  texts: string[],
  states: string[],
  type?: LabelledColumn['type'],
): LabelledColumn {
  const places = new Map(states.map((state, i) => [state, i]));
  return { text, type, states, rows: Int32Array.from(texts, (each) => places.get(each)!) };
}

/** States as often as in the data; `within`: the factor whose levels they belong to. */
function writeLabelled(
  { text, type, states, rows }: LabelledColumn,
  within: LabelledColumn | undefined,
  { weights, network }: { weights: Float64Array; network: NetworkWriter },
) {
  // A row of counts for each level of the parent, or a single row without one. With equal weights,
  // a level seen with x, x and y gets the shares 2/3 and 1/3. Each level needs some weight, or its
  // shares are 0 / 0.
  const counts = (within?.states ?? ['']).map(() => new Array<number>(states.length).fill(0));
  rows.forEach((state, row) => {
    counts[within?.rows[row] ?? 0][state] += weights[row];
  });
  const shares = counts.map((own) => {
    const sum = own.reduce((all, each) => all + each, 0);
    return own.map((each) => each / sum);
  });
  network.given(text, { type, states, parents: within ? [within.text.id] : [], shares }, ROLE);
}

/** The joint normal law of the columns, one after another. */
function jointNormal(columns: number[][], weights: Float64Array) {
  // As the weights are 1 on average, the plain mean of the weighted values is the weighted mean,
  // with no further division.
  const average = (values: number[]) => meanOf(values.map((value, row) => weights[row] * value));
  const means = columns.map(average);
  const around = columns.map((column, k) => column.map((value) => value - means[k]));
  // The covariance matrix, flattened row by row in the order of `means`.
  const covariance = around.flatMap((own) =>
    around.map((other) => average(own.map((each, row) => each * other[row]))),
  );
  return normalChain(means, Float64Array.from(covariance));
}

/**
 * Laws that the values can have, the one with the lowest AIC first. `weights`: 1 on average. None ends with the values,
 * as others may be asked for.
 */
function fittedFamilies(values: number[], weights: Float64Array) {
  const average = (own: number[]) => own.reduce((sum, each, i) => sum + weights[i] * each, 0) / own.length;
  // Divides by one less than the number of values: 1, 2 and 3 at equal weights have spread 1. The
  // tiny fallback keeps the variance of a constant column above 0.
  const spreadAround = (own: number[], middle: number) =>
    Math.sqrt(
      (average(own.map((each) => (each - middle) ** 2)) * own.length) / Math.max(1, own.length - 1),
    ) || 1e-6;
  const mean = average(values);
  const spread = spreadAround(values, mean);
  // Spreading a long column into `Math.min` can exceed the limit on arguments; `reduce` cannot.
  const [low, high] = [values.reduce((a, b) => Math.min(a, b)), values.reduce((a, b) => Math.max(a, b))];
  const data = { values, weights };
  // The likelihood is that of the rounded expression, so the AIC judges exactly what gets written.
  // Two parameters and a log-likelihood of -100 give 4 + 200 = 204.
  const found = (family: string, parameters: number[], written = parameters.map(short)) => {
    const expression = `${family}(${written.join(', ')})`;
    return { family, aic: 2 * parameters.length - 2 * lawLikelihood(expression, {}, data), expression };
  };
  // Searches from a = 1 and b = the mean. For the Gamma law b is divided by a in the search, and
  // again in what is written: a = 2 and b = 6 become `Gamma(2, 3)`.
  const searched = (family: 'Gamma' | 'Weibull') => {
    const sought = ['a', 'b'].map((id, i) => ({ id, support: 'positive' as const, start: i ? mean : 1 }));
    const { terms } = maximumFit(
      sought,
      ([a, b]) => lawLikelihood(family === 'Gamma' ? 'Gamma(a, b / a)' : 'Weibull(a, b)', { a, b }, data),
      values.length,
    );
    const [a, b] = terms.map(({ estimate }) => estimate);
    return found(family, family === 'Gamma' ? [a, b / a] : [a, b]);
  };
  const logs = low > 0 ? values.map(Math.log) : [];
  // A column of only 0 and 1 does not count as counts, so no Poisson law is tried for it.
  const counts = values.every((value) => Number.isInteger(value) && value >= 0) && high > 1;
  // Each law is tried only where the values allow it: logarithms need values above 0, and 1 / mean
  // needs a positive mean. An AIC that is not finite is removed before sorting, as NaN would upset
  // the order.
  return [
    found('Normal', [mean, spread ** 2], [middleOf(values, mean), short(spread ** 2)]),
    ...(low > 0
      ? [
          found('LogNormal', [average(logs), spreadAround(logs, average(logs))]),
          searched('Gamma'),
          searched('Weibull'),
        ]
      : []),
    ...(low >= 0 && mean > 0 ? [found('Exponential', [1 / mean])] : []),
    ...(counts ? [found('Poisson', [mean])] : []),
  ]
    .filter(({ aic }) => Number.isFinite(aic))
    .sort((a, b) => a.aic - b.aic);
}

/** The average, as exact as matters beside how far the values lie apart. */
function middleOf(values: number[], middle = meanOf(values)): number {
  // A constant column has no deviation, so its own size, or 1 at zero, sets how finely to round.
  return roundedMiddle({ middle, deviation: deviationOf(values) || Math.abs(middle) || 1 });
}

/**
 * Six significant digits: 1234.5678 becomes 1234.57.
 */
function short(value: number): number {
  return Number(value.toPrecision(6));
}
