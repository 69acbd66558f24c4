/*
 * Strips an item read from a user's folder down to fields whose values have the expected shape.
 * `readableFields` walks the entries and looks up each key in `FIELD_TESTS`, whose tests are built
 * from the small predicates above it. Those predicates must stay above the table, since
 * `listOf(isText)` and the like run while the module loads.
 */
import { isModelDiagram } from '../../widgets/notes/structurePictures';
import type { LibraryIndexEntry } from './libraryItem';

type Test = (value: unknown) => boolean;

/** The files are the user's own and may have been written by hand: what can't be shown counts as absent. */
export function readableFields(item: unknown): Partial<LibraryIndexEntry> {
  if (!isRecord(item)) return {};
  // A key without a test passes unchecked. `hasOwn` matters for keys such as "constructor", which
  // would otherwise find an inherited function and call it as a test.
  const isReadable = ([key, value]: [string, unknown]) =>
    !Object.hasOwn(FIELD_TESTS, key) || FIELD_TESTS[key as keyof LibraryIndexEntry]!(value);
  // A field stays or goes as a whole: tags of ['dam', 3] are dropped, 'dam' included.
  return Object.fromEntries(Object.entries(item).filter(isReadable));
}

const isText: Test = (value) => typeof value === 'string';
/**
 * Nothing is converted, so '3' fails, and so do NaN and Infinity.
 */
const isNumber: Test = (value) => Number.isFinite(value);
const isRecord = (value: unknown): value is Record<string, unknown> =>
  !!value && typeof value === 'object' && !Array.isArray(value);
const listOf =
  (test: Test): Test =>
  (value) =>
    Array.isArray(value) && value.every(test);
const recordOf =
  (test: Test): Test =>
  (value) =>
    isRecord(value) && Object.values(value).every(test);
const isColumn: Test = (value) =>
  isRecord(value) && isText(value.name) && recordOf((each) => isText(each) || isNumber(each))(value);

/** What the library shows or searches. */
const FIELD_TESTS: Partial<Record<keyof LibraryIndexEntry, Test>> = {
  title: isText,
  summary: isText,
  book: isText,
  draft: isText,
  simulation: isText,
  modified: isText,
  created: isText,
  real: (value) => typeof value === 'boolean',
  networks: isNumber,
  nodes: isNumber,
  rows: isNumber,
  tags: listOf(isText),
  images: listOf(isText),
  suggests: listOf(isText),
  seeAlso: listOf(isText),
  related: listOf(isText),
  uses: listOf(isText),
  supersedes: listOf(isText),
  files: recordOf(isText),
  modelLabels: recordOf(isText),
  storyImages: recordOf(isText),
  source: recordOf(isText),
  facets: recordOf((value) => isText(value) || listOf(isText)(value)),
  columns: listOf(isColumn),
  diagram: isModelDiagram,
  structures: recordOf(isModelDiagram),
  // Only the library's own index has these.
  preview: () => false,
  manual: () => false,
  modelText: () => false,
  analysisStoryText: () => false,
};
