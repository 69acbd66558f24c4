/*
 * Chooses what a card offers for entering findings. Nodes that can't be observed here get a short
 * note in place of any field. Otherwise there is one ObservationEntry for each case shown, and the
 * cases are named only when there are several to tell apart.
 */
import { makeStyles } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import { ColorSwatch } from '../../widgets/pickers/ColorSwatch';
import { ObservationEntry } from './ObservationEntry';

const useStyles = makeStyles({
  note: {
    fontStyle: 'italic',
    color: 'var(--colorNeutralForeground2)',
    fontSize: '11px',
    lineHeight: '15px',
  },
  cases: { display: 'flex', flexDirection: 'column', gap: '6px' },
  case: { display: 'flex', flexDirection: 'column', gap: '2px', minWidth: 0 },
  name: {
    display: 'flex',
    alignItems: 'center',
    gap: '5px',
    fontSize: '11px',
    lineHeight: '15px',
    color: 'var(--colorNeutralForeground3)',
  },
  cut: { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
});

interface NodeDataEntryProps {
  nodeId: string;
  continuous: boolean;
  /**
   * Passed on unchanged to each entry, together with the id and the continuous flag.
   */
  states: string[];
  /** The cases that the card shows. */
  cases: readonly { id: string; color: string; observed: string | number | null }[];
  isInput: boolean;
  /** What feeds an input. */
  inputSource?: { nodeName: string; networkName: string } | null;
  /** The node only sums up others. */
  singlePointMarginal: boolean;
}

/** The body of a node card on which findings are entered, once for each case shown. */
export function NodeDataEntry(props: NodeDataEntryProps) {
  const { nodeId, continuous, states, cases, isInput, inputSource, singlePointMarginal } = props;
  const styles = useStyles();
  const note = (text: ReactNode) => <div className={styles.note}>{text}</div>;
  if (isInput) {
    // The input check comes first, so an input that is also a single-point marginal gets this
    // note. Without a known source the wording falls back to "its source network".
    const source = inputSource
      ? `${inputSource.nodeName} · ${inputSource.networkName}`
      : 'its source network';
    return note(`Fed by ${source} — observe the source, not here.`);
  }
  if (singlePointMarginal)
    return note("A one-way summary of another node's distribution; it can't be observed.");
  // These values are the same for every case; only the case id and its finding differ between the
  // entries.
  const entry = { nodeId, continuous, states };
  // Covers no case as well as one. With an empty list the case id is undefined and the finding
  // null. The ?? keeps an observed 0 as a real finding, where || would turn it into null.
  if (cases.length <= 1)
    return <ObservationEntry {...entry} caseId={cases[0]?.id} observed={cases[0]?.observed ?? null} />;
  // With two or more cases, each entry gets a swatch and its case id above it. The id is also the
  // React key, so ids must be unique for an entry to keep its own state when the list changes.
  return (
    <div className={styles.cases}>
      {cases.map(({ id, color, observed }) => (
        <div key={id} className={styles.case}>
          <div className={styles.name}>
            <ColorSwatch color={color} size={8} />
            <span className={styles.cut}>{id}</span>
          </div>
          <ObservationEntry {...entry} caseId={id} observed={observed} />
        </div>
      ))}
    </div>
  );
}
