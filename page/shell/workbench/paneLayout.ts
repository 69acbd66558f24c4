import { create } from 'zustand';
import type { Workspace } from '../../model/store/storeRecords';

export type SidePane = 'left' | 'about' | 'right';
/** Widths in percent of the row. */
type Widths = Record<SidePane, number>;

const USUAL: Widths = { left: 18, about: 24, right: 24 };
const LEAST: Widths = { left: 12, about: 14, right: 14 };
const LEAST_CENTRE = 30;
const MAXIMISED = 55;
/** From here on a pane counts as maximised. */
const WIDE = 45;

/** Workspaces with the same key share the widths of their panes. */
export const LAYOUT_KEYS: Record<Workspace, string> = {
  network: 'zorvik-modeller-layout-v1',
  model: 'zorvik-modeller-layout-v1',
  analyses: 'zorvik-modeller-analyses-layout-v1',
  elicitation: 'zorvik-modeller-elicitation-layout-v1',
  data: 'zorvik-modeller-data-layout-v1',
};

interface PaneLayout {
  /** Not kept: both are open when the page starts. */
  open: Record<'left' | 'right', boolean>;
  /** By layout key. */
  widths: Record<string, Widths>;
  /** Without `open` the pane turns over. */
  setOpen(side: 'left' | 'right', open?: boolean | null): void;
  setWidths(key: string, widths: Widths): void;
}

export const usePaneLayout = create<PaneLayout>()((set) => ({
  open: { left: true, right: true },
  widths: {},
  setOpen: (side, open) => set((state) => ({ open: { ...state.open, [side]: open ?? !state.open[side] } })),
  setWidths(key, widths) {
    set((state) => ({ widths: { ...state.widths, [key]: widths } }));
    try {
      localStorage.setItem(storageKey(key), JSON.stringify(widths));
    } catch {
      // The widths then hold until the page closes.
    }
  },
}));

/** The widths of a layout: those set now, else those of last time. */
export function widthsOf({ widths }: Pick<PaneLayout, 'widths'>, key: string): Widths {
  return widths[key] ?? storedWidths(key);
}

/** Where a pane ends up that is pulled to a width: null closes it. `others` is what the other side panes take. */
export function pulledWidth(side: SidePane, wanted: number, others: number): number | null {
  if (side !== 'about' && wanted < LEAST[side] / 2) return null;
  return Math.max(LEAST[side], Math.min(wanted, 100 - LEAST_CENTRE - others));
}

/** The widths after "Maximise / restore" of a pane: the others leave it the room. */
export function turnedWidths(widths: Widths, side: SidePane): Widths {
  if (widths[side] > WIDE) return { ...widths, [side]: USUAL[side] };
  const { left, about, right } = USUAL;
  const narrow = {
    left: Math.min(widths.left, left),
    about: Math.min(widths.about, about),
    right: Math.min(widths.right, right),
  };
  return { ...narrow, [side]: MAXIMISED };
}

const stored = new Map<string, Widths>();

function storedWidths(key: string): Widths {
  if (!stored.has(key)) stored.set(key, readWidths(key));
  return stored.get(key)!;
}

function readWidths(key: string): Widths {
  try {
    const read = JSON.parse(localStorage.getItem(storageKey(key)) ?? '{}');
    const width = (side: SidePane) =>
      read[side] >= LEAST[side] && read[side] <= 100 - LEAST_CENTRE ? read[side] : USUAL[side];
    return { left: width('left'), about: width('about'), right: width('right') };
  } catch {
    return USUAL;
  }
}

const storageKey = (key: string) => `panes:${key}`;
