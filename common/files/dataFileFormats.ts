/** The format of a data file; "qups" is a saved particle set. */
export type DataFileFormat = 'csv' | 'tsv' | 'csv.gz' | 'tsv.gz' | 'parquet' | 'zip' | 'qups';

/** The file types that a browser's file chooser offers for data. */
export const DATA_FILE_ACCEPT = '.csv,.tsv,.txt,.gz,.parquet,.zip,.qups,text/csv,text/tab-separated-values';

export const DATA_FILE_KINDS_TEXT =
  'CSV or tab-separated (also compressed, .gz), Parquet, a .zip of them, or a saved particle set (.qups)';

/** A larger zip or particle set does not open as data, since every particle would become a row in the model. */
export const ARCHIVE_OPEN_LIMIT = 5 * 1024 * 1024;

/** The first ending that fits decides, so compound endings come first. */
const FORMAT_ENDINGS: [ending: string, format: DataFileFormat][] = [
  ['.tsv.gz', 'tsv.gz'],
  ['.txt.gz', 'tsv.gz'],
  ['.gz', 'csv.gz'],
  ['.parquet', 'parquet'],
  ['.zip', 'zip'],
  ['.qups', 'qups'],
  ['.tsv', 'tsv'],
  ['.txt', 'tsv'],
  ['.csv', 'csv'],
];

/** A data file's format, told from its name alone; undefined for a name that is no data file's. */
export function dataFileFormatOf(fileName: string): DataFileFormat | undefined {
  const name = fileName.toLowerCase();
  return FORMAT_ENDINGS.find(([ending]) => name.endsWith(ending))?.[1];
}

const FIRST_BYTES: [bytes: number[], format: DataFileFormat][] = [
  [[0x50, 0x41, 0x52, 0x31], 'parquet'],
  [[0x50, 0x4b, 0x03, 0x04], 'zip'],
  [[0x1f, 0x8b], 'csv.gz'],
];

/** The same, also where the name promises a text and the file holds none. */
export function dataFileFormatIn(fileName: string, bytes: Uint8Array): DataFileFormat | undefined {
  const named = dataFileFormatOf(fileName);
  if (named !== 'csv' && named !== 'tsv') return named;
  return FIRST_BYTES.find(([first]) => first.every((byte, i) => bytes[i] === byte))?.[1] ?? named;
}

/** Archives hold several data files. */
export function isArchiveFormat(format: DataFileFormat | undefined): format is 'zip' | 'qups' {
  return format === 'zip' || format === 'qups';
}

/** Why an archive is too large to open as data, or undefined when it may be opened. */
export function particleFileSizeProblem(fileName: string, size: number): string | undefined {
  if (!isArchiveFormat(dataFileFormatOf(fileName)) || size <= ARCHIVE_OPEN_LIMIT) return undefined;
  return (
    `“${fileName}” is ${megabytes(size)}: particle sets and particle exports open as data only up to ` +
    `${megabytes(ARCHIVE_OPEN_LIMIT)}, because every particle becomes a row in the model. ` +
    'Save or export fewer particles, or export one network at a time.'
  );
}

function megabytes(size: number): string {
  const value = size / 1024 / 1024;
  return `${value.toFixed(value < 10 ? 1 : 0)} MB`;
}

/** The name of the table read from a file: the file's name without its folder and ending. */
export function tableNameFromFile(path: string): string {
  const fileName = path.split(/[/\\]/).at(-1)!;
  return fileName.replace(/\.(csv|tsv|txt)\.gz$|\.[^.]*$/i, '') || 'Data';
}
