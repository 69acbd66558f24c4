import type { UserLibraryEntry } from '../../../common/bridge/bridgeTypes';
import type { LibraryIndexEntry } from './libraryItem';
import { readableFields } from './readableItem';

export const NEEDS_DESKTOP =
  'My Library keeps your items in a folder on this computer, so it needs the desktop app.';

/** The desktop host's part of My Library; nothing in a plain browser. */
export const myLibraryBridge = () => window.desktop?.userLibrary;

export const hasMyLibrary = () => !!myLibraryBridge();

export async function myLibraryFolder(): Promise<string | null> {
  return (await myLibraryBridge()?.info())?.dir ?? null;
}

/** Lets the user choose another folder; null when the old one stays. */
export async function chooseMyLibraryFolder(): Promise<string | null> {
  return (await myLibraryBridge()?.chooseDir())?.dir ?? null;
}

export async function listMyLibraryItems(): Promise<LibraryIndexEntry[]> {
  return ((await myLibraryBridge()?.list())?.items ?? []).map(myLibraryEntry);
}

function myLibraryEntry({ slug, item, story }: UserLibraryEntry): LibraryIndexEntry {
  return {
    ...{ facets: {}, files: {}, summary: '', title: slug },
    ...readableFields(item),
    id: `user/${slug}`,
    shelf: 'user',
    path: slug,
    user: true,
    ...(story && { storyText: story }),
  };
}

/** A file of an item, as text or, when `binary`, as base64. */
export async function readMyLibraryFile(slug: string, file: string, binary = false): Promise<string> {
  const content = await myLibraryBridge()?.readFile(slug, file, binary);
  if (typeof content !== 'string') throw new Error(`${file} could not be read from My Library.`);
  return content;
}
