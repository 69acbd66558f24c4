import type { Model, Network } from './documentTypes';
import { networkLinkKey, networkOfKey, nodeKey, nodeOfKey } from './ids';

/** What a node is d-connected with inside its network, given what is observed. */
interface ActiveTrails {
  nodes: string[];
  /** "<parent>-><child>", also those that end at a blocked node. */
  edges: string[];
}

/** The same across linked networks. */
interface CrossNetworkTrails {
  /** Of the focus network only, as are the edges. */
  activeNodes: string[];
  activeEdges: string[];
  networks: string[];
  /** Keys of the links between networks that trails lead through. */
  crossLinks: string[];
}

interface Arc {
  parent: string;
  child: string;
}

/** `blocked` are the nodes whose value is certain; `evidence` all observed nodes, which open their colliders. */
export function activeTrails(
  network: Pick<Network, 'links'>,
  focus: string,
  blocked: ReadonlySet<string>,
  evidence: ReadonlySet<string>,
): ActiveTrails {
  const { active, walked } = walkTrails(network.links, focus, blocked, evidence);
  return { nodes: [...active], edges: distinct(walked, edgeId) };
}

/** As `activeTrails`; nodes are named by their `nodeKey`. */
export function crossNetworkActiveTrails(
  model: Model,
  focusNetwork: string,
  focusNode: string,
  blocked: ReadonlySet<string>,
  evidence: ReadonlySet<string>,
): CrossNetworkTrails {
  const inside = model.networks.flatMap(({ id, links }) =>
    links.map(({ parent, child }) => ({
      parent: nodeKey(id, parent),
      child: nodeKey(id, child),
      link: undefined,
    })),
  );
  const between = (model.links ?? []).map((link) => ({
    parent: nodeKey(link.sourceNetwork, link.sourceNode),
    child: nodeKey(link.targetNetwork, link.targetNode),
    link,
  }));
  const focus = nodeKey(focusNetwork, focusNode);
  const { active, walked } = walkTrails([...inside, ...between], focus, blocked, evidence);
  const crossed = [...walked].flatMap(({ link }) => link ?? []);
  const isHere = (key: string) => networkOfKey(key) === focusNetwork;
  return {
    activeNodes: [...active].filter(isHere).map(nodeOfKey),
    activeEdges: distinct(
      [...walked].filter(({ link, parent }) => !link && isHere(parent)),
      ({ parent, child }) => edgeId({ parent: nodeOfKey(parent), child: nodeOfKey(child) }),
    ),
    networks: [
      ...new Set([
        focusNetwork,
        ...crossed.flatMap(({ sourceNetwork, targetNetwork }) => [sourceNetwork, targetNetwork]),
        ...[...active].map(networkOfKey),
      ]),
    ],
    crossLinks: distinct(crossed, networkLinkKey),
  };
}

/** Follows the trails from the focus: "up" into a node from its child, "down" from its parent. */
function walkTrails<A extends Arc>(
  arcs: readonly A[],
  focus: string,
  blocked: ReadonlySet<string>,
  evidence: ReadonlySet<string>,
) {
  const into = arcsBy(arcs, 'child');
  const outOf = arcsBy(arcs, 'parent');
  const opening = withAncestors(evidence, into);
  const active = new Set<string>();
  const walked = new Set<A>();
  const up = new Set([focus]);
  const down = new Set<string>();
  const open: [node: string, direction: 'up' | 'down'][] = [[focus, 'up']];

  const visit = (node: string, direction: 'up' | 'down', arc: A) => {
    walked.add(arc);
    const seen = direction === 'up' ? up : down;
    if (seen.has(node)) return;
    seen.add(node);
    open.push([node, direction]);
  };
  // Grows while it is gone through.
  for (const [node, direction] of open) {
    const passes = !blocked.has(node);
    if (passes && node !== focus) active.add(node);
    if (direction === 'up' ? passes : opening.has(node))
      for (const arc of into.get(node) ?? []) visit(arc.parent, 'up', arc);
    if (passes) for (const arc of outOf.get(node) ?? []) visit(arc.child, 'down', arc);
  }
  return { active, walked };
}

function arcsBy<A extends Arc>(arcs: readonly A[], end: keyof Arc) {
  const byNode = new Map<string, A[]>();
  for (const arc of arcs) {
    const known = byNode.get(arc[end]);
    if (known) known.push(arc);
    else byNode.set(arc[end], [arc]);
  }
  return byNode;
}

function withAncestors(nodes: ReadonlySet<string>, into: Map<string, Arc[]>) {
  const found = new Set(nodes);
  for (const node of found) for (const { parent } of into.get(node) ?? []) found.add(parent);
  return found;
}

function edgeId({ parent, child }: Arc) {
  return `${parent}->${child}`;
}

function distinct<T>(items: Iterable<T>, nameOf: (item: T) => string) {
  return [...new Set([...items].map(nameOf))];
}
