/*
 * Draws networks as cards with arrows between them, and within a card its nodes as small marks
 * joined by lines. Positions stay in the coordinates of the model, and the view box scales the
 * whole to the wanted height. Links and edges name their ends by index into `networks` and
 * `nodes`, so the order of those arrays must not change on the way. Arrows are painted before
 * cards, and edges before marks, so the later shapes cover the line ends.
 */
import { memo, useId } from 'react';
import type { Position } from '../../../common/document/documentTypes';
import type { DiagramNetwork, ModelDiagram } from './structurePictures';

const CARD = { width: 300, height: 190, radius: 10, head: 26, inner: 14 };
/**
 * `width` and `height` are the largest size of a mark, and `least` is the smallest width it
 * shrinks to.
 */
const MARK = { width: 20, height: 12, least: 4 };
const MARGIN = 20;
const LONGEST_TITLE = 34;

interface ModelDiagramViewProps {
  diagram: ModelDiagram;
  height?: number;
  titles?: boolean;
}

/** A model's structure as a small picture. */
export const ModelDiagramView = memo(function ModelDiagramView({
  diagram: { networks, links },
  height = 120,
  titles = false,
}: ModelDiagramViewProps) {
  // Ids count for the whole page, so several diagrams need different ones for their `url(#…)` to
  // find their own marker.
  const arrow = useId();
  // Without networks the minima and maxima below would be infinite and the view box invalid. The
  // check stands after the hook, which must run on every render.
  if (!networks.length) return null;
  const xs = networks.map(({ x }) => x);
  const ys = networks.map(({ y }) => y);
  const [left, top] = [Math.min(...xs) - MARGIN, Math.min(...ys) - MARGIN];
  // Positions are the cards' top left corners, so the size of a card is added on this side only.
  // Cards at x 0 and 400 give a view from -20 to 720.
  const right = Math.max(...xs) + CARD.width + MARGIN;
  const bottom = Math.max(...ys) + CARD.height + MARGIN;
  return (
    <svg
      aria-hidden
      width="100%"
      height={height}
      viewBox={`${left} ${top} ${right - left} ${bottom - top}`}
      style={{ display: 'block' }}
    >
      <marker
        id={arrow}
        viewBox="0 0 10 10"
        refX={9}
        refY={5}
        markerWidth={22}
        markerHeight={22}
        markerUnits="userSpaceOnUse"
        orient="auto"
      >
        <path d="M0 0L10 5L0 10z" fill="var(--colorBrandStroke1)" />
      </marker>
      {links.map(([source, target]) => {
        const [from, to] = linkEnds(networks[source], networks[target]);
        return (
          <line
            key={`${source} ${target}`}
            x1={from.x}
            y1={from.y}
            x2={to.x}
            y2={to.y}
            stroke="var(--colorBrandStroke1)"
            strokeWidth={2}
            vectorEffect="non-scaling-stroke"
            markerEnd={`url(#${arrow})`}
          />
        );
      })}
      {networks.map((network) => (
        <NetworkCard key={network.id} network={network} titles={titles} />
      ))}
    </svg>
  );
});

/** Where the line between the centres of two cards leaves the one and enters the other. */
function linkEnds(source: Position, target: Position): [Position, Position] {
  const [dx, dy] = [target.x - source.x, target.y - source.y];
  // The part of the way between centres at which the line crosses the card's border; the nearer of
  // the side and the top or bottom counts. For cards at (0, 0) and (600, 0) it is min(150 / 600,
  // 95 / 0) = 0.25, so the line runs from x 300 to x 600, exactly the gap between them.
  const share = Math.min(CARD.width / 2 / Math.abs(dx), CARD.height / 2 / Math.abs(dy));
  // Two cards in the same place divide by zero both ways and give Infinity; with 0 the line
  // shrinks to a point instead of getting NaN as coordinates.
  const reach = Number.isFinite(share) ? share : 0;
  const centre = ({ x, y }: Position) => ({ x: x + CARD.width / 2, y: y + CARD.height / 2 });
  const [from, to] = [centre(source), centre(target)];
  return [
    { x: from.x + dx * reach, y: from.y + dy * reach },
    { x: to.x - dx * reach, y: to.y - dy * reach },
  ];
}

function NetworkCard({ network, titles }: { network: DiagramNetwork; titles: boolean }) {
  const { id, x, y, name, edges } = network;
  const { width, height, radius, head } = CARD;
  // `centres` has the order of `nodes`, which lets the edges look up their ends by index.
  const { centres, mark } = nodeMarks(network);
  const title = name || id;
  return (
    <g>
      <rect x={x} y={y} width={width} height={height} rx={radius} fill="var(--colorNeutralBackground1)" />
      <path
        d={`M${x} ${y + head}v${radius - head}a${radius} ${radius} 0 0 1 ${radius} ${-radius}h${width - 2 * radius}a${radius} ${radius} 0 0 1 ${radius} ${radius}v${head - radius}z`}
        fill="var(--colorNeutralBackground5)"
      />
      <rect
        x={x}
        y={y}
        width={width}
        height={height}
        rx={radius}
        fill="none"
        stroke="var(--colorNeutralStroke1)"
        vectorEffect="non-scaling-stroke"
      />
      {titles && (
        <text x={x + 10} y={y + 18} fontSize={14} fill="var(--colorNeutralForeground1)">
          {title.length > LONGEST_TITLE ? `${title.slice(0, LONGEST_TITLE - 1)}…` : title}
        </text>
      )}
      {edges.map(([parent, child], i) => (
        <line
          key={i}
          x1={centres[parent].x}
          y1={centres[parent].y}
          x2={centres[child].x}
          y2={centres[child].y}
          stroke="var(--colorNeutralForeground3)"
          strokeWidth={0.8}
          opacity={0.6}
          vectorEffect="non-scaling-stroke"
        />
      ))}
      {centres.map((centre, i) => (
        <rect
          key={i}
          x={centre.x - mark.width / 2}
          y={centre.y - mark.height / 2}
          {...mark}
          rx={2}
          fill="var(--colorBrandStroke1)"
        />
      ))}
    </g>
  );
}

/** The nodes as they lie on the canvas, shrunk into the card below its head. */
export function nodeMarks({ x, y, nodes }: Pick<DiagramNetwork, 'x' | 'y' | 'nodes'>) {
  // The room for centres, not for whole marks: one mark's size is taken off so that those at the
  // rim stay inside the padding. That leaves 252 by 124.
  const area = {
    width: CARD.width - 2 * CARD.inner - MARK.width,
    height: CARD.height - CARD.head - 2 * CARD.inner - MARK.height,
  };
  const xs = nodes.map(([nodeX]) => nodeX);
  const ys = nodes.map(([, nodeY]) => nodeY);
  const [left, top] = [Math.min(...xs), Math.min(...ys)];
  // At least 1, since a single node, or nodes in one line, would otherwise divide by zero. It also
  // keeps the scale finite for a network without nodes.
  const [width, height] = [Math.max(1, Math.max(...xs) - left), Math.max(1, Math.max(...ys) - top)];
  // One scale for both directions keeps the arrangement's proportions. Nodes spread over 504 by
  // 124 get min(0.5, 1) = 0.5.
  const scale = Math.min(area.width / width, area.height / height);
  // The direction that does not fill its room has the remainder split evenly: at 0.5 those nodes
  // use 62 of the 124 units in height, so 31 stay free above them.
  const corner = {
    x: x + CARD.inner + (area.width - width * scale) / 2,
    y: y + CARD.head + CARD.inner + (area.height - height * scale) / 2,
  };
  // Marks shrink with the scale but stay between 4 and 20 wide: 0.5 gives 80, cut to 20, and 0.05
  // gives 8. The upper limit must not exceed what `area` sets aside.
  const markWidth = Math.max(MARK.least, Math.min(MARK.width, scale * 160));
  return {
    mark: { width: markWidth, height: (markWidth * MARK.height) / MARK.width },
    centres: nodes.map(([nodeX, nodeY]) => ({
      x: corner.x + (nodeX - left) * scale + MARK.width / 2,
      y: corner.y + (nodeY - top) * scale + MARK.height / 2,
    })),
  };
}
