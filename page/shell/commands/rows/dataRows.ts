/*
 * Builds the command list of the Data tab from the conditions of the moment. The conditions only
 * decide which commands are enabled; what a command works on is looked up in the store when it
 * runs. The list therefore has to be built again when conditions change, but a command does not
 * hold on to an outdated case.
 */
import {
  AddRegular,
  ColorRegular,
  CopyAddRegular,
  DeleteRegular,
  EraserRegular,
  FolderAddRegular,
  GroupDismissRegular,
  GroupRegular,
  GroupReturnRegular,
  RenameRegular,
} from '@fluentui/react-icons';
import { useModelStore } from '../../../model/store/modelStore';
import { renameCase, showCases } from '../actions/caseActions';
import {
  addNodeToGroup,
  deleteNodeGroup,
  newNodeGroup,
  recolourNodeGroup,
  removeNodeFromGroup,
  renameNodeGroup,
  ungroupNodes,
} from '../actions/groupActions';
import { type Command, section } from '../command';
import type { CommandConditions } from '../commandConditions';
import { calculationCommands, historyRows } from './commonRows';

/**
 * This is the function and not its result, so each store() call gets the current state.
 */
const store = useModelStore.getState;

/** The commands of the Data tab. */
export function dataRows(now: CommandConditions): Command[] {
  // The order here is the order of the list: history and calculation stand between cases and
  // groups.
  return [
    ...section('Data', 'Cases', caseRows(now)),
    ...historyRows('Data', 'data', now),
    ...calculationCommands('Data', 'data', now),
    ...section('Data', 'Groups', nodeGroupRows(now)),
  ];
}

function caseRows({ idle, cases }: CommandConditions) {
  // Wraps an action so that the cases are shown first and the active one is read only then. If the
  // user goes from case A to case B after the list was built, the command acts on B.
  const ofActiveCase = (act: (caseId: string) => unknown) => () => {
    showCases();
    act(store().activeDataSetId);
  };
  // Renaming goes straight to its own action, without the wrapper. Deleting needs more than one
  // case: with two it is enabled, with one it is not, so this command cannot take the last case
  // away.
  return [
    {
      id: 'data.newCase',
      label: 'New empty case',
      icon: AddRegular,
      enabled: idle,
      run: ofActiveCase(() => store().addDataSet()),
    },
    {
      id: 'data.duplicateCase',
      label: 'Duplicate case (with its observations)',
      icon: CopyAddRegular,
      enabled: idle,
      run: ofActiveCase((id) => store().cloneDataSet(id)),
    },
    { id: 'data.renameCase', label: 'Rename case', icon: RenameRegular, enabled: idle, run: renameCase },
    {
      id: 'data.clearCase',
      label: 'Clear all observations',
      icon: EraserRegular,
      enabled: idle,
      run: ofActiveCase((id) => store().clearDataSet(id)),
    },
    {
      id: 'data.deleteCase',
      label: 'Delete case',
      icon: DeleteRegular,
      enabled: idle && cases > 1,
      danger: true,
      run: ofActiveCase((id) => store().deleteDataSet(id)),
    },
  ];
}

function nodeGroupRows({ idle, hasNode, isNodeGrouped, hasOtherNodeGroup }: CommandConditions) {
  // Shared by the commands that need the node to be in a group already.
  const ofGroup = { enabled: idle && isNodeGrouped };
  // A new group needs only a node, and adding needs another group to add to. The remaining
  // commands all spread ofGroup.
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
