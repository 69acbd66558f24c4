import { safeIdentifier } from '../document/identifiers';

/** An id part of a group's name that is not among the taken ones; it joins them. */
export function groupId(name: string, taken: Set<string>): string {
  const base = name ? safeIdentifier(name).replaceAll('_', '') : 'all';
  let id = base;
  for (let n = 2; taken.has(id.toLowerCase()); n++) id = `${base}x${n}`;
  taken.add(id.toLowerCase());
  return id;
}
