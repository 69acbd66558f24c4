import type { Model, Network, NetworkLink, Node } from '../../common/document/documentTypes';
import { groupedBy } from '../../common/lists/groupedBy';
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
  const { links = [] } = model;
  const { all, byName } =
    networks.length === 1
      ? withNames(copiesInside(networks[0]))
      : copiesAlong(inLinkOrder(model, networks), links);
  const steps = Math.max(0, ...all.map(({ step }) => step)) + 1;
  if (steps < 2) throw new Refusal('Nothing here repeats over time: no node has copies for several steps.');
  const named = (network: string, node: string) => byName.get(placeOf(network, node));
  for (const link of links) {
    const [source, target] = [
      named(link.sourceNetwork, link.sourceNode),
      named(link.targetNetwork, link.targetNode),
    ];
    // A node that stands for one of an earlier network is named like that, and is not fed itself.
    const isItself = target?.network.id === link.targetNetwork && target.node.id === link.targetNode;
    if (source && isItself) target.fed = link;
  }
  return { steps, all, named };
}

const NUMBERED = /^(.*[A-Za-z].*?)_?(\d+)$/;

interface Numbered {
  stem: string;
  number: number;
}

/** The ids that name one node at different steps, as "x_1" and "x_2" do. */
function numberedIds(ids: readonly string[]): Map<string, Numbered> {
  const read = new Map(
    ids.flatMap((id): [string, Numbered][] => {
      const [, stem, number] = NUMBERED.exec(id) ?? [];
      return stem === undefined ? [] : [[id, { stem, number: Number(number) }]];
    }),
  );
  const byStem = groupedBy([...read.keys()], (id) => read.get(id)!.stem);
  const several = [...byStem.values()].filter((own) => own.length > 1);
  // Beside those, the numbers of "q11" and "q22" are steps only when they are the same.
  const textOf = (own: string[]) =>
    own
      .map((id) => read.get(id)!.number)
      .sort((x, y) => x - y)
      .join();
  const isSeparate = (own: string[]) => own.some((id) => /_\d+$/.test(id));
  const separate = new Set(several.filter(isSeparate).map(textOf));
  const kept = several.filter((own) => !separate.size || isSeparate(own) || separate.has(textOf(own)));
  return new Map(kept.flat().map((id) => [id, read.get(id)!]));
}

/** One network, whose nodes carry their step in their ids. */
function copiesInside(network: Network): Copy[] {
  const numbered = numberedIds(network.nodes.map(({ id }) => id));
  const first = Math.min(...[...numbered.values()].map(({ number }) => number));
  return network.nodes.map((node) => {
    const { stem = node.id, number = first } = numbered.get(node.id) ?? {};
    return { network, node, step: numbered.size ? number - first : 0, base: stem };
  });
}

type Named = Pick<Copies, 'all'> & { byName: Map<string, Copy> };

function withNames(all: Copy[]): Named {
  return { all, byName: new Map(all.map((copy) => [placeOf(copy.network.id, copy.node.id), copy])) };
}

function placeOf(network: string, node: string) {
  return `${network}\0${node}`;
}

const stemOf = (id: string) => NUMBERED.exec(id)?.[1] ?? id;

interface Place {
  network: Network;
  node: Node;
  place: string;
}

/** A network for each step, or for several; the first may hold what is fixed for the run. */
function copiesAlong(networks: Network[], links: readonly NetworkLink[]): Named {
  const places = networks.flatMap((network) =>
    network.nodes.map((node): Place => ({ network, node, place: placeOf(network.id, node.id) })),
  );
  const origins = originsIn(networks, links);
  const numbered = numberedAmong(places.filter(({ place }) => !origins.has(place)));
  const hasFixed = startsWithFixed(networks, places, origins, numbered);
  const standsFor = new Map(
    places.flatMap(({ place }) => {
      const origin = originOf(place, origins);
      const isCopy = numbered.has(origin) || (hasFixed && origin.startsWith(placeOf(networks[0].id, '')));
      return origin !== place && isCopy ? [[place, origin] as const] : [];
    }),
  );
  const own = places.filter(({ place }) => !standsFor.has(place));
  const start = Math.min(...numbered.values());
  const perStep = new Set(
    own
      .filter(({ place }) => numbered.has(place))
      .map(({ network, node }) => placeOf(network.id, stemOf(node.id))),
  );
  const { all, byName } = withNames(
    own.map(({ network, node, place }): Copy => {
      const stem = stemOf(node.id);
      // Networks of several steps each: the numbers alone tell the step.
      if (perStep.size < numbered.size)
        return numbered.has(place)
          ? { network, node, step: numbered.get(place)! - start, base: stem }
          : { network, node, step: 0, base: node.id };
      const isElsewhere = own.some((each) => each.network !== network && each.node.id === node.id);
      const isAlone = own.every(
        (each) => each.network !== network || each.node === node || stemOf(each.node.id) !== stem,
      );
      const step = Math.max(0, networks.indexOf(network) - (hasFixed ? 1 : 0));
      return { network, node, step, base: isElsewhere || !isAlone ? node.id : stem };
    }),
  );
  for (const [place, origin] of standsFor) byName.set(place, byName.get(origin)!);
  return { all, byName };
}

/** Place → number of the nodes like x_1, x_2 and x_3 that are each in one network alone: one node at different steps. */
function numberedAmong(own: readonly Place[]): Map<string, number> {
  const byId = groupedBy(own, ({ node }) => node.id);
  const alone = [...byId.values()].filter(({ length }) => length === 1).flat();
  const numbered = numberedIds(alone.map(({ node }) => node.id));
  return new Map(
    alone.flatMap(({ node, place }) => {
      const known = numbered.get(node.id);
      return known ? [[place, known.number] as const] : [];
    }),
  );
}

/** Whether the first network is no step, but hands all that it holds to the steps directly. */
function startsWithFixed(
  [first, ...others]: Network[],
  places: readonly Place[],
  origins: ReadonlyMap<string, string>,
  numbered: ReadonlyMap<string, number>,
): boolean {
  const copiesIn = ({ id }: Node) =>
    places.filter(({ network, node }) => network !== first && node.id === id);
  return (
    others.length > 1 &&
    first.nodes.every((node) => {
      const place = placeOf(first.id, node.id);
      return !numbered.has(place) && copiesIn(node).every((copy) => origins.get(copy.place) === place);
    }) &&
    first.nodes.some((node) => copiesIn(node).length > 0)
  );
}

function originOf(place: string, origins: ReadonlyMap<string, string>): string {
  const seen = new Set<string>();
  let origin = place;
  for (let next = origins.get(origin); next && !seen.has(next); next = origins.get(origin)) {
    seen.add(next);
    origin = next;
  }
  return origin;
}

/** What hands a node of another network on under the same name → that node, by their places. */
function originsIn(networks: Network[], links: readonly NetworkLink[]): Map<string, string> {
  const origins = new Map<string, string>();
  const ids = new Set(networks.map(({ id }) => id));
  for (const { sourceNetwork, sourceNode, targetNetwork, targetNode, type = 'Marginals' } of links) {
    const isInside = ids.has(sourceNetwork) && ids.has(targetNetwork) && sourceNetwork !== targetNetwork;
    const isSame = sourceNode === targetNode || sourceNode === `${targetNode}_carry`;
    if (isInside && isSame && type.startsWith('Marginal'))
      origins.set(placeOf(targetNetwork, targetNode), placeOf(sourceNetwork, sourceNode));
  }
  // An input cannot be read by a third network, so a node beside it passes its value on.
  for (const { id, nodes } of networks)
    for (const node of nodes) {
      const input = node.id.replace(/_carry$/, '');
      if (input !== node.id && origins.has(placeOf(id, input)))
        origins.set(placeOf(id, node.id), placeOf(id, input));
    }
  return origins;
}

function inLinkOrder({ links = [] }: Model, networks: Network[]): Network[] {
  const feeds = new Map(networks.map(({ id }) => [id, new Set<string>()]));
  for (const { sourceNetwork, targetNetwork } of links)
    if (sourceNetwork !== targetNetwork && feeds.has(targetNetwork))
      feeds.get(sourceNetwork)?.add(targetNetwork);
  const left = new Set(networks);
  const order: Network[] = [];
  while (left.size) {
    const waiting = new Set([...left].flatMap(({ id }) => [...feeds.get(id)!]));
    const ready = [...left].filter(({ id }) => !waiting.has(id));
    if (!ready.length)
      throw new Refusal('The networks read each other in a circle, so they are no steps one after another.');
    // What is fixed for the run stands before the first step, which need not read it.
    const next = ready.reduce((a, b) => (feeds.get(b.id)!.size > feeds.get(a.id)!.size ? b : a));
    order.push(next);
    left.delete(next);
  }
  return order;
}
