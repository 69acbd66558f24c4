import { booleanStatesOrder, isTrueFirstBoolean } from '../../../common/document/booleanStates';
import type { DataTable } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { GlmFactor } from '../../../common/document/learningTypes';
import { experimentDesignEntry } from '../../../common/learning/experimentDesigns';
import { columnFacts } from '../../model/dataTables/columnTypes';
import { columnOutline } from '../data/columnProfile';
import { REGRESSION_EXAMPLES } from './regressionExamples';
import type { RegressionForm } from './regressionForm';

/** More levels than these are drawn from one population. */
export const MANY_LEVELS = 12;

/** The levels of a column, in the order in which they appear, but no before yes. */
export function levelsOf({ columns, rows }: DataTable, name: string): readonly string[] {
  const column = columns.indexOf(name);
  const { present } = columnFacts(rows, column);
  return present.length === 2 ? booleanStatesOrder([...present]) : present;
}

/** The level that the others are compared with. It stays the same when other rows come first. */
export function referenceOf({ name, reference = '' }: GlmFactor, table: DataTable): string | undefined {
  const levels = levelsOf(table, name);
  return levels.includes(reference) ? reference : levels[0];
}

/** Fixed effects are told against one level, and those of a yes against the no, whichever comes first in the data. */
export function withReference({ reference: before, ...factor }: GlmFactor, table: DataTable): GlmFactor {
  if (factor.interaction) return factor;
  const [no, ...others] = levelsOf(table, factor.name);
  const isTold = factor.effect === 'fixed' || isTrueFirstBoolean([...others, no]);
  const reference = isTold ? referenceOf({ ...factor, reference: before }, table) : undefined;
  return reference === undefined ? factor : { ...factor, reference };
}

/** What people call the groups of a design whose levels are drawn from one population. */
const DESIGN_GROUPS: Partial<Record<RegressionForm['kind'], RegExp>> = {
  blockDesign: /^(?:block|batch|blend)$/i,
  splitPlot: /^(?:block|plot|whole.?plot)$/i,
  repeatedMeasures: /^(?:subject|id|person|patient|participant|animal)$/i,
};

/** What the design needs that the user still has to choose for his own columns. */
export function designNote({ kind }: RegressionForm, factors: readonly GlmFactor[]): string | undefined {
  const design = experimentDesignEntry(kind);
  if (!design) return undefined;
  const randomOnes = ({ effect }: Pick<GlmFactor, 'effect'>) => effect === 'random';
  const needed = design.factors.filter(randomOnes).map(({ name }) => name);
  if (factors.filter(randomOnes).length < needed.length)
    return `This design has random effects for each ${needed.join(' and each ')}: give your column of them the role “group (random effects)” in step 3.`;
  const crosses = design.factors.some(({ interaction }) => interaction);
  return crosses && !factors.some(({ interaction }) => interaction)
    ? 'This design has the interaction of its two treatments: add it in step 3.'
    : undefined;
}

/**
 * How columns of groups enter until the user says otherwise: as the example's design has them, else every column of
 * text and every one that the data set states as a group.
 */
export function defaultFactors({ kind }: RegressionForm, table: DataTable, roles: string[]): GlmFactor[] {
  const design = experimentDesignEntry(kind);
  if (design && table.rows === REGRESSION_EXAMPLES[kind].rows)
    return design.factors.map(({ slopes, interaction, ...factor }) => ({
      ...factor,
      ...(slopes && { slopes: [...slopes] }),
      ...(interaction && { interaction: [...interaction] }),
    }));
  const { columns, stated, types } = table;
  return columns.flatMap((name): GlmFactor[] => {
    const isDeclared = ['labelled', 'ranked'].includes(entryOf(types, name) ?? '');
    const isOfDesign = !!DESIGN_GROUPS[kind]?.test(name.trim());
    const outline = columnOutline(table, name);
    const isGroup = outline.label || isDeclared || stated?.groups?.includes(name);
    if (!(isGroup || isOfDesign) || roles.includes(name)) return [];
    if (isOfDesign) return [{ name, effect: 'random' }];
    const levels = outline.levelsUpTo(MANY_LEVELS + 1) + Number(!outline.isWhole);
    return [{ name, effect: levels > MANY_LEVELS ? 'random' : 'fixed' }];
  });
}

/** The factors that the regression has: of columns that are read, and the interactions of two fixed ones of them. */
export function factorsInUse(factors: readonly GlmFactor[], used: readonly string[]): GlmFactor[] {
  const main = factors.filter(({ name, interaction }) => !interaction && used.includes(name));
  const fixed = main.filter(({ effect }) => effect === 'fixed').map(({ name }) => name);
  const crossed = factors.filter(
    ({ interaction }) => interaction?.length === 2 && interaction.every((name) => fixed.includes(name)),
  );
  return [...main, ...crossed];
}

/** The factors with a changed or a new entry; with null without it, and without what rests on it. */
export function withFactor(
  factors: readonly GlmFactor[],
  name: string,
  patch: Partial<GlmFactor> | null,
): GlmFactor[] {
  if (!patch)
    return factors
      .filter((factor) => factor.name !== name && !factor.interaction?.includes(name))
      .map((factor) => {
        if (factor.nestedIn !== name) return factor;
        const { nestedIn: _gone, ...rest } = factor;
        return rest;
      });
  if (!factors.some((factor) => factor.name === name))
    return [...factors, { name, effect: 'random', ...patch }];
  return factors.map((factor) => (factor.name === name ? { ...factor, ...patch } : factor));
}

/** The factors that this one can be nested in: none that lies within it, however deep. */
export function possibleParents({ name }: GlmFactor, factors: readonly GlmFactor[]): GlmFactor[] {
  const within = new Set([name]);
  for (const _ of factors)
    for (const { name: inner, nestedIn } of factors) if (nestedIn && within.has(nestedIn)) within.add(inner);
  return factors.filter((factor) => !within.has(factor.name));
}

/** The factor as the spec holds it: only what applies to it. */
export function factorForSpec(
  { name, effect, reference, slopes, nestedIn, spreadPrior, interaction }: GlmFactor,
  covariates: readonly string[],
  inUse: readonly GlmFactor[],
): GlmFactor {
  if (interaction) return { name, effect: 'fixed', interaction };
  const varying = effect === 'random' ? (slopes ?? []).filter((slope) => covariates.includes(slope)) : [];
  return {
    ...{ name, effect },
    ...(reference !== undefined && { reference }),
    ...(varying.length && { slopes: varying }),
    ...(nestedIn && inUse.some((factor) => factor.name === nestedIn) && { nestedIn }),
    ...(effect === 'random' && spreadPrior?.trim() && { spreadPrior }),
  };
}

/** What the factor takes for granted, in a sentence or more. */
export function factorAssumption({ name, effect, slopes = [], nestedIn }: GlmFactor): string {
  const first =
    effect === 'fixed'
      ? `${name}: fixed effects — an effect for each level of ${name}, compared with the first; the levels share nothing (classically, a block or treatment factor).`
      : `${name}: random effects — the levels of ${name} are drawn from one population whose spread is learned (partial pooling); conclusions extend to levels not in the data.`;
  const several = slopes.length > 1;
  const varying = slopes.length
    ? ` The slope${several ? 's' : ''} of ${slopes.join(', ')} also ${several ? 'vary' : 'varies'} by ${name} (random slopes).`
    : '';
  const nested = nestedIn
    ? ` Nested in ${nestedIn}: a level of ${name} is identified within its level of ${nestedIn}.`
    : '';
  return `${first}${varying}${nested}`;
}
