/*
 * Turns the settings of a policy search, which are text as typed, into a request for the engine or
 * into a sentence saying what is still missing. `policyQuestion` fills in defaults and drops nodes
 * that are no longer offered, `whatIsMissing` checks the result, and `requestOf` runs only when
 * that check finds nothing. `levelsOf` serves both steps, so what passes the check is exactly what
 * is sent.
 */
import type { Model, Node } from '../../../common/document/documentTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import type { PolicyConfig, PolicyLever, PolicyObjective } from '../../../common/routes/causalRouteTypes';
import { typedNumber, typedPercent } from '../../kit/text/typedNumber';
import { isSameData } from '../../model/basis/digests';
import { type CausalScope, causalNodeEntries } from '../causal/causalScope';
import type { PolicySearchSettings, PolicyVariable } from './policyKind';

/** How many policies are tried in one search. */
export const POLICY_EVALUATION_BUDGET = 60;
export const MOST_VARIABLES = 3;
/**
 * Text like the typed field. It stands in only for a steps value that was never set; an emptied
 * field stays empty and counts as incomplete.
 */
export const DEFAULT_STEPS = '5';

/** What is asked in every case; the rest of the request is the case's. */
type PolicyRequest = Required<Pick<PolicyConfig, 'network' | 'outcome' | 'policy' | 'objective' | 'budget'>>;

/**
 * Exactly one of `request` and `incomplete` is set, so a caller can test either. The other members
 * are there in both cases.
 */
export interface PolicyQuestion {
  scope: CausalScope;
  networkId: string;
  levers: PolicyVariable[];
  /** Key of the node whose figure is to be best: the outcome, or the utility node. */
  target: string | undefined;
  kind: NonNullable<PolicyObjective['kind']>;
  statistic: NonNullable<PolicyObjective['statistic']>;
  /** As typed. */
  percentile: string;
  threshold: string;
  request?: PolicyRequest;
  /** What has to be chosen before it can be asked. */
  incomplete?: string;
}

export function policyQuestion(
  model: Model,
  networkId: string,
  settings: PolicySearchSettings,
): PolicyQuestion {
  // Settings that were never touched ask for the largest mean.
  const { wholeModel, levers = [], objective: kind = 'max', statistic = 'mean', q, t = '' } = settings;
  const scope = causalNodeEntries(model, networkId, wholeModel);
  const target = statistic === 'utility' ? settings.utilityNode : settings.outcomeNode;
  // Variables and a target that the scope does not offer are left out here, so the later steps can
  // look up each remaining key. The older share `q` becomes per cent text, rounded to four
  // decimals because 100 * 0.07 gives 7.000000000000001, and reads as "7".
  const question = {
    ...{ scope, networkId, kind, statistic },
    levers: levers.filter(({ node }) => scope.offers(node)),
    target: scope.offers(target) ? target : undefined,
    percentile: settings.pct ?? (q === undefined ? '' : String(Number((100 * q).toFixed(4)))),
    threshold: t,
  };
  const incomplete = whatIsMissing(question);
  return incomplete ? { ...question, incomplete } : { ...question, request: requestOf(question) };
}

function isNumericNode(node: Node | undefined): boolean {
  return !!node && (isContinuousNode(node) || node.configuration.type === 'DiscreteReal');
}

/** Keys of the nodes that have a mean. */
export function numericKeys({ entries, entryKey }: CausalScope): Set<string> {
  return new Set(entries.filter(({ n }) => isNumericNode(n)).map(entryKey));
}

/**
 * Returns the first thing that is missing, in an order that matters: the target must be known
 * before its node is examined, and there must be variables before their values are checked.
 */
function whatIsMissing(question: PolicyQuestion): string | undefined {
  const { scope, target, levers, statistic, percentile, threshold } = question;
  const isUtility = statistic === 'utility';
  if (!numericKeys(scope).size)
    return 'A policy search needs a numeric node, such as a cost or a profit: this network has none.';
  if (target === undefined) return isUtility ? 'Pick the utility node.' : 'Pick an outcome.';
  if (!isNumericNode(scope.node(target)))
    return isUtility
      ? 'The utility node must be numeric — it is the payoff to average.'
      : 'The outcome must be a numeric node — a mean, quantile or threshold needs numbers.';
  if (!levers.length) return 'Add at least one policy variable.';
  if (levers.some(({ node }) => node === target)) return 'The outcome cannot be a policy variable too.';
  // Text that is no number comes back as 0, which the lower bound of the quantile check then
  // refuses.
  const percent = percentIn(percentile);
  if (statistic === 'quantile' && !(percent > 0 && percent <= 99.9))
    return 'Give the percentile as a % above 0 and at most 99.9 (e.g. 90).';
  // Compared with undefined, since a threshold of 0 is valid.
  if (statistic === 'exceedance' && typedNumber(threshold) === undefined)
    return 'Give the threshold the outcome should exceed.';
  if (levers.some((lever) => !levelsOf(lever, scope)))
    return 'Give each continuous variable a from, a to above it and at least 2 steps.';
  return undefined;
}

/** The field is in per cent, with or without the sign. */
export function percentIn(text: string): number {
  return typedPercent(text) ?? 0;
}

/**
 * To be called only after `whatIsMissing` has returned undefined: the target and the levels of
 * each variable are taken as present.
 */
function requestOf({
  scope,
  target,
  levers,
  kind,
  statistic,
  percentile,
  threshold,
}: PolicyQuestion): PolicyRequest {
  const outcome = scope.refOf(target!);
  // The policy keeps the order of the variables, and `bestAtEnd` in the texts relies on it to
  // match recommended values by position. For a utility search the target is sent both as the
  // outcome and as the `utilityNode`.
  return {
    network: outcome.network,
    outcome,
    policy: levers.map((lever) => ({ ...scope.refOf(lever.node), ...levelsOf(lever, scope) })),
    objective: {
      ...{ kind, statistic },
      ...(statistic === 'quantile' && { q: percentIn(percentile) / 100 }),
      ...(statistic === 'exceedance' && { t: typedNumber(threshold) }),
      ...(statistic === 'utility' && { utilityNode: outcome }),
    },
    budget: { evaluations: POLICY_EVALUATION_BUDGET },
  };
}

/** What is tried of a variable: its states, or so many numbers of a range. */
function levelsOf(
  { node, min = '', max = '', steps = DEFAULT_STEPS }: PolicyVariable,
  scope: CausalScope,
): Pick<PolicyLever, 'states' | 'domain' | 'steps'> | undefined {
  const { states = [] } = scope.node(node)!.configuration;
  // States win over a range, so numbers typed for a node with states are ignored.
  if (states.length) return { states };
  const [from, to, count] = [min, max, steps].map(typedNumber);
  if (from === undefined || to === undefined || count === undefined) return undefined;
  // The count is rounded before it is checked: 1.5 becomes 2 and passes, 1.4 becomes 1 and is
  // refused. Equal ends are refused as well.
  return to > from && Math.round(count) >= 2 ? { domain: [from, to], steps: Math.round(count) } : undefined;
}

/** Whether both ask the same, in whatever case. */
export function isSameRequest(a: PolicyConfig | undefined, b: PolicyConfig | undefined): boolean {
  // The case, its findings and its interventions are left out, as they differ between cases of one
  // question. The result is false when either request is absent.
  const asked = ({ outcome, policy, objective }: PolicyConfig) => [outcome, policy, objective];
  return !!a && !!b && isSameData(asked(a), asked(b));
}
