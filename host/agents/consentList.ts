import { agentDisplayName, agentKey, changedAgents } from '../../common/bridge/agentConsent';
import type {
  AgentCaller,
  AgentConsentChange,
  AgentConsentRecord,
  AgentConsentState,
} from '../../common/bridge/agentTypes';
import type { SharedChange } from '../engineSidecar';

/** The slot of the engine service that holds the list for all programs that read or change it. */
export const AGENTS_SLOT = 'zorvik.agents';
/** How often a change is tried again when another program was quicker. */
const TRIES = 8;

export interface AgentConsentList {
  read(): Promise<AgentConsentState>;
  change(change: AgentConsentChange): Promise<AgentConsentState>;
  /** Changes the records of the programs; the same records when there is nothing to change. */
  edit(change: (agents: AgentConsentRecord[]) => AgentConsentRecord[]): Promise<AgentConsentState>;
  /** Whether a changed slot is the list. */
  concerns(change: SharedChange): boolean;
  /** Why this program may not use the modeller's tools; undefined when it may. */
  refusal(caller: AgentCaller | undefined): Promise<string | undefined>;
}

/** The slot's content. What other programs keep in it beside the list is written back as it is. */
interface StoredList {
  enabled?: boolean;
  agents: AgentConsentRecord[];
}

/** The list of AI apps that the user has allowed or refused, read afresh each time: others change it too. */
export function createAgentConsent(
  call: (method: string, params: object) => Promise<unknown>,
): AgentConsentList {
  async function load(): Promise<{ version: number; list: StoredList }> {
    const { version, value } = (await call('shared.get', { name: AGENTS_SLOT })) as {
      version?: unknown;
      value?: unknown;
    };
    return { version: Number(version) || 0, list: listIn(value) };
  }

  const read = async () => stateOf((await load()).list);

  async function rewrite(change: (list: StoredList) => StoredList) {
    for (let tries = 0; tries < TRIES; tries++) {
      const { version, list } = await load();
      const changed = change(list);
      if (changed === list) return stateOf(list);
      const value = JSON.stringify(changed);
      const put = { name: AGENTS_SLOT, value, expectedVersion: version, persist: true };
      const { stored } = (await call('shared.put', put)) as { stored?: boolean };
      if (stored) return stateOf(changed);
    }
    throw new Error('The list of AI apps kept changing; try again.');
  }

  return {
    read,
    change: (change) => rewrite((list) => changedList(list, change)),
    edit: (change) =>
      rewrite((list) => {
        const agents = change(list.agents);
        return agents === list.agents ? list : { ...list, agents };
      }),
    concerns: ({ name }) => name === AGENTS_SLOT,
    async refusal(caller) {
      if (!caller) return 'The modeller serves only AI apps that it can name.';
      const { enabled, agents } = await read();
      if (!enabled)
        return 'The user has switched AI apps off in the modeller: Application settings, AI apps.';
      const known = agents.find((agent) => agentKey(agent) === agentKey(caller));
      if (known?.allowed) return undefined;
      return `Allow ${agentDisplayName(caller)} in the modeller: Application settings, AI apps.`;
    },
  };
}

function listIn(value: unknown): StoredList {
  const list = objectIn(value);
  const agents = Array.isArray(list.agents) ? list.agents : [];
  return { ...list, agents: agents.filter((agent) => agent && typeof agent === 'object') };
}

function objectIn(text: unknown): Record<string, unknown> {
  try {
    const value = JSON.parse(String(text));
    return value && typeof value === 'object' && !Array.isArray(value) ? value : {};
  } catch {
    return {};
  }
}

function changedList(list: StoredList, change: AgentConsentChange): StoredList {
  if (change.op === 'enable') return { ...list, enabled: change.enabled === true };
  if (!['decide', 'results', 'forget'].includes(change.op)) {
    throw new Error(`Unknown change ${(change as { op: unknown }).op}`);
  }
  const answer = change.op === 'forget' ? change : { ...change, allowed: change.allowed === true };
  const agents = changedAgents(list.agents, answer, new Date());
  return agents === list.agents ? list : { ...list, agents };
}

function stateOf({ enabled, agents }: StoredList): AgentConsentState {
  return { enabled: enabled !== false, agents: agents.filter(({ path }) => typeof path === 'string') };
}
