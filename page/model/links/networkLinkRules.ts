/*
 * Decides whether a node of one network may feed a node of another, and gives the first reason
 * against it as a sentence. A step of 0 asks for an initial state and has checks of its own; other
 * links pass through the checks of roles, steps, cycles and types in this order. Each check
 * returns undefined when it has no objection, which lets the next one run. The same rules tell
 * whether an existing link may change its step, and a separate function lists the inputs and
 * outputs that still lack a link.
 */
import type { Model, Network, NetworkLink, Node } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { nodeKey } from '../../../common/document/ids';
import {
  isContinuousNode,
  isSimulationNode,
  nodeTypeDisplayName,
  stateCount,
  timeRoleOf,
} from '../../../common/document/nodePredicates';
import { networkById } from '../document/modelLookUps';
import { lagOf } from '../dynamic/lagRules';
import { downstreamNetworks } from '../networks/networkOrder';
import { incomingLinksOf } from './linkRoles';
import { dynamicStepCount, isStepLink, stepUnitWord } from './stepLinks';

export type LinkCheckResult = { ok: true } | { ok: false; reason: string };

/** The ends of a new link between networks. */
interface Ends {
  model: Model;
  source: Node;
  target: Node;
  sourceNetwork: Network;
  targetNetwork: Network;
}

const CYCLE = 'That link would create a cycle between networks.';
const NO_OUTPUT = 'The source must be an output node.';
const LINKED = 'That input node already has an incoming link.';

/** Whether a link between networks may be made; the reason is a sentence for the user. */
export function validateNetworkLink(
  model: Model,
  sourceNetworkId: string,
  sourceNodeId: string,
  targetNetworkId: string,
  targetNodeId: string,
  step?: number | null,
): LinkCheckResult {
  const refused = (reason: string): LinkCheckResult => ({ ok: false, reason });
  // Stands before the look-ups, so two ends in one network get this answer even if a node does not
  // exist.
  if (sourceNetworkId === targetNetworkId) return refused('A link must connect two different networks.');
  const sourceNetwork = networkById(model, sourceNetworkId);
  const targetNetwork = networkById(model, targetNetworkId);
  if (!sourceNetwork || !targetNetwork) return refused('Network not found.');
  const source = sourceNetwork.nodes.find(({ id }) => id === sourceNodeId);
  const target = targetNetwork.nodes.find(({ id }) => id === targetNodeId);
  if (!source || !target) return refused('Node not found.');

  const ends: Ends = { model, source, target, sourceNetwork, targetNetwork };
  // The order decides which sentence the user sees when several rules are broken. A step of null
  // counts as no step, while 0 is a step of its own and must be told apart from both.
  const reason =
    step === 0
      ? firstStepProblem(ends)
      : (roleProblem(ends) ??
        stepProblem(ends, step ?? undefined) ??
        (closesCycle(ends) ? CYCLE : typeProblem(ends)));
  return reason === undefined ? { ok: true } : refused(reason);
}

/** Whether the link may name the step in place of its own; without one it serves the whole run, or reads the last step. */
export function mayNameStep(model: Model, link: NetworkLink, step?: number): boolean {
  // The link is taken out first, or it would itself block its input node. It is found by identity,
  // so it has to be the object from the model's links; a copy would take nothing out.
  const without = { ...model, links: model.links?.filter((each) => each !== link) };
  const { sourceNetwork, sourceNode, targetNetwork, targetNode } = link;
  return validateNetworkLink(without, sourceNetwork, sourceNode, targetNetwork, targetNode, step).ok;
}

/** Links lead from network B to network A. */
function networkReachable(model: Model, a: string, b: string): boolean {
  // A network reaches itself, also without links.
  return a === b || downstreamNetworks(model, b).includes(a);
}

/**
 * The new link runs from source to target, so it closes a circle if the target's network already
 * leads to the source's. With a link from "to" to "from", one from "from" to "to" is refused.
 */
function closesCycle({ model, sourceNetwork, targetNetwork }: Ends) {
  return networkReachable(model, sourceNetwork.id, targetNetwork.id);
}

/** A link that gives a dynamic node the state before its first step. */
function firstStepProblem(ends: Ends): string | undefined {
  // Unlike other links, this one asks for no input mark on the target and lets it have parents:
  // the target has to be its own parent over time.
  const { model, source, target, targetNetwork } = ends;
  const name = quoted(target);
  if (!isDynamicNetwork(targetNetwork)) return 'Only a link into a dynamic network can set its first step.';
  if (!source.configuration.output) return NO_OUTPUT;
  if (timeRoleOf(target) !== 'dynamic')
    return `${name} carries no state from step to step: link it for the whole run or at each step.`;
  // The lag must be above 0, as an initial state is of use to a node that reads its value from an
  // earlier step.
  const readsItself = targetNetwork.links.some(
    (link) => link.parent === target.id && link.child === target.id && lagOf(link) > 0,
  );
  if (!readsItself) return `${name} never reads its previous value, so it has no initial state to set.`;
  if (!isContinuousNode(source) || !isContinuousNode(target))
    return 'A first step takes a Normal law: link a continuous node into a continuous one.';
  // Links for other steps do not count here; one link with step 0 is the limit.
  if (incomingLinksOf(model, targetNetwork.id, target.id).some(({ step }) => step === 0))
    return `${name} already has its first step linked.`;
  return closesCycle(ends) ? CYCLE : undefined;
}

function roleProblem({ model, source, target, sourceNetwork, targetNetwork }: Ends): string | undefined {
  if (!source.configuration.output) return NO_OUTPUT;
  if (!target.configuration.input) return 'The target must be an input node.';
  // An incoming link of whatever step counts. With A to B in place, B to C is refused here, and
  // the check below refuses the same chain when B to C was there first.
  if (incomingLinksOf(model, sourceNetwork.id, source.id).length)
    return `${quoted(source)} in ${quoted(sourceNetwork)} is fed by a link, so linking out of it would pass a value straight on, which cannot be calculated. Give it its own expression - for example add an identity node that reads it - and link from that.`;
  if (model.links?.some((link) => link.sourceNetwork === targetNetwork.id && link.sourceNode === target.id))
    return `${quoted(target)} in ${quoted(targetNetwork)} already feeds a link onward, so linking into it would pass a value straight on, which cannot be calculated. Give the onward link its own source - for example an identity node that reads this one.`;
  // A node's link to itself over time makes it its own parent, so such a node is refused as well.
  return targetNetwork.links.some(({ child }) => child === target.id)
    ? 'The input node must have no parents inside its own network.'
    : undefined;
}

function stepProblem(ends: Ends, step: number | undefined): string | undefined {
  const { model, target, targetNetwork } = ends;
  const incoming = incomingLinksOf(model, targetNetwork.id, target.id);
  // A link without a step needs the input node to itself. The two sentences tell the user whether
  // links by step or a single link stand in the way.
  if (step === undefined) {
    if (!incoming.length) return undefined;
    return incoming.some(isStepLink) ? 'That input node is already linked step by step.' : LINKED;
  }
  // If both networks are dynamic, the step is one of the target. The source's steps are meant when
  // the target is an ordinary network.
  if (!isDynamicNetwork(targetNetwork)) return sourceStepProblem(ends, step, incoming);
  if (!isWholeStep(step)) return 'A step is a whole number from 1.';
  // Links by step may share a node as long as their steps differ: beside step 3, step 4 is
  // allowed. An empty list passes both this test and the next.
  if (!incoming.every(isStepLink)) return 'That input node already has a link for the whole run.';
  return incoming.some((link) => link.step === step)
    ? `That input node already has a link for ${stepUnitWord(targetNetwork)} ${step}.`
    : undefined;
}

/** For a link that reads one step of a dynamic network. */
function sourceStepProblem({ model, sourceNetwork }: Ends, step: number, incoming: NetworkLink[]) {
  if (!isDynamicNetwork(sourceNetwork)) return 'Only a link into or out of a dynamic network names a step.';
  const unit = stepUnitWord(sourceNetwork);
  if (!isWholeStep(step)) return `A ${unit} is a whole number from 1.`;
  const count = dynamicStepCount(model, sourceNetwork);
  // A count of 0 sets no limit. With 12 rows of data and 2 steps of forecast, step 14 is allowed
  // and 15 is refused.
  if (count > 0 && step > count)
    return `${sourceNetwork.name || sourceNetwork.id} has ${count} ${unit}s (data and forecast).`;
  // An input of an ordinary network takes one link, even if a second would read another step.
  return incoming.length ? LINKED : undefined;
}

function isWholeStep(step: number) {
  // Refuses 2.5, negative numbers and NaN. A step of 0 has gone to the check for first steps
  // before this.
  return Number.isInteger(step) && step >= 1;
}

function typeProblem({ source, target }: Ends): string | undefined {
  const [from, to] = [nodeTypeDisplayName(source), nodeTypeDisplayName(target)];
  const sameType = source.configuration.type === target.configuration.type;
  const sameStates = stateCount(source) === stateCount(target);
  if (isContinuousNode(source)) {
    if (!isContinuousNode(target)) return `Type mismatch — ${from} → ${to}.`;
    if (!sameType) return `Both nodes must be the same type (${from}).`;
    // Numbers of states matter when neither end is a simulation node: 5 states into 7 are then
    // refused, but allowed if one of the two is simulated.
    return isSimulationNode(source) || isSimulationNode(target) || sameStates
      ? undefined
      : 'Both nodes must have the same number of states (or the target must be a simulation node).';
  }
  // From here on the source is discrete.
  if (isContinuousNode(target))
    return isSimulationNode(target)
      ? undefined
      : 'A discrete node can only feed a simulation (dynamically-discretised) input node.';
  // An equal number of states is not enough: a Boolean node cannot feed a Labelled one with two
  // states.
  if (!sameType) return `Both nodes must be the same type (${from}).`;
  return sameStates ? undefined : 'Both nodes must have the same number of states.';
}

function quoted({ name, id }: { name: string; id: string }) {
  // An empty name gives way to the id, so the sentence still names something.
  return `“${name || id}”`;
}

/** An input that no link feeds ("in"), or an output that feeds none ("out"). */
export interface UnlinkedNode {
  netId: string;
  netName: string;
  nodeId: string;
  nodeName: string;
  role: 'in' | 'out';
}

export function unlinkedInputsAndOutputs({ networks, links = [] }: Model): UnlinkedNode[] {
  // One link is enough to count as fed or read, whatever its step.
  const fed = new Set(links.map((link) => nodeKey(link.targetNetwork, link.targetNode)));
  const read = new Set(links.map((link) => nodeKey(link.sourceNetwork, link.sourceNode)));
  return networks.flatMap((network) =>
    network.nodes.flatMap((node) => {
      const key = nodeKey(network.id, node.id);
      const { input, output } = node.configuration;
      // A node marked as both input and output can give two entries, and a node without marks
      // gives none.
      const roles: UnlinkedNode['role'][] = [];
      if (input && !fed.has(key)) roles.push('in');
      if (output && !read.has(key)) roles.push('out');
      return roles.map((role) => ({
        netId: network.id,
        netName: network.name,
        nodeId: node.id,
        nodeName: node.name,
        role,
      }));
    }),
  );
}
