/*
 * Frames a `NodeList` with a head that counts the chosen nodes and can clear or select them all.
 * The selection belongs to the parent, and both the head and the list change it by passing a new
 * set to `onChange`. With at most one network of the user's own the list stands open; otherwise it
 * sits in a disclosure that names a few chosen nodes beside it.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import { Disclosure } from '../blocks/Disclosure';
import { isOneNetwork, NodeList, type NodeListProps } from './NodeList';
import { labelOf } from './nodeTip';

/** So many nodes are told by name while the list is closed. */
const NAMED = 3;

const useStyles = makeStyles({
  panel: {
    display: 'flex',
    flexDirection: 'column',
    gap: '6px',
    minWidth: 0,
    padding: '8px 10px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
  },
  head: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '4px', minHeight: '24px' },
  label: { flex: 1, fontSize: '12px', lineHeight: '16px', fontWeight: 600 },
  hint: { fontWeight: 400, color: 'var(--colorNeutralForeground3)' },
  note: { fontSize: '11px', lineHeight: '15px', color: 'var(--colorNeutralForeground3)' },
});

interface NodeMultiPickerProps
  extends Omit<NodeListProps, 'direct' | 'listClass' | 'nothing' | 'placeholder'> {
  hint?: string;
  /**
   * On unless set to false, but a `max` removes the button in any case, since all nodes together
   * could exceed it.
   */
  showSelectAll?: boolean;
  note?: ReactNode;
}

/** The set of nodes that an analysis reads. */
export function NodeMultiPicker(props: NodeMultiPickerProps) {
  const { eligible, selected, onChange, entryKey, netById, disabled, max, note } = props;
  const { label = 'Nodes', hint, showSelectAll = true } = props;
  const styles = useStyles();
  // Derived networks don't count: one network of the user's own plus two derived from it still
  // gives the direct list.
  const direct = isOneNetwork(netById.values());
  // Others stay selected for the cases in which they can be read.
  const chosen = eligible.filter((entry) => selected.has(entryKey(entry)));
  // Counts eligible nodes only. With five keys selected, of which three are eligible, the head
  // says 3. The Clear button goes by `selected` instead, so it stays enabled at a count of 0 if
  // other keys are left, and it removes those too.
  const count = chosen.length;
  // Three chosen nodes give "A, B, C" and none gives an empty string; from four on this is
  // `false`, and the count in the head has to do.
  const names = chosen.length <= NAMED && chosen.map(({ n }) => labelOf(n)).join(', ');
  return (
    <div className={styles.panel}>
      <div className={styles.head}>
        <span className={styles.label}>
          {label} ({count} of {eligible.length}){hint && <span className={styles.hint}> · {hint}</span>}
        </span>
        <Button
          size="small"
          appearance="subtle"
          disabled={disabled || !selected.size}
          onClick={() => onChange(new Set())}
        >
          Clear
        </Button>
        {showSelectAll && max === undefined && (
          <Button
            size="small"
            appearance="subtle"
            disabled={disabled || !eligible.length}
            onClick={() => onChange(new Set(eligible.map(entryKey)))}
          >
            Select all
          </Button>
        )}
      </div>
      {direct ? (
        <NodeList {...props} direct />
      ) : (
        // A run closes it: the answer then stands in view.
        <Disclosure key={String(!!disabled)} closed="Choose nodes…" open="Hide node selection" aside={names}>
          <NodeList {...props} />
        </Disclosure>
      )}
      {note && <div className={styles.note}>{note}</div>}
    </div>
  );
}
