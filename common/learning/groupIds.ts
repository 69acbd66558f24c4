import { entryOf } from '../document/entryOf';
import { type LabelIds, numberedIds, safeIdentifier } from '../document/identifiers';
import type { BetaBinomialSpec, LearningConstruct, MultinomialSpec } from '../document/learningTypes';

/** What stands for a group that is not in the data. */
export const NEW_GROUP = 'a new group';

/** The parameter of such a group, whatever its user calls it: nothing was learned of it but its population. */
export function isNewGroupParameter(
  { id, name = '' }: { id: string; name?: string },
  roles: LearningConstruct['roles'],
): boolean {
  return id.endsWith('_new') && (entryOf(roles, id)?.name ?? name).endsWith(`(${NEW_GROUP})`);
}

/** What stands for each group in node ids: letters and digits alone. */
export function groupIds(names: readonly string[], known?: LabelIds): string[] {
  return numberedIds(names, known, (name) => (name ? safeIdentifier(name).replaceAll('_', '') : 'all'), 'x');
}

/** The rows of each population, by its name: one for every combination of the columns that split them. */
export function splitRows({ rows, splitBy = [] }: Pick<BetaBinomialSpec, 'rows' | 'splitBy'>) {
  const populations = new Map<string, BetaBinomialSpec['rows']>();
  for (const row of rows) {
    const name = splitBy.map((column) => String(row[column] ?? '').trim()).join(', ');
    const own = populations.get(name);
    if (own) own.push(row);
    else populations.set(name, [row]);
  }
  return populations;
}

/** What the groups of a population are called among the labels of its `spec`: each numbers its own. */
export function groupsIn(population: string): string {
  return `group in ${population}`;
}

/** The categories of proportions; one without a name is called by its place. */
export function categoryNames({ categories = [] }: Partial<MultinomialSpec>): string[] {
  return categories.map((category, i) => String(category).trim() || `c${i + 1}`);
}

/** Whether the rows belong to more than one group: only then can groups be pooled in other ways. */
export function hasSeveralGroups(rows: readonly { group?: unknown }[] | undefined): boolean {
  return new Set(rows?.map(({ group }) => String(group ?? '').trim())).size > 1;
}
