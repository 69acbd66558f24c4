/*
 * Works out where an input node gets its value and describes that in texts ready for display. A
 * bundle of step links is looked for first, then the first incoming link; with neither, the answer
 * is null. Behind a single link the chain of inputs is followed to the node that holds a
 * definition, and that definition is summarised. The record built here is also what the last
 * function turns into lines of text, so its id and name fields decide whose definition the reader
 * sees.
 */
import type { Model, NetworkLink, Node } from '../../../common/document/documentTypes';
import { counted } from '../../../common/text/countTexts';
import { networkById } from '../../model/document/modelLookUps';
import { firstIncomingLink } from '../../model/links/linkRoles';
import {
  commonNameStem,
  incomingStepLinkBundle,
  namesSummary,
  type StepLinkBundle,
  stepRangeText,
} from '../../model/links/stepLinkBundles';
import { stepUnitWord } from '../../model/links/stepLinks';
import { expressionSymbol } from '../../rules/expressions/expressionSymbol';
import { LINK_MECHANISM_LABELS, linkMechanisms } from '../../rules/links/linkMechanism';
import { type NodeDefinitionSummary, nodeDefinitionSummary } from './nodeDefinition';

/** Where an input node takes its value from. */
export interface InputNodeSource {
  /** The first of several step links. */
  link: NetworkLink;
  /** "~" for a distribution that is passed one-way. */
  relation: '~' | '=';
  /** What is passed: "mean(cost)". */
  identity: string;
  /** What the link does in a calculation, in a word. */
  linkKind: string;
  /**
   * The link's own source, even when the value is defined further up the chain. Both names fall
   * back to the ids.
   */
  sourceNetworkId: string;
  sourceNetworkName: string;
  sourceNodeId: string;
  sourceNodeName: string;
  /** The definition of the node that the value really comes from. */
  sourceDef: NodeDefinitionSummary | null;
  /** That node, when it is not the link's own source. */
  definedBy?: { networkName: string; nodeId: string; nodeName: string };
  /**
   * Set, together with the ids of the remote nodes in stepSources, only for a bundle of step
   * links.
   */
  steps?: number[];
  stepSources?: string[];
}

export function inputNodeSource(
  model: Model,
  particle: boolean,
  networkId: string,
  nodeId: string,
): InputNodeSource | null {
  // The bundle has to be tried before the single link, which would describe one step's link as if
  // it were the whole source.
  const bundle = incomingStepLinkBundle(model, networkId, nodeId);
  if (bundle) return stepSource(model, bundle);
  const link = firstIncomingLink(model, networkId, nodeId);
  if (!link) return null;
  const linkKind = LINK_MECHANISM_LABELS[linkMechanisms(model, particle)(link)];
  // Null when the chain breaks off or runs in a circle. The definition is then null and definedBy
  // is left out, while the names of the link's own source still stand.
  const home = definingNode(model, link);
  // Network and node ids are compared together, as a node is looked up by the pair. Without a home
  // this is false, so the spread below has to test home as well.
  const isDirect = home?.network.id === link.sourceNetwork && home.node.id === link.sourceNode;
  return {
    link,
    relation: linkKind === 'One-way' ? '~' : '=',
    identity: linkIdentityText(link, link.sourceNode),
    linkKind,
    ...sourceNames(model, link),
    sourceDef: home && nodeDefinitionSummary(home.node, home.network),
    ...(home &&
      !isDirect && {
        definedBy: {
          networkName: home.network.name || home.network.id,
          nodeId: home.node.id,
          nodeName: home.node.name || home.node.id,
        },
      }),
  };
}

/** The value of each step comes from a link of its own. */
function stepSource(model: Model, bundle: StepLinkBundle): InputNodeSource {
  const { links, steps, remoteNodes, sourceNetwork, targetNetwork } = bundle;
  const [link] = links;
  const target = networkById(model, targetNetwork);
  const stem = commonNameStem(remoteNodes);
  // A stem of "level" for several nodes gives "level_t". Without a stem, or when it is just the
  // first id, the ids are listed with commas.
  const ids = stem && stem !== remoteNodes[0] ? `${stem}_t` : remoteNodes.join(', ');
  const names = remoteNodes.map((id) => findNode(model, sourceNetwork, id)?.node.name || id);
  // Only the source of the first link stands for the definition, and inputs are not followed
  // further here: if it is an input itself, the definition stays null.
  const source = findNode(model, sourceNetwork, link.sourceNode);
  // The summary of all names must come after the spread, because it replaces the single name set
  // by sourceNames.
  return {
    link,
    relation: '~',
    identity: `${ids} (${stepRangeText(steps, target && stepUnitWord(target))})`,
    linkKind: 'One-way',
    ...sourceNames(model, link),
    sourceNodeName: namesSummary(names),
    sourceDef:
      source && !source.node.configuration.input ? nodeDefinitionSummary(source.node, source.network) : null,
    steps,
    stepSources: remoteNodes,
  };
}

/**
 * Gives the node along with its network, since a definition can only be summarised with both. Null
 * when either is not found.
 */
function findNode(model: Model, networkId: string, nodeId: string) {
  const network = networkById(model, networkId);
  const node = network?.nodes.find(({ id }) => id === nodeId);
  return network && node ? { network, node } : null;
}

/**
 * An empty name falls back to the id just as a missing one does, so there is a text to show even
 * for a source that no longer exists.
 */
function sourceNames(model: Model, { sourceNetwork, sourceNode }: NetworkLink) {
  return {
    sourceNetworkId: sourceNetwork,
    sourceNetworkName: networkById(model, sourceNetwork)?.name || sourceNetwork,
    sourceNodeId: sourceNode,
    sourceNodeName: findNode(model, sourceNetwork, sourceNode)?.node.name || sourceNode,
  };
}

/** An input may take its value from another input, and so on; null when that leads nowhere. */
function definingNode(model: Model, first: NetworkLink) {
  // Holds the nodes themselves and not their ids, so equal ids in two networks are not taken for a
  // circle.
  const visited = new Set<Node>();
  let link: NetworkLink | undefined = first;
  while (link) {
    const found = findNode(model, link.sourceNetwork, link.sourceNode);
    if (!found || visited.has(found.node)) return null;
    // The first node that is not an input ends the search: from input A over input B to a
    // calculated C, the result is C with its network.
    if (!found.node.configuration.input) return found;
    visited.add(found.node);
    // An input without an incoming link ends the loop, and the result is null.
    link = firstIncomingLink(model, found.network.id, found.node.id);
  }
  return null;
}

/** What the link passes on of the node of that name. */
function linkIdentityText(
  { type, percentile, passState }: Pick<NetworkLink, 'type' | 'percentile' | 'passState'>,
  name: string,
): string {
  switch (type) {
    case 'Mean':
    case 'Median':
    case 'Mode':
    case 'Variance':
      return `${type.toLowerCase()}(${name})`;
    case 'StandardDeviation':
      return `sd(${name})`;
    case 'LowerPercentile':
    case 'UpperPercentile':
      // Without a finite number the percentile is left out: "percentile(cost, 90)" becomes
      // "percentile(cost)".
      return Number.isFinite(percentile) ? `percentile(${name}, ${percentile})` : `percentile(${name})`;
    case 'State':
      return passState ? `P(${name} = ${passState})` : `P(${name})`;
    default:
      return name;
  }
}

/** The source's definition, line by line. */
export function sourceDefinitionLines({
  sourceDef,
  definedBy,
  sourceNodeId,
  sourceNodeName,
}: InputNodeSource): string[] {
  // The id and name must belong to the node whose definition is shown, which is the link's own
  // source only when definedBy is absent.
  const id = definedBy?.nodeId ?? sourceNodeId;
  const name = definedBy?.nodeName ?? sourceNodeName;
  // For a node Pump, the parents A and B give "P(Pump | A, B)" and an empty list gives "P(Pump)".
  const probability = (given: string[]) => `P(${given.length ? `${name} | ${given.join(', ')}` : name})`;
  switch (sourceDef?.kind) {
    case 'expression':
      return sourceDef.lines.map((line) => `${id} ${expressionSymbol(line)} ${line}`);
    case 'partitioned':
      // A cell of combination "a" reads "  a → Normal(0, 1)"; the arrow is dropped when the
      // combination is empty.
      return [
        `${id}, partitioned${sourceDef.on.length ? ` on ${sourceDef.on.join(', ')}` : ''}:`,
        ...sourceDef.cells.map(({ combo, expr }) => `  ${combo ? `${combo} → ` : ''}${expr}`),
        ...(sourceDef.more ? [`  +${sourceDef.more} more`] : []),
      ];
    case 'boolean':
      return [`${id} = ${sourceDef.text}`];
    case 'manual-prior':
      return [probability([])];
    case 'manual-grid':
    case 'manual-summary':
      return [probability(sourceDef.parentNames)];
    case 'asymmetric':
      return [`${id}: asymmetric, ${counted(sourceDef.fragments, 'fragment')}`];
    // An empty table and a missing definition both end here and give no lines.
    default:
      return [];
  }
}
