import { sharedColumn } from '../work/sharedColumns';

/** Records as JSON, with what that lacks: maps, columns, and numbers that are not finite. */
export function recordsText(records: unknown): string {
  return JSON.stringify(records, (_, value) => {
    if (value instanceof Map) return { $map: [...value] };
    if (value instanceof Float64Array)
      return { $column: Buffer.from(value.buffer, value.byteOffset, value.byteLength).toString('base64') };
    return typeof value === 'number' && !Number.isFinite(value) ? { $number: String(value) } : value;
  });
}

/** `token`: of the document that they belong to now. */
export function readRecords<T>(text: string, token: string): T {
  return JSON.parse(text, (key, value) => {
    if (key === 'token') return token;
    if (value?.$map) return new Map(value.$map);
    if (value?.$number) return Number(value.$number);
    return typeof value?.$column === 'string' ? columnOf(value.$column) : value;
  });
}

function columnOf(text: string) {
  const bytes = Buffer.from(text, 'base64');
  const column = sharedColumn(bytes.length / Float64Array.BYTES_PER_ELEMENT);
  new Uint8Array(column.buffer).set(bytes);
  return column;
}
