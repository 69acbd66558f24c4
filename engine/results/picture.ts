import type { CurvePoint, LawPicture } from '../../common/document/resultTypes';
import { pictureOfForm } from '../../common/results/formPicture';
import { cutLine, lawPicture, lineHeight, shareOf } from '../../common/results/lawPicture';
import { recogniseSampleShape } from '../../common/results/sampleShape';
import { shapeLine } from '../../common/results/shapeLine';
import { pictureOfValues, stepOf } from '../../common/results/valuesPicture';
import type { Marginal } from '../document/groupAnswer';
import type { ModelTable, NodeStates } from '../document/networkModel';
import { closedRange } from '../document/states';
import { pictureOfDrawnCounts } from './drawnCounts';
import { distinctValues, repeatedValues, withoutRounding } from './drawnRanges';
import { type Range, smoothRanges, stepLine } from './rangesLine';
import { smoothLine } from './smoothLine';
import { drawShare, evenReadings, infiniteShare, type SortedDraws } from './sortedDraws';

/** What the law of a number looks like, where it was computed; `steps`: where its density is known to jump. */
export function pictureOfMarginal(
  marginal: Exclude<Marginal, { kind: 'draws' | 'states' }>,
  whole: boolean,
  steps?: ArrayLike<number>,
): LawPicture | undefined {
  switch (marginal.kind) {
    case 'form':
      return pictureOfForm(marginal.form, whole);
    case 'value':
      return Number.isFinite(marginal.value) ? lawPicture([[marginal.value, 1]]) : undefined;
    case 'bins': {
      const { lower, upper, shares } = marginal;
      const ranges = Array.from(shares, (share, i) => ({ from: lower[i], to: upper[i], share }));
      const finite = ranges.filter(({ from, to }) => to - from < Infinity);
      if (!finite.some(({ share }) => share > 0)) return undefined;
      const picture = whole ? pictureOfCounts(finite) : pictureOfRanges(finite, steps);
      return withTotal(picture, finite.length < ranges.length ? shareOf(finite) : 1);
    }
  }
}

/** Infinite values, as the time of what never happens, have no place in a picture, but their part of the probability. */
function withTotal(picture: LawPicture, total: number): LawPicture {
  if (total === 1) return picture;
  const scaled = (line: [number, number][]) => line.map(([x, y]): [number, number] => [x, y * total]);
  return { ...picture, points: scaled(picture.points), curve: scaled(picture.curve) };
}

/** What typed probabilities of ranges look like: within each, all numbers are as likely. */
export function pictureOfStates(states: NodeStates, shares: ArrayLike<number>, whole: boolean): LawPicture {
  const ranges = states.labels.map((_, state): Range => {
    const [from, to] = closedRange(states, state);
    return { from, to, share: shares[state] };
  });
  if (whole) return lawPicture([], evenNumbersLine(ranges.filter(({ share }) => share > 0)), { step: 1 });
  const points = ranges.filter(({ from, to, share }) => from === to && share > 0);
  return lawPicture(
    points.map(({ from, share }) => [from, share]),
    stepLine(ranges.filter(({ from, to }) => to > from)),
  );
}

/** The chance of each whole number in ranges that hold some. */
function evenNumbersLine(ranges: readonly Range[]): CurvePoint[] {
  return ranges.flatMap(({ from, to, share }, i) => {
    const height = share / (to - from + 1);
    const before = ranges[i - 1]?.to ?? from - 1;
    const empty = from - before > 1 ? [...new Set([before + 1, from - 1])] : [];
    return [
      ...empty.map((x): CurvePoint => [x, 0]),
      [from, height],
      ...(to > from ? [[to, height] as CurvePoint] : []),
    ];
  });
}

function pictureOfRanges(ranges: readonly Range[], steps?: ArrayLike<number>): LawPicture {
  const points = ranges.filter(({ from, to, share }) => from === to && share > 0);
  const spread = ranges.filter(({ from, to }) => to > from);
  const isDust = points.length >= MANY_POINTS && shareOf(spread) < LEAST_SPREAD;
  return lawPicture(
    points.map(({ from, share }) => [from, share]),
    isDust ? [] : smoothRanges(spread, steps),
  );
}

/** Beside so many single values, less is what discretisation leaves of further ones. */
const MANY_POINTS = 5;
const LEAST_SPREAD = 1e-3;

/** Whole numbers, some of them told in ranges. */
function pictureOfCounts(ranges: readonly Range[]): LawPicture {
  const single =
    ranges.every(({ from, to }) => from === to) && ranges.map(({ from, share }): Chance => [from, share]);
  const told = single || inSteps(ranges);
  if (!told) return lawPicture([], numbersInRanges(ranges), { step: 1 });
  return pictureOfValues({ values: told.map(([x]) => x), shares: told.map(([, chance]) => chance) }, true)!;
}

type Chance = [value: number, chance: number];

/** A number with so much of the probability is surely possible. */
const SURE = 0.01;
/** What far ends may hold beside the possible numbers. */
const STRAY = 0.02;

/** Where the likely numbers lie in larger steps, what ranges hold belongs to the possible numbers in them. */
function inSteps(ranges: readonly Range[]): Chance[] | undefined {
  const sure = ranges.flatMap(({ from, to, share }) => (from === to && share >= SURE ? [from] : []));
  const step = stepOf(sure) ?? 1;
  if (sure.length < 3 || step === 1) return undefined;
  const chances = new Map<number, number>();
  let stray = 0;
  for (const { from, to, share } of ranges) {
    const start = sure[0] + step * Math.ceil((from - sure[0]) / step);
    const count = Math.floor((to - start) / step) + 1;
    if (count <= 0) stray += share;
    const nearest = sure[0] + step * Math.round(((from + to) / 2 - sure[0]) / step);
    const numbers = count > 0 ? Array.from({ length: count }, (_, i) => start + i * step) : [nearest];
    for (const x of numbers) chances.set(x, (chances.get(x) ?? 0) + share / numbers.length);
  }
  return stray < STRAY ? [...chances].sort(([one], [other]) => one - other) : undefined;
}

/** Numbers of a wide range that are told; between them the chances hardly change. */
const TOLD_IN_RANGE = 8;

function numbersInRanges(ranges: readonly Range[]): Chance[] {
  const line = smoothRanges(ranges.map(({ from, to, share }) => ({ from: from - 0.5, to: to + 0.5, share })));
  return ranges.flatMap(({ from, to, share }): Chance[] => {
    if (from === to) return [[from, share]];
    const parts = Math.min(TOLD_IN_RANGE, to - from);
    const numbers = Array.from({ length: parts + 1 }, (_, i) => from + Math.round((i * (to - from)) / parts));
    return numbers.map((x) => [x, lineHeight(line, x)]);
  });
}

interface DrawnNumber {
  whole: boolean;
  /** A triangle is looked for only where the node is written as one. */
  table?: ModelTable;
  /** So many draws of equal weight tell as much. */
  effective: number;
  mean?: number | null;
  variance?: number | null;
}

/** What the law behind draws looks like. */
export function pictureOfDraws(draws: SortedDraws, number: DrawnNumber): LawPicture | undefined {
  const finite = finiteDraws(draws);
  if (!finite.values.length) return undefined;
  const picture = pictureOfFinite(finite, number);
  return picture && withTotal(picture, finite === draws ? 1 : 1 - infiniteShare(draws));
}

function pictureOfFinite(finite: SortedDraws, number: DrawnNumber): LawPicture | undefined {
  const draws = withoutRounding(finite);
  const { heaps: repeated, alone, distinct } = repeatedValues(draws);
  const isEachTold = draws.values.length === 1 || alone <= MOST_ALONE * draws.values.length;
  const told = number.whole
    ? pictureOfDrawnCounts(distinctValues(draws)!, number.effective, isEachTold)
    : isEachTold && pictureOfValues(distinctValues(draws)!, false);
  if (told) return told;
  // Where draws were copied as often as they weigh, most copies are too few for a heap.
  const areCopies = distinct - alone - repeated.length > repeated.length;
  const heaps = singleValues(draws, repeated, { areCopies, whole: number.whole });
  const others = heaps.length ? drawsWithout(draws, new Set(heaps.map(({ value }) => value))) : draws;
  const rest = 1 - shareOf(heaps);
  // Copies of a draw tell no more than the one.
  const worth = Math.min(rest * number.effective, distinct - heaps.length);
  const line =
    (heaps.length ? undefined : simpleLaw(draws, worth, number)) ??
    smoothLine(number.whole || areCopies ? sideBySide(others, number.whole) : others, worth);
  return lawPicture(
    heaps.map(({ value, share }) => [value, share]),
    line,
  );
}

type Heap = ReturnType<typeof repeatedValues>['heaps'][number];

/** Of the values that come again those that the law has, not the copies of draws, nor whole numbers drawn twice by chance. */
function singleValues(
  draws: SortedDraws,
  repeated: readonly Heap[],
  { areCopies, whole }: { areCopies: boolean; whole: boolean },
): readonly Heap[] {
  const great = repeated.filter(({ share }) => share >= GREAT_HEAP);
  if (whole) return great.filter((each) => !isAmongAlike(each, repeated));
  if (repeated.length > MOST_HEAPS) return great;
  if (!areCopies) return repeated;
  return repeated.filter(({ value, share }) => share >= MORE_THAN_COPIES || isAtEnd(draws, value));
}

/** There a formula may have a limit, which comes again without being a copy. */
function isAtEnd({ values }: SortedDraws, value: number) {
  return value === values[0] || value === values[values.length - 1];
}

/** Whether the next whole numbers come about as often: all of them are one hump then. */
function isAmongAlike({ value, share }: Heap, heaps: readonly Heap[]) {
  return heaps.some((other) => Math.abs(other.value - value) === 1 && other.share > share / 4);
}

/**
 * Draws of one value side by side, as a line knows no single ones: whole numbers anywhere within half a number, copies of
 * a draw up to half way to the next ones.
 */
function sideBySide(draws: SortedDraws, whole: boolean): SortedDraws {
  const told = draws.values;
  const values = told.slice();
  for (let [start, end] = [0, 0]; start < told.length; start = end) {
    const value = told[start];
    while (told[end] === value) end++;
    if (end === start + 1 || (!whole && isAtEnd(draws, value))) continue;
    const [from, to] = whole
      ? [value - 0.5, value + 0.5]
      : [told[start - 1], told[end]].map((next) => (value + next) / 2);
    for (let i = start; i < end; i++) values[i] = from + ((i - start + 0.5) / (end - start)) * (to - from);
  }
  return { ...draws, values };
}

const MOST_HEAPS = 20;
const GREAT_HEAP = 0.05;
/** No single draw of a posterior weighs so much. */
const MORE_THAN_COPIES = 0.02;
/** A law of single values has so few that are drawn once. */
const MOST_ALONE = 0.02;

function finiteDraws(draws: SortedDraws): SortedDraws {
  const { values } = draws;
  let [first, end] = [0, values.length];
  while (values[first] === -Infinity) first++;
  while (values[end - 1] === Infinity) end--;
  return end - first === values.length ? draws : drawsAt(draws, (i) => i >= first && i < end);
}

/** The draws of some places, with their weights. */
function drawsAt(draws: SortedDraws, isKept: (i: number) => boolean): SortedDraws {
  const values: number[] = [];
  const upTo: number[] = [];
  let sum = 0;
  for (let i = 0; i < draws.values.length; i++) {
    if (!isKept(i)) continue;
    values.push(draws.values[i]);
    upTo.push((sum += drawShare(draws, i)));
  }
  return {
    values: Float64Array.from(values),
    ...(draws.upTo && { upTo: Float64Array.from(upTo, (share) => share / sum) }),
    missing: 0,
  };
}

function drawsWithout(draws: SortedDraws, heaps: ReadonlySet<number>) {
  return drawsAt(draws, (i) => !heaps.has(draws.values[i]));
}

/** So many even shares stand for the draws in a test. */
const TESTED = 5000;

/** A simple law that the draws can't be told from is drawn as what it is. */
function simpleLaw(
  draws: SortedDraws,
  effectiveN: number,
  { mean, variance, table }: DrawnNumber,
): CurvePoint[] | null {
  const count = Math.min(TESTED, draws.values.length);
  const samples = evenReadings(draws, count);
  const facts = { mean, variance, effectiveN, ...(table && triangleEnds(table)) };
  const shape = recogniseSampleShape(samples, facts);
  if (!shape || shape.kind === 'triangle') return shape && shapeLine(shape);
  // A bell may reach where no value can lie.
  return cutLine(shapeLine(shape), draws.values[0], draws.values[draws.values.length - 1]);
}

function triangleEnds(table: ModelTable) {
  const [first] = table.kind === 'expressions' ? table.expressions : [];
  if (first?.kind !== 'law' || first.law.name !== 'Triangle') return {};
  const [lower, upper] = first.parameters.map((each) => (each.kind === 'number' ? each.value : undefined));
  return { triangle: true, lower, upper };
}
