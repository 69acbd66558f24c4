/*
 * Lists what uses a data set: a button for each analysis that opens its page, then the remaining
 * readers as plain names. Both lists are worked out from the model in the store at each render.
 * "no analysis" appears only when both are empty; with buttons alone the last span stays blank.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import type { DataTable } from '../../../common/document/documentTypes';
import { networkNameOf } from '../../engine/constructs/rebuildFromTables';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { constructsReadingTable } from '../../model/dataTables/constructTables';
import { tableReaders } from '../../model/dataTables/tableReaders';
import { useModelStore } from '../../model/store/modelStore';

const useStyles = makeStyles({
  line: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '4px 8px' },
});

/** What reads the data set, with a way to each analysis. */
export function TableReaders({ table }: { table: DataTable }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const analyses = constructsReadingTable(model, table.id).map(({ network }) => ({
    id: network!,
    name: networkNameOf(network),
  }));
  // tableReaders answers with names, so the analyses that have a button already are taken out by
  // name; without this they would be listed twice.
  const others = tableReaders(model, table.id).filter((name) => analyses.every((each) => each.name !== name));
  return (
    <div className={styles.line}>
      <span>Used by:</span>
      {analyses.map(({ id, name }) => (
        <AppTooltip
          key={id}
          content="Open this analysis’s Data tab: which columns it reads and the rows it cannot use."
          relationship="description"
        >
          <Button size="small" onClick={() => useModelStore.getState().openAnalysePage(id, 'data')}>
            {name}
          </Button>
        </AppTooltip>
      ))}
      <span>{others.join(', ') || (!analyses.length && 'no analysis')}</span>
    </div>
  );
}
