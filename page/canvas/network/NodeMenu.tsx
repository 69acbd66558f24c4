/*
 * Builds the context menu of a node out of small sections, many of which return nothing where they
 * don't apply. The request carries the pointer position, the node under it and the ids to act on;
 * the menu finds the node in the active network and hands one bundle of props to the sections.
 * Commands go mainly to the model store, whose state is fetched at render or at the click, and the
 * edit gates decide which structural commands appear. Sections about a single node are left out
 * when several are chosen, and the pair section wants exactly two.
 */
import { MenuDivider, MenuItem } from '@fluentui/react-components';
import {
  ArrowRightRegular,
  BracesVariableRegular,
  BranchRegular,
  ClipboardPasteRegular,
  ColorRegular,
  CopyAddRegular,
  CopyRegular,
  CutRegular,
  DataAreaRegular,
  DeleteRegular,
  EyeOffRegular,
  EyeRegular,
  GroupRegular,
  ImageCopyRegular,
  NoteAddRegular,
  NoteRegular,
  QuestionCircleRegular,
  SquareRegular,
} from '@fluentui/react-icons';
import type { Network, Node, Position } from '../../../common/document/documentTypes';
import { newUuid } from '../../../common/document/ids';
import { isContinuousNode, isSummaryNode } from '../../../common/document/nodePredicates';
import { isSteppedNetwork } from '../../engine/planning/plannedNetworks';
import { ContextMenuFrame } from '../../kit/controls/ContextMenuFrame';
import { SubMenu } from '../../kit/controls/SubMenu';
import { networkById } from '../../model/document/modelLookUps';
import { isGeneratedNetwork } from '../../model/networks/generatedNetworks';
import { nodeGroupsOfNetwork } from '../../model/networks/groups';
import { useModelStore } from '../../model/store/modelStore';
import { crossLinksOfNode } from '../../rules/links/linkWords';
import { type CardView, cardView } from '../cards/nodeCardStyle';
import { NODE_RELATIONS } from '../controls/relations';
import { seenArea, toolAreas } from '../controls/toolAreas';
import type { CanvasPictures } from '../export/useCanvasPictures';
import { placeOfNote } from '../layout/boxPlacement';
import { InterventionMenu, ObserveMenu } from './CaseFindingMenus';
import { CausalTargetPicker } from './CausalTargetPicker';
import { hasCommonCause, showIdentifiability } from './causalActions';
import { flowNodes, useFlowStore } from './flowElements';
import { influenceNote, isInfluenceShown, toggleInfluence } from './influenceOverlay';
import { NodeColourMenu } from './NodeColourMenu';
import { pasteCopiedNodes } from './nodeClipboard';
import { boxOf } from './useCanvasSelection';
import { useEditGates } from './useEditGates';

/**
 * The frame is placed by x and y, while flow goes to the commands that put something on the
 * canvas, such as pasting or pinning a note.
 */
export interface NodeMenuRequest {
  x: number;
  y: number;
  /** The same point on the canvas. */
  flow: Position;
  /** The node under the pointer, and all that the menu acts on. */
  nodeId: string;
  ids: string[];
}

/** A node that is one of several selected ones stands for them all. */
export function menuTargets(selected: string[], nodeId: string): string[] {
  // With a, b and c selected, a request on b returns all three and one on d returns d alone. The
  // selected array itself is handed back, not a copy, so callers shouldn't change it.
  return selected.length > 1 && selected.includes(nodeId) ? selected : [nodeId];
}

/**
 * The pictures are needed by the clipboard section alone; the closing callback also goes to the
 * colour menu.
 */
interface NodeMenuProps extends NodeMenuRequest {
  pictures: CanvasPictures;
  onClose(): void;
}

/** What can be done with a node, or with all selected ones. */
export function NodeMenu({ x, y, onClose, nodeId, ...request }: NodeMenuProps) {
  // Subscribed, unlike most reads here, so the menu follows a change of the active network or of
  // its content while it is open.
  const network = useModelStore(({ model, activeNetworkId }) => networkById(model, activeNetworkId));
  const node = network?.nodes.find(({ id }) => id === nodeId);
  // The node may vanish while the menu is open, for instance when another network becomes active.
  // Nothing is drawn then, and the sections can rely on both values.
  if (!network || !node) return null;
  // What is left in request is ids, flow and pictures. Single follows the number of ids, not the
  // node under the pointer.
  const chosen: ChosenNodes = { ...request, network, node, single: request.ids.length === 1 };
  return (
    <ContextMenuFrame x={x} y={y} name="Node actions" onClose={onClose}>
      <ViewItems {...chosen} />
      {chosen.single && <NodeItems {...chosen} />}
      <PairItems {...chosen} />
      <HideItem {...chosen} />
      {chosen.single && <FindingItems {...chosen} />}
      <ClipboardItems {...chosen} pictures={request.pictures} />
      <LookItems {...chosen} onClose={onClose} />
      <TraceMenu {...chosen} />
      <GroupItems {...chosen} />
      <DeleteItem {...chosen} />
    </ContextMenuFrame>
  );
}

/**
 * Commands for all chosen nodes use ids, those about the node under the pointer use node. The node
 * is taken from this same network object, so the two belong to one state of the model.
 */
interface ChosenNodes {
  ids: string[];
  flow: Position;
  network: Network;
  node: Node;
  /** The menu is for one node alone. */
  single: boolean;
}

/**
 * Gives the state of the moment of the call and subscribes to nothing. A section that reads only
 * through it is redrawn with its parent, not by a change in the store.
 */
const store = useModelStore.getState;

function ViewItems({ ids, node, single }: ChosenNodes) {
  const { showNodeCharts, usageMode } = store();
  // False for several nodes, which equals no view, so none gets the tick. For one node it depends
  // on the general chart setting as well as on the node.
  const shown = single && cardView(node, showNodeCharts);
  const views: { view: CardView; label: string; icon: typeof EyeRegular }[] = [
    { view: 'chart', label: 'Show chart', icon: DataAreaRegular },
    { view: 'data', label: usageMode === 'use' ? 'Observe' : 'Show observations', icon: EyeRegular },
    { view: 'compact', label: 'Name only', icon: SquareRegular },
  ];
  // Icon is renamed with a capital because JSX takes a lower-case tag for an HTML element.
  return views.map(({ view, label, icon: Icon }) => (
    <MenuItem
      key={view}
      icon={<Icon />}
      secondaryContent={view === shown ? '✓' : undefined}
      onClick={() => store().setNodeView(ids, view)}
    >
      {label}
      {!single && ` (${ids.length})`}
    </MenuItem>
  ));
}

/** Windows, links and notes of one node. */
function NodeItems({ network, node, flow }: ChosenNodes) {
  const { canEditStructure } = useEditGates();
  const canvas = useFlowStore();
  const { pinSection, openNotes, addAnnotation } = store();
  // Aims 30 right of and 20 above the pointer, so a click at 100, 100 asks for 130, 80. The final
  // position comes from placeOfNote, which also gets the description, the boxes of the nodes and
  // tools, and the area in view. The link ties the note to this node.
  const pinNote = () =>
    addAnnotation(network.id, {
      id: `note-${newUuid()}`,
      position: placeOfNote(
        { x: flow.x + 30, y: flow.y - 20 },
        node.description,
        [...flowNodes(canvas).map(boxOf), ...toolAreas(canvas)],
        seenArea(canvas),
      ),
      linkedNodeId: node.id,
    });
  return (
    <>
      <MenuItem icon={<DataAreaRegular />} onClick={() => pinSection('chart', node.id)}>
        Chart details
      </MenuItem>
      <OtherEnds network={network} node={node} />
      <MenuItem
        icon={<NoteRegular />}
        onClick={() => openNotes({ kind: 'node', networkId: network.id, nodeId: node.id })}
      >
        Notes
      </MenuItem>
      {canEditStructure && (
        <MenuItem icon={<NoteAddRegular />} onClick={pinNote}>
          Pin note to canvas
        </MenuItem>
      )}
    </>
  );
}

/** Leads to the nodes of other networks that the node feeds or is fed by. */
function OtherEnds({ network, node }: Pick<ChosenNodes, 'network' | 'node'>) {
  const ends = crossLinksOfNode(store().model, network.id, node.id);
  const items = ends.map(({ networkId, nodeId, nodeName, networkName, direction }, i) => {
    const end = `${nodeName} (${networkName})`;
    // Direction "to" means that this node feeds the other one. A lone link reads "Go to fed input
    // — B (Net 2)"; one of several reads "→ B (Net 2)", as the submenu label already says what it
    // is.
    const way = direction === 'to' ? 'Go to fed input' : 'Go to source output';
    const arrow = direction === 'to' ? '→' : '←';
    return (
      <MenuItem key={i} icon={<ArrowRightRegular />} onClick={() => store().goToNode(networkId, nodeId)}>
        {ends.length === 1 ? `${way} — ${end}` : `${arrow} ${end}`}
      </MenuItem>
    );
  });
  // No links draw nothing, and a single one stands directly in the menu without the detour through
  // a submenu.
  if (items.length < 2) return items;
  return (
    <SubMenu label="Go to linked input/output" icon={<ArrowRightRegular />}>
      {items}
    </SubMenu>
  );
}

/** What two nodes of a causal network have to do with each other. */
function PairItems({ ids, network }: ChosenNodes) {
  // Stands before the early return, because React needs the same hooks to run in each render.
  const { canEditStructure } = useEditGates();
  const [first, second] = ids;
  // With any other number of ids, first or second could be undefined or a third node be ignored,
  // so this check comes before both are used.
  if (ids.length !== 2 || network.kind !== 'causal') return null;
  return (
    <>
      {canEditStructure && !hasCommonCause(network, first, second) && (
        <MenuItem icon={<BranchRegular />} onClick={() => store().addConfounder(network.id, first, second)}>
          Add unmeasured common cause
        </MenuItem>
      )}
      <MenuItem icon={<QuestionCircleRegular />} onClick={() => void showIdentifiability(network.id, ids)}>
        Check causal effect (do) identifiability
      </MenuItem>
    </>
  );
}

/**
 * Not offered in the "use" mode. The selection loses just the hidden ids: with a and b selected,
 * hiding d through its own menu leaves both selected.
 */
function HideItem({ ids, single }: ChosenNodes) {
  const { usageMode, hideNodes, selectedNodeIds, setSelectedNodeIds } = store();
  if (usageMode === 'use') return null;
  const hide = () => {
    hideNodes(ids);
    // Nobody is to delete what he does not see.
    setSelectedNodeIds(selectedNodeIds.filter((id) => !ids.includes(id)));
  };
  return (
    <MenuItem icon={<EyeOffRegular />} onClick={hide}>
      Hide {single ? 'node' : `${ids.length} nodes`} (edges pass through)
    </MenuItem>
  );
}

/** Whether one of its states can be chosen in the menu. */
function hasObserveMenu(network: Network, node: Node): boolean {
  // A missing list of states counts as empty and rules the menu out. So does any other failed
  // condition: a discrete node with two states in an ordinary network passes, but the same node
  // marked as an input does not.
  const { states = [], input } = node.configuration;
  return (
    !isContinuousNode(node) &&
    states.length > 0 &&
    !input &&
    !isSteppedNetwork(network) &&
    !isSummaryNode(network, node)
  );
}

/** Constants, observations and do() settings of one node. */
function FindingItems({ node, network }: ChosenNodes) {
  // Without variables the list is empty and the entry for constants is left out.
  const { variables = [] } = node.configuration;
  const isObservable = hasObserveMenu(network, node);
  // Opens the check of identifiability in generated causal networks too, whereas the do() settings
  // are kept from those. As that check is there for each causal network, the divider has an item
  // below it even when nothing can be observed.
  const isCausal = network.kind === 'causal';
  return (
    <>
      {variables.length > 0 && (
        <MenuItem icon={<BracesVariableRegular />} onClick={() => store().pinSection('constants', node.id)}>
          Edit constants
        </MenuItem>
      )}
      {(isObservable || isCausal) && <MenuDivider />}
      {isObservable && <ObserveMenu node={node} network={network} />}
      {isCausal && !isGeneratedNetwork(network) && <InterventionMenu node={node} network={network} />}
      {isCausal && (
        <SubMenu label="Check identifiability of its effect on…" icon={<QuestionCircleRegular />}>
          <CausalTargetPicker networkId={network.id} nodeId={node.id} />
        </SubMenu>
      )}
    </>
  );
}

/**
 * Copying needs only the right to edit the structure, but duplicating, cutting and pasting also
 * need a hand-built network. Pasting further asks for at least one copied node and puts the copies
 * at the point of the click.
 */
function ClipboardItems({ ids, single, flow, pictures }: ChosenNodes & { pictures: CanvasPictures }) {
  const { canEditStructure, isHandBuilt } = useEditGates();
  const { nodeClipboard, duplicateNodes, cutNodes } = store();
  if (!canEditStructure) return null;
  return (
    <>
      <MenuDivider />
      <MenuItem icon={<CopyRegular />} onClick={() => pictures.copyNodes(ids)}>
        Copy{!single && ` ${ids.length} nodes`}
      </MenuItem>
      <MenuItem icon={<ImageCopyRegular />} onClick={() => pictures.copyPicture(ids)}>
        Copy as image (PNG)
      </MenuItem>
      {isHandBuilt && (
        <>
          <MenuItem icon={<CopyAddRegular />} onClick={() => duplicateNodes(ids)}>
            Duplicate
          </MenuItem>
          <MenuItem icon={<CutRegular />} onClick={() => cutNodes(ids)}>
            Cut
          </MenuItem>
        </>
      )}
      {isHandBuilt && !!nodeClipboard?.nodes.length && (
        <MenuItem icon={<ClipboardPasteRegular />} onClick={() => pasteCopiedNodes({ at: flow })}>
          Paste here
        </MenuItem>
      )}
    </>
  );
}

function LookItems({ ids, single, network, node, onClose }: ChosenNodes & { onClose(): void }) {
  const { canEditStructure } = useEditGates();
  if (!canEditStructure) return null;
  // The section is opened by its name, without a node id, so the node is selected first.
  const openCard = () => {
    store().selectNode(node.id);
    store().openFloatingSection('appearance');
  };
  return (
    <>
      <MenuDivider />
      <NodeColourMenu ids={ids} network={network} onClose={onClose} />
      {single && (
        <MenuItem icon={<ColorRegular />} onClick={openCard}>
          Appearance card
        </MenuItem>
      )}
    </>
  );
}

/**
 * Starts from the node under the pointer even when several are chosen. The influence entry has
 * three cases: without a particle it is disabled and reads "Needs TRAVEX", with a note from
 * influenceNote it is disabled too, and otherwise it toggles the overlay and shows a tick while
 * that is on.
 */
function TraceMenu({ node }: ChosenNodes) {
  const { highlightRelatives, highlightDConnected } = store();
  return (
    <>
      <MenuDivider />
      <SubMenu label="Trace" icon={<BranchRegular />}>
        {NODE_RELATIONS.map(({ relation, label }) => (
          <MenuItem key={relation} onClick={() => highlightRelatives(node.id, relation)}>
            {label}
          </MenuItem>
        ))}
        <MenuItem onClick={() => highlightDConnected(node.id)}>Show d-connected (given data)</MenuItem>
        <MenuDivider />
        <MenuItem
          secondaryContent={store().particle ? (isInfluenceShown(store()) ? '✓' : undefined) : 'Needs TRAVEX'}
          disabled={!store().particle || influenceNote(store()) !== null}
          onClick={toggleInfluence}
        >
          Influence overlay (edge strength)
        </MenuItem>
      </SubMenu>
    </>
  );
}

function GroupItems({ ids, network }: ChosenNodes) {
  const { canEditStructure } = useEditGates();
  const { model, addToNodeGroup, removeFromNodeGroup } = store();
  // Without the right to edit, the list is empty, both searches below find nothing and the section
  // disappears.
  const groups = canEditStructure ? nodeGroupsOfNetwork(model, network.id) : [];
  // A group can be joined as long as one chosen node is missing from it: for a and b, a group
  // holding only a is offered, one holding a, b and c is not.
  const open = groups.filter(({ members }) => !ids.every((id) => members.includes(id)));
  // One member among the chosen nodes is enough, and the first such group is taken. A group
  // holding only a thus gets both entries for a and b, and removal passes both ids.
  const holding = groups.find(({ members }) => ids.some((id) => members.includes(id)));
  if (!open.length && !holding) return null;
  return (
    <>
      <MenuDivider />
      {open.map(({ id, label }) => (
        <MenuItem key={id} icon={<GroupRegular />} onClick={() => addToNodeGroup(id, ids)}>
          Add to “{label}”
        </MenuItem>
      ))}
      {holding && (
        <MenuItem icon={<GroupRegular />} onClick={() => removeFromNodeGroup(holding.id, ids)}>
          Remove from group
        </MenuItem>
      )}
    </>
  );
}

function DeleteItem({ ids, single }: ChosenNodes) {
  // Needs the same two gates as duplicating and cutting, and acts on all ids, not just the node
  // under the pointer.
  const { canEditStructure, isHandBuilt } = useEditGates();
  if (!canEditStructure || !isHandBuilt) return null;
  return (
    <>
      <MenuDivider />
      <MenuItem data-danger="" icon={<DeleteRegular />} onClick={() => store().deleteNodes(ids)}>
        Delete{!single && ` ${ids.length} nodes`}
      </MenuItem>
    </>
  );
}
