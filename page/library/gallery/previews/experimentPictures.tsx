/*
 * Draws the layout of an experiment from its regression example. experimentPicture finds the
 * drawing for a preset, readDesign turns the text table into a Design, and the drawing picks
 * factors from it by position or by name. Grid shades one cell per combination, Courses follows
 * subjects over time, and Interaction joins means. They read the outcome and the factor columns by
 * the same row index, so those arrays must stay in table order.
 */
import type { DelimitedTable } from '../../../../common/files/delimitedText';
import type { Point } from '../../../dynamic/charts/seriesChartFrame';
import { REGRESSION_EXAMPLES } from '../../../learning/regression/regressionExamples';
import { meanOf } from './oneCovariateFits';
import { Curve, Dots, Label } from './PreviewMarks';
import { extentOf, type Preview, previewColor, scaleTo, shadeOf } from './preview';

/** How an experiment is laid out, with its example; nothing for a preset that is no experiment. */
export function experimentPicture(design: string): Preview | undefined {
  // The own-property test keeps inherited names such as toString from being taken for a drawing.
  const draw = Object.hasOwn(PICTURES, design) ? PICTURES[design] : undefined;
  // When there is no drawing, the optional call skips its argument as well, so no example table is
  // looked up or read.
  return draw?.(readDesign(REGRESSION_EXAMPLES[design as keyof typeof REGRESSION_EXAMPLES]));
}

interface Design {
  factors: string[];
  outcome: string;
  values: number[];
  /** A factor's level in each row. */
  column(factor: string): string[];
  /** In the order in which they come. */
  levels(factor: string): string[];
}

/**
 * The last column is the outcome and those before it are the factors, so the column order of an
 * example table carries meaning.
 */
function readDesign({ columns, rows }: DelimitedTable): Design {
  // Builds a new array at each call, so callers keep the result rather than asking again for each
  // row. A name that is not in the header yields undefined for every row.
  const column = (factor: string) => rows.map((row) => row[columns.indexOf(factor)]);
  return {
    factors: columns.slice(0, -1),
    outcome: columns.at(-1)!,
    values: rows.map((row) => Number(row.at(-1))),
    column,
    // A Set keeps first appearances in order, so the table's row order decides the order of grid
    // rows, columns, lines and colours.
    levels: (factor) => [...new Set(column(factor))],
  };
}

/**
 * A key must be both a preset's name and the name of an example in REGRESSION_EXAMPLES, because
 * experimentPicture uses it for both lookups.
 */
const PICTURES: Record<string, (design: Design) => Preview> = {
  blockDesign(design) {
    const [block, treatment] = design.factors;
    return {
      caption: `The example: every ${block} (row) receives every ${treatment} (column); shading is the ${design.outcome}. Blocks differ, so each ${treatment} is compared within its ${block}.`,
      marks: <Grid design={design} row={block} column={treatment} />,
    };
  },
  splitPlot(design) {
    // Relies on the order of the factor columns; the third factor is passed over.
    const [block, whole, , within] = design.factors;
    return {
      caption: `The example: in each ${block} (row), ${whole} is set for a whole plot (outlined) and every ${within} is grown inside it; shading is the ${design.outcome}.`,
      marks: <Grid design={design} row={block} group={whole} column={within} />,
    };
  },
  repeatedMeasures(design) {
    // The same array gives the legend its colours and goes to Courses, which looks up each
    // subject's treatment in it. Unlike the other designs, this one needs columns named treatment,
    // subject and week.
    const treatments = design.levels('treatment');
    return {
      caption: `The example: each subject’s ${design.outcome} over time (one line each), coloured by treatment. Subjects start apart and change at their own pace.`,
      legend: treatments.map((label, i) => ({ label, color: previewColor(i) })),
      marks: <Courses design={design} treatments={treatments} />,
    };
  },
  factorial(design) {
    const [first, second] = design.factors;
    return {
      caption: `The example: the mean ${design.outcome} at each ${first}, one line per ${second}. Lines that are not parallel are an interaction: the effect of ${first} depends on ${second}.`,
      legend: design
        .levels(second)
        .map((level, i) => ({ label: `${second} ${level}`, color: previewColor(i) })),
      marks: <Interaction design={design} first={first} second={second} />,
    };
  },
};

/**
 * The grid covers x from 44 to 312 and y from 18 to 124. Row labels sit in the margin to its left,
 * column labels above it and group labels below.
 */
const LEFT = 44;
const TOP = 18;
const WIDTH = 268;
const HEIGHT = 106;

interface GridProps {
  design: Design;
  row: string;
  column: string;
  /** Its levels part the columns. */
  group?: string;
}

/** The outcome of each combination, shaded. */
function Grid({ design, row, column, group }: GridProps) {
  const { values, levels } = design;
  const rows = levels(row);
  const columns = levels(column);
  // Without a group, a single placeholder level lets the same layout code draw one block; valueAt
  // does not compare it with anything.
  const groups = group ? levels(group) : [''];
  // Groups stand side by side and divide the width with their columns: 2 groups of 3 columns make
  // cells of 268 / 6, about 44.7.
  const width = WIDTH / (groups.length * columns.length);
  const height = HEIGHT / rows.length;
  const [low, high] = extentOf(values);
  const share = scaleTo([low, high], [0, 1]);
  // Holds each factor's level by row number. An absent group stays undefined, which valueAt takes
  // as "do not filter by group".
  const [rowOf, columnOf, groupOf] = [row, column, group].map((factor) => factor && design.column(factor));
  // Returns the outcome of the first row that matches, so the picture suits designs with one row
  // per combination.
  const valueAt = (r: string, g: string, c: string) =>
    values.find((_, i) => rowOf![i] === r && columnOf![i] === c && (!groupOf || groupOf[i] === g));
  return (
    <>
      {rows.map((r, i) => (
        <Label key={r} at={[LEFT - 6, TOP + (i + 0.5) * height + 3]} anchor="end" strong>
          {row} {r}
        </Label>
      ))}
      {groups.map((g, k) => (
        <g key={g} transform={`translate(${LEFT + k * columns.length * width} ${TOP})`}>
          {columns.map((c, j) => (
            <Label key={c} at={[(j + 0.5) * width, -5]} anchor="middle" strong>
              {c}
            </Label>
          ))}
          {rows.map((r, i) =>
            columns.map((c, j) => {
              const value = valueAt(r, g, c);
              // A combination without a row leaves its cell blank. The test is against undefined
              // so that an outcome of 0 is still drawn.
              return (
                value !== undefined && (
                  <g key={`${r} ${c}`} transform={`translate(${j * width} ${i * height})`}>
                    <rect
                      x={1}
                      y={1}
                      width={width - 2}
                      height={height - 2}
                      rx={2}
                      fill={shadeOf(share(value))}
                    />
                    <text x={width / 2} y={height / 2 + 3} fontSize={8.5} textAnchor="middle" fill="#242424">
                      {value}
                    </text>
                  </g>
                )
              );
            }),
          )}
          {group && (
            <>
              <text
                x={(columns.length * width) / 2}
                y={HEIGHT + 20}
                fontSize={9}
                fontWeight={600}
                textAnchor="middle"
                fill="var(--colorNeutralForeground2)"
              >
                {group} {g}
              </text>
              {rows.map((r, i) => (
                <rect
                  key={r}
                  y={i * height}
                  width={columns.length * width}
                  height={height}
                  rx={3}
                  fill="none"
                  stroke="var(--colorNeutralForeground2)"
                  strokeWidth={1.2}
                />
              ))}
            </>
          )}
        </g>
      ))}
    </>
  );
}

/** Each subject over time. */
function Courses({ design, treatments }: { design: Design; treatments: string[] }) {
  const weeks = design.column('week').map(Number);
  const subjects = design.column('subject');
  const treatmentOf = design.column('treatment');
  const x = scaleTo(extentOf(weeks), [26, 306]);
  // The largest outcome lands at 12, near the top, and the smallest at 122. The scales span all
  // subjects, so the lines can be compared.
  const y = scaleTo(extentOf(design.values), [122, 12]);
  return design.levels('subject').map((subject) => {
    // Collects row numbers rather than values, since the week, outcome and treatment of a row are
    // all found by that number.
    const rows = subjects.flatMap((each, row) => (each === subject ? [row] : []));
    const points = rows
      .toSorted((a, b) => weeks[a] - weeks[b])
      .map((row): Point => [x(weeks[row]), y(design.values[row])]);
    // The colour comes from the subject's first row, so a subject is taken to stay on one
    // treatment. That row exists because the subjects were read from the same column.
    const color = previewColor(treatments.indexOf(treatmentOf[rows[0]]));
    return (
      <g key={subject}>
        <Curve points={points} color={color} width={1.5} />
        <Dots points={points} color={color} r={2.2} />
      </g>
    );
  });
}

/** The means of one factor's levels, a line for each level of the other. */
function Interaction({ design, first, second }: { design: Design; first: string; second: string }) {
  const { values } = design;
  const levels = design.levels(first);
  // column can be passed unbound because it closes over the table and does not use "this". The
  // index that map adds is ignored.
  const [firstOf, secondOf] = [first, second].map(design.column);
  const x = scaleTo([0, levels.length - 1], [38, 282]);
  // Scaled to the single outcomes rather than the means, so that the faint dots fit as well as the
  // lines.
  const y = scaleTo(extentOf(values), [116, 12]);
  return (
    <>
      {design.levels(second).map((level, k) => {
        // The outcomes at one level of each factor, which are averaged for one point of the line.
        // Each pairing of levels needs at least one row for there to be a mean.
        const at = (place: number) =>
          values.filter((_, row) => secondOf[row] === level && firstOf[row] === levels[place]);
        // Dots are shifted 4 to the left for the first line and 4 to the right for later ones, so
        // that the dots of two lines do not cover each other.
        const rows = values.flatMap((value, row): Point[] =>
          secondOf[row] === level ? [[x(levels.indexOf(firstOf[row])) + (k ? 4 : -4), y(value)]] : [],
        );
        return (
          <g key={level}>
            <Dots points={rows} color={previewColor(k)} r={1.8} opacity={0.45} />
            <Curve
              points={levels.map((_, place): Point => [x(place), y(meanOf(at(place)))])}
              color={previewColor(k)}
            />
          </g>
        );
      })}
      {levels.map((level, place) => (
        <Label key={level} at={[x(place), 127]} anchor="middle" strong>
          {level}
        </Label>
      ))}
    </>
  );
}
