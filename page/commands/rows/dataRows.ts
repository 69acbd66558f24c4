/*
 * Assembles the commands of the Data tab from small builders, one for each section, together with
 * the shared history, calculation and validation rows. The builders turn conditions into enabled
 * and checked flags. Most handlers first bring the fitting view forward and then act, so that the
 * user sees the result. Two small wrappers, ofActiveCase and opening, hold that order for the case
 * rows and the particle dialogs.
 */
import {
  AddRegular,
  ArchiveRegular,
  ArrowDownloadRegular,
  ArrowExportRegular,
  ArrowUploadRegular,
  ColorRegular,
  CopyAddRegular,
  DataBarVerticalRegular,
  DeleteRegular,
  DocumentArrowDownRegular,
  DocumentTableRegular,
  EraserRegular,
  FolderAddRegular,
  FolderOpenRegular,
  GroupDismissRegular,
  GroupRegular,
  GroupReturnRegular,
  LibraryRegular,
  RenameRegular,
  SettingsRegular,
  TableMultipleRegular,
  TableRegular,
} from '@fluentui/react-icons';
import {
  useExportParticlesDialog,
  useParticleSetsDialog,
  useSaveParticleSetDialog,
} from '../../calculation/particleSets/particleDialogStores';
import { exportCases, exportCaseTemplate, importCasesWithNotice } from '../../data/cases/caseGridActions';
import { openDataFile } from '../../files/openDataFile';
import { useModelStore } from '../../model/store/modelStore';
import { openLibrary } from '../../model/views/libraryBrowserStore';
import { showWorkspace } from '../../model/views/workspaceViews';
import { type Command, type CommandRow, section } from '../../widgets/commands/command';
import { renameCase, showCases, showDataSets, showResults } from '../actions/caseActions';
import {
  addNodeToGroup,
  deleteNodeGroup,
  newNodeGroup,
  recolourNodeGroup,
  removeNodeFromGroup,
  renameNodeGroup,
  ungroupNodes,
} from '../actions/groupActions';
import type { CommandConditions } from '../commandConditions';
import { calculationCommands, historyRows } from './commonRows';
import { dataDiagnosticCommands } from './diagnosticRows';

const store = useModelStore.getState;

/** The commands of the Data tab. */
export function dataRows(now: CommandConditions): Command[] {
  // historyRows, calculationCommands and dataDiagnosticCommands return finished sections and are
  // spread as they are. The local builders return bare rows, which section() has to place in a
  // group first.
  return [
    ...section('Data', 'Cases', caseRows(now)),
    ...section('Data', 'Data sets', dataSetRows(now)),
    ...historyRows('Data', 'data', now),
    ...section('Data', 'View', viewRows(now)),
    ...calculationCommands('Data', 'data', now),
    ...dataDiagnosticCommands(now),
    ...section('Data', 'Groups', nodeGroupRows(now)),
    ...section('Data', 'Generated network', [
      {
        id: 'data.editLearningModel',
        label: 'Network settings',
        icon: SettingsRegular,
        enabled: now.idle && !!now.constructOfNodes,
        run() {
          // The construct is the one found when the row was built; it is not looked up again. The
          // row is disabled when there was none.
          store().openConstructDialog(now.constructOfNodes);
          showWorkspace('data');
        },
      },
    ]),
    ...section('Data', 'Particles', particleRows()),
  ];
}

/**
 * `cases` is a count: at 1 the delete row is disabled, at 2 it is enabled, so this command does
 * not remove the last case.
 */
function caseRows({ idle, cases }: CommandConditions) {
  // Wraps an action on a case into a handler. The cases are shown first and the active id is read
  // after that, at the time of the click. Reading it while building the rows would tie them to a
  // case that may no longer be the active one.
  const ofActiveCase = (act: (caseId: string) => unknown) => () => {
    showCases();
    act(store().activeCaseId);
  };
  // Clone, clear and delete receive the id from the wrapper. A new case needs none and ignores it,
  // but still goes through the wrapper so that the cases come into view. Renaming is passed
  // directly, without the wrapper.
  return [
    {
      id: 'data.newCase',
      label: 'New empty case',
      icon: AddRegular,
      enabled: idle,
      run: ofActiveCase(() => store().addCase()),
    },
    {
      id: 'data.duplicateCase',
      label: 'Duplicate case (with its observations)',
      icon: CopyAddRegular,
      enabled: idle,
      run: ofActiveCase((id) => store().cloneCase(id)),
    },
    { id: 'data.renameCase', label: 'Rename case', icon: RenameRegular, enabled: idle, run: renameCase },
    {
      id: 'data.clearCase',
      label: 'Clear all observations',
      icon: EraserRegular,
      enabled: idle,
      run: ofActiveCase((id) => store().clearCase(id)),
    },
    {
      id: 'data.deleteCase',
      label: 'Delete case',
      icon: DeleteRegular,
      enabled: idle && cases > 1,
      danger: true,
      run: ofActiveCase((id) => store().deleteCase(id)),
    },
    {
      id: 'file.importCases',
      label: 'Import cases from CSV',
      icon: ArrowUploadRegular,
      run: ofActiveCase(importCasesWithNotice),
    },
    {
      id: 'file.exportCases',
      label: 'Export cases to CSV',
      icon: ArrowDownloadRegular,
      run: ofActiveCase(exportCases),
    },
    {
      id: 'file.exportCaseTemplate',
      label: 'Export case to desktop template',
      icon: DocumentArrowDownRegular,
      run: ofActiveCase(exportCaseTemplate),
    },
  ];
}

/**
 * The data sets row is checked only when both values agree. In 'results' mode it stays unchecked,
 * even if dataSide is still 'dataSets'.
 */
function dataSetRows({ dataSide, dataTableMode }: CommandConditions): CommandRow[] {
  return [
    {
      id: 'data.showDataSets',
      label: 'Data sets',
      icon: TableMultipleRegular,
      checked: dataTableMode === 'data' && dataSide === 'dataSets',
      run: showDataSets,
    },
    {
      id: 'data.openDataFile',
      label: 'Open data file',
      icon: DocumentTableRegular,
      ribbonOnly: true,
      run: openDataFile,
    },
    {
      id: 'data.library',
      label: 'Model and Data Library',
      icon: LibraryRegular,
      ribbonOnly: true,
      // The argument makes this differ from the File tab's entry of the same label, which calls
      // openLibrary with none.
      run: () => openLibrary('dataSet'),
    },
  ];
}

/**
 * Both checks compare the same value, so at most one of these two rows is checked at a time.
 */
function viewRows({ dataTableMode }: CommandConditions): CommandRow[] {
  return [
    {
      id: 'data.showData',
      label: 'Show observations',
      icon: TableRegular,
      checked: dataTableMode === 'data',
      run: showCases,
    },
    {
      id: 'data.showResults',
      label: 'Show results',
      icon: DataBarVerticalRegular,
      checked: dataTableMode === 'results',
      run: showResults,
    },
  ];
}

/**
 * Three different conditions apply besides idle: a new group needs a node, adding needs another
 * group to add to, and the rest need a node that is already in a group.
 */
function nodeGroupRows({ idle, hasNode, isNodeGrouped, hasOtherNodeGroup }: CommandConditions) {
  // Spread into each row that works on an existing group, so their condition is changed in one
  // place. For an idle page with an ungrouped node, all of them are disabled while "New node
  // group" stays enabled.
  const ofGroup = { enabled: idle && isNodeGrouped };
  return [
    {
      id: 'data.newNodeGroup',
      label: 'New node group',
      icon: FolderAddRegular,
      enabled: idle && hasNode,
      run: newNodeGroup,
    },
    {
      id: 'data.addToNodeGroup',
      label: 'Add to group',
      icon: GroupRegular,
      enabled: idle && hasOtherNodeGroup,
      run: addNodeToGroup,
    },
    {
      id: 'data.removeFromNodeGroup',
      label: 'Remove from group',
      icon: GroupDismissRegular,
      ...ofGroup,
      run: removeNodeFromGroup,
    },
    {
      id: 'data.renameNodeGroup',
      label: 'Rename group',
      icon: RenameRegular,
      ...ofGroup,
      run: renameNodeGroup,
    },
    {
      id: 'data.recolourNodeGroup',
      label: 'Group colour',
      icon: ColorRegular,
      ...ofGroup,
      run: recolourNodeGroup,
    },
    {
      id: 'data.ungroupNodeGroup',
      label: 'Ungroup all',
      icon: GroupReturnRegular,
      ...ofGroup,
      run: ungroupNodes,
    },
    {
      id: 'data.deleteNodeGroup',
      label: 'Delete group',
      icon: DeleteRegular,
      ...ofGroup,
      danger: true,
      run: deleteNodeGroup,
    },
  ];
}

/**
 * These rows take no conditions and set no `enabled`; what they open is a dialog, and nothing is
 * exported, saved or loaded by the handler itself.
 */
function particleRows() {
  // The parameter is typed after one of the three dialog stores, so the other two must offer a
  // compatible state with setOpen. A dialog added here has to do the same.
  const opening = (dialog: typeof useExportParticlesDialog) => () => {
    showWorkspace('data');
    // getState reaches the store outside a component's render, where calling it as a hook would
    // break React's rules.
    dialog.getState().setOpen(true);
  };
  return [
    {
      id: 'file.exportParticles',
      label: 'Export particles',
      icon: ArrowExportRegular,
      run: opening(useExportParticlesDialog),
    },
    {
      id: 'file.saveParticleSet',
      label: 'Save particle set',
      icon: ArchiveRegular,
      run: opening(useSaveParticleSetDialog),
    },
    {
      id: 'file.loadParticleSet',
      label: 'Load particles',
      icon: FolderOpenRegular,
      run: opening(useParticleSetsDialog),
    },
  ];
}
