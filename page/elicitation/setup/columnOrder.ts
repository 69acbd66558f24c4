import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { asksEveryCase, isDiscreteFactor, partitionFactors } from '../../model/elicitation/partitionFactors';

/** The list with one of its items moved by a step; the same list where there is no room. */
export function moveInOrder(list: string[], index: number, step: 1 | -1): string[] {
  const target = index + step;
  if (target < 0 || target >= list.length) return list;
  return list.with(index, list[target]).with(target, list[index]);
}

/** The partition factors stay in front of the table, so whatever is moved there splits it. */
export function partitionByAfterReorder(record: ElicitationRecord, order: string[]): string[] | undefined {
  const { partitionBy, parents } = record;
  const count = partitionFactors(record).length;
  if (!count || asksEveryCase(record)) return partitionBy;
  const first = order.slice(0, count);
  const discrete = new Set(parents.filter(isDiscreteFactor).map(({ id }) => id));
  return first.every((id) => discrete.has(id)) ? first : partitionBy;
}
