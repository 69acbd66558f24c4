/*
 * Turns the stored settings into a question that can be put to each case. Keys that the scope does
 * not offer are dropped first, then the outcome's node decides whether effects are numeric, and at
 * last the first thing still missing is put into words. causalEffectsRun takes the outcome as
 * given, so a question is fit to run only while incomplete is undefined.
 */
import type { Model, Node } from '../../../common/document/documentTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import type { CausalEffectsSettings } from './causalEffectsKind';
import { type CausalScope, causalNodeEntries } from './causalScope';
import { isCompletePolicy, type Policy } from './effectPolicies';

/** What the page asks in every case. */
export interface EffectsQuestion {
  scope: CausalScope;
  networkId: string;
  levers: string[];
  policies: Policy[];
  referenceIndex: number;
  /** The outcome's key. */
  outcome: string | undefined;
  outcomeNode: Node | undefined;
  /** Its effects are differences of numbers, else of its states' probabilities. */
  isNumeric: boolean;
  /** What has to be chosen before it can be asked. */
  incomplete?: string;
}

export function effectsQuestion(
  model: Model,
  networkId: string,
  { wholeModel, levers: stored = [], outcomeNode, policies = [], referenceIndex = 0 }: CausalEffectsSettings,
): EffectsQuestion {
  const scope = causalNodeEntries(model, networkId, wholeModel);
  const levers = stored.filter(scope.offers);
  const outcome = scope.offers(outcomeNode) ? outcomeNode : undefined;
  const node = outcome === undefined ? undefined : scope.node(outcome);
  // The reference is held within the policies: a stored 3 with two policies becomes 1, and without
  // policies it is 0, not -1.
  const question = {
    ...{ scope, networkId, levers, policies, outcome },
    referenceIndex: Math.max(0, Math.min(referenceIndex, policies.length - 1)),
    outcomeNode: node,
    isNumeric: !!node && isContinuousNode(node),
  };
  return { ...question, incomplete: whatIsMissing(question) };
}

/**
 * Tells only the first gap. The outcome is checked before the levers are searched for it, and
 * completeness last, once there are two policies or more.
 */
function whatIsMissing({ scope, outcome, levers, policies }: EffectsQuestion): string | undefined {
  if (outcome === undefined) return 'Pick an outcome.';
  if (!levers.length) return 'Add at least one policy variable.';
  if (levers.includes(outcome)) return 'The outcome cannot be a policy variable too.';
  if (!policies.length)
    return 'Add two policies to compare: Add a policy, then give it a value for each variable, twice.';
  if (policies.length === 1)
    return 'Add one more policy to compare with the first: Add a policy and give it a value for each variable.';
  const statesOf = statesIn(scope);
  return policies.every((policy) => isCompletePolicy(policy, levers, statesOf))
    ? undefined
    : 'Give every policy a value for each variable.';
}

/**
 * An unknown key and a node without states both give an empty list.
 */
export function statesIn({ node }: CausalScope): (key: string) => readonly string[] {
  return (key) => node(key)?.configuration.states ?? [];
}
