/*
 * Builds the store actions that open and close dialogs. Many dialogs share the single `dialog`
 * field, told apart by `kind`, so at most one of them is open and opening another replaces it. The
 * rest have fields of their own and can be open beside it. The gallery and the construct dialog
 * also share `seedForAnalysis`: opening a new construct on existing data sets it, and it is
 * dropped when the construct dialog closes, or when the gallery closes with no construct dialog
 * open.
 */
import { dataToAnalyse } from '../dataTables/dataToAnalyse';
import { type FieldSetters, fieldSetters } from '../store/fieldSetters';
import type { StoreTools } from '../store/storeActions';
import type { ConstructDialogInit, Dialog, NotesTarget } from '../store/storeRecords';
import type { StoreState } from '../store/storeState';

const FIELDS = {
  setPaletteOpen: 'paletteOpen',
  setFileBackstageOpen: 'fileBackstageOpen',
  setFindOpen: 'findOpen',
  setAccuracyRunOpen: 'accuracyRunOpen',
  setGroupDialogOpen: 'groupDialogOpen',
  setBoundsDialogLevel: 'boundsDialogLevel',
  setDiagnosticsDialogNetwork: 'diagnosticsDialogNetwork',
  setRoutingDialogNetwork: 'routingDialogNetwork',
} as const;

/** Opening and closing of dialogs and windows; all of it also works while a calculation runs. */
export interface DialogActions extends FieldSetters<typeof FIELDS> {
  toggleFind(): void;
  setAboutOpen(open: boolean): void;
  setVersionsOpen(open: boolean): void;
  setJtInspectOpen(open: boolean): void;
  openGallery(family?: string | null, mode?: StoreState['galleryMode']): void;
  closeGallery(): void;
  /** Null closes, here and in the next two. */
  openExportFitted(networkId: string | null): void;
  openRollUp(networkIds?: string[] | null): void;
  openMatrixModel(request: { replaceEmpty?: string } | null): void;
  setSettingsOpen(page: StoreState['settingsOpen'], networkId?: string | null): void;
  setSharpenOpen(open: boolean, preset?: StoreState['sharpenPreset']): void;
  setConstructDialogOpen(open: boolean): void;
  /** On a learning construct, or on a new one with what it starts with. */
  openConstructDialog(constructId?: string | null, init?: ConstructDialogInit | null): void;
  openNotes(target: NotesTarget): void;
  closeNotes(): void;
}

export function dialogActions({ get, guardedUpdate }: StoreTools): DialogActions {
  // Replaces whatever dialog is in the shared field, without asking which kind it was.
  const open = (dialog: Dialog) => void guardedUpdate({ dialog });
  /** One that has taken its place stays. */
  const close = (kind: Dialog['kind']) => {
    // A late close must not hit its successor: with 'versions' open, `close('about')` changes
    // nothing.
    if (get().dialog?.kind === kind) guardedUpdate({ dialog: null });
  };
  const toggle = (kind: 'about' | 'versions' | 'junctionTrees') => (isOpen: boolean) =>
    isOpen ? open({ kind }) : close(kind);

  return {
    ...fieldSetters(FIELDS, guardedUpdate),
    toggleFind: () => void guardedUpdate({ findOpen: !get().findOpen }),
    setAboutOpen: toggle('about'),
    setVersionsOpen: toggle('versions'),
    setJtInspectOpen: toggle('junctionTrees'),
    // Called without arguments it opens with no family and in 'add' mode, so the mode of an
    // earlier opening doesn't linger.
    openGallery: (family = null, galleryMode = 'add') =>
      void guardedUpdate({ dialog: { kind: 'gallery', family }, galleryMode }),
    closeGallery() {
      close('gallery');
      // The gallery may have led on to the construct dialog, which still needs the flag; only
      // without that dialog is it dropped.
      if (!get().constructDialog) guardedUpdate({ seedForAnalysis: false });
    },
    openExportFitted: (networkId) =>
      networkId === null ? close('exportFitted') : open({ kind: 'exportFitted', networkId }),
    // An empty list closes as null does, so the dialog never opens with no networks.
    openRollUp: (networkIds) => (networkIds?.length ? open({ kind: 'rollUp', networkIds }) : close('rollUp')),
    openMatrixModel: (request) =>
      request ? open({ kind: 'matrixModel', ...request }) : close('matrixModel'),
    // Leaving out the network resets it to null, so a page never opens on the network of an
    // earlier call.
    setSettingsOpen: (settingsOpen, settingsNetworkId = null) =>
      void guardedUpdate({ settingsOpen, settingsNetworkId }),
    setSharpenOpen: (sharpenOpen, sharpenPreset = null) =>
      // The closing dialog still shows what it was opened with.
      void guardedUpdate(sharpenOpen ? { sharpenOpen, sharpenPreset } : { sharpenOpen }),
    setConstructDialogOpen(isOpen) {
      // Goes through the store's `openConstructDialog` without arguments, so a new construct gets
      // the same choice of data as one opened directly.
      if (isOpen) get().openConstructDialog();
      else guardedUpdate({ constructDialog: null, seedForAnalysis: false });
    },
    openConstructDialog(editId = null, init = null) {
      // Made-up rows are for those who have none of their own.
      const seed = editId ? undefined : dataToAnalyse(get());
      // Edits of the chosen table are saved before the dialog opens on it. Without a table, or for
      // an existing construct, `begins` is undefined and spreads to nothing: `dataSeed` and
      // `seedForAnalysis` keep their values.
      if (seed) get().saveUnreadEdits(seed.id);
      const begins = seed && { dataSeed: seed.id, seedForAnalysis: true };
      // `init` counts only for a new construct; with an `editId` it is dropped.
      guardedUpdate({ constructDialog: { editId, init: editId ? null : init }, ...begins });
    },
    openNotes: (notesTarget) => void guardedUpdate({ notesTarget }),
    closeNotes: () => void guardedUpdate({ notesTarget: null }),
  };
}
