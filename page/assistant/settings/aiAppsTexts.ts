/*
 * Words the heading of a failed consent change, naming the app it concerned where the list still
 * has it.
 */
import { agentDisplayName, agentKey } from '../../../common/bridge/agentConsent';
import type { AgentConsentChange, AgentConsentState } from '../../../common/bridge/agentTypes';

/** What did not work when a change of the list failed. */
export function consentChangeFailureText(
  { agents }: Pick<AgentConsentState, 'agents'>,
  change: AgentConsentChange,
): string {
  if (change.op === 'enable')
    return change.enabled ? 'AI apps could not be let in' : 'AI apps could not be shut out';
  const agent = agents.find((each) => agentKey(each) === change.key);
  const name = agent ? agentDisplayName(agent) : 'The app';
  if (change.op === 'forget') return `${name} could not be forgotten`;
  if (change.op === 'results') return `${name}’s permission to read results could not be changed`;
  // What is left is the change that carries `allowed`: true gives “could not be allowed”, false
  // “could not be refused”.
  return `${name} could not be ${change.allowed ? 'allowed' : 'refused'}`;
}
