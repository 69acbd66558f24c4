/*
 * Chooses what to show for a node's probability table and draws the editor around the grid when
 * the table can be filled in by hand. The node is looked up afresh in the store by its id, and a
 * chain of early returns deals with a missing node, a table of expressions, one that is too large
 * and one without probabilities. What passes them is turned into a layout, from which the column
 * sums, the window of drawn columns and the selection are derived. Edits go to the model store
 * with the ids of node and network, and the changed model comes back down as a new layout.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import {
  ChevronLeftRegular,
  ChevronRightRegular,
  ClipboardPasteRegular,
  CopyRegular,
} from '@fluentui/react-icons';
import { useMemo } from 'react';
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { bigNumberWords, isTableTooLarge, nodeTableCellCount } from '../../../common/document/tableSize';
import type { CellRefs } from '../../../common/document/tableTypes';
import { Banner } from '../../kit/blocks/Banner';
import { IconButton } from '../../kit/controls/IconButton';
import { keyNames } from '../../kit/text/keyNames';
import { MutedText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { nodeOf } from '../../model/networkEdits/editedNodes';
import { useModelStore } from '../../model/store/modelStore';
import { normalisedColumn, unevenColumns } from '../../model/tables/normalisedShares';
import { type TableHeaderLayout, tableHeaders } from '../../model/tables/tableShapes';
import { columnWords } from '../../rules/problems/nodeProblems';
import { PROBLEM_TEXTS } from '../../rules/problems/problemTexts';
import { ExpressionText } from '../../widgets/ExpressionText';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import { GRID_MAX_COLUMNS } from '../tableVocabularies';
import { parseForTable, tableAsText } from './copyTable';
import { isNegativeCell } from './GridCell';
import { columnSums, ProbabilityGrid, useColumnsInView } from './ProbabilityGrid';
import { useGridSelection } from './useGridSelection';

const useStyles = makeStyles({
  editor: { display: 'flex', flexDirection: 'column', alignItems: 'stretch', gap: '8px', minWidth: 0 },
  head: { display: 'flex', alignItems: 'center', gap: '2px', minHeight: '24px' },
  title: { flex: 1, fontSize: '13px', lineHeight: '18px', fontWeight: 600 },
  normalise: { marginLeft: '6px' },
  code: {
    padding: '6px 8px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground2)',
    fontFamily: 'var(--fontFamilyMonospace)',
    overflowWrap: 'anywhere',
  },
  order: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '6px' },
  parent: {
    display: 'inline-flex',
    alignItems: 'center',
    height: '26px',
    boxSizing: 'border-box',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '13px',
  },
  arrow: {
    display: 'inline-flex',
    padding: '6px',
    border: 'none',
    borderRadius: '12px',
    background: 'transparent',
    color: 'var(--colorNeutralForeground2)',
    cursor: 'pointer',
    ':hover:enabled': { background: 'var(--colorSubtleBackgroundHover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)' },
    ':disabled': { color: 'var(--colorNeutralForegroundDisabled)', cursor: 'default' },
  },
  hint: { fontSize: '11px', lineHeight: '15px' },
});

/** A node's probability table, to type or to paste. */
export function ManualGridEditor({ node: { id } }: { node: Node }) {
  // Only the id is taken from the prop, so the table drawn is the store's current one and not the
  // caller's copy.
  const model = useModelStore((state) => state.model);
  const network = networkOfShownNode(model, useCurrentNetworkId(), id);
  const node = nodeOf(network, id);
  // All hooks stand above this return, as React needs them called in the same order on each
  // render. Everything below relies on both values being present.
  if (!network || !node) return <MutedText>Select a node to edit its NPT.</MutedText>;
  const { table } = node.configuration;
  // Asked before the size, because these tables are shown as their expressions and their cells are
  // never laid out here.
  if (table?.type === 'Expression' || table?.type === 'Partitioned') return <ExpressionTable node={node} />;
  // Has to come before GridEditor is rendered: that builds the layout and the sums for the whole
  // table, not just for the columns in view.
  if (isTableTooLarge(network, node)) {
    const cells = bigNumberWords(nodeTableCellCount(network, node));
    return <Banner intent="warning">{PROBLEM_TEXTS.tooLarge(cells)}</Banner>;
  }
  // Catches a missing table as well as an empty list of probabilities.
  if (!table?.probabilities?.length) return <MutedText>No probability table for this node.</MutedText>;
  return <GridEditor network={network} node={node} />;
}

/**
 * The current network wins if it holds the node; otherwise the first network in the model's order
 * that does. The result is undefined when none has it. Edits later use this network's id, so they
 * reach the network the table was read from.
 */
function networkOfShownNode(model: Model, networkId: string, nodeId: string): Network | undefined {
  const current = networkById(model, networkId);
  return nodeOf(current, nodeId) ? current : model.networks.find((network) => nodeOf(network, nodeId));
}

function ExpressionTable({ node }: { node: Node }) {
  const styles = useStyles();
  // The caller has already matched the table's type, so the table exists; its expressions may
  // still be missing.
  const { type, expressions = [] } = node.configuration.table!;
  return (
    <div className={styles.editor}>
      <div className={styles.title}>NPT · {type}</div>
      {expressions.map((expression, i) => (
        <code key={i} className={styles.code}>
          <ExpressionText expr={expression} />
        </code>
      ))}
      <Banner intent="info">Expression tables aren’t editable here yet — read-only.</Banner>
    </div>
  );
}

/**
 * One object shared by all tables without constants, so nothing may write to it.
 */
const NO_CONSTANTS: CellRefs = {};

function GridEditor({ network, node }: { network: Network; node: Node }) {
  const styles = useStyles();
  // Scrolling changes state held in this component and so renders it again. The memo keeps the
  // same layout through that, and the sums and the measured column width hang on its identity.
  const layout = useMemo(() => tableHeaders(network, node), [network, node]);
  const sums = useMemo(() => columnSums(layout), [layout]);
  const { rows, columns, rowHeaders, parents } = layout;
  // Column indexes, used below to decide whether the Normalise button appears and what it sends.
  const uneven = unevenColumns(rows);
  const { variables, table } = node.configuration;
  const cellRefs = table?.cellRefs ?? NO_CONSTANTS;
  // Hands over a column's values from top to bottom, together with the constant bound to each
  // cell, if any. Bindings are keyed by row, then column: the cell in row 2 of column 5 is "2,5".
  const isNormalisable = (column: number) =>
    !!normalisedColumn(
      rows.map((row) => row[column] ?? 0),
      rows.map((_, row) => cellRefs[`${row},${column}`]),
    );
  // The actions are read without subscribing; the subscription to the model above already brings
  // the renders.
  const { pasteNpt, setNptProbability, setNptCellConstant, normalizeNptColumn, reorderParent } =
    useModelStore.getState();
  const view = useColumnsInView(layout);
  // The view is made first because the selection scrolls through its reveal. The reset key changes
  // when another node or network is shown, so it tells one table from the next.
  const grid = useGridSelection({
    rows: rowHeaders.length,
    columns,
    // A cell the table lacks reads as 0, as it does in the column sums.
    getCell: (row, column) => rows[row]?.[column] ?? 0,
    writeBlock: (row, column, block) => pasteNpt(node.id, row, column, block, network.id),
    setCell: (row, column, value) => setNptProbability(node.id, row, column, value, network.id),
    // Needs the layout to recognise a whole copied table by its size and to put sorted rows and
    // columns back in this table's order. The result may be a string in place of numbers.
    parse: (text) => parseForTable(text, node, layout),
    resetKey: `${network.id} ${node.id}`,
    constants: variables,
    cellRef: (row, column) => cellRefs[`${row},${column}`] ?? null,
    bindCell: (row, column, name) => setNptCellConstant(node.id, row, column, name, network.id),
    reveal: view.reveal,
  });
  // Normalise sends only the columns that can be rescaled: if 1, 4 and 6 are uneven and 4 can't
  // be, it sends 1 and 6, and with none left it is disabled. The parent names skip the first
  // header row, which is the node's own, so a name's index is the parent's index given to
  // reorderParent.
  return (
    <div className={styles.editor}>
      <div className={styles.head}>
        <div className={styles.title}>{parents.length ? 'NPT' : 'NPT · prior'}</div>
        <IconButton
          name="Copy NPT"
          tip="Copy the whole NPT with labels (for .csv)"
          icon={<CopyRegular />}
          onClick={() => logged('copy', navigator.clipboard.writeText(tableAsText(network, node)))}
        />
        <IconButton
          name="Paste into NPT"
          tip="Paste tab-separated values from the selection (or top-left)"
          icon={<ClipboardPasteRegular />}
          onClick={() => logged('paste', navigator.clipboard.readText().then(grid.pasteText))}
        />
        {uneven.length > 0 && (
          <Button
            size="small"
            appearance="primary"
            className={styles.normalise}
            disabled={!uneven.some(isNormalisable)}
            onClick={() => normalizeNptColumn(node.id, uneven.filter(isNormalisable), network.id)}
          >
            Normalise
          </Button>
        )}
      </div>
      <NegativeCells layout={layout} cellRefs={cellRefs} />
      {table?.unfilled && (
        <Banner intent="warning">
          {PROBLEM_TEXTS.unfilledColumn(
            columnWords(network, node, table.unfilled[0]),
            table.unfilled.length - 1,
          )}
        </Banner>
      )}
      {columns > GRID_MAX_COLUMNS && (
        <Banner intent="warning">
          This table has {columns} columns ({parents.length} parents) — too many to fill in cell by cell. You
          can still edit it here by pasting values from a spreadsheet: copy a block and press{' '}
          {keyNames('Ctrl+V')} (or use Paste), matching the column order shown. For a rule-based table,
          Expression, Boolean function or Decision rules may be quicker.
        </Banner>
      )}
      {parents.length > 1 && (
        <ParentOrder
          names={layout.columnHeaders.slice(1).map(([{ label }]) => label)}
          onMove={(index, step) => reorderParent(node.id, index, step, network.id)}
        />
      )}
      <ProbabilityGrid layout={layout} sums={sums} grid={grid} view={view} />
      <div className={styles.hint}>
        <MutedText>
          Click or drag to select cells (Shift-click / Shift+arrows to extend; a row label selects the row, a
          column header the column, the top-left corner the whole table — or{' '}
          {keyNames('Ctrl+A). Ctrl+C / Ctrl+X / Ctrl+V')} copy, cut, paste; Delete clears; type or
          double-click to edit. Type a constant's name (e.g. c1) into a cell to bind it to that constant's
          value. Cut and Delete leave columns un-normalised (Σ turns red) — press Normalise to fix.
        </MutedText>
      </div>
    </div>
  );
}

/**
 * Clipboard promises reject when the browser refuses access, for example. Catching that here
 * avoids an unhandled rejection; the user sees no message.
 */
function logged(what: string, done: Promise<void>) {
  done.catch((error) => console.error(`[npt] ${what} failed`, error));
}

function NegativeCells({
  layout,
  cellRefs,
}: {
  layout: TableHeaderLayout;
  /**
   * Names of constants by cell, under the same "row,column" keys as are built below.
   */
  cellRefs: Record<string, string>;
}) {
  const { rows } = layout;
  // Each negative value yields one key and any other value an empty list, which flatMap drops.
  const cells = useMemo(
    () => rows.flatMap((row, i) => row.flatMap((value, j) => (isNegativeCell(value) ? [`${i},${j}`] : []))),
    [rows],
  );
  if (!cells.length) return null;
  // Cells without a constant fall out, and the set names a constant once however many negative
  // cells it is bound to.
  const constants = [...new Set(cells.flatMap((cell) => cellRefs[cell] ?? []))];
  // Two constants give " (constants c1, c2)", and none gives an empty text, so the sentence reads
  // on either way.
  const names = constants.length
    ? ` (constant${constants.length > 1 ? 's' : ''} ${constants.join(', ')})`
    : '';
  return (
    <Banner intent="error">
      {cells.length} {cells.length === 1 ? 'cell is' : 'cells are'} negative{names}. A probability can’t be
      negative — fix the value{constants.length > 0 && ' or the constant'}. (Values above 1 are fine; press
      Normalise to rescale.)
    </Banner>
  );
}

/**
 * The index is the parent's place before the move. With A, B and C, the left arrow of B calls
 * onMove(1, -1). The outer arrows are disabled, so index plus step stays within the list.
 */
function ParentOrder({ names, onMove }: { names: string[]; onMove(index: number, step: -1 | 1): void }) {
  const styles = useStyles();
  // The names are keyed by place, so after a move the focus stays at the same place in the row
  // while the name there changes.
  return (
    <div className={styles.order}>
      <MutedText>Parent order</MutedText>
      {names.map((name, i) => (
        <span key={i} className={styles.parent}>
          <button
            type="button"
            className={styles.arrow}
            aria-label={`Move ${name} left`}
            disabled={i === 0}
            onClick={() => onMove(i, -1)}
          >
            <ChevronLeftRegular fontSize={12} />
          </button>
          {name}
          <button
            type="button"
            className={styles.arrow}
            aria-label={`Move ${name} right`}
            disabled={i === names.length - 1}
            onClick={() => onMove(i, 1)}
          >
            <ChevronRightRegular fontSize={12} />
          </button>
        </span>
      ))}
    </div>
  );
}
