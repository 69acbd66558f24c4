import { formatSignificant } from '../../../common/document/stateIntervals';
import { isFiniteNumber, threeSignificant } from '../../kit/text/displayNumbers';

interface LegendItem {
  /** "posterior", "prior", "median", "band" or "point" and its number. */
  key: string;
  label: string;
}

interface ChartedFigures {
  median?: number;
  band?: readonly [lo: number | undefined, hi: number | undefined];
  /** Of the band: "95%". */
  level: string;
  /** The prior is drawn too. */
  prior: boolean;
  points?: readonly { x: number; mass: number }[];
}

/** What is drawn in the chart of a learned figure. */
export function parameterLegendItems({
  median,
  band,
  level,
  prior,
  points = [],
}: ChartedFigures): LegendItem[] {
  const [lo, hi] = band ?? [];
  const four = (x: number) => formatSignificant(x, 4);
  return [
    { key: 'posterior', label: 'After the data (posterior)' },
    ...(prior ? [{ key: 'prior', label: 'Before the data (prior)' }] : []),
    ...(isFiniteNumber(median) ? [{ key: 'median', label: `Median ${four(median)}` }] : []),
    ...(isFiniteNumber(lo) && isFiniteNumber(hi)
      ? [{ key: 'band', label: `${level} interval ${four(lo)} to ${four(hi)}` }]
      : []),
    ...points.map(({ x, mass }, i) => ({
      key: `point${i}`,
      label: `Point mass at ${formatSignificant(x, 5)} (${threeSignificant(100 * mass)}%)`,
    })),
  ];
}
