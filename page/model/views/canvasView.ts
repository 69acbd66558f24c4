/*
 * Builds the store actions for the canvas and the look of the application. Each action ends in one
 * of three writers: `guardedUpdate` for plain store fields, `setKept` for settings of the
 * application, and `silentUpdate` for marks that are also written into the model. The toggles read
 * the present value through `get()` at the moment of the call, so they can be handed out once and
 * called at any time. Requests to the two canvases are left in the store as records with a nonce.
 */
import type { Viewport } from '../../../common/document/documentTypes';
import { clampUiScale, stepUiScale } from '../storage/appSettings';
import { type FieldSetters, fieldSetters, settingsUpdate } from '../store/fieldSetters';
import type { StoreTools } from '../store/storeActions';
import { type Direction, nextNonce } from '../store/storeRecords';

const FIELDS = {
  setGraphTool: 'graphTool',
  setGraphDirection: 'graphDirection',
  setModelDirection: 'modelDirection',
  setModelCompact: 'modelCompact',
  setModelViewport: 'modelViewport',
  setNetCanvasSize: 'netCanvasSize',
  setEdgeCurve: 'edgeCurve',
  setShowNodeCharts: 'showNodeCharts',
  setSummaryWarning: 'summaryWarning',
  setTheme: 'theme',
} as const;

/** Settings of the application, kept for the next start. */
const SETTINGS = { setEdgeStyle: 'edgeStyle', setShell: 'shell', setUsageMode: 'usageMode' } as const;

/** Marks on the canvas that the model keeps with it. */
type ModelMark = 'showNodeTypes' | 'showExactMarkers' | 'showExpressions';

type AskForAction = (action: string, dir?: Direction, format?: string, arrange?: unknown) => void;

export interface CanvasViewActions extends FieldSetters<typeof FIELDS>, FieldSetters<typeof SETTINGS> {
  requestGraphAction: AskForAction;
  requestModelAction: AskForAction;
  toggleGraphInteractive(): void;
  toggleModelInteractive(): void;
  setNetViewport(networkId: string, viewport: Viewport): void;
  toggleGrid(): void;
  toggleNodeCharts(): void;
  toggleNodeTypes(): void;
  toggleExactMarkers(): void;
  toggleExpressions(): void;
  toggleTheme(): void;
  setUiScale(scale: number): void;
  nudgeUiScale(direction: 'in' | 'out' | 'reset'): void;
}

export function canvasViewActions(tools: StoreTools): CanvasViewActions {
  const { get, guardedUpdate, silentUpdate } = tools;
  const setKept = settingsUpdate(tools);
  // Passes the arguments on unread as one request record. The nonce is worked out from the request
  // that the same field held before, so graph and model requests count separately, and asking
  // twice for the same action still leaves a new record.
  const askFor =
    (field: 'graphActionRequest' | 'modelActionRequest'): AskForAction =>
    (action, dir, format, arrange) =>
      void guardedUpdate({ [field]: { action, dir, format, arrange, nonce: nextNonce(get()[field]) } });
  // Writes the mark twice in one update, to its store field and to `model.view`, so that the two
  // can't drift apart. The store field decides the new value, and the model is marked dirty
  // because the mark belongs to it.
  const toggleMark = (mark: ModelMark) => () => {
    const { model, [mark]: shown } = get();
    const marked = { ...model, view: { ...model.view, [mark]: !shown } };
    silentUpdate({ [mark]: !shown, model: marked }, { dirty: true });
  };

  return {
    ...fieldSetters(FIELDS, guardedUpdate),
    ...fieldSetters(SETTINGS, setKept),
    requestGraphAction: askFor('graphActionRequest'),
    requestModelAction: askFor('modelActionRequest'),
    toggleGraphInteractive: () => setKept({ graphInteractive: !get().graphInteractive }),
    toggleModelInteractive: () => setKept({ modelInteractive: !get().modelInteractive }),
    // Copies the map and replaces one entry, so the viewports of the other networks stay as they
    // were.
    setNetViewport: (networkId, viewport) =>
      void guardedUpdate({ netViewports: { ...get().netViewports, [networkId]: viewport } }),
    toggleGrid: () => void guardedUpdate({ showGrid: !get().showGrid }),
    toggleNodeCharts: () => void guardedUpdate({ showNodeCharts: !get().showNodeCharts }),
    toggleNodeTypes: toggleMark('showNodeTypes'),
    toggleExactMarkers: toggleMark('showExactMarkers'),
    toggleExpressions: toggleMark('showExpressions'),
    // Whatever is not 'light' turns to 'light'.
    toggleTheme: () => setKept({ theme: get().theme === 'light' ? 'dark' : 'light' }),
    // The scale is clamped before it is kept; callers may pass a number outside the range.
    setUiScale: (scale) => setKept({ uiScale: clampUiScale(scale) }),
    nudgeUiScale: (direction) => setKept({ uiScale: stepUiScale(get().uiScale, direction) }),
  };
}
