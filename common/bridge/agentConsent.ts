import type { AgentCaller, AgentConsentChange, AgentConsentRecord, AgentConsentState } from './agentTypes';

/** Tells a program from others in the list of AI apps. Every program that writes the list uses this rule. */
export function agentKey({ script, publisher, name = '', path = '' }: AgentCaller): string {
  if (script) return `script:${script.toLowerCase()}`;
  return publisher ? `signed:${publisher}|${name.toLowerCase()}` : `path:${path.toLowerCase()}`;
}

/** A question that was asked longer ago stands no more: whoever asked it has ended. */
export const QUESTION_MS = 10 * 60_000;

/** Whether a question to the user that was asked at this time may still wait for its answer. */
export function isQuestionOpen(asked: string | undefined): boolean {
  return Date.now() - Date.parse(asked ?? '') < QUESTION_MS;
}

/** How the list names a program, and by whom it is signed. */
export function agentDisplayName({ name = '', script, runtime, publisher }: AgentCaller): string {
  if (script)
    return `${name} (a ${runtime?.trim() || 'script'}${runtime?.trim() ? ' script' : ''}, not signed by a publisher)`;
  if (!publisher) return `${name} (not signed by a publisher)`;
  return publisher.toLowerCase() === name.toLowerCase() ? name : `${name} (${publisher})`;
}

/** The list after a change; the same list when the change names no program of it. */
export function applyAiAppsChange(
  state: AgentConsentState,
  change: AgentConsentChange,
  now = new Date(),
): AgentConsentState {
  if (change.op === 'enable') return { ...state, enabled: change.enabled };
  const agents = changedAgents(state.agents, change, now);
  return agents === state.agents ? state : { ...state, agents };
}

/** The records after a change of one program: the first with the key. */
export function changedAgents<Agent extends AgentConsentRecord>(
  agents: Agent[],
  change: Exclude<AgentConsentChange, { op: 'enable' }>,
  now: Date,
): Agent[] {
  const place = agents.findIndex((agent) => agentKey(agent) === change.key);
  if (place < 0) return agents;
  if (change.op === 'forget') return agents.toSpliced(place, 1);
  const { askedAt, resultsAskedAt, ...answered } = agents[place];
  const changed =
    change.op === 'results'
      ? { ...answered, ...(askedAt && { askedAt }), results: change.allowed }
      : {
          ...answered,
          ...(resultsAskedAt && { resultsAskedAt }),
          allowed: change.allowed,
          decidedAt: secondsOf(now),
        };
  return agents.with(place, changed as Agent);
}

function secondsOf(time: Date) {
  return time.toISOString().replace(/\.\d+Z$/, 'Z');
}
