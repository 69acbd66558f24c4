/** What other requests call the run of this one, to cancel it or to ask how far it is. */
export function runNames({ calcId, runId, options, config }: Record<string, unknown>): string[] {
  const nested = (options as { runId?: unknown } | null | undefined)?.runId;
  const analysis = (config as { calcId?: unknown } | null | undefined)?.calcId;
  return [calcId, runId, nested, analysis].filter(
    (name): name is string => typeof name === 'string' && name !== '',
  );
}
