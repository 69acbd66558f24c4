/*
 * Checks what a file's name alone tells, its format and its table's name, and which sizes are
 * refused.
 */
import { expect, test } from 'vitest';
import {
  ARCHIVE_OPEN_LIMIT,
  dataFileFormatOf,
  particleFileSizeProblem,
  tableNameFromFile,
} from './dataFileFormats';

test.each([
  ['/data/daily.part.CSV.gz', 'csv.gz', 'daily.part'],
  ['C:\\data\\x.TXT.GZ', 'tsv.gz', 'x'],
  ['a.b.parquet', 'parquet', 'a.b'],
  ['.csv', 'csv', 'Data'],
  ['rows.json', undefined, 'rows'],
])('%s is %s and gives the table %s', (path, format, table) => {
  expect(dataFileFormatOf(path)).toBe(format);
  expect(tableNameFromFile(path)).toBe(table);
});

test('an archive above the limit is refused, one of exactly the limit and a plain file are not', () => {
  expect(particleFileSizeProblem('set.qups', ARCHIVE_OPEN_LIMIT)).toBeUndefined();
  expect(particleFileSizeProblem('rows.csv', 100 * ARCHIVE_OPEN_LIMIT)).toBeUndefined();
  // A size of 10 MB or more is written without decimals and a smaller one with one decimal, so
  // 12.4 becomes “12 MB” and the limit reads “5.0 MB”.
  expect(particleFileSizeProblem('set.qups', 12.4 * 1024 * 1024)).toContain(
    '“set.qups” is 12 MB: particle sets and particle exports open as data only up to 5.0 MB,',
  );
});
