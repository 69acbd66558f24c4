/*
 * Keeps the choices for a new link as a plain value and turns them into a link of the model. A
 * draft starts with the first fitting choices, and each change returns a copy in which whatever
 * depends on the change is chosen anew, so that the receiving node fits the target and step.
 * Checking and adding are separate: adding does not run the check, so a caller has to do that
 * first. Only adding touches the store; everything else works on the model it is given.
 */
import type { Model, Network, NetworkLinkType, Node } from '../../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../../common/document/engineChoice';
import { timeRoleOf } from '../../../../common/document/nodePredicates';
import { linkEditorKind } from '../../../inspector/network/LinkKindChooser';
import { networkById } from '../../../model/document/modelLookUps';
import { defaultLinkTypeFrom } from '../../../model/document/ownedNetworkView';
import { lagOf } from '../../../model/dynamic/lagRules';
import { linkTypeForSummary, type SummaryStatistic } from '../../../model/links/linkStatistics';
import { type LinkCheckResult, validateNetworkLink } from '../../../model/links/networkLinkRules';
import { isLearningOwned } from '../../../model/networks/ownedNetworks';
import { useModelStore } from '../../../model/store/modelStore';
import { sameNetworkLink } from '../../../model/store/storeModelHelpers';

/** What the dialog of a new link holds. An empty id stands for nothing chosen. */
interface LinkDraft {
  source: string;
  output: string;
  target: string;
  /** Takes the value: an input node, or the node whose first step is set. */
  node: string;
  type: NetworkLinkType;
  /**
   * Kept only with the type "State"; choosing another type or a statistic clears it.
   */
  passState?: string;
  /**
   * Undefined means no particular step. Zero is a case of its own, because another kind of node
   * then takes the value.
   */
  step?: number;
  /**
   * Stays as it was when a type is chosen directly, and is read on adding only if the type is a
   * summary.
   */
  statistic: SummaryStatistic;
  percentile?: number;
}

export function sourceNetworks({ networks }: Model): Network[] {
  return networks.filter(({ nodes }) => nodes.some(isOutput));
}

/**
 * A dynamic network qualifies even without an input node, since its first step can be set in a
 * node that reads itself. Its receiving node may then be empty until step 0 is chosen.
 */
export function targetNetworks({ networks }: Model): Network[] {
  return networks.filter(
    (network) => !isLearningOwned(network) && (isDynamicNetwork(network) || network.nodes.some(isInput)),
  );
}

const isOutput = ({ configuration }: Node) => !!configuration.output;
const isInput = ({ configuration }: Node) => !!configuration.input;

export function outputNodes(model: Model, networkId: string): Node[] {
  return networkById(model, networkId)?.nodes.filter(isOutput) ?? [];
}

/** The nodes that can take the link's value, at the first step or otherwise. */
export function receivingNodes(model: Model, networkId: string, step?: number): Node[] {
  const network = networkById(model, networkId);
  // Only exactly 0 asks for nodes that read themselves; undefined and later steps both ask for
  // inputs. An unknown network gives an empty list.
  return network?.nodes.filter(step === 0 ? (node) => readsItself(network, node) : isInput) ?? [];
}

/**
 * The link to itself must reach back in time: "stock" to "stock" with lag 1 counts, with lag 0 it
 * would not.
 */
function readsItself({ links }: Network, node: Node) {
  return (
    timeRoleOf(node) === 'dynamic' &&
    links.some((link) => link.parent === node.id && link.child === node.id && lagOf(link) > 0)
  );
}

const firstId = (items: readonly { id: string }[]) => items[0]?.id ?? '';

/** What to do before networks can be linked; nothing once some can. */
export function unmarkedEnds(model: Model): string | undefined {
  if (sourceNetworks(model).length && targetNetworks(model).length) return undefined;
  return 'First mark an output node in one network and an input node in another, in the “Connection editor” beside their cards.';
}

export function newLinkDraft(model: Model, activeNetworkId: string): LinkDraft {
  const sources = sourceNetworks(model);
  const targets = targetNetworks(model);
  // The active network is taken only if it has an output; otherwise the first network that has
  // one.
  const source = sources.some(({ id }) => id === activeNetworkId) ? activeNetworkId : firstId(sources);
  // Prefers a network other than the source, and falls back to the first target, which can be the
  // source itself if there is no other.
  const target = targets.find(({ id }) => id !== source)?.id ?? firstId(targets);
  return {
    source,
    output: firstId(outputNodes(model, source)),
    target,
    node: firstId(receivingNodes(model, target)),
    type: defaultLinkTypeFrom(model, source),
    statistic: 'mean',
  };
}

export function withSource(model: Model, draft: LinkDraft, source: string): LinkDraft {
  const kind = linkEditorKind(draft.type);
  // Types that pass the whole distribution follow the default of the new source; a chosen
  // statistic or state survives the change.
  const passesAll = kind === 'marginals' || kind === 'marginalForward';
  return {
    ...draft,
    source,
    output: firstId(outputNodes(model, source)),
    step: undefined,
    // A step that set the first one had a node of its own kind.
    node: draft.step === 0 ? firstId(receivingNodes(model, draft.target)) : draft.node,
    type: passesAll ? defaultLinkTypeFrom(model, source) : draft.type,
  };
}

export function withTarget(model: Model, draft: LinkDraft, target: string): LinkDraft {
  return { ...draft, target, node: firstId(receivingNodes(model, target)), step: undefined };
}

export function withStep(model: Model, draft: LinkDraft, step: number | undefined): LinkDraft {
  // True only when the step becomes 0 or stops being 0. From none to 2 the chosen node stays; from
  // 2 to 0 it is chosen anew.
  const isOtherKind = (step === 0) !== (draft.step === 0);
  const node = isOtherKind ? firstId(receivingNodes(model, draft.target, step)) : draft.node;
  return { ...draft, step, node };
}

/**
 * The percentile is kept only for that statistic, so going from percentile 90 to the mean leaves
 * none behind.
 */
export function withStatistic(draft: LinkDraft, statistic: SummaryStatistic, percentile = 50): LinkDraft {
  return {
    ...draft,
    statistic,
    percentile: statistic === 'percentile' ? percentile : undefined,
    type: linkTypeForSummary(statistic, percentile),
    passState: undefined,
  };
}

export function withType(draft: LinkDraft, type: NetworkLinkType, state?: string): LinkDraft {
  return { ...draft, type, passState: type === 'State' ? state : undefined };
}

export function checkLinkDraft(
  model: Model,
  { source, output, target, node, step }: LinkDraft,
): LinkCheckResult {
  // Empty choices are answered here, so the rules below get four chosen ids. Missing marks in the
  // model are named before a missing choice.
  if (!source || !output || !target || !node)
    return {
      ok: false,
      reason: unmarkedEnds(model) ?? 'Choose a source output node and a target input node.',
    };
  // A broken rule is reported first; existing links are searched only once the rules are met.
  const check = validateNetworkLink(model, source, output, target, node, step);
  const ends = { sourceNetwork: source, sourceNode: output, targetNetwork: target, targetNode: node };
  // The model keeps one link between two nodes, at whatever step.
  return check.ok && model.links?.some((link) => sameNetworkLink(link, ends))
    ? { ok: false, reason: 'These two nodes are linked already.' }
    : check;
}

export function addDraftedLink({
  source,
  output,
  target,
  node,
  step,
  type,
  passState,
  statistic,
  percentile,
}: LinkDraft) {
  const { addCrossLink, setCrossLinkSummary, setCrossLinkType } = useModelStore.getState();
  const ends = { sourceNetwork: source, sourceNode: output, targetNetwork: target, targetNode: node };
  // Step 0 has to be written too, hence the comparison with undefined instead of a test for truth.
  const link = { ...ends, ...(step !== undefined && { step }) };
  const kind = linkEditorKind(type);
  if (kind === 'marginals' || kind === 'marginalForward') return addCrossLink({ ...link, type });
  // The calls below find the link by its ends, so it must be in the model before its type can be
  // set.
  addCrossLink(link);
  if (kind === 'summary') setCrossLinkSummary(ends, statistic, percentile);
  else setCrossLinkType(ends, type, passState);
}
