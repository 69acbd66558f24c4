import type { Model, Network, NetworkLink, Node } from '../../../common/document/documentTypes';
import { keptFor } from '../../../common/lists/keptFor';
import type { FoldedRun } from '../../../common/routes/dynamicTypes';
import { networkById } from '../document/modelLookUps';

/** "sales" of "sales_12" and "sales12"; any other id as it is. */
export function nodeStem(id: string): string {
  return /^(.*[A-Za-z].*?)_?\d+$/.exec(id)?.[1] ?? id;
}

/** The networks in the order of the links between them, or as given when these set no single order. */
export function networkChainOrder(model: Model, networkIds: readonly string[]): string[] {
  return chainOrder(feedsAmong(model, networkIds)) ?? [...networkIds];
}

/** The only order in which each network comes after those that feed it: each feeds the next, and maybe later ones. */
function chainOrder(feeds: Map<string, Set<string>>): string[] | null {
  const waitsFor = new Map([...feeds.keys()].map((id) => [id, 0]));
  for (const targets of feeds.values()) for (const id of targets) waitsFor.set(id, waitsFor.get(id)! + 1);
  const order: string[] = [];
  let ready = [...waitsFor.keys()].filter((id) => !waitsFor.get(id));
  while (ready.length === 1) {
    const [next] = ready;
    order.push(next);
    const fed = [...feeds.get(next)!];
    for (const id of fed) waitsFor.set(id, waitsFor.get(id)! - 1);
    ready = fed.filter((id) => !waitsFor.get(id));
  }
  return order.length === feeds.size ? order : null;
}

/** Whether the networks repeat one step over time, so that they can become a dynamic network. */
export function looksWrittenOut(model: Model, networkIds: readonly string[]): boolean {
  const networks = networkIds.map((id) => networkById(model, id));
  if (!networks.length || networks.some((network) => !network || network.kind === 'dynamic')) return false;
  if (networks.length > 1) {
    const feeds = feedsAmong(model, networkIds);
    return !!(chainOrder(feeds) ?? chainOrder(withoutFixed(feeds)));
  }
  return repeatsNodes(networks[0]!);
}

const repeatsNodes = keptFor(
  ({ nodes }: Network) => new Set(nodes.map(({ id }) => nodeStem(id))).size < nodes.length,
);

/** Network id → the other networks of the set that it feeds. */
function feedsAmong(model: Model, networkIds: readonly string[]): Map<string, Set<string>> {
  const feeds = new Map(networkIds.map((id) => [id, new Set<string>()]));
  for (const { sourceNetwork, targetNetwork } of model.links ?? [])
    if (sourceNetwork !== targetNetwork && feeds.has(targetNetwork))
      feeds.get(sourceNetwork)?.add(targetNetwork);
  return feeds;
}

/** Without the first network that feeds several others: what is fixed for the run, and the first step need not read. */
function withoutFixed(feeds: Map<string, Set<string>>): Map<string, Set<string>> {
  const fed = new Set([...feeds.values()].flatMap((targets) => [...targets]));
  const fixed = [...feeds].find(([id, targets]) => !fed.has(id) && targets.size > 1)?.[0];
  return new Map([...feeds].filter(([id]) => id !== fixed));
}

interface RollUpCarryOver {
  /** From the new dynamic network. */
  links: NetworkLink[];
  /** Its nodes that feed them. */
  outputs: string[];
  notes: string[];
}

/**
 * The links that led out of a chain of networks, led out of the dynamic network that takes its place. Where the engine
 * does not tell which step a node belongs to, the networks' order and the nodes' ids do.
 */
export function matchDbnOutputsToTarget(
  model: Model,
  dynamic: Network,
  networkIds: readonly string[],
  { read = [], steps }: Partial<Pick<FoldedRun, 'read' | 'steps'>> = {},
): RollUpCarryOver {
  const chain = networkChainOrder(model, networkIds);
  const networkOf = (id: string) => networkById(model, id);
  const only = chain.length === 1 ? networkOf(chain[0]) : undefined;
  const inside = only && stepsInside(only);
  const end = (steps ?? (inside ? Math.max(0, ...inside.values()) + 1 : chain.length)) - 1;
  const notes: string[] = [];
  const carried = (model.links ?? []).flatMap((link) => {
    if (!chain.includes(link.sourceNetwork) || chain.includes(link.targetNetwork)) return [];
    const told = read.find(
      ({ sourceNetwork, sourceNode }) =>
        sourceNetwork === link.sourceNetwork && sourceNode === link.sourceNode,
    );
    const place = told
      ? told.step - 1
      : inside
        ? (inside.get(link.sourceNode) ?? end)
        : chain.indexOf(link.sourceNetwork);
    const source = networkOf(link.sourceNetwork);
    const name = source?.nodes.find(({ id }) => id === link.sourceNode)?.name || link.sourceNode;
    const node =
      dynamic.nodes.find(({ id }) => id === told?.node) ?? matchingNode(dynamic, link.sourceNode, name);
    if (node) return [{ link, place, node }];
    const target = networkOf(link.targetNetwork)?.name || link.targetNetwork;
    notes.push(
      `${name} in ${source?.name || link.sourceNetwork} is not a node of ${dynamic.name}: its link to ${target} is not carried over.`,
    );
    return [];
  });

  // A node that was read before the chain's end serves single steps; the others' links hold for the whole run.
  const stepped = new Set(
    carried.filter(({ place, node }) => place < end && node.timeRole !== 'static').map(({ node }) => node.id),
  );
  const links = new Map(
    carried.map(({ link: { step: _step, ...link }, place, node }) => {
      const step = stepped.has(node.id) ? { step: place + 1 } : {};
      const moved: NetworkLink = { ...link, sourceNetwork: dynamic.id, sourceNode: node.id, ...step };
      return [[node.id, link.targetNetwork, link.targetNode, step.step].join('\n'), moved];
    }),
  );
  return {
    links: [...links.values()],
    outputs: [...new Set(carried.map(({ node }) => node.id))],
    notes,
  };
}

/** Id → step, from 0, of the nodes of one network that carry it in their ids. */
function stepsInside({ nodes }: Network): Map<string, number> {
  const stems = nodes.map(({ id }) => nodeStem(id));
  const isRepeated = (stem: string) => stems.indexOf(stem) !== stems.lastIndexOf(stem);
  const copies = nodes.filter(({ id }) => nodeStem(id) !== id && isRepeated(nodeStem(id)));
  const numberOf = (id: string) => Number(/\d+$/.exec(id)![0]);
  const first = Math.min(...copies.map(({ id }) => numberOf(id)));
  return new Map(copies.map(({ id }) => [id, numberOf(id) - first]));
}

function matchingNode({ nodes }: Network, id: string, name: string): Node | undefined {
  const plain = (text: string) => text.trim().toLowerCase();
  return (
    nodes.find((node) => node.id === id) ??
    nodes.find((node) => node.id === nodeStem(id)) ??
    nodes.find((node) => plain(node.name ?? '') === plain(name))
  );
}
