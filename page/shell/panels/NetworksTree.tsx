import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { ChevronDownRegular, ChevronRightRegular } from '@fluentui/react-icons';
import { type KeyboardEvent, memo, useEffect, useState } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import { ColorSwatch } from '../../calculation/widgets/ColorSwatch';
import { nameWithId } from '../../calculation/widgets/NodeNameWithId';
import { RoleTag } from '../../calculation/widgets/RoleTag';
import { userNetworks } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { TruncationTooltip } from '../notices/Tooltips';

const useStyles = makeStyles({
  tree: { padding: '6px', userSelect: 'none' },
  row: {
    display: 'flex',
    alignItems: 'center',
    gap: '6px',
    height: '26px',
    padding: '0 6px 0 2px',
    borderRadius: '4px',
    fontSize: '12.5px',
    cursor: 'pointer',
    ':hover': { background: 'var(--colorSubtleBackgroundHover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-2px' },
  },
  active: { background: 'var(--colorSubtleBackgroundSelected)', fontWeight: 600 },
  node: { height: '24px', paddingLeft: '33px', fontSize: '12px' },
  selected: {
    background: 'var(--colorBrandBackground2)',
    fontWeight: 600,
    ':hover': { background: 'var(--colorBrandBackground2Hover)' },
  },
  chevron: {
    display: 'grid',
    placeItems: 'center',
    flexShrink: 0,
    width: '18px',
    height: '18px',
    padding: 0,
    border: 'none',
    background: 'transparent',
    color: 'var(--colorNeutralForeground3)',
    fontSize: '12px',
    cursor: 'pointer',
  },
  name: { flex: 1, minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  none: { padding: '4px 6px 4px 33px', color: 'var(--colorNeutralForeground3)' },
});

/** The networks of the model with their nodes. Each model starts with its active network open. */
export function NetworksTree() {
  const modelId = useModelStore((state) => state.model.id);
  return <ModelTree key={modelId} />;
}

function ModelTree() {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const activeNetworkId = useModelStore((state) => state.activeNetworkId);
  const [open, setOpen] = useOpenNetworks();
  return (
    <div className={styles.tree}>
      {userNetworks(model).map((network, index) => (
        <NetworkBranch
          key={network.id}
          network={network}
          index={index}
          isActive={network.id === activeNetworkId}
          isOpen={open.has(network.id)}
          setOpen={setOpen}
        />
      ))}
    </div>
  );
}

/** The ids of the open networks: at first the active one. */
function useOpenNetworks() {
  const request = useModelStore((state) => state.explorerExpandRequest);
  const [open, setOpen] = useState<ReadonlySet<string>>(
    () => new Set([useModelStore.getState().activeNetworkId]),
  );
  useEffect(() => {
    const all = useModelStore.getState().model.networks.map(({ id }) => id);
    if (request) setOpen(new Set(request.open ? all : []));
  }, [request]);
  const [turn] = useState(() => (id: string, isOpen: boolean) => {
    setOpen((before) => new Set(isOpen ? [...before, id] : [...before].filter((each) => each !== id)));
  });
  return [open, turn] as const;
}

interface NetworkBranchProps {
  network: Network;
  index: number;
  isActive: boolean;
  isOpen: boolean;
  setOpen(id: string, isOpen: boolean): void;
}

const NetworkBranch = memo(function NetworkBranch({
  network,
  index,
  isActive,
  isOpen,
  setOpen,
}: NetworkBranchProps) {
  const styles = useStyles();
  const { id, name, nodes } = network;
  const show = () => {
    const { setActiveNetwork, setWorkspace } = useModelStore.getState();
    setActiveNetwork(id);
    setWorkspace('network');
  };
  return (
    <>
      {/* biome-ignore lint/a11y/useSemanticElements: a button can't hold the one of the chevron */}
      <div
        role="button"
        tabIndex={0}
        aria-label={nameWithId(network)}
        aria-current={isActive}
        data-network-id={id}
        className={mergeClasses(styles.row, isActive && styles.active)}
        onClick={show}
        onKeyDown={onPress(show)}
      >
        <button
          type="button"
          className={styles.chevron}
          aria-label={isOpen ? 'Collapse' : 'Expand'}
          aria-expanded={isOpen}
          onClick={(event) => {
            event.stopPropagation();
            setOpen(id, !isOpen);
          }}
        >
          {isOpen ? <ChevronDownRegular /> : <ChevronRightRegular />}
        </button>
        <ColorSwatch index={index} />
        <RowName name={name} id={id} />
      </div>
      {isOpen && !nodes.length && <div className={styles.none}>No nodes yet</div>}
      {isOpen && nodes.map((node) => <NodeRow key={node.id} node={node} networkId={id} />)}
    </>
  );
});

const NodeRow = memo(function NodeRow({ node, networkId }: { node: Node; networkId: string }) {
  const styles = useStyles();
  const isSelected = useModelStore(
    (state) => state.selectedNodeId === node.id && state.activeNetworkId === networkId,
  );
  const { input, output } = node.configuration ?? {};
  const role = input ? 'in' : output && 'out';
  const show = () => useModelStore.getState().goToNode(networkId, node.id);
  return (
    // biome-ignore lint/a11y/useSemanticElements: it is a row of the tree
    <div
      role="button"
      tabIndex={0}
      aria-label={nameWithId(node)}
      aria-current={isSelected}
      className={mergeClasses(styles.row, styles.node, isSelected && styles.selected)}
      onClick={show}
      onKeyDown={onPress(show)}
    >
      <RowName name={node.name} id={node.id} />
      {role && <RoleTag role={role} />}
    </div>
  );
});

function RowName(named: { name: string; id: string }) {
  const { name: className } = useStyles();
  return (
    <TruncationTooltip content={nameWithId(named)}>
      <span className={className}>{named.name}</span>
    </TruncationTooltip>
  );
}

/** Enter and Space press a row as a click does. */
const onPress = (press: () => void) => (event: KeyboardEvent) => {
  if (event.target !== event.currentTarget || !['Enter', ' '].includes(event.key)) return;
  event.preventDefault();
  press();
};
