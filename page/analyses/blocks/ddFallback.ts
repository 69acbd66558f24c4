import type { AnalysisEngine } from '../../../common/routes/analysisRouteTypes';

/** What a stood-in report carries: why the particle engine refused. */
export interface FallbackReport {
  fallback?: { refused: string };
}

interface FallbackRun<Report> {
  particle(): Promise<Report>;
  dd(): Promise<Report>;
  /** Discretisation would not help, or nobody waits any more. */
  isFatal(error: Error): boolean;
  /** Words the refusal for the user. */
  explain?(error: Error): string;
}

/** Runs an analysis on the particle engine, and on discretisation where that refuses it. */
export async function runWithDdFallback<Report extends object>({
  particle,
  dd,
  isFatal,
  explain = ({ message }) => message,
}: FallbackRun<Report>): Promise<{ report: Report & FallbackReport; engine: AnalysisEngine }> {
  try {
    return { report: await particle(), engine: 'tpx' };
  } catch (error) {
    if (isFatal(error as Error)) throw error;
    const refused = explain(error as Error);
    return { report: { ...(await dd()), fallback: { refused } }, engine: 'dd' };
  }
}

export function ddFallbackNote({ fallback }: FallbackReport): string | null {
  if (!fallback?.refused) return null;
  const refused = fallback.refused.replace(/[.\s]+$/, '');
  return `The particle engine (TRAVEX) refused this sweep: ${refused}. It ran on Dynamic Discretisation (DD) instead.`;
}

/** Names the nodes that have no tail because their states are no numbers; null when there are none. */
export function noTailFiguresNote(names: readonly string[] = []): string | null {
  if (!names.length) return null;
  const have = names.length > 1 ? 'they have' : 'it has';
  return `Not on a numeric scale, so ${have} no tail figures: ${names.join(', ')}.`;
}
