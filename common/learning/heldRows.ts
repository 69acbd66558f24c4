import type { LearningSpec } from '../document/learningTypes';

/** From so many values on one node holds them all, unless they are in too many groups to be learned at once. */
const [MANY, MOST_GROUPS] = [2000, 50];

/** Whether one node of the network stands for all values of a fit or of lifetimes. */
export function isHeld({ rows }: LearningSpec): boolean {
  const own = (rows ?? []) as { group?: unknown }[];
  return own.length > MANY && new Set(own.map(({ group }) => String(group ?? '').trim())).size <= MOST_GROUPS;
}
