/*
 * Builds small nodes, networks and records for elicitation tests. A test joins nodes into a
 * family, then passes the record through answered once per answer, each time going on with the
 * record it got back.
 */
import type { Network, Node, NodeConfiguration } from '../../../common/document/documentTypes';
import type { ElicitationRecord, FactorValue } from '../../../common/document/tableTypes';
import { defaultElicitation } from '../../model/elicitation/elicitationRecord';
import { setAnswer } from '../record/answers';
import { answerKey, referenceConfig } from '../record/questionCases';

export const nodeOfType = (id: string, configuration: NodeConfiguration): Node => ({
  id,
  name: id.toUpperCase(),
  configuration,
});

export const yesNo = (id: string) => nodeOfType(id, { type: 'Boolean', states: ['No', 'Yes'] });

export const labelled = (id: string, ...states: string[]) => nodeOfType(id, { type: 'Labelled', states });

/** A node below these parents, in this order, with the record that its elicitation starts with. */
export function elicitedFamily(node: Node, parents: Node[], changes: Partial<ElicitationRecord> = {}) {
  // The order of the parents decides which one is outermost in the table, so tests reorder them to
  // move the split factor.
  const network: Network = {
    id: 'net',
    name: 'Net',
    nodes: [node, ...parents],
    links: parents.map(({ id }) => ({ parent: id, child: node.id })),
  };
  // The changes come last and replace whole fields of the starting record.
  return { network, node, record: { ...defaultElicitation(network, node), ...changes } };
}

/** The record with probabilities for the usual case with these changes. */
export function answered(
  record: ElicitationRecord,
  changes: Record<string, FactorValue>,
  ...probabilities: number[]
): ElicitationRecord {
  // The key is made from the merged case, so unchanged factors keep their usual values in it.
  const config = { ...referenceConfig(record), ...changes };
  // Without changes this is the usual case itself, the baseline.
  const role = Object.keys(changes).length ? 'effect' : 'baseline';
  return setAnswer(
    record,
    { key: answerKey(config, record), role, config },
    { probabilities, source: 'typed' },
  );
}
