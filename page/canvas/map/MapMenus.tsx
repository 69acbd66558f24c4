/*
 * Draws the context menu of the map, with contents that depend on what was asked for: chosen
 * cards, a collapsed group or an empty place. What is drawn comes in as a prop, while items fetch
 * the store's state at the moment they are pressed. Copying, cutting and selecting go through the
 * flow that holds the drawn cards; changes to the model go through store actions. Cutting,
 * deleting, pasting and adding are offered in build mode only.
 */
import { MenuDivider, MenuItem } from '@fluentui/react-components';
import {
  AddSquareRegular,
  AlertRegular,
  ArrowExpandAllRegular,
  ArrowRepeatAllRegular,
  BranchRegular,
  ClipboardPasteRegular,
  CopyAddRegular,
  CopyRegular,
  CutRegular,
  DeleteRegular,
  FolderAddRegular,
  GroupDismissRegular,
  ImageAddRegular,
  ImageCopyRegular,
  NoteAddRegular,
  NoteRegular,
  OpenRegular,
  PinRegular,
  PlayFilled,
  SelectAllOnRegular,
} from '@fluentui/react-icons';
import type { Position } from '../../../common/document/documentTypes';
import { newUuid } from '../../../common/document/ids';
import { counted } from '../../../common/text/countTexts';
import {
  calculationTargetNetworks,
  networkScopeLabel,
  type TargetRequest,
} from '../../calculation/architecture/calculationTargets';
import { useCalculateWithAncestors } from '../../calculation/run/calculateWithAncestors';
import { ContextMenuFrame } from '../../kit/controls/ContextMenuFrame';
import { SubMenu } from '../../kit/controls/SubMenu';
import { networkNeedsCalc } from '../../model/cases/caseCalcStatus';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { looksWrittenOut } from '../../model/dynamic/rollUpRules';
import { crossNetworkPassesValues } from '../../model/links/linkStatistics';
import { isBuildMode } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';
import { groupRef } from '../../model/views/mapCards';
import { readClipboardPicture } from '../../widgets/notes/modelPictures';
import { noteToWrite } from '../../widgets/notes/noteToWrite';
import { NETWORK_RELATIONS } from '../controls/relations';
import { seenArea, toolAreas } from '../controls/toolAreas';
import { placeOfNote } from '../layout/boxPlacement';
import { selectOnly } from '../network/flowElements';
import {
  type ChosenNetworks,
  copyNetworks,
  copySelectionAsPicture,
  cutNetworks,
  duplicateNetworks,
  networksOfCards,
  pasteNetworks,
  selectedCards,
} from './mapClipboard';
import { boxOfNode, type MapFlow, mapNodes, useMapFlow } from './mapFlow';
import { traceNetworks } from './mapTrace';
import type { DrawnMap } from './useMapProjection';

/** What a context menu was asked for: some cards, a collapsed group, or a place on the empty map. */
export type MapMenuRequest = { x: number; y: number } & (
  | { cards: string[] }
  | { groupId: string }
  | { at: Position }
);

/**
 * Generic in the request, so that each menu below declares just the shape it handles while the
 * drawn map and the closing callback stay common to them.
 */
interface MapMenuProps<Request> {
  request: Request;
  drawn: DrawnMap;
  onClose(): void;
}

/**
 * The three shapes are told apart by the key they carry, and the same test narrows the type for
 * the menu it renders. The drawn map and onClose are passed on as they came.
 */
export function MapMenus({ request, ...props }: MapMenuProps<MapMenuRequest>) {
  const { x, y } = request;
  return (
    <ContextMenuFrame x={x} y={y} name="Map actions" onClose={props.onClose}>
      {'cards' in request && <NetworkMenu {...props} request={request} />}
      {'groupId' in request && <GroupMenu {...props} request={request} />}
      {'at' in request && <MapPaneMenu {...props} request={request} />}
    </ContextMenuFrame>
  );
}

/**
 * A plain function, not a hook: it reads the current state without subscribing, so it belongs in
 * event handlers and not in values that are rendered.
 */
const store = useModelStore.getState;
const useIsBuilding = () => useModelStore((state) => isBuildMode(state.usageMode));

/**
 * The cards can be networks as well as collapsed groups. networksOfCards sorts them into groups,
 * loose networks and the list of all networks; deleting, duplicating and grouping work on that
 * list, copying and cutting on the sorted choice.
 */
function NetworkMenu({ request: { cards }, drawn }: MapMenuProps<{ cards: string[] }>) {
  const flow = useMapFlow();
  const isBuilding = useIsBuilding();
  const chosen = networksOfCards(drawn.model, cards);
  const { all } = chosen;
  const [first] = cards;
  // One collapsed group is a single card too but does not count here, since tracing, opening and
  // notes below take the card's id for that of a network.
  const isSingle = cards.length === 1 && !chosen.groups.length;
  // Three networks give " 3 networks" and the item reads "Delete 3 networks"; for one network it
  // is empty and the item reads "Delete".
  const many = all.length === 1 ? '' : ` ${all.length} networks`;
  // The first group that has at least one of the chosen networks as a member. It decides whether
  // removal is offered and is the group that the removal names.
  const group = drawn.model.groups?.find(({ members }) => members.some((id) => all.includes(id)));
  return (
    <>
      {isSingle && <TraceMenu card={first} drawn={drawn} />}
      {isBuilding && (
        <>
          {isSingle && <MenuDivider />}
          <MenuItem icon={<CopyRegular />} onClick={() => copyNetworks(flow, chosen)}>
            Copy{isSingle ? '' : chosenWords(chosen)}
          </MenuItem>
          <MenuItem icon={<ImageCopyRegular />} onClick={() => copySelectionAsPicture(flow)}>
            Copy as image (PNG)
          </MenuItem>
          <MenuItem icon={<CutRegular />} onClick={() => cutNetworks(flow, chosen)}>
            Cut{isSingle ? '' : chosenWords(chosen)}
          </MenuItem>
          <MenuItem icon={<CopyAddRegular />} onClick={() => duplicateNetworks(flow, all)}>
            Duplicate{many}
          </MenuItem>
          {looksWrittenOut(drawn.model, all) && (
            <MenuItem icon={<ArrowRepeatAllRegular />} onClick={() => store().openRollUp(all)}>
              Roll up{many && `${many} (one per step)`} into a dynamic network…
            </MenuItem>
          )}
          <MenuItem data-danger="" icon={<DeleteRegular />} onClick={() => store().deleteNetworks(all)}>
            Delete{many}
          </MenuItem>
          <MenuDivider />
          <MenuItem icon={<FolderAddRegular />} onClick={() => store().createGroup(undefined, all)}>
            New group from selection…
          </MenuItem>
          {group && (
            <MenuItem icon={<GroupDismissRegular />} onClick={() => store().removeFromGroup(group.id, all)}>
              Remove from group
            </MenuItem>
          )}
        </>
      )}
      {isSingle && (
        <>
          <CalculateItem drawn={drawn} scope={{ networkIds: cards }} />
          <MenuDivider />
          <MenuItem icon={<OpenRegular />} onClick={() => openNetwork(first)}>
            Open network
          </MenuItem>
          <MenuItem
            icon={<NoteRegular />}
            onClick={() => store().openNotes({ kind: 'network', networkId: first })}
          >
            Notes…
          </MenuItem>
          {isBuilding && (
            <MenuItem icon={<PinRegular />} onClick={() => pinNote(flow, first)}>
              Pin note to canvas
            </MenuItem>
          )}
        </>
      )}
    </>
  );
}

/** " 2 groups + 1 network". */
function chosenWords({ groups, loose }: ChosenNetworks) {
  // A length of 0 stays in the list as 0 and is filtered out below, so three loose networks
  // without a group give " 3 networks" with no "+".
  const parts = [
    groups.length && counted(groups.length, 'group'),
    loose.length && counted(loose.length, 'network'),
  ];
  // Starts with a space because it is set directly after "Copy" or "Cut".
  return ` ${parts.filter(Boolean).join(' + ')}`;
}

function openNetwork(networkId: string) {
  // The network is made active before the workspace changes, so that the workspace opens with it
  // and not with the one that was active before.
  store().setActiveNetwork(networkId);
  store().setWorkspace('network');
}

/**
 * Only what all new notes share; the callers spread it and add a linked network or a picture. The
 * fresh id keeps notes apart when several are made at the same place.
 */
const newNote = (position: Position) => ({ id: `note-${newUuid()}`, position });

/** Shows the notes of a network above its card. */
function pinNote(flow: MapFlow, networkId: string) {
  // The boxes serve twice, to find the card and as obstacles for the note. The card must be among
  // them, or reading its position throws; the item is offered for a single network card only,
  // whose id is also the network's.
  const boxes = mapNodes(flow);
  const { x, y } = boxes.find(({ id }) => id === networkId)!.position;
  const others = [...boxes.map(boxOfNode), ...toolAreas(flow)];
  const text = networkById(store().model, networkId)?.description;
  // The wish is 70 units above the top of the card, as y grows downwards: a card at y 200 asks for
  // a note at y 130. The text, the other boxes, the tool areas and the seen part of the map are
  // handed over to settle the final place.
  const position = placeOfNote({ x, y: y - 70 }, text, others, seenArea(flow));
  // The note is stored with the id of its network and without a copy of the text.
  store().addModelAnnotation({ ...newNote(position), linkedNetworkId: networkId });
}

/**
 * The card is either the id of a network or the reference of a group. Both are traced along the
 * links of the collapsed drawing, in which a group stands as one card.
 */
function TraceMenu({ card, drawn }: { card: string; drawn: DrawnMap }) {
  return (
    <SubMenu label="Trace" icon={<BranchRegular />}>
      {NETWORK_RELATIONS.map(({ relation, label }) => (
        <MenuItem key={relation} onClick={() => traceNetworks(card, relation, drawn.collapsed.links)}>
          {label}
        </MenuItem>
      ))}
    </SubMenu>
  );
}

/** Only where networks read the values of others; else one calculation covers them all. */
function CalculateItem({ drawn: { model }, scope }: { drawn: DrawnMap; scope: TargetRequest }) {
  // Subscribed to because the check below depends on it as well as on the model, so the item comes
  // and goes when it changes.
  const particle = useModelStore((state) => state.particle);
  const calculate = useCalculateWithAncestors();
  // The way out comes after both hooks, as React needs the same hooks to run in each render. It
  // takes the divider along, so no lone line is left in the menu.
  if (!crossNetworkPassesValues(model, particle)) return null;
  // In the menu of a group this item comes first and needs its line below; in that of a network it
  // follows other items and needs the line above.
  const isGroup = 'groupId' in scope;
  // The targets are worked out at the press and not while drawing. When there are none, nothing is
  // started; otherwise the label is made from the same targets that are calculated.
  const run = () => {
    const targets = calculationTargetNetworks(model, scope);
    if (targets.length) calculate(targets, networkScopeLabel(model, scope, targets));
  };
  return (
    <>
      {!isGroup && <MenuDivider />}
      <MenuItem icon={<PlayFilled />} onClick={run}>
        Calculate with ancestors
      </MenuItem>
      {isGroup && <MenuDivider />}
    </>
  );
}

function GroupMenu({ request: { groupId }, drawn }: MapMenuProps<{ groupId: string }>) {
  const flow = useMapFlow();
  const isBuilding = useIsBuilding();
  // Tracing and copying work on cards, the store's actions on groups, so both ids are needed: the
  // reference for the former, groupId for the latter.
  const card = groupRef(groupId);
  const chosen = networksOfCards(drawn.model, [card]);
  return (
    <>
      {isBuilding && <CalculateItem drawn={drawn} scope={{ groupId }} />}
      <TraceMenu card={card} drawn={drawn} />
      <MenuDivider />
      <MenuItem icon={<CopyRegular />} onClick={() => copyNetworks(flow, chosen)}>
        Copy group
      </MenuItem>
      {isBuilding && (
        <MenuItem icon={<CutRegular />} onClick={() => cutNetworks(flow, chosen)}>
          Cut group
        </MenuItem>
      )}
      <MenuDivider />
      <MenuItem icon={<ArrowExpandAllRegular />} onClick={() => store().setGroupCollapsed(groupId, false)}>
        Expand group
      </MenuItem>
      {isBuilding && (
        <>
          <MenuDivider />
          <MenuItem data-danger="" icon={<DeleteRegular />} onClick={() => store().deleteGroup(groupId)}>
            Delete group (keep networks)
          </MenuItem>
        </>
      )}
    </>
  );
}

/**
 * The place that was clicked is where pasted networks, a pasted picture and a new note go; the
 * other items concern the whole model and ignore it.
 */
function MapPaneMenu({ request: { at }, drawn: { model } }: MapMenuProps<{ at: Position }>) {
  const flow = useMapFlow();
  const isBuilding = useIsBuilding();
  // Combines the model that is drawn with the active case of the store. The search stops at the
  // first network that needs calculating, and since the result is a boolean, the menu is drawn
  // again only when it flips.
  const needsCalc = useModelStore(({ activeCaseId }) => {
    const shown = caseById(model, activeCaseId);
    return model.networks.some((network) => networkNeedsCalc(network, shown));
  });
  return (
    <>
      {isBuilding && (
        <>
          <MenuItem icon={<AddSquareRegular />} onClick={() => store().openGallery()}>
            Add network…
          </MenuItem>
          <MenuItem icon={<ClipboardPasteRegular />} onClick={() => pasteNetworks(at)}>
            Paste here
          </MenuItem>
          <MenuItem icon={<ImageAddRegular />} onClick={() => pastePicture(at)}>
            Paste image here
          </MenuItem>
          <MenuDivider />
        </>
      )}
      <MenuItem
        icon={<SelectAllOnRegular />}
        onClick={() => {
          // Notes are selected on the map alone.
          selectOnly(
            flow,
            mapNodes(flow).map(({ id }) => id),
          );
          // Read back from the flow, so it has to come after selectOnly; before it, the store
          // would be given the previous selection.
          store().setSelectedCards(selectedCards(flow));
        }}
      >
        Select all
      </MenuItem>
      {needsCalc && (
        <MenuItem icon={<AlertRegular />} onClick={() => store().highlightNetworksNeedingCalc()}>
          Highlight BNs needing recalculation
        </MenuItem>
      )}
      <MenuDivider />
      <MenuItem icon={<NoteRegular />} onClick={() => store().openNotes({ kind: 'model' })}>
        Model notes…
      </MenuItem>
      {isBuilding && (
        <MenuItem icon={<NoteAddRegular />} onClick={() => store().addModelAnnotation(noteToWrite(at))}>
          Add note here
        </MenuItem>
      )}
    </>
  );
}

/**
 * The clipboard answers later, so the store is asked only after the wait and the picture is added
 * to the model as it is by then. Without a picture the user gets a notice and the model is left as
 * it was.
 */
async function pastePicture(at: Position) {
  const picture = await readClipboardPicture();
  if (picture) store().addModelAnnotation({ ...newNote(at), image: picture.src, width: picture.width });
  else
    store().showNotice(
      'No image to paste',
      'The clipboard doesn’t contain an image — copy a picture (or use Copy as image) first.',
    );
}
