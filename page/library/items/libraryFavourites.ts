import { readList, writeList } from '../../model/storage/storedLists';

const STORAGE_KEY = 'zorvik.libraryFavorites.v1';

/** The ids of the items that the user has starred. */
export function readFavourites(): Set<string> {
  return new Set(readList<unknown>(STORAGE_KEY, (id) => (typeof id === 'string' ? id : undefined)).keys());
}

/** Stars an item, or takes its star away; answers all favourites. */
export function toggleFavourite(id: string): Set<string> {
  const favourites = readFavourites();
  if (!favourites.delete(id)) favourites.add(id);
  try {
    writeList(STORAGE_KEY, new Map([...favourites].map((each) => [each, each])));
  } catch {
    // The star then lasts as long as the page.
  }
  return favourites;
}
