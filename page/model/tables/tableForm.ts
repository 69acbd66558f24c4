import type { Network, Node } from '../../../common/document/documentTypes';
import { isSimulationNode } from '../../../common/document/nodePredicates';
import { linkedParents } from '../../../common/document/parentCombinations';
import type {
  BooleanFunctionSpec,
  DecisionRulesSpec,
  NodeTable,
  TableForm,
} from '../../../common/document/tableTypes';
import {
  booleanSpecMatches,
  functionOfParents,
  parseBooleanFunction,
  withNumbersOf,
} from './booleanFunctions';
import { readDecisionClauses } from './clauseRules';
import { isExpressionTable } from './compiledTables';
import { rulesNeedTree } from './conditionTreeEdits';
import { rulesMatchExpression } from './decisionRules';
import { readDecisionRules } from './readDecisionRules';
import { singleExpressionOf } from './tableStash';

export interface TableFormInfo {
  /** The form that editors show. */
  form: TableForm;
  /** The form of the table itself; another one is shown when a parent is simulated. */
  storedForm: TableForm;
  simParent: boolean;
  /** The stored records, as long as they still say what the table says. */
  liveBooleanStash?: BooleanFunctionSpec;
  liveRulesStash?: DecisionRulesSpec;
  /** What a plain expression reads as. */
  recognisedBoolean?: BooleanFunctionSpec;
  recognisedRules?: DecisionRulesSpec;
}

/** Whether the node is defined by expressions, or is about to be. A grid counts until one is written. */
export function isComputedNode(node: Node): boolean {
  const { mode, probabilities } = node.configuration.table ?? {};
  return (
    isExpressionTable(node) || (!probabilities?.length && (mode === 'expression' || mode === 'partitioned'))
  );
}

export function isPartitionedTable({ configuration: { table } }: Node): boolean {
  return table?.type === 'Partitioned' || table?.mode === 'partitioned';
}

/** Tells in which of the six forms the node's table is. */
export function classifyTableForm(network: Network | undefined, node: Node): TableFormInfo {
  const table = node.configuration.table ?? {};
  const simParent = linkedParents(network, node).some(isSimulationNode);
  const live = liveRecords(network, node, table);
  const mode = isStale(table, live) ? undefined : table.mode;
  const recognised = network ? recognisedForms(network, node, table, live, mode) : {};
  const storedForm = mode ?? formWithoutMode(node, table, { ...live, ...recognised });
  const isGridForm = storedForm === 'manual' || storedForm === 'asymmetric' || storedForm === 'boolean';
  return {
    form: simParent && isGridForm ? 'expression' : storedForm,
    storedForm,
    simParent,
    ...live,
    ...recognised,
  };
}

type LiveRecords = Pick<TableFormInfo, 'liveBooleanStash' | 'liveRulesStash'>;
type RecognisedForms = Pick<TableFormInfo, 'recognisedBoolean' | 'recognisedRules'>;

function liveRecords(network: Network | undefined, node: Node, table: NodeTable): LiveRecords {
  const { boolean, rules, mode } = table;
  // A grid that a form wrote may have an expression of earlier days beside it, which says nothing about it.
  const isGrid = table.type === 'Manual';
  const expressionFor = (form: TableForm) => (isGrid && mode === form ? '' : singleExpressionOf(table));
  const liveFunction = (within: Network) => {
    if (!boolean) return undefined;
    // Without an input a function has written nothing that could be at odds with it.
    if (mode === 'boolean' && !functionOfParents(within, node, boolean).parentIds.length) return boolean;
    const written = expressionFor('boolean');
    const isLive = booleanSpecMatches(within, node, boolean, written);
    return isLive ? withNumbersOf(within, node, boolean, written) : undefined;
  };
  const rulesLive = rules && (!network || rulesMatchExpression(network, node, rules, expressionFor('rules')));
  return {
    liveBooleanStash: network ? liveFunction(network) : boolean,
    liveRulesStash: rulesLive ? rules : undefined,
  };
}

/** Whether the record of the table's form no longer says what the table does. */
function isStale({ mode, boolean, rules }: NodeTable, live: LiveRecords) {
  if (mode === 'boolean') return !!boolean && !live.liveBooleanStash;
  return mode === 'rules' && !!rules && !live.liveRulesStash;
}

/** What an expression without a record of its form reads as. */
function recognisedForms(
  network: Network,
  node: Node,
  table: NodeTable,
  live: LiveRecords,
  mode: TableForm | undefined,
): RecognisedForms {
  const expression = table.type === 'Expression' ? table.expressions?.[0] : undefined;
  if (!expression?.trim() || live.liveBooleanStash || mode) return {};
  const recognisedBoolean = table.mode ? undefined : parseBooleanFunction(network, node, expression);
  if (recognisedBoolean) return { recognisedBoolean };
  const rules = live.liveRulesStash ? undefined : readDecisionRules(network, node, expression);
  // The expression form edits a flat rule just as well.
  const isFlat = rules && !rulesNeedTree(rules) && readDecisionClauses(expression);
  return rules && !isFlat ? { recognisedRules: rules } : {};
}

function formWithoutMode(node: Node, table: NodeTable, found: LiveRecords & RecognisedForms): TableForm {
  const { type } = table;
  if (type === 'Partitioned' || table.partitions?.length) return 'partitioned';
  if (isSimulationNode(node)) return 'expression';
  if (table.manual) return 'manual';
  if (found.liveBooleanStash) return 'boolean';
  if (table.asymmetric && type !== 'Expression') return 'asymmetric';
  if (found.liveRulesStash) return 'rules';
  if (found.recognisedBoolean) return 'boolean';
  if (found.recognisedRules) return 'rules';
  return type === 'Expression' ? 'expression' : 'manual';
}
