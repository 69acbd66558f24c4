import type { ParentLink } from '../../../common/document/documentTypes';

/** Whether links lead from the start to the target, from parent to child. */
export function pathExists(links: ParentLink[], target: string, start: string): boolean {
  const children = new Map<string, string[]>();
  for (const { parent, child } of links) {
    const known = children.get(parent);
    if (known) known.push(child);
    else children.set(parent, [child]);
  }
  const seen = new Set<string>();
  const open = [start];
  while (open.length) {
    const id = open.pop()!;
    if (id === target) return true;
    if (seen.has(id)) continue;
    seen.add(id);
    open.push(...(children.get(id) ?? []));
  }
  return false;
}
