/*
 * Draws a finished routing layout as an SVG, with a legend to match. Positions and sizes come from
 * the layout, and the code here only turns them into curves, boxes and chips. Edges find their
 * ends through a lookup of chips by node id. The colours depend on the computation class of a
 * node, and chips and legend read them from the same table, so the two stay in step.
 */
import { makeStyles } from '@fluentui/react-components';
import { useId } from 'react';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { type ComputationClass, computationClass } from './computationKinds';
import type {
  RoutingBox,
  RoutingBoxKind,
  RoutingChip,
  RoutingEdge,
  RoutingMapLayout,
} from './routingMapLayout';
import { routingChipNote, routingChipText } from './routingTexts';

/** Longer names are cut. */
const NAME_LENGTH = 17;

/**
 * Theme variables, so the map follows the light or dark theme. The Record type demands an entry
 * for each class, so a new class won't compile until it has colours.
 */
const CLASS_COLOURS: Record<ComputationClass, { fill: string; stroke: string; text: string }> = {
  exact: {
    fill: 'var(--colorStatusSuccessBackground1)',
    stroke: 'var(--colorStatusSuccessBorder2)',
    text: 'var(--colorStatusSuccessForeground1)',
  },
  given: {
    fill: 'var(--colorPaletteMarigoldBackground1)',
    stroke: 'var(--colorPaletteMarigoldBorderActive)',
    text: 'var(--colorPaletteMarigoldForeground2)',
  },
  sampled: {
    fill: 'var(--colorNeutralBackground1)',
    stroke: 'var(--colorNeutralStrokeAccessible)',
    text: 'var(--colorNeutralForeground3)',
  },
};

/**
 * Shared by the three kinds of box that were solved exactly, so they look alike and only their
 * labels differ.
 */
const SOLVED = { stroke: 'var(--colorStatusSuccessBorder2)', strokeWidth: 1.5 };
const BOX_LINES: Record<RoutingBoxKind, { stroke: string; strokeWidth: number; strokeDasharray?: string }> = {
  island: SOLVED,
  whole: SOLVED,
  tree: SOLVED,
  sampled: { stroke: 'var(--colorNeutralStrokeAccessible)', strokeWidth: 1.5 },
  readers: { stroke: 'var(--colorNeutralStroke1)', strokeWidth: 1, strokeDasharray: '4 3' },
};

const useStyles = makeStyles({
  frame: { overflow: 'auto' },
  map: { display: 'block', fontFamily: 'inherit' },
  legend: { display: 'flex', flexWrap: 'wrap', gap: '4px 14px', color: 'var(--colorNeutralForeground2)' },
  entry: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
  swatch: { width: '16px', height: '10px', boxSizing: 'border-box', borderRadius: '2px' },
  lines: { flexBasis: '100%', color: 'var(--colorNeutralForeground3)' },
});

/** Which parts of a network were solved together, and how each node was calculated. */
export function RoutingMap({ layout }: { layout: RoutingMapLayout }) {
  const styles = useStyles();
  // The edges refer to the arrowhead by id, and ids are global to the page. A generated one keeps
  // two maps shown at once from using each other's marker.
  const arrow = useId();
  const { boxes, chips, edges, width, height } = layout;
  // The `!` in the edges below relies on the layout: both ends of an edge must have a chip, or
  // `edgePath` would read a position from undefined.
  const chipOf = new Map(chips.map((chip) => [chip.nodeId, chip]));
  // SVG paints in document order, so edges come first, then boxes, then chips. Put last, the edges
  // would run across names and notes.
  return (
    <div className={styles.frame}>
      <svg
        className={styles.map}
        width={width}
        height={height}
        viewBox={`0 0 ${width} ${height}`}
        role="img"
        aria-label="Routing map"
      >
        <defs>
          <marker
            id={arrow}
            viewBox="0 0 8 8"
            refX={7}
            refY={4}
            markerWidth={6}
            markerHeight={6}
            orient="auto-start-reverse"
          >
            <path d="M0 0 8 4 0 8Z" fill="var(--colorNeutralStrokeAccessible)" />
          </marker>
        </defs>
        {edges.map(({ parent, child, branch }) => (
          <path
            key={`${parent} ${child}`}
            d={edgePath(chipOf.get(parent)!, chipOf.get(child)!)}
            fill="none"
            stroke="var(--colorNeutralStrokeAccessible)"
            strokeDasharray={DASHES[branch]}
            opacity={0.8}
            markerEnd={`url(#${arrow})`}
          />
        ))}
        {boxes.map((box) => (
          <Box key={box.id} box={box} />
        ))}
        {chips.map((chip) => (
          <Chip key={chip.nodeId} chip={chip} />
        ))}
      </svg>
    </div>
  );
}

/**
 * Undefined leaves the attribute out, which gives a solid line. The legend describes both styles
 * in words and must change with them.
 */
const DASHES: Record<RoutingEdge['branch'], string | undefined> = {
  diagnostic: undefined,
  prediction: '5 4',
};

/**
 * The outline has no fill, so edges stay visible through the box. A kind that the table lacks is
 * drawn like a sampled box, which claims nothing exact.
 */
function Box({ box: { kind, label, x, y, w, h } }: { box: RoutingBox }) {
  return (
    <>
      <rect x={x} y={y} width={w} height={h} rx={8} fill="none" {...(BOX_LINES[kind] ?? BOX_LINES.sampled)} />
      <text
        x={x + 10}
        y={y + 17}
        fontSize={11}
        fontWeight={600}
        fill="var(--colorNeutralForeground1)"
        // Edges pass behind it.
        stroke="var(--colorNeutralBackground1)"
        strokeWidth={4}
        paintOrder="stroke"
      >
        {label}
      </text>
    </>
  );
}

/** Downwards from foot to head; a child that stands higher is reached from above. */
function edgePath(parent: RoutingChip, child: RoutingChip) {
  // The curve joins the middles of the chips: one at x 20 with width 100 is met at 70.
  const [fromX, toX] = [parent, child].map(({ x, w }) => x + w / 2);
  // Only a child that starts below the parent's foot gets the downward curve. With a parent at y
  // 40 and height 26, and a child at 110, it runs from 66 to 110 with control points at 86 and 90,
  // so it leaves and arrives vertically.
  if (child.y > parent.y + parent.h) {
    const fromY = parent.y + parent.h;
    return `M${fromX} ${fromY}C${fromX} ${fromY + 20} ${toX} ${child.y - 20} ${toX} ${child.y}`;
  }
  // Otherwise the curve leaves the top of the parent and ends at the foot of the child, with
  // control points 24 outside both. A child on the parent's own row comes here too.
  const toY = child.y + child.h;
  return `M${fromX} ${parent.y}C${fromX} ${parent.y - 24} ${toX} ${toY + 24} ${toX} ${toY}`;
}

function Chip({ chip }: { chip: RoutingChip }) {
  const { x, y, w, h, name, feed, observed, kind } = chip;
  // Gives the name and not the network, so a chip is drawn again only when that name changes.
  // Without a feed, or when the source network isn't found, the tip falls back to the id.
  const networkName = useModelStore(({ model }) => feed && networkById(model, feed.sourceNet)?.name);
  // An observation outranks the recorded kind: a node recorded as sampled but observed gets the
  // colours of an exact one.
  const colours = CLASS_COLOURS[computationClass(observed ? 'observed' : kind)];
  return (
    <g>
      <title>{routingChipText(chip, (id) => networkName || id)}</title>
      <rect
        {...{ x, y }}
        width={w}
        height={h}
        rx={6}
        fill={colours.fill}
        stroke={colours.stroke}
        strokeWidth={feed ? 2 : 1}
        strokeDasharray={feed?.oneWay ? '3 2' : undefined}
      />
      <text x={x + 7} y={y + 11} fontSize={10.5} fontWeight={600} fill="var(--colorNeutralForeground1)">
        {cutName(name)}
      </text>
      <text x={x + 7} y={y + 22} fontSize={9} fill={colours.text}>
        {routingChipNote(chip)}
      </text>
    </g>
  );
}

function cutName(name: string) {
  // The ellipsis counts towards the limit: 17 characters stay whole, while 18 become 16 and the
  // ellipsis.
  return name.length > NAME_LENGTH ? `${name.slice(0, NAME_LENGTH - 1)}…` : name;
}

/**
 * The order of the keys is the order of the legend. Each text sums up several kinds, so a kind
 * moved to another class may need a change here.
 */
const LEGEND: Record<ComputationClass, string> = {
  exact: 'exact (closed form, table, mixture, observed)',
  given: 'exact given the particles (RB average, fed)',
  sampled: 'sampled',
};

export function RoutingLegend() {
  const styles = useStyles();
  return (
    <div className={styles.legend}>
      {Object.entries(LEGEND).map(([kind, text]) => {
        // `Object.entries` types its keys as plain strings; the cast holds because LEGEND has
        // exactly the classes as keys.
        const { fill, stroke } = CLASS_COLOURS[kind as ComputationClass];
        return (
          <span key={kind} className={styles.entry}>
            <span
              className={styles.swatch}
              style={{ background: fill, border: `1px solid ${stroke}` }}
              aria-hidden
            />
            {text}
          </span>
        );
      })}
      <span className={styles.lines}>
        solid edge: diagnostic branch · dashed edge: prediction · dashed chip: One-way input
      </span>
    </div>
  );
}
