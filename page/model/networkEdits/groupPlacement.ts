import type { Model, Network, NetworkGroup, Position } from '../../../common/document/documentTypes';

/** Free room around every card. */
const MARGIN = 50;
const GAP = 80;
const GROUP_CARD: Size = { width: 240, height: 120 };
/** Members that lie within so much of the map for each column and row, and so near their group, stay where they are. */
const SPREAD = 400;
const NEAR = 600;
const RINGS = 80;
const ANGLES = 20;

interface Size {
  width: number;
  height: number;
}

/**
 * Network id → place on the model map for the members of a group that is expanded: a grid about the group's own
 * place, or the nearest free one. Nothing when the members lie well as they are.
 */
export function expandedMemberPositions(
  model: Model,
  group: NetworkGroup,
  members: Network[],
): Map<string, Position> {
  const positions = members.flatMap(({ mapPosition }) => mapPosition ?? []);
  // Where none has a place yet, the map lays them out along their links.
  if (!positions.length && !group.mapPosition) return new Map();
  const centroid = { x: meanOf(positions.map(({ x }) => x)), y: meanOf(positions.map(({ y }) => y)) };
  const anchor = group.mapPosition ?? centroid;
  const columns = Math.ceil(Math.sqrt(members.length));
  const rows = Math.ceil(members.length / columns);
  const liesWell =
    positions.length === members.length &&
    spanOf(positions.map(({ x }) => x)) <= columns * SPREAD &&
    spanOf(positions.map(({ y }) => y)) <= rows * SPREAD &&
    Math.hypot(centroid.x - anchor.x, centroid.y - anchor.y) <= NEAR;
  if (liesWell) return new Map();

  const sizes = members.map(cardSize);
  const cell: Size = {
    width: Math.max(...sizes.map(({ width }) => width)) + GAP,
    height: Math.max(...sizes.map(({ height }) => height)) + GAP,
  };
  const block: Size = { width: columns * cell.width, height: rows * cell.height };
  const { x, y } = freeCentre(anchor, block, cell, obstaclesTo(model, group));
  return new Map(
    members.map(({ id }, i) => {
      const { width, height } = sizes[i];
      const left = x - block.width / 2 + (i % columns) * cell.width;
      const top = y - block.height / 2 + Math.floor(i / columns) * cell.height;
      return [
        id,
        {
          x: Math.round(left + (cell.width - width) / 2),
          y: Math.round(top + (cell.height - height) / 2),
        },
      ];
    }),
  );
}

/** A network's card grows with its inputs and outputs. */
function cardSize({ nodes }: Network): Size {
  const count = (mark: 'input' | 'output') => nodes.filter(({ configuration }) => configuration[mark]).length;
  const ports = Math.max(1, count('input'), count('output'));
  return { width: Math.min(300, Math.max(140, 64 + 34 * ports)), height: 34 + 22 * ports + 12 };
}

type Rectangle = Position & Size;

/** The cards that the map shows beside the group's members, with room around them. */
function obstaclesTo({ networks, groups = [] }: Model, group: NetworkGroup): Rectangle[] {
  const collapsed = groups.filter((each) => each.id !== group.id && each.collapsed);
  const hidden = new Set([group, ...collapsed].flatMap(({ members }) => members));
  const withRoom = ({ x, y }: Position, { width, height }: Size): Rectangle => ({
    x: x - MARGIN,
    y: y - MARGIN,
    width: width + 2 * MARGIN,
    height: height + 2 * MARGIN,
  });
  return [
    ...networks.flatMap((network) =>
      network.mapPosition && !hidden.has(network.id)
        ? [withRoom(network.mapPosition, cardSize(network))]
        : [],
    ),
    ...collapsed.flatMap(({ mapPosition }) => (mapPosition ? [withRoom(mapPosition, GROUP_CARD)] : [])),
  ];
}

/** The anchor or, in widening rings about it, the first centre at which the block covers no card. */
function freeCentre(anchor: Position, block: Size, cell: Size, obstacles: Rectangle[]): Position {
  const isFree = ({ x, y }: Position) => {
    const left = x - block.width / 2;
    const top = y - block.height / 2;
    return !obstacles.some(
      (card) =>
        left < card.x + card.width &&
        card.x < left + block.width &&
        top < card.y + card.height &&
        card.y < top + block.height,
    );
  };
  if (isFree(anchor)) return anchor;
  const step = 0.6 * Math.max(cell.width, cell.height);
  for (let ring = 1; ring <= RINGS; ring++) {
    for (let i = 0; i < ANGLES; i++) {
      const angle = (2 * Math.PI * i) / ANGLES;
      const centre = {
        x: anchor.x + Math.cos(angle) * ring * step,
        y: anchor.y + Math.sin(angle) * ring * step,
      };
      if (isFree(centre)) return centre;
    }
  }
  return anchor;
}

function meanOf(values: number[]) {
  return values.length ? values.reduce((sum, value) => sum + value, 0) / values.length : 0;
}

function spanOf(values: number[]) {
  return Math.max(...values) - Math.min(...values);
}
