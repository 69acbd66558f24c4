/** What other requests call the run of this one, to cancel it or to ask how far it is. */
export function runNames({ calcId, runId, options }: Record<string, unknown>): string[] {
  const nested = (options as { runId?: unknown } | null | undefined)?.runId;
  return [calcId, runId, nested].filter((name): name is string => typeof name === 'string' && name !== '');
}
