import type { Model, Node } from '../../../common/document/documentTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import type { CounterfactualConfig } from '../../../common/routes/causalRouteTypes';
import { type CaseFacts, caseFacts, caseInterventions } from './causalCases';
import {
  interventionRefs,
  questionInCase,
  type StoredIntervention,
  withCaseInterventions,
} from './causalRequests';
import {
  type CausalScope,
  type CausalSetting,
  causalNodeEntries,
  fullKeyOf,
  keyInScope,
} from './causalScope';
import type { CounterfactualSettings } from './counterfactualKind';

/** What the page asks in one case: who is forced to what, and what is read. */
export interface CounterfactualQuestion {
  scope: CausalScope;
  caseId: string;
  /** The outcome's key. */
  outcome: string | undefined;
  /** The state that yes/no figures are about. */
  event: string | undefined;
  /** The case's and the page's own. */
  forced: CausalSetting[];
}

/** `outcomeNode` and `event` have defaults until they are chosen. Once one that was chosen has gone, the question is open. */
export function counterfactualQuestion(
  model: Model,
  networkId: string,
  { outcomeNode, event, interventions = [], wholeModel }: CounterfactualSettings,
  caseId: string,
): CounterfactualQuestion {
  const scope = causalNodeEntries(model, networkId, wholeModel);
  const chosen =
    outcomeNode === undefined ? defaultOutcomeNode(scope) : keyInScope(outcomeNode, scope, scope);
  const outcome = scope.offers(chosen) ? chosen : undefined;
  return {
    scope,
    caseId,
    outcome,
    event: outcome === undefined ? undefined : (event ?? defaultOutcomeEvent(scope.node(outcome))),
    forced: withCaseInterventions(
      interventionRefs(interventions, scope),
      caseInterventions(model, caseId, networkId),
    ),
  };
}

/** What is forced, as an analysis keeps it. */
export function forcedByKey({ forced, scope }: CounterfactualQuestion): StoredIntervention[] {
  return forced.map(({ network, node, ...set }) => ({ node: fullKeyOf({ network, node }, scope), ...set }));
}

/** The first output of the network, else the first node that is nobody's parent. */
function defaultOutcomeNode({ networkId, networks, keyOf, offers }: CausalScope): string | undefined {
  const { nodes = [], links = [] } = networks.find(({ id }) => id === networkId) ?? {};
  const node =
    nodes.find(({ configuration }) => configuration.output) ??
    nodes.find(({ id }) => links.every(({ parent }) => parent !== id));
  const key = node && keyOf(networkId, node.id);
  return offers(key) ? key : undefined;
}

export function defaultOutcomeEvent(node: Node | undefined): string | undefined {
  const { states = [] } = node?.configuration ?? {};
  if (states.length < 2) return undefined;
  return states.find((state) => /^(yes|true)$/i.test(state)) ?? states.at(-1);
}

/** Of a case that forces nothing, when the page doesn't either. */
const NOTHING_ASKED = 'Pick the outcome and an intervention.';

/** What has to be chosen before the question can be asked. */
export function whatIsMissing(question: CounterfactualQuestion): string | undefined {
  const { scope, outcome, forced } = question;
  if (outcome === undefined || !forced.length) return NOTHING_ASKED;
  return isContinuousNode(scope.node(outcome)!) ? undefined : missingEvent(question);
}

export function missingEvent({ scope, outcome, event }: CounterfactualQuestion): string | undefined {
  if (outcome === undefined || event === undefined) return undefined;
  if (scope.node(outcome)?.configuration.states?.includes(event)) return undefined;
  return `${scope.nameOf(outcome)} no longer has the state “${event}”. Pick another outcome event.`;
}

/** What the engine is asked. Throws a sentence for the user when something has to be chosen first. */
export function counterfactualConfig(model: Model, question: CounterfactualQuestion): CounterfactualConfig {
  const missing = whatIsMissing(question);
  if (missing) throw new Error(missing);
  const { scope, caseId, event, forced } = question;
  const outcome = question.outcome!;
  const node = scope.node(outcome);
  const [{ state, value, ...first }] = forced;
  const asked = questionInCase(scope.refOf(outcome), caseFacts(model, caseId, scope.networkId));
  return {
    ...asked,
    outcome: { ...asked.outcome!, ...(event && node && !isContinuousNode(node) && { event }) },
    treatment: { ...first, treated: state ?? value },
    interventions: forced,
  };
}

/** One cause at two settings. */
export interface Treatment {
  /** Its key. */
  node: string;
  treated: string;
  control: string;
}

/**
 * Holds what happened against what is forced instead, as the cause of the event; where the event did not happen, what
 * is forced would be its cause. Where the case does not tell, the node's first state is no cause, and the last or the
 * forced one is.
 */
export function defaultTreatment(
  { scope, forced, outcome, event }: CounterfactualQuestion,
  { observations }: Pick<CaseFacts, 'observations'>,
): Treatment | undefined {
  const seenAt = (key: string | undefined) =>
    observations.find((observation) => fullKeyOf(observation, scope) === key)?.state;
  const happened = seenAt(outcome);
  const isMissing = happened !== undefined && happened !== event;
  for (const each of forced) {
    const node = fullKeyOf(each, scope);
    const states = scope.node(node)?.configuration.states ?? [];
    const other = states.find((state) => state !== each.state);
    if (each.state === undefined || other === undefined || node === outcome || !scope.offers(node)) continue;
    const seen = seenAt(node);
    if (seen === undefined) {
      const usual = treatmentOf(node, scope);
      return each.state === usual.control ? usual : { ...usual, treated: each.state };
    }
    if (seen === each.state) return { node, treated: each.state, control: other };
    return isMissing
      ? { node, treated: each.state, control: seen }
      : { node, treated: seen, control: each.state };
  }
  const first = possibleCauses(scope, outcome)[0];
  return first === undefined ? undefined : treatmentOf(first, scope);
}

/** The cause that was asked about, where it can still be asked about so. */
export function storedTreatment(
  { treatment }: Partial<CounterfactualConfig> = {},
  scope: CausalScope,
): Treatment | undefined {
  const { node, network = scope.networkId, treated, control } = treatment ?? {};
  const key = node && scope.keyOf(network, node);
  const states = (key && scope.offers(key) && scope.node(key)?.configuration.states) || [];
  const isState = (setting: unknown): setting is string => states.includes(setting as string);
  return key && isState(treated) && isState(control) ? { node: key, treated, control } : undefined;
}

export function possibleCauses(scope: CausalScope, outcome: string | undefined): string[] {
  return scope.entries
    .filter(({ n }) => (n.configuration.states?.length ?? 0) >= 2)
    .map(scope.entryKey)
    .filter((key) => key !== outcome);
}

export function treatmentOf(node: string, scope: CausalScope): Treatment {
  const { states = [] } = scope.node(node)?.configuration ?? {};
  return { node, treated: states.at(-1) ?? '', control: states[0] ?? '' };
}

/** Asks how necessary and how sufficient a cause is. */
export function necessityConfig(
  model: Model,
  { scope, caseId, outcome, event }: CounterfactualQuestion,
  { node, treated, control }: Treatment,
): CounterfactualConfig {
  const question = questionInCase(scope.refOf(outcome!), caseFacts(model, caseId, scope.networkId));
  return {
    ...question,
    outcome: { ...question.outcome!, ...(event && { event }) },
    treatment: { ...scope.refOf(node), treated, control },
  };
}
