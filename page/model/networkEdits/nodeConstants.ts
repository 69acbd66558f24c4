import type { Model, Network, Node, NodeConstant, NodeGroup } from '../../../common/document/documentTypes';
import { isValidIdentifier } from '../../../common/document/identifiers';
import type { AsymmetricSpec, CellRefs, NodeTable } from '../../../common/document/tableTypes';
import { changeInSteps, changePlaces } from '../document/changePlaces';
import { variableKey } from '../networks/groups';
import type { StoreTools } from '../store/storeActions';
import { caseById, networkById } from '../store/storeModelHelpers';
import { buildBooleanTable } from '../tables/booleanFunctions';
import { clearCompiledTable, isExpressionTable } from '../tables/compiledTables';
import { renameIdentifiers } from '../tables/identifierRenames';
import { normalisedColumn, sumsToOne } from '../tables/normalisedShares';
import { recordedForm, tableFromRecord } from '../tables/recordedTables';
import { nodeOf, withConfiguration, withMembers, withNode, withTable } from './editedNodes';

export interface NodeConstantActions {
  /** In a list of the same length, a constant with another name at the same place was renamed. */
  setNodeVariables(nodeId: string, constants: NodeConstant[], networkId?: string): void;
  /** The value that a case gives a node's constant, or null when it keeps its own. */
  constantObservationFor(
    nodeId: string,
    constantName: string,
    caseId?: string,
    networkId?: string,
  ): number | null;
}

type Renames = ReadonlyMap<string, string>;

export function nodeConstantActions({ get, guardedUpdate }: StoreTools): NodeConstantActions {
  return {
    setNodeVariables(nodeId, constants, networkId) {
      const { model, activeNetworkId } = get();
      const network = networkById(model, networkId ?? activeNetworkId);
      const node = nodeOf(network, nodeId);
      if (!network || !node) return;
      const before = node.configuration.variables ?? [];
      const variables = constants.map(({ name, value }) => ({ name, value }));
      if (sameConstants(before, variables)) return;
      const renames = renamedConstants(before, variables);
      const inNode = withNode(model, network.id, nodeId, () =>
        withConstants(network, node, variables, renames),
      );
      const changed = withConstantReferences(inNode, network.id, nodeId, variables, renames);
      guardedUpdate({ model: changed, why: [[network.id, `Constants edited: ${node.name || nodeId}`]] });
    },
    constantObservationFor(nodeId, constantName, caseId, networkId) {
      const { model, activeCaseId, activeNetworkId } = get();
      const wanted = networkId ?? activeNetworkId;
      const found = caseById(model, caseId ?? activeCaseId)?.observations.filter(
        (each) => each.node === nodeId && each.constantName === constantName,
      );
      const observation =
        found?.find(({ network }) => network === wanted) ?? found?.find(({ network }) => !network);
      const value = observation?.entries[0]?.value;
      const number = value === undefined || value === '' ? Number.NaN : Number(value);
      return Number.isFinite(number) ? number : null;
    },
  };
}

function sameConstants(before: NodeConstant[], after: NodeConstant[]) {
  return (
    before.length === after.length &&
    before.every(({ name, value }, i) => name === after[i].name && value === after[i].value)
  );
}

function renamedConstants(before: NodeConstant[], after: NodeConstant[]): Renames {
  if (before.length !== after.length) return new Map();
  return new Map(
    before.flatMap(({ name }, i) => {
      const renamed = after[i].name;
      return name && renamed !== name && isValidIdentifier(renamed) ? [[name, renamed] as const] : [];
    }),
  );
}

/** Texts of a table that may read a constant by its name. */
const EXPRESSION_PLACES = [
  'expressions.*',
  'initialExpressions.*',
  'partitionStash.expressions.*',
  'rules.rules.*.condition.**.lhs',
  'rules.rules.*.condition.**.rhs',
];

function withConstants(network: Network, node: Node, variables: NodeConstant[], renames: Renames): Node {
  const changed = withConfiguration(node, { variables });
  const { table } = node.configuration;
  if (!table) return changed;
  const values = new Map(variables.map(({ name, value }) => [name, Number(value)]));
  const renamed = (name: string) => renames.get(name) ?? name;
  const followed = changeInSteps(table, [
    [EXPRESSION_PLACES, (text) => (typeof text === 'string' ? renameIdentifiers(text, renames) : text)],
    [['manualStash'], (grid) => withCellValues(grid as NodeTable, values, renamed)],
    [['asymmetric'], (spec) => withFragmentValues(spec as AsymmetricSpec, values, renamed)],
    [['boolean.probs.*', 'boolean.leak'], (name) => (typeof name === 'string' ? renamed(name) : name)],
  ]);
  const written = withTable(changed, withCellValues(followed, values, renamed));
  return clearCompiledTable(withRebuiltGrid(network, node, written));
}

/** A grid that a record writes may read constants; an expression reads them itself. */
function withRebuiltGrid(network: Network, before: Node, node: Node): Node {
  const form = recordedForm(network, before);
  const { table } = node.configuration;
  if (!form || isExpressionTable(node)) return node;
  // Older tables hold a function's grid where its expression would do.
  const written =
    form === 'boolean'
      ? { probabilities: buildBooleanTable(network, node, table!.boolean!) }
      : tableFromRecord(network, node, form);
  return withTable(node, { ...table, ...written });
}

/**
 * Cells show their constants' values, and the others share what these leave, as in a case that sets them. A cell whose
 * constant is gone keeps its number.
 */
function withCellValues<G extends { probabilities?: number[][]; cellRefs?: CellRefs }>(
  grid: G,
  values: ReadonlyMap<string, number>,
  renamed: (name: string) => string,
): G {
  if (!grid?.cellRefs) return grid;
  const kept = Object.entries(grid.cellRefs)
    .map(([cell, name]) => [cell, renamed(name)] as const)
    .filter(([, name]) => values.has(name));
  const probabilities = grid.probabilities?.map((row) => [...row]);
  const changed = new Set<number>();
  for (const [cell, name] of kept) {
    const [row, column] = cell.split(',').map(Number);
    const value = values.get(name)!;
    if (!probabilities?.[row] || column >= probabilities[row].length || !Number.isFinite(value)) continue;
    if (probabilities[row][column] !== value) changed.add(column);
    probabilities[row][column] = value;
  }
  const cellRefs = kept.length ? Object.fromEntries(kept) : undefined;
  for (const column of changed) {
    const isWhole = sumsToOne(grid.probabilities!.reduce((sum, row) => sum + row[column], 0));
    const shares = isWhole
      ? normalisedColumn(
          probabilities!.map((row) => row[column]),
          probabilities!.map((_, row) => cellRefs?.[`${row},${column}`]),
        )
      : undefined;
    shares?.forEach((share, row) => {
      probabilities![row][column] = share;
    });
  }
  return withMembers(grid, { probabilities, cellRefs } as Partial<G>);
}

function withFragmentValues(
  spec: AsymmetricSpec,
  values: ReadonlyMap<string, number>,
  renamed: (name: string) => string,
): AsymmetricSpec {
  const fragments = spec.fragments.map((fragment) => {
    if (!fragment.probRefs?.some(Boolean)) return fragment;
    const probRefs = fragment.probRefs.map((name) =>
      name && values.has(renamed(name)) ? renamed(name) : null,
    );
    const probs = fragment.probs.map((number, i) => {
      const value = values.get(probRefs[i] ?? '');
      return value !== undefined && Number.isFinite(value) ? value : number;
    });
    return { ...fragment, probs, probRefs };
  });
  return { ...spec, fragments };
}

/** Cases and node groups name constants too; what names one that is gone goes with it. */
function withConstantReferences(
  model: Model,
  networkId: string,
  nodeId: string,
  variables: NodeConstant[],
  renames: Renames,
): Model {
  const names = new Set(variables.map(({ name }) => name));
  const renamed = (name: string) => renames.get(name) ?? name;
  const dataSets = model.dataSets.map((each) => {
    const concerns = ({ network, node, constantName }: (typeof each.observations)[number]) =>
      !!constantName && node === nodeId && (!network || network === networkId);
    if (!each.observations.some(concerns)) return each;
    const observations = each.observations.flatMap((observation) => {
      if (!concerns(observation)) return observation;
      const constantName = renamed(observation.constantName!);
      return names.has(constantName) ? { ...observation, constantName } : [];
    });
    return { ...each, observations };
  });
  const inGroup = (group: NodeGroup) => {
    if (group.network !== networkId) return group;
    const prefix = variableKey(nodeId, '');
    const members = group.members.flatMap((key) => {
      if (!key.startsWith(prefix)) return key;
      const name = renamed(key.slice(prefix.length));
      return names.has(name) ? variableKey(nodeId, name) : [];
    });
    return members.join('\n') === group.members.join('\n') ? group : { ...group, members };
  };
  return changePlaces({ ...model, dataSets }, ['nodeGroups.*'], (group) => inGroup(group as NodeGroup));
}
