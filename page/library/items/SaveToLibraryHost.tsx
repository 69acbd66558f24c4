import { create } from 'zustand';
import { useModelStore } from '../../model/store/modelStore';
import type { LibraryIndexEntry } from './libraryItem';
import { listMyLibraryItems } from './myLibraryItems';
import { UserItemDialog } from './UserItemDialog';

interface SaveToLibrary {
  open: boolean;
  /** The item that the open model came from. */
  origin: LibraryIndexEntry | null;
  close(): void;
}

const useSaveToLibrary = create<SaveToLibrary>()((set) => ({
  open: false,
  origin: null,
  close: () => set({ open: false, origin: null }),
}));

/** Asks how the open model is to be kept in My Library. */
export async function openSaveToLibrary() {
  const from = useModelStore.getState().libraryOrigin;
  const items = from ? await listMyLibraryItems().catch(() => []) : [];
  useSaveToLibrary.setState({ open: true, origin: items.find(({ path }) => path === from?.path) ?? null });
}

/** The dialog of "Save to My Library…". */
export function SaveToLibraryHost() {
  const { open, origin, close } = useSaveToLibrary();
  if (!open) return null;
  const done = (_?: string, title?: string) => {
    close();
    if (title !== undefined)
      useModelStore
        .getState()
        .showNotice('Saved to My Library', `"${title}" is in My Library (Home > My Library).`);
  };
  return <UserItemDialog fromOpenModel origin={origin} onClose={done} />;
}
