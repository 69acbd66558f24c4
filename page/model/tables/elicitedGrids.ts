/*
 * Tells whether a table still holds the grid recorded with its elicitation, and derives a smaller
 * grid from it once parents are gone. The derived grid picks columns of the old one, with each
 * missing parent held at its reference state. Nothing is derived where the old grid can't answer
 * for the states of now.
 */
import type { Network, Node } from '../../../common/document/documentTypes';
import { nodeStateValues } from '../../../common/document/nodeTypeClasses';
import { linkedParents, parentStates } from '../../../common/document/parentCombinations';
import { isTableTooLarge } from '../../../common/document/tableSize';
import type { NodeTable } from '../../../common/document/tableTypes';
import { gridByColumns } from './gridByColumns';

/** Whether the grid is still the one that an expert gave. */
export function isElicitedGrid({ type, probabilities, elicitation }: NodeTable = {}): boolean {
  return type === 'Manual' && elicitation?.compiled === `manual:${JSON.stringify(probabilities)}`;
}

/** An expert's grid after parents went: what was said with them as usual. Nothing where a parent has other states. */
export function elicitedGridAfter(before: Network, after: Network, node: Node): number[][] | undefined {
  const old = before.nodes.find(({ id }) => id === node.id);
  const { table = {}, states: oldStates = [] } = old?.configuration ?? {};
  const { probabilities = [] } = table;
  if (!old || !isElicitedGrid(table) || isTableTooLarge(after, node)) return undefined;
  const { states = [] } = node.configuration;
  // Of other states nothing was said.
  if (states.length !== oldStates.length || states.some((state, i) => state !== oldStates[i]))
    return undefined;
  // The order of these parents fixes how old columns are numbered. An unknown reference gives -1,
  // which is raised to the first state.
  const oldParents = linkedParents(before, old).map((parent) => {
    const factor = table.elicitation?.parents.find(({ id }) => id === parent.id);
    const usual = factor ? nodeStateValues(parent).indexOf(factor.reference) : 0;
    return { id: parent.id, states: parent.configuration.states ?? [], usual: Math.max(0, usual) };
  });
  const parentsNow = parentStates(after, node);
  // A parent that the old grid never had passes; its states then repeat the same columns.
  const isAsked = parentsNow.every(({ id, states: now }) => {
    const asked = oldParents.find((parent) => parent.id === id);
    return !asked || now.every((state) => asked.states.includes(state));
  });
  if (!isAsked) return undefined;
  return gridByColumns(states.length, parentsNow, (parents) => {
    // The last parent varies fastest. With parents of 2 and 3 states, positions 1 and 2 give (0 *
    // 2 + 1) * 3 + 2 = 5.
    let column = 0;
    for (const parent of oldParents) {
      const state = parents.get(parent.id);
      const position = state === undefined ? parent.usual : parent.states.indexOf(state);
      column = column * parent.states.length + position;
    }
    return probabilities.map((row) => row[column] ?? 0);
  });
}
