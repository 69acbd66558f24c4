import { create } from 'zustand';

interface AboutModel {
  /** The page over the whole window. */
  open: boolean;
  /** Its description is written beside it. */
  editing: boolean;
  /** The panel beside the work. */
  panel: boolean;
  /** The panel stands in a window of its own. */
  poppedOut: boolean;
  openAbout(editing?: boolean): void;
  closeAbout(): void;
  setEditing(editing: boolean): void;
  openPanel(): void;
  closePanel(): void;
  setPoppedOut(poppedOut: boolean): void;
}

/** Where "About this model" shows. */
export const useAboutModel = create<AboutModel>()((set) => ({
  open: false,
  editing: false,
  panel: false,
  poppedOut: false,
  openAbout: (editing = false) => set({ open: true, editing }),
  closeAbout: () => set({ open: false, editing: false }),
  setEditing: (editing) => set({ editing }),
  openPanel: () => set({ panel: true }),
  closePanel: () => set({ panel: false, poppedOut: false }),
  setPoppedOut: (poppedOut) => set({ poppedOut }),
}));
