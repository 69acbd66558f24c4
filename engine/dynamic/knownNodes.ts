import type { DbnStepPlan, StepNode } from '../../common/routes/dynamicTypes';
import { readsOf, renamedReads } from '../expressions/stepText';
import { hasFirstForm } from './ordinaryNodes';

/**
 * The plan's nodes, with each that only reckons with inputs, the time and fixed nodes written into those that read it:
 * a state may then be such a number times another node, and the step is still linear.
 */
export function withKnownWrittenOut({ nodes, table }: DbnStepPlan): StepNode[] {
  const isRead = (id: string) => {
    const column = table.columns.indexOf(id);
    return column >= 0 && table.rows.some((row) => row[column] !== null && row[column] !== '');
  };
  const given = new Set(['t', 'dt']);
  for (const { id, role, perStepLink, states } of nodes)
    if (!states && !perStepLink && role !== 'dynamic') given.add(id);
    else given.delete(id);

  const formulas = new Map<string, string>();
  const writtenOut = (text: string) =>
    renamedReads(text, (id, lag) => {
      if (!lag) return formulas.has(id) ? `(${formulas.get(id)})` : id;
      return lag === 1 ? `Previous(${id})` : `Previous(${id}, ${lag})`;
    });
  const candidates = nodes.filter(
    (node) =>
      // Whole numbers are rounded, which no formula says.
      node.role === 'dynamic' && !node.states && !node.nodeType && !hasFirstForm(node) && !isRead(node.id),
  );
  for (let before = -1; formulas.size > before; ) {
    before = formulas.size;
    for (const { id, expression = '' } of candidates) {
      const [, formula] = /^\s*Arithmetic\((.*)\)\s*$/s.exec(expression) ?? [];
      if (formula === undefined || formulas.has(id)) continue;
      if (readsOf([formula]).every((read) => !read.lag && (given.has(read.id) || formulas.has(read.id))))
        formulas.set(id, writtenOut(formula));
    }
  }
  if (!formulas.size) return nodes;
  return nodes.map((node) => {
    const { expression, expressions, initial, initialExpressions } = node;
    return {
      ...node,
      ...(expression !== undefined && { expression: writtenOut(expression) }),
      ...(expressions && { expressions: expressions.map(writtenOut) }),
      ...(typeof initial === 'string' && { initial: writtenOut(initial) }),
      ...(initialExpressions && { initialExpressions: initialExpressions.map(writtenOut) }),
    };
  });
}
