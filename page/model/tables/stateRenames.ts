import type { Analysis } from '../../../common/document/analysisTypes';
import { trueStateIndex } from '../../../common/document/booleanStates';
import type { DataTable, Model, Network, Node } from '../../../common/document/documentTypes';
import { dynamicLinkNames, isValueLink } from '../../../common/document/linkedValueNames';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import type {
  AsymmetricSpec,
  DecisionRulesSpec,
  ElicitationRecord,
  FactorValue,
  NodeTable,
} from '../../../common/document/tableTypes';
import { tableReaders } from '../dataTables/tableReaders';
import { changeInSteps, changePlaces, isRecord, mapEntries } from '../document/changePlaces';
import { timeTableColumns, timeTableOf } from '../document/timeTable';
import { renameStateInElicitation } from '../elicitation/elicitationRecord';
import { withMarksKept } from '../elicitation/elicitedTableMark';
import { renameStatesInAnalysis } from '../networks/stateRenamesInAnalyses';
import { networkById, withNetwork } from '../store/storeModelHelpers';
import {
  renameQuotedStates,
  renameStateInComparisons,
  renameStatesInAsymmetricRules,
  renameStatesInDecisionRules,
  type StateRenames,
} from './stateLabelRewriters';

const NO_RENAMES: StateRenames = new Map();
const EXPRESSIONS = ['expressions.*', 'initialExpressions.*', 'partitionStash.expressions.*'];

/** Which labels an edited list of states renames: none when the states only changed places. */
export function renamedStates(
  before: string[],
  after: string[],
  { boolean = false } = {},
): Map<string, string> {
  const isReorder = [...before].sort().join('\0') === [...after].sort().join('\0');
  if (before.length !== after.length || isReorder) return new Map();
  // The true state of a Boolean node stays the true one.
  const crossed = boolean && before.length === 2 && trueStateIndex(before) !== trueStateIndex(after);
  const partners = crossed ? [...after].reverse() : after;
  return new Map(
    before
      .map((label, i) => [label, partners[i]] as const)
      .filter(([old, renamed]) => old && renamed && old !== renamed),
  );
}

/** The network with a node's renamed states in its own table and in those that read the node. */
export function renameStatesInExpressions(network: Network, nodeId: string, renames: StateRenames): Network {
  if (!renames.size) return network;
  const renamedNode = network.nodes.find(({ id }) => id === nodeId);
  return changePlaces(network, ['nodes.*'], (value) => {
    const node = value as Node;
    return changePlaces(node, ['configuration.table'], (table) => {
      const own = node.id === nodeId ? renameInOwnTable(table as NodeTable, renames) : (table as NodeTable);
      return withMarksKept(table as NodeTable, renameInReadingTable(own, nodeId, renamedNode, renames));
    });
  });
}

function renameInOwnTable(table: NodeTable, renames: StateRenames) {
  return changeInSteps(table, [
    [['manualStash.states.*'], (label) => renames.get(label as string) ?? label],
    [EXPRESSIONS, (text) => renameQuotedStates(text as string, renames)],
    [
      ['rules'],
      (rules) => renameStatesInDecisionRules(rules as DecisionRulesSpec, undefined, renames, NO_RENAMES),
    ],
  ]);
}

/** A table may read a node without a link, by a function of its result. */
function renameInReadingTable(
  table: NodeTable,
  parentId: string,
  parent: Node | undefined,
  renames: StateRenames,
) {
  const type = parent?.configuration.type;
  return changeInSteps(table, [
    [EXPRESSIONS, (text) => renameStateInComparisons(text as string, parentId, renames, type)],
    [
      ['rules'],
      (rules) => renameStatesInDecisionRules(rules as DecisionRulesSpec, parentId, NO_RENAMES, renames),
    ],
    [['asymmetric'], (rules) => renameStatesInAsymmetricRules(rules as AsymmetricSpec, parentId, renames)],
    [
      ['manualStash.parents.*'],
      (framed) =>
        (framed as { id: string }).id === parentId
          ? changePlaces(framed, ['states.*'], (label) => renames.get(label as string) ?? label)
          : framed,
    ],
    [
      ['elicitation'],
      (record) =>
        renameStateInElicitation(record as ElicitationRecord, parentId, factorValues(parent, renames)),
    ],
  ]);
}

/** The renames in the values by which experts' answers name a parent's states. */
function factorValues(parent: Node | undefined, renames: StateRenames): Map<FactorValue, FactorValue> {
  const type = parent?.configuration.type;
  // Always "False" and "True", whatever the labels are.
  if (type === 'Boolean') return new Map();
  const asFactor = type === 'DiscreteReal' ? Number : String;
  return new Map([...renames].map(([old, renamed]) => [asFactor(old), asFactor(renamed)]));
}

/** The model with a node's renamed states in findings, do() settings, analyses and what reads them through links. */
export function renameStatesInObservations(
  model: Model,
  networkId: string,
  nodeId: string,
  renames: StateRenames,
): Model {
  if (!renames.size) return model;
  const node = networkById(model, networkId)?.nodes.find(({ id }) => id === nodeId);
  const renamed = (label: unknown) => renames.get(label as string) ?? label;
  const inRecord = (places: string[]) => (record: unknown) => {
    if (!isRecord(record) || record.node !== nodeId || record.constantName) return record;
    return (record.network ?? networkId) === networkId ? changePlaces(record, places, renamed) : record;
  };
  const read = node ? renamedWhereLinked(model, networkId, node, renames) : model;
  return changeInSteps(renamedOverTime(read, networkId, nodeId, renames), [
    // What was observed of a number stays true, wherever the boundaries of its states went.
    [['dataSets.*.observations.*'], inRecord(node && isContinuousNode(node) ? [] : ['entries.*.value'])],
    [['dataSets.*.interventions.*'], inRecord(['state', 'value'])],
    [
      ['links.*'],
      (link) =>
        isRecord(link) && link.sourceNetwork === networkId && link.sourceNode === nodeId
          ? changePlaces(link, ['passState'], renamed)
          : link,
    ],
    [['analyses.*'], (analysis) => renameStatesInAnalysis(analysis as Analysis, networkId, nodeId, renames)],
  ]);
}

/**
 * What was measured of the node step by step, and what its network is given for the steps ahead. A table that others
 * read too, or that a file gives, says the same to all.
 */
function renamedOverTime(model: Model, networkId: string, nodeId: string, renames: StateRenames): Model {
  const network = networkById(model, networkId);
  if (!network?.dbn) return model;
  const renamed = (cell: unknown) => renames.get(String(cell ?? '').trim()) ?? cell;
  const given = withNetwork(model, networkId, (each) =>
    changePlaces(each, ['dbn.futureInputs'], (inputs) =>
      mapEntries(inputs, (values, id) => (id === nodeId ? mapEntries(values, renamed) : values)),
    ),
  );
  const table = timeTableOf(model, network);
  const column = timeTableColumns(network, table).get(nodeId);
  if (!table || column === undefined || table.link || tableReaders(model, table.id).length > 1) return given;
  const place = table.columns.indexOf(column);
  const levels = table.levels?.[column];
  const relabelled: DataTable = {
    ...table,
    rows: table.rows.map((row) => row.map((cell, i) => (i === place ? (renamed(cell) as string) : cell))),
    ...(levels && { levels: { ...table.levels, [column]: levels.map((level) => renamed(level) as string) } }),
  };
  return { ...given, dataTables: given.dataTables!.map((each) => (each === table ? relabelled : each)) };
}

/** Expressions of other networks read the node under the names of the links that pass its value. */
function renamedWhereLinked(
  model: Model,
  networkId: string,
  { id, configuration }: Node,
  renames: StateRenames,
): Model {
  const places = EXPRESSIONS.map((place) => `configuration.table.${place}`);
  const links = (model.links ?? []).filter(
    (link) => isValueLink(link) && link.sourceNetwork === networkId && link.sourceNode === id,
  );
  return links.reduce((changed, link) => {
    const names = dynamicLinkNames(model, link);
    const inText = (text: unknown) =>
      names.reduce(
        (written, name) => renameStateInComparisons(written, name, renames, configuration.type),
        text as string,
      );
    return withNetwork(changed, link.targetNetwork, (network) =>
      changePlaces(network, ['nodes.*'], (each) =>
        (each as Node).id === link.targetNode ? changePlaces(each, places, inText) : each,
      ),
    );
  }, model);
}
