/*
 * Turns the library's folders into one index: for each item its own description, its texts, and,
 * where it has them, a preview of its data and the facts of its model. Files are read
 * synchronously, shelf by shelf, and the facet values are gathered only after that, because they
 * come from the finished entries. A file that an item names but does not have makes the whole
 * build throw. The data preview is a time series, a histogram or category counts, depending on the
 * roles and the contents of the columns.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Model, Network } from '../common/document/documentTypes';
import { type DelimitedTable, parseDelimitedText } from '../common/files/delimitedText';
import type {
  DataPreview,
  LibraryColumn,
  LibraryIndex,
  LibraryIndexEntry,
  LibraryItem,
} from '../page/library/items/libraryItem';
import { modelDiagram } from '../page/widgets/notes/structurePictures';

/** The shelves with their folders, in the order in which they are listed. */
const SHELVES = [
  { id: 'caseStudy', label: 'Case studies', folder: 'case-studies' },
  { id: 'example', label: 'Examples', folder: 'examples' },
  { id: 'dataSet', label: 'Data sets', folder: 'data-sets' },
] as const;

/**
 * The keys are looked up in the facets of each item, so they must be spelled as in item.json; the
 * texts are the labels shown.
 */
const FACETS = { domain: 'Domain', task: 'Task', method: 'Method', size: 'Size' };
const SERIES_VALUES = 500;
const HISTOGRAM_BINS = 20;
const ROWS_SHOWN = 8;

/** What the page lists of the library, read from its items' folders. */
export function buildLibraryIndex(library: string): LibraryIndex {
  // A shelf without a folder gives no items. Sorting makes the order independent of the file
  // system, and every entry of a folder is taken as an item, so each needs an item.json.
  const items = SHELVES.flatMap(({ folder }) =>
    existsSync(join(library, folder))
      ? readdirSync(join(library, folder))
          .sort()
          .map((item) => indexEntry(library, `${folder}/${item}`))
      : [],
  );
  const shelves = SHELVES.map(({ id, label }) => ({ id, label }));
  const facets = Object.entries(FACETS).map(([id, label]) => ({ id, label, values: facetValues(items, id) }));
  return { items, catalogue: { shelves, facets } };
}

/**
 * Items without this facet add nothing, and a value that several items have is listed once.
 */
const facetValues = (items: LibraryIndexEntry[], id: string) =>
  [...new Set(items.flatMap(({ facets }) => facets[id] ?? []))].sort();

function indexEntry(library: string, path: string): LibraryIndexEntry {
  const read = (file: string) => readFileSync(join(library, path, file), 'utf8');
  const item: LibraryItem = JSON.parse(read('item.json'));
  const { files, columns } = item;
  const table = files.data ? parseDelimitedText(read(files.data)) : undefined;
  // The later fields win over those of the same name in item.json. Spreading an undefined value
  // adds no key, so an item without data or a model simply lacks those fields.
  return {
    ...item,
    path,
    storyText: read(files.story),
    ...(files.analysis && { analysisStoryText: read(files.analysis) }),
    ...(table && { rows: table.rows.length, preview: dataPreview(table, columns) }),
    ...(files.model && modelFields(JSON.parse(read(files.model)).model)),
  };
}

/**
 * The count and the searchable names cover all nodes, hidden ones too; only the diagram leaves
 * those out.
 */
function modelFields(model: Model): Partial<LibraryIndexEntry> {
  const nodes = model.networks.flatMap((network) => network.nodes);
  return {
    networks: model.networks.length,
    nodes: nodes.length,
    diagram: modelDiagram({ ...model, networks: model.networks.map(asOnCanvas) }),
    modelText: nodes.map(({ name }) => name).join(' '),
  };
}

/** Without the nodes that hold a learning network's rows: they would fill the picture. */
function asOnCanvas(network: Network): Network {
  // Only an explicit false hides a node, so one without graphics stays.
  return { ...network, nodes: network.nodes.filter(({ graphics }) => graphics?.visible !== false) };
}

/**
 * The first outcome or value column: over time where there is a column for it, else how it is spread. Without such a
 * column, how long things lasted.
 */
function dataPreview({ columns: head, rows }: DelimitedTable, columns: LibraryColumn[] = []): DataPreview {
  // The order of the columns decides, not that of the roles: a value column listed before an
  // outcome column is taken.
  const named = (...roles: string[]) => columns.find(({ role }) => role && roles.includes(role))?.name;
  const time = named('time');
  const column = named('outcome', 'value') ?? time;
  const cells = (name: string) => rows.map((row) => row[head.indexOf(name)]!);
  const preview = { head, rows: rows.slice(0, ROWS_SHOWN) };
  if (!column) return preview;
  // Number('') would be 0, so a blank cell becomes null and is not mistaken for a measurement.
  const values = cells(column).map((cell) => (cell === '' ? null : Number(cell)));
  // A single cell that is no number makes the whole column one of categories.
  if (values.some(Number.isNaN))
    return { ...preview, histogram: { column, ...categoryCounts(cells(column)) } };
  if (!time || time === column)
    return { ...preview, histogram: { column, ...histogram(values.filter((value) => value !== null)) } };
  // Thins long tables: 1200 rows give a step of 3 and so 400 points. The same filter goes over x
  // and y, which keeps each value with its time.
  const step = Math.ceil(rows.length / SERIES_VALUES);
  const isShown = (_: unknown, i: number) => i % step === 0;
  return { ...preview, series: { column, x: cells(time).filter(isShown), y: values.filter(isShown) } };
}

/** In the order in which they come, which is theirs where they have one. */
function categoryCounts(values: string[]) {
  const labels = [...new Set(values.filter((value) => value !== ''))];
  const counts = labels.map((label) => values.filter((value) => value === label).length);
  // Each label has a bin one unit wide, so three labels span 0 to 3.
  return { counts, labels, lo: 0, hi: labels.length };
}

/** Counts get a bin each. */
function histogram(values: number[]) {
  const [least, greatest] = [Math.min(...values), Math.max(...values)];
  const isCounted = values.every(Number.isInteger) && greatest - least < HISTOGRAM_BINS;
  // Whole numbers from 2 to 5 give the range 1.5 to 5.5 with four bins, each centred on its
  // number.
  const [lo, hi] = isCounted ? [least - 0.5, greatest + 0.5] : [least, greatest];
  const counts = Array<number>(isCounted ? hi - lo : HISTOGRAM_BINS).fill(0);
  for (const value of values) {
    // When all values are the same fraction the range is 0, and dividing by 1 instead puts them in
    // the first bin.
    const bin = Math.floor(((value - lo) / (hi - lo || 1)) * counts.length);
    // The greatest value can land one past the end, as 40 does in a range of 0 to 40 with 20 bins,
    // so it is put in the last.
    counts[Math.min(bin, counts.length - 1)]! += 1;
  }
  return { counts, lo, hi };
}
