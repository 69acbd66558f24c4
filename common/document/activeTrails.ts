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

/**
 * `blocked` are the nodes whose value is certain; `evidence` all observed nodes, which open their colliders. `forced`:
 * nothing acts on them any more.
 */
export function activeTrails(
  network: Pick<Network, 'links' | 'confounders'>,
  focus: string,
  blocked: ReadonlySet<string>,
  evidence: ReadonlySet<string>,
  forced: ReadonlySet<string> = new Set(),
): ActiveTrails {
  const hidden = unmeasuredArcs(network);
  const causes = new Set(hidden.map(({ parent }) => parent));
  const arcs = [...network.links, ...hidden].filter(({ child }) => !forced.has(child));
  const { active, walked } = walkTrails(arcs, focus, blocked, evidence);
  return {
    nodes: [...active].filter((id) => !causes.has(id)),
    edges: distinct(
      [...walked].filter(({ parent }) => !causes.has(parent)),
      edgeId,
    ),
  };
}

/** From the unmeasured causes that marks between two nodes stand for. */
function unmeasuredArcs({ confounders = [] }: Pick<Network, 'confounders'>): Arc[] {
  return confounders.flatMap(({ a, b }, i) => [a, b].map((child) => ({ parent: `unmeasured ${i}`, child })));
}

/** As `activeTrails`; nodes are named by their `nodeKey`. */
export function crossNetworkActiveTrails(
  model: Model,
  focusNetwork: string,
  focusNode: string,
  blocked: ReadonlySet<string>,
  evidence: ReadonlySet<string>,
  forced: ReadonlySet<string> = new Set(),
): CrossNetworkTrails {
  const causes = new Set<string>();
  const inside = model.networks.flatMap((network) => {
    const hidden = unmeasuredArcs(network);
    for (const { parent } of hidden) causes.add(nodeKey(network.id, parent));
    return [...network.links, ...hidden].map(({ parent, child }) => ({
      parent: nodeKey(network.id, parent),
      child: nodeKey(network.id, child),
      link: undefined,
    }));
  });
  const between = (model.links ?? []).map((link) => ({
    parent: nodeKey(link.sourceNetwork, link.sourceNode),
    child: nodeKey(link.targetNetwork, link.targetNode),
    link,
  }));
  const focus = nodeKey(focusNetwork, focusNode);
  const arcs = [...inside, ...between].filter(({ child }) => !forced.has(child));
  const { active, walked } = walkTrails(arcs, focus, blocked, evidence);
  const crossed = [...walked].flatMap(({ link }) => link ?? []);
  const isHere = (key: string) => networkOfKey(key) === focusNetwork && !causes.has(key);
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

/**
 * d-separation (Koller and Friedman, 2009). Follows the trails from the focus: "up" into a node from its child, "down"
 * from its parent.
 */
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
