/*
 * Draws a paged table of values with their tail probabilities, and holds the two text rules for
 * naming a value's place and printing the value itself.
 */
import type { TailValue } from '../../../common/routes/learningRouteTypes';
import { alignFigures } from '../../kit/blocks/alignFigures';
import { RowPager, usePagedRows } from '../../kit/blocks/RowPager';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { figureText, fitPValueText } from '../../widgets/charts/figureFormats';

/** What names a value: its row, the step that it was read at, or its group. */
export type ValuePlace = 'Row' | 'Value at' | 'Group';

/**
 * Rows are stored counting from zero but shown counting from one, so row 0 reads 1. For the other
 * two places `group` holds the text, including the step of a 'Value at'.
 */
export function placeText({ row, group }: TailValue, place: ValuePlace): string | number {
  return place === 'Row' ? row + 1 : group;
}

interface FarTailTableProps {
  values: readonly TailValue[];
  place: ValuePlace;
}

/** Values that surprise the network. */
export function FarTailTable({ values, place }: FarTailTableProps) {
  const styles = useTableStyles();
  // Just the rows in `shown` are drawn, so the index used as their key is a position within it and
  // not within `values`.
  const { shown, pager } = usePagedRows(values);
  // Row numbers align right like the other figures; steps and group names keep the default
  // alignment.
  const end = place === 'Row' ? 'right' : undefined;
  return (
    <>
      <div className={styles.frame} style={{ alignSelf: 'flex-start' }}>
        <table ref={alignFigures} className={styles.table}>
          <thead>
            <tr>
              <th align={end}>{place}</th>
              <th align="right">Value</th>
              <th align="right">Tail probability</th>
            </tr>
          </thead>
          <tbody>
            {shown.map((each, i) => (
              <tr key={i}>
                <td align={end}>{placeText(each, place)}</td>
                <td align="right">{dataValueText(each.value)}</td>
                <td align="right">{fitPValueText(each.tail)}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      <RowPager {...pager} />
    </>
  );
}

/**
 * A string, such as a category, is printed as it stands; a number or undefined is left to
 * figureText.
 */
export function dataValueText(value: TailValue['value'] | undefined): string {
  return typeof value === 'string' ? value : figureText(value);
}
