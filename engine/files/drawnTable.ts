import { parquetWriteBuffer } from 'hyparquet-writer';
import type { HeldDraws } from '../calculation/populations';
import type { Stop } from '../work/stop';

/** Draws as a table: a column for each node, a row for each draw. */
export interface DrawnTable {
  columns: DrawnColumn[];
  rows: number;
  /** The draw in a row. */
  drawAt(row: number): number;
}

export interface DrawnColumn {
  name: string;
  /** Positions for a column with states. */
  values: Float64Array;
  states?: string[];
}

interface NamedNode {
  id: string;
  name: string;
}

/** The columns of some nodes, by their names or else their ids; a name that comes again gets a number. */
export function drawnColumns(
  nodes: NamedNode[],
  draws: HeldDraws,
  header?: string,
  taken = new Set<string>(),
) {
  return nodes.flatMap((node): DrawnColumn[] => {
    const drawn = draws.nodes.get(node.id);
    if (!drawn) return [];
    const name = uniqueName((header === 'name' && node.name.trim()) || node.id, taken);
    return [{ name, values: drawn.column, states: drawn.states }];
  });
}

export function uniqueName(wanted: string, taken: Set<string>): string {
  let name = wanted;
  for (let number = 2; taken.has(name); number++) name = `${wanted} (${number})`;
  taken.add(name);
  return name;
}

const ROWS_PER_PIECE = 5000;

/** The table as comma-separated text, piece by piece. */
export function* csvPieces({ columns, rows, drawAt }: DrawnTable, stop: Stop): Generator<string> {
  yield `${columns.map(({ name }) => csvCell(name)).join(',')}\n`;
  const states = columns.map((column) => column.states?.map(csvCell));
  for (let first = 0; first < rows; first += ROWS_PER_PIECE) {
    stop.check();
    let text = '';
    for (let row = first; row < Math.min(rows, first + ROWS_PER_PIECE); row++) {
      const draw = drawAt(row);
      columns.forEach(({ values }, i) => {
        const value = values[draw];
        const cell = states[i] ? states[i][value] : Number.isNaN(value) ? '' : value;
        text += i ? `,${cell ?? ''}` : (cell ?? '');
      });
      text += '\n';
    }
    yield text;
  }
}

/** Readers take a text line by line, so no cell may hold a line break. */
function csvCell(text: string): string {
  const line = text.replace(/[\r\n\t]+/g, ' ');
  return /[",]/.test(line) ? `"${line.replaceAll('"', '""')}"` : line;
}

/** The table as a Parquet file. `single`: numbers of 32 bits. */
export function drawnParquet({ columns, rows, drawAt }: DrawnTable, stop: Stop, single = false): Uint8Array {
  const order = Uint32Array.from({ length: rows }, (_, row) => drawAt(row));
  const columnData = columns.map(({ name, values, states }) => {
    stop.check();
    if (states)
      return {
        name,
        type: 'STRING' as const,
        data: Array.from(order, (draw) => states[values[draw]] ?? null),
      };
    return single
      ? { name, type: 'FLOAT' as const, data: Float32Array.from(order, (draw) => values[draw]) }
      : { name, type: 'DOUBLE' as const, data: Float64Array.from(order, (draw) => values[draw]) };
  });
  return new Uint8Array(parquetWriteBuffer({ columnData }));
}
