/*
 * Carries out the commands for the whole map: laying out, arranging, zooming, fitting, and saving
 * the layout or a picture. The hook binds them to the React Flow instance, and runModelAction
 * turns a request with an action name into one of these calls. A layout takes several asynchronous
 * rounds and is stored only if the same model is still open afterwards. Failed layouts and
 * pictures end in a notice instead of an exception. Copying the diagnostics stands apart and needs
 * only the store.
 */
import { useReactFlow } from '@xyflow/react';
import { useMemo } from 'react';
import type { Position } from '../../../common/document/documentTypes';
import { counted } from '../../../common/text/countTexts';
import { modelDiagnosticsTsv } from '../../calculation/precision/particleDiagnosticsTsv';
import type { PictureFormat } from '../../kit/charts/chartExport';
import { caseById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import type { Direction, ModelActionRequest } from '../../model/store/storeRecords';
import { asOneStep } from '../controls/asOneStep';
import { exportCanvasPicture } from '../export/canvasToSvg';
import { type ArrangeOperation, arrangeMinimum, arrangeSelection } from '../layout/arrange';
import { layeredLayout } from '../layout/layeredLayout';
import { baseCardSize, cardSizesAt } from './mapCardSizes';
import { boxOfNode, type MapFlow, mapNodes, storePositions, useMapFlow } from './mapFlow';
import { mapModelOf } from './mapModel';
import type { DrawnMap } from './useMapProjection';

/** Leaves the panels in the corners free. */
export const MAP_FIT_OPTIONS = {
  padding: { top: '60px', right: '6%', bottom: '60px', left: '6%' },
  maxZoom: 1,
} as const;

/** What the toolbar, the ribbon and the palette do with the whole map. */
export interface MapActions {
  /** Lays the map out anew, and goes on doing so in that direction. */
  layout(direction: Direction): Promise<void>;
  /**
   * Lays out in the direction that the store already holds.
   */
  tidy(): Promise<void>;
  /**
   * Does nothing while fewer visible cards are selected than the operation needs.
   */
  arrange(op: ArrangeOperation): void;
  savePicture(format: PictureFormat): Promise<void>;
  /** Keeps the arrangement as it is seen. */
  saveLayout(): void;
  /**
   * The duration is in milliseconds.
   */
  showAll(duration?: number): void;
  zoomIn(): void;
  zoomOut(): void;
}

export function useMapActions({ collapsed }: DrawnMap): MapActions {
  const flow = useMapFlow();
  const view = useReactFlow();
  // The actions stay the same object until the flow, the view or the drawn model changes, so they
  // can serve as a dependency elsewhere.
  return useMemo(() => {
    const showAll = (duration = 300) => void view.fitView({ ...MAP_FIT_OPTIONS, duration });
    // The last argument is handed to showAll: the view waits 80 ms, in which the moved cards can
    // be drawn, and then takes 400 ms to fit them.
    const tidy = () => layOut(flow, collapsed, () => setTimeout(showAll, 80, 400));
    return {
      tidy,
      layout(direction) {
        // Must come before tidy, which reads the direction from the store as it starts.
        useModelStore.getState().setModelDirection(direction);
        return tidy();
      },
      arrange: (op) => arrangeCards(flow, op),
      savePicture: (format) => savePicture(flow, format),
      saveLayout: () =>
        asOneStep(() => {
          // Cards that nobody has moved stand where the map puts them, and the model does not say where that is.
          storePositions(flow, {});
          // Hands over pan and zoom as well, so they belong to what is saved.
          useModelStore.getState().saveModelLayout(view.getViewport());
        }),
      showAll,
      zoomIn: () => void view.zoomIn({ duration: 200 }),
      zoomOut: () => void view.zoomOut({ duration: 200 }),
    };
  }, [flow, view, collapsed]);
}

async function layOut(flow: MapFlow, model: DrawnMap['collapsed'], onDone: () => void) {
  // The model is held from before the waiting, to compare its id with the one open afterwards.
  const { modelDirection, showNotice, model: whole } = useModelStore.getState();
  // Numbered ids stay distinct even when several links join the same two networks.
  const edges = (model.links ?? []).map(({ sourceNetwork: source, targetNetwork: target }, i) => ({
    id: `e${i}`,
    source,
    target,
  }));
  try {
    const spacing = { nodeNode: 28, betweenLayers: 60 };
    // Starts from estimates that need no port sides. Two rows of ports give a width of 64 + 2 × 34
    // = 132, raised to the least of 140; three give 166.
    let sizes = new Map(model.networks.map((network) => [network.id, baseCardSize(network)]));
    let positions: Record<string, Position> = {};
    // Where cards lie decides on which sides their ports are, and that how large they are. Where they lay before does
    // not count: the same layout again changes nothing.
    for (let round = 0; round < 3; round++) {
      const boxes = [...sizes].map(([id, { w: width, h: height }]) => ({ id, width, height }));
      // Each round needs the sizes from the one before, so the rounds cannot run side by side. The
      // first works with the estimates, the later ones with sizes that fit the last positions.
      positions = await layeredLayout(boxes, edges, modelDirection, spacing);
      sizes = cardSizesAt(model, new Map(Object.entries(positions)));
    }
    // Another model may be open by now.
    if (!Object.keys(positions).length || useModelStore.getState().model.id !== whole.id) return;
    storePositions(flow, positions);
    onDone();
  } catch (error) {
    showNotice('The map could not be laid out', error instanceof Error ? error.message : String(error));
  }
}

function arrangeCards(flow: MapFlow, op: ArrangeOperation) {
  // Hidden cards are left out entirely: they neither count as selected nor reach the arranging as
  // boxes.
  const nodes = mapNodes(flow).filter(({ hidden }) => !hidden);
  const selected = nodes.flatMap(({ id, selected: isSelected }) => (isSelected ? [id] : []));
  if (selected.length < arrangeMinimum(op)) return;
  // Boxes are made for the cards that are not selected too; the selection is passed on separately
  // as ids.
  const boxes = nodes.map((node) => ({ id: node.id, ...boxOfNode(node) }));
  storePositions(flow, arrangeSelection(boxes, selected, op));
}

async function savePicture(flow: MapFlow, format: PictureFormat) {
  const nodes = mapNodes(flow);
  // An empty map gives no picture and no notice.
  if (!nodes.length) return;
  try {
    await exportCanvasPicture(nodes, 'model-map', format, flow.optionsStore.getState().domNode!);
  } catch (error) {
    // Anything can be thrown in JavaScript, so what is not an Error is turned into text.
    const reason = error instanceof Error ? error.message : String(error);
    useModelStore.getState().showNotice('The picture could not be made', reason);
  }
}

/** How every network was calculated, for a spreadsheet. */
export async function copyDiagnostics() {
  const { model: whole, activeCaseId, showNotice } = useModelStore.getState();
  const model = mapModelOf(whole);
  const shown = caseById(model, activeCaseId);
  // Without an engine on the active case the text is copied all the same, and the notice adds that
  // there are no results yet.
  const hint = shown?.engine ? '' : ' (No results yet — calculate first.)';
  try {
    // The browser can refuse this, for example without permission, and the promise then rejects
    // into the notice below.
    await navigator.clipboard.writeText(modelDiagnosticsTsv(model, shown));
    showNotice(
      'Diagnostics copied',
      `Calculation diagnostics for ${counted(model.networks.length, 'network')} copied as tab-separated text.${hint}`,
    );
  } catch (error) {
    console.error('[copy model diagnostics]', error);
    showNotice('Copy failed', 'Could not write to the clipboard.');
  }
}

/**
 * Starts the action without waiting for it. A layout without a direction, an arrangement without
 * an operation and an unknown action do nothing.
 */
export function runModelAction(
  { action, dir, format, arrange }: ModelActionRequest,
  actions: MapActions,
  toggleAudit: () => void,
) {
  // Any format but "png", also a missing one, gives an SVG.
  if (action === 'export') actions.savePicture(format === 'png' ? 'png' : 'svg');
  else if (action === 'layout' && dir) actions.layout(dir);
  else if (action === 'tidy') actions.tidy();
  else if (action === 'saveLayout') actions.saveLayout();
  else if (action === 'fit') actions.showAll();
  else if (action === 'zoomIn') actions.zoomIn();
  else if (action === 'zoomOut') actions.zoomOut();
  else if ((action === 'align' || action === 'distribute') && arrange)
    actions.arrange(arrange as ArrangeOperation);
  else if (action === 'audit') toggleAudit();
}
