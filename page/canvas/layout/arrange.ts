/*
 * Aligns or spaces out the selected boxes and answers with new corners by id, while the boxes
 * passed in stay unchanged. Both operations split the boxes into selected and others, place copies
 * of the selected ones, push those apart along one axis and round the result. A selection that is
 * too small gives no moves. Boxes outside the selection are not moved, but those in the way decide
 * where the placed ones can stand.
 */
import type { Position } from '../../../common/document/documentTypes';
import type { SizedBox } from './boxPlacement';

interface ArrangeBox extends SizedBox {
  id: string;
}

type AlignOperation = 'left' | 'hcentre' | 'right' | 'top';
type DistributeOperation = 'h' | 'v';
export type ArrangeOperation = AlignOperation | DistributeOperation;

/** New top left corners by box id. */
type Moves = Record<string, Position>;

/** The operations in menu order. */
export const ARRANGE_OPERATIONS: { op: ArrangeOperation; label: string }[] = [
  { op: 'left', label: 'Align left' },
  { op: 'hcentre', label: 'Align centre' },
  { op: 'right', label: 'Align right' },
  { op: 'top', label: 'Align top' },
  { op: 'h', label: 'Distribute horizontally' },
  { op: 'v', label: 'Distribute vertically' },
];

const ARRANGE_GAP = 24;

/** The least number of selected boxes that the operation does something with. */
export function arrangeMinimum(op: ArrangeOperation): number {
  // With two boxes there is none between the outer ones to space out, so distributing needs a
  // third.
  return isDistribution(op) ? 3 : 2;
}

function isDistribution(op: ArrangeOperation): op is DistributeOperation {
  return op === 'h' || op === 'v';
}

export function arrangeSelection(boxes: ArrangeBox[], selectedIds: string[], op: ArrangeOperation): Moves {
  return isDistribution(op)
    ? distributeSelection(boxes, selectedIds, op)
    : alignSelection(boxes, selectedIds, op);
}

export function alignSelection(boxes: ArrangeBox[], selectedIds: string[], op: AlignOperation): Moves {
  const { selected, others } = parted(boxes, selectedIds);
  if (selected.length < arrangeMinimum(op)) return {};
  const left = Math.min(...selected.map(({ x }) => x));
  const right = Math.max(...selected.map(({ x, w }) => x + w));
  const top = Math.min(...selected.map(({ y }) => y));
  const placed = selected.map((box) => {
    if (op === 'top') return { ...box, y: top };
    const room = right - left - box.w;
    // The factor is the part of the free room that goes before the box: between 0 and 500 a box
    // 100 wide has a room of 400, so hcentre puts it at 200 and right at 400.
    return { ...box, x: left + room * { left: 0, hcentre: 0.5, right: 1 }[op] };
  });
  pushApartAlongAxis(placed, others, op === 'top' ? 'x' : 'y');
  return movesTo(placed);
}

export function distributeSelection(
  boxes: ArrangeBox[],
  selectedIds: string[],
  op: DistributeOperation,
): Moves {
  const { selected, others } = parted(boxes, selectedIds);
  if (selected.length < arrangeMinimum(op)) return {};
  const axis = op === 'h' ? 'x' : 'y';
  const size = SIZES[axis];
  const placed = selected.map((box) => ({ ...box })).sort((a, b) => a[axis] - b[axis]);
  const start = placed[0][axis];
  const extent = Math.max(...placed.map((box) => box[axis] + box[size])) - start;
  const filled = placed.reduce((sum, box) => sum + box[size], 0);
  // Boxes at 0, 50 and 500, each 100 wide, span 600 and fill 300, which leaves two gaps of 150.
  // When they overlap the quotient can be negative, and the least gap makes the row longer than it
  // was.
  const gap = Math.max(ARRANGE_GAP, (extent - filled) / (placed.length - 1));
  let next = start;
  for (const box of placed) {
    box[axis] = next;
    next += box[size] + gap;
  }
  pushApartAlongAxis(placed, others, axis);
  return movesTo(placed);
}

type Axis = 'x' | 'y';
const SIZES = { x: 'w', y: 'h' } as const;

function parted(boxes: ArrangeBox[], selectedIds: string[]) {
  const chosen = new Set(selectedIds);
  return {
    selected: boxes.filter(({ id }) => chosen.has(id)),
    others: boxes.filter(({ id }) => !chosen.has(id)),
  };
}

function movesTo(boxes: ArrangeBox[]): Moves {
  return Object.fromEntries(boxes.map(({ id, x, y }) => [id, { x: Math.round(x), y: Math.round(y) }]));
}

/** Moves the boxes forward along the axis until they touch neither one another nor the others that are in their way. */
function pushApartAlongAxis(moved: ArrangeBox[], others: ArrangeBox[], axis: Axis) {
  const size = SIZES[axis];
  const cross = axis === 'x' ? 'y' : 'x';
  const crossSize = SIZES[cross];
  const meetAcross = (a: SizedBox, b: SizedBox) =>
    a[cross] < b[cross] + b[crossSize] && b[cross] < a[cross] + a[crossSize];
  const alongAxis = (a: SizedBox, b: SizedBox) => a[axis] - b[axis];
  const mean = () => moved.reduce((sum, box) => sum + box[axis], 0) / moved.length;

  // Pushing changes only the position along the axis, so whether a box meets another across it
  // stays the same and the obstacles can be picked once.
  const obstacles = others.filter((other) => moved.some((box) => meetAcross(box, other))).sort(alongAxis);
  const wanted = mean();
  const placed: SizedBox[] = [];
  for (const box of [...moved].sort(alongAxis)) {
    const inTheWay = (other: SizedBox) =>
      meetAcross(box, other) &&
      box[axis] < other[axis] + other[size] + ARRANGE_GAP &&
      box[axis] + box[size] + ARRANGE_GAP > other[axis];
    // A push can land the box on one already checked, so the search repeats until a full round
    // moves nothing. It ends because a push only goes forward, past the box that caused it.
    for (let pushed = true; pushed; ) {
      pushed = false;
      for (const other of [...placed, ...obstacles]) {
        if (!inTheWay(other)) continue;
        box[axis] = other[axis] + other[size] + ARRANGE_GAP;
        pushed = true;
      }
    }
    placed.push(box);
  }
  // Without obstacles the group slides back to its former mean: boxes pushed to 0, 74 and 148 from
  // a common 0 end at -74, 0 and 74. With obstacles that slide could put a box back onto one.
  if (obstacles.length) return;
  const shift = wanted - mean();
  for (const box of moved) box[axis] += shift;
}
