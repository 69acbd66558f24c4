import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { linkedParents } from '../../../common/document/parentCombinations';
import type {
  AsymmetricSpec,
  BooleanFunctionSpec,
  DecisionRulesSpec,
  NodeTable,
  TableForm,
} from '../../../common/document/tableTypes';
import { wrapArithmetic } from '../../../common/expressions/expressionCall';
import { conformChildTables, fitTable } from '../document/childTables';
import { networkById, withNetwork } from '../document/modelLookUps';
import type { StoreUpdate } from '../store/guardedUpdate';
import type { StoreTools } from '../store/storeActions';
import { nextNonce } from '../store/storeRecords';
import { buildBooleanTable, functionOfParents } from '../tables/booleanFunctions';
import { clearCompiledTable, isExpressionTable } from '../tables/compiledTables';
import { builtWithinLimit } from '../tables/gridByColumns';
import { WITHOUT_NOTES } from '../tables/gridFrames';
import { expressionsInPlace, expressionsOverPartitions } from '../tables/partitionedExpressions';
import { isRankedWithParents } from '../tables/rankedTables';
import { tableFromRecord } from '../tables/recordedTables';
import { tableFittedToParents } from '../tables/tableShapes';
import {
  manualStashOf,
  partitionStashOf,
  restoredGrid,
  singleExpressionOf,
  withAuthored,
  withoutAuthored,
} from '../tables/tableStash';
import { nodeOf, withMembers, withNode, withTable } from './editedNodes';
import { onlyDifference } from './onlyDifference';

/** `seeded`: the editor wrote the record to start with, not the user. */
interface SpecOptions {
  seeded?: boolean;
}

interface ExpressionSpecOptions extends SpecOptions {
  /** The table's expression already says what the record does. */
  keepExpression?: boolean;
}

/**
 * A table written in one of its six forms. What the form replaces is kept beside it, so that the user can come
 * back to it. Formulas that are no call are wrapped in one.
 */
export interface TableFormActions {
  setNodeExpression(nodeId: string, expressions: string[], networkId?: string): void;
  /** One expression for each combination of the parents' states; without parents, one in all. */
  setPartitions(nodeId: string, parentIds: string[], expression?: string, networkId?: string): void;
  setPartitionExpression(nodeId: string, index: number, expression: string, networkId?: string): void;
  setPartitionExpressions(nodeId: string, expressions: string[], networkId?: string): void;
  /** Only shows the table in the form; `dropSpec` also forgets the form's record. */
  setTableMode(nodeId: string, mode: TableForm, options?: { dropSpec?: boolean }, networkId?: string): void;
  restorePartitionStash(nodeId: string, networkId?: string): void;
  restoreManualStash(nodeId: string, networkId?: string): void;
  setAsymmetricNpt(
    nodeId: string,
    spec: AsymmetricSpec | null,
    options?: SpecOptions,
    networkId?: string,
  ): void;
  /** May throw when the rules can't be written. */
  setDecisionRules(
    nodeId: string,
    spec: DecisionRulesSpec | null,
    options?: ExpressionSpecOptions,
    networkId?: string,
  ): void;
  /** A function of no parent is only remembered: what is calculated stays. */
  setBooleanNpt(
    nodeId: string,
    spec: BooleanFunctionSpec | null,
    options?: ExpressionSpecOptions,
    networkId?: string,
  ): void;
  /** As a grid, a table that was none waits for numbers. */
  setTableType(nodeId: string, type: 'Manual' | 'Expression', networkId?: string): void;
  /** Shows an expression as the grid that it gives; the expression stays the table's meaning. */
  applyGeneratedManualNpt(nodeId: string, probabilities: number[][], networkId?: string): void;
  /** Asks the table section to open a form. */
  requestNptForm(nodeId: string, form: string): void;
}

/** A node's table with what a form needs to know. */
interface Edited {
  table: NodeTable;
  node: Node;
  network: Network;
  /** The grid to keep when the table leaves the manual form. */
  manualStash: NodeTable['manualStash'];
}

interface EditOptions {
  /** What the user writes, maybe letter by letter: quick edits of one text or number in it are one undo step. */
  written?: (table: NodeTable) => unknown;
  /** What follows the new table; by default a grid kept beside an expression goes. */
  settle?: (network: Network, node: Node) => Network | Node;
}

export function tableFormActions({ get, guardedUpdate, mergingUpdate }: StoreTools): TableFormActions {
  /** The change gives the new table, or nothing to leave all as it is. */
  function edit(
    nodeId: string,
    networkId: string | undefined,
    what: string,
    change: (edited: Edited) => Partial<NodeTable> | undefined,
    { written, settle = (_, node) => clearCompiledTable(node) }: EditOptions = {},
  ) {
    const state = get();
    const network = networkById(state.model, networkId ?? state.activeNetworkId);
    const node = nodeOf(network, nodeId);
    if (!network || !node) return;
    const table = node.configuration.table ?? {};
    const changes = change({ table, node, network, manualStash: manualStashOf(network, node) });
    if (!changes) return;
    // A table that is written anew is no longer the grid of an expression.
    const edited = withMembers(table, { ...(changes.type && { exprGenerated: undefined }), ...changes });
    const model = settled(state.model, network, withTable(node, edited), settle);
    const text = `${what}: ${node.name || nodeId}`;
    const place = written && onlyDifference(written(table), written(edited));
    const update: StoreUpdate = { model, why: [[network.id, text]] };
    if (place) mergingUpdate(`table ${network.id} ${nodeId} ${place}`, update);
    else guardedUpdate(update);
  }
  const setPartitionExpressions: TableFormActions['setPartitionExpressions'] = (
    nodeId,
    expressions,
    networkId,
  ) => {
    edit(
      nodeId,
      networkId,
      'Expression edited',
      ({ table, node, network, manualStash }) => ({
        ...expressionsInPlace(network, node),
        type: 'Partitioned',
        expressions: expressions.map(wrapArithmetic),
        manualStash,
        mode: 'partitioned',
        authored: withAuthored(table, 'partitioned'),
      }),
      { written: ({ expressions }) => expressions },
    );
  };

  return {
    setNodeExpression(nodeId, expressions, networkId) {
      edit(
        nodeId,
        networkId,
        'Expression edited',
        (edited) => ({
          ...singleExpression(edited, expressions),
          authored: withAuthored(edited.table, 'expression'),
        }),
        { written: ({ expressions }) => expressions },
      );
    },
    setPartitions(nodeId, parentIds, expression, networkId) {
      edit(nodeId, networkId, 'Partitions changed', (edited) => {
        const { table, node, network, manualStash } = edited;
        const { expressions, initialExpressions, partitions } = expressionsInPlace(network, node);
        const first = expression ?? expressions[0] ?? '';
        // The first step reads the first of its expressions then, and the others wait for the partitions' return.
        if (!parentIds.length) return singleExpression(edited, [first]);
        const carried = (texts: string[], spare?: string) =>
          expressionsOverPartitions(network, { partitions, expressions: texts }, parentIds, { spare });
        const now = carried(expressions, first);
        // Where nobody knows which of them hold now, those before tell that the table was written once.
        const before = table.expressions?.some(Boolean) ? partitionStashOf(table) : table.partitionStash;
        return {
          type: 'Partitioned',
          partitions: parentIds,
          expressions: now.map(wrapArithmetic),
          initialExpressions: initialExpressions && carried(initialExpressions),
          expressionStash: singleExpressionOf(table) || undefined,
          partitionStash: now.some(Boolean) ? undefined : before,
          manualStash,
          mode: 'partitioned',
          authored: withAuthored(table, 'partitioned'),
        };
      });
    },
    setPartitionExpression(nodeId, index, expression, networkId) {
      const network = networkById(get().model, networkId ?? get().activeNetworkId);
      const node = nodeOf(network, nodeId);
      if (!network || !node) return;
      const expressions = [...expressionsInPlace(network, node).expressions];
      expressions[index] = expression;
      setPartitionExpressions(
        nodeId,
        Array.from(expressions, (text) => text ?? ''),
        networkId,
      );
    },
    setPartitionExpressions,
    setTableMode(nodeId, mode, { dropSpec = false } = {}, networkId) {
      edit(
        nodeId,
        networkId,
        'Table form',
        ({ table }) => {
          const record = dropSpec ? FORM_RECORDS[mode] : undefined;
          if (!record || !table[record]) return table.mode === mode ? undefined : { mode };
          return { mode, [record]: undefined, authored: withoutAuthored(table, mode) };
        },
        { settle: (_, node) => node },
      );
    },
    restorePartitionStash(nodeId, networkId) {
      edit(nodeId, networkId, 'Partitions restored', ({ table, manualStash }) => {
        const { partitions = [], expressions = [] } = table.partitionStash ?? {};
        if (!partitions.length) return undefined;
        return {
          type: 'Partitioned',
          partitions: [...partitions],
          expressions: [...expressions],
          expressionStash: singleExpressionOf(table) || undefined,
          partitionStash: undefined,
          manualStash,
          mode: 'partitioned',
        };
      });
    },
    restoreManualStash(nodeId, networkId) {
      edit(nodeId, networkId, 'Manual table restored', ({ table, node, network }) => {
        const grid = restoredGrid(network, node);
        if (!grid) return undefined;
        return {
          type: 'Manual',
          mode: 'manual',
          ...WITHOUT_NOTES,
          ...grid,
          manualStash: undefined,
          exprGenerated: false,
          manualEdited: true,
          authored: withAuthored(table, 'manual'),
        };
      });
    },
    setAsymmetricNpt(nodeId, spec, options = {}, networkId) {
      edit(
        nodeId,
        networkId,
        'NPT edited',
        ({ table, node, network, manualStash }) => {
          if (!spec) return PLAIN_GRID;
          if (isRankedWithParents(network, node)) return undefined;
          return {
            ...tableFromRecord(network, node, 'asymmetric', { ...table, asymmetric: spec }),
            ...WITHOUT_NOTES,
            manualStash,
            asymmetric: spec,
            ...ownForm(table, 'asymmetric', options),
          };
        },
        { settle: fitTable, written: ({ asymmetric }) => asymmetric },
      );
    },
    setDecisionRules(nodeId, spec, { keepExpression = false, ...options } = {}, networkId) {
      edit(
        nodeId,
        networkId,
        'NPT edited',
        ({ table, node, network, manualStash }) => {
          if (!spec) return { mode: formOfType(table) };
          const compiled = tableFromRecord(network, node, 'rules', { ...table, rules: spec });
          const kept = keepExpression && compiled.type === 'Expression' && singleExpressionOf(table);
          return {
            ...(kept ? { type: 'Expression', expressions: [kept] } : compiled),
            ...WITHOUT_NOTES,
            rules: spec,
            expressionStash: undefined,
            partitions: undefined,
            partitionStash: partitionStashOf(table),
            manualStash,
            ...ownForm(table, 'rules', options),
          };
        },
        spec ? { written: ({ rules }) => rules } : { settle: (_, node) => node },
      );
    },
    setBooleanNpt(nodeId, spec, { keepExpression = false, ...options } = {}, networkId) {
      edit(
        nodeId,
        networkId,
        'NPT edited',
        ({ table, node, network, manualStash }) => {
          if (!spec) {
            // The function's grid stands in for its expression.
            const { boolean } = table;
            if (!isExpressionTable(node) || !boolean) return PLAIN_GRID;
            const build = () => buildBooleanTable(network, node, boolean);
            return { ...PLAIN_GRID, probabilities: builtWithinLimit(build, table.probabilities ?? []) };
          }
          // A function alone says nothing yet: the table stays as it is until a parent is chosen.
          if (!functionOfParents(network, node, spec).parentIds.length)
            return { boolean: { ...spec, parentIds: [] }, mode: 'boolean' };
          const kept = keepExpression && singleExpressionOf(table);
          return {
            ...(kept
              ? { type: 'Expression', expressions: [kept] }
              : tableFromRecord(network, node, 'boolean', { ...table, boolean: spec })),
            ...WITHOUT_NOTES,
            expressionStash: undefined,
            partitions: undefined,
            partitionStash: partitionStashOf(table),
            manualStash,
            boolean: spec,
            ...ownForm(table, 'boolean', options),
          };
        },
        { settle: fitTable, written: ({ boolean }) => boolean },
      );
    },
    setTableType(nodeId, type, networkId) {
      if (type === 'Expression') {
        edit(nodeId, networkId, 'Table type changed', ({ table, manualStash }) => ({
          type: table.partitions?.length ? 'Partitioned' : 'Expression',
          expressions: table.expressions ?? [],
          manualStash,
          mode: table.partitions?.length ? 'partitioned' : 'expression',
        }));
        return;
      }
      edit(
        nodeId,
        networkId,
        'Table type changed',
        ({ table, node, network }) => {
          if (isRankedWithParents(network, node)) return undefined;
          const plain = { type: 'Manual', exprGenerated: false, mode: 'manual' } as const;
          if (table.probabilities?.length) return plain;
          const even = tableFittedToParents(withTable(node, {}), linkedParents(network, node));
          return { ...plain, probabilities: even, unfilled: even[0]?.map((_, column) => column) };
        },
        { settle: (network) => conformChildTables(network, nodeId) },
      );
    },
    applyGeneratedManualNpt(nodeId, probabilities, networkId) {
      edit(nodeId, networkId, '', ({ node, network, manualStash }) => {
        if (isRankedWithParents(network, node)) return undefined;
        return {
          ...writtenGrid(probabilities.map((row) => [...row])),
          manualStash,
          exprGenerated: true,
          mode: 'manual',
        };
      });
    },
    requestNptForm(nodeId, form) {
      const nonce = nextNonce(get().nptFormRequest);
      guardedUpdate({ nptFormRequest: { nodeId, form, nonce } });
    },
  };
}

/** Where the table keeps the record of a form. */
const FORM_RECORDS: Partial<Record<TableForm, 'boolean' | 'asymmetric' | 'rules'>> = {
  boolean: 'boolean',
  asymmetric: 'asymmetric',
  rules: 'rules',
};

/** The table leaves a form that writes grids: the grid stays, and so does the form's record. */
const PLAIN_GRID: Partial<NodeTable> = { type: 'Manual', mode: 'manual', manualEdited: false };

function settled(
  model: Model,
  { id }: Network,
  node: Node,
  settle: NonNullable<EditOptions['settle']>,
): Model {
  const written = withNode(model, id, node.id, () => node);
  return withNetwork(written, id, (network) => {
    const result = settle(network, node);
    if ('nodes' in result) return result;
    return { ...network, nodes: network.nodes.map((each) => (each === node ? result : each)) };
  });
}

function singleExpression({ table, manualStash }: Edited, expressions: string[]): Partial<NodeTable> {
  return {
    type: 'Expression',
    expressions: expressions.map(wrapArithmetic),
    expressionStash: undefined,
    partitions: undefined,
    partitionStash: partitionStashOf(table),
    manualStash,
    mode: 'expression',
  };
}

/** The table is what the form's record says. */
function ownForm(table: NodeTable, form: TableForm, { seeded }: SpecOptions): Partial<NodeTable> {
  const authored = withoutAuthored(table, 'manual');
  return {
    mode: form,
    manualEdited: false,
    authored: seeded ? authored : withAuthored({ authored }, form),
  };
}

/** Cells of the grid before may have shown constants; those of a grid that a form writes are its own. */
function writtenGrid(probabilities: number[][]): Partial<NodeTable> {
  return { type: 'Manual', probabilities, ...WITHOUT_NOTES };
}

function formOfType({ type }: NodeTable): TableForm {
  if (type === 'Manual') return 'manual';
  return type === 'Partitioned' ? 'partitioned' : 'expression';
}
