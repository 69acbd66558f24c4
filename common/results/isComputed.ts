import type { SummaryStatistics } from '../document/resultTypes';

/** Whether nothing was drawn for the figures. They may rest on a guess, and then are not called exact. */
export function isComputed(statistics: SummaryStatistics | null | undefined): boolean {
  return !!(statistics?.exact || statistics?.computed);
}
