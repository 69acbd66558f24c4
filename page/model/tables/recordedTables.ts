import type { Network, Node } from '../../../common/document/documentTypes';
import { stateCount } from '../../../common/document/nodePredicates';
import { parentStates } from '../../../common/document/parentCombinations';
import type { NodeTable } from '../../../common/document/tableTypes';
import { buildAsymmetricTable } from './asymmetricTables';
import { tableOfFunction } from './booleanFunctions';
import { type CompiledRules, compileDecisionRules } from './decisionRules';
import { builtWithinLimit } from './gridByColumns';
import { classifyTableForm } from './tableForm';

// Three forms keep a record beside the table, which is written from it.

export type RecordedForm = keyof typeof WRITERS;

/** What a record writes into the table of its node. May throw an NptTooLargeError. */
const WRITERS = {
  boolean: tableOfFunction,
  asymmetric: (network: Network, node: Node, { asymmetric }: NodeTable): CompiledRules => ({
    type: 'Manual',
    probabilities: buildAsymmetricTable(parentStates(network, node), stateCount(node), asymmetric!),
  }),
  rules: (network: Network, node: Node, { rules }: NodeTable): CompiledRules =>
    compileDecisionRules(network, node, rules!),
};

/**
 * The form whose record says what the node's table is; nothing for a table that was written or edited otherwise, as it
 * is while a function has been chosen but no parent for it. Without a network the record is believed.
 */
export function recordedForm(network: Network | undefined, node: Node): RecordedForm | undefined {
  const { table } = node.configuration;
  if (!table || table.manualEdited || !(table.boolean || table.asymmetric || table.rules)) return undefined;
  const { storedForm } = classifyTableForm(network, node);
  if (!isRecordedForm(storedForm) || !table[storedForm]) return undefined;
  return storedForm === 'boolean' && !table.boolean!.parentIds.length ? undefined : storedForm;
}

/** The table that the form's record gives; the stored grid where one would be too large. */
export function tableFromRecord(
  network: Network,
  node: Node,
  form: RecordedForm,
  table: NodeTable = node.configuration.table ?? {},
): CompiledRules {
  const stored: CompiledRules = { type: 'Manual', probabilities: table.probabilities ?? [] };
  return builtWithinLimit(() => WRITERS[form](network, node, table), stored);
}

export function isRecordedForm(form: string): form is RecordedForm {
  return Object.hasOwn(WRITERS, form);
}
