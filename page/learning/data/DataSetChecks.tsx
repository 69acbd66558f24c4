/*
 * Runs the checks of a data set against what a network wants to read and shows the results as
 * banners. Where the data have the wrong shape it offers one remedy, either summaries computed
 * from the table or a new empty table, and hands the result to the caller through onChange. The
 * checks work on a deferred copy of the choice, so they may lag a moment behind what is typed.
 */
import { Button } from '@fluentui/react-components';
import { useDeferredValue, useState } from 'react';
import type { DataTable } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { Banner } from '../../kit/blocks/Banner';
import { deriveGroupSummaries } from '../../model/dataTables/constructTables';
import {
  checkNormalDataShape,
  countIncompleteRows,
  listMissingRoleColumns,
  listRowValueErrors,
  unknownStatusProblem,
} from '../../model/dataTables/dataChecks';
import type { DataSetChoice } from './ColumnRolesTable';
import { unusableRowsText } from './unusableRows';

interface DataSetChecksProps {
  construct: LearningConstruct;
  value: DataSetChoice;
  onChange(value: DataSetChoice): void;
  /** A form says beside its own button which columns it still needs. */
  isForm: boolean;
  /** A new, unnamed table's id and name. */
  newTable(): Pick<DataTable, 'id' | 'name'>;
}

/** What the network could not read of the data, and what helps. */
export function DataSetChecks({ construct, value: shown, onChange, isForm, newTable }: DataSetChecksProps) {
  // The note of the last derivation. It is shown only when the shape check no longer objects.
  const [derived, setDerived] = useState('');
  // Long tables take a moment to check: what is typed stands there at once.
  const value = useDeferredValue(shown);
  const { table, map, rows } = value;
  // Earlier roles are looked at too, but where both maps have a role the present one wins.
  const shape = checkNormalDataShape(construct, table, { ...value.before, ...map });
  const status = unknownStatusProblem(construct, table, map, rows);
  // A message about the shape takes the place of the list of missing columns, so that one cause is
  // not reported twice. The problem with the status is reported in a form as well.
  const missing = [
    ...(shape || isForm ? [] : listMissingRoleColumns(construct, table, map)),
    ...(status ? [status] : []),
  ];
  const incomplete = countIncompleteRows(construct, table, map, rows);
  // The row of an error counts from zero; the text adds one, so row 0 is told as 1.
  const errors = listRowValueErrors(construct, table, map, rows);

  const derive = () => {
    if (shape?.kind !== 'canDerive') return;
    const summaries = deriveGroupSummaries(table, shape.groupCol, shape.valueCol);
    setDerived(summaries.note);
    // The derived roles replace those of the same key, and the other roles and the rows filter are
    // kept.
    onChange({ ...value, table: summaries.table, map: { ...map, ...summaries.map } });
  };
  // Starts over: rows filter, earlier roles and open columns are not carried into the new table,
  // which has a single blank row to type in.
  const startRawTable = () =>
    onChange({
      table: {
        ...newTable(),
        columns: ['group', 'value'],
        rows: [['', '']],
        types: { value: 'continuous' },
      },
      map: { group: 'group', value: 'value' },
    });
  // When there is no shape problem this still yields the second remedy, but its button is drawn
  // only along with a shape message.
  const help =
    shape?.kind === 'canDerive'
      ? { label: 'Compute estimates and standard errors', run: derive }
      : { label: 'New data set (group, value)', run: startRawTable };
  return (
    <>
      {shape && (
        <Banner
          intent="info"
          actions={
            <Button size="small" onClick={help.run}>
              {help.label}
            </Button>
          }
        >
          {shape.message}
        </Banner>
      )}
      {!shape && derived && <Banner intent="success">{derived}</Banner>}
      {missing.length > 0 && <Banner intent="error">{missing.join(' ')}</Banner>}
      {incomplete.rows > 0 && (
        <div>
          {incomplete.rows.toLocaleString('en-GB')} {incomplete.rows === 1 ? 'row has' : 'rows have'} a blank
          in {incomplete.roles.join(', ')} and {incomplete.rows === 1 ? 'is' : 'are'} left out.
        </div>
      )}
      {errors.length > 0 && (
        <Banner intent="warning">{unusableRowsText(errors, ({ row }) => row + 1)}</Banner>
      )}
    </>
  );
}
