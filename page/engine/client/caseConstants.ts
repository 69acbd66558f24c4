import type { Case, Model, Network, Node, NodeConstant } from '../../../common/document/documentTypes';
import { parentStates } from '../../../common/document/parentCombinations';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { NptTooLargeError } from '../../../common/document/tableSize';
import { type ConstantValues, nodeInCase, resolveNodeConstants } from '../../model/cases/constantsInCase';
import { networkById } from '../../model/document/modelLookUps';
import { buildAsymmetricTable } from '../../model/tables/asymmetricTables';
import { buildBooleanTable } from '../../model/tables/booleanFunctions';
import { fragmentNow, gridNow } from '../../model/tables/boundShares';
import { unevenColumns } from '../../model/tables/normalisedShares';
import { asymmetricOf, booleanOf, isNumberText, tableConstantRefs } from '../../model/tables/tableConstants';

/**
 * The model as a case sets its constants, on their nodes and in the tables that read them: the engine reads plain
 * tables. It is the same model when the case sets none.
 */
export function modelInCase(model: Model, dataSet: Case | undefined): Model {
  if (!dataSet?.observations.some(({ constantName }) => constantName)) return model;
  const networks = model.networks.map((network) => ({
    ...network,
    nodes: network.nodes.map((node) => nodeInCase(network, node, dataSet)),
  }));
  const set = { ...model, networks };
  return withResolvedTables(set, dataSet, constantBoundTables(set));
}

/** A node whose table reads constants of the node. */
interface ConstantBoundNode {
  network: Network;
  node: Node;
}

export function constantBoundTables(model: Model): ConstantBoundNode[] {
  return model.networks.flatMap((network) =>
    network.nodes.filter((node) => tableConstantRefs(node).length).map((node) => ({ network, node })),
  );
}

/** Cases with equal keys read the same tables. */
export function constantValuesKey(bound: ConstantBoundNode[], dataSet: Case | undefined): string {
  return bound
    .map(({ network, node }) => {
      const values = resolveNodeConstants(network, node, dataSet);
      const pairs = tableConstantRefs(node).map((name) => `${name}=${values.get(name)}`);
      return `${network.id}:${node.id}:${pairs.join(',')}`;
    })
    .join('|');
}

/** The node's grid with the constants put in; nothing when it reads none, or would be too large. */
function resolveConstantTable(network: Network, node: Node, values: ConstantValues): number[][] | undefined {
  try {
    return (
      resolvedFunction(network, node, values) ??
      resolvedFragments(network, node, values) ??
      resolvedCells(node, values)
    );
  } catch (error) {
    if (error instanceof NptTooLargeError) return undefined;
    throw error;
  }
}

function resolvedFunction(network: Network, node: Node, values: ConstantValues) {
  const spec = booleanOf(node.configuration.table ?? {});
  if (!spec || !tableConstantRefs(node).length) return undefined;
  if ([...Object.values(spec.probs ?? {}), spec.leak].every(isNumberText)) return undefined;
  const variables = (node.configuration.variables ?? []).map(
    ({ name, value }): NodeConstant => ({ name, value: values.get(name) ?? value }),
  );
  return buildBooleanTable(network, { ...node, configuration: { ...node.configuration, variables } }, spec);
}

function resolvedFragments(network: Network, node: Node, values: ConstantValues) {
  const spec = asymmetricOf(node.configuration.table ?? {});
  if (!spec?.fragments.some(({ probRefs }) => probRefs?.some(Boolean))) return undefined;
  const fragments = spec.fragments.map((fragment) => fragmentNow(fragment, values));
  const stateCount = node.configuration.states?.length ?? 0;
  return buildAsymmetricTable(parentStates(network, node), stateCount, { ...spec, fragments });
}

function resolvedCells({ configuration: { table } }: Node, values: ConstantValues) {
  return table?.cellRefs && table.probabilities ? gridNow(table, values).probabilities : undefined;
}

/** The model with the grids as the case's constants make them; a value that is no probability is refused. */
export function withResolvedTables(
  model: Model,
  dataSet: Case | undefined,
  bound: ConstantBoundNode[],
): Model {
  const resolved = applyResolvedConstants(model, dataSet, bound);
  const problem = checkResolvedProbabilities(resolved, bound, dataSet?.id ?? '');
  if (problem) throw new Error(problem);
  return resolved;
}

function applyResolvedConstants(model: Model, dataSet: Case | undefined, bound: ConstantBoundNode[]): Model {
  if (!bound.length) return model;
  const resolved = new Map<Node, Node>();
  for (const { network, node } of bound) {
    const probabilities = resolveConstantTable(network, node, resolveNodeConstants(network, node, dataSet));
    const { configuration } = node;
    if (probabilities)
      resolved.set(node, {
        ...node,
        configuration: { ...configuration, table: { ...configuration.table, probabilities } },
      });
  }
  const networks = model.networks.map((network) => ({
    ...network,
    nodes: network.nodes.map((node) => resolved.get(node) ?? node),
  }));
  return { ...model, networks };
}

/** What is wrong with a resolved grid: a value that is no probability, or constants that leave no room for the others. */
function checkResolvedProbabilities(
  resolved: Model,
  bound: ConstantBoundNode[],
  caseId: string,
): string | undefined {
  for (const { network, node: original } of bound) {
    const node = networkById(resolved, network.id)?.nodes.find(({ id }) => id === original.id);
    const grid = node?.configuration.table?.probabilities ?? [];
    const wrong = grid.flat().find((value) => !(typeof value === 'number' && value >= 0 && value <= 1));
    const uneven = wrong === undefined ? unevenInCase(original, grid) : undefined;
    if (!node || (wrong === undefined && uneven === undefined)) continue;
    const names = [...new Set(tableConstantRefs(node))];
    const advice = names.length ? ` — check constant${names.length > 1 ? 's' : ''} ${names.join(', ')}` : '';
    const what =
      wrong === undefined
        ? `has probabilities that add up to ${formatSignificant(uneven!, 6)}, not 1`
        : `resolves to a probability of ${wrong}, which is outside 0–1`;
    return `Case "${caseId}": “${node.name}” ${what}${advice}.`;
  }
  return undefined;
}

/** The sum of the first column that the case changes and that does not add up to 1. */
function unevenInCase({ configuration: { table } }: Node, grid: number[][]): number | undefined {
  const before = table?.probabilities ?? [];
  const isChanged = (column: number) => grid.some((row, state) => row[column] !== before[state]?.[column]);
  const column = unevenColumns(grid).find(isChanged);
  return column === undefined ? undefined : grid.reduce((sum, row) => sum + row[column], 0);
}
