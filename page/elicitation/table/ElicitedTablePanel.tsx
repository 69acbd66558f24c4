/*
 * Draws the table that a record's answers produce and tells where its columns come from. The
 * incoming probabilities first get a steady identity, then the columns of fixed parts are filled
 * in. That grid goes to the column display and to the summary, which yields the kinds for the
 * legend and the count of open columns. A new column order leaves through onCommit, or through the
 * model store when the split factors are moved to the front.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { useMemo, useState } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { isPartitionedRecord, partitionFactors } from '../../model/elicitation/partitionFactors';
import { useModelStore } from '../../model/store/modelStore';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import { answersByColumn, tableColumnCount } from '../record/answeredColumns';
import { ColumnOrderControl } from '../setup/ColumnOrderControl';
import { ElicitedColumnsGrid } from './ElicitedColumnsGrid';
import {
  columnProvenance,
  fillFixedParts,
  type GivenColumns,
  type PartitionColumnLayout,
  partitionColumnLayout,
  sameGrid,
} from './elicitedColumns';
import { ProvenanceLegend } from './ProvenanceLegend';
import { type TableViewMode, useTableViewMode } from './useTableViewMode';

/**
 * In a flex or grid container, the zero minWidth lets the panel become narrower than a wide table
 * instead of stretching its surroundings.
 */
const useStyles = makeStyles({
  panel: {
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    minWidth: 0,
    fontSize: '12px',
    lineHeight: '16px',
  },
  line: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '8px' },
});

const MODES = [
  ['numbers', 'Numbers'],
  ['bars', 'Bars'],
] as const;

interface ElicitedTablePanelProps {
  network: Network;
  node: Node;
  record: ElicitationRecord;
  /**
   * One row for each state of the node, one number for each column. A cell that is not finite
   * counts as not fitted.
   */
  probabilities: number[][];
  /** The column to outline. */
  current?: number;
  onColumnClick?(column: number): void;
  /** A short note beside the choice of the view. */
  intro?: string;
  /**
   * Read once, when the panel mounts. A later change of this prop does not switch the view.
   */
  initialView?: TableViewMode;
  /** Lets the order of the columns be changed. */
  onCommit?(record: ElicitationRecord): void;
}

/** The table that the answers make, with where each column comes from. */
export function ElicitedTablePanel(props: ElicitedTablePanelProps) {
  const { network, node, record, current, onColumnClick, intro, initialView, onCommit } = props;
  const styles = useStyles();
  const [mode, setMode] = useTableViewMode(initialView);
  // The memos below depend on the identity of this array, so a new array with equal numbers must
  // not reach them.
  const probabilities = useSteadyGrid(props.probabilities);
  // Undefined both for a record without split factors and for one whose factors are not outermost.
  // The warning below therefore also asks isPartitionedRecord.
  const parts = useMemo(() => partitionColumnLayout(network, node, record), [network, node, record]);
  const given = useMemo(() => {
    // What was read from a table names no source: nobody said it.
    const answers = record.answers.filter(({ source }) => source);
    // Only the answers are replaced in the copy, because the rest of the record still decides
    // which columns they fill. An answer to a part that was fixed later drops out here.
    return answersByColumn(network, node, { ...record, answers });
  }, [network, node, record]);
  // A part fixed to a state gets 1 in that state's row and 0 in the others, whatever the fit says.
  // With no fixed part the same array comes back.
  const grid = useMemo(
    () => fillFixedParts(network, node, record, probabilities, parts),
    [network, node, record, probabilities, parts],
  );
  // Counted from the network and not from the grid, so a column that the grid lacks still counts
  // as open.
  const columns = tableColumnCount(network, node);
  const { kinds, open } = useMemo(
    () => summaryOf(grid, columns, given, parts),
    [grid, columns, given, parts],
  );
  return (
    <div className={styles.panel}>
      <div className={styles.line}>
        <SegmentedChoice ariaLabel="View of the table" value={mode} options={MODES} onChange={setMode} />
        {intro && <MutedText>{intro}</MutedText>}
      </div>
      {onCommit && <ColumnOrderControl network={network} node={node} record={record} onCommit={onCommit} />}
      {isPartitionedRecord(record) && !parts && <SplitFactorsFirst node={node} record={record} />}
      {open > 0 && (
        <i>
          {columns === 1
            ? 'The table fills in with the answer.'
            : `${open} of the ${columns} columns ${open === 1 ? 'is' : 'are'} not fitted yet: ${open === 1 ? 'it fills' : 'they fill'} in when the fit is done.`}
        </i>
      )}
      <ElicitedColumnsGrid
        network={network}
        node={node}
        probabilities={grid}
        given={given}
        current={current}
        onColumnClick={onColumnClick}
        bars={mode === 'bars'}
        // A part of one column is named by its header, unless there is more to say of it.
        parts={parts && (parts.size > 1 || parts.fixed.some(Boolean)) ? parts : undefined}
      />
      <ProvenanceLegend kinds={kinds} bars={mode === 'bars'} />
    </div>
  );
}

/** The same object as long as the numbers are the same, so that the table is not drawn anew. */
function useSteadyGrid(grid: number[][]) {
  const [steady, setSteady] = useState(grid);
  if (sameGrid(steady, grid)) return steady;
  // Setting state while rendering makes React repeat this component before it draws the children.
  // The second pass returns above, since the state is then this very array.
  setSteady(grid);
  return grid;
}

/** Which kinds of columns there are, and how many have neither an answer nor a number. */
function summaryOf(
  grid: number[][],
  columns: number,
  given: GivenColumns,
  parts: PartitionColumnLayout | undefined,
) {
  // The columns of a part lie side by side, so dividing by the size finds the part: with size 2,
  // columns 2 and 3 belong to part 1. Columns of fixed parts count neither for the legend nor as
  // open. Without a layout, every column stays.
  const all = Array.from({ length: columns }, (_, column) => column).filter(
    (column) => !parts?.fixed[Math.floor(column / parts.size)],
  );
  // One finite cell is enough for a column not to be open. An open column still adds "inferred" to
  // the kinds, as it has no answer.
  return {
    kinds: new Set(all.map((column) => columnProvenance(grid, column, given))),
    open: all.filter((column) => !given.has(column) && !grid.some((row) => Number.isFinite(row[column])))
      .length,
  };
}

/**
 * Names just the split factors, in the order in which they split the table. The change goes to the
 * store and not through onCommit, so the button also appears in a panel that cannot commit.
 */
function SplitFactorsFirst({ node, record }: { node: Node; record: ElicitationRecord }) {
  const styles = useStyles();
  const networkId = useCurrentNetworkId();
  const setParentOrder = useModelStore((state) => state.setParentOrder);
  return (
    <div className={styles.line}>
      <WarningText>
        The split factors are not the table’s outermost, so the parts are not blocks of columns.
      </WarningText>
      <Button
        size="small"
        onClick={() =>
          setParentOrder(
            node.id,
            partitionFactors(record).map(({ id }) => id),
            networkId,
          )
        }
      >
        Put the split factors first
      </Button>
    </div>
  );
}
