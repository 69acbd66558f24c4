/*
 * Answers what probability table a node's expression or stored grid amounts to, without
 * calculating the model. The document is looked up by the request, read into the engine's form and
 * searched for the node. A chain of checks then refuses nodes that have no finite table or too
 * large a one, and what passes is cut into one row per state.
 */
import type { Model } from '../../common/document/documentTypes';
import { NPT_CELL_LIMIT } from '../../common/document/tableSize';
import { variableAlone } from '../document/calculationGroup';
import { gridRows } from '../document/grid';
import type { EngineModel, ModelNode } from '../document/networkModel';
import { readModel } from '../document/readModel';
import type { OutsideValues } from '../expressions/variableScope';
import { variableTable } from '../expressions/variableTable';
import { Refusal } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';

export interface TableRequest {
  model?: Model;
  modelToken?: string;
  node: string;
  /** Absent: the first network that has the node. */
  network?: string;
}

/** The grid that a node's expression means, a row per state. */
export async function nodeTable(body: TableRequest, context: RouteContext) {
  // The token goes back with the answer, so a client that sent the whole model can name it by
  // token next time.
  const { token, model: document } = await context.documents.of(body);
  const model = readModel(document);
  const node = findNode(model, body);
  return {
    modelToken: token,
    results: { [node.id]: { probabilities: probabilitiesOf(model, node, context) } },
  };
}

function findNode(
  { networks }: EngineModel,
  { node, network }: Pick<TableRequest, 'node' | 'network'>,
): ModelNode {
  for (const { id, nodes, positions } of networks) {
    const position = positions.get(node);
    // A node may stand first, at position 0, so the test is against undefined and not for truth.
    // With a network given, the same id in other networks is passed over.
    if (position !== undefined && (!network || id === network)) return nodes[position];
  }
  throw new Refusal(`The model has no node “${node}”${network ? ` in the network “${network}”` : ''}.`);
}

function probabilitiesOf(model: EngineModel, node: ModelNode, { stop }: RouteContext): number[][] {
  const { name, table, states } = node;
  // The order of the checks matters: the steps below read the states of the node and of its
  // parents, and the count of cells needs them all.
  if (table.kind === 'unreadable') throw new Refusal(table.problem);
  if (!states) {
    throw new Refusal(
      `“${name}” has no states of its own, so there is no table for it: the engine finds its distribution.`,
    );
  }
  const { nodes } = model.networks[node.network];
  const parents = node.parents.map((parent) => nodes[parent]);
  const open = parents.find((parent) => !parent.states);
  if (open)
    throw new Refusal(`“${name}” has no table, because its parent “${open.name}” has no states of its own.`);
  // One cell for each state of the node under each combination of parent states: 3 states with
  // parents of 2 and 4 give 3 × 2 × 4 = 24. Without parents the count is the node's own number of
  // states.
  const cells = parents.reduce(
    (product, parent) => product * parent.states!.labels.length,
    states.labels.length,
  );
  // Checked before an expression is evaluated, so that an oversized table costs no work.
  if (cells > NPT_CELL_LIMIT) {
    throw new Refusal(
      `The table of “${name}” would have ${cells.toLocaleString('en')} cells, and at most ${NPT_CELL_LIMIT.toLocaleString('en')} can be shown.`,
    );
  }
  // A stored grid already holds its cells and needs no evaluation.
  if (table.kind === 'grid') return gridRows(table.cells, states.labels.length);
  const { group, variable } = variableAlone(model, node);
  return gridRows(
    variableTable(group, variable, { constants: new Map() }, calculatedOnly(node), stop),
    states.labels.length,
  );
}

/** Values of other nodes exist only inside a calculation. */
function calculatedOnly({ name }: ModelNode): OutsideValues {
  // It throws when called, not when built, so an expression that reads no other node's result
  // still gets its table.
  const refuse = () => {
    throw new Refusal(
      `“${name}” reads the result of another node, so its table is known only while the model is calculated.`,
    );
  };
  return { passedNumber: refuse, figure: refuse };
}
