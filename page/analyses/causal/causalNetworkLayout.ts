import type {
  DerivedFrom,
  Model,
  Network,
  Node,
  NodeGroup,
  Position,
} from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';

/** The background of a node's copies in other worlds. */
const WORLD_NODE_COLOR = '#fdf0d2';
/** In what is stored, so that they follow the theme. */
const REAL_SIDE_COLOR = 'var(--colorPaletteBlueBorderActive)';
const OTHER_SIDE_COLOR = 'var(--colorPaletteMarigoldBorderActive)';

/** The worlds that two-world networks have, from left to right; policies follow in their own order. */
const WORLD_ORDER = ['reference', 'worldA', 'treated', 'counterfactual', 'worldB', 'control'];
const WORLD_LABELS: Record<string, string> = { worldA: 'world A', worldB: 'world B' };
const REAL_SIDE = ['reference', 'worldA', 'treated'];
/** Nodes of these stand where they do in the source. */
const HOME_WORLDS = ['shared', 'factual'];

/** Between the worlds, and between them and what sums them up. */
const GAP = 360;
const WIDTH_OF_NOTHING = 400;
const ROW_BELOW = 180;
const ROW_STEP = 200;

interface LaidOutNetwork {
  network: Network;
  groups: Pick<NodeGroup, 'label' | 'color' | 'members'>[];
}

/**
 * Puts each world beside the source's own layout, and what compares the worlds below. A node that `before` had keeps
 * its place, as the user may have moved it. `networks`: those of the model, where the network may join several.
 */
export function layoutCausalNetwork(
  network: Network,
  source: Network,
  { before, networks }: { before?: Network; networks?: readonly Network[] } = {},
): LaidOutNetwork {
  const worlds = network.derivedFrom?.worlds;
  if (!worlds) return { network, groups: [] };
  const { own, homeOf } =
    network.derivedFrom?.homeOf && networks
      ? placesAcross(network.derivedFrom, source, networks)
      : placesIn(source);
  const kept = new Map(before?.nodes.map((node) => [node.id, node.graphics]));
  const places = [...own.values()];
  const [left, right] = [Math.min, Math.max].map((end) => end(...places.map(({ x }) => x)));
  const bottom = places.length ? Math.max(...places.map(({ y }) => y)) : 0;
  const step = (places.length ? right - left : WIDTH_OF_NOTHING) + GAP;
  const columns = columnsOf(network, worlds);
  let below = 0;

  const placeOf = ({ id, graphics }: Node): Position | undefined => {
    const column = columns.indexOf(worlds[id]) + 1;
    const home = column ? homeOf(id) : own.get(id);
    if (home) return { x: home.x + column * step, y: home.y };
    return (
      graphics?.graph?.position ?? {
        x: (places.length ? left : 0) + ROW_STEP * below++,
        y: bottom + ROW_BELOW,
      }
    );
  };
  const nodes = network.nodes.map((node): Node => {
    const graphics = kept.get(node.id) ?? {
      ...node.graphics,
      graph: { ...node.graphics?.graph, position: placeOf(node) },
      ...(columns.includes(worlds[node.id]) && {
        appearance: { ...node.graphics?.appearance, backgroundColor: WORLD_NODE_COLOR },
      }),
    };
    return { ...node, graphics };
  });
  const groups = columns.map((world) => ({
    label: WORLD_LABELS[world] ?? world,
    color: REAL_SIDE.includes(world) ? REAL_SIDE_COLOR : OTHER_SIDE_COLOR,
    members: nodes.filter(({ id }) => entryOf(worlds, id) === world).map(({ id }) => id),
  }));
  return { network: { ...network, nodes }, groups };
}

/** Where nodes of the real world stand, and from where the copy of a node in another one is moved. */
interface HomePlaces {
  own: ReadonlyMap<string, Position>;
  homeOf(id: string): Position | undefined;
}

function placesIn(source: Network): HomePlaces {
  const own = positionsOf(source);
  return { own, homeOf: (id) => own.get(id) ?? own.get(id.replace(/_[^_]*$/, '')) };
}

/** The same for one network that joins several: these stand side by side, the source first. */
function placesAcross(
  { homeOf = {}, worlds = {}, read }: DerivedFrom,
  source: Network,
  networks: readonly Network[],
): HomePlaces {
  const moved = new Map<string, Map<string, Position>>();
  let end: number | undefined;
  for (const id of new Set([source.id, ...Object.values(homeOf).map(({ network }) => network)])) {
    const positions = positionsOf(networks.find((each) => each.id === id) ?? { nodes: [] });
    const xs = [...positions.values()].map(({ x }) => x);
    const offset = xs.length && end !== undefined ? end + GAP - Math.min(...xs) : 0;
    if (xs.length) end = Math.max(...xs) + offset;
    moved.set(id, new Map([...positions].map(([node, { x, y }]) => [node, { x: x + offset, y }])));
  }
  const placeOf = (id: string) => {
    const home = Object.hasOwn(homeOf, id) ? homeOf[id] : undefined;
    return home && moved.get(home.network)?.get(home.node ?? id);
  };
  const isReal = (id: string) =>
    HOME_WORLDS.includes(entryOf(worlds, id) ?? 'shared') && ![read?.effect].flat().includes(id);
  const own = Object.keys(homeOf).flatMap((id) => {
    const place = isReal(id) && placeOf(id);
    return place ? [[id, place] as const] : [];
  });
  return { own: new Map(own), homeOf: placeOf };
}

/** Between the inputs that stand at the left of a network, as nothing says where else. */
const INPUT_STEP = 140;
const INPUT_COLUMN = 240;

/**
 * The source of one of several generated networks, with that one's nodes in place of its own: where they stand in the
 * model, and its `inputs` where the source has the input that the same node feeds.
 */
export function placeSplitNodes(
  { nodes, derivedFrom = {} }: Network,
  source: Network,
  { networks, links = [] }: Pick<Model, 'networks' | 'links'>,
  inputs: ReadonlySet<string>,
): Network {
  const { worlds = {}, homeOf = {} } = derivedFrom;
  const own = positionsOf(source);
  const places = [...own.values()];
  const left = places.length ? Math.min(...places.map(({ x }) => x)) : 0;
  const top = places.length ? Math.min(...places.map(({ y }) => y)) : 0;
  let beside = 0;
  const placed = nodes.flatMap((node): Node[] => {
    const home = Object.hasOwn(homeOf, node.id) ? homeOf[node.id] : undefined;
    if (!home || !HOME_WORLDS.includes(entryOf(worlds, node.id) ?? 'shared')) return [];
    const feeding = links.filter(
      (link) =>
        link.sourceNetwork === home.network &&
        link.sourceNode === (home.node ?? node.id) &&
        link.targetNetwork === source.id,
    );
    const fed = feeding.find(({ targetNode }) => targetNode === node.id) ?? feeding[0];
    const position = inputs.has(node.id)
      ? (own.get(fed?.targetNode ?? '') ?? { x: left - INPUT_COLUMN, y: top + INPUT_STEP * beside++ })
      : positionsOf(networks.find(({ id }) => id === home.network) ?? { nodes: [] }).get(
          home.node ?? node.id,
        );
    return position ? [{ ...node, graphics: { graph: { position } } }] : [];
  });
  return { ...source, nodes: placed };
}

function positionsOf({ nodes }: Pick<Network, 'nodes'>): Map<string, Position> {
  return new Map(
    nodes.flatMap(({ id, graphics }) => {
      const { x, y } = graphics?.graph?.position ?? {};
      return typeof x === 'number' && typeof y === 'number' ? [[id, { x, y }] as const] : [];
    }),
  );
}

function columnsOf({ nodes }: Network, worlds: Record<string, string>): string[] {
  const found = new Set(nodes.map(({ id }) => worlds[id]).filter((world) => world !== undefined));
  const others = [...found].filter((world) => !HOME_WORLDS.includes(world));
  const rank = (world: string) => {
    const at = WORLD_ORDER.indexOf(world);
    return at < 0 ? WORLD_ORDER.length : at;
  };
  return others.sort((a, b) => rank(a) - rank(b));
}
