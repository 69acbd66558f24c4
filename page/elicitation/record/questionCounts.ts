import type { Network, Node } from '../../../common/document/documentTypes';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { elicitationKind } from '../../model/elicitation/elicitationTypes';
import { isPartitionedRecord, partEffectsMode } from '../../model/elicitation/partitionFactors';
import { askedParts, partElicitation } from './elicitationParts';
import { askedValues, hasOneEffect, valueCount } from './questionCases';

interface QuestionCount {
  /** The answers that pin the table down, without the checks. */
  minimum: number;
  /** The table columns that they fill; none when a factor is a number. */
  columns?: number;
}

/** How many answers the record needs. */
export function requiredAnswers(network: Network, node: Node, record: ElicitationRecord): QuestionCount {
  const whole = questionCount(network, node, record);
  if (!isPartitionedRecord(record)) return whole;
  const asked = askedParts(network, record);
  if (!asked.length) return { ...whole, minimum: 0 };
  const { minimum } = questionCount(network, node, partElicitation(record, asked[0]));
  const separate = partEffectsMode(record) === 'separate';
  return { ...whole, minimum: separate ? minimum * asked.length : minimum + asked.length - 1 };
}

/** As if the record had no parts. */
function questionCount(network: Network, node: Node, record: ElicitationRecord): QuestionCount {
  const effects = record.parents.map((factor) => {
    if (factor.kind === 'continuous') return askedValues(network, node, record, factor).length;
    const others = valueCount(network, factor.id) - 1;
    return hasOneEffect(node, record, factor) ? Math.min(1, others) : others;
  });
  const pairs = record.interactions.map(
    ([first, second]) => (valueCount(network, first) - 1) * (valueCount(network, second) - 1),
  );
  const minimum = [...effects, ...pairs].reduce((sum, count) => sum + count, 1);
  if (record.parents.some(({ kind }) => kind === 'continuous')) return { minimum };
  return {
    minimum,
    columns: record.parents.reduce((product, { id }) => product * valueCount(network, id), 1),
  };
}

/** Whether the expert is also asked what the fit could have told. */
export function checksEnabled(network: Network, node: Node, record: ElicitationRecord): boolean {
  if (record.checks !== undefined) return record.checks;
  if (elicitationKind(node) === 'ranked' && record.model.link === 'auto') return true;
  const { minimum, columns } = requiredAnswers(network, node, record);
  return columns === undefined || minimum * 3 <= columns;
}

/** Answers can only outweigh one another when there are more than needed. */
export function hasExtraAnswers(network: Network, node: Node, record: ElicitationRecord): boolean {
  return record.answers.length > requiredAnswers(network, node, record).minimum;
}
