/*
 * An input for a data set's name that holds the typed text itself and passes it to the store when
 * the field is left. While nothing is typed it shows the name from the table, so a rename from
 * elsewhere appears at once.
 */
import { makeStyles } from '@fluentui/react-components';
import { useState } from 'react';
import type { DataTable } from '../../../common/document/documentTypes';
import { commitOnEnter } from '../../kit/controls/commitOnEnter';
import { useModelStore } from '../../model/store/modelStore';

const useStyles = makeStyles({
  field: {
    flex: '1 1 200px',
    minWidth: 0,
    height: '32px',
    boxSizing: 'border-box',
    padding: '0 8px',
    marginLeft: '-8px',
    border: '1px solid transparent',
    borderRadius: '4px',
    background: 'transparent',
    color: 'inherit',
    fontFamily: 'inherit',
    fontSize: '18px',
    fontWeight: 600,
    textOverflow: 'ellipsis',
    ':hover': { border: '1px solid var(--colorNeutralStroke1)' },
    ':focus': { outline: 'none', border: '1px solid var(--colorBrandStroke1)' },
  },
});

/** The data set's name. Expressions follow it, so that it changes only when the field is left. */
export function TableNameField({ table }: { table: DataTable }) {
  const styles = useStyles();
  /** What the user types; nothing while it is the table's name. */
  const [typed, setTyped] = useState<string>();
  const commit = () => {
    // Compared with undefined and not by truth, so that a field that was emptied is passed on as
    // well, as "".
    if (typed !== undefined) useModelStore.getState().renameDataTable(table.id, typed);
    // From here the field shows table.name again, whatever name the rename led to.
    setTyped(undefined);
  };
  return (
    <input
      className={styles.field}
      aria-label="Data set name"
      value={typed ?? table.name}
      onChange={(event) => setTyped(event.target.value)}
      onBlur={commit}
      onKeyDown={(event) => {
        commitOnEnter(event);
        // With nothing typed any more, leaving the field afterwards renames nothing.
        if (event.key === 'Escape') setTyped(undefined);
      }}
    />
  );
}
