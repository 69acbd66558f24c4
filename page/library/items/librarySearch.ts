/*
 * Filters and ranks library entries for the browser. The query text is split into lower-case
 * words, and an entry must pass the shelf, the facets and the words before it is scored. The words
 * are matched as parts of one long text built from the entry, while the score looks at the title
 * and the card alone.
 */
import type { BrowserShelf } from '../../model/views/libraryBrowserStore';
import { itemFacetValues } from './libraryIndex';
import type { LibraryIndexEntry } from './libraryItem';

interface LibraryQuery {
  shelf: BrowserShelf;
  text: string;
  facets: Record<string, string[]>;
}

/** The entries that fit, best first. A search for words goes through every shelf. */
export function filterLibraryItems(
  entries: LibraryIndexEntry[],
  { shelf, text, facets }: LibraryQuery,
  favourites: ReadonlySet<string>,
): LibraryIndexEntry[] {
  const words = text.toLowerCase().split(/\s+/).filter(Boolean);
  // Words lift the limit to one shelf, but not the limit to favourites.
  const isOnShelf = (entry: LibraryIndexEntry) =>
    shelf === 'favourites' ? favourites.has(entry.id) : words.length > 0 || entry.shelf === shelf;
  const chosen = Object.entries(facets).filter(([, values]) => values.length);
  // Within a facet one chosen value is enough; across facets each must match.
  const hasChosen = (entry: LibraryIndexEntry) =>
    chosen.every(([facet, values]) => itemFacetValues(entry, facet).some((value) => values.includes(value)));
  const hasWords = (entry: LibraryIndexEntry) => {
    // Without words nothing needs the text, and `every` on the empty list lets the entry pass.
    const searched = words.length ? librarySearchText(entry) : '';
    return words.every((word) => searched.includes(word));
  };
  return entries
    .filter((entry) => isOnShelf(entry) && hasChosen(entry) && hasWords(entry))
    .map((entry) => ({ entry, score: scoreOf(entry, words) }))
    .sort((a, b) => b.score - a.score || a.entry.title.localeCompare(b.entry.title))
    .map(({ entry }) => entry);
}

/** A word counts most in the title, then in what the card says. */
function scoreOf({ title, summary, tags = [] }: LibraryIndexEntry, words: string[]): number {
  const [heading, card] = [title, [summary, ...tags].join(' ')].map((text) => text.toLowerCase());
  // Every word is known to occur somewhere by now, so 1 is the least; a word in both title and
  // card counts 4, not 6.
  return words.reduce((sum, word) => sum + (heading.includes(word) ? 4 : card.includes(word) ? 2 : 1), 0);
}

/** All that the words of a search are looked for in. */
function librarySearchText(entry: LibraryIndexEntry): string {
  const { columns = [], diagram } = entry;
  return [
    entry.title,
    entry.summary,
    ...(entry.tags ?? []),
    ...Object.values(entry.facets ?? {}).flat(),
    entry.id,
    entry.path,
    ...Object.values(entry.files ?? {}),
    ...Object.values(entry.modelLabels ?? {}),
    entry.source?.citation,
    entry.book,
    entry.manual,
    ...columns.flatMap(({ name, description, unit }) => [name, description, unit]),
    ...(diagram?.networks.map(({ name }) => name) ?? []),
    entry.storyText,
    entry.analysisStoryText,
    entry.modelText,
  ]
    .map((part) => part ?? '')
    .join(' ')
    .toLowerCase();
}
