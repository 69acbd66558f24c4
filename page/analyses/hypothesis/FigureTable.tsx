import type { CSSProperties, ReactNode } from 'react';
import { alignFigures } from '../../kit/blocks/alignFigures';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { tsvFromRows } from '../../kit/text/clipboardText';

type Copied<Row> = readonly [head: string, value: (row: Row) => string | number | null | undefined];

/** One column of a table of figures. Without `cell` it is only copied, without `copied` only shown. */
export interface FigureColumn<Row> {
  head: string;
  cell?(row: Row): ReactNode;
  copied?: readonly Copied<Row>[];
  /** Names and words stand left, figures right. */
  isText?: boolean;
  /** It answers the question of the section. */
  isAnswer?: boolean;
}

interface FigureTableProps<Row> {
  columns: readonly FigureColumn<Row>[];
  rows: readonly Row[];
  rowStyle?(row: Row): CSSProperties | undefined;
}

export function FigureTable<Row>({ columns, rows, rowStyle }: FigureTableProps<Row>) {
  const styles = useTableStyles();
  const shown = columns.filter(({ cell }) => cell);
  const alignOf = ({ isText }: FigureColumn<Row>) => (isText ? undefined : 'right');
  return (
    <div className={styles.frame} style={{ alignSelf: 'flex-start' }}>
      <table ref={alignFigures} className={styles.table}>
        <thead>
          <tr>
            {shown.map((column, i) => (
              <th key={i} align={alignOf(column)} style={{ textWrap: 'balance' }}>
                {column.head}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((row, i) => (
            <tr key={i} style={rowStyle?.(row)}>
              {shown.map((column, k) => (
                <td
                  key={k}
                  align={alignOf(column)}
                  style={{
                    fontWeight: column.isAnswer ? 600 : undefined,
                    // Long names take some lines, but never one for each word.
                    ...(column.isText ? { minWidth: 90 } : { whiteSpace: 'nowrap' }),
                  }}
                >
                  {column.cell!(row)}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}

/** The table as text, with its raw figures. */
export function figureTableTsv<Row>(
  columns: readonly FigureColumn<Row>[],
  rows: readonly Row[],
): string | null {
  const copied = columns.flatMap((column) => column.copied ?? []);
  return tsvFromRows(
    copied.map(([head]) => head),
    rows.map((row) => copied.map(([, value]) => value(row))),
  );
}
