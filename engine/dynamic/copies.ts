import type { Model, Network, NetworkLink, Node } from '../../common/document/documentTypes';
import { Refusal } from '../work/refusal';

/** A node of networks that are written out over their steps. */
export interface Copy {
  network: Network;
  node: Node;
  /** From 0. */
  step: number;
  /** What all its copies are called without their numbers; its own id for a node that is written once. */
  base: string;
  /** The link from an earlier step's network that gives it its value. */
  fed?: NetworkLink;
}

export interface Copies {
  steps: number;
  /** In the order of the first step, then of those after it. */
  all: Copy[];
  /** The copy that a name in a network stands for. */
  named(network: string, node: string): Copy | undefined;
}

/** Finds out which nodes are the same one at different steps. */
export function copiesOf(model: Model, networkIds: readonly string[]): Copies {
  const networks = networkIds.map((id) => {
    const network = model.networks.find((each) => each.id === id);
    if (!network) throw new Refusal('One of the networks is not in the model.');
    return network;
  });
  const all = networks.length === 1 ? copiesInside(networks[0]) : copiesAlong(inLinkOrder(model, networks));
  const steps = Math.max(0, ...all.map(({ step }) => step)) + 1;
  if (steps < 2) throw new Refusal('Nothing here repeats over time: no node has copies for several steps.');
  const byName = new Map(all.map((copy) => [`${copy.network.id}\0${copy.node.id}`, copy]));
  const named = (network: string, node: string) => byName.get(`${network}\0${node}`);
  for (const link of model.links ?? []) {
    const [source, target] = [
      named(link.sourceNetwork, link.sourceNode),
      named(link.targetNetwork, link.targetNode),
    ];
    if (source && target) target.fed = link;
  }
  return { steps, all, named };
}

const NUMBERED = /^(.*[A-Za-z].*?)_?(\d+)$/;

/** One network, whose nodes carry their step in their ids. */
function copiesInside(network: Network): Copy[] {
  const read = network.nodes.map((node) => {
    const [, stem = node.id, number] = NUMBERED.exec(node.id) ?? [];
    return { node, stem, number: number === undefined ? Number.NaN : Number(number) };
  });
  const repeated = (stem: string) => read.filter((each) => each.stem === stem).length > 1;
  const numbers = read
    .filter(({ stem, number }) => !Number.isNaN(number) && repeated(stem))
    .map(({ number }) => number);
  const first = Math.min(...numbers);
  return read.map(({ node, stem, number }) =>
    Number.isNaN(number) || !repeated(stem)
      ? { network, node, step: 0, base: node.id }
      : { network, node, step: number - first, base: stem },
  );
}

/** A network for each step. */
function copiesAlong(networks: Network[]): Copy[] {
  return networks.flatMap((network, step) =>
    network.nodes.map((node): Copy => {
      const stem = NUMBERED.exec(node.id)?.[1] ?? node.id;
      const elsewhere = networks.some(
        (other) => other !== network && other.nodes.some(({ id }) => id === node.id),
      );
      const alone = network.nodes.filter(({ id }) => (NUMBERED.exec(id)?.[1] ?? id) === stem).length === 1;
      return { network, node, step, base: elsewhere || !alone ? node.id : stem };
    }),
  );
}

function inLinkOrder({ links = [] }: Model, networks: Network[]): Network[] {
  const left = new Set(networks);
  const order: Network[] = [];
  while (left.size) {
    const next = [...left].find(
      ({ id }) =>
        !links.some(
          ({ sourceNetwork, targetNetwork }) =>
            targetNetwork === id &&
            sourceNetwork !== id &&
            [...left].some((other) => other.id === sourceNetwork),
        ),
    );
    if (!next)
      throw new Refusal('The networks read each other in a circle, so they are no steps one after another.');
    order.push(next);
    left.delete(next);
  }
  return order;
}
