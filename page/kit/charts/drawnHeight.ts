import type { CurvePoint } from '../../../common/document/resultTypes';

/** How many times higher than the rest a curve has to rise at an end to be cut. */
const SPIKE = 5;
/** The share of the width that a cut may take. */
const NARROW = 0.03;
/** Over so much of the width the upper half of a peak can be seen: it has an end, and stays whole. */
const VISIBLE = 0.005;

/**
 * The height up to which a curve is drawn between two values. Some densities rise without end towards an end of their
 * range: they are cut there, so that the rest can be read.
 */
export function drawnHeight(curve: readonly CurvePoint[], from = -Infinity, to = Infinity): number {
  // With a neighbour on each side, to which the line goes on.
  const shown = curve.filter(([x], i) => (curve[i + 1]?.[0] ?? x) >= from && (curve[i - 1]?.[0] ?? x) <= to);
  if (!shown.length) return 0;
  const [peak, highest] = shown.reduce((top, point) => (point[1] > top[1] ? point : top));
  const [start, end] = [shown[0][0], shown.at(-1)![0]];
  const width = end - start;
  const isAtEnd = Math.min(peak - start, end - peak) <= 0.01 * width;
  const isWhole = !isAtEnd || widthAbove(shown, highest / 2) > VISIBLE * width;
  const rest = isWhole ? highest : heightBesidePeaks(shown, NARROW * width);
  return rest > 0 && highest > SPIKE * rest ? 1.5 * rest : highest;
}

function widthAbove(curve: readonly CurvePoint[], height: number) {
  return curve.slice(1).reduce((sum, [x, y], i) => {
    const [from, before] = curve[i];
    const [low, high] = [Math.min(y, before), Math.max(y, before)];
    if (high <= height) return sum;
    return sum + (x - from) * (low >= height ? 1 : (high - height) / (high - low));
  }, 0);
}

/** The height above which the curve rises over so much of its width. */
function heightBesidePeaks(curve: readonly CurvePoint[], width: number) {
  const pieces = curve
    .slice(1)
    .map(([x, y], i) => ({ width: x - curve[i][0], height: (y + curve[i][1]) / 2 }));
  pieces.sort((a, b) => b.height - a.height);
  let covered = 0;
  return pieces.find((piece) => (covered += piece.width) > width)?.height ?? 0;
}
