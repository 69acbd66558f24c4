import { type LabelIds, safeIdentifier, termIdentifier } from '../document/identifiers';
import type { GlmFactor, GlmSpec } from '../document/learningTypes';
import { crossedLevel, mainFactors, type RegressionRows, regressionRows } from './regressionRows';

/** A coefficient: what it belongs to, and which node holds it. */
export interface RegressionTerm {
  /** `coefficientId` gives the node, which differs by equation. */
  id: string;
  name: string;
  kind: 'intercept' | 'slope' | 'level';
  /** Of slopes: the covariate's position. */
  covariate?: number;
  /** Of levels; an interaction's level names both: "a × b". */
  factor?: string;
  level?: string;
  /** Of levels: the covariate whose slope they change, in place of the outcome itself. */
  slopeOf?: number;
  /** The node of the spread that the effect shares with others. */
  spread?: string;
}

/** A spread that effects share, learned with them. */
export interface RegressionSpread {
  id: string;
  name: string;
  /** Absent for the one that all slopes share. */
  factor?: string;
  slopeOf?: number;
}

/** An outcome with labels has one for each of them but the first; all others have one. */
export interface RegressionEquation {
  category?: string;
  suffix: string;
}

export interface RegressionTerms {
  terms: RegressionTerm[];
  /** The first level of each fixed factor: the others count against it, so it has no node. */
  references: RegressionTerm[];
  spreads: RegressionSpread[];
  equations: RegressionEquation[];
  /** Of an outcome with labels; the others count against the first. */
  categories: string[];
  /** All levels of each factor that is no interaction. */
  levels: ReadonlyMap<string, string[]>;
  /** The nodes of a predicted row; `covariates` and `factors` in their order, interactions left out. */
  inputs: { covariates: string[]; factors: string[]; trials: string; exposure: string };
}

/** The thresholds of an ordinal outcome stand in its place. */
export function hasIntercept({ intercept, family }: Partial<GlmSpec>): boolean {
  return intercept !== false && family?.toLowerCase() !== 'ordinal';
}

/**
 * All terms of a regression with their nodes. Names that give the same identifier, such as "a b" and "a-b" or any
 * two in another script, are numbered in the order of the `spec`, unless that says what they had before: never
 * make such an id elsewhere.
 */
export function regressionTerms(
  spec: Partial<GlmSpec>,
  data: RegressionRows = regressionRows(spec),
): RegressionTerms {
  const { covariates = [], factors = [], labelIds = {} } = spec;
  const family = (spec.family ?? 'gaussian').toLowerCase();
  const nameTerm = namer(labelIds.term);
  const nameNode = namer(labelIds.node);
  const numbered = (term: RegressionTerm) => ({
    ...term,
    id: nameTerm(term.id, term.kind === 'intercept' ? '' : term.name),
  });

  const spreads = spreadsOf(spec).map((spread) => ({ ...spread, id: nameNode(spread.id, spread.name) }));
  const shared = spreads.find(({ factor }) => factor === undefined)?.id;
  const slopes = covariates.map((name, covariate): RegressionTerm => {
    const term = { id: `b_${safeIdentifier(name)}`, name, kind: 'slope' as const, covariate };
    return shared ? { ...term, spread: shared } : term;
  });
  const terms = [
    ...(hasIntercept(spec) ? [{ id: 'b0', name: 'Intercept', kind: 'intercept' as const }] : []),
    ...slopes,
    ...factors.flatMap((factor) =>
      factor.interaction
        ? crossedTerms(factor, data)
        : factor.effect === 'fixed'
          ? levelTerms(factor, data).slice(1)
          : spreads.flatMap((spread) =>
              spread.factor === factor.name ? levelTerms(factor, data, spread, covariates) : [],
            ),
    ),
  ].map(numbered);
  const ids = terms.map(({ id }) => id);
  const equations =
    family === 'categorical'
      ? data.categories
          .slice(1)
          .map((category) => ({ category, suffix: nameNode(`_${safeIdentifier(category)}`, category, ids) }))
      : [{ suffix: nameNode('', '', ids) }];
  const inputOf = (name: string) => nameNode(`${safeIdentifier(name)}_pred`, newRowLabel(name));
  return {
    terms,
    // Numbered last, so that the levels with nodes keep the ids they have without them.
    references: factors
      .filter(({ interaction, effect }) => !interaction && effect === 'fixed')
      .flatMap((factor) => levelTerms(factor, data).slice(0, 1))
      .map(numbered),
    spreads,
    equations,
    categories: data.categories,
    levels: data.levels,
    inputs: {
      covariates: covariates.map(inputOf),
      factors: mainFactors(spec).map(({ name }) => inputOf(name)),
      trials: inputOf('trials'),
      exposure: inputOf('exposure'),
    },
  };
}

/** By which the node of a predicted row's covariate or factor is known. */
export function newRowLabel(name: string): string {
  return `${name} (new case)`;
}

/** The node that holds a term's coefficient in one of the equations. */
export function coefficientId({ id }: Pick<RegressionTerm, 'id'>, { suffix }: RegressionEquation): string {
  return `${id}${suffix}`;
}

function spreadsOf(spec: Partial<GlmSpec>): RegressionSpread[] {
  const { covariates = [], coefPrior } = spec;
  const shared = coefPrior?.treatment === 'learned' && covariates.length > 0;
  return [
    ...(shared ? [{ id: 'tau_b', name: 'Coefficient scale (τ)' }] : []),
    ...mainFactors(spec).flatMap(({ name, effect, slopes = [] }) => {
      if (effect === 'fixed') return [];
      const id = `tau_${safeIdentifier(name)}`;
      return [
        { id, name: `Spread between levels of ${name} (τ)`, factor: name },
        ...slopes
          .filter((slope) => covariates.includes(slope))
          .map((slope) => ({
            id: `${id}_${safeIdentifier(slope)}`,
            name: `Spread of the slope of ${slope} between levels of ${name} (τ)`,
            factor: name,
            slopeOf: covariates.indexOf(slope),
          })),
      ];
    }),
  ];
}

/** One term for each level, of a random factor on the outcome or on a covariate's slope. */
function levelTerms(
  { name }: GlmFactor,
  { levels }: RegressionRows,
  { id: spread, slopeOf }: Partial<RegressionSpread> = {},
  covariates: string[] = [],
): RegressionTerm[] {
  const slope = slopeOf === undefined ? undefined : covariates[slopeOf];
  const stem =
    slope === undefined
      ? `u_${safeIdentifier(name)}`
      : `slope_${safeIdentifier(name)}_${safeIdentifier(slope)}`;
  return levels.get(name)!.map((level) => ({
    id: `${stem}_${termIdentifier(level)}`,
    name: `${name}: ${level}${slope === undefined ? '' : `, slope of ${slope}`}`,
    kind: 'level',
    factor: name,
    level,
    ...(slopeOf !== undefined && { slopeOf }),
    ...(spread && { spread }),
  }));
}

/** One term for each pair of levels beyond the first ones that occurs in the data. */
function crossedTerms(
  { name, interaction = [] }: GlmFactor,
  { texts, levels }: RegressionRows,
): RegressionTerm[] {
  const found = new Set(texts.get(name));
  const [first = [], second = []] = interaction.map((factor) => levels.get(factor)?.slice(1));
  return first.flatMap((a) =>
    second.flatMap((b) => {
      const level = crossedLevel(a, b);
      if (!found.has(level)) return [];
      const id = `u_${safeIdentifier(name)}_${safeIdentifier(a)}_x_${safeIdentifier(b)}`;
      return [{ id, name: `${name}: ${level}`, kind: 'level' as const, factor: name, level }];
    }),
  );
}

/**
 * Gives a label the id that it is known by, else a text, numbered when that was given before; with stems, until it is
 * new behind every one of them.
 */
function namer(known: LabelIds = {}) {
  const own = new Map(Object.entries(known));
  const kept = new Set([...own.values()].map((id) => id.toLowerCase()));
  const taken = new Set<string>();
  const numbers = new Map<string, number>();
  return (text: string, label: string, stems: readonly string[] = ['']) => {
    const isTaken = (id: string) => stems.some((stem) => taken.has(`${stem}${id}`.toLowerCase()));
    let id = own.get(label);
    if (id === undefined || isTaken(id)) {
      const base = text.replace(/_{2,}/g, '_');
      let number = numbers.get(base) ?? 1;
      const idAt = (n: number) => (n > 1 ? `${base}_${n}` : base);
      while (isTaken(idAt(number)) || kept.has(idAt(number).toLowerCase())) number++;
      numbers.set(base, number);
      id = idAt(number);
    }
    for (const stem of stems) taken.add(`${stem}${id}`.toLowerCase());
    return id;
  };
}
