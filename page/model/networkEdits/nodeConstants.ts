/*
 * Replaces a node's named constants and carries the change to what reads them, and looks up the
 * value a case gives such a constant. An edit is compared with the old list to find renames, then
 * runs through the node's own table, then through the cases and node groups of the model, before
 * one guarded update stores the result. The new constants and the map of renames travel through
 * the whole edit: a reference is first renamed, then looked up among the new constants, and
 * dropped if its name is not there.
 */
import type { Model, Network, Node, NodeConstant, NodeGroup } from '../../../common/document/documentTypes';
import { isValidIdentifier } from '../../../common/document/identifiers';
import type { AsymmetricFragment, NodeTable } from '../../../common/document/tableTypes';
import { changeInSteps, changePlaces } from '../document/changePlaces';
import { caseById, networkById } from '../document/modelLookUps';
import { variableKey } from '../networks/groups';
import type { StoreTools } from '../store/storeActions';
import { buildBooleanTable } from '../tables/booleanFunctions';
import { fragmentNow, gridNow } from '../tables/boundShares';
import { clearCompiledTable, isExpressionTable } from '../tables/compiledTables';
import { EXPRESSION_PLACES } from '../tables/expressionPlaces';
import type { Grid } from '../tables/gridFrames';
import { renameIdentifiers } from '../tables/identifierRenames';
import { recordedForm, tableFromRecord } from '../tables/recordedTables';
import { isNumberText } from '../tables/tableConstants';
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

/**
 * From old name to new one. It is looked up once per name, so two constants that swap names (a to
 * b, b to a) do not run into each other.
 */
type Renames = ReadonlyMap<string, string>;
/** One that is no number leaves cells as they are. */
type Values = ReadonlyMap<string, number | undefined>;

export function nodeConstantActions({ get, guardedUpdate }: StoreTools): NodeConstantActions {
  return {
    setNodeVariables(nodeId, constants, networkId) {
      const { model, activeNetworkId } = get();
      const network = networkById(model, networkId ?? activeNetworkId);
      const node = nodeOf(network, nodeId);
      if (!network || !node) return;
      const before = node.configuration.variables ?? [];
      // Copies name and value alone, so that the caller's objects and whatever else they carry
      // stay out of the model.
      const variables = constants.map(({ name, value }) => ({ name, value }));
      // An edit that changes nothing ends here, before an update could be made of it.
      if (sameConstants(before, variables)) return;
      const renames = renamedConstants(before, variables);
      const inNode = withNode(model, network.id, nodeId, () =>
        withConstants(network, node, variables, renames),
      );
      // Takes the model that already holds the changed node, so that the node, the cases and the
      // groups change in a single update.
      const changed = withConstantReferences(inNode, network.id, nodeId, variables, renames);
      guardedUpdate({ model: changed, why: [[network.id, `Constants edited: ${node.name || nodeId}`]] });
    },
    constantObservationFor(nodeId, constantName, caseId, networkId) {
      const { model, activeCaseId, activeNetworkId } = get();
      const wanted = networkId ?? activeNetworkId;
      const found = caseById(model, caseId ?? activeCaseId)?.observations.filter(
        (each) => each.node === nodeId && each.constantName === constantName,
      );
      // A finding for the wanted network wins over one that names no network, which serves as the
      // fallback wherever it stands in the list.
      const observation =
        found?.find(({ network }) => network === wanted) ?? found?.find(({ network }) => !network);
      const value = observation?.entries[0]?.value;
      // Number('') is 0, so an empty entry is turned into NaN by hand; otherwise it would read as
      // an observed zero.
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

/**
 * Goes by place: [a, b] to [a, c] gives b → c. In a list of another length, places no longer tell
 * which constant is which, so nothing counts as renamed, and references to a missing name are
 * dropped.
 */
function renamedConstants(before: NodeConstant[], after: NodeConstant[]): Renames {
  if (before.length !== after.length) return new Map();
  return new Map(
    before.flatMap(({ name }, i) => {
      const renamed = after[i].name;
      // A new name that is no valid identifier is not followed, since expressions could not read
      // it; references to the old name are then treated as those of a removed constant.
      return name && renamed !== name && isValidIdentifier(renamed) ? [[name, renamed] as const] : [];
    }),
  );
}

/** Texts of a table that may read a constant by its name. */
const TEXT_PLACES = [
  ...EXPRESSION_PLACES,
  'rules.rules.*.condition.**.lhs',
  'rules.rules.*.condition.**.rhs',
];

function withConstants(network: Network, node: Node, variables: NodeConstant[], renames: Renames): Node {
  const changed = withConfiguration(node, { variables });
  const { table } = node.configuration;
  if (!table) return changed;
  const written = withTable(changed, withConstantsInTable(table, variables, renames));
  // The grid is rebuilt from the node with the new constants, and the compiled table is cleared
  // last, on the node that results.
  return clearCompiledTable(withRebuiltGrid(network, node, written));
}

function withConstantsInTable(table: NodeTable, variables: NodeConstant[], renames: Renames): NodeTable {
  // A constant without a number still gets an entry, with undefined, because has() decides whether
  // a reference survives and the value whether its cell changes.
  const values = new Map(
    variables.map(({ name, value }) => [name, isNumberText(value) ? Number(value) : undefined]),
  );
  const renamed = (name: string) => renames.get(name) ?? name;
  const followed = changeInSteps(table, [
    [TEXT_PLACES, (text) => (typeof text === 'string' ? renameIdentifiers(text, renames) : text)],
    [['manualStash'], (grid) => withCellConstants(grid as Grid, values, renamed)],
    [
      ['asymmetric.fragments.*'],
      (fragment) => withFragmentConstants(fragment as AsymmetricFragment, values, renamed),
    ],
    [['boolean.probs.*', 'boolean.leak'], (name) => (typeof name === 'string' ? renamed(name) : name)],
    [['formerTypes.*.table'], (former) => withConstantsInTable(former as NodeTable, variables, renames)],
  ]);
  return withCellConstants(followed, values, renamed);
}

/** A grid that a record writes may read constants; an expression reads them itself. */
function withRebuiltGrid(network: Network, before: Node, node: Node): Node {
  // The form is read from the node as it was before the edit, while the new grid is built from the
  // edited one.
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

/** A cell whose constant is gone keeps its number, beside which the others of its column count as typed. */
function withCellConstants<G extends Grid>(grid: G, values: Values, renamed: (name: string) => string): G {
  // The keys of cellRefs are "row,column". Say "0,1" reads p and "1,1" reads q, and p is removed:
  // "1,1" stays a reference, column 1 counts as freed, and its typed shares are replaced by the
  // numbers now in the grid.
  const { probabilities = [], cellRefs, typed } = grid ?? {};
  if (!cellRefs) return grid;
  const cells = Object.entries(cellRefs).map(([cell, name]) => [cell, renamed(name)] as const);
  const kept = cells.filter(([, name]) => values.has(name));
  const freed = new Set(
    cells.filter((cell) => !kept.includes(cell)).map(([cell]) => Number(cell.split(',')[1])),
  );
  const changes: Grid = {
    cellRefs: kept.length ? Object.fromEntries(kept) : undefined,
    typed: typed?.map((row, i) =>
      row.map((share, column) => (freed.has(column) ? probabilities[i][column] : share)),
    ),
  };
  // Works the grid out from the remaining references and the new values, after the lost ones have
  // been taken out.
  return gridNow(withMembers<Grid>(grid, changes) as G, values);
}

function withFragmentConstants(
  { probRefs, typed, ...fragment }: AsymmetricFragment,
  values: Values,
  renamed: (name: string) => string,
): AsymmetricFragment {
  // Without a named constant the fragment keeps its numbers; the typed shares, taken off in the
  // parameter list, are left out here.
  if (!probRefs?.some(Boolean)) return { ...fragment, ...(probRefs && { probRefs }) };
  // The list keeps its length, as a place in it stands for a probability: [a, null, b] without b
  // becomes [a, null, null].
  const names = probRefs.map((name) => (name && values.has(renamed(name)) ? renamed(name) : null));
  // One lost reference is enough to drop the typed shares of the whole fragment.
  const isFreed = probRefs.some((name, i) => name && !names[i]);
  return fragmentNow({ ...fragment, probRefs: names, ...(typed && !isFreed && { typed }) }, values);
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
    // A finding that names no network counts as this one's if the node id fits.
    const concerns = ({ network, node, constantName }: (typeof each.observations)[number]) =>
      !!constantName && node === nodeId && (!network || network === networkId);
    if (!each.observations.some(concerns)) return each;
    const observations = each.observations.flatMap((observation) => {
      if (!concerns(observation)) return observation;
      const constantName = renamed(observation.constantName!);
      // An empty list makes flatMap leave the finding out, and a surviving one is copied with its
      // current name.
      return names.has(constantName) ? { ...observation, constantName } : [];
    });
    return { ...each, observations };
  });
  const inGroup = (group: NodeGroup) => {
    if (group.network !== networkId) return group;
    // The key with an empty name is the beginning shared by the keys of this node's constants;
    // what follows it is the constant's name. Other members pass through untouched.
    const prefix = variableKey(nodeId, '');
    const members = group.members.flatMap((key) => {
      if (!key.startsWith(prefix)) return key;
      const name = renamed(key.slice(prefix.length));
      return names.has(name) ? variableKey(nodeId, name) : [];
    });
    // A group whose members are the same stays the same object, so that it does not look changed.
    return members.join('\n') === group.members.join('\n') ? group : { ...group, members };
  };
  return changePlaces({ ...model, dataSets }, ['nodeGroups.*'], (group) => inGroup(group as NodeGroup));
}
