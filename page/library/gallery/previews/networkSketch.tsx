/*
 * Draws a small fixed diagram for a kind of network from a table of coordinates, labels and
 * captions. The kind picks a sketch, or the standard one if it has none, and the sketch's arrows
 * and nodes are handed to small SVG components. Arrows are drawn before nodes, so a node covers an
 * arrow where they overlap. Coordinates are set by hand in the space of the preview, so moving a
 * node means moving the ends of its arrows too.
 */
import type { NetworkKind } from '../../../../common/document/documentTypes';
import type { Preview } from './preview';

type Point = [x: number, y: number];

/**
 * The position is the centre of the shape, since each shape is drawn around its own origin. The
 * label is also the React key, so it must be unique within a sketch.
 */
interface SketchNode {
  at: Point;
  label: string;
  shape?: 'square' | 'diamond';
  fill?: string;
}

/**
 * The start point, turned into text such as "100,48", is the React key, so two arrows of one
 * sketch must not start at the same point.
 */
interface SketchArrow {
  from: Point;
  to: Point;
  /** Crossed out: an intervention takes it away. */
  cut?: boolean;
}

interface Sketch {
  caption: string;
  arrows: SketchArrow[];
  nodes: SketchNode[];
  /** An arrow from the step before. */
  lagged?: boolean;
}

const LINE = 'var(--colorNeutralForeground2)';
const TEXT = 'var(--colorNeutralForeground1)';
const HIGHLIGHT = 'rgba(47,111,224,0.15)';

/**
 * The fallback for a missing kind and for each kind without an entry in the table below.
 */
const STANDARD: Sketch = {
  caption:
    'Nodes and the arrows between them, each node with its own table; enter what you know and every other node updates.',
  arrows: [
    { from: [100, 48], to: [140, 97] },
    { from: [220, 48], to: [180, 97] },
  ],
  nodes: [
    { at: [80, 34], label: 'Rain' },
    { at: [240, 34], label: 'Sprinkler' },
    { at: [160, 112], label: 'Wet grass' },
  ],
};

/**
 * Partial, so a new kind of network compiles without a sketch here and gets the standard one.
 */
const SKETCHES: Partial<Record<NetworkKind, Sketch>> = {
  decision: {
    caption: 'What you decide (the rectangle) and chance together make what comes of it (the diamond).',
    arrows: [
      { from: [90, 56], to: [140, 100] },
      { from: [230, 56], to: [180, 100] },
    ],
    nodes: [
      { at: [70, 40], label: 'Invest?', shape: 'square' },
      { at: [250, 40], label: 'Market' },
      { at: [160, 112], label: 'Profit', shape: 'diamond', fill: 'rgba(46,158,106,0.18)' },
    ],
  },
  dynamic: {
    caption:
      'One time step, built once: the level at each step comes from the level at the step before (dashed, t−1); the reading at each step is the level plus noise.',
    lagged: true,
    arrows: [
      { from: [80, 56], to: [80, 98] },
      { from: [240, 56], to: [240, 98] },
    ],
    nodes: [
      { at: [80, 40], label: 'Level t−1' },
      { at: [240, 40], label: 'Level t', fill: HIGHLIGHT },
      { at: [80, 112], label: 'Reading t−1' },
      { at: [240, 112], label: 'Reading t' },
    ],
  },
  causal: {
    caption:
      'Setting a node (do) cuts the arrows into it: what follows if you intervene, not just what you would infer from seeing it.',
    arrows: [
      { from: [120, 38], to: [85, 98], cut: true },
      { from: [200, 38], to: [232, 98] },
      { from: [130, 112], to: [186, 112] },
    ],
    nodes: [
      { at: [160, 30], label: 'Age' },
      { at: [80, 112], label: 'do(Treatment)', fill: HIGHLIGHT },
      { at: [240, 112], label: 'Recovery' },
    ],
  },
};

/** A kind of network in a few nodes and arrows. */
export function networkSketch(kind?: NetworkKind): Preview {
  // Without a kind the left side is undefined, so the standard sketch is used just as for a kind
  // that is not in the table.
  const { caption, arrows, nodes, lagged } = (kind && SKETCHES[kind]) ?? STANDARD;
  return {
    caption,
    marks: (
      <>
        {lagged && <LagArrow />}
        {arrows.map((arrow) => (
          <Arrow key={String(arrow.from)} {...arrow} />
        ))}
        {nodes.map((node) => (
          <NodeShape key={node.label} {...node} />
        ))}
      </>
    ),
  };
}

/**
 * The coordinates fit the dynamic sketch alone: its upper nodes are centred at 80 and 240 and are
 * 88 wide, so they face each other at 124 and 196. The shaft starts at 126 and the tip ends at
 * 194, leaving a gap of 2 on both sides. Moving those nodes requires changing these paths.
 */
function LagArrow() {
  return (
    <>
      <path d="M126,40H188" stroke={LINE} strokeWidth={1.4} strokeDasharray="5 3" />
      <path d="M194,40L188,36V44Z" fill={LINE} />
      <text x={160} y={34} fontSize={9} textAnchor="middle" fill={TEXT}>
        t−1
      </text>
    </>
  );
}

/** Drawn along the x axis up to its tip, and turned into place. */
function Arrow({ from: [x, y], to: [tipX, tipY], cut }: SketchArrow) {
  // Going from (120, 38) to (85, 98) gives a length of about 69.5. The shaft stops 6 short of
  // that, where the head, 6 long and 8 wide, begins.
  const length = Math.hypot(tipX - x, tipY - y);
  // SVG's y axis points down and its rotation turns clockwise, so the angle from atan2 can be used
  // without changing its sign. Math gives radians and rotate takes degrees. The same arrow turns
  // by about 120°.
  const angle = (Math.atan2(tipY - y, tipX - x) * 180) / Math.PI;
  // The cross lies outside the turned group, so it stays upright and at full strength while the
  // cut arrow is faded and dashed. It sits halfway along, at (102.5, 68) for that arrow.
  return (
    <>
      <g transform={`translate(${x} ${y}) rotate(${angle})`} opacity={cut ? 0.45 : undefined}>
        <path
          d={`M0,0H${length - 6}`}
          stroke={LINE}
          strokeWidth={1.4}
          strokeDasharray={cut ? '3 3' : undefined}
        />
        <path d={`M${length},0l-6,-4v8Z`} fill={LINE} />
      </g>
      {cut && (
        <path
          transform={`translate(${(x + tipX) / 2} ${(y + tipY) / 2})`}
          d="M-5,-5L5,5M-5,5L5,-5"
          stroke="#C6402F"
          strokeWidth={2}
        />
      )}
    </>
  );
}

function NodeShape({ at: [x, y], label, shape, fill = 'var(--colorSubtleBackgroundHover)' }: SketchNode) {
  // Used by the rectangle only; the diamond has its own fixed outline, 92 wide and 36 high. In the
  // rectangle branch any shape that is set can only be 'square', so testing shape alone is enough
  // to choose sharp corners and the thicker border.
  const width = shape === 'square' ? 80 : 88;
  return (
    <g transform={`translate(${x} ${y})`}>
      {shape === 'diamond' ? (
        <path d="M0,-18L46,0L0,18L-46,0Z" fill={fill} stroke={LINE} />
      ) : (
        <rect
          x={-width / 2}
          y={-14}
          width={width}
          height={28}
          rx={shape ? 0 : 5}
          fill={fill}
          stroke={LINE}
          strokeWidth={shape ? 1.5 : 1}
        />
      )}
      <text y={3.5} fontSize={10} textAnchor="middle" fill={TEXT}>
        {label}
      </text>
    </g>
  );
}
