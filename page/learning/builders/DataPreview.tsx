/*
 * Shows the top of a data table as a small read-only grid, with a closing line that counts the
 * rows left out. Column display settings are worked out once per render and shared by header and
 * body, so the two stay aligned.
 */
import type { DataTable } from '../../../common/document/documentTypes';
import { counted } from '../../../common/text/countTexts';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { columnOutline } from '../data/columnProfile';

/**
 * Limits what is rendered, however long the table is.
 */
const ROWS_SHOWN = 6;

const FAINT = { color: 'var(--colorNeutralForeground3)' };

export interface DataPreviewProps {
  table: DataTable;
  /** Columns with a part of their own, such as the outcome. */
  marked?: readonly string[];
  /** What that part is, for the header. */
  words?: Record<string, string>;
  /** Columns that are not read. */
  unused?: readonly string[];
}

/** The first rows of a data table. */
export function DataPreview({ table: data, marked = [], words = {}, unused = [] }: DataPreviewProps) {
  const table = useTableStyles();
  const { columns, rows } = data;
  // Zero or negative when everything fits, and then the closing line is left out. With 10 rows it
  // is 4; with 5 rows it is -1.
  const more = rows.length - ROWS_SHOWN;
  // Rows are read by position, so the column index is kept beside the name. Names also serve as
  // React keys and must therefore differ within a table. Columns whose outline has no `label` are
  // aligned right.
  const shown = columns.map((name, column) => ({
    ...{ name, column },
    align: columnOutline(data, name).label ? undefined : ('right' as const),
    style: unused.includes(name) ? FAINT : undefined,
  }));
  return (
    <div className={table.frame} style={{ alignSelf: 'flex-start' }}>
      <table className={table.table} aria-label="First rows">
        <thead>
          <tr>
            {shown.map(({ name, align, style }) => (
              <th key={name} align={align} style={marked.includes(name) ? { fontWeight: 600 } : style}>
                {name}
                {words[name] && words[name] !== name && ` (${words[name]})`}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.slice(0, ROWS_SHOWN).map((row, i) => (
            <tr key={i}>
              {shown.map(({ name, column, align, style }) => (
                <td key={name} align={align} style={style}>
                  {row[column]}
                </td>
              ))}
            </tr>
          ))}
          {more > 0 && (
            <tr>
              <td colSpan={columns.length} style={FAINT}>
                … {counted(more, 'more row')}
              </td>
            </tr>
          )}
        </tbody>
      </table>
    </div>
  );
}
