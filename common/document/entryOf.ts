/** The record's own entry: a network may have the id "constructor". */
export function entryOf<Entry>(
  record: Readonly<Record<string, Entry>> | undefined,
  key: string,
): Entry | undefined {
  return record && Object.hasOwn(record, key) ? record[key] : undefined;
}
