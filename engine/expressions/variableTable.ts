import { FormulaError } from '../../common/expressions/formula';
import type {
  CalculationGroup,
  CaseSetting,
  ModelNode,
  NodeStates,
  Variable,
} from '../document/networkModel';
import type { NodeExpression } from '../document/nodeExpression';
import { columnWords } from '../document/tables';
import { Refusal } from '../work/refusal';
import type { Stop } from '../work/stop';
import { type CompiledExpression, compileNode } from './compileNode';
import { tableOf } from './tableOf';
import { type OutsideValues, readNode, variableScope } from './variableScope';

/**
 * A variable's expressions as a grid over all its `parents`, in their order; every one of them that is read has states.
 * Refuses in words what cannot be tabled.
 */
export function variableTable(
  group: CalculationGroup,
  variable: Variable,
  setting: Pick<CaseSetting, 'constants'>,
  outside: OutsideValues,
  stop?: Stop,
): Float64Array {
  const { node } = variable;
  const { table, states } = node;
  const parents = variable.parents.map((parent) => group.variables[parent].node);
  return inWords(node, () => {
    if (table.kind !== 'expressions') throw new FormulaError('it has no expression', 0);
    if (!states) throw new FormulaError('it has no states', 0);
    const request = {
      node: { ...readNode(node), states: states as NodeStates },
      parents: parents.map(readNode),
      table,
      scope: variableScope(group, variable, setting, outside),
      points: group.model.settings.sampleSizeRanked,
      stop,
    };
    return tableOf(request, (column) => columnWords(parents, column));
  });
}

/** One of a variable's expressions, ready to run on the columns of the variable's parents. */
export function compileVariable(
  group: CalculationGroup,
  variable: Variable,
  expression: NodeExpression,
  setting: Pick<CaseSetting, 'constants'>,
  outside: OutsideValues,
): CompiledExpression {
  const { node } = variable;
  return inWords(node, () =>
    compileNode(expression, readNode(node), variableScope(group, variable, setting, outside)),
  );
}

/** What is wrong with a formula as a sentence that names its node. */
export function inWords<T>({ name }: ModelNode, work: () => T): T {
  try {
    return work();
  } catch (error) {
    if (!(error instanceof FormulaError)) throw error;
    throw new Refusal(`The node “${name}” cannot be calculated: ${error.message.replace(/\.$/, '')}.`);
  }
}
