import type { Network } from '../../../common/document/documentTypes';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { asksEveryCase, isPartitionedRecord } from '../../model/elicitation/partitionFactors';
import { partKeyOf, partLabel } from '../record/elicitationParts';
import type { ElicitationQuestion } from '../record/questionCases';

/** For each question the heading above it: of a table in parts, where another part begins. */
export function partHeadings(
  network: Network,
  record: ElicitationRecord,
  questions: ElicitationQuestion[],
): (string | undefined)[] {
  // Asked one by one, the cases name themselves.
  if (!isPartitionedRecord(record) || asksEveryCase(record)) return questions.map(() => undefined);
  const keys = questions.map(({ config }) => partKeyOf(record, config));
  return questions.map(({ config }, i) =>
    keys[i] === keys[i - 1]
      ? undefined
      : `Partition · ${partLabel(network, record, { key: keys[i], states: config })}`,
  );
}
