import type { DataTable } from '../../../common/document/documentTypes';
import type { ConstructDataBinding } from '../../../common/document/learningTypes';
import { columnFacts } from './columnTypes';
import { type StatusCoding, statusCoding } from './roleCells';

/*
 * What the numbers in a column of statuses mean is noted when an analysis begins to read it: later cells may no longer
 * tell, as when all units still work.
 */

type Codes = Pick<ConstructDataBinding, 'codes'>;
type Reads = Pick<ConstructDataBinding, 'id' | 'map'>;

/** The codes of another binding that reads the same column. */
export function keptCodes({ id, map }: Reads, before: ConstructDataBinding | undefined): Codes {
  const isSame = before?.id === id && before.map?.status === map?.status;
  return isSame && before.codes ? { codes: before.codes } : {};
}

/** The binding with what the table's cells say, where nothing is noted yet. */
export function withCodes(binding: ConstructDataBinding, table: DataTable): ConstructDataBinding {
  const cells = binding.codes ? [] : statusesIn(table, binding);
  return cells.length ? { ...binding, codes: { status: statusCoding(cells) } } : binding;
}

/** In a form, which shows how it reads the cells: where these tell, they win over what was noted. */
export function codesInForm(reads: Reads, table: DataTable, before: ConstructDataBinding | undefined): Codes {
  const tells = statusesIn(table, reads).some((cell) => cell === '0' || cell === '2');
  const { codes } = withCodes({ ...reads, ...(tells ? {} : keptCodes(reads, before)) }, table);
  return codes ? { codes } : {};
}

function statusesIn({ columns, rows }: DataTable, { map = {} }: Reads): readonly string[] {
  const column = columns.indexOf(map.status);
  return column < 0 ? [] : columnFacts(rows, column).present;
}

export function statusCodingOf(codes: Codes['codes'], cells: readonly string[]): StatusCoding {
  return codes?.status === '1/2' || codes?.status === '0/1' ? codes.status : statusCoding(cells);
}
