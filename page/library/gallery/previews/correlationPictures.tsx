/*
 * Draws the previews for the three analyses that deal with several measurements at once, from the
 * example tables of those analyses. Columns are read as numbers, and correlations, ellipse and
 * fitted planes are computed from them here, so pictures and printed correlations follow the
 * examples when these change. Parts of the captions and some positions are fixed, however, and
 * suit the present columns only.
 */
import type { DelimitedTable } from '../../../../common/files/delimitedText';
import type { Point } from '../../../dynamic/charts/seriesChartFrame';
import {
  FACTOR_EXAMPLE,
  MULTI_RESPONSE_EXAMPLE,
  MULTIVARIATE_EXAMPLE,
  pearsonCorrelation,
} from '../../../learning/multivariate/multivariateExamples';
import { meanOf } from './oneCovariateFits';
import { Curve, Dots, Label } from './PreviewMarks';
import { BLUE, evenValues, extentOf, GREEN, type Preview, RED, scaleTo } from './preview';

/**
 * A name that is not a column gives index -1 and so NaN in every row, not an error.
 */
const numbersOf = ({ columns, rows }: DelimitedTable, name: string) =>
  rows.map((row) => Number(row[columns.indexOf(name)]));

/**
 * The full square matrix, in the order of the columns; both halves are filled although they mirror
 * each other.
 */
function correlations(table: DelimitedTable): number[][] {
  const columns = table.columns.map((name) => numbersOf(table, name));
  return columns.map((a) => columns.map((b) => pearsonCorrelation(a, b)));
}

/** The two variables that go together most, and how all pairs do. */
export function multivariatePicture(): Preview {
  const names = MULTIVARIATE_EXAMPLE.columns;
  const all = correlations(MULTIVARIATE_EXAMPLE);
  // Each pair once, with i below k: three columns give [0, 1], [0, 2] and [1, 2].
  const pairs = names.flatMap((_, i) => names.slice(i + 1).map((__, k) => [i, i + 1 + k]));
  // Signs are ignored, so a strong negative correlation can win; on a tie the earlier pair stays.
  // With no start value, reduce needs at least one pair, that is two columns.
  const [i, j] = pairs.reduce((a, b) => (Math.abs(all[b[0]][b[1]]) > Math.abs(all[a[0]][a[1]]) ? b : a));
  const r = all[i][j];
  // The grid starts at 214 and may take 98 of the width: three columns get cells of 30, five get
  // 19.6.
  const size = Math.min(30, 98 / names.length);
  return {
    caption: `The example: ${names[i]} against ${names[j]} (correlation ${r.toFixed(2)}, the 90% ellipse), and every pair’s correlation on the right. The network learns the means, spreads and correlations exactly, each with its uncertainty.`,
    marks: (
      <>
        <PairWithEllipse
          a={numbersOf(MULTIVARIATE_EXAMPLE, names[i])}
          b={numbersOf(MULTIVARIATE_EXAMPLE, names[j])}
          r={r}
        />
        <Label at={[102, 142]} anchor="middle">
          {names[i]}
        </Label>
        <Label at={[12, 18]}>{names[j]}</Label>
        {names.map((name, k) => (
          <Label key={name} at={[214 + (k + 0.5) * size, 18]} anchor="middle" size={8} strong>
            {name.slice(0, 5)}
          </Label>
        ))}
        <CorrelationGrid at={[214, 22]} size={size} correlations={all} withNumbers />
      </>
    ),
  };
}

function PairWithEllipse({ a, b, r }: { a: number[]; b: number[]; r: number }) {
  // The vertical range runs from 118 to 12 because y grows downwards in SVG, and larger values
  // should lie higher.
  const [x, y] = [scaleTo(withRoom(a, 4), [14, 190]), scaleTo(withRoom(b, 4), [118, 12])];
  // For two normal variables the share within k deviations is 1 - exp(-k² / 2). Setting it to 0.9
  // gives k = √(-2 ln 0.1), about 2.15.
  const reach = Math.sqrt(-2 * Math.log(0.1));
  const [sa, sb] = [a, b].map((values) => reach * deviationOf(values));
  const ellipse = evenValues([0, 2 * Math.PI], 73).map((angle): Point => {
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    // Mixing cos into the second coordinate by r tilts the circle into an ellipse with that
    // correlation: r = 0 leaves its axes upright, and r = 1 flattens it to a line. Computed in the
    // data's units and scaled last.
    return [x(meanOf(a) + sa * cos), y(meanOf(b) + sb * (r * cos + Math.sqrt(1 - r ** 2) * sin))];
  });
  return (
    <>
      <Dots points={a.map((value, row) => [x(value), y(b[row])])} r={2.2} color={BLUE} opacity={0.65} />
      <Curve points={ellipse} color={RED} width={1.6} />
    </>
  );
}

/**
 * The room is in the units of the values, not in pixels. It also keeps the range from shrinking to
 * nothing when all values are equal.
 */
function withRoom(values: number[], room: number): [number, number] {
  const [low, high] = extentOf(values);
  return [low - room, high + room];
}

function deviationOf(values: number[]): number {
  const mean = meanOf(values);
  // Dividing by one less than the count gives the sample deviation, so at least two values are
  // needed; a single one gives NaN.
  return Math.sqrt(values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / (values.length - 1));
}

interface CorrelationGridProps {
  at: Point;
  /** Of a cell. */
  size: number;
  correlations: number[][];
  withNumbers?: boolean;
}

function CorrelationGrid({ at: [left, top], size, correlations: all, withNumbers }: CorrelationGridProps) {
  return all.map((row, i) =>
    row.map((r, j) => {
      // Rounding can push a correlation slightly past 1, hence the cap. The strength is the cell's
      // opacity, and above 0.5 the number turns white to stay readable. Diagonal cells ignore it,
      // as they compare a column with itself.
      const strength = Math.min(1, Math.abs(r));
      return (
        <g key={`${i} ${j}`} transform={`translate(${left + j * size} ${top + i * size})`}>
          <rect
            x={1}
            y={1}
            width={size - 2}
            height={size - 2}
            rx={2}
            fill={i === j ? 'var(--colorNeutralBackground3)' : r < 0 ? RED : BLUE}
            fillOpacity={i === j ? 1 : strength}
          />
          {withNumbers && i !== j && (
            <text
              x={size / 2}
              y={size / 2 + 3}
              fontSize={8}
              textAnchor="middle"
              fill={strength > 0.5 ? '#ffffff' : 'var(--colorNeutralForeground1)'}
            >
              {r.toFixed(2)}
            </text>
          )}
        </g>
      );
    }),
  );
}

/** Two blocks of measurements that rise and fall together, and the factors behind them. */
export function factorPicture(): Preview {
  const names = FACTOR_EXAMPLE.columns;
  const [left, top, size] = [72, 10, 18];
  // The first half of the columns must be one block and the second half the other. Six columns
  // give 3, so the frames are 54 wide and start at 72 and 126.
  const half = names.length / 2;
  return {
    caption:
      'The example: six test scores’ correlations. Two blocks stand out - English, reading and vocabulary; maths, physics and logic - the two factors the model finds behind them, with each test’s loading on each.',
    marks: (
      <>
        {names.map((name, i) => (
          <Label key={name} at={[left - 4, top + (i + 0.5) * size + 3]} anchor="end" size={8.5} strong>
            {name}
          </Label>
        ))}
        <CorrelationGrid at={[left, top]} size={size} correlations={correlations(FACTOR_EXAMPLE)} />
        {['verbal factor', 'quantitative factor'].map((factor, k) => {
          // The height of a frame's centre, 37 for the first and 91 for the second. The connecting
          // line starts at 184, just right of a grid of six columns, which ends at 180.
          const middle = top + (k + 0.5) * half * size;
          return (
            <g key={factor}>
              <rect
                x={left + k * half * size}
                y={top + k * half * size}
                width={half * size}
                height={half * size}
                fill="none"
                stroke="var(--colorNeutralForeground1)"
                strokeWidth={1.2}
                strokeDasharray="3 2"
              />
              <path d={`M184,${middle}H195`} stroke="var(--colorNeutralForeground3)" />
              <Label at={[198, middle + 3]} strong>
                {factor}
              </Label>
            </g>
          );
        })}
      </>
    ),
  };
}

/** Two outcomes that share their covariates, and what is left of them. */
export function multiResponsePicture(): Preview {
  const [age, dose] = ['age', 'dose'].map((name) => numbersOf(MULTI_RESPONSE_EXAMPLE, name));
  const outcomes = ['systolic', 'diastolic'].map((name, i) => {
    const values = numbersOf(MULTI_RESPONSE_EXAMPLE, name);
    const expected = leastSquaresPlane(age, dose, values);
    // What the plane leaves unexplained in each row: positive where the measured pressure lies
    // above it.
    const left = values.map((value, row) => value - expected(age[row], dose[row]));
    return { name, values, expected, left, color: [BLUE, RED][i] };
  });
  const [systolic, diastolic] = outcomes;
  // A fixed age range, not taken from the data, so an example with ages outside it needs another
  // one.
  const x = scaleTo([30, 80], [14, 150]);
  // Both pressures share this axis, which takes its bottom from the diastolic values and its top
  // from the systolic ones.
  const y = scaleTo([Math.min(...diastolic.values) - 4, Math.max(...systolic.values) + 4], [118, 12]);
  const leftX = scaleTo(withRoom(systolic.left, 2), [186, 308]);
  const leftY = scaleTo(withRoom(diastolic.left, 2), [118, 12]);
  // Taken from the residuals, since age and dose move both pressures and would colour a
  // correlation of the raw values.
  const r = pearsonCorrelation(systolic.left, diastolic.left);
  return {
    caption: `The example: systolic (blue) and diastolic (red) pressure against age with each one’s line, and on the right what the lines leave unexplained in one pressure against the other (correlation ${r.toFixed(2)}). The network learns every effect, each pressure’s spread, that correlation and how much the clinics differ.`,
    marks: (
      <>
        {outcomes.map(({ name, values, expected, color }) => (
          <g key={name}>
            <Dots
              points={values.map((value, row) => [x(age[row]), y(value)])}
              r={2}
              color={color}
              opacity={0.55}
            />
            <Curve
              points={[35, 75].map((at): Point => [x(at), y(expected(at, meanOf(dose)))])}
              color={color}
              width={1.8}
            />
          </g>
        ))}
        <Dots
          points={systolic.left.map((value, row) => [leftX(value), leftY(diastolic.left[row])])}
          r={2}
          color={GREEN}
          opacity={0.65}
        />
        <Label at={[79, 142]} anchor="middle">
          age
        </Label>
        <Label at={[249, 142]} anchor="middle">
          systolic left over
        </Label>
        <Label at={[186, 18]}>diastolic left over</Label>
      </>
    ),
  };
}

/** What two covariates say of an outcome. */
function leastSquaresPlane(a: number[], b: number[], outcome: number[]): (a: number, b: number) => number {
  // Working with deviations from the means removes the intercept, so only two slopes remain to be
  // solved for; the means come back in the returned function.
  const means = [a, b, outcome].map(meanOf);
  const [da, db, dy] = [a, b, outcome].map((values, i) => values.map((value) => value - means[i]));
  const together = (p: number[], q: number[]) => p.reduce((sum, value, row) => sum + value * q[row], 0);
  const [aa, bb, ab, ay, by] = [
    together(da, da),
    together(db, db),
    together(da, db),
    together(da, dy),
    together(db, dy),
  ];
  // Zero when one covariate is constant or the two are proportional in their deviations; the
  // slopes are then not finite, so the covariates have to vary independently.
  const determinant = aa * bb - ab ** 2;
  // Cramer's rule for the two normal equations. With a = 0, 1, 0, 1, b = 0, 0, 1, 1 and outcomes
  // 1, 3, 4, 6, aa and bb are 1, ab is 0, ay is 2 and by is 3, so the slopes are 2 and 3.
  const [slopeA, slopeB] = [(bb * ay - ab * by) / determinant, (aa * by - ab * ay) / determinant];
  // The plane passes through the point of means. In that example the value at (0, 0) is 3.5 - 2 ·
  // 0.5 - 3 · 0.5 = 1, the first outcome.
  return (x, z) => means[2] + slopeA * (x - means[0]) + slopeB * (z - means[1]);
}
