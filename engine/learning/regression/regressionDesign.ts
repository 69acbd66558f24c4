import type { GlmRow, GlmSpec } from '../../../common/document/learningTypes';
import { spreadOf } from '../../../common/learning/dataFigures';
import { outcomeStatesOf, yesOf } from '../../../common/learning/outcomeLabels';
import { DEFAULT_LINKS, type RegressionFamily } from '../../../common/learning/regressionKinds';
import { regressionRows } from '../../../common/learning/regressionRows';
import {
  type RegressionSpread,
  type RegressionTerm,
  type RegressionTerms,
  regressionTerms,
} from '../../../common/learning/regressionTerms';
import { groupedBy } from '../../../common/lists/groupedBy';
import { keptFor } from '../../../common/lists/keptFor';
import { deviationOf, meanOf } from '../../numeric/moments';
import { Refusal } from '../../work/refusal';

/**
 * A column of the linear predictor, with the coefficient that it gets. Those of covariates are standardised, whatever the
 * network shows: far from 0 or in another unit they would be hard to solve, and their priors would mean something else.
 */
export interface Term extends RegressionTerm {
  /** By row. */
  values: Float64Array;
  /** What the network's coefficient is multiplied by to give the solved one. */
  unit: number;
}

/** A spread that effects share, learned with them. */
export interface Spread extends RegressionSpread {
  /** Of the network's one. */
  law: string;
  unit: number;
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
  trials: Float64Array;
  /** Logarithms of exposures. */
  offset: Float64Array;
  categories: string[];
  outcomeStates?: Record<string, 'False' | 'True'>;
  /** The network shows coefficients of standardised covariates, not in their own units. */
  standardised: boolean;
  /** Of the covariates, whichever the network shows. */
  standardisation: { mean: number[]; sd: number[] };
  /** The place of each covariate at which the solved intercept holds: its average. */
  centre: number[];
  /** The covariates as they are. */
  columns: Float64Array[];
  /** Where the predictor of an average row lies. */
  average: number;
  /** Of a numeric outcome, else 1. */
  deviation: number;
  /** The levels of each factor, in order of first appearance. */
  levels: ReadonlyMap<string, string[]>;
  equations: RegressionTerms['equations'];
  inputs: RegressionTerms['inputs'];
}

/** Reads a regression's rows into columns. Refuses what cannot be fitted, in words. */
export const designOf = keptFor((spec: GlmSpec): Design => {
  const family = (spec.family ?? 'gaussian').toLowerCase() as RegressionFamily;
  if (!Object.hasOwn(DEFAULT_LINKS, family))
    throw new Refusal(`This engine does not know regressions of the family “${spec.family}”.`);
  if (!spec.rows?.length) throw new Refusal('There are no data to learn from yet: add at least one row.');
  const { covariates = [], factors = [], coefPrior } = spec;
  const data = regressionRows(spec);
  const { rows, positions, texts, levels, categories } = data;
  if (!positions.length) throw new Refusal('No row has a number in every column that the regression reads.');
  const uncrossed = factors.find(({ name, interaction }) => interaction && !texts.has(name));
  if (uncrossed)
    throw new Refusal(`The interaction “${uncrossed.name}” names a factor that is not in the regression.`);
  const { outcome, outcomeStates } = outcomeOf(rows, family, categories, spec.outcomeStates);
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
  const offset = Float64Array.from(rows, ({ exposure }) =>
    family === 'poisson' && exposure ? Math.log(exposure) : 0,
  );

  const columns = covariates.map((_, k) => Float64Array.from(rows, ({ x }) => Number(x[k])));
  const standardisation = {
    mean: columns.map(meanOf),
    sd: columns.map((column) => deviationOf(column) || 1),
  };
  const standardised = spec.standardise !== false;
  const { terms, spreads, equations, inputs } = regressionTerms(spec, data);
  // In their own units a line may have to go through 0, or to have a typed prior of its place there.
  const hasIntercept = terms.some(({ kind }) => kind === 'intercept') || family === 'ordinal';
  const isCentred = standardised || (hasIntercept && !spec.coefPriors?.b0);
  const centre = standardisation.mean.map((mean) => (isCentred ? mean : 0));
  const scaled = columns.map((column, k) =>
    column.map((value) => (value - centre[k]) / standardisation.sd[k]),
  );
  const unitOf = (covariate: number | undefined) =>
    standardised || covariate === undefined ? 1 : standardisation.sd[covariate];
  const deviation = family === 'gaussian' ? spreadOf([...outcome]).deviation : 1;
  const spreadLaw = ({ factor, slopeOf }: RegressionSpread) => {
    const wide = (size: number) => `Uniform(0.0, ${Number(size.toPrecision(4))})`;
    if (factor === undefined)
      return (
        (coefPrior as { scalePrior?: string }).scalePrior?.trim() ||
        wide(family === 'gaussian' ? 2.5 * deviation : 10)
      );
    const own = factors.find(({ name }) => name === factor)?.spreadPrior?.trim();
    return own || wide((5 * deviation) / unitOf(slopeOf));
  };
  const rowsWith = new Map(
    [...texts].map(([name, own]) => [name, groupedBy([...own.keys()], (i) => own[i])]),
  );
  const valuesOf = ({ kind, covariate, factor, level, slopeOf }: RegressionTerm) => {
    if (kind === 'intercept') return new Float64Array(rows.length).fill(1);
    if (kind === 'slope') return scaled[covariate!];
    const column = slopeOf === undefined ? undefined : scaled[slopeOf];
    const values = new Float64Array(rows.length);
    for (const i of rowsWith.get(factor!)!.get(level!) ?? []) values[i] = column?.[i] ?? 1;
    return values;
  };
  return {
    family,
    link: (spec.link ?? DEFAULT_LINKS[family]).toLowerCase(),
    terms: terms.map((term) => ({
      ...term,
      values: valuesOf(term),
      unit: unitOf(term.covariate ?? term.slopeOf),
    })),
    spreads: spreads.map((spread) => ({ ...spread, law: spreadLaw(spread), unit: unitOf(spread.slopeOf) })),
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
    centre,
    columns,
    average: averageOf(family, outcome, offset),
    deviation,
    levels,
    equations,
    inputs,
  };
});

function averageOf(family: RegressionFamily, outcome: Float64Array, offset: Float64Array): number {
  if (family === 'gaussian') return meanOf(outcome);
  if (family !== 'poisson') return 0;
  const events = outcome.reduce((sum, count) => sum + count, 0);
  const exposure = offset.reduce((sum, each) => sum + Math.exp(each), 0);
  return Math.log(Math.max(1, events) / exposure);
}

/** The columns for the coefficients as the network shows them. */
export function shownTerms({ terms, standardised, columns }: Design): Term[] {
  if (standardised) return terms;
  return terms.map((term) => {
    if (term.kind === 'slope') return { ...term, values: columns[term.covariate!] };
    return term.unit === 1 ? term : { ...term, values: term.values.map((value) => value * term.unit) };
  });
}

function outcomeOf(
  rows: GlmRow[],
  family: RegressionFamily,
  categories: string[],
  before: GlmSpec['outcomeStates'],
) {
  if (family === 'gaussian' || family === 'poisson' || family === 'binomial')
    return { outcome: Float64Array.from(rows, ({ y }) => Number(y)) };
  const texts = rows.map(({ y }) => String(y).trim());
  if (family === 'bernoulli') {
    const found = [...new Set(texts)];
    if (found.length > 2)
      throw new Refusal(`A yes/no outcome has two values, and these are ${found.length}.`);
    const numbers = found.every((text) => text === '0' || text === '1');
    const yes = yesOf(found, before);
    return {
      outcome: Float64Array.from(texts, (text) => Number(text === yes)),
      outcomeStates: numbers ? undefined : outcomeStatesOf(found, yes),
    };
  }
  if (categories.length < 2) throw new Refusal('The outcome needs at least two distinct labels.');
  const places = new Map(categories.map((category, i) => [category, i]));
  return { outcome: Float64Array.from(texts, (text) => places.get(text)!) };
}
