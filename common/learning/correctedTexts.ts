import type { GlmFactor, GlmPrediction, GlmSpec, LearningSpec } from '../document/learningTypes';
import { mainFactors } from './regressionRows';
import { regressionTerms } from './regressionTerms';

/**
 * A text of older data and the one that stands in its place now. Columns may share texts, such as yes and no, so each says
 * which it is of: the member of the `spec` that holds it, with a number for one of several factors.
 */
type CorrectedText = readonly [text: string, now: string, column: string];
export type CorrectedTexts = readonly CorrectedText[];

/**
 * The names that are written otherwise in newer data: only where these are the same but for names, each of which stands in
 * all places of another one and occurred nowhere in its column before. Nothing when there are none.
 */
export function correctedTexts(before: LearningSpec, now: LearningSpec): CorrectedTexts | undefined {
  const columns = new Map<string, Map<string, string>>();
  const isSame = (a: unknown, b: unknown, column: string): boolean => {
    if (typeof a === 'string' && typeof b === 'string') {
      let partners = columns.get(column);
      if (!partners) columns.set(column, (partners = new Map()));
      const partner = partners.get(a) ?? b;
      partners.set(a, partner);
      return partner === b;
    }
    if (Object.is(a, b)) return true;
    if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) return false;
    const [first, second] = [a, b] as Record<string, unknown>[];
    const within = (key: string) => (!Array.isArray(a) ? key : column === 'levels' ? levelsAt(key) : column);
    for (const key in first) if (!isSame(first[key], second[key], within(key))) return false;
    for (const key in second) if (second[key] !== undefined && first[key] === undefined) return false;
    return true;
  };
  const namesOf = ({ factors }: LearningSpec) => Array.isArray(factors) && factors.map(({ name }) => name);
  if (!isSame(namesOf(before), namesOf(now), 'factors') || !isSame(dataOf(before), dataOf(now), ''))
    return undefined;
  const corrected: CorrectedText[] = [];
  for (const [column, partners] of columns) {
    const own = [...partners].filter(([text, partner]) => text !== partner);
    const isClear = new Set(partners.values()).size === partners.size;
    if (own.length && (!isClear || own.some(([, partner]) => partners.has(partner)))) return undefined;
    for (const [text, partner] of own) corrected.push([text, partner, column]);
  }
  return corrected.length ? corrected : undefined;
}

/** The column of a factor's levels. */
export function levelsAt(factor: number | string): string {
  return `levels ${factor}`;
}

/** What a network learns from, with the names of its columns. */
export function dataOf(spec: LearningSpec): LearningSpec {
  const { rows, systems, table, series, counts, variables, outcomes, covariates, categories } = spec;
  return {
    ...{ rows, systems, table, series, counts, variables, outcomes, covariates },
    // Those of a regression stand in its rows, and have an order of their own.
    ...(!rows && { categories }),
  };
}

/** The `spec` with the names as they are written now, wherever its settings say them. */
export function withCorrectedTexts<Spec extends LearningSpec>(spec: Spec, texts: CorrectedTexts): Spec {
  const ownIn = (column: string) => {
    const own = new Map(texts.flatMap(([text, now, of]) => (of === column ? [[text, now]] : [])));
    return (text: string) => own.get(text) ?? text;
  };
  const { predict, factors, categories, unplaced, outcomeStates } = spec as Partial<GlmSpec>;
  const [inFactors, inCovariates] = [ownIn('factors'), ownIn('covariates')];
  const inOutcome = ownIn(spec.rows ? 'y' : 'categories');
  return {
    ...spec,
    ...(predict && { predict: inNewCase(spec, predict, ownIn) }),
    ...(factors && {
      factors: factors.map(({ name, reference, slopes, nestedIn, interaction, ...factor }) => ({
        ...factor,
        name: inFactors(name),
        ...(reference !== undefined && { reference: ownIn(levelsOf(factors, name))(reference) }),
        ...(slopes && { slopes: slopes.map(inCovariates) }),
        ...(nestedIn !== undefined && { nestedIn: inFactors(nestedIn) }),
        ...(interaction && { interaction: interaction.map(inFactors) }),
      })),
    }),
    ...(categories && { categories: categories.map(inOutcome) }),
    ...(unplaced && { unplaced: unplaced.map(inOutcome) }),
    ...(outcomeStates && {
      outcomeStates: Object.fromEntries(
        Object.entries(outcomeStates).map(([label, state]) => [inOutcome(label), state]),
      ),
    }),
  };
}

function levelsOf(factors: GlmFactor[], factor: string): string {
  return levelsAt(mainFactors({ factors }).findIndex(({ name }) => name === factor));
}

function inNewCase(
  spec: LearningSpec,
  predict: GlmPrediction & { group?: string },
  ownIn: (column: string) => (text: string) => string,
) {
  const { group, levels, levelLabels } = predict;
  const inputs = levelLabels && spec.factors ? regressionTerms(spec as Partial<GlmSpec>).inputs.factors : [];
  const columnOf = (id: string) => (inputs.includes(id) ? levelsAt(inputs.indexOf(id)) : 'group');
  return {
    ...predict,
    ...(group !== undefined && { group: ownIn('group')(group) }),
    ...(levels && { levels: levels.map((level, i) => ownIn(levelsAt(i))(level)) }),
    ...(levelLabels && {
      levelLabels: Object.fromEntries(
        Object.entries(levelLabels).map(([id, labels]) => [id, labels.map(ownIn(columnOf(id)))]),
      ),
    }),
  };
}
