/*
 * Draws one page of row diagnostics at a time, with the pager's state shared between the table
 * body and the controls below it. The rows come already chosen, and the flags are read from them
 * rather than worked out from the figures.
 */
import type { ClassicalRow } from '../../../common/routes/learningRouteTypes';
import { alignFigures } from '../../kit/blocks/alignFigures';
import { RowPager, usePagedRows } from '../../kit/blocks/RowPager';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { figureText } from '../../widgets/charts/figureFormats';

/** How far off each row lies from a classical fit, and how much it moves the fit. */
export function ClassicalRowsTable({ rows }: { rows: readonly ClassicalRow[] }) {
  const styles = useTableStyles();
  // Only the rows of the current page reach the body. Each keeps its zero-based row from the data
  // as its key and shows it plus one, so row 7 reads as 8 even in a filtered list. A row with both
  // flags reads "outlier, influential"; one with neither has an empty cell.
  const { shown, pager } = usePagedRows(rows);
  return (
    <>
      <div className={styles.frame} style={{ alignSelf: 'flex-start' }}>
        <table ref={alignFigures} className={styles.table}>
          <thead>
            <tr>
              <th align="right">Row</th>
              <th align="right">Fitted</th>
              <th align="right">Residual</th>
              <th align="right">Leverage</th>
              <th align="right">Cook’s distance</th>
              <th>Flag</th>
            </tr>
          </thead>
          <tbody>
            {shown.map(({ row, fitted, residual, leverage, cooks, outlier, influential }) => (
              <tr key={row}>
                <td align="right">{row + 1}</td>
                <td align="right">{figureText(fitted)}</td>
                <td align="right">{figureText(residual)}</td>
                <td align="right">{figureText(leverage)}</td>
                <td align="right">{figureText(cooks)}</td>
                <td>{[outlier && 'outlier', influential && 'influential'].filter(Boolean).join(', ')}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      <RowPager {...pager} />
    </>
  );
}
