import { formatBound, formatSignificant, intervalBoundaries } from '../../../common/document/stateIntervals';
import { noNumberText } from '../../kit/text/typedNumber';
import { MOST_INTERVALS, numberIn, TOO_MANY_INTERVALS, textLines } from './integerStateList';

// The states of a continuous node as the boundaries between them, in text. A repeated boundary is a point.

export type EditedBoundaries = { boundaries: string[]; problem?: undefined } | { problem: string };

export function storedBoundaries(states: string[] = []): string[] {
  const found = intervalBoundaries(states, false);
  return (found.length < 2 ? [-Infinity, 0, Infinity] : found).map(boundText);
}

export function boundaryNumbers(boundaries: readonly string[]): number[] {
  return boundaries.map(numberIn);
}

/** A new boundary in the middle of the bin below, or one apart from its finite end. */
export function withBinSplit(boundaries: readonly string[], position: number): string[] {
  const [low, high] = boundaryNumbers(boundaries.slice(position, position + 2));
  const between =
    Number.isFinite(low) && Number.isFinite(high)
      ? (low + high) / 2
      : Number.isFinite(low)
        ? low + 1
        : finiteOr(high - 1, 0);
  return boundaries.toSpliced(position + 1, 0, boundText(between));
}

export function withBinAdded(boundaries: readonly string[]): string[] {
  const [before, last] = boundaryNumbers(boundaries.slice(-2));
  if (last === Infinity) return boundaries.toSpliced(-1, 0, boundText(finiteOr(before + 1, 0)));
  return [...boundaries, boundText(finiteOr(last + 1, 0))];
}

export function withOpenFirst(boundaries: readonly string[], open: boolean): string[] {
  const second = finiteOr(numberIn(boundaries[1]), 0);
  return boundaries.with(0, boundText(open ? -Infinity : second - 1));
}

export function withOpenLast(boundaries: readonly string[], open: boolean): string[] {
  const before = finiteOr(numberIn(boundaries[boundaries.length - 2]), 0);
  return boundaries.with(-1, boundText(open ? Infinity : before + 1));
}

/** A point on a boundary repeats it; one inside a bin cuts the bin in two around itself. */
export function withBoundaryPoint(boundaries: readonly string[], text: string): EditedBoundaries {
  const numbers = boundaryNumbers(boundaries);
  const point = numberIn(text);
  if (!Number.isFinite(point)) return { problem: 'Point: enter a number.' };
  if (point < numbers[0] || point > numbers[numbers.length - 1])
    return { problem: 'Point must lie within the range.' };
  const equal = numbers.indexOf(point);
  if (equal >= 0 && numbers[equal + 1] === point) return { problem: `${point} is already a single point.` };
  if (equal >= 0) return { boundaries: boundaries.toSpliced(equal, 0, boundText(point)) };
  const bin = numbers.findIndex((low, i) => low < point && point < numbers[i + 1]);
  if (bin < 0) return { problem: 'Point must lie within a bin.' };
  return { boundaries: boundaries.toSpliced(bin + 1, 0, boundText(point), boundText(point)) };
}

/** The count of a box that says how many bins there are to be. */
export function binCount(text: string): number {
  return Math.floor(numberIn(text));
}

export function equalBins(countText: string, minText: string, maxText: string): EditedBoundaries {
  const [count, min, max] = [binCount(countText), numberIn(minText), numberIn(maxText)];
  if (!(max > min && count >= 1 && Number.isFinite(max - min) && Number.isFinite(count)))
    return { problem: 'Generate: need max > min and count ≥ 1.' };
  if (count > MOST_INTERVALS) return { problem: TOO_MANY_INTERVALS };
  const width = (max - min) / count;
  const inner = Array.from({ length: count - 1 }, (_, k) => min + (k + 1) * width);
  // Few digits read well, unless they would move a boundary.
  const moves = inner.some((value) => Math.abs(Number(formatSignificant(value, 5)) - value) > width / 1000);
  const texts = inner.map((value) => formatSignificant(value, moves ? 12 : 5));
  return { boundaries: [boundText(min), ...texts, boundText(max)] };
}

export function boundariesText(boundaries: readonly string[]): string {
  return boundaries
    .map((text) => text.replace('-Infinity', 'minus infinity').replace('Infinity', 'plus infinity'))
    .join('\n');
}

/** All lines of the text or none: without one of them the states would be others. */
export function pastedBoundaries(text: string): EditedBoundaries {
  const lines = textLines(text);
  const misfit = lines.find((line) => Number.isNaN(numberIn(line)));
  if (misfit) return { problem: `Nothing pasted. ${noNumberText(misfit).title}.` };
  if (lines.length < 2) return { problem: 'Nothing pasted. Need at least two boundaries (one bin).' };
  return { boundaries: lines.map(numberIn).map(boundText) };
}

function boundText(value: number) {
  return formatBound(value, false);
}

function finiteOr(value: number, other: number) {
  return Number.isFinite(value) ? value : other;
}
