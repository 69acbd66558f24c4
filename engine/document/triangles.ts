import type { Formula } from '../../common/expressions/formula';
import type { ModelNode } from './networkModel';
import type { NodeExpression } from './nodeExpression';

/**
 * Dynamic discretisation takes the numbers of a Triangle in any order. Puts them right in the nodes' tables, and gives
 * a sentence for each that was wrong.
 */
export function orderTriangles(nodes: ModelNode[]): string[] {
  return nodes.flatMap(({ name, table }) => {
    if (table.kind !== 'expressions') return [];
    return table.expressions.flatMap((expression, i) => {
      const given = triangleNumbers(expression);
      if (!given) return [];
      const [left, right, middle] = given;
      if (left < right && left <= middle && middle <= right) return [];
      const [least, between, greatest] = given.toSorted((a, b) => a - b);
      table.expressions[i] = withNumbers(expression, [least, greatest, between]);
      return `“${name}”: the order is Triangle(Left, Right, Middle), so Triangle(${given.join(', ')}) was calculated as Triangle(${least}, ${greatest}, ${between}).`;
    });
  });
}

/** The parameters of a Triangle of plain numbers. */
function triangleNumbers(expression: NodeExpression): number[] | undefined {
  if (expression.kind !== 'law' || expression.law.name !== 'Triangle') return undefined;
  const numbers = expression.parameters.map(plainNumber);
  return numbers.every((number) => number !== undefined) ? numbers : undefined;
}

function plainNumber(formula: Formula): number | undefined {
  if (formula.kind === 'number') return formula.value;
  if (formula.kind !== 'unary' || formula.operator !== '-') return undefined;
  const positive = plainNumber(formula.operand);
  return positive === undefined ? undefined : -positive;
}

/** A triangle without width is a single value. */
function withNumbers(expression: NodeExpression, numbers: number[]): NodeExpression {
  const parameters = numbers.map((value): Formula => ({ kind: 'number', value, at: 0 }));
  if (numbers[0] === numbers[1]) return { kind: 'value', formula: parameters[0] };
  return { ...(expression as Extract<NodeExpression, { kind: 'law' }>), parameters };
}
