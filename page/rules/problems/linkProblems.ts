/*
 * Finds links that have lost an end or whose ends no longer agree, and words each as a problem
 * with its place and severity. Links inside a network are checked one network at a time; links
 * between networks are checked over the whole model, with one map of networks by id handed to all
 * helpers. A link with a lost end is told as dangling, and the later checks skip it because they
 * need both nodes. The checks change nothing in the model: where removal is the remedy, they only
 * describe it for the caller.
 */
import { isStatisticLink } from '../../../common/document/crossNetworkPlan';
import type { Model, Network, NetworkLink, Node } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import {
  DYNAMIC_NAME_PATTERN,
  dynamicLinkNames,
  isValueLink,
} from '../../../common/document/linkedValueNames';
import { isContinuousNode, isSimulationNode } from '../../../common/document/nodePredicates';
import { isLabelType } from '../../../common/document/nodeTypeClasses';
import { namedState } from '../../../common/document/readFinding';
import { agreeByPlace } from '../../../common/document/statesByPlace';
import { unlinkedInputsAndOutputs } from '../../model/links/networkLinkRules';
import { readsPassedValue } from '../../model/links/passedValues';
import { isLostStepLink, stepUnitWord } from '../../model/links/stepLinks';
import { linkPassingText } from '../links/linkWords';
import { networkIndex } from './networkIndex';
import { PROBLEM_TEXTS } from './problemTexts';
import { type ModelProblem, type NetworkProblem, onNode } from './problemTypes';

/** Links of the network that have lost one end. */
export function checkOwnLinks({ networks }: Model, network: Network): NetworkProblem[] {
  const { nodeById } = networkIndex(network);
  return network.links.flatMap(({ parent, child }) => {
    const [from, to] = [nodeById.get(parent), nodeById.get(child)];
    const end = from ?? to;
    // Nothing is told when both ends are lost, as there would be no node to show the problem on.
    // With one end left, that node carries it.
    if (!end || (from && to)) return [];
    const missing = from ? child : parent;
    // Looks for the lost id in the other networks just to add a hint to the message. The remedy
    // stays the removal of the link.
    const other = networks.find((each) => each !== network && networkIndex(each).nodeById.has(missing));
    const where = other ? ` (a node with that id exists in "${other.name || other.id}")` : '';
    return {
      code: 'link.dangling',
      severity: 'error',
      message: `Link ${parent} → ${child} refers to "${missing}", which is not a node in this network${where}.`,
      ...onNode(end),
      target: { kind: 'link' },
      fix: {
        kind: 'remove-link',
        label: `Remove link ${parent} → ${child}`,
        networkId: network.id,
        parent,
        child,
      },
    };
  });
}

/** Links between networks that have lost one end or don't fit their target, and inputs that no link feeds. */
export function checkNetworkLinks(model: Model): ModelProblem[] {
  const networkById = new Map(model.networks.map((network) => [network.id, network]));
  const unfed = unlinkedInputsAndOutputs(model).filter(({ role }) => role === 'in');
  return [
    ...(model.links ?? []).flatMap((link) => [
      ...danglingLink(link, networkById),
      ...unusedFormula(model, link, networkById),
    ]),
    ...misfittingLinks(model, networkById),
    ...unfed.map(
      ({ netId, netName, nodeId, nodeName }): ModelProblem => ({
        code: 'link.io-unconnected',
        severity: 'warning',
        message: 'Input node has no incoming cross-network link.',
        networkId: netId,
        networkName: netName || netId,
        ...onNode({ id: nodeId, name: nodeName }),
        target: { kind: 'link' },
      }),
    ),
  ];
}

/** A link that joins its ends gives no value to calculate with, whatever the formula of its target says. */
function unusedFormula(
  model: Model,
  link: NetworkLink,
  networkById: ReadonlyMap<string, Network>,
): ModelProblem[] {
  const network = networkById.get(link.targetNetwork);
  const node = network && networkIndex(network).nodeById.get(link.targetNode);
  // The formula can only go unused where the target exists and the link joins the two nodes. Over
  // time, and for links that pass a value, the formula still counts.
  if (!node || isDynamicNetwork(network) || isValueLink(link)) return [];
  // Stays undefined without expressions and is empty when no text holds such a name. Both mean
  // that there is nothing to tell.
  const read = node.configuration.table?.expressions?.flatMap(
    (text) => text?.match(DYNAMIC_NAME_PATTERN) ?? [],
  );
  // A link can offer several names; the message quotes the first of them that the formula really
  // reads.
  const name = read?.length ? dynamicLinkNames(model, link).find((each) => read.includes(each)) : undefined;
  if (!name) return [];
  return [
    {
      code: 'link.unused-formula',
      severity: 'warning',
      message: `A combined link gives this node the values of its source as they are, so its formula, which reads ${name}, is not used. To calculate with ${name}, let the link pass a statistic, or the distribution one-way.`,
      networkId: network.id,
      networkName: network.name || network.id,
      ...onNode(node),
      target: { kind: 'expression', index: 0 },
    },
  ];
}

function danglingLink(link: NetworkLink, networkById: ReadonlyMap<string, Network>): ModelProblem[] {
  const { sourceNetwork, sourceNode, targetNetwork, targetNode } = link;
  const source = networkById.get(sourceNetwork);
  const target = networkById.get(targetNetwork);
  const sourceEnd = source && networkIndex(source).nodeById.get(sourceNode);
  const targetEnd = target && networkIndex(target).nodeById.get(targetNode);
  if (sourceEnd && targetEnd) return [];
  // The order matters, as the first entry that holds is told. A missing network also makes its
  // node missing, so the network has to come before the node. The last entry needs no condition:
  // it is reached only when the target node alone is lost.
  const missing = [
    !source && `network "${sourceNetwork}"`,
    !sourceEnd && `node "${sourceNode}"`,
    !target && `network "${targetNetwork}"`,
    `node "${targetNode}"`,
  ].find(Boolean);
  // The problem is shown at the target, or at the source when the target network is gone. With
  // both networks gone, the id written in the link stands in and no node is named.
  const network = target ?? source;
  const node = targetEnd ?? sourceEnd;
  return [
    {
      code: 'link.dangling',
      severity: 'error',
      message: `Cross-network link refers to ${missing}, which no longer exists.`,
      networkId: network?.id ?? targetNetwork,
      networkName: network?.name || (network?.id ?? targetNetwork),
      ...(node && onNode(node)),
      target: { kind: 'link' },
      fix: {
        kind: 'remove-cross-link',
        label: 'Delete this link',
        link: { sourceNetwork, sourceNode, targetNetwork, targetNode },
      },
    },
  ];
}

/**
 * Links at a step that was deleted, or that pass the probability of a state that is gone, or whose value takes the place of their target's table but is
 * none of its states; one for each target.
 */
function misfittingLinks(model: Model, networkById: ReadonlyMap<string, Network>): ModelProblem[] {
  // Holds the node objects and not their ids, since two networks may use the same id.
  const told = new Set<Node>();
  return (model.links ?? []).flatMap((link) => {
    const source = networkById.get(link.sourceNetwork);
    const target = networkById.get(link.targetNetwork);
    const from = source && networkIndex(source).nodeById.get(link.sourceNode);
    const to = target && networkIndex(target).nodeById.get(link.targetNode);
    if (!from || !to || told.has(to)) return [];
    const origin = `"${from.name || from.id}" in "${source.name || source.id}"`;
    // The first check that finds something wins. A lost step or state is told even when the
    // target's own formula reads the passed value. Whether the states fit matters only without
    // such a formula, because then the value itself takes the place of the table.
    const misfit =
      lostStep(link, to, origin, [target, source].find(isDynamicNetwork)) ??
      lostState(link, from, to, origin) ??
      (readsPassedValue(model, link, to) ? null : misfitOf(link, from, to, origin, isDynamicNetwork(target)));
    if (!misfit) return [];
    // Marked only once a misfit is found, so a link that fits doesn't hide a later one into the
    // same node.
    told.add(to);
    // `misfit` is spread after `code`, so that a lost step can put its own code in place of the
    // general one.
    return {
      code: 'link.states-differ',
      ...misfit,
      networkId: target.id,
      networkName: target.name || target.id,
      ...onNode(to),
      target: { kind: 'link' },
    };
  });
}

function lostStep(link: NetworkLink, to: Node, source: string, run: Network | undefined) {
  if (!run || !isLostStepLink(link)) return null;
  return {
    code: 'link.lost-step',
    severity: 'error' as const,
    message: PROBLEM_TEXTS.lostStep(to.name || to.id, source, stepUnitWord(run)),
  };
}

function lostState({ type, passState }: NetworkLink, from: Node, to: Node, source: string) {
  // A link that passes a state's probability but names no state counts as lost too.
  if (type !== 'State' || (passState !== undefined && hasState(from, passState))) return null;
  const message = PROBLEM_TEXTS.lostPassedState(to.name || to.id, source, passState);
  return { severity: 'error' as const, message };
}

function hasState({ configuration }: Node, label: string) {
  return namedState(configuration, label) >= 0;
}

/** `source`: the node that the value comes from, in words. */
function misfitOf(
  link: NetworkLink,
  from: Node,
  to: Node,
  source: string,
  overTime: boolean,
): Pick<ModelProblem, 'severity' | 'message'> | null {
  const target = to.name || to.id;
  const { type, states = [] } = to.configuration;
  // A statistic is a number, so it fails only where the states of the target are names.
  if (isStatisticLink(link)) {
    if (!isLabelType(type)) return null;
    return { severity: 'error', message: PROBLEM_TEXTS.passedNumber(target, source, linkPassingText(link)) };
  }
  if (from.configuration.type !== type) return overTime ? null : misfitOfTypes(from, to, source);
  // Other types pass unchecked when both ends share them. Boolean ends may therefore call their
  // states No/Yes and Off/On.
  if (type !== 'Labelled' && type !== 'DiscreteReal' && type !== 'Ranked') return null;
  const { states: passed = [] } = from.configuration;
  const isNumber = type === 'DiscreteReal';
  // Numbers are compared by value, so "1.0" is the same state as "1". Names are compared without
  // the spaces around them.
  const meaning = (label: string) => (isNumber ? Number(label) : label.trim());
  const known = new Set(states.map(meaning));
  const missing = passed.find((label) => !known.has(meaning(label)));
  if (type === 'Ranked') {
    // The same level names in another order are no misfit. Low/High into Low/Medium/High has no
    // missing name either, but the counts differ, so it can still be told.
    const sameNames = missing === undefined && passed.length === states.length;
    if (overTime || sameNames || agreeByPlace(passed, states)) return null;
    return { severity: 'warning', message: PROBLEM_TEXTS.levelsByPlace(target, source) };
  }
  if (missing === undefined) return null;
  // Cold/Warm into Kalt/Warm: "Cold" is missing at place 0, where the target has "Kalt". If the
  // places agree, this is a warning that names both; if not, it is the error below.
  const byPlace = !isNumber && !overTime && agreeByPlace(passed, states);
  if (byPlace)
    return {
      severity: 'warning',
      message: PROBLEM_TEXTS.statesByPlace(target, source, missing, states[passed.indexOf(missing)]),
    };
  return {
    severity: isNumber ? 'warning' : 'error',
    message: PROBLEM_TEXTS.missingPassedState(target, source, missing, isNumber),
  };
}

/** Between different types, names go to their namesakes alone; a number without states takes any value. */
function misfitOfTypes(from: Node, to: Node, source: string) {
  const isPlainNumber = (node: Node) => isContinuousNode(node) && isSimulationNode(node);
  // A target that is a plain number takes whatever comes, and two types without names have no
  // namesakes to look for.
  if (isPlainNumber(to) || ![from, to].some(({ configuration }) => isLabelType(configuration.type)))
    return null;
  const target = to.name || to.id;
  const severity = 'error' as const;
  if (isPlainNumber(from)) return { severity, message: PROBLEM_TEXTS.numberForNames(target, source) };
  const missing = from.configuration.states?.find((label) => !hasState(to, label));
  if (missing === undefined) return null;
  return { severity, message: PROBLEM_TEXTS.missingPassedState(target, source, missing, false) };
}
