import type { Network, Node } from '../../../common/document/documentTypes';
import type { ElicitationPlan, ElicitationRecord, NodeTable } from '../../../common/document/tableTypes';
import { wrapArithmetic } from '../../../common/expressions/expressionCall';
import { networkById, withNetwork } from '../document/modelLookUps';
import {
  archiveElicitations,
  removeElicitationFromModel,
  restoredRecord,
} from '../elicitation/elicitationArchive';
import { withOrderedAnswers } from '../elicitation/elicitationRecord';
import type { ElicitationWrite } from '../elicitation/elicitationTypes';
import { nodeOf, withMembers, withNode, withTable } from '../networkEdits/editedNodes';
import type { StoreTools } from '../store/storeActions';
import type { StoreState } from '../store/storeState';
import { clearCompiledTable } from '../tables/compiledTables';
import { isElicitedGrid } from '../tables/elicitedGrids';
import { WITHOUT_NOTES } from '../tables/gridFrames';
import { manualStashOf, partitionStashOf, withAuthored } from '../tables/tableStash';

type FocusRequest = NonNullable<StoreState['elicitationFocus']>['request'];

export interface ElicitationActions {
  /** Stores the record, or takes it away; the node's table changes only with `write`. */
  setElicitation(
    nodeId: string,
    record: ElicitationRecord | null,
    write?: ElicitationWrite | null,
    networkId?: string,
  ): void;
  /** Stores a record that nobody was asked for, with its table. Answers that the node had go to the model's archive. */
  replaceElicitation(
    nodeId: string,
    record: ElicitationRecord,
    write: ElicitationWrite,
    networkId: string,
  ): void;
  setElicitationPlan(networkId: string, plan: ElicitationPlan): void;
  /** The table stays, and the answers are kept in the model's archive. */
  removeElicitation(networkId: string, nodeId: string): void;
  restoreArchivedElicitation(networkId: string, nodeId: string): void;
  /** Opens the elicitation workspace on the node. */
  focusElicitation(networkId: string, nodeId: string, request?: FocusRequest): void;
}

export function elicitationActions({ get, guardedUpdate, findingsUpdate }: StoreTools): ElicitationActions {
  function setRecord(
    nodeId: string,
    record: ElicitationRecord | null,
    write: ElicitationWrite | null | undefined,
    networkId: string | undefined,
    keepAnswers = false,
  ) {
    const state = get();
    const network = networkById(state.model, networkId ?? state.activeNetworkId);
    const node = nodeOf(network, nodeId);
    if (!network || !node) return;
    const ordered = record && withOrderedAnswers(record);
    const before = keepAnswers ? archiveElicitations(state.model, network, [nodeId], 'removed') : state.model;
    const answered = withNode(before, network.id, nodeId, () =>
      write ? withElicitedTable(network, node, ordered, write) : withRecord(node, ordered),
    );
    // A node whose answers were removed left the list; one that is asked about again belongs there.
    const isAskedAgain = !!record && !keepAnswers && !node.configuration.table?.elicitation;
    const model =
      isAskedAgain && network.elicitationPlan?.exclude?.includes(nodeId)
        ? withNetwork(answered, network.id, (each) => listed(each, nodeId))
        : answered;
    if (model === state.model) return;
    const text = `Table elicited: ${node.name || nodeId}`;
    // No figure rests on what was said, only on the table: an answer given during a calculation is not lost.
    const update = write ? guardedUpdate : findingsUpdate;
    update({ model, why: [[network.id, text]] });
  }
  return {
    setElicitation: (nodeId, record, write, networkId) => setRecord(nodeId, record, write, networkId),
    replaceElicitation: (nodeId, record, write, networkId) =>
      setRecord(nodeId, record, write, networkId, true),
    setElicitationPlan(networkId, elicitationPlan) {
      const { model } = get();
      const changed = withNetwork(model, networkId, (network) => ({ ...network, elicitationPlan }));
      if (changed !== model) findingsUpdate({ model: changed });
    },
    removeElicitation(networkId, nodeId) {
      const { model } = get();
      const changed = removeElicitationFromModel(model, networkId, nodeId);
      if (changed !== model) findingsUpdate({ model: changed });
    },
    restoreArchivedElicitation(networkId, nodeId) {
      const { model } = get();
      const archived = model.elicitationArchive?.find(
        ({ network, node }) => network === networkId && node === nodeId,
      );
      const record = archived && restoredRecord(model, archived);
      if (!record) return;
      const restored = withNode(model, networkId, nodeId, (node) => withRecord(node, record));
      findingsUpdate({
        model: {
          ...withNetwork(restored, networkId, (network) => listed(network, nodeId)),
          elicitationArchive: model.elicitationArchive!.filter((entry) => entry !== archived),
        },
      });
    },
    focusElicitation(network, node, request) {
      guardedUpdate({
        elicitationFocus: { network, node, ...(request && { request }) },
        workspace: 'elicitation',
      });
    },
  };
}

function withRecord(node: Node, record: ElicitationRecord | null): Node {
  const table = node.configuration.table ?? {};
  const elicitation = record ?? undefined;
  return table.elicitation === elicitation ? node : withTable(node, withMembers(table, { elicitation }));
}

/** The node with the table that its answers give; the record remembers which table that was. */
function withElicitedTable(
  network: Network,
  node: Node,
  record: ElicitationRecord | null,
  write: ElicitationWrite,
): Node {
  const table = node.configuration.table ?? {};
  const { compiled, ...written } = elicitedTable(table, write);
  const cleared = clearCompiledTable(
    withTable(
      node,
      withMembers(table, {
        ...written,
        // Cells that showed constants and a grid that stood for an expression belong to the table before.
        ...WITHOUT_NOTES,
        exprGenerated: undefined,
        // One that an earlier elicitation wrote must not take the place of the user's own.
        manualStash: isElicitedGrid(table) ? table.manualStash : manualStashOf(network, node),
        elicitation: record ? { ...record, compiled } : undefined,
      }),
    ),
  );
  if (!write.grid?.length) return cleared;
  return withTable(cleared, { ...cleared.configuration.table, probabilities: write.grid, nptCompiled: true });
}

function elicitedTable(table: NodeTable, write: ElicitationWrite): Partial<NodeTable> & { compiled: string } {
  if (write.manual)
    return {
      compiled: `manual:${JSON.stringify(write.manual)}`,
      type: 'Manual',
      probabilities: write.manual,
      partitions: undefined,
      partitionStash: partitionStashOf(table),
      mode: 'manual',
      authored: withAuthored(table, 'manual'),
      manualEdited: false,
    };
  const authored = withAuthored(table, 'expression');
  if (write.partitioned) {
    const { partitions } = write.partitioned;
    const expressions = write.partitioned.expressions.map(wrapArithmetic);
    const compiled = `partitioned:${JSON.stringify({ partitions, expressions })}`;
    return { compiled, type: 'Partitioned', partitions, expressions, mode: 'partitioned', authored };
  }
  const compiled = wrapArithmetic(write.compiled);
  return {
    compiled,
    type: 'Expression',
    expressions: [compiled],
    partitions: undefined,
    partitionStash: partitionStashOf(table),
    mode: 'expression',
    authored,
  };
}

/** The network with the node no longer taken off its elicitation list. */
function listed(network: Network, nodeId: string): Network {
  const { exclude = [], ...plan } = network.elicitationPlan ?? {};
  return { ...network, elicitationPlan: { ...plan, exclude: exclude.filter((id) => id !== nodeId) } };
}
