/*
 * Turns the rows of a regression into the columns that a fit works on, and refuses in words what
 * cannot be fitted. `designOf` settles the family first, since the meaning of the outcome, the
 * trials, the offset and the default spread laws depends on it, and then has `regressionRows` pick
 * the usable rows. The outcome, trials, offset and covariate columns are built from those rows and
 * run parallel to them, so index i means the same row in each. `regressionTerms` names the terms,
 * and their values are filled in last from the scaled covariates and the factor texts.
 */
import type { GlmRow, GlmSpec } from '../../../common/document/learningTypes';
import { DEFAULT_LINKS, type RegressionFamily } from '../../../common/learning/regressionKinds';
import { regressionRows } from '../../../common/learning/regressionRows';
import {
  type RegressionSpread,
  type RegressionTerm,
  type RegressionTerms,
  regressionTerms,
} from '../../../common/learning/regressionTerms';
import { deviationOf, meanOf } from '../../numeric/moments';
import { Refusal } from '../../work/refusal';

/** A column of the linear predictor, with the coefficient that it gets. */
export interface Term extends RegressionTerm {
  /** By row. */
  values: Float64Array;
}

/** A spread that effects share, learned with them. */
export interface Spread extends RegressionSpread {
  /**
   * Written as an expression, such as `Uniform(0.0, 10.0)`: the typed prior, or a default where
   * none was typed.
   */
  law: string;
}

export interface Design {
  family: RegressionFamily;
  link: string;
  terms: Term[];
  spreads: Spread[];
  /** The rows that can be used, and how many are left out. */
  rows: GlmRow[];
  positions: number[];
  leftOut: number;
  /** Numbers; yes/no 1 or 0; positions in `categories`. */
  outcome: Float64Array;
  /**
   * 1 for each row unless the family is binomial.
   */
  trials: Float64Array;
  /** Logarithms of exposures. */
  offset: Float64Array;
  categories: string[];
  /**
   * Which label stands for which state; set for yes/no outcomes only, and not when their values
   * are already 0 and 1.
   */
  outcomeStates?: Record<string, 'False' | 'True'>;
  standardised: boolean;
  /** Of the covariates, whether they are standardised or not. */
  standardisation: { mean: number[]; sd: number[] };
  /** Of a numeric outcome. */
  average: number;
  /**
   * 1 for other outcomes, and for a numeric one that does not vary, so it can be divided by.
   */
  deviation: number;
  /** The levels of each factor, in order of first appearance. */
  levels: ReadonlyMap<string, string[]>;
  equations: RegressionTerms['equations'];
  inputs: RegressionTerms['inputs'];
}

/** Reads a regression's rows into columns. Refuses what cannot be fitted, in words. */
export function designOf(spec: GlmSpec): Design {
  const family = (spec.family ?? 'gaussian').toLowerCase() as RegressionFamily;
  // Own keys only, so that an inherited name such as “constructor” does not pass for a family.
  if (!Object.hasOwn(DEFAULT_LINKS, family))
    throw new Refusal(`This engine does not know regressions of the family “${spec.family}”.`);
  if (!spec.rows?.length) throw new Refusal('There are no data to learn from yet: add at least one row.');
  const { covariates = [], factors = [], coefPrior } = spec;
  const data = regressionRows(spec);
  const { rows, positions, texts, levels, categories } = data;
  if (!positions.length) throw new Refusal('No row has a number in every column that the regression reads.');
  // Checked before any values are read, because `valuesOf` takes for granted that each factor of a
  // term has texts.
  const uncrossed = factors.find(({ name, interaction }) => interaction && !texts.has(name));
  if (uncrossed)
    throw new Refusal(`The interaction “${uncrossed.name}” names a factor that is not in the regression.`);
  const { outcome, outcomeStates } = outcomeOf(rows, family, categories);
  // A row's own trials come before `trialsEach`. A 0 is kept, and then only 0 successes pass the
  // check below.
  const trials = Float64Array.from(rows, (row) =>
    family === 'binomial' ? (row.trials ?? spec.trialsEach ?? 1) : 1,
  );
  if (
    family === 'binomial' &&
    outcome.some((count, i) => !(Number.isInteger(count) && count >= 0 && count <= trials[i]))
  )
    throw new Refusal('Each row needs a whole number of successes, from 0 to its trials.');
  if (family === 'poisson' && outcome.some((count) => !(Number.isInteger(count) && count >= 0)))
    throw new Refusal('Counts must be whole numbers, 0 or more.');
  // A Poisson row without an exposure gets 0, which is an exposure of 1, as exp(0) = 1.
  const offset = Float64Array.from(rows, ({ exposure }) =>
    family === 'poisson' && exposure ? Math.log(exposure) : 0,
  );

  const columns = covariates.map((_, k) => Float64Array.from(rows, ({ x }) => Number(x[k])));
  // A covariate that does not vary gets an sd of 1, so that standardising it gives zeros and not 0
  // / 0.
  const standardisation = {
    mean: columns.map(meanOf),
    sd: columns.map((column) => deviationOf(column) || 1),
  };
  const standardised = spec.standardise !== false;
  const scaled = columns.map((column, k) =>
    standardised ? column.map((value) => (value - standardisation.mean[k]) / standardisation.sd[k]) : column,
  );
  const numeric = family === 'gaussian';
  const deviation = numeric ? deviationOf(outcome) || 1 : 1;
  // The scale on which effects lie: that of the outcome where it is numeric and the covariates are
  // standardised, otherwise 1.
  const unit = numeric && standardised ? deviation : 1;
  const { terms, spreads, equations, inputs } = regressionTerms(spec, data);
  const spreadLaw = ({ factor }: RegressionSpread) => {
    if (factor === undefined)
      return (coefPrior as { scalePrior?: string }).scalePrior || 'Uniform(0.0, 10.0)';
    // A factor without a typed prior gets a uniform law up to five units, at four digits: a unit
    // of 2.34567 gives 11.72835, written `Uniform(0.0, 11.73)`.
    const own = factors.find(({ name }) => name === factor)?.spreadPrior?.trim();
    return own || `Uniform(0.0, ${Number((5 * unit).toPrecision(4))})`;
  };
  // A slope hands out the scaled column itself, not a copy, so terms must not change their values
  // in place. A level has 1 in its own rows and 0 elsewhere, or the covariate's value in place of
  // 1 when it bends a slope: texts A, B, A with values 0.5, -1, 2 give level A 0.5, 0, 2.
  const valuesOf = ({ kind, covariate, factor, level, slopeOf }: RegressionTerm) => {
    if (kind === 'intercept') return new Float64Array(rows.length).fill(1);
    if (kind === 'slope') return scaled[covariate!];
    const own = texts.get(factor!)!;
    const column = slopeOf === undefined ? undefined : scaled[slopeOf];
    return Float64Array.from(own, (text, i) => (text === level ? (column?.[i] ?? 1) : 0));
  };
  return {
    family,
    link: (spec.link ?? DEFAULT_LINKS[family]).toLowerCase(),
    terms: terms.map((term) => ({ ...term, values: valuesOf(term) })),
    spreads: spreads.map((spread) => ({ ...spread, law: spreadLaw(spread) })),
    rows,
    positions,
    leftOut: spec.rows.length - rows.length,
    outcome,
    trials,
    offset,
    categories,
    outcomeStates,
    standardised,
    standardisation,
    average: numeric ? meanOf(outcome) : 0,
    deviation,
    levels,
    equations,
    inputs,
  };
}

/**
 * Matches the whole label in any case. “Failed” counts as yes, being the event that is modelled.
 */
const YES = /^(1|yes|y|true|t|failed|failure|fail|positive|success)$/i;

function outcomeOf(rows: GlmRow[], family: RegressionFamily, categories: string[]) {
  if (family === 'gaussian' || family === 'poisson' || family === 'binomial')
    return { outcome: Float64Array.from(rows, ({ y }) => Number(y)) };
  const texts = rows.map(({ y }) => String(y).trim());
  if (family === 'bernoulli') {
    const found = [...new Set(texts)];
    if (found.length > 2)
      throw new Refusal(`A yes/no outcome has two values, and these are ${found.length}.`);
    const numbers = found.every((text) => text === '0' || text === '1');
    // Without a familiar word for yes, the label that appears second is True: “red” and then
    // “blue” makes blue 1. If both labels match, the one that appears first is True.
    const yes = numbers ? '1' : (found.find((text) => YES.test(text)) ?? found[1] ?? '');
    const outcomeStates = Object.fromEntries(
      found.map((text) => [text, text === yes ? 'True' : 'False'] as const),
    );
    return {
      outcome: Float64Array.from(texts, (text) => Number(text === yes)),
      outcomeStates: numbers ? undefined : outcomeStates,
    };
  }
  if (categories.length < 2) throw new Refusal('The outcome needs at least two distinct labels.');
  // Positions count from 0 in the order of `categories`, which must hold each trimmed label, or
  // the outcome becomes NaN.
  const places = new Map(categories.map((category, i) => [category, i]));
  return { outcome: Float64Array.from(texts, (text) => places.get(text)!) };
}
