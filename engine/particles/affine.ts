import { type Formula, partsOf } from '../../common/expressions/formula';
import type { Variable } from '../document/networkModel';

/** How a value depends on others: not at all, as a sum of multiples of them, or in another way. */
export type Degree = 0 | 1 | 2;

/** Sums and means of their arguments. */
const SUMS = new Set(['sum', 'avg']);
const PARENT_SUMS = new Set(['sumParents', 'avgParents']);

/**
 * How the value of a variable depends on others, given how its parents do. Only numbers count: what a law draws has
 * degree 2.
 */
export function valueDegree(
  { node, parents, names, copies }: Variable,
  degreeOf: (variable: number) => Degree,
): Degree {
  if (copies) return degreeOf(parents[0]);
  const { table } = node;
  const all = highest(parents.map(degreeOf));
  if (all === 0) return 0;
  if (table.kind !== 'expressions' || table.partitions.some((position) => degreeOf(parents[position]) > 0))
    return 2;
  const byName = (name: string) => {
    const position = names.get(name);
    return position === undefined ? 0 : degreeOf(parents[position]); // else a constant, or a figure read before
  };
  const listed = highest(node.parents.map((_, position) => degreeOf(parents[position])));
  return highest(
    table.expressions.map((expression) =>
      expression.kind === 'value' ? formulaDegree(expression.formula, byName, listed) : 2,
    ),
  );
}

/** `listed`: the degree of all parents together, for functions that go through them. */
export function formulaDegree(formula: Formula, degreeOf: (name: string) => Degree, listed: Degree): Degree {
  const degree = (part: Formula) => formulaDegree(part, degreeOf, listed);
  const others = () => (highest(partsOf(formula).map(degree)) > 0 ? 2 : 0);
  switch (formula.kind) {
    case 'name':
      return degreeOf(formula.name);
    case 'unary':
      return formula.operator === '!' ? others() : degree(formula.operand);
    case 'binary': {
      const [left, right] = [degree(formula.left), degree(formula.right)];
      if (formula.operator === '+' || formula.operator === '-') return highest([left, right]);
      if (formula.operator === '*') return Math.min(2, left + right) as Degree;
      if (formula.operator === '/') return right ? 2 : left;
      return others();
    }
    case 'if':
      return degree(formula.condition) ? 2 : highest([degree(formula.whenTrue), degree(formula.whenFalse)]);
    case 'call':
      if (PARENT_SUMS.has(formula.name)) return listed;
      if (formula.name.endsWith('Parents')) return listed ? 2 : 0;
      return SUMS.has(formula.name) ? highest(formula.args.map(degree)) : others();
    default:
      return 0;
  }
}

function highest(degrees: Degree[]): Degree {
  return Math.max(0, ...degrees) as Degree;
}
