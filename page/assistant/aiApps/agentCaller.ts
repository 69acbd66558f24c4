import type { AgentCaller } from '../../../common/bridge/agentTypes';

/** How the user is told which program calls. */
export function callerDisplayName(caller: AgentCaller | null): string {
  const name = caller?.name?.trim();
  if (!name) return 'An AI app';
  const runtime = caller?.runtime?.trim();
  if (caller?.script) return runtime ? `${name} (a ${runtime} script)` : `${name} (a script)`;
  const publisher = caller?.publisher?.trim();
  return publisher && publisher.toLowerCase() !== name.toLowerCase() ? `${name} (${publisher})` : name;
}

/** Whether the program can be told from others: only then may the user allow more than one call at once. */
export function isKnownCaller(caller: AgentCaller | null): caller is AgentCaller {
  return !!(caller?.script || caller?.publisher || caller?.path);
}

/** What "Allow while this model is open" holds for: one program and one model. */
export function allowanceKey({ script, publisher, name, path }: AgentCaller, modelId: string): string {
  const program = script
    ? `script:${script}`
    : [publisher ?? '', name ?? '', publisher ? '' : (path ?? '')].join('|');
  return `${program}|${modelId}`.toLowerCase();
}
