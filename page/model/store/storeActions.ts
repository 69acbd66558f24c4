import { type AnalysisActions, analysisActions } from '../modelEdits/analysisEdits';
import {
  type CalculationSettingsActions,
  calculationSettingsActions,
} from '../modelEdits/calculationSettings';
import { type CaseActions, caseActions } from '../modelEdits/caseEdits';
import { type DataTableActions, dataTableActions } from '../modelEdits/dataTableEdits';
import { type DynamicNetworkActions, dynamicNetworkActions } from '../modelEdits/dynamicNetworkEdits';
import { type ElicitationActions, elicitationActions } from '../modelEdits/elicitationEdits';
import { type GeneratedNetworkActions, generatedNetworkActions } from '../modelEdits/generatedNetworkEdits';
import { type ImportActions, importActions } from '../modelEdits/importModel';
import {
  type LearningConstructActions,
  learningConstructActions,
} from '../modelEdits/learningConstructEdits';
import { type LearningCopyActions, learningCopyActions } from '../modelEdits/learningCopies';
import { type LoadActions, loadActions } from '../modelEdits/loadModel';
import { type RollUpActions, rollUpActions } from '../modelEdits/rollUpEdits';
import { type StartActions, startActions } from '../modelEdits/startModel';
import { type CrossLinkActions, crossLinkActions } from '../networkEdits/crossNetworkLinks';
import { type FindingActions, findingActions } from '../networkEdits/findings';
import { type GroupActions, groupActions } from '../networkEdits/groupEdits';
import { type NetworkClipboardActions, networkClipboardActions } from '../networkEdits/networkClipboard';
import { type NetworkActions, networkActions } from '../networkEdits/networks';
import { type NodeAppearanceActions, nodeAppearanceActions } from '../networkEdits/nodeAppearance';
import { type NodeConstantActions, nodeConstantActions } from '../networkEdits/nodeConstants';
import { type NodeEditActions, nodeEditActions } from '../networkEdits/nodeEdits';
import { type NodeActions, nodeActions } from '../networkEdits/nodes';
import { type NoteActions, noteActions } from '../networkEdits/notesAndPictures';
import { type ParentLinkActions, parentLinkActions } from '../networkEdits/parentLinks';
import { type TableCellActions, tableCellActions } from '../networkEdits/tableCells';
import { type TableFormActions, tableFormActions } from '../networkEdits/tableForms';
import { type AccountActions, accountActions } from '../views/accountActions';
import { type AppDialogActions, appDialogActions } from '../views/appDialogs';
import { type CalculationOutcomeActions, calculationOutcomeActions } from '../views/calculationOutcome';
import { type CalculationStateActions, calculationStateActions } from '../views/calculationState';
import { type CanvasViewActions, canvasViewActions } from '../views/canvasView';
import { type DialogActions, dialogActions } from '../views/dialogs';
import { type EngineModeActions, engineModeActions } from '../views/engineModeSwitch';
import { type HighlightActions, highlightActions } from '../views/highlights';
import { type PanelActions, panelActions } from '../views/panelsAndCards';
import { type LayoutActions, layoutActions } from '../views/savedLayouts';
import { type SelectionActions, selectionActions } from '../views/selectionAndFocus';
import { type ViewStateActions, viewStateActions } from '../views/viewState';
import { type DraftActions, draftActions } from './drafts';
import { type OldFigureActions, oldFigureActions } from './forgetOldFigures';
import type { StoreUpdates } from './guardedUpdate';
import { type ModificationLogActions, modificationLogActions } from './modificationLog';
import { type ResultActions, resultActions } from './rememberedResults';
import type { StoreState } from './storeState';
import { type HistoryActions, historyActions } from './undoHistory';

/*
 * The store's actions, one row for each file that holds some.
 *
 * An action is one function. Its file exports the interface that tells of it, and the function that makes
 * all actions of the file:
 *
 *   export interface NodeActions {
 *     /** Answers the new node's id, "" when the network is missing or the change was refused. *\/
 *     addNode(type: NodeType, networkId?: string): string;
 *   }
 *
 *   export function nodeActions({ get, guardedUpdate }: StoreTools): NodeActions {
 *     return {
 *       addNode(type, networkId) {
 *         const { model } = get();
 *         …
 *         return guardedUpdate({ model: changed, why: [[network.id, 'Node added']] }) ? id : '';
 *       },
 *     };
 *   }
 *
 * It imports this file only by `import type`, and calls the actions of other files through `get()`.
 *
 * - `guardedUpdate(update)` is how actions write. An update with a new `model` becomes an undo step and
 *   marks the model as changed. It answers false when the change was refused, as model changes are while a
 *   calculation runs.
 * - `silentUpdate(update, { dirty })` changes the model without an undo step, as results do.
 * - `lastingUpdate(change)` too, for what the user chooses: the choice stays when he undoes something else.
 * - `findingsUpdate` also works while a calculation runs: for findings, interventions and what experts say.
 * - `mergingUpdate(key, update)` joins quick edits with the same key into one undo step.
 * - `textUpdate(key, update)` is for long texts, of which every letter is stored.
 * - `generatedUpdate` may change networks that an analysis generated.
 * - Which results an edit spoils, the store finds out by itself. `why` in the update is what the modification log then
 *   tells of them; `sameFigures` says that only names and ids change.
 * - Who renames a network or a case spreads `renamedNetworkState` or `renamedCaseState` into the update.
 * - What an action keeps beside the model is one line, with its type and first value: in `modelState.ts`
 *   when it belongs to the open model, in `storeState.ts` when it stays for the next one.
 * - An action that finds nothing to do keeps the same model object: `{}` or no update at all.
 */

/** The state with every action. */
export interface ModelStore
  extends StoreState,
    ImportActions,
    LoadActions,
    StartActions,
    AppDialogActions,
    EngineModeActions,
    DataTableActions,
    LearningConstructActions,
    AnalysisActions,
    CaseActions,
    DynamicNetworkActions,
    GeneratedNetworkActions,
    LearningCopyActions,
    RollUpActions,
    GroupActions,
    NetworkClipboardActions,
    CrossLinkActions,
    FindingActions,
    NetworkActions,
    NodeConstantActions,
    NodeEditActions,
    NodeActions,
    NoteActions,
    ParentLinkActions,
    TableCellActions,
    TableFormActions,
    HighlightActions,
    ModificationLogActions,
    ResultActions,
    OldFigureActions,
    CalculationSettingsActions,
    ElicitationActions,
    NodeAppearanceActions,
    AccountActions,
    CalculationOutcomeActions,
    CalculationStateActions,
    CanvasViewActions,
    DialogActions,
    PanelActions,
    LayoutActions,
    SelectionActions,
    ViewStateActions,
    DraftActions,
    HistoryActions {}

/** What the actions are made with. */
export interface StoreTools extends StoreUpdates {
  get(): ModelStore;
}

export function storeActions(tools: StoreTools): Omit<ModelStore, keyof StoreState> {
  return {
    ...importActions(tools),
    ...loadActions(tools),
    ...startActions(tools),
    ...appDialogActions(tools),
    ...engineModeActions(tools),
    ...dataTableActions(tools),
    ...learningConstructActions(tools),
    ...analysisActions(tools),
    ...caseActions(tools),
    ...dynamicNetworkActions(tools),
    ...generatedNetworkActions(tools),
    ...learningCopyActions(tools),
    ...rollUpActions(tools),
    ...groupActions(tools),
    ...networkClipboardActions(tools),
    ...crossLinkActions(tools),
    ...findingActions(tools),
    ...networkActions(tools),
    ...nodeConstantActions(tools),
    ...nodeEditActions(tools),
    ...nodeActions(tools),
    ...noteActions(tools),
    ...parentLinkActions(tools),
    ...tableCellActions(tools),
    ...tableFormActions(tools),
    ...highlightActions(tools),
    ...modificationLogActions(tools),
    ...resultActions(tools),
    ...oldFigureActions(tools),
    ...calculationSettingsActions(tools),
    ...elicitationActions(tools),
    ...nodeAppearanceActions(tools),
    ...accountActions(tools),
    ...calculationOutcomeActions(tools),
    ...calculationStateActions(tools),
    ...canvasViewActions(tools),
    ...dialogActions(tools),
    ...panelActions(tools),
    ...layoutActions(tools),
    ...selectionActions(tools),
    ...viewStateActions(tools),
    ...draftActions(tools),
    ...historyActions(tools),
  };
}
