/*
 * Draws the rows of the networks tree: a network with its badges and, while it is open, its nodes
 * in sections with the working ones folded at the end. Whether a network is open is decided by the
 * tree and comes in as a prop, while selection and badge details are read from the store. A click
 * selects, and a double click or Enter opens the item and moves focus to the canvas. The chevron,
 * the menu button and the key handler keep events of inner controls from acting on the row as
 * well.
 */
import { mergeClasses } from '@fluentui/react-components';
import { ChevronDownRegular, ChevronRightRegular, MoreHorizontalRegular } from '@fluentui/react-icons';
import { type KeyboardEvent, type MouseEvent, memo, type ReactNode, useEffect, useState } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import { focusCanvas } from '../../canvas/controls/cardKeys';
import { RoleTag } from '../../kit/blocks/RoleTag';
import { GrowingList } from '../../kit/controls/GrowingList';
import { TruncationTooltip } from '../../kit/controls/Tooltips';
import { nodeGroupsOfNetwork } from '../../model/networks/groups';
import { useModelStore } from '../../model/store/modelStore';
import { openNetwork, selectNetwork } from '../../model/views/goToNetworks';
import { useInk } from '../../widgets/charts/useInk';
import { ColorSwatch } from '../../widgets/pickers/ColorSwatch';
import {
  CalcFailedBadge,
  DataDot,
  dataBadgeText,
  NeedsRecalcDot,
  ProblemCountBadge,
} from '../../widgets/pickers/NetworkBadges';
import { NodeNameWithId, nameWithId, spokenNameWithId } from '../../widgets/pickers/NodeNameWithId';
import { type NetworkMarks, type NodeSection, nodeSections, withoutWorking } from './networksTreeData';
import { useTreeStyles } from './useTreeStyles';

/** What the rows ask of the tree; always the same functions. */
interface TreeActions {
  /**
   * Takes the id as an argument so that one function serves all rows; a new closure for each row
   * would defeat their memoization.
   */
  setOpen(id: string, isOpen: boolean): void;
  /** At the pointer, or under the button that was pressed. */
  openMenu(id: string, event: MouseEvent<HTMLElement>): void;
}

interface NetworkTreeRowProps extends NetworkMarks, TreeActions {
  network: Network;
  /** Its place among the user's networks. */
  index: number;
  isActive: boolean;
  isOpen: boolean;
  /**
   * Goes to aria-level. The tree passes 1 for an ungrouped network and 2 for one inside a group;
   * its nodes get one more.
   */
  level: number;
}

/** A network, and its nodes while it is open. */
export const NetworkTreeRow = memo(function NetworkTreeRow(props: NetworkTreeRowProps) {
  const styles = useTreeStyles();
  const { network, index, isActive, isOpen, level, setOpen, openMenu } = props;
  const { id, name } = network;
  // Hides the menu button outside build mode; the context menu of the row works in either mode.
  const builds = useModelStore((state) => state.usageMode === 'build');
  // A double click is preceded by its single clicks, so the network has already been selected when
  // this runs.
  const open = () => {
    openNetwork(id);
    focusCanvas();
  };
  return (
    <>
      <div
        role="treeitem"
        tabIndex={0}
        aria-label={spokenNameWithId(network)}
        aria-level={level}
        aria-selected={isActive}
        aria-expanded={isOpen}
        data-network-id={id}
        className={mergeClasses(styles.row, isActive && styles.active)}
        onClick={() => selectNetwork(id)}
        onDoubleClick={open}
        onContextMenu={(event) => openMenu(id, event)}
        onKeyDown={onRowKeys({
          Enter: open,
          ' ': () => selectNetwork(id),
          // The arrows set a state instead of toggling it, so ArrowRight on an open row leaves it
          // open. Up and down are not handled here and stay free for moving between rows.
          ArrowRight: () => setOpen(id, true),
          ArrowLeft: () => setOpen(id, false),
        })}
      >
        <TreeChevron isOpen={isOpen} onToggle={() => setOpen(id, !isOpen)} />
        <ColorSwatch index={index} />
        <TruncationTooltip content={nameWithId(network)}>
          <span className={styles.name}>
            <NodeNameWithId name={name} id={id} fontSize={12.5} />
          </span>
        </TruncationTooltip>
        <NetworkBadges {...props} />
        {builds && <MoreButton name={`${name} actions`} onClick={(event) => openMenu(id, event)} />}
      </div>
      {isOpen && <NetworkNodes network={network} isActive={isActive} level={level + 1} />}
    </>
  );
});

/**
 * A failure takes the place of the recalculation dot, so the two never stand together. With a data
 * count of 0, one failed case and needsCalc true, just the failure badge shows, plus the problem
 * count if there is one.
 */
function NetworkBadges({ network, dataCount, problems, failedCases, needsCalc }: NetworkTreeRowProps) {
  const activeCase = useModelStore((state) => state.activeCaseId);
  const reasons = useModelStore((state) => state.caseCalcErrors);
  return (
    <>
      {dataCount > 0 && <DataDot label={dataBadgeText(dataCount, activeCase)} />}
      {problems && <ProblemCountBadge {...problems} />}
      {failedCases.length > 0 && <CalcFailedBadge caseIds={failedCases} reasons={reasons} />}
      {!failedCases.length && needsCalc && <NeedsRecalcDot networks={[network]} />}
    </>
  );
}

/** Opens and closes what stands under the row. By keyboard the arrow keys do. */
export function TreeChevron({ isOpen, onToggle }: { isOpen: boolean; onToggle(): void }) {
  const styles = useTreeStyles();
  return (
    <button
      type="button"
      tabIndex={-1}
      className={styles.button}
      aria-label={isOpen ? 'Collapse' : 'Expand'}
      onClick={(event) => {
        // Without this the click would also reach the row and select the network. Double clicks
        // are held back for the same reason: two quick presses would otherwise open the network
        // and take the focus to the canvas.
        event.stopPropagation();
        onToggle();
      }}
      onDoubleClick={(event) => event.stopPropagation()}
    >
      {isOpen ? <ChevronDownRegular /> : <ChevronRightRegular />}
    </button>
  );
}

interface MoreButtonProps {
  name: string;
  /**
   * Gets the event itself, because the menu is placed by the rectangle of the button that was
   * pressed.
   */
  onClick(event: MouseEvent<HTMLElement>): void;
}

/** By keyboard the menu key opens the same menu on the row. */
export function MoreButton({ name, onClick }: MoreButtonProps) {
  const styles = useTreeStyles();
  return (
    <button
      type="button"
      tabIndex={-1}
      data-more
      aria-haspopup="menu"
      aria-label={name}
      className={mergeClasses(styles.button, styles.more)}
      onClick={(event) => {
        // Stops the row from being selected, yet hands the same event on. Its current target is
        // still the button, from which the menu's opener finds both the position and the row.
        event.stopPropagation();
        onClick(event);
      }}
      onDoubleClick={(event) => event.stopPropagation()}
    >
      <MoreHorizontalRegular />
    </button>
  );
}

/** The keys of a row, not those of the controls in it. */
export function onRowKeys(actions: Record<string, () => void>) {
  return (event: KeyboardEvent) => {
    // Looked up by the name of the key, such as 'ArrowRight', or ' ' for the space bar.
    const action = actions[event.key];
    // Keys pressed in a control inside the row bubble up to here. Without the comparison of
    // targets, Enter on a focused menu button would also open the network. Keys that have no
    // action pass through untouched.
    if (!action || event.target !== event.currentTarget) return;
    // Done for handled keys alone; the space bar would otherwise scroll the panel.
    event.preventDefault();
    action();
  };
}

interface NetworkNodesProps {
  network: Network;
  isActive: boolean;
  level: number;
}

function NetworkNodes({ network, isActive, level }: NetworkNodesProps) {
  const styles = useTreeStyles();
  const model = useModelStore((state) => state.model);
  if (!network.nodes.length)
    return <div className={mergeClasses(styles.none, styles.ofNodes)}>No nodes yet</div>;
  // The nodes are split before they are put into sections, so the working ones appear in their
  // fold and not under a group heading.
  const { working, others } = withoutWorking(model, network);
  // Has a level of its own because it serves two depths. In a grouped network on level 2, ordinary
  // nodes and the working fold are on 3, and the nodes inside the fold on 4.
  const rows = (nodes: Node[], level: number) => (
    <GrowingList
      count={nodes.length}
      item={(i) => (
        <NetworkTreeNodeRow node={nodes[i]} networkId={network.id} isActive={isActive} level={level} />
      )}
    />
  );
  return (
    <>
      {nodeSections(others, nodeGroupsOfNetwork(model, network.id)).map(({ key, heading, nodes }) => (
        <div key={key}>
          {heading && <NodeHeading {...heading} />}
          {rows(nodes, level)}
        </div>
      ))}
      {working.length > 0 && (
        <WorkingNodes nodes={working} isActive={isActive} level={level}>
          {rows(working, level + 1)}
        </WorkingNodes>
      )}
    </>
  );
}

interface WorkingNodesProps {
  nodes: Node[];
  isActive: boolean;
  level: number;
  /**
   * The rows arrive ready made from the parent, but they are mounted only while the fold is open.
   */
  children: ReactNode;
}

/** What a learned network hides on the canvas is folded here too, until somebody asks for it or selects one. */
function WorkingNodes({ nodes, isActive, level, children }: WorkingNodesProps) {
  const styles = useTreeStyles();
  // Lives as long as the network's nodes are shown: closing the network row unmounts the fold, and
  // it starts closed next time.
  const [isOpen, setOpen] = useState(false);
  // The selection in the store is that of the active network, so in other networks an equal node
  // id must not count.
  const hasSelected = useModelStore(
    ({ selectedNodeIds }) => isActive && nodes.some(({ id }) => selectedNodeIds.includes(id)),
  );
  // Runs when the flag changes, not on each render. Somebody can therefore close the fold while a
  // working node stays selected, and clearing the selection doesn't close it.
  useEffect(() => {
    if (hasSelected) setOpen(true);
  }, [hasSelected]);
  const toggle = () => setOpen(!isOpen);
  const name = `Working (${nodes.length})`;
  return (
    <>
      <div
        role="treeitem"
        tabIndex={0}
        aria-label={name}
        aria-level={level}
        aria-expanded={isOpen}
        className={mergeClasses(styles.row, styles.node, styles.working)}
        onClick={toggle}
        onKeyDown={onRowKeys({
          Enter: toggle,
          ' ': toggle,
          ArrowRight: () => setOpen(true),
          ArrowLeft: () => setOpen(false),
        })}
      >
        <TreeChevron isOpen={isOpen} onToggle={toggle} />
        <span className={styles.name}>{name}</span>
      </div>
      {isOpen && children}
    </>
  );
}

/**
 * The colour is optional: without one the text keeps the style's own colour and the swatch is left
 * out. The text colour goes through ink first, while the swatch gets the colour as it is.
 */
function NodeHeading({ label, color }: NonNullable<NodeSection['heading']>) {
  const styles = useTreeStyles();
  const ink = useInk();
  return (
    <div
      className={mergeClasses(styles.heading, styles.ofNodes)}
      style={color ? { color: ink(color) } : undefined}
    >
      {color && <ColorSwatch color={color} />}
      <TruncationTooltip content={label}>
        <span className={styles.name}>{label}</span>
      </TruncationTooltip>
    </div>
  );
}

interface NetworkTreeNodeRowProps {
  node: Node;
  networkId: string;
  /** The network is the active one. */
  isActive: boolean;
  level: number;
}

const NetworkTreeNodeRow = memo(function NetworkTreeNodeRow({
  node,
  networkId,
  isActive,
  level,
}: NetworkTreeNodeRowProps) {
  const styles = useTreeStyles();
  // Yields a boolean and not the list of ids, so the value changes just for nodes that enter or
  // leave the selection.
  const isSelected = useModelStore((state) => isActive && state.selectedNodeIds.includes(node.id));
  const { input, output } = node.configuration ?? {};
  // Used twice, for the tags and for the spoken label. A node with an output alone gives ['out'],
  // and one without a configuration gives an empty list.
  const roles = [...(input ? ['in'] : []), ...(output ? ['out'] : [])];
  // The event is optional because the space bar calls this without one, which makes it a plain
  // selection.
  const select = (event?: MouseEvent) => {
    // Read when the click happens, so a node is added to the selection as it stands then.
    const { setActiveNetwork, focusNode, selectedNodeIds, setSelectedNodeIds } = useModelStore.getState();
    // Adding with Ctrl or Cmd works within the active network alone; in another network the same
    // click is a plain one that switches to it.
    if (isActive && (event?.ctrlKey || event?.metaKey)) {
      const others = selectedNodeIds.filter((id) => id !== node.id);
      // With a and b selected, such a click on c gives a, b, c, and one on b leaves a. The clicked
      // node is passed as the second argument in both cases.
      return setSelectedNodeIds(isSelected ? others : [...others, node.id], node.id);
    }
    // The network has to be switched first, because focusNode is told the node and not the network
    // it is in.
    if (!isActive) setActiveNetwork(networkId);
    focusNode(node.id);
  };
  const open = () => {
    useModelStore.getState().goToNode(networkId, node.id);
    focusCanvas();
  };
  return (
    <div
      role="treeitem"
      tabIndex={0}
      aria-label={[spokenNameWithId(node), ...roles].join(', ')}
      aria-level={level}
      aria-selected={isSelected}
      className={mergeClasses(styles.row, styles.node, isSelected && styles.selected)}
      onClick={select}
      onDoubleClick={open}
      onKeyDown={onRowKeys({ Enter: open, ' ': () => select() })}
    >
      <TruncationTooltip content={nameWithId(node)}>
        <span className={styles.name}>
          <NodeNameWithId name={node.name} id={node.id} fontSize={12} />
        </span>
      </TruncationTooltip>
      {roles.map((role) => (
        <RoleTag key={role} role={role} />
      ))}
    </div>
  );
});
