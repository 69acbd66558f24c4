import type { Network, Node } from '../../../common/document/documentTypes';
import { notify } from '../notices/notifications';
import { isExpressionTable } from '../tables/compiledTables';

/** Says which typed tables were kept aside because parents or states changed around them. */
export function tellOfKeptGrids(before: Pick<Network, 'nodes'>, after: Network | undefined): void {
  const stashOf = (node?: Node) => JSON.stringify(node?.configuration.table?.manualStash?.probabilities);
  const old = new Map(before.nodes.map((node) => [node.id, node]));
  const kept = (after?.nodes ?? []).filter((node) => {
    const stash = stashOf(node);
    return stash && stash !== stashOf(old.get(node.id));
  });
  if (!kept.length) return;
  const names = kept.map(({ name, id }) => `“${name || id}”`).join(', ');
  const now = kept.every(isExpressionTable)
    ? 'Below a simulation node a table has to be an expression.'
    : 'Where the numbers could not stay, all states are alike now.';
  notify({
    id: 'kept-grids',
    intent: 'info',
    timeout: 10_000,
    title: `The typed table${kept.length > 1 ? 's' : ''} of ${names} no longer fit${kept.length > 1 ? '' : 's'}`,
    body: `${now} What was typed is kept, and can come back with the same parents and states.`,
  });
}
