/*
 * Shows a node's factors as a row of chips with arrows and reorders them on a click. The order
 * itself is kept in the model store, while the choice of partition factors is part of the
 * elicitation record, so one move can change both. The record goes out through onCommit first, and
 * only when the move changes the split; the store gets the new order in either case. The factors
 * are read from the network, not from the record.
 */
import { Button, makeStyles, mergeClasses } from '@fluentui/react-components';
import { nodeParents } from '../../../common/document/parentCombinations';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { asksEveryCase, partitionFactors, withPartitionBy } from '../../model/elicitation/partitionFactors';
import { useModelStore } from '../../model/store/modelStore';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import { moveInOrder, partitionByAfterReorder } from './columnOrder';
import type { SetupProps } from './setupProps';

const useStyles = makeStyles({
  order: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '6px' },
  label: { color: 'var(--colorNeutralForeground2)' },
  chip: {
    display: 'inline-flex',
    alignItems: 'center',
    height: '24px',
    boxSizing: 'border-box',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground1)',
  },
  split: {
    border: '1px solid var(--colorBrandStroke2)',
    background: 'var(--colorBrandBackground2)',
    color: 'var(--colorBrandForeground1)',
  },
  arrow: { minWidth: '24px', width: '24px', height: '24px', padding: 0, fontSize: '10px' },
});

/** The order in which the table nests its factors, and the way to change it. */
export function ColumnOrderControl({
  network,
  node,
  record,
  onCommit,
}: Pick<SetupProps, 'network' | 'node' | 'record' | 'onCommit'>) {
  const styles = useStyles();
  const networkId = useCurrentNetworkId();
  const parents = nodeParents(network, node);
  // A single factor has no order to choose. The return comes after the hooks, which React needs to
  // run in the same order on each render.
  if (parents.length < 2) return null;
  // When each case is asked on its own, no chip is marked as a partition and the tooltip uses its
  // shorter text.
  const split = new Set(asksEveryCase(record) ? [] : partitionFactors(record).map(({ id }) => id));
  const order = parents.map(({ id }) => id);
  // Moves the factor at this index by one place, -1 towards the outermost position and 1 towards
  // the innermost.
  const move = (index: number, step: 1 | -1) => {
    const moved = moveInOrder(order, index, step);
    // The split is worked out from the order after the move, since moving a factor to the front
    // can make it the one to partition by.
    const partitionBy = partitionByAfterReorder(record, moved);
    const changed = partitionBy ? withPartitionBy(record, partitionBy) : record;
    // Compared by identity: without a new split the record is the same object, and no commit is
    // made.
    if (changed !== record) onCommit(changed);
    useModelStore.getState().setParentOrder(node.id, moved, networkId);
  };
  // The chips are keyed by factor id, so a button travels with its factor when the order changes.
  // The arrows at either end use disabledFocusable, which lets an arrow keep the keyboard focus
  // when its factor has just arrived there.
  return (
    <div className={styles.order}>
      <AppTooltip
        relationship="description"
        content={
          split.size
            ? 'The order the table nests its factors in, first outermost. The split factors stay in front, one block of columns per partition; moving another factor to the front partitions by it instead.'
            : 'The order the table nests its factors in, first outermost — the same order as the Probability table’s.'
        }
      >
        <span className={styles.label}>Column order</span>
      </AppTooltip>
      {parents.map(({ id, name }, index) => (
        <span key={id} className={mergeClasses(styles.chip, split.has(id) && styles.split)}>
          <Button
            appearance="transparent"
            className={styles.arrow}
            aria-label={`Move ${name} earlier`}
            disabledFocusable={index === 0}
            onClick={() => move(index, -1)}
          >
            ◀
          </Button>
          {name}
          {split.has(id) && ' (partition)'}
          <Button
            appearance="transparent"
            className={styles.arrow}
            aria-label={`Move ${name} later`}
            disabledFocusable={index === parents.length - 1}
            onClick={() => move(index, 1)}
          >
            ▶
          </Button>
        </span>
      ))}
    </div>
  );
}
