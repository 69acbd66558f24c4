import type { StoredIntervention } from './causalRequests';

/** One setting of the policy variables. Values are what was chosen or typed. */
export type Policy = { node: string; value: string }[];

const MOST_POLICIES = 8;

/**
 * Every combination of the variables' states, the first variable varying slowest; of many only the two ends. Null when a
 * variable has no states to combine.
 */
export function leverPolicies(
  levers: readonly string[],
  statesOf: (lever: string) => readonly string[],
  most = MOST_POLICIES,
): Policy[] | null {
  if (!levers.length) return [];
  const sizes = levers.map((lever) => statesOf(lever).length);
  if (sizes.includes(0)) return null;
  if (sizes.reduce((product, size) => product * size, 1) > most) return endPolicies(levers, statesOf);
  return levers.reduce<Policy[]>(
    (policies, node) =>
      policies.flatMap((policy) => statesOf(node).map((value) => [...policy, { node, value }])),
    [[]],
  );
}

/** All variables at their first states, and all at their last. */
export function endPolicies(
  levers: readonly string[],
  statesOf: (lever: string) => readonly string[],
): Policy[] {
  return [0, -1].map((end) => levers.map((node) => ({ node, value: statesOf(node).at(end)! })));
}

export function valueIn(policy: Policy, lever: string): string {
  return policy.find(({ node }) => node === lever)?.value ?? '';
}

export function withValue(policy: Policy, lever: string, value: string): Policy {
  const others = policy.filter(({ node }) => node !== lever);
  return value === '' ? others : [...others, { node: lever, value }];
}

export function isCompletePolicy(
  policy: Policy,
  levers: readonly string[],
  statesOf: (lever: string) => readonly string[],
): boolean {
  return levers.every((lever) => {
    const value = valueIn(policy, lever).trim();
    return value !== '' && (statesOf(lever).length > 0 || Number.isFinite(Number(value)));
  });
}

/** The policies without one; the reference stays the same policy, or is the next one when it was that. */
export function withoutPolicy(policies: readonly Policy[], referenceIndex: number, removed: number) {
  return {
    policies: policies.toSpliced(removed, 1),
    referenceIndex: referenceIndex >= removed && referenceIndex > 0 ? referenceIndex - 1 : referenceIndex,
  };
}

/** In the order of the variables, as texts name it. */
export function policySettings(policy: Policy, levers: readonly string[]): StoredIntervention[] {
  return levers.flatMap((node) => {
    const value = valueIn(policy, node);
    return value === '' ? [] : [{ node, value }];
  });
}
