import type { ShelfId } from '../../model/views/libraryBrowserStore';
import type { LibraryIndex, LibraryIndexEntry } from './libraryItem';
import { readMyLibraryFile } from './myLibraryItems';

export const SHELF_LABELS: Record<ShelfId, string> = {
  dataSet: 'Data set',
  caseStudy: 'Case study',
  example: 'Example',
  tutorial: 'Tutorial',
  user: 'My Library',
};

const ROOT = './library';
const MOST_DOMAINS = 2;

let index: Promise<LibraryIndex> | undefined;

/** The built-in library, read once. After a failure the next call tries again. */
export function loadLibraryIndex(): Promise<LibraryIndex> {
  index ??= readIndex().catch((error) => {
    index = undefined;
    throw error;
  });
  return index;
}

async function readIndex(): Promise<LibraryIndex> {
  const answer = await fetch(`${ROOT}/library-index.json`);
  if (!answer.ok) throw new Error(`The library index could not be read (${answer.status}).`);
  return answer.json();
}

/** The text of an item's file, by its role in the item. */
export async function readLibraryFile(entry: LibraryIndexEntry, key: string): Promise<string> {
  const file = entry.files?.[key];
  if (!file) throw new Error(`"${entry.title}" has no ${key} file.`);
  if (entry.user) return readMyLibraryFile(entry.path, file);
  const answer = await fetch(`${ROOT}/${entry.path}/${file}`);
  if (!answer.ok) throw new Error(`${file} could not be read (${answer.status}).`);
  return answer.text();
}

const PICTURE_MIME_TYPES: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  webp: 'image/webp',
  gif: 'image/gif',
  svg: 'image/svg+xml',
};

/** Where the page finds a picture of the item. */
export async function libraryImageUrl({ user, path }: LibraryIndexEntry, file: string): Promise<string> {
  if (!user) return `${ROOT}/${path}/${file}`;
  const extension = file.split('.').at(-1)!.toLowerCase();
  const type = PICTURE_MIME_TYPES[extension] ?? PICTURE_MIME_TYPES.png;
  return `data:${type};base64,${await readMyLibraryFile(path, file, true)}`;
}

/** A facet may be written as one text or as a list. */
export function itemFacetValues({ facets }: Pick<LibraryIndexEntry, 'facets'>, facetId: string): string[] {
  return [facets?.[facetId] ?? []].flat();
}

/** How many of the entries carry each value. */
export function facetCounts(entries: LibraryIndexEntry[], facetId: string): Map<string, number> {
  const counts = new Map<string, number>();
  for (const value of entries.flatMap((entry) => itemFacetValues(entry, facetId)))
    counts.set(value, (counts.get(value) ?? 0) + 1);
  return counts;
}

/** What an item's card and page say of it in a few words. */
export function itemFacts(entry: LibraryIndexEntry): string[] {
  const { shelf, rows } = entry;
  const domains = itemFacetValues(entry, 'domain').slice(0, MOST_DOMAINS).join(', ');
  return [
    ...(shelf === 'dataSet' && rows ? [`${groupedNumber(rows)} rows`] : []),
    ...(domains ? [domains] : []),
  ];
}

export const groupedNumber = (value: number) => value.toLocaleString('en-GB');
