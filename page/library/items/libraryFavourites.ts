const STORAGE_KEY = 'zorvik.libraryFavorites.v1';

/** The ids of the items that the user has starred. */
export function readFavourites(): Set<string> {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '[]');
    return new Set(Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : []);
  } catch {
    return new Set();
  }
}

/** Stars an item, or takes its star away; answers all favourites. */
export function toggleFavourite(id: string): Set<string> {
  const favourites = readFavourites();
  if (!favourites.delete(id)) favourites.add(id);
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify([...favourites]));
  } catch {
    // The star then lasts as long as the page.
  }
  return favourites;
}
