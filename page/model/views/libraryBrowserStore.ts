import { create } from 'zustand';

export type ShelfId = 'dataSet' | 'caseStudy' | 'example' | 'tutorial' | 'user';

/** A shelf of the library, or the starred items of all. */
export type BrowserShelf = ShelfId | 'favourites';

interface LibraryBrowserState {
  open: boolean;
  shelf: BrowserShelf;
  /** What is searched for. */
  text: string;
  /** The chosen values of each facet. */
  facets: Record<string, string[]>;
  /** The item whose page is shown. */
  selected: string | null;
  /** Without a shelf, on the one shown last. */
  openLibrary(shelf?: BrowserShelf): void;
  openItem(id: string, shelf: BrowserShelf): void;
  closeLibrary(): void;
  setShelf(shelf: BrowserShelf): void;
  setText(text: string): void;
  toggleFacet(facet: string, value: string): void;
  clearFacets(): void;
  select(id: string | null): void;
}

export const useLibraryBrowser = create<LibraryBrowserState>()((set) => ({
  open: false,
  shelf: 'caseStudy',
  text: '',
  facets: {},
  selected: null,
  openLibrary: (shelf) => set({ open: true, selected: null, ...(shelf && { shelf }) }),
  openItem: (selected, shelf) => set({ open: true, shelf, text: '', facets: {}, selected }),
  closeLibrary: () => set({ open: false, selected: null }),
  setShelf: (shelf) => set({ shelf, selected: null, facets: {} }),
  setText: (text) => set({ text, selected: null }),
  toggleFacet: (facet, value) =>
    set(({ facets }) => {
      const chosen = facets[facet] ?? [];
      const others = chosen.filter((each) => each !== value);
      const next = others.length < chosen.length ? others : [...chosen, value];
      return { facets: { ...facets, [facet]: next }, selected: null };
    }),
  clearFacets: () => set({ facets: {} }),
  select: (selected) => set({ selected }),
}));

export const { openLibrary, closeLibrary } = useLibraryBrowser.getState();
