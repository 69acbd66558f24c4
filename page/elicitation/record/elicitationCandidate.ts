/*
 * Decides from a node's stored table whether its numbers rest on judgement, and words the reason
 * for it. The checks go from what rules a node out, over answers already given and the lack of
 * parents, to the form that the table was filled in, and last to its probabilities and
 * expressions. The first check that settles the matter wins, so their order is part of the result.
 * The user's own choice is not looked at here, and byHand stays unset.
 */
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { stateCount } from '../../../common/document/nodePredicates';
import { isCategoricalType } from '../../../common/document/nodeTypeClasses';
import { nodeParents } from '../../../common/document/parentCombinations';
import type { NodeTable } from '../../../common/document/tableTypes';
import { parseExpressionCall } from '../../../common/expressions/expressionCall';
import { elicitationBlocker } from '../../model/elicitation/elicitationRecord';
import { caseAppliesToNetwork } from '../../model/networks/ownedNetworks';
import { stateOfLiteralExpression } from '../../model/tables/clauseRules';
import { PARENT_AGGREGATES, scanExpressionNames } from '../../rules/expressions/expressionScan';
import { tableColumnCount } from './answeredColumns';

/** Whether a node belongs on the list of nodes to elicit, and why. */
export interface ListCandidate {
  listed: boolean;
  reason: string;
  /** The user said so. */
  byHand?: true;
}

/** Calls whose weights are judgements, and how such a table is named. */
const JUDGEMENT_FORMS = new Map([
  ['MultinomialLogit', 'logit table'],
  ['Probit', 'logit table'],
  ['TNormal', 'weighted function'],
]);

/** A node is listed when its table rests on judgement. */
export function elicitationCandidate(model: Model, network: Network, node: Node): ListCandidate {
  const blocker = elicitationBlocker(network, node, model);
  if (blocker) return off(blocker);
  // This comes before the check for answers, so even an elicited node is off the list once every
  // case that applies has a finding for it.
  if (isAlwaysObserved(model, network, node))
    return off('Observed in every case: its own table is never used.');
  const { table = {} } = node.configuration;
  if (table.elicitation?.answers.length) return on('Elicited.');
  if (!nodeParents(network, node).length) return on('A prior: the node has no parents.');
  return formCandidate(table) ?? tableCandidate(network, node, table);
}

function isAlwaysObserved(model: Model, network: Network, node: Node) {
  const cases = model.dataSets.filter((each) => caseAppliesToNetwork(model, network, each));
  const isObserved = ({ observations = [] }: (typeof cases)[number]) =>
    observations.some(
      (finding) =>
        finding.node === node.id &&
        (finding.network ?? network.id) === network.id &&
        // Such a finding sets a constant, not the node.
        !finding.constantName,
    );
  // With no cases, "every" would hold and the node would count as observed, hence the check of the
  // length.
  return cases.length > 0 && cases.every(isObserved);
}

/** By the form that the table was filled in. */
function formCandidate({ mode, boolean, rules }: NodeTable): ListCandidate | undefined {
  if (mode === 'boolean' && boolean)
    return boolean.fn === 'noisyor' || boolean.fn === 'noisyand'
      ? on('Noisy-OR strengths are judgements.')
      : off('A logical function of its parents.');
  // Undefined hands the decision on to tableCandidate, also when the mode is rules but there are
  // none yet.
  if (mode !== 'rules' || !rules?.rules.length) return undefined;
  const outcomes = [...rules.rules.map(({ outcome }) => outcome), rules.otherwise];
  return outcomes.some((outcome) => outcome?.kind === 'dist')
    ? on('Decision rules with probabilities.')
    : off('Decision rules that set a state.');
}

function tableCandidate(network: Network, node: Node, table: NodeTable): ListCandidate {
  const { type, expressions = [], partitions = [], probabilities = [] } = table;
  if (type === 'Manual' || (!type && !expressions.length)) {
    if (isGridOfCertainties(probabilities))
      return off('A table of certainties: each combination sets one state.');
    // A node of 2 states below parents of 2 and 3 states has 6 columns, so 12 cells.
    const cells = tableColumnCount(network, node) * Math.max(1, stateCount(node));
    return on(`A hand-filled table of ${cells.toLocaleString('en-GB')} cells.`);
  }
  const parents = nodeParents(network, node).map(({ id }) => id);
  if (type === 'Partitioned' || partitions.length) {
    // An empty list would pass "every" too; the length keeps a partitioned table without
    // expressions from being called a decision table.
    if (expressions.length && expressions.every((text) => stateOfLiteralExpression(text) !== undefined))
      return off('A decision table: each combination sets a state.');
    // The partitions only pick the cell. A cell is a formula when it reads a parent beyond them.
    const others = parents.filter((id) => !partitions.includes(id));
    return expressions.some((text) => readsAny(text, others))
      ? off('A formula of its parents in each partition.')
      : on(`A partitioned table of ${expressions.length} cells, each set by hand.`);
  }
  const judged = JUDGEMENT_FORMS.get(parseExpressionCall(expressions[0])?.token ?? '');
  if (judged) return on(`A ${judged} whose weights are judgements.`);
  return isCategoricalType(node) && !expressions.some((text) => readsAny(text, parents))
    ? on('The same distribution whatever its parents.')
    : off('A formula of its parents.');
}

function isGridOfCertainties([first = [], ...others]: number[][]) {
  // Rows are states and columns are combinations of parent states. Each column needs a cell of
  // exactly 1: [[1, 0], [0, 1]] passes, while [[1, 0.5], [0, 0.5]] fails in its second column. A
  // table without cells fails as well, and so counts as filled by hand.
  return (
    first.length > 0 && first.every((cell, column) => cell === 1 || others.some((row) => row[column] === 1))
  );
}

function readsAny(expression: string, parents: string[]) {
  // An aggregate names no single parent, so it counts as reading one as soon as the list has any.
  return scanExpressionNames(expression).some(
    ({ name }) => parents.includes(name) || (parents.length > 0 && PARENT_AGGREGATES.includes(name)),
  );
}

function on(reason: string): ListCandidate {
  return { listed: true, reason };
}

function off(reason: string): ListCandidate {
  return { listed: false, reason };
}
