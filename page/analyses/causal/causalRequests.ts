import type { Network } from '../../../common/document/documentTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import type { CausalConfig, EffectsConfig, NodeSetting } from '../../../common/routes/causalRouteTypes';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { relatives } from '../../model/views/highlights';
import type { CaseFacts } from './causalCases';
import type { CausalReferenceInFull, CausalScope, CausalSetting } from './causalScope';

/** The case of a request for which no case is known. */
const EFFECTS_DATASET = 'effects';

/** A do() setting as the pages store it: a state or a number, for a node of the scope. */
export interface StoredIntervention {
  /** The node's key in the page's scope. */
  node: string;
  state?: string;
  value?: number | string;
}

/** The settings with their nodes' full names; those that say nothing usable are left out. */
export function interventionRefs(
  interventions: readonly StoredIntervention[],
  scope: Pick<CausalScope, 'refOf' | 'node'>,
): CausalSetting[] {
  return interventions.flatMap(({ node: key, state, value }): CausalSetting[] => {
    const reference = scope.refOf(key);
    if (state !== undefined) return [{ ...reference, state }];
    if (value === undefined || String(value).trim() === '') return [];
    // Policies hold states and numbers alike as typed text.
    const node = scope.node(key);
    const { states = [] } = node?.configuration ?? {};
    const isNumber = isFiniteNumber(Number(value)) && !states.includes(String(value));
    if (isNumber && (!states.length || isContinuousNode(node!)))
      return [{ ...reference, value: Number(value) }];
    return states.length ? [{ ...reference, state: String(value) }] : [];
  });
}

/** What every question in a case says: the outcome, the case, and what is known there. */
export function questionInCase(
  outcome: CausalReferenceInFull,
  { caseId, observations }: Pick<CaseFacts, 'caseId' | 'observations'>,
): CausalConfig {
  return {
    network: outcome.network,
    dataSet: caseId || EFFECTS_DATASET,
    outcome,
    ...(observations.length && { factual: { observations } }),
  };
}

type Policies = readonly NodeSetting[][];

/** The outcome's distribution under each policy, or all of them as a network. */
export function policyEffectsRequest(question: CausalConfig, policies: Policies, referenceIndex: number) {
  return {
    ...question,
    policies: policies.map((interventions) => ({ interventions })),
    referenceIndex,
  };
}

/** How the outcome differs between two policies. */
export function worldContrastRequest(
  question: CausalConfig,
  reference: NodeSetting[],
  policy: NodeSetting[],
): EffectsConfig {
  return { ...question, worldA: { interventions: reference }, worldB: { interventions: policy } };
}

/** The case's do() holds in every world that does not set the node itself. */
export function withCaseInterventions(
  own: readonly CausalSetting[],
  ofCase: readonly CausalSetting[],
): CausalSetting[] {
  return [...heldInterventions(ofCase, own), ...own];
}

/** What is left of the case's do() where some nodes are set otherwise. */
export function heldInterventions(
  ofCase: readonly CausalSetting[],
  set: readonly CausalReferenceInFull[],
): CausalSetting[] {
  return ofCase.filter(
    ({ node, network }) => !set.some((each) => each.node === node && each.network === network),
  );
}

/** Whether what is forced can change the outcome at all: it lies below, or is itself forced. */
export function outcomeReachable(
  { links }: Pick<Network, 'links'>,
  intervened: readonly string[],
  outcome: string | undefined,
): boolean {
  if (!intervened.length || outcome === undefined) return true;
  const arrows = links.map(({ parent, child }) => ({ from: parent, to: child, key: `${parent}->${child}` }));
  return intervened.some((node) => relatives(arrows, node, 'descendants').reached.includes(outcome));
}
