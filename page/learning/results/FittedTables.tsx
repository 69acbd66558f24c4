/*
 * Draws two tables from one summary: the coefficients or parameters, and the effects of the factor
 * levels. Both write their own name cells and leave the figures to the shared heads and cells,
 * which keeps the figure columns the same in each. Long lists are drawn in part, with an empty row
 * after them whose ref belongs to the growing count. The numbers of the shared axis stand under
 * just one of the tables.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { alignFigures } from '../../kit/blocks/alignFigures';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { useGrowingCount } from '../../kit/controls/useGrowingCount';
import { MutedText } from '../../kit/text/MutedText';
import {
  type FittedColumns,
  FittedFigureCells,
  FittedFigureHeads,
  fittedTableWidth,
} from './FittedFigureCells';
import type {
  FittedEquation,
  FittedFactor,
  FittedLevel,
  FittedModelSummary,
  FittedTerm,
} from './fittedModel';
import { factorText } from './fittedModelText';
import { CoefficientAxisNumbers } from './IntervalMark';

const useStyles = makeStyles({
  frame: { maxHeight: '480px', overflow: 'auto' },
  table: {
    tableLayout: 'fixed',
    width: '100%',
    '& thead th': { position: 'sticky', top: 0, zIndex: 1 },
  },
  name: { overflowWrap: 'anywhere' },
  factor: { fontWeight: 600, overflowWrap: 'anywhere', hyphens: 'auto' },
  equation: { color: 'var(--colorNeutralForeground2)', verticalAlign: 'top' },
  first: { borderLeft: '1px solid var(--colorNeutralStroke2)' },
});

/** The least widths of the columns before the figures. All columns share what the page is wider. */
const NAMES = 138;
/**
 * The tables add this to the least width themselves, since fittedTableWidth does not know of the
 * equation column. The 138 for the names is already in its sum.
 */
const EQUATION = 100;

interface FittedTableProps {
  summary: FittedModelSummary;
  columns: FittedColumns;
}

/** The coefficients of each equation, or the parameters of a network without equations. */
export function FittedTermsTable({ summary, columns }: FittedTableProps) {
  const styles = useStyles();
  const tables = useTableStyles();
  const { lines, equations, extra } = summary;
  const severalEquations = equations.length > 1;
  // Lines mark a network without equations, whose parameters form a single group with no left-hand
  // side.
  const groups = lines ? [{ lhs: '', terms: summary.terms }] : equations;
  // shares is the rowSpan of the equation cell. The first term of an equation carries the count
  // and the others get 0, which means no cell: three terms give 3, 0, 0. A cell in those other
  // rows would push their figures one column to the right. Intercepts and extra parameters are
  // plain, so they get neither a mark nor a ratio.
  const rows = [
    ...groups.flatMap(({ lhs, terms }) =>
      terms.map((term, i) => ({ lhs, term, plain: !!term.intercept, shares: i ? 0 : terms.length })),
    ),
    ...extra.map((term) => ({ lhs: '', term, plain: true, shares: 1 })),
  ];
  const { drawn, end } = useGrowingCount<HTMLTableRowElement>(rows.length);
  if (!rows.length) return null;
  // With factors, the axis numbers go below the table of levels instead, where the last marks are.
  const hasFactors = equations.some(({ factors }) => factors.length > 0);
  // The axis row has to skip the cells before the drawing: name, mean, sd and interval make 4, and
  // an equation column makes 5.
  return (
    <div className={styles.frame} data-fitted-terms="">
      <table
        ref={alignFigures}
        className={mergeClasses(tables.table, styles.table)}
        style={{ minWidth: fittedTableWidth(columns) + (severalEquations ? EQUATION : 0) }}
      >
        <thead>
          <tr>
            <th style={{ width: NAMES }}>{lines ? 'parameter' : 'term'}</th>
            {severalEquations && <th style={{ width: EQUATION }}>equation</th>}
            <FittedFigureHeads {...columns} />
          </tr>
        </thead>
        <tbody>
          {rows.slice(0, drawn).map(({ lhs, term, plain, shares }) => (
            <tr key={term.id} data-scale={term.scale}>
              <td className={styles.name}>{term.label}</td>
              {severalEquations && shares > 0 && (
                <td className={styles.equation} rowSpan={shares}>
                  {lhs}
                </td>
              )}
              <FittedFigureCells term={term} plain={plain} {...columns} />
            </tr>
          ))}
          {end && <tr ref={end} />}
          {columns.axis && !hasFactors && <AxisRow before={severalEquations ? 5 : 4} columns={columns} />}
        </tbody>
      </table>
    </div>
  );
}

/** What the levels of each factor change. */
export function FittedLevelsTable({ summary, columns }: FittedTableProps) {
  const styles = useStyles();
  const tables = useTableStyles();
  const { equations } = summary;
  const severalEquations = equations.length > 1;
  if (!equations.some(({ factors }) => factors.length)) return null;
  // Category and level share the 138 of the names, 69 each, so the least width is the same as for
  // the terms. The additional cell means that the axis row skips 5 cells here, or 6 with an
  // equation column.
  return (
    <div className={styles.frame} data-fitted-levels="">
      <table
        ref={alignFigures}
        className={mergeClasses(tables.table, styles.table)}
        style={{ minWidth: fittedTableWidth(columns) + (severalEquations ? EQUATION : 0) }}
      >
        <thead>
          <tr>
            <th style={{ width: NAMES / 2 }}>category</th>
            <th style={{ width: NAMES / 2 }}>level</th>
            {severalEquations && <th style={{ width: EQUATION }}>equation</th>}
            <FittedFigureHeads effect="effect" {...columns} />
          </tr>
        </thead>
        <tbody>
          {equations.flatMap((equation) =>
            equation.factors.map((factor) => (
              <FactorRows
                key={`${equation.lhs} ${factorText(factor)}`}
                {...{ equation, factor, columns, severalEquations }}
              />
            )),
          )}
          {columns.axis && <AxisRow before={severalEquations ? 6 : 5} columns={columns} />}
        </tbody>
      </table>
    </div>
  );
}

interface FactorRowsProps {
  equation: FittedEquation;
  factor: FittedFactor;
  columns: FittedColumns;
  severalEquations: boolean;
}

function FactorRows({ equation: { lhs }, factor, columns, severalEquations }: FactorRowsProps) {
  const styles = useStyles();
  const { random, levels, spread } = factor;
  const name = factorText(factor);
  // Each factor counts its own drawn rows, so a long one does not hold back those after it.
  const { drawn, end } = useGrowingCount<HTMLTableRowElement>(levels.length);
  // The name of the factor stands only in its first row. A random factor ends with a row for its
  // spread; when it has no levels, that row is also its first, so it takes the name and a wording
  // that says where the levels come from.
  return (
    <>
      {levels.slice(0, drawn).map((term, i) => (
        <tr key={term.id}>
          <td className={styles.factor}>{i === 0 && name}</td>
          <td className={styles.name}>{term.level}</td>
          {severalEquations && <td className={styles.equation}>{lhs}</td>}
          <LevelFigures term={term} columns={columns} />
        </tr>
      ))}
      {end && <tr ref={end} />}
      {random && (
        <tr>
          <td className={styles.factor}>{!levels.length && name}</td>
          <td colSpan={severalEquations ? 2 : 1}>
            {levels.length ? 'spread τ' : 'levels drawn from Normal(0, τ²): τ'}
          </td>
          <FittedFigureCells term={spread ?? NO_SPREAD} plain {...columns} />
        </tr>
      )}
    </>
  );
}

/**
 * Has a label but no figures, so that a random factor without a known spread still gets a row with
 * the full set of cells.
 */
const NO_SPREAD: FittedTerm = { id: '', label: 'τ' };

function LevelFigures({ term, columns }: { term: FittedLevel; columns: FittedColumns }) {
  const styles = useStyles();
  if (!term.reference) return <FittedFigureCells term={term} {...columns} />;
  // A reference level is the zero that the other levels are measured from, so it has no sd,
  // interval or ratio of its own. One cell spans those columns: with axis and ratio it covers 2 +
  // 1 + 1 = 4, which together with the 0 fills the five learned columns. The classical part fills
  // its three as 1 + 2.
  return (
    <>
      <td align="right">
        <MutedText>0</MutedText>
      </td>
      <td colSpan={2 + Number(!!columns.axis) + Number(!!columns.ratio)}>
        <MutedText>(reference)</MutedText>
      </td>
      {columns.classical && (
        <>
          <td align="right" className={styles.first}>
            <MutedText>0</MutedText>
          </td>
          <td colSpan={2} />
        </>
      )}
    </>
  );
}

function AxisRow({ before, columns }: { before: number; columns: FittedColumns }) {
  // At most 1 + 3 = 4 columns follow the axis. When there are none the closing cell is left out,
  // as a colSpan of 0 is not valid.
  const after = Number(!!columns.ratio) + (columns.classical ? 3 : 0);
  // Callers must have checked that there is an axis; the assertion only satisfies the type
  // checker.
  return (
    <tr>
      <td colSpan={before} />
      <td style={{ padding: 0 }}>
        <CoefficientAxisNumbers axis={columns.axis!} />
      </td>
      {after > 0 && <td colSpan={after} />}
    </tr>
  );
}
