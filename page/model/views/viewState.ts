import type { Model, ModelView } from '../../../common/document/documentTypes';
import { type FieldSetters, fieldSetters, settingsUpdate } from '../store/fieldSetters';
import { isSavedWith } from '../store/savedContents';
import type { StoreTools } from '../store/storeActions';
import { type DataLinkState, nextNonce } from '../store/storeRecords';
import type { StoreState } from '../store/storeState';

/** Settings of the application, kept for the next start. */
const SETTINGS = {
  setShowCanvasToolbars: 'showCanvasToolbars',
  setShowHoverActions: 'showHoverActions',
  setShowEngineToggle: 'showEngineToggle',
  setShowArcStrength: 'showArcStrength',
  setAccuracyDisplay: 'accuracyDisplay',
  setBivariateColor: 'bivariateColor',
  setResponseSurfaceColor: 'responseSurfaceColor',
} as const;

const FIELDS = {
  setLibraryOrigin: 'libraryOrigin',
  setSaveTarget: 'saveTarget',
  setDataSeed: 'dataSeed',
  setSeedForAnalysis: 'seedForAnalysis',
  setCalibrating: 'calibrating',
  setWorkspace: 'workspace',
  setDataScopeGroupId: 'dataScopeGroupId',
  setDataTableMode: 'dataTableMode',
  setDataSide: 'dataSide',
  setCaseTableLayout: 'caseTableLayout',
  setLeftPanelTab: 'leftPanelTab',
  setRightPanelTab: 'rightPanelTab',
  setShowWelcome: 'showWelcome',
} as const;

/** What is shown and hidden. Only `setOpensOn` changes the model: the others also work while a calculation runs. */
export interface ViewStateActions extends FieldSetters<typeof SETTINGS>, FieldSetters<typeof FIELDS> {
  setTornadoColors(up: string, down: string): void;
  setFileName(fileName: string | null): void;
  /** After a save; `saved` is the store's model as it was before the writing began. Later changes stay unsaved. */
  markSaved(saved: Model): void;
  /** Without a state the table's entry goes. */
  setDataLinkState(tableId: string, state?: DataLinkState | null): void;
  /** The user has chosen the table form of an expression node. */
  markExprNodeChosen(nodeId: string): void;
  showModelView(): void;
  /** Where the model opens; no undo step. */
  setOpensOn(opensOn: ModelView['opensOn']): void;
  /** Without `open` the panel turns over. */
  requestPanel(side: 'left' | 'right', open?: boolean): void;
  toggleRowHidden(table: keyof StoreState['hiddenRows'], row: string): void;
  showAllRows(table: keyof StoreState['hiddenRows']): void;
  toggleColHidden(caseId: string): void;
  showAllCols(): void;
  toggleDataGroupCollapsed(groupId: string): void;
}

export function viewStateActions(tools: StoreTools): ViewStateActions {
  const { get, guardedUpdate, silentUpdate } = tools;
  const setKept = settingsUpdate(tools);

  return {
    ...fieldSetters(SETTINGS, setKept),
    ...fieldSetters(FIELDS, guardedUpdate),
    setTornadoColors: (tornadoColorUp, tornadoColorDown) => setKept({ tornadoColorUp, tornadoColorDown }),
    setFileName: (fileName) => void guardedUpdate({ fileName, libraryOrigin: null }),
    markSaved(saved) {
      if (isSavedWith(get().model, saved)) guardedUpdate({ dirty: false, openRepairs: [] });
    },
    setDataLinkState(tableId, state) {
      const { [tableId]: _replaced, ...others } = get().dataLinkStates;
      guardedUpdate({ dataLinkStates: state ? { ...others, [tableId]: state } : others });
    },
    markExprNodeChosen(nodeId) {
      const { pristineExprNodeIds } = get();
      if (pristineExprNodeIds.includes(nodeId))
        guardedUpdate({ pristineExprNodeIds: pristineExprNodeIds.filter((id) => id !== nodeId) });
    },
    showModelView: () => void guardedUpdate({ workspace: 'model', modelSelected: true }),
    setOpensOn(opensOn) {
      const { model } = get();
      if (model.view?.opensOn === opensOn) return;
      const { opensOn: _replaced, ...view } = model.view ?? {};
      silentUpdate({ model: { ...model, view: opensOn ? { ...view, opensOn } : view } }, { dirty: true });
    },
    requestPanel(side, open) {
      const nonce = nextNonce(get().panelRequest);
      guardedUpdate({ panelRequest: { side, open: open ?? null, nonce } });
    },
    toggleRowHidden(table, row) {
      const { hiddenRows } = get();
      guardedUpdate({ hiddenRows: { ...hiddenRows, [table]: toggled(hiddenRows[table], row) } });
    },
    showAllRows: (table) => void guardedUpdate({ hiddenRows: { ...get().hiddenRows, [table]: [] } }),
    toggleColHidden: (caseId) => void guardedUpdate({ hiddenCols: toggled(get().hiddenCols, caseId) }),
    showAllCols: () => void guardedUpdate({ hiddenCols: [] }),
    toggleDataGroupCollapsed: (groupId) =>
      void guardedUpdate({ dataGroupsCollapsed: toggled(get().dataGroupsCollapsed, groupId) }),
  };
}

/** The list without the entry, or with it when it was missing. */
function toggled(list: string[], entry: string) {
  return list.includes(entry) ? list.filter((each) => each !== entry) : [...list, entry];
}
