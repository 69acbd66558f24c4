import { brotliDecompressSync, gunzipSync } from 'node:zlib';
import { decompress } from 'fzstd';
import { type Compressors, parquetMetadata, parquetRead, parquetSchema, type SchemaElement } from 'hyparquet';
import { parquetWriteBuffer } from 'hyparquet-writer';
import { MOST_CELLS } from '../../common/files/delimitedText';
import { Refusal } from '../work/refusal';

export interface TextTable {
  columns: string[];
  rows: string[][];
}

/** The table of a Parquet file as texts; a missing value is an empty text. */
export async function readParquet(bytes: Uint8Array): Promise<TextTable> {
  try {
    const file = new Uint8Array(bytes).buffer;
    const metadata = parquetMetadata(file);
    const columns = parquetSchema(metadata).children.map(({ element }) => element);
    if (Number(metadata.num_rows) * columns.length > MOST_CELLS) {
      throw new Refusal(`The table has more than ${MOST_CELLS.toLocaleString('en')} cells.`);
    }
    let rows: string[][] = [];
    await parquetRead({
      file,
      metadata,
      compressors: COMPRESSORS,
      geoparquet: false,
      onComplete: (read) => {
        rows = read.map((row) => columns.map((column, i) => cellText(row[i], column)));
      },
    });
    return { columns: columns.map(({ name }) => name), rows };
  } catch (error) {
    if (error instanceof Refusal) throw error;
    const reason = (error as Error).message.replace(/^parquet /, '').replace(/\.$/, '');
    throw new Refusal(`This Parquet file cannot be read: ${reason}.`);
  }
}

/** Beside Snappy, which the reader brings along. */
const COMPRESSORS: Compressors = {
  GZIP: (packed, length) => gunzipSync(packed, atMost(length)),
  BROTLI: (packed, length) => brotliDecompressSync(packed, atMost(length)),
  // Only newer versions of the runtime could do it themselves.
  ZSTD: (packed, length) => decompress(packed, new Uint8Array(length)),
};

function atMost(length: number) {
  return { maxOutputLength: Math.max(1, length) };
}

function cellText(value: unknown, column: SchemaElement): string {
  if (value === null || value === undefined || Number.isNaN(value)) return '';
  if (typeof value === 'number') return column.type === 'FLOAT' ? singleText(value) : String(value);
  if (value instanceof Date) {
    if (Number.isNaN(value.getTime())) return '';
    const isDay = column.converted_type === 'DATE' || column.logical_type?.type === 'DATE';
    return isDay ? value.toISOString().slice(0, 10) : value.toISOString();
  }
  if (typeof value === 'object') {
    return JSON.stringify(value, (_, inner) => (typeof inner === 'bigint' ? Number(inner) : inner));
  }
  return String(value);
}

/** The shortest text that gives the same 32-bit number: 0.1, not 0.10000000149011612. */
function singleText(value: number): string {
  for (let digits = 1; digits < 9; digits++) {
    const short = Number(value.toPrecision(digits));
    if (Math.fround(short) === value) return String(short);
  }
  return String(Number(value.toPrecision(9)));
}

/** A Parquet file: numbers where every filled cell of a column is one, else texts, as in the columns named for that. */
export function writeParquet({ columns, rows }: TextTable, textColumns: readonly string[] = []): Uint8Array {
  if (!columns.length) throw new Refusal('The table has no columns.');
  const columnData = columns.map((name, i) => {
    const cells = rows.map((row) => row[i] || null);
    const filled = cells.filter((cell) => cell !== null);
    return filled.length && !textColumns.includes(name) && filled.every(isDouble)
      ? { name, type: 'DOUBLE' as const, data: cells.map((cell) => (cell === null ? null : Number(cell))) }
      : { name, type: 'STRING' as const, data: cells };
  });
  return new Uint8Array(parquetWriteBuffer({ columnData }));
}

/** Codes such as "007" and numbers with more digits than a double holds stay texts, or they would change. */
function isDouble(cell: string) {
  if (!/^-?(0|[1-9]\d*)?(\.\d+)?(e[-+]?\d+)?$/i.test(cell) || !Number.isFinite(Number(cell))) return false;
  return cell.replace(/e.*|\D/gi, '').length <= 15 || String(Number(cell)) === cell;
}
