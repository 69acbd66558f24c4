import type { NodeType } from '../../common/document/documentTypes';
import { NPT_CELL_LIMIT, tableCellCount } from '../../common/document/tableSize';
import type { FactorValue, FitChild } from '../../common/routes/elicitationRouteTypes';
import { readExpression } from '../document/nodeExpression';
import { statesOf } from '../document/states';
import type { Named, ReadNode } from '../expressions/compile';
import { tableOf } from '../expressions/tableOf';
import { Refusal } from '../work/refusal';
import type { Stop } from '../work/stop';

/** A parent of the node as its table counts it. */
interface TableParent {
  id: string;
  type?: NodeType;
  states?: FactorValue[];
}

/** Points inside each state of a ranked parent, as a model without settings of its own has them. */
const POINTS = 5;
/** So many points in all can be followed while someone types; large tables then have fewer in each state. */
export const QUICK_POINTS = 300_000;

/**
 * The node's probabilities for each combination of its parents' states, column by column, as the engine makes them
 * from the expressions: one, or one for each combination of the `by` parents.
 */
export function expressionTable(
  child: FitChild,
  parents: TableParent[],
  expressions: string[],
  { by = [], mostPoints = 1e7, stop }: { by?: string[]; mostPoints?: number; stop?: Stop } = {},
): Float64Array {
  checkCells(child, parents);
  const nodes = parents.map(({ id, type = 'Labelled', states }) => readNode(id, type, states));
  const named = new Map(
    nodes.map((node, position): [string, Named] => [node.id, { kind: 'column', position, node }]),
  );
  const node = readNode(child.id, child.type, child.states);
  const columns = parents.reduce((product, { states = [] }) => product * Math.max(1, states.length), 1);
  const ranked = parents.filter(({ type }) => type === 'Ranked').length;
  const fitting = Math.floor((mostPoints / columns) ** (1 / Math.max(1, ranked)) + 1e-9);
  return tableOf({
    node: { ...node, states: node.states! },
    parents: nodes,
    table: {
      kind: 'expressions',
      partitions: by.map((id) => parents.findIndex((parent) => parent.id === id)),
      expressions: expressions.map((text) => readExpression(text, child.type)),
    },
    scope: {
      named: (name) => named.get(name),
      parents: [...named.values()],
      figure: () => Number.NaN,
    },
    points: Math.max(2, Math.min(POINTS, fitting)),
    stop,
  });
}

export function checkCells({ id, states = [] }: FitChild, parents: TableParent[]): void {
  const cells = tableCellCount(
    states.length,
    parents.map((parent) => parent.states?.length ?? 1),
  );
  if (cells <= NPT_CELL_LIMIT) return;
  throw new Refusal(
    `The table of “${id}” would have more than ${NPT_CELL_LIMIT.toLocaleString('en')} cells, so it cannot be shown.`,
  );
}

function readNode(id: string, type: NodeType, labels: FactorValue[] = []): ReadNode {
  const states = statesOf({ id, name: id, configuration: { type, states: labels.map(String) } });
  if (typeof states === 'string') throw new Refusal(`“${id}”: ${states}.`);
  return { id, type, states };
}
