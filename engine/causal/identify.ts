import { activeTrails } from '../../common/document/activeTrails';
import type { Model } from '../../common/document/documentTypes';
import { networkOfKey, nodeKey, nodeOfKey } from '../../common/document/ids';
import type { CausalReference } from '../../common/routes/analysisRouteTypes';
import type { Identification } from '../../common/routes/causalRouteTypes';
import { records } from '../document/foreignRecords';
import { Refusal } from '../work/refusal';

interface Arc {
  parent: string;
  child: string;
}

/** What causes what across all networks of a model, nodes named by their `nodeKey`. */
interface CausalGraph {
  arcs: Arc[];
  /** Its nodes, and the unmeasured causes that marks between two nodes stand for. */
  unmeasured: ReadonlySet<string>;
  nameOf(key: string): string;
  keyOf(reference: CausalReference | undefined): string;
}

/** All nodes below one, parents before children. */
export function descendantsOf(model: Model, reference: CausalReference): CausalReference[] {
  const { arcs, keyOf } = causalGraph(model);
  const start = keyOf(reference);
  return parentsFirst(start, childrenOf(arcs))
    .filter((key) => key !== start)
    .map(referenceTo);
}

/**
 * Whether the effect of treatments on an outcome can be told from observations, by adjusting for other nodes: the
 * adjustment criterion, complete for this, in its constructive form (van der Zander, Liśkiewicz and Textor, 2014). Front
 * doors and instruments are not looked for.
 */
export function identifyEffect(
  model: Model,
  treatments: CausalReference[],
  outcome: CausalReference | undefined,
): Identification {
  const graph = causalGraph(model);
  const { arcs, unmeasured, nameOf } = graph;
  const causes = new Set(records(treatments).map(graph.keyOf));
  const effect = graph.keyOf(outcome);
  if (!causes.size) throw new Refusal('Name at least one treatment.');
  if (causes.has(effect)) throw new Refusal(`“${nameOf(effect)}” cannot be both treatment and outcome.`);
  const causeNames = [...causes].map((key) => `“${nameOf(key)}”`).join(', ');

  const [children, parents] = [childrenOf(arcs), parentsOf(arcs)];
  // A path counts from the last treatment on it.
  const free = arcs.filter(({ child }) => !causes.has(child));
  const aboveEffect = reached([effect], parentsOf(free.filter(({ parent }) => !causes.has(parent))));
  const first = free.filter(({ parent, child }) => causes.has(parent) && aboveEffect.has(child));
  if (!first.length) {
    const reason = `there is no causal path from ${causeNames} to “${nameOf(effect)}”: its effect is 0`;
    return { identifiable: true, adjustmentSet: [], reason, noPath: true };
  }
  const fromCauses = reached(
    first.map(({ child }) => child),
    childrenOf(free),
  );
  const forbidden = reached(
    [...fromCauses].filter((key) => aboveEffect.has(key)),
    children,
  );
  const candidates = [...reached([...causes, effect], parents)].filter(
    (key) => !causes.has(key) && key !== effect && !forbidden.has(key),
  );

  const opening = new Set(first);
  const links = arcs.filter((arc) => !opening.has(arc));
  const openCause = (adjusted: ReadonlySet<string>) =>
    [...causes].find((cause) => activeTrails({ links }, cause, adjusted, adjusted).nodes.includes(effect));
  const adjusted = new Set(candidates.filter((key) => !unmeasured.has(key)));
  const open = openCause(adjusted);
  if (open !== undefined) {
    const ends = `“${nameOf(open)}” and “${nameOf(effect)}”`;
    const reason =
      openCause(new Set(candidates)) === undefined
        ? `an unmeasured common cause of ${ends}`
        : `a common cause of ${ends} that the treatments change themselves`;
    return { identifiable: false, adjustmentSet: [], reason };
  }
  // What is nearest to the treatments is kept: it is most often what people would adjust for.
  const near = [...reached(causes, neighboursOf(arcs))];
  for (const key of near.reverse()) {
    if (!adjusted.delete(key)) continue;
    if (openCause(adjusted) !== undefined) adjusted.add(key);
  }
  return {
    identifiable: true,
    adjustmentSet: candidates.filter((key) => adjusted.has(key)).map(referenceTo),
  };
}

function causalGraph({ networks, links }: Model): CausalGraph {
  const names = new Map<string, string>();
  const unmeasured = new Set<string>();
  const arcs: Arc[] = [];
  for (const { id, nodes, links: inside, confounders } of networks) {
    for (const node of nodes) {
      names.set(nodeKey(id, node.id), node.name || node.id);
      if (node.latent) unmeasured.add(nodeKey(id, node.id));
    }
    for (const { parent, child } of inside)
      arcs.push({ parent: nodeKey(id, parent), child: nodeKey(id, child) });
    records(confounders).forEach(({ a, b }, position) => {
      const hidden = `unmeasured ${position} ${nodeKey(id, '')}`;
      unmeasured.add(hidden);
      for (const end of [a, b]) arcs.push({ parent: hidden, child: nodeKey(id, end) });
    });
  }
  for (const { sourceNetwork, sourceNode, targetNetwork, targetNode } of links ?? []) {
    arcs.push({ parent: nodeKey(sourceNetwork, sourceNode), child: nodeKey(targetNetwork, targetNode) });
  }
  return {
    // A node's link to its own next step says nothing here.
    arcs: arcs.filter(
      ({ parent, child }) =>
        parent !== child && (names.has(parent) || unmeasured.has(parent)) && names.has(child),
    ),
    unmeasured,
    nameOf: (key) => names.get(key) ?? key,
    keyOf(reference) {
      const { node = '', network } = reference ?? {};
      const home = network ?? networks.find(({ nodes }) => nodes.some(({ id }) => id === node))?.id ?? '';
      const key = nodeKey(home, node);
      if (names.has(key)) return key;
      throw new Refusal(node ? `The model has no node “${node}” in that network.` : 'Name a node.');
    },
  };
}

function referenceTo(key: string): CausalReference {
  return { node: nodeOfKey(key), network: networkOfKey(key) };
}

type Neighbours = ReadonlyMap<string, readonly string[]>;

const childrenOf = (arcs: Arc[]) => neighbours(arcs.map(({ parent, child }) => [parent, child]));
const parentsOf = (arcs: Arc[]) => neighbours(arcs.map(({ parent, child }) => [child, parent]));
const neighboursOf = (arcs: Arc[]) =>
  neighbours(
    arcs.flatMap(({ parent, child }): [string, string][] => [
      [parent, child],
      [child, parent],
    ]),
  );

function neighbours(pairs: [from: string, to: string][]): Neighbours {
  const all = new Map<string, string[]>();
  for (const [from, to] of pairs) {
    const known = all.get(from);
    if (known) known.push(to);
    else all.set(from, [to]);
  }
  return all;
}

/** The start and all that can be reached from it, the nearest first. */
function reached(start: Iterable<string>, next: Neighbours): Set<string> {
  const found = new Set(start);
  // Grows while it is gone through.
  for (const key of found) for (const each of next.get(key) ?? []) found.add(each);
  return found;
}

/** All that can be reached from a node. Links to later steps may close circles, which are cut where they close. */
function parentsFirst(start: string, children: Neighbours): string[] {
  const order: string[] = [];
  const seen = new Set([start]);
  const path = [{ key: start, next: 0 }];
  while (path.length) {
    const top = path[path.length - 1];
    const child = children.get(top.key)?.[top.next++];
    if (child === undefined) {
      order.push(top.key);
      path.pop();
    } else if (!seen.has(child)) {
      seen.add(child);
      path.push({ key: child, next: 0 });
    }
  }
  return order.reverse();
}
