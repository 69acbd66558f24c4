import type { Model } from '../../../common/document/documentTypes';
import { readList, writeList } from './storedLists';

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
  return entriesOf(RECENTS);
}

/** Puts a model just opened or saved at the head of the list. */
export function addRecent(name: string, model: Model, path?: string): void {
  const analysis = model.view?.home === 'analyse' && { analysis: true as const };
  putFirst(RECENTS, { ...entryOf(name, model, path), ...analysis });
}

export function readFavorites(): RecentModel[] {
  return entriesOf(FAVORITES);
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
    FAVORITES,
    readFavorites().filter((each) => !isRemoved(each)),
  );
}

/** Tells the entries of a list apart. */
export function recentKey(name: string, path?: string): string {
  return path || name;
}

/** Keeps the first entries. Where they don't fit into the storage, copies of models are left out. */
function saveBoundedList(list: typeof RECENTS, entries: RecentModel[]): void {
  const kept = entries.slice(0, list.limit);
  const short = kept.map(({ name, ts, path }) => ({ name, ts, path }));
  const whole = kept.map((entry, i) =>
    entry.path ? { ...short[i], ...(entry.analysis && { analysis: true as const }) } : entry,
  );
  try {
    writeList(list.key, byKey(whole));
  } catch {
    try {
      writeList(list.key, byKey(short));
    } catch (error) {
      console.warn(`[${list.key}] save failed (storage quota exceeded)`, error);
    }
  }
}

function byKey(entries: RecentModel[]) {
  return new Map(entries.map((entry) => [recentKey(entry.name, entry.path), entry]));
}

function entryOf(name: string, model: Model | undefined, path?: string): RecentModel {
  return { name, ts: Date.now(), model, ...(path && { path }) };
}

function putFirst(list: typeof RECENTS, entry: RecentModel) {
  const isSame = hasKey(recentKey(entry.name, entry.path));
  saveBoundedList(list, [entry, ...entriesOf(list).filter((each) => !isSame(each))]);
}

function hasKey(key: string) {
  return ({ name, path }: RecentModel) => recentKey(name, path) === key;
}

/** The newest first. Several windows together may have left more than the list shows. */
function entriesOf({ key, limit }: typeof RECENTS): RecentModel[] {
  const entries = readList<RecentModel | null>(key, (entry) =>
    typeof entry?.name === 'string' ? recentKey(entry.name, entry.path) : undefined,
  );
  return ([...entries.values()] as RecentModel[]).sort((a, b) => b.ts - a.ts).slice(0, limit);
}
