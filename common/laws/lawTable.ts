import { BETA_LAWS } from './betaLaws';
import { CENTRED_LAWS, POSITIVE_LAWS } from './continuousLaws';
import { DISCRETE_LAWS } from './discreteLaws';
import { EXTREME_LAWS } from './extremeLaws';
import type { Law, LawParameters } from './lawTypes';

const ROWS = [...CENTRED_LAWS, ...POSITIVE_LAWS, ...BETA_LAWS, ...EXTREME_LAWS, ...DISCRETE_LAWS];

export type LawName = (typeof ROWS)[number]['name'];

/** Every law that an expression may name, by its name there. */
export const LAWS: Record<string, Law> = Object.fromEntries(ROWS.map((law) => [law.name, law]));

/** The laws that people choose and write; no node may take their names. */
export const OFFERED_LAWS: readonly LawName[] = namesOf(({ byRecipe }) => !byRecipe);

/** Laws of a diagnostic test's validation counts. They must be the whole expression of a node. */
export const BETA_COUNT_LAWS: ReadonlySet<string> = new Set(namesOf(({ byRecipe }) => !!byRecipe));

function namesOf(belongs: (law: Law) => boolean): LawName[] {
  return ROWS.filter(belongs).map(({ name }) => name);
}

/** The law of that name; undefined for formulas, builders and unknown names. */
export function lawOf(name: string): Law | undefined {
  return Object.hasOwn(LAWS, name) ? LAWS[name] : undefined;
}

/** The four numbers that a law's functions take, from the arguments that the expression gives. */
export function lawParameters(law: Law, given: readonly number[]): LawParameters {
  const optional = law.optional ?? [];
  const required = law.parameters.length - optional.length;
  const at = (i: number) => given[i] ?? (i < required ? Number.NaN : (optional[i - required] ?? 0));
  return [at(0), at(1), at(2), at(3)];
}

/** How many arguments the law takes, without a truncation window: the least and the most. */
export function parameterCounts(law: Law): [least: number, most: number] {
  return [law.parameters.length - (law.optional?.length ?? 0), law.parameters.length];
}
