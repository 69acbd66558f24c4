/*
 * Lists the input and output nodes it is handed in a panel over the map, or says that every one is
 * connected when the list is empty. The entries arrive ready made: the panel filters nothing and
 * keeps no state of its own. A click on a row passes its entry to locate, which moves the model
 * store to that network and node while the panel stays open. Closing is left to the owner through
 * onClose, which the Close button and the keyboard hook share.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { DismissRegular, PlugDisconnectedRegular } from '@fluentui/react-icons';
import { Panel } from '@xyflow/react';
import { RoleTag } from '../../kit/blocks/RoleTag';
import { IconButton } from '../../kit/controls/IconButton';
import { TruncationTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import type { UnlinkedNode } from '../../model/links/networkLinkRules';
import { useModelStore } from '../../model/store/modelStore';
import { useKeyboardPanel } from './useKeyboardPanel';

/**
 * A bare number, to which the panel style adds the unit. With border-box sizing the 300 pixels
 * include the border.
 */
export const AUDIT_WIDTH = 300;

/**
 * The 64px taken off the height are the margins of 52px above and 12px below. Only the list
 * scrolls, so the heading and the explanation stay in view however many rows there are.
 */
const useStyles = makeStyles({
  panel: {
    // Under the tools, whose button closes it again.
    '&.react-flow__panel': { margin: '52px 12px 12px', zIndex: 6 },
    display: 'flex',
    flexDirection: 'column',
    boxSizing: 'border-box',
    width: `${AUDIT_WIDTH}px`,
    maxHeight: 'calc(100% - 64px)',
    borderRadius: '8px',
    border: '1px solid var(--colorNeutralStroke1)',
    background: 'var(--colorNeutralBackground1)',
    boxShadow: 'var(--shadow16)',
    fontSize: '12px',
    lineHeight: '16px',
  },
  head: {
    display: 'flex',
    alignItems: 'center',
    gap: '6px',
    padding: '6px 6px 6px 12px',
    borderBottom: '1px solid var(--colorNeutralStroke2)',
    fontWeight: 600,
    '& > span': { flex: 1 },
  },
  icon: { fontSize: '16px', color: 'var(--colorStatusSuccessForeground1)' },
  found: { color: 'var(--colorStatusWarningForeground1)' },
  body: { padding: '8px 12px' },
  list: { overflowY: 'auto', padding: '0 6px 6px' },
  row: {
    display: 'flex',
    alignItems: 'center',
    gap: '6px',
    width: '100%',
    height: '26px',
    padding: '0 6px',
    border: 'none',
    borderRadius: '4px',
    background: 'transparent',
    color: 'inherit',
    font: 'inherit',
    textAlign: 'left',
    cursor: 'pointer',
    ':hover': { background: 'var(--colorSubtleBackgroundHover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-2px' },
  },
  cut: { minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  node: { flex: 1 },
  network: { maxWidth: '110px', color: 'var(--colorNeutralForeground3)' },
});

interface UnconnectedIoPanelProps {
  /**
   * Network, node and role together form the key of a row. A node may therefore appear once as
   * input and once as output, but the same three must not occur twice.
   */
  entries: UnlinkedNode[];
  /**
   * The panel has no open flag, so the owner has to stop rendering it here.
   */
  onClose(): void;
}

/** Inputs and outputs that no link serves. */
export function UnconnectedIoPanel({ entries, onClose }: UnconnectedIoPanelProps) {
  const styles = useStyles();
  // The result is spread onto the Panel before the other props, so position, class and label given
  // there win over equal names from the hook.
  const keyboard = useKeyboardPanel(onClose);
  return (
    <Panel {...keyboard} position="top-right" className={styles.panel} aria-label="Unconnected I/O">
      <div className={styles.head}>
        <PlugDisconnectedRegular className={mergeClasses(styles.icon, entries.length > 0 && styles.found)} />
        <span>Unconnected I/O{entries.length > 0 && ` (${entries.length})`}</span>
        <IconButton tip="Close" icon={<DismissRegular />} onClick={onClose} />
      </div>
      <div className={styles.body}>
        {entries.length ? (
          <MutedText>
            An input with no incoming link, or an output with no outgoing link. Click one to locate it.
          </MutedText>
        ) : (
          'Every input and output node is connected. ✓'
        )}
      </div>
      {entries.length > 0 && (
        <div className={styles.list}>
          {entries.map((entry) => (
            <button
              key={`${entry.netId} ${entry.nodeId} ${entry.role}`}
              type="button"
              className={styles.row}
              onClick={() => locate(entry)}
            >
              <RoleTag role={entry.role} />
              <TruncationTooltip content={entry.nodeName}>
                <span className={mergeClasses(styles.cut, styles.node)}>{entry.nodeName}</span>
              </TruncationTooltip>
              <TruncationTooltip content={entry.netName}>
                <span className={mergeClasses(styles.cut, styles.network)}>{entry.netName}</span>
              </TruncationTooltip>
            </button>
          ))}
        </div>
      )}
    </Panel>
  );
}

/**
 * Runs on a click, outside rendering, and so takes the actions from getState without subscribing
 * to anything. focusNode is given no network id, which is why the network is made active and
 * focused before it.
 */
function locate({ netId, nodeId }: UnlinkedNode) {
  const { setActiveNetwork, focusNetwork, focusNode } = useModelStore.getState();
  setActiveNetwork(netId);
  focusNetwork(netId);
  focusNode(nodeId);
}
