/*
 * Draws probability densities of what a network learns from its example rows. Each exported
 * picture turns its rows into numbers, picks a Beta or Gamma density for each curve, and hands
 * caption, axis end and curves to densityPicture. That builds the legend and the marks from one
 * curve list, and both ask colorOf with the same index, so a legend entry matches its line.
 */
import { threeSignificant } from '../../../kit/text/displayNumbers';
import { EXAMPLE_ROWS } from '../../../learning/dialog/dialogExamples';
import { Axis, Curve, Label } from './PreviewMarks';
import { evenValues, type Preview, previewColor, scaleTo } from './preview';
import { densityOf } from './shapeNotes';

interface DensityCurve {
  /**
   * Doubles as the React key of the drawn curve, so labels within a picture must differ.
   */
  label: string;
  /**
   * Called through map, which also passes an index and the array, so an optional second parameter
   * here would receive the index.
   */
  f(x: number): number;
  /** All groups together. */
  pooled?: true;
}

interface DensityPicture {
  caption: string;
  curves: DensityCurve[];
  high: number;
  /** Of the ends of the axis. */
  text?(value: number): string;
}

interface Counted {
  group: string;
  a: number;
  b: number;
}

/**
 * What a and b hold depends on the example: trials and successes for success chances, events and
 * exposure for event rates, prior weight and count for shares. Text that is not a number becomes
 * NaN.
 */
const counted = (rows: readonly { group: string; a: string; b: string }[]): Counted[] =>
  rows.map(({ group, a, b }) => ({ group, a: Number(a), b: Number(b) }));
const sumOf = (rows: Counted[], of: 'a' | 'b') => rows.reduce((sum, row) => sum + row[of], 0);
const wholePercent = (value: number) => `${Math.round(100 * value)}%`;

/** The chance of success in each group, from trials and successes. */
export function successPicture(): Preview {
  const rows = counted(EXAMPLE_ROWS.betaBinomial);
  // A uniform prior adds one success and one failure: 3 successes in 10 trials give Beta(4, 8).
  // Pooling sums the rows before this step, so the prior is counted once, not once for each group.
  const chance = (trials: number, successes: number) =>
    densityOf('Beta', 1 + successes, 1 + trials - successes);
  return densityPicture({
    caption:
      'What it learns from the example: the chance of success in each group on its own, and all groups pooled (bold, the default; separate or hierarchical are settings). Exact.',
    high: 1,
    text: wholePercent,
    curves: [
      ...rows.map(({ group, a, b }) => ({ label: `${group}: ${b}/${a}`, f: chance(a, b) })),
      { label: 'pooled', f: chance(sumOf(rows, 'a'), sumOf(rows, 'b')), pooled: true },
    ],
  });
}

/** The chance that a component fails when it is needed. */
export function failureOnDemandPicture(): Preview {
  const rows = counted(EXAMPLE_ROWS.failureOnDemand);
  const names = rows.map(({ group }) => group.toLowerCase()).join('; ');
  return densityPicture({
    caption: `What it learns from the example: each component’s chance of failing on demand (${names}), exact under the usual Jeffreys prior.`,
    high: 0.012,
    // Zero is tested apart so that the left end reads 0 rather than 0.0%; 0.012 reads 1.2%.
    text: (value) => (value ? `${(100 * value).toFixed(1)}%` : '0'),
    curves: rows.map(({ a, b }) => ({ label: `${b} in ${a}`, f: densityOf('Beta', 0.5 + b, 0.5 + a - b) })),
  });
}

export function eventRatePicture(): Preview {
  const rows = counted(EXAMPLE_ROWS.eventRate);
  // Half an event is added and the exposure enters as a reciprocal: 3 events in 20 units give
  // shape 3.5 and scale 0.05, a mean rate of 0.175.
  const rate = (events: number, exposure: number) => densityOf('Gamma', 0.5 + events, 1 / exposure);
  return densityPicture({
    caption:
      'What it learns from the example: the event rate per unit of exposure in each group on its own, and pooled (bold, the default), under a vague prior.',
    high: 0.25,
    curves: [
      ...rows.map(({ group, a, b }) => ({ label: `${group}: ${a} in ${b}`, f: rate(a, b) })),
      { label: 'pooled', f: rate(sumOf(rows, 'a'), sumOf(rows, 'b')), pooled: true },
    ],
  });
}

/** Each category's share, from counts and what was believed before. */
export function sharesPicture(): Preview {
  const rows = counted(EXAMPLE_ROWS.multinomial);
  // The total of prior weights and counts. One share of a Dirichlet is a Beta of its own weight
  // against the rest: priors of 1 and counts 5, 3, 2 total 13, so the first share is Beta(6, 7).
  const all = sumOf(rows, 'a') + sumOf(rows, 'b');
  return densityPicture({
    caption: `What it learns from the example: each category’s share of the whole (the shares sum to 1), from counts of ${listed(rows.map(({ b }) => b))}. Exact.`,
    high: 1,
    text: wholePercent,
    curves: rows.map(({ group, a, b }) => ({
      label: `${group}: ${b} counted`,
      f: densityOf('Beta', a + b, all - a - b),
    })),
  });
}

/**
 * Turns 5, 3, 2 into "5, 3 and 2". It needs at least two values, since the part before "and" would
 * otherwise be empty.
 */
const listed = (values: number[]) => `${values.slice(0, -1).join(', ')} and ${values.at(-1)}`;

function densityPicture({ caption, ...picture }: DensityPicture): Preview {
  return {
    caption,
    legend: picture.curves.map((curve, i) => ({ label: curve.label, color: colorOf(curve, i) })),
    marks: <DensityCurves {...picture} />,
  };
}

/**
 * The pooled curve ignores its index. It comes last in its lists, so the groups keep the first
 * colours.
 */
const colorOf = ({ pooled }: DensityCurve, i: number) =>
  pooled ? 'var(--colorNeutralForeground1)' : previewColor(i);

function DensityCurves({ curves, high, text = threeSignificant }: Omit<DensityPicture, 'caption'>) {
  const values = evenValues([0, high], 241);
  // A density may be infinite at an end, as Beta(0.5, …) is at 0. Such points are set to 0,
  // because one infinite or NaN value would spoil the shared maximum and the path.
  const drawn = curves.map(({ f }) => values.map(f).map((value) => (Number.isFinite(value) ? value : 0)));
  const x = scaleTo([0, high], [12, 308]);
  // One scale for the whole picture keeps heights comparable, with 5% of headroom. The output
  // range runs from 118 to 12 because SVG y grows downwards.
  const y = scaleTo([0, 1.05 * Math.max(...drawn.flat())], [118, 12]);
  return (
    <>
      <Axis from={[12, 118]} to={[308, 118]} />
      {curves.map((curve, i) => {
        const points = drawn[i].map((value, k) => [x(values[k]), y(value)] as const);
        const color = colorOf(curve, i);
        // The fill starts and ends on the baseline at 12 and 308, which must stay equal to the
        // ends of the x scale. The pooled curve goes unfilled, so it does not tint the groups.
        return (
          <g key={curve.label}>
            {!curve.pooled && (
              <path
                d={`M12,118L${points.map((point) => point.map((at) => at.toFixed(1)).join()).join('L')}L308,118Z`}
                fill={color}
                fillOpacity={0.12}
              />
            )}
            <Curve points={points} color={color} width={curve.pooled ? 2.2 : 1.5} />
          </g>
        );
      })}
      <Label at={[12, 128]}>{text(0)}</Label>
      <Label at={[308, 128]} anchor="end">
        {text(high)}
      </Label>
    </>
  );
}
