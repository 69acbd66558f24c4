/*
 * Keeps the open state of the particle set dialogs in module-wide stores, so that any component
 * can open one. For the manifest dialog the path itself is that state: null means closed.
 */
import { create } from 'zustand';

interface DialogState {
  open: boolean;
  setOpen(open: boolean): void;
}

const dialogStore = () => create<DialogState>((set) => ({ open: false, setOpen: (open) => set({ open }) }));

export const useExportParticlesDialog = dialogStore();
export const useSaveParticleSetDialog = dialogStore();
export const useParticleSetsDialog = dialogStore();

interface ManifestDialogState {
  /** The saved set that is shown. */
  path: string | null;
  open(path: string): void;
  close(): void;
}

export const useManifestDialog = create<ManifestDialogState>((set) => ({
  path: null,
  open: (path) => set({ path }),
  close: () => set({ path: null }),
}));
