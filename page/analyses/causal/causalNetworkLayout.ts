import type { Network, Node, NodeGroup, Position } from '../../../common/document/documentTypes';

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
 * its place, as the user may have moved it.
 */
export function layoutCausalNetwork(network: Network, source: Network, before?: Network): LaidOutNetwork {
  const worlds = network.derivedFrom?.worlds;
  if (!worlds) return { network, groups: [] };
  const homes = positionsOf(source);
  const kept = new Map(before?.nodes.map((node) => [node.id, node.graphics]));
  const places = [...homes.values()];
  const [left, right] = [Math.min, Math.max].map((end) => end(...places.map(({ x }) => x)));
  const bottom = places.length ? Math.max(...places.map(({ y }) => y)) : 0;
  const step = (places.length ? right - left : WIDTH_OF_NOTHING) + GAP;
  const columns = columnsOf(network, worlds);
  let below = 0;

  const placeOf = ({ id, graphics }: Node): Position | undefined => {
    const column = columns.indexOf(worlds[id]) + 1;
    const home = homes.get(id) ?? homes.get(id.replace(/_[^_]*$/, ''));
    if (home && (column || homes.has(id))) return { x: home.x + column * step, y: home.y };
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
    members: nodes.filter(({ id }) => worlds[id] === world).map(({ id }) => id),
  }));
  return { network: { ...network, nodes }, groups };
}

function positionsOf({ nodes }: Network): Map<string, Position> {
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
