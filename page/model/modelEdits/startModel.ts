import type { NetworkKind } from '../../../common/document/documentTypes';
import { readAppSettings, writeAppSettings } from '../storage/appSettings';
import { freshModelState } from '../store/modelState';
import type { StoreTools } from '../store/storeActions';
import { startingModel } from '../store/storeModelHelpers';

/** An entry of the gallery of networks and analyses. */
interface GalleryEntry {
  label: string;
  action:
    | { kind: 'network'; networkKind?: NetworkKind | 'standard' }
    | { kind: 'generated'; construct: string; preset?: string }
    | { kind: 'dbnStarter'; starter: string };
}

export interface StartActions {
  /** Replaces the open model with an empty one; false when a calculation runs, and then nothing has changed. */
  newModel(): boolean;
  /** A new model and the gallery to begin it with; for "analyse", the gallery of learning analyses. */
  startNewModel(kind?: 'analyse' | (string & {})): boolean;
  startGalleryEntry(entry: GalleryEntry): void;
  setAppMode(mode: 'use' | 'build' | 'analyse'): void;
}

type DbnStarter = (starter: string, replaceEmpty?: string) => unknown;
let startDbn: DbnStarter | undefined;

/** The start of the page gives what builds the ready dynamic networks. */
export function setDbnStarter(start: DbnStarter): void {
  startDbn = start;
}

export function startActions({ get, guardedUpdate, silentUpdate }: StoreTools): StartActions {
  return {
    newModel() {
      const update = {
        ...freshModelState(startingModel()),
        opens: true,
        fileName: null,
        libraryOrigin: null,
        workspace: readAppSettings().defaultView,
        showExpressions: true,
      };
      return silentUpdate(update, { dirty: false });
    },
    startNewModel(kind) {
      if (!get().newModel()) return false;
      const analyse = kind === 'analyse';
      // Nothing could be added to an empty model that is only used.
      get().setAppMode(analyse ? 'analyse' : 'build');
      guardedUpdate({ dirty: false });
      get().openGallery(analyse ? 'Learn from data' : null, 'newModel');
      return true;
    },
    startGalleryEntry({ label, action }) {
      const { galleryMode, model } = get();
      const [first, ...others] = model.networks;
      const reused =
        galleryMode === 'newModel' && !others.length && !first?.nodes.length ? first?.id : undefined;
      const replaceEmpty = reused === undefined ? {} : { replaceEmpty: reused };
      if (action.kind === 'generated') {
        const { construct, preset } = action;
        get().openConstructDialog(null, { construct, ...(preset && { preset }), ...replaceEmpty });
      } else if (action.kind === 'dbnStarter') {
        if (action.starter === 'matrices') get().openMatrixModel(replaceEmpty);
        else startDbn?.(action.starter, reused);
      } else {
        const kind = action.networkKind === 'standard' ? undefined : action.networkKind;
        if (reused === undefined) get().addNetwork(undefined, kind);
        else if (kind) {
          get().setNetworkKind(reused, kind);
          get().renameNetwork(reused, label);
        }
      }
      // At last: an analysis that has begun keeps the data that it is to read.
      get().closeGallery();
    },
    setAppMode(mode) {
      const usageMode = mode === 'use' ? 'use' : 'build';
      if (get().usageMode !== usageMode) {
        guardedUpdate({ usageMode });
        writeAppSettings({ usageMode });
      }
      if (mode === 'use') return;
      const { model, workspace } = get();
      const { home, ...view } = model.view ?? {};
      if ((home === 'analyse') !== (mode === 'analyse'))
        silentUpdate(
          { model: { ...model, view: mode === 'analyse' ? { ...view, home: 'analyse' } : view } },
          { dirty: true },
        );
      if (mode === 'analyse' && workspace !== 'data') guardedUpdate({ workspace: 'analyses' });
    },
  };
}
