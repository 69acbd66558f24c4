import type { Analysis } from '../../../common/document/analysisTypes';
import { trueStateIndex } from '../../../common/document/booleanStates';
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { dynamicLinkNames, isValueLink } from '../../../common/document/linkedValueNames';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import type {
  AsymmetricSpec,
  DecisionRulesSpec,
  ElicitationArchiveEntry,
  ElicitationRecord,
  FactorValue,
  NodeTable,
} from '../../../common/document/tableTypes';
import { changeInSteps, changePlaces, isRecord } from '../document/changePlaces';
import { networkById, withNetwork } from '../document/modelLookUps';
import { renameStateInElicitation } from '../elicitation/elicitationRecord';
import { withMarksKept } from '../elicitation/elicitedTableMark';
import { renameStatesInAnalysis } from '../networks/stateRenamesInAnalyses';
import { renameStatesInData } from '../networks/stateRenamesInData';
import { EXPRESSION_PLACES } from './expressionPlaces';
import {
  renameQuotedStates,
  renameStateInComparisons,
  renameStatesInAsymmetricRules,
  renameStatesInDecisionRules,
  type StateRenames,
} from './stateLabelRewriters';

const NO_RENAMES: StateRenames = new Map();
interface ListEdit {
  boolean?: boolean;
  /** The labels were typed over in their places. */
  typedOver?: boolean;
}

/**
 * Which labels an edited list of states renames. One that is in both lists is the same state, wherever it stands, and
 * a list with several new ones is another list, unless it is known that they were typed over.
 */
export function renamedStates(
  before: string[],
  after: string[],
  { boolean = false, typedOver = false }: ListEdit = {},
): Map<string, string> {
  const isReorder = [...before].sort().join('\0') === [...after].sort().join('\0');
  if (before.length !== after.length || isReorder) return new Map();
  // The true state of a Boolean node stays the true one.
  const isPair = boolean && before.length === 2;
  const crossed = isPair && trueStateIndex(before) !== trueStateIndex(after);
  const partners = crossed ? [...after].reverse() : after;
  const renames = before
    .map((label, i) => [label, partners[i]] as const)
    .filter(([old, renamed]) => old && renamed && old !== renamed);
  return new Map(isPair || typedOver || renames.length === 1 ? renames : []);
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

function renameInOwnTable(table: NodeTable, renames: StateRenames): NodeTable {
  return changeInSteps(table, [
    [
      [
        'manualStash.states.*',
        'elicitation.newStates.*',
        'elicitation.former.states.*',
        'elicitation.parts.*.fixed.state',
      ],
      (label) => renames.get(label as string) ?? label,
    ],
    [['elicitation.former.table'], (former) => renameInOwnTable(former as NodeTable, renames)],
    [EXPRESSION_PLACES, (text) => renameQuotedStates(text as string, renames)],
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
): NodeTable {
  const type = parent?.configuration.type;
  return changeInSteps(table, [
    [EXPRESSION_PLACES, (text) => renameStateInComparisons(text as string, parentId, renames, type)],
    [
      ['rules'],
      (rules) => renameStatesInDecisionRules(rules as DecisionRulesSpec, parentId, NO_RENAMES, renames),
    ],
    [['asymmetric'], (rules) => renameStatesInAsymmetricRules(rules as AsymmetricSpec, parentId, renames)],
    [
      ['manualStash.parents.*', 'formerTypes.*.frame.parents.*', 'elicitation.former.parents.*'],
      (framed) =>
        (framed as { id: string }).id === parentId
          ? changePlaces(framed, ['states.*'], (label) => renames.get(label as string) ?? label)
          : framed,
    ],
    [
      ['formerTypes.*.table', 'elicitation.former.table'],
      (former) => renameInReadingTable(former as NodeTable, parentId, parent, renames),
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

/**
 * The model with a node's renamed states in findings, do() settings, analyses, experts' answers that were taken away,
 * and what reads them through links.
 */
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
  return changeInSteps(node ? renameStatesInData(read, networkId, node, renames) : read, [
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
    [
      ['elicitationArchive.*'],
      (entry) => {
        const kept = entry as ElicitationArchiveEntry;
        return kept.network === networkId ? renameInKeptAnswers(kept, nodeId, node, renames) : kept;
      },
    ],
  ]);
}

/** They go back to their node by the names of its states. */
function renameInKeptAnswers(
  entry: ElicitationArchiveEntry,
  nodeId: string,
  node: Node | undefined,
  renames: StateRenames,
): ElicitationArchiveEntry {
  const isOwn = entry.node === nodeId;
  return changeInSteps(entry, [
    [['asked.states.*'], (label) => (isOwn && renames.get(label as string)) || label],
    [
      ['elicitation'],
      (elicitation) => {
        const table = { elicitation } as NodeTable;
        const own = isOwn ? renameInOwnTable(table, renames) : table;
        return renameInReadingTable(own, nodeId, node, renames).elicitation;
      },
    ],
  ]);
}

/** Expressions of other networks read the node under the names of the links that pass its value. */
function renamedWhereLinked(
  model: Model,
  networkId: string,
  { id, configuration }: Node,
  renames: StateRenames,
): Model {
  const places = EXPRESSION_PLACES.map((place) => `configuration.table.${place}`);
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
