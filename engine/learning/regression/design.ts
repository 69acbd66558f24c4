import { safeIdentifier, termIdentifier } from '../../../common/document/identifiers';
import type { GlmFactor, GlmRow, GlmSpec } from '../../../common/document/learningTypes';
import { DEFAULT_LINKS, type RegressionFamily } from '../../../common/learning/regressionKinds';
import { Refusal } from '../../work/refusal';

/** A column of the linear predictor, with the coefficient that it gets. */
export interface Term {
  /** The coefficient's node; a categorical outcome adds a suffix for each of its categories. */
  id: string;
  name: string;
  kind: 'intercept' | 'slope' | 'level';
  /** By row. */
  values: Float64Array;
  /** Of slopes: the covariate's position. */
  covariate?: number;
  /** The effect is drawn from a population with this spread; else it has a prior of its own. */
  spread?: string;
  /** Of levels: which rows have it. */
  factor?: string;
  level?: string;
  /** Of random slopes: the covariate that the level changes the slope of. */
  slopeOf?: number;
}

/** A spread that effects share, learned with them. */
export interface Spread {
  id: string;
  name: string;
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
  trials: Float64Array;
  /** Logarithms of exposures. */
  offset: Float64Array;
  categories: string[];
  outcomeStates?: Record<string, 'False' | 'True'>;
  standardised: boolean;
  /** Of the covariates, whether they are standardised or not. */
  standardisation: { mean: number[]; sd: number[] };
  /** Of a numeric outcome. */
  average: number;
  deviation: number;
  /** The levels of each factor, in order of first appearance. */
  levels: Map<string, string[]>;
}

/** Reads a regression's rows into columns. Refuses what cannot be fitted, in words. */
export function designOf(spec: GlmSpec): Design {
  const family = (spec.family ?? 'gaussian').toLowerCase() as RegressionFamily;
  if (!Object.hasOwn(DEFAULT_LINKS, family))
    throw new Refusal(`This engine does not know regressions of the family “${spec.family}”.`);
  if (!spec.rows?.length) throw new Refusal('There are no data to learn from yet: add at least one row.');
  const covariates = spec.covariates ?? [];
  const factors = spec.factors ?? [];
  const main = factors.filter(({ interaction }) => !interaction);
  const positions = spec.rows.flatMap((row, i) => (isWhole(row, spec, main.length) ? [i] : []));
  if (!positions.length) throw new Refusal('No row has a number in every column that the regression reads.');
  const rows = positions.map((i) => spec.rows[i]);
  const { outcome, categories, outcomeStates } = outcomeOf(rows, family, spec);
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
  const scaled = columns.map((column, k) =>
    standardised ? column.map((value) => (value - standardisation.mean[k]) / standardisation.sd[k]) : column,
  );
  const numeric = family === 'gaussian';
  const deviation = numeric ? deviationOf(outcome) || 1 : 1;
  const unit = numeric && standardised ? deviation : 1;
  const spreads: Spread[] = [];
  const learned = spec.coefPrior?.treatment === 'learned';
  if (learned && covariates.length)
    spreads.push({
      id: 'tau_b',
      name: 'Coefficient scale (τ)',
      law: (spec.coefPrior as { scalePrior?: string }).scalePrior || 'Uniform(0.0, 10.0)',
    });

  const hasIntercept = spec.intercept !== false && family !== 'ordinal';
  const terms: Term[] = [
    ...(hasIntercept
      ? [
          {
            id: 'b0',
            name: 'Intercept',
            kind: 'intercept' as const,
            values: new Float64Array(rows.length).fill(1),
          },
        ]
      : []),
    ...covariates.map(
      (covariate, k): Term => ({
        id: `b_${safeIdentifier(covariate)}`,
        name: covariate,
        kind: 'slope',
        values: scaled[k],
        covariate: k,
        ...(learned && { spread: 'tau_b' }),
      }),
    ),
  ];
  const levels = new Map<string, string[]>();
  const own = new Map<string, string[]>();
  main.forEach((factor, k) => {
    const texts = rows.map((row) => levelText(row, k, factor, main));
    own.set(factor.name, texts);
    levels.set(factor.name, [...new Set(texts)]);
  });
  for (const factor of factors) {
    if (factor.interaction) addInteraction(terms, factor, own, levels);
    else addLevels(terms, spreads, factor, { texts: own.get(factor.name)!, covariates, scaled, unit });
  }
  return {
    family,
    link: (spec.link ?? DEFAULT_LINKS[family]).toLowerCase(),
    terms: distinct(terms),
    spreads,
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
  };
}

function isWhole(row: GlmRow, { covariates = [], family }: GlmSpec, factors: number) {
  const isText = family === 'categorical' || family === 'ordinal' || family === 'bernoulli';
  const hasOutcome = isText
    ? row.y !== null && row.y !== undefined && String(row.y).trim() !== ''
    : typeof row.y === 'number' && Number.isFinite(row.y);
  const numbers = covariates.every((_, k) => typeof row.x?.[k] === 'number' && Number.isFinite(row.x[k]));
  const levels = Array.from({ length: factors }, (_, k) => String(row.levels?.[k] ?? '').trim()).every(
    Boolean,
  );
  return hasOutcome && numbers && levels && !(row.exposure !== undefined && !(row.exposure > 0));
}

const YES = /^(1|yes|y|true|t|failed|failure|fail|positive|success)$/i;

function outcomeOf(rows: GlmRow[], family: RegressionFamily, spec: GlmSpec) {
  if (family === 'gaussian' || family === 'poisson' || family === 'binomial')
    return { outcome: Float64Array.from(rows, ({ y }) => Number(y)), categories: [] };
  const texts = rows.map(({ y }) => String(y).trim());
  const found = [...new Set(texts)];
  if (family === 'bernoulli') {
    if (found.length > 2)
      throw new Refusal(`A yes/no outcome has two values, and these are ${found.length}.`);
    const numbers = found.every((text) => text === '0' || text === '1');
    const yes = numbers ? '1' : (found.find((text) => YES.test(text)) ?? found[1] ?? '');
    const outcomeStates = Object.fromEntries(
      found.map((text) => [text, text === yes ? 'True' : 'False'] as const),
    );
    return {
      outcome: Float64Array.from(texts, (text) => Number(text === yes)),
      categories: [],
      outcomeStates: numbers ? undefined : outcomeStates,
    };
  }
  const given = (spec.categories ?? []).map((category) => String(category).trim());
  const categories = [
    ...given.filter((category) => found.includes(category)),
    ...found.filter((text) => !given.includes(text)),
  ];
  if (categories.length < 2) throw new Refusal('The outcome needs at least two distinct labels.');
  return { outcome: Float64Array.from(texts, (text) => categories.indexOf(text)), categories };
}

/** A nested level is one within its parent's. */
function levelText(row: GlmRow, position: number, { nestedIn }: GlmFactor, main: GlmFactor[]): string {
  const own = String(row.levels![position]).trim();
  const parent = main.findIndex(({ name }) => name === nestedIn);
  return parent < 0 ? own : `${String(row.levels![parent]).trim()} / ${own}`;
}

function addLevels(
  terms: Term[],
  spreads: Spread[],
  factor: GlmFactor,
  {
    texts,
    covariates,
    scaled,
    unit,
  }: { texts: string[]; covariates: string[]; scaled: Float64Array[]; unit: number },
) {
  const { name, effect, slopes = [], spreadPrior } = factor;
  const id = safeIdentifier(name);
  const levels = [...new Set(texts)];
  const random = effect !== 'fixed';
  const law = spreadPrior?.trim() || `Uniform(0.0, ${Number((5 * unit).toPrecision(4))})`;
  if (random) spreads.push({ id: `tau_${id}`, name: `Spread between levels of ${name} (τ)`, law });
  for (const level of random ? levels : levels.slice(1)) {
    terms.push({
      id: `u_${id}_${termIdentifier(level)}`,
      name: `${name}: ${level}`,
      kind: 'level',
      values: Float64Array.from(texts, (text) => Number(text === level)),
      factor: name,
      level,
      ...(random && { spread: `tau_${id}` }),
    });
  }
  for (const slope of random ? slopes : []) {
    const k = covariates.indexOf(slope);
    if (k < 0) continue;
    const spread = `tau_${id}_${safeIdentifier(slope)}`;
    spreads.push({ id: spread, name: `Spread of the slope of ${slope} between levels of ${name} (τ)`, law });
    for (const level of levels) {
      terms.push({
        id: `slope_${id}_${safeIdentifier(slope)}_${termIdentifier(level)}`,
        name: `${name}: ${level}, slope of ${slope}`,
        kind: 'level',
        values: scaled[k].map((value, i) => (texts[i] === level ? value : 0)),
        factor: name,
        level,
        slopeOf: k,
        spread,
      });
    }
  }
}

/** One effect for each combination of levels beyond the first ones. */
function addInteraction(
  terms: Term[],
  { name, interaction = [] }: GlmFactor,
  own: ReadonlyMap<string, string[]>,
  levels: ReadonlyMap<string, string[]>,
) {
  const [a, b] = interaction.map((factor) => own.get(factor));
  if (!a || !b) throw new Refusal(`The interaction “${name}” names a factor that is not in the regression.`);
  for (const first of levels.get(interaction[0])!.slice(1)) {
    for (const second of levels.get(interaction[1])!.slice(1)) {
      const values = Float64Array.from(a, (text, i) => Number(text === first && b[i] === second));
      if (!values.some(Boolean)) continue;
      terms.push({
        id: `u_${safeIdentifier(name)}_${safeIdentifier(first)}_x_${safeIdentifier(second)}`,
        name: `${name}: ${first} × ${second}`,
        kind: 'level',
        values,
        factor: name,
        level: `${first} × ${second}`,
      });
    }
  }
}

/** Names that differ only in signs give the same id. */
function distinct(terms: Term[]): Term[] {
  const taken = new Set<string>();
  return terms.map((term) => {
    let { id } = term;
    for (let n = 2; taken.has(id.toLowerCase()); n++) id = `${term.id}_${n}`;
    taken.add(id.toLowerCase());
    return { ...term, id };
  });
}

export function meanOf(values: ArrayLike<number>): number {
  let sum = 0;
  for (let i = 0; i < values.length; i++) sum += values[i];
  return sum / values.length;
}

/** The sample standard deviation; 0 for a single value. */
export function deviationOf(values: ArrayLike<number>): number {
  const mean = meanOf(values);
  let squares = 0;
  for (let i = 0; i < values.length; i++) squares += (values[i] - mean) ** 2;
  return values.length > 1 ? Math.sqrt(squares / (values.length - 1)) : 0;
}
