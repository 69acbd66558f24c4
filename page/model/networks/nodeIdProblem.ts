import type { Network } from '../../../common/document/documentTypes';
import { nodeIdentifierProblem } from '../../../common/document/identifiers';

/** Why the node can't take the typed id, or "". */
export function nodeIdProblem({ nodes, links }: Network, nodeId: string, typed: string): string {
  const ids = nodes.map(({ id }) => id);
  const problem = nodeIdentifierProblem(typed, ids, nodeId);
  if (problem) return problem;
  const id = typed.trim();
  // In an expression a parent's id goes before a constant, which would be lost without a word.
  const reader = nodes.find(
    (node) =>
      node.configuration.variables?.some(({ name }) => name === id) &&
      links.some(({ parent, child }) => parent === nodeId && child === node.id),
  );
  return reader ? `"${id}" is a constant of “${reader.name || reader.id}”, which reads this node.` : '';
}
