/*
 * Compares the model before and after learned networks were rebuilt and puts into words what was
 * lost on the way. Separate passes over links, findings, typed laws and notes, and the constructs
 * themselves each return phrases, which are joined into one list and shown as a single warning, or
 * not at all when the list is empty. Names are looked up in the model before, because what is gone
 * can no longer be found in the one after.
 */
import type { Model, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { networkById } from '../document/modelLookUps';
import { goneWords } from '../learning/goneWords';
import { workingLikelihoodNodes } from '../learning/workingNodes';
import { notify } from '../notices/notifications';
import { sameNetworkLink } from '../store/storeModelHelpers';

/** Names what a rebuild of learned networks had no place for. */
export function tellOfGone(before: Model, after: Model): void {
  const gone = goneWithRebuild(before, after);
  if (!gone.length) return;
  // This can stay empty although something is gone, since links and findings are compared across
  // the whole model. The title then speaks of "A learned network"; two names give "Road, Weather
  // were built again".
  const names = rebuiltConstructs(before, after).flatMap(
    ([{ network }]) => networkById(before, network)?.name ?? [],
  );
  notify({
    id: `gone from ${names.join()}`,
    intent: 'warning',
    timeout: 0,
    title: `${names.join(', ') || 'A learned network'} ${names.length > 1 ? 'were' : 'was'} built again`,
    body: `Gone: ${gone.join('; ')}.`,
  });
}

/** What somebody put on learned networks, or linked to them, and what is no longer there. */
export function goneWithRebuild(before: Model, after: Model): string[] {
  return [
    ...goneLinks(before, after),
    ...goneFindings(before, after),
    ...goneWork(before, after),
    ...rebuiltConstructs(before, after).flatMap(([construct, now]) => goneWords(construct, now.spec)),
  ];
}

/** As they were and as they are. */
function rebuiltConstructs(before: Model, after: Model): [LearningConstruct, LearningConstruct][] {
  // A construct counts as rebuilt when its `spec` is another object, even one with equal content.
  // Constructs that are missing afterwards are left out.
  return (before.constructs ?? []).flatMap((construct): [LearningConstruct, LearningConstruct][] => {
    const now = after.constructs?.find(({ id }) => id === construct.id);
    return now && now.spec !== construct.spec ? [[construct, now]] : [];
  });
}

function goneLinks(before: Model, after: Model): string[] {
  // If the model after has no list of links, every earlier link counts as gone.
  return (before.links ?? [])
    .filter((link) => !after.links?.some((other) => sameNetworkLink(other, link)))
    .map(({ sourceNetwork, sourceNode, targetNetwork, targetNode }) => {
      const [source, target] = [
        nameOf(before, sourceNetwork, sourceNode),
        nameOf(before, targetNetwork, targetNode),
      ];
      const into = networkById(before, targetNetwork)?.name ?? targetNetwork;
      return `the link from ${source} to ${target} in ${into}`;
    });
}

/** Findings and do() settings, by the node that they are on. */
function goneFindings(before: Model, after: Model): string[] {
  const data = new Map(
    before.constructs?.map((construct) => {
      // A construct that names no network of its own is placed by the network of its node group.
      const group = before.nodeGroups?.find(({ id }) => id === construct.group);
      return [construct.network ?? group?.network, workingLikelihoodNodes(construct)];
    }),
  );
  const cases = new Map<string, string[]>();
  before.dataSets.forEach(({ id, observations, interventions = [] }, i) => {
    // Cases are paired by position, so both models must hold the same cases in the same order.
    const now = after.dataSets[i];
    // Observations and interventions share one set: a node that still has either of them counts as
    // kept.
    const left = new Set([...now.observations, ...(now.interventions ?? [])].map(placeOf));
    for (const found of [...observations, ...interventions]) {
      const { network, node } = found;
      // Skips findings without a network, those still in place, and those on the construct's
      // working likelihood nodes, which are not reported as lost.
      if (!network || left.has(placeOf(found)) || data.get(network)?.has(node)) continue;
      const name = nameOf(before, network, node);
      cases.set(name, [...(cases.get(name) ?? []), `“${id}”`]);
    }
  });
  // One case reads "what case “A” says of “Wet”"; three read "what cases “A”, “B” and “C” say of
  // “Wet”".
  return [...cases].map(([name, ids]) =>
    ids.length === 1
      ? `what case ${ids[0]} says of ${name}`
      : `what cases ${ids.slice(0, -1).join(', ')} and ${ids.at(-1)} say of ${name}`,
  );
}

function placeOf({ network, node }: { network?: string; node: string }) {
  return `${network} ${node}`;
}

/** Notes, and laws typed in place of priors. */
function goneWork(before: Model, after: Model): string[] {
  return (before.constructs ?? []).flatMap(({ network: id, roles = {} }) => {
    const network = networkById(before, id);
    const now = networkById(after, id);
    // An unchanged network is the same object and cannot have lost anything. One that is gone
    // altogether is not reported here either.
    if (!network || !now || now === network) return [];
    const nodes = new Map(now.nodes.map((node) => [node.id, node]));
    return network.nodes.flatMap((node) => {
      const { role, working } = entryOf(roles, node.id) ?? {};
      // Working nodes and inputs are left out, whatever they carry.
      if (working || role === 'input') return [];
      const left = nodes.get(node.id);
      const name = nameOf(before, network.id, node.id);
      // A typed law is lost when the node is gone or no longer has one. Notes are reported only
      // when the node itself is gone, and blank notes do not count, so one node can add two
      // phrases.
      return [
        ...(isTyped(node) && !isTyped(left) ? [`the law typed for ${name}`] : []),
        ...(node.description?.trim() && !left ? [`the notes on ${name}`] : []),
      ];
    });
  });
}

/** A law that somebody typed stands in place of the engine's. */
export function isTyped(node: Node | undefined) {
  return !!node?.configuration.table?.authored?.length;
}

function nameOf(model: Model, networkId: string | undefined, nodeId: string) {
  const node = networkById(model, networkId)?.nodes.find(({ id }) => id === nodeId);
  // `||` makes an empty name fall back to the id, as a node that cannot be found does.
  return `“${node?.name || nodeId}”`;
}
