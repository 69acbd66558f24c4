import type { ChartScales, MarginalChartProps } from './marginalChartScales';
import { distinctDigits, formatAxisNumber, formatTick } from './numberFormats';

interface AxisTick {
  value: number;
  label: string;
  anchor: 'start' | 'middle' | 'end';
}

/** What the ticks of the value axis hang on. */
type ValueAxis = Pick<ChartScales, 'range' | 'isLog' | 'degenerate' | 'vertical' | 'compact' | 'place'>;

/** The share of the font size that a character is wide. */
const CHARACTER = 0.62;

/** Between an axis up the side and its labels. */
export const LABEL_GAP = 4;

export const tickFontSize = ({ compact }: Pick<ChartScales, 'compact'>) => (compact ? 10.5 : 11);

/** The whole numbers at the ends of the axis of an integer distribution; null for any other. */
function integerRange(
  { integer }: Pick<MarginalChartProps, 'integer'>,
  { range: [lo, hi] }: Pick<ChartScales, 'range'>,
): [first: number, last: number] | null {
  return integer ? [Math.ceil(lo), Math.floor(hi)] : null;
}

export function valueTicks(props: Pick<MarginalChartProps, 'integer'>, scales: ValueAxis): AxisTick[] {
  const { range, isLog, degenerate, vertical, compact } = scales;
  const most = compact ? 3 : 7;
  if (isLog) {
    const ticks = decadeTicks(range, most).map((tick) => ({ ...tick, anchor: middle(vertical) }));
    return vertical ? withoutCrowding(insideAxis(ticks, scales), scales) : ticks;
  }

  const [lo, hi] = range;
  const whole = integerRange(props, scales);
  if (degenerate || (whole && whole[0] >= whole[1])) {
    const value = degenerate ? lo : (lo + hi) / 2;
    return [{ value, label: whole ? String(whole[0]) : formatTick(lo, 5), anchor: middle(vertical) }];
  }
  return whole ? integerTicks(whole, most, scales) : evenValueTicks(lo, hi, most, scales);
}

const middle = (vertical: boolean): AxisTick['anchor'] => (vertical ? 'middle' : 'end');

/** Along the bottom the outer labels stay inside the chart; up the side all end at the axis. */
function anchored(ticks: Omit<AxisTick, 'anchor'>[], vertical: boolean): AxisTick[] {
  return ticks.map((tick, i) => {
    if (!vertical) return { ...tick, anchor: 'end' };
    if (ticks.length === 1) return { ...tick, anchor: 'middle' };
    return { ...tick, anchor: i === 0 ? 'start' : i === ticks.length - 1 ? 'end' : 'middle' };
  });
}

/** Labels under their ticks, but for those that would stand out at an end of the axis. */
function insideAxis(ticks: AxisTick[], scales: ValueAxis): AxisTick[] {
  const [from, to] = scales.range.map(scales.place);
  return ticks.map((tick) => {
    const [at, half] = [scales.place(tick.value), labelWidth(tick.label, tickFontSize(scales)) / 2];
    return { ...tick, anchor: at - half < from ? 'start' : at + half > to ? 'end' : 'middle' };
  });
}

function decadeTicks([from, to]: readonly [number, number], most: number) {
  const [first, last] = [Math.ceil(Math.log10(from)), Math.floor(Math.log10(to))];
  const decades =
    last >= first
      ? Array.from({ length: last - first + 1 }, (_, k) => first + k)
      : [Math.round((Math.log10(from) + Math.log10(to)) / 2)];
  const step = Math.max(1, Math.ceil(decades.length / most));
  return decades.filter((_, i) => i % step === 0).map((k) => ({ value: 10 ** k, label: `1e${k}` }));
}

function integerTicks([first, last]: [number, number], most: number, scales: ValueAxis): AxisTick[] {
  const { vertical, place } = scales;
  const range = last - first;
  const ticks = (parts: number) => {
    const values = Array.from({ length: parts + 1 }, (_, k) => first + Math.floor((range * k) / parts));
    return anchored(
      values.map((value) => ({ value, label: String(value) })),
      vertical,
    );
  };
  const length = Math.abs(place(last) - place(first));
  const room = vertical ? Infinity : Math.floor(length / (1.5 * tickFontSize(scales)));
  const parts = Math.max(1, Math.min(most - 1, range, room));
  const fitting = Array.from({ length: parts }, (_, i) => parts - i).filter(
    (each) => !vertical || withoutCrowding(ticks(each), scales).length === each + 1,
  );
  const [greatest = 1] = fitting;
  // Not quite even distances are better than hardly any labels.
  return ticks(fitting.find((each) => range % each === 0 && each > 1 && each >= greatest / 2) ?? greatest);
}

function evenValueTicks(from: number, to: number, most: number, scales: ValueAxis): AxisTick[] {
  const { vertical, compact, place } = scales;
  const size = tickFontSize(scales);
  // Against it, rounding noise beside zero reads "0".
  const range = to - from;
  const digits = Math.max(distinctDigits(from, to, compact ? 3 : 4, range), digitsWithin(from, to));
  const label = (value: number) => formatAxisNumber(value, digits, range);
  const length = Math.max(1, Math.abs(place(to) - place(from)));
  const widest = Math.max(...[from, to, (from + to) / 2].map((value) => labelWidth(label(value), size)));
  const slot = vertical ? 1.4 * widest + 8 : 1.7 * size;
  const count = Math.max(2, Math.min(most, Math.floor(length / slot) + 1));
  const ticks = (parts: number) => {
    const values = Array.from({ length: parts + 1 }, (_, k) => from + ((to - from) * k) / parts);
    return withoutRepeats(
      anchored(
        values.map((value) => ({ value, label: label(value) })),
        vertical,
      ),
    );
  };
  if (!vertical) return ticks(count - 1);
  // Fewer labels at even distances read better than more with holes between them.
  for (let parts = count - 1; parts > 1; parts--) {
    const all = ticks(parts);
    if (withoutCrowding(all, scales).length === all.length) return all;
  }
  return ticks(1);
}

/** So many digits that rounding moves no label away from its place. */
function digitsWithin(from: number, to: number) {
  return Math.min(15, Math.ceil(Math.log10(Math.max(Math.abs(from), Math.abs(to)) / (to - from))) + 2);
}

/** Each label once, the outer ones first of all. */
function withoutRepeats(ticks: AxisTick[]): AxisTick[] {
  const [first, last] = [ticks[0], ticks[ticks.length - 1]];
  const seen = new Set([first.label, last.label]);
  const inner = ticks.slice(1, -1).filter((tick) => !seen.has(tick.label) && seen.add(tick.label));
  return [first, ...inner, ...(last.label === first.label ? [] : [last])];
}

/** Leaves out inner labels that would touch the one before or the last. */
function withoutCrowding(ticks: AxisTick[], scales: ValueAxis): AxisTick[] {
  if (ticks.length <= 2) return ticks;
  const size = tickFontSize(scales);
  const gap = 0.6 * size;
  const boxOf = ({ value, label, anchor }: AxisTick) => {
    const width = labelWidth(label, size);
    const start = scales.place(value) - { start: 0, middle: width / 2, end: width }[anchor];
    return [start, start + width];
  };
  const [lastStart] = boxOf(ticks[ticks.length - 1]);
  let [, taken] = boxOf(ticks[0]);
  return ticks.filter((tick, i) => {
    if (i === 0 || i === ticks.length - 1) return true;
    const [start, end] = boxOf(tick);
    if (start < taken + gap || end > lastStart - gap) return false;
    taken = end;
    return true;
  });
}

/** How far from the left edge of the chart the labels beside an axis end. */
export function labelRoom(ticks: readonly AxisTick[], scales: ValueAxis): number {
  return LABEL_GAP + Math.max(...ticks.map(({ label }) => labelWidth(label, tickFontSize(scales))));
}

function labelWidth(label: string, size: number) {
  return CHARACTER * size * label.length;
}

export function densityTicks({
  densityTop,
  densityFloor,
}: Pick<ChartScales, 'densityTop' | 'densityFloor'>): Omit<AxisTick, 'anchor'>[] {
  if (densityFloor === undefined || !(densityTop > 0))
    return [0, 1, 2, 3].map((k) => {
      const value = (densityTop * k) / 3;
      return { value, label: formatAxisNumber(value, 2) };
    });
  const highest = Math.floor(Math.log10(densityTop));
  const decades = Array.from({ length: Math.max(0, highest - densityFloor + 1) }, (_, k) => densityFloor + k);
  return (decades.length ? decades.map((k) => 10 ** k) : [densityTop]).map((value) => ({
    value,
    label: `1e${Math.round(Math.log10(value))}`,
  }));
}
