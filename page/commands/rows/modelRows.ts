/*
 * Turns a snapshot of conditions into the flat command list of the Model tab, by joining rows
 * built here with those of the sibling row modules. The snapshot settles what is enabled and how a
 * row reads at the moment the list is built. The callbacks written here ask the store again when
 * they run, so they act on the selection of that moment and not on the one the list was built
 * from. Commands that work on the map or open something over it bring the model workspace to the
 * front first.
 */
import {
  AddSquareRegular,
  ArrowCollapseAllRegular,
  ArrowExpandAllRegular,
  ArrowImportRegular,
  ArrowRepeatAllRegular,
  ClipboardPasteRegular,
  CopyAddRegular,
  CopyRegular,
  CopySelectRegular,
  CutRegular,
  DeleteRegular,
  EraserRegular,
  FolderAddRegular,
  GridRegular,
  GroupDismissRegular,
  GroupListRegular,
  GroupRegular,
  PlugConnectedRegular,
  ScreenCutRegular,
  TagRegular,
} from '@fluentui/react-icons';
import { pasteNetworks } from '../../canvas/map/mapClipboard';
import { importModelFile } from '../../files/fileActions';
import { shareCopy } from '../../model/clipboard/latestCopy';
import { useModelStore } from '../../model/store/modelStore';
import { chosenNetworks } from '../../model/views/mapCards';
import { showWorkspace } from '../../model/views/workspaceViews';
import { type Command, section } from '../../widgets/commands/command';
import {
  addNetworkToGroup,
  newNetworkGroup,
  ofShownGroup,
  removeNetworkFromGroup,
} from '../actions/groupActions';
import type { CommandConditions } from '../commandConditions';
import { networkKindCommands } from './causalRows';
import { calculationCommands, historyRows, showLeftTab } from './commonRows';
import { modelDiagnosticCommands } from './diagnosticRows';
import { galleryCommands } from './galleryRows';
import { mapCommands } from './mapRows';
import { aboutCommands, noteCommands } from './noteRows';
import { settingsCommands } from './settingsRows';

/**
 * Holds the getter and not a state: every store() call returns the state as it is then. Keeping
 * its result across a change would leave a callback with old values.
 */
const store = useModelStore.getState;

/** The commands of the Model tab, and those of the Network tab that stand among them. */
export function modelRows(now: CommandConditions): Command[] {
  // The order of the spreads is the order of the list. 'Create network' is given in two pieces so
  // that the gallery commands come between the add commands and the import.
  return [
    ...historyRows('Model', 'model', now),
    ...section('Model', 'Clipboard', clipboardRows(now)),
    ...aboutCommands(),
    ...section('Model', 'Create network', [
      {
        id: 'model.addNetwork',
        label: 'Add network',
        icon: AddSquareRegular,
        enabled: now.idle,
        run: openGalleryAt(),
      },
      {
        id: 'model.addConstruct',
        label: 'Add learning network…',
        icon: AddSquareRegular,
        enabled: now.idle,
        paletteOnly: true,
        run: openGalleryAt('Learn from data'),
      },
      {
        id: 'model.newRegression',
        label: 'Add regression…',
        icon: AddSquareRegular,
        enabled: now.idle,
        paletteOnly: true,
        run: openGalleryAt('Regression'),
      },
    ]),
    ...galleryCommands(now),
    ...section('Model', 'Create network', [
      {
        id: 'model.importModel',
        label: 'Import model',
        icon: ArrowImportRegular,
        enabled: now.idle,
        run: importModelFile,
      },
    ]),
    ...section('Model', 'Define network', networkWindowRows(now)),
    ...networkKindCommands(now),
    ...calculationCommands('Model', 'model', now),
    ...modelDiagnosticCommands(now),
    ...section('Model', 'Model groups', groupRows(now)),
    ...section('Model', 'Explorer', [
      {
        id: 'model.showGroups',
        label: 'Show model groups',
        icon: GroupRegular,
        run: () => showLeftTab('groups'),
      },
      {
        id: 'model.showResults',
        label: 'Show model status',
        icon: GridRegular,
        run: () => showLeftTab('status'),
      },
    ]),
    ...mapCommands(now),
    ...noteCommands(now),
    ...settingsCommands(now),
  ];
}

/**
 * Takes the family first and hands back the callback, so writing openGalleryAt() in the list above
 * opens nothing yet. Being a const, it exists only once this module has been evaluated; modelRows
 * must not be called before that.
 */
const openGalleryAt = (family?: string) => () => {
  showWorkspace('model');
  store().openGallery(family);
};

function clipboardRows(now: CommandConditions) {
  // A selected group switches the network commands off, even though a network may be active at the
  // same time.
  const isNetwork = now.hasNetwork && !now.isGroupSelected;
  // Copying needs only isNetwork and so stays available while the model is busy. What alters the
  // model waits for idle as well.
  const mayChange = now.idle && isNetwork;
  // Where only the model itself is selected, the user has not said which network is to go.
  const mayRemove = mayChange && now.networks > 0;
  // Looked up when the command runs. An empty choice falls back to the active network alone: copy
  // and duplicate can be enabled while now.networks is 0, and then take that one. Cut, roll up and
  // delete need a count above 0 through mayRemove.
  const chosen = () => {
    const networks = chosenNetworks(store());
    return networks.length ? networks : [store().activeNetworkId];
  };
  return [
    {
      id: 'model.copyNetwork',
      label: 'Copy network',
      icon: CopyRegular,
      enabled: isNetwork,
      run: () => shareCopy(store().copyNetworks(chosen())),
    },
    {
      id: 'model.cutNetwork',
      label: 'Cut network',
      icon: CutRegular,
      enabled: mayRemove,
      run: () => store().cutNetworks(chosen()),
    },
    {
      id: 'model.pasteNetwork',
      label: 'Paste network',
      icon: ClipboardPasteRegular,
      enabled: now.idle,
      // The workspace is switched before pasting, and the result of the paste is returned so that
      // the caller of run gets it.
      run() {
        showWorkspace('model');
        return pasteNetworks();
      },
    },
    {
      id: 'model.duplicateNetwork',
      label: 'Duplicate network',
      icon: CopyAddRegular,
      enabled: mayChange,
      run: () => store().duplicateNetworks(chosen()),
    },
    {
      id: 'model.rollUp',
      label: 'Roll up into a dynamic network…',
      icon: ArrowRepeatAllRegular,
      enabled: mayRemove && now.canRollUp,
      paletteOnly: true,
      run: () => store().openRollUp(chosen()),
    },
    {
      id: 'model.deleteNetwork',
      label: 'Delete network',
      icon: DeleteRegular,
      enabled: mayRemove,
      danger: true,
      run: () => store().deleteNetworks(chosen()),
    },
  ];
}

function groupRows(now: CommandConditions) {
  // Copy and cut also apply when a network inside a group is selected, and not just the group
  // itself. Collapsing is stricter: it needs the group to be selected, since it reads
  // selectedGroupId.
  const isGroup = now.isGroupSelected || now.isGrouped;
  return [
    {
      id: 'model.newNetGroup',
      label: 'New group',
      icon: FolderAddRegular,
      enabled: now.idle && now.hasNetwork,
      run: newNetworkGroup,
    },
    {
      id: 'model.addNetToGroup',
      label: 'Add to group',
      icon: GroupRegular,
      enabled: now.idle && now.hasNetwork && now.hasOtherGroup,
      run: addNetworkToGroup,
    },
    {
      id: 'model.removeNetFromGroup',
      label: 'Remove from group',
      icon: GroupDismissRegular,
      enabled: now.idle && now.isGrouped,
      run: removeNetworkFromGroup,
    },
    {
      id: 'model.copyGroup',
      label: 'Copy group',
      icon: CopySelectRegular,
      enabled: isGroup,
      run: ofShownGroup((id) => shareCopy(store().copyGroup(id))),
    },
    {
      id: 'model.cutGroup',
      label: 'Cut group',
      icon: ScreenCutRegular,
      enabled: now.idle && isGroup,
      run: ofShownGroup((id) => store().cutGroup(id)),
    },
    {
      id: 'model.toggleSelectedGroup',
      label: now.isGroupCollapsed ? 'Expand group' : 'Collapse group',
      icon: now.isGroupCollapsed ? ArrowExpandAllRegular : ArrowCollapseAllRegular,
      enabled: now.idle && now.isGroupSelected,
      // The non-null assertion rests on isGroupSelected in the enabled test. The new state is the
      // opposite of what the snapshot saw: with isGroupCollapsed true the label says 'Expand
      // group' and false is passed here.
      run: () => store().setGroupCollapsed(store().selectedGroupId!, !now.isGroupCollapsed),
    },
    {
      id: 'model.collapseGroups',
      label: 'Collapse all groups',
      icon: ArrowCollapseAllRegular,
      enabled: now.idle && now.hasGroups,
      run: () => collapseGroups(true),
    },
    {
      id: 'model.expandGroups',
      label: 'Expand all groups',
      icon: ArrowExpandAllRegular,
      enabled: now.idle && now.hasGroups,
      run: () => collapseGroups(false),
    },
    {
      id: 'model.clearGroups',
      label: 'Clear all network groups',
      icon: EraserRegular,
      enabled: now.idle && now.hasGroups,
      danger: true,
      run: () => store().clearGroups(),
    },
    {
      id: 'model.groupNetworks',
      label: 'Group networks',
      icon: GroupListRegular,
      enabled: now.idle,
      run() {
        showWorkspace('model');
        store().setGroupDialogOpen(true);
      },
    },
  ];
}

/**
 * Puts all groups in the same state, whatever state each had, and hands the changes over to be
 * squashed for undo.
 */
function collapseGroups(collapsed: boolean) {
  // The model and its past are taken before the loop because each setGroupCollapsed may move the
  // store on. Reading them afterwards would lose the starting point that squashUndoSince is given.
  const { model, past, setGroupCollapsed, squashUndoSince } = store();
  for (const { id } of model.groups ?? []) setGroupCollapsed(id, collapsed);
  // Has to follow the loop: with three groups, three calls lie between the captured model and this
  // line, and they are to be undone together. A model without groups skips the loop and still gets
  // here.
  squashUndoSince(model, past);
  showWorkspace('model');
}

/** Each opens the window of a card of the active network. */
function networkWindowRows(now: CommandConditions) {
  // Builds one row per card, so both share the same condition. Unlike copying, opening these
  // windows also requires now.building.
  const windowRow = (id: string, label: string, card: string, icon: Command['icon']) => ({
    id,
    label,
    icon,
    enabled: now.hasNetwork && !now.isGroupSelected && now.building,
    run() {
      showWorkspace('model');
      store().openModelPopup(card);
    },
  });
  return [
    windowRow('model.netCard', 'Network properties', 'network', TagRegular),
    windowRow('model.netConnections', 'Connections', 'connections', PlugConnectedRegular),
  ];
}
