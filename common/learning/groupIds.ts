import { safeIdentifier } from '../document/identifiers';

/** What stands for a group that is not in the data. */
export const NEW_GROUP = 'a new group';

/** The parameter of such a group: nothing was learned of it but its population. */
export function isNewGroupParameter({ id, name = '' }: { id: string; name?: string }): boolean {
  return id.endsWith('_new') && name.endsWith(`(${NEW_GROUP})`);
}

/** An id part of a group's name that is not among the taken ones; it joins them. */
export function groupId(name: string, taken: Set<string>): string {
  const base = name ? safeIdentifier(name).replaceAll('_', '') : 'all';
  let id = base;
  for (let n = 2; taken.has(id.toLowerCase()); n++) id = `${base}x${n}`;
  taken.add(id.toLowerCase());
  return id;
}

/** Whether the rows belong to more than one group: only then can groups be pooled in other ways. */
export function hasSeveralGroups(rows: readonly { group?: unknown }[] | undefined): boolean {
  return new Set(rows?.map(({ group }) => String(group ?? '').trim())).size > 1;
}
