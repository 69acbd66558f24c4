import { useMemo, useState } from 'react';
import type { PictureFormat } from '../../kit/charts/chartExport';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { type FlowStore, flowNodes, useFlowStore, wholeCards } from '../network/flowElements';
import { exportCanvasPicture, type LegendEntry, selectionToSvg } from './canvasToSvg';
import { copyPictureToClipboard, copyPngToClipboard } from './pictureClipboard';

export interface CanvasPictures {
  /** Saves the whole drawing. */
  save(format: PictureFormat): Promise<void>;
  /** Copies nodes as text, for this and other windows, and as a picture for other programs. */
  copyNodes(ids: string[]): void;
  copyPicture(ids: string[]): void;
}

/** Pictures of the canvas. `isWhole`: all that a picture needs has to be drawn now. */
export function useCanvasPictures(cases: readonly LegendEntry[]): {
  pictures: CanvasPictures;
  isWhole: boolean;
} {
  const store = useFlowStore();
  const [making, setMaking] = useState(0);
  const pictures = useMemo(() => {
    const drawn = async <Result>(ids: string[], make: () => Result) => {
      if (areDrawn(store, ids)) return make();
      setMaking((count) => count + 1);
      try {
        await untilDrawn(store, ids);
        return await make();
      } finally {
        setMaking((count) => count - 1);
      }
    };
    const pictureOf = (ids: string[]) =>
      drawn(ids, () =>
        selectionToSvg(ids, flowNodes(store), store.edgesStore.getState().edges, canvasOf(store)),
      );
    return {
      async save(format: PictureFormat) {
        const { model, activeNetworkId, showNotice } = useModelStore.getState();
        const network = networkById(model, activeNetworkId);
        const ids = flowNodes(store).map(({ id }) => id);
        if (!ids.length) return;
        try {
          const base = pictureFileBase(network?.name);
          const legend = cases.length > 1 ? cases : undefined;
          await drawn(ids, () =>
            exportCanvasPicture(flowNodes(store), base, format, canvasOf(store), legend),
          );
        } catch (error) {
          showNotice('The picture could not be made', error instanceof Error ? error.message : String(error));
        }
      },
      copyNodes(ids: string[]) {
        const text = useModelStore.getState().copyNodes(ids);
        if (text) copyPictureToClipboard(text, pictureOf(ids));
      },
      copyPicture: (ids: string[]) => void copyPngToClipboard(pictureOf(ids)),
    };
  }, [store, cases]);
  return { pictures, isWhole: making > 0 };
}

/** The file name of a network's picture, without its ending. */
function pictureFileBase(name: string | undefined): string {
  return `${(name || 'network').replace(/[^A-Za-z0-9_-]+/g, '_')}-graph`;
}

function canvasOf(store: FlowStore): HTMLElement {
  return store.optionsStore.getState().domNode!;
}

/** Whether the nodes stand on the page with all that is in them. */
function areDrawn(store: FlowStore, ids: string[]): boolean {
  const drawn = wholeCards(store);
  return ids.every((id) => drawn.has(id));
}

const LOOK_EVERY = 50;
const LONGEST_WAIT = 2000;

async function untilDrawn(store: FlowStore, ids: string[]) {
  const pause = () => new Promise((resolve) => setTimeout(resolve, LOOK_EVERY));
  const started = performance.now();
  do await pause();
  while (!areDrawn(store, ids) && performance.now() - started < LONGEST_WAIT);
  // The links follow the sizes that were just measured.
  await pause();
}
