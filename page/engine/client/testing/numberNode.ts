import type { Node } from '../../../../common/document/documentTypes';

/** A simulation node with a formula; its id is its name too. */
export function numberNode(id: string, expression: string, more: Partial<Node> = {}): Node {
  const table = { type: 'Expression' as const, expressions: [expression] };
  return { id, name: id, configuration: { type: 'ContinuousInterval', simulated: true, table }, ...more };
}
