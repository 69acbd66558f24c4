import type { Model, NetworkLink, NetworkLinkType } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { networkById } from '../document/modelLookUps';
import { validateNetworkLink } from './networkLinkRules';
import { dynamicStepList, isStepLink } from './stepLinks';

/** The numbered nodes of a network that a dynamic network's node can feed, one at each step. */
interface StepLinkMatch {
  pairs: { step: number; node: string }[];
  type: NetworkLinkType;
  /** Links that the new ones take the place of. */
  replaces: NetworkLink[];
  /** How many of the pairs are not linked yet. */
  added: number;
}

/** Continues the links that lead from the node to "Sales 1" with "Sales 2", "Sales 3" and so on. */
export function matchStepLinksByName(
  model: Model,
  sourceNetworkId: string,
  sourceNodeId: string,
  targetNetworkId: string,
): StepLinkMatch {
  const none: StepLinkMatch = { pairs: [], type: 'MarginalForward', replaces: [], added: 0 };
  const source = networkById(model, sourceNetworkId);
  const target = networkById(model, targetNetworkId);
  if (!source || !isDynamicNetwork(source) || !target || isDynamicNetwork(target)) return none;

  const existing = (model.links ?? []).filter(
    (link) =>
      link.sourceNetwork === sourceNetworkId &&
      link.sourceNode === sourceNodeId &&
      link.targetNetwork === targetNetworkId,
  );
  const linked = new Set(existing.map(({ targetNode }) => targetNode));
  const numbered = target.nodes.flatMap(({ id, name }) => ({ id, ...numberedName(name) }));
  const stems = new Set(numbered.flatMap(({ id, stem }) => (linked.has(id) ? (stem ?? []) : [])));
  if (stems.size !== 1) return none;
  const nodes = new Map(numbered.flatMap(({ id, stem, n }) => (stems.has(stem!) ? [[n!, id]] : [])));

  const without = { ...model, links: model.links?.filter((link) => !existing.includes(link)) };
  const paired = new Set<string>();
  const pairs = dynamicStepList(model, source).flatMap(({ step, label }) => {
    const node = nodes.get(String(step)) ?? nodes.get(String(Number(label || Number.NaN)));
    if (!node || paired.has(node)) return [];
    if (!validateNetworkLink(without, sourceNetworkId, sourceNodeId, targetNetworkId, node, step).ok)
      return [];
    paired.add(node);
    return [{ step, node }];
  });
  if (pairs.length < 2) return none;

  const type = (existing.find(isStepLink) ?? existing[0])?.type ?? 'Marginals';
  const isLinked = ({ step, node }: (typeof pairs)[number]) =>
    existing.some(
      (link) => link.targetNode === node && link.step === step && (link.type ?? 'Marginals') === type,
    );
  return {
    pairs,
    type,
    replaces: existing.filter(({ targetNode }) => paired.has(targetNode)),
    added: pairs.filter((pair) => !isLinked(pair)).length,
  };
}

/** The new links; what a replaced one passes (a percentile, a state) goes on in them. */
export function stepLinksFromMatch(
  sourceNetwork: string,
  sourceNode: string,
  targetNetwork: string,
  { pairs, type, replaces }: StepLinkMatch,
): NetworkLink[] {
  const model = replaces.find((link) => isStepLink(link) && (link.type ?? 'Marginals') === type);
  return pairs.map(({ step, node }) => ({
    ...model,
    sourceNetwork,
    sourceNode,
    targetNetwork,
    targetNode: node,
    type,
    step,
  }));
}

/** "Sales 2019" has the stem "Sales " and the number 2019, here without leading zeros. */
function numberedName(name: string | undefined): { stem?: string; n?: string } {
  const [, stem, digits] = /^(.*?)(\d+)$/s.exec(name?.trim() ?? '') ?? [];
  return digits === undefined ? {} : { stem, n: digits.replace(/^0+(?=\d)/, '') };
}
