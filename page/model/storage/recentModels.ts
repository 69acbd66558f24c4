import type { Model } from '../../../common/document/documentTypes';

/** A model that the user opened, or marked as a favourite. */
export interface RecentModel {
  /** The file's name. */
  name: string;
  /** Milliseconds since the epoch. */
  ts: number;
  /** A file on this machine; it is read again when the entry is opened. */
  path?: string;
  /** The model itself; kept only where there is no path. */
  model?: Model;
  /** The model is worked on in its analyses. */
  analysis?: true;
}

const RECENTS = { key: 'zorvik.recents.v1', limit: 20 };
const FAVORITES = { key: 'zorvik.favorites.v1', limit: 6 };

/** The newest first. */
export function readRecents(): RecentModel[] {
  return readList(RECENTS.key);
}

/** Puts a model just opened or saved at the head of the list. */
export function addRecent(name: string, model: Model, path?: string): void {
  const analysis = model.view?.home === 'analyse' && { analysis: true as const };
  putFirst(RECENTS, { ...entryOf(name, model, path), ...analysis });
}

export function readFavorites(): RecentModel[] {
  return readList(FAVORITES.key);
}

export function isFavorite(name: string, path?: string): boolean {
  return readFavorites().some(hasKey(recentKey(name, path)));
}

export function addFavorite(name: string, model: Model | undefined, path?: string): void {
  putFirst(FAVORITES, entryOf(name, model, path));
}

export function removeFavorite(name: string, path?: string): void {
  const isRemoved = hasKey(recentKey(name, path));
  saveBoundedList(
    FAVORITES.key,
    readFavorites().filter((each) => !isRemoved(each)),
    FAVORITES.limit,
  );
}

/** Tells the entries of a list apart. */
export function recentKey(name: string, path?: string): string {
  return path || name;
}

/** Keeps the first entries. Where they don't fit into the storage, copies of models are left out. */
function saveBoundedList(key: string, entries: RecentModel[], limit: number): void {
  const kept = entries.slice(0, limit);
  const short = kept.map(({ name, ts, path }) => ({ name, ts, path }));
  const whole = kept.map((entry, i) =>
    entry.path ? { ...short[i], ...(entry.analysis && { analysis: true }) } : entry,
  );
  try {
    localStorage.setItem(key, JSON.stringify(whole));
  } catch {
    try {
      localStorage.setItem(key, JSON.stringify(short));
    } catch (error) {
      console.warn(`[${key}] save failed (storage quota exceeded)`, error);
    }
  }
}

function entryOf(name: string, model: Model | undefined, path?: string): RecentModel {
  return { name, ts: Date.now(), model, ...(path && { path }) };
}

function putFirst({ key, limit }: typeof RECENTS, entry: RecentModel) {
  const isSame = hasKey(recentKey(entry.name, entry.path));
  saveBoundedList(key, [entry, ...readList(key).filter((each) => !isSame(each))], limit);
}

function hasKey(key: string) {
  return ({ name, path }: RecentModel) => recentKey(name, path) === key;
}

function readList(key: string): RecentModel[] {
  try {
    const list: unknown = JSON.parse(localStorage.getItem(key) ?? '[]');
    return Array.isArray(list) ? list.filter((entry) => typeof entry?.name === 'string') : [];
  } catch {
    return [];
  }
}
