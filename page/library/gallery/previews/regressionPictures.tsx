/*
 * Fits the example table of a regression preset in the browser and draws the rows together with
 * the fit. The preset picks an entry of a table of drawing functions, which reads the columns,
 * calls a fit and hands points and curve to a shared component. Linear, logistic and Poisson end
 * in dots with one curve, while multinomial and ordinal end in stacked bands of chances. All of
 * them share the same plot area and axis names, so a change to the constants below moves every
 * picture.
 */
import { formatSignificant } from '../../../../common/document/stateIntervals';
import type { DelimitedTable } from '../../../../common/files/delimitedText';
import { type Point, pathOf } from '../../../dynamic/charts/seriesChartFrame';
import { ORDINAL_PRESET_LEVELS, REGRESSION_EXAMPLES } from '../../../learning/regression/regressionExamples';
import {
  categoryChances,
  fitCategories,
  fitOneCovariate,
  type Line,
  leastSquaresLine,
  logistic,
} from './oneCovariateFits';
import { Curve, Dots, Label } from './PreviewMarks';
import { BLUE, evenValues, extentOf, type Preview, previewColor, RED, scaleTo } from './preview';

/**
 * SVG's y grows downwards, so the bottom is the larger number, and scales run from BOTTOM to TOP
 * to put high values higher up.
 */
const BOTTOM = 116;
const TOP = 14;
const ACROSS = [36, 304] as const;

/** The example of a kind of regression with what one of its columns explains. */
export function regressionPicture(preset = 'linear'): Preview | undefined {
  // Checks own keys only, so that a preset such as 'toString' does not find a method inherited
  // from Object.
  const draw = Object.hasOwn(PICTURES, preset) ? PICTURES[preset] : undefined;
  // An unknown preset gives undefined. The cast hides a missing example from the type checker, so
  // each key of PICTURES needs an example under the same name.
  return draw?.(REGRESSION_EXAMPLES[preset as keyof typeof REGRESSION_EXAMPLES]);
}

const PICTURES: Record<string, (table: DelimitedTable) => Preview> = {
  linear(table) {
    const { x, y, covariate, outcome, others } = readExample(table);
    // A straight line needs only its two ends, so the curve is evaluated just at the smallest and
    // largest x.
    const { a, b } = leastSquaresLine(x, y);
    const [low, high] = extentOf(y);
    const more = others.length
      ? ` (with ${others.join(', ')} as well, each covariate gets its own slope)`
      : '';
    return {
      caption: `The example: ${outcome} against ${covariate}, and the straight line it fits${more}.`,
      legend: legendOf('fitted line'),
      marks: (
        <PointsWithCurve
          points={x.map((value, row) => [value, y[row]])}
          curve={extentOf(x).map((value) => [value, a + b * value])}
          range={[low, high]}
          ends={[String(low), String(high)]}
          covariate={covariate}
        />
      ),
    };
  },
  logistic(table) {
    const { x, y, covariate, outcome } = readExample(table);
    // The outcome column must hold 0 and 1, as the rows are used as numbers both in the fit and
    // for the dots.
    const { a, b } = fitOneCovariate('logistic', { x, y });
    return {
      caption: `The example: ${outcome} (yes = 1, no = 0) against ${covariate}, and the S-shaped chance of yes it fits.`,
      legend: legendOf('chance of yes'),
      marks: (
        <PointsWithCurve
          points={x.map((value, row) => [value, y[row]])}
          curve={evenValues(extentOf(x), 101).map((value) => [value, logistic(a + b * value)])}
          range={[0, 1]}
          ends={['0', '1']}
          covariate={covariate}
          spread
        />
      ),
    };
  },
  poisson(table) {
    const { x, y, covariate, outcome } = readExample(table);
    const place = table.columns.indexOf('exposure');
    // Looked up by name, because the column may be absent; indexOf then gives −1 and each row
    // counts as one unit.
    const exposure = place < 0 ? undefined : table.rows.map((row) => Number(row[place]));
    const { a, b } = fitOneCovariate('poisson', { x, y, exposure });
    // The fit takes the raw counts with their exposure, but the dots must be rates to share a
    // scale with the curve: 6 events over an exposure of 3 are drawn at 2.
    const rates = y.map((count, row) => count / (exposure?.[row] ?? 1));
    const curve = evenValues(extentOf(x), 101).map((value): Point => [value, Math.exp(a + b * value)]);
    // A tenth of headroom above the highest dot or curve point: a largest rate of 20 gives a top
    // of 22.
    const top = 1.1 * Math.max(...rates, ...curve.map(([, rate]) => rate));
    return {
      caption: `The example: ${outcome} per unit of exposure against ${covariate}, and the rate it fits, rising exponentially (a log link).`,
      legend: legendOf('fitted rate'),
      marks: (
        <PointsWithCurve
          points={x.map((value, row) => [value, rates[row]])}
          curve={curve}
          range={[0, top]}
          ends={['0', formatSignificant(top, 2)]}
          covariate={covariate}
        />
      ),
    };
  },
  multinomial(table) {
    // Draws the second column, unlike the other pictures, which draw the first. The caption comes
    // after the spread because stackedChances leaves it out.
    const read = readCategories(table, 1);
    return {
      ...stackedChances(read),
      caption: `The example: the chance of each ${read.outcome} as ${read.covariate} grows (the bands stack to 1), from the one-row-per-trip data (dots).`,
    };
  },
  ordinal(table) {
    // The given levels fix the order of the bands, which the order of the rows might not follow.
    const read = readCategories(table, 0, ORDINAL_PRESET_LEVELS);
    return {
      ...stackedChances(read),
      caption: `The example: the chance of each ${read.outcome} level, lowest to highest, as ${read.covariate} grows (the bands stack to 1); an ordered probit keeps the levels in order.`,
    };
  },
};

/** The last column is the outcome, and the first is drawn. */
function readExample({ columns, rows }: DelimitedTable) {
  return {
    covariate: columns[0],
    outcome: columns.at(-1)!,
    others: columns.slice(1, -1),
    x: rows.map((row) => Number(row[0])),
    y: rows.map((row) => Number(row.at(-1))),
  };
}

const legendOf = (fit: string) => [
  { label: 'example rows', color: BLUE },
  { label: fit, color: RED },
];

interface PointsWithCurveProps {
  points: Point[];
  curve: Point[];
  range: readonly [low: number, high: number];
  /** The labels of the range's ends. */
  ends: readonly [low: string, high: string];
  covariate: string;
  /** Points on one another are moved apart. */
  spread?: boolean;
}

/**
 * The scale across comes from the points alone, so a curve should stay within their x range, as
 * those built above do.
 */
function PointsWithCurve({ points, curve, range, ends, covariate, spread }: PointsWithCurveProps) {
  const x = scaleTo(extentOf(points.map(([value]) => value)), ACROSS);
  const y = scaleTo(range, [BOTTOM, TOP]);
  return (
    <>
      <Dots
        points={points.map(([a, b], row) => [x(a) + (spread ? ((row % 3) - 1) * 3 : 0), y(b)])}
        color={BLUE}
        opacity={0.8}
      />
      <Curve points={curve.map(([a, b]): Point => [x(a), y(b)])} color={RED} />
      <AxisNames ends={ends} covariate={covariate} />
    </>
  );
}

function AxisNames({ ends: [low, high], covariate }: Pick<PointsWithCurveProps, 'ends' | 'covariate'>) {
  return (
    <>
      <Label at={[26, TOP + 3]} anchor="end">
        {high}
      </Label>
      <Label at={[26, BOTTOM + 3]} anchor="end">
        {low}
      </Label>
      <Label at={[ACROSS[1], BOTTOM + 11]} anchor="end">
        {covariate}
      </Label>
    </>
  );
}

interface Categories {
  covariate: string;
  outcome: string;
  x: number[];
  /** In the order of the bands. */
  levels: string[];
  /** Of each row. */
  category: number[];
  lines: Line[];
}

/**
 * Reads one covariate and the outcome, numbers the outcomes by level and fits them. The first
 * level becomes the one the fit compares with, so the order of levels also sets the reference.
 */
function readCategories({ columns, rows }: DelimitedTable, drawn: number, order: string[] = []): Categories {
  const outcomes = rows.map((row) => row.at(-1)!);
  const found = [...new Set(outcomes)];
  const ordered = order.filter((level) => found.includes(level));
  // The given order is used only if it covers every outcome found. From low, mid, high and rows
  // with high and low it gives low, high; one outcome outside the list falls back to the order of
  // first appearance. Either way each outcome has a place in levels, so the index below is not −1.
  const levels = ordered.length === found.length ? ordered : found;
  const x = rows.map((row) => Number(row[drawn]));
  const category = outcomes.map((outcome) => levels.indexOf(outcome));
  return {
    covariate: columns[drawn],
    outcome: columns.at(-1)!,
    x,
    levels,
    category,
    lines: fitCategories(x, category, levels.length),
  };
}

function stackedChances(read: Categories): Omit<Preview, 'caption'> {
  return {
    legend: read.levels.map((label, i) => ({ label, color: previewColor(i) })),
    marks: <StackedChances {...read} />,
  };
}

function StackedChances({ x: values, levels, category, lines, covariate }: Categories) {
  const range = extentOf(values);
  const x = scaleTo(range, ACROSS);
  const y = scaleTo([0, 1], [BOTTOM, TOP]);
  const places = evenValues(range, 81);
  const chances = places.map((value) => categoryChances(lines, value));
  // The upper border of the first so many bands. Chances of 0.5, 0.3 and 0.2 put edge(1) at 0.5
  // and edge(2) at 0.8, and edge(0) is the base line.
  const edge = (count: number) =>
    places.map((value, i): Point => {
      const below = chances[i].slice(0, count).reduce((sum, chance) => sum + chance, 0);
      return [x(value), y(below)];
    });
  // Band k is a closed outline: along edge(k + 1) and back along edge(k). Reversing in place does
  // no harm, as edge builds a new array at each call. The dots of the rows sit at height 10, just
  // above the bands, which end at 14.
  return (
    <>
      {levels.map((level, k) => (
        <path
          key={level}
          d={pathOf([...edge(k + 1), ...edge(k).reverse()], true)}
          fill={previewColor(k)}
          fillOpacity={0.35}
          stroke={previewColor(k)}
        />
      ))}
      {levels.map((level, k) => (
        <Dots
          key={level}
          points={values.flatMap((value, row): Point[] => (category[row] === k ? [[x(value), 10]] : []))}
          r={2.6}
          color={previewColor(k)}
        />
      ))}
      <AxisNames ends={['0', '1']} covariate={covariate} />
    </>
  );
}
