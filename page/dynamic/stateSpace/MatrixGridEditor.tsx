/*
 * Draws a matrix of formulas as a table of text inputs, with named rows and columns, and marks the
 * cells whose formula has an error. The cells belong to the owner: an edit calls `onChange` with a
 * new matrix and changes nothing in place. In a symmetric matrix only the diagonal and the cells
 * below it can be typed in.
 */
import { Input, makeStyles, mergeClasses } from '@fluentui/react-components';
import { cellFormulaError } from '../../../common/learning/cellFormula';
import { symmetricCell } from '../../../common/learning/matricesText';
import { AppTooltip } from '../../kit/controls/Tooltips';

const useStyles = makeStyles({
  scroller: { maxWidth: '100%', overflowX: 'auto', paddingBottom: '4px' },
  label: { fontSize: '12px', lineHeight: '16px', fontWeight: 600, color: 'var(--colorNeutralForeground1)' },
  table: {
    borderSpacing: '4px 2px',
    marginLeft: '-4px',
    '& th': {
      fontSize: '12px',
      fontWeight: 400,
      textAlign: 'left',
      whiteSpace: 'nowrap',
      color: 'var(--colorNeutralForeground2)',
    },
  },
  cell: { width: '116px', minWidth: 0, '& input': { fontFamily: 'var(--fontFamilyMonospace)' } },
  wrong: { border: '1px solid var(--colorStatusDangerBorder2)' },
});

interface MatrixGridEditorProps {
  label: string;
  tip: string;
  /**
   * Row by row: cells[i][j] stands under rows[i] and columns[j], so the names must match the
   * matrix in number and order.
   */
  cells: string[][];
  rows: string[];
  columns: string[];
  /** The cells above the diagonal show those below. */
  symmetric?: boolean;
  onChange(cells: string[][]): void;
}

/** One matrix, a formula in each cell. */
export function MatrixGridEditor(props: MatrixGridEditorProps) {
  const { label, tip, cells, rows, columns, symmetric, onChange } = props;
  const styles = useStyles();
  return (
    <div>
      <AppTooltip content={tip} relationship="description">
        <span className={styles.label}>{label}</span>
      </AppTooltip>
      <div className={styles.scroller}>
        <table className={styles.table}>
          <thead>
            <tr>
              <td />
              {columns.map((name, j) => (
                <th key={j} scope="col">
                  {name}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {cells.map((row, i) => (
              <tr key={i}>
                <th scope="row">{rows[i]}</th>
                {row.map((_, j) => {
                  // With three rows, the cell in row 0, column 2 is a read-only mirror, and the
                  // one in row 2, column 0 is where its formula is typed.
                  const isMirror = !!symmetric && j > i;
                  const text = isMirror ? symmetricCell(cells, i, j) : cells[i][j];
                  // A mirror is not checked, so a wrong formula is marked once, in the cell where
                  // it can be corrected.
                  const error = isMirror ? undefined : cellFormulaError(text);
                  // The indices are swapped to name the cell below the diagonal: the mirror at row
                  // 0, column 2 names row 2, column 0. For other cells this is false, and the
                  // tooltip falls back to the error, if there is one.
                  const mirrorTip =
                    isMirror && `The same as ${rows[j]}, ${columns[i]}: the matrix is symmetric.`;
                  // `with` copies the outer array and the edited row, and the other rows keep
                  // their identity. An edit below the diagonal leaves the stored cell above it as
                  // it was: only the display mirrors it, so code that reads a symmetric matrix
                  // must go by the lower half.
                  return (
                    <td key={j}>
                      <AppTooltip content={mirrorTip || error} relationship="description">
                        <Input
                          size="small"
                          className={mergeClasses(styles.cell, error !== undefined && styles.wrong)}
                          aria-label={`${label}: ${rows[i]}, ${columns[j]}`}
                          aria-invalid={error !== undefined}
                          readOnly={isMirror}
                          appearance={isMirror ? 'filled-darker' : 'outline'}
                          value={text}
                          onChange={(__, { value }) => onChange(cells.with(i, cells[i].with(j, value)))}
                        />
                      </AppTooltip>
                    </td>
                  );
                })}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </div>
  );
}
