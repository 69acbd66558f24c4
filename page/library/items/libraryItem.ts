import type { ShelfId } from '../../model/views/libraryBrowserStore';
import type { ModelDiagram } from '../../widgets/notes/structurePictures';

/** An item of the library as its `item.json` holds it. */
export interface LibraryItem {
  /** "zorvik/<folder>", or "user/<folder>" in My Library. */
  id: string;
  shelf: ShelfId;
  title: string;
  summary: string;
  /** One value or several of each facet. */
  facets: Record<string, string | string[]>;
  tags?: string[];
  /** File names by role: `model`, `model2` …, `story`, `data`. */
  files: Record<string, string>;
  /** What the button of a model file says. */
  modelLabels?: Record<string, string>;
  networks?: number;
  nodes?: number;
  /** False: the data are made up. */
  real?: boolean;
  rows?: number;
  columns?: LibraryColumn[];
  /** Kinds of analyses that suit a data set. */
  suggests?: string[];
  source?: LibrarySource;
  /** The calculation that checked the item. */
  engine?: object | object[];
  /** A section of the textbook. */
  book?: string;
  /** What is still open while the item is a draft. */
  draft?: string;
  seeAlso?: string[];
  related?: string[];
  uses?: string[];
  supersedes?: string[];
  /** How made-up data were made. */
  simulation?: string;
  dataFiles?: string[];
  /** Picture files; the first is the card's. */
  images?: string[];
  diagram?: ModelDiagram;
  /** The pictures and structures that the description shows, by name. */
  storyImages?: Record<string, string>;
  structures?: Record<string, ModelDiagram>;
  /** ISO 8601. */
  modified?: string;
  created?: string;
}

export interface LibraryColumn {
  name: string;
  type: string;
  role?: string;
  unit?: string;
  description?: string;
  /** How many trials each row counts. */
  trials?: number;
}

interface LibrarySource {
  citation?: string;
  licence?: string;
  retrieved?: string;
  url?: string;
}

/** An item as the browser lists it. */
export interface LibraryIndexEntry extends LibraryItem {
  /** The item's folder: under the library's, or in My Library. */
  path: string;
  storyText?: string;
  analysisStoryText?: string;
  preview?: DataPreview;
  /** Read by the search alone. */
  manual?: string;
  modelText?: string;
  /** In My Library. */
  user?: true;
}

/** What a data set's page shows of its data. */
export interface DataPreview {
  series?: { x: string[]; y: (number | null)[]; column: string };
  histogram?: ValueHistogram;
  head?: string[];
  rows?: string[][];
}

/** Counts in equal bins between two ends. */
export interface ValueHistogram {
  column: string;
  counts: number[];
  /** One for each bin, where the values are categories. */
  labels?: string[];
  lo: number;
  hi: number;
}

export interface LibraryIndex {
  items: LibraryIndexEntry[];
  catalogue: { shelves: { id: ShelfId; label: string }[]; facets: LibraryFacet[] };
}

export interface LibraryFacet {
  id: string;
  label: string;
  /** In the order in which they are listed. */
  values: string[];
  /** Absent: it is for every shelf. */
  shelves?: string[];
}
