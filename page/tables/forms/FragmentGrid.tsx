// biome-ignore-all lint/a11y/useSemanticElements: its cells are those of the other grids, which are no table's
// biome-ignore-all lint/a11y/useFocusableInteractive: the grid has the focus, and names its active cell
import { Input, makeStyles, mergeClasses, ToggleButton } from '@fluentui/react-components';
import { DismissRegular } from '@fluentui/react-icons';
import { sumsToOne } from '../../../common/document/columnSums';
import type { Node } from '../../../common/document/documentTypes';
import type { AsymmetricFragment, AsymmetricSpec } from '../../../common/document/tableTypes';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip, DelayedTooltip } from '../../kit/controls/Tooltips';
import { keyNames } from '../../kit/text/keyNames';
import { stateLabels } from '../../model/tables/tableShapes';
import { parseForTable } from '../grid/copyTable';
import { useGridSelection } from '../grid/useGridSelection';
import { fragmentSum, withFragmentCells, withFragmentConstant, withoutFragment } from './asymmetricEdits';
import { useFormStyles } from './useFormStyles';

/** The same object each time, so that a cell is not drawn anew for it. */
const CELL = { width: '100px', flexShrink: 0 };
/**
 * Shared by the style rules and the corner button's inline style. There it comes after border:
 * 'none', an order that lets the right and bottom lines survive the reset.
 */
const STRONG = '1px solid var(--colorNeutralStroke1)';

/**
 * The widths here have to agree with CELL: heading, sum and cell are each 100px and do not shrink,
 * and border-box keeps padding and lines within that. With three fragments a row is 96 + 3 × 100 =
 * 396px wide. When the frame is narrower it scrolls sideways, and the sticky label stays at the
 * left above the cells that pass under it.
 */
const useStyles = makeStyles({
  frame: {
    width: 'fit-content',
    maxWidth: '100%',
    boxSizing: 'border-box',
    overflowX: 'auto',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '4px',
  },
  rows: { width: 'fit-content', outline: 'none' },
  /** With a selection its line shows where the keys go. */
  focusable: { ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-2px' } },
  row: { display: 'flex', width: 'fit-content' },
  label: {
    position: 'sticky',
    left: 0,
    zIndex: 1,
    flexShrink: 0,
    width: '96px',
    boxSizing: 'border-box',
    padding: '5px 8px',
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    borderRight: STRONG,
    borderBottom: '1px solid var(--colorNeutralStroke3)',
    background: 'var(--colorNeutralBackground2)',
    cursor: 'pointer',
    userSelect: 'none',
  },
  heading: {
    display: 'flex',
    flexDirection: 'column',
    gap: '4px',
    width: '100px',
    flexShrink: 0,
    boxSizing: 'border-box',
    padding: '4px',
    borderRight: '1px solid var(--colorNeutralStroke3)',
    background: 'var(--colorNeutralBackground2)',
  },
  actions: { display: 'flex', justifyContent: 'space-between' },
  underline: { '& > *': { borderBottom: STRONG } },
  sums: { '& > *': { borderTop: STRONG, borderBottom: 'none', cursor: 'default' } },
  sum: {
    width: '100px',
    flexShrink: 0,
    boxSizing: 'border-box',
    padding: '5px 8px',
    textAlign: 'right',
    fontFamily: 'var(--fontFamilyMonospace)',
    fontWeight: 700,
    color: 'var(--colorStatusSuccessForeground1)',
  },
  wrong: { color: 'var(--colorStatusDangerForeground1)' },
});

interface FragmentGridProps {
  node: Node;
  spec: AsymmetricSpec;
  /**
   * Receives a whole new spec for each edit. The grid holds no draft of its own, so an edit shows
   * once the parent passes the new spec back.
   */
  onChange(spec: AsymmetricSpec): void;
}

/** The fragments side by side, each a column of probabilities over the node's states. */
export function FragmentGrid({ node, spec, onChange }: FragmentGridProps) {
  const styles = useStyles();
  const { note } = useFormStyles();
  const { fragments } = spec;
  // These labels set the number of rows: row i of each fragment's probs belongs to label i.
  const states = stateLabels(node);
  const constants = node.configuration.variables;
  // The selection hook knows only positions, with a state for each row and a fragment for each
  // column. The callbacks below turn a position into a place in the spec, and turn edits into a
  // new spec for onChange.
  const grid = useGridSelection({
    rows: states.length,
    columns: fragments.length,
    // A fragment may hold fewer probabilities than the node has states; the cells without one read
    // as 0.
    getCell: (row, column) => fragments[column]?.probs[row] ?? 0,
    // The number of states goes along because the fragment's own list may be shorter than the
    // grid. The row and column are those where the block is placed.
    writeBlock: (row, column, block) => onChange(withFragmentCells(spec, states.length, row, column, block)),
    resetKey: node.id,
    // Describes this grid to the shared parser as a table without parents: one header row with the
    // node's name, the states as row headers, and a column for each fragment. The shape has to
    // follow the grid, or text pasted with its headers could not be matched to it.
    parse: (text) =>
      parseForTable(text, node, {
        columnHeaders: [[{ label: node.name }]],
        rowHeaders: states,
        rows: [],
        columns: fragments.length,
        parents: [],
      }),
    constants,
    // A cell bound to a constant has a reference beside its number. Both the list of references
    // and the single entry may be absent, and either way the cell counts as unbound.
    cellRef: (row, column) => fragments[column]?.probRefs?.[row] ?? null,
    // The grid hands over only a name, while withFragmentConstant takes the constant itself, so it
    // is looked up among the node's variables.
    bindCell(row, column, name) {
      const constant = constants?.find((each) => each.name === name);
      // A name that matches no variable leaves the spec as it is.
      if (constant) onChange(withFragmentConstant(spec, states.length, row, column, constant));
    },
  });
  // The headings stand outside the element with the grid role, so its key handling does not cover
  // their text fields and buttons. The row of sums is inside it but is not drawn through
  // grid.cell, which keeps it out of the selectable rows: with three states, rows 0 to 2 can be
  // selected and Σ cannot.
  return (
    <>
      <div className={styles.frame}>
        <div className={mergeClasses(styles.row, styles.underline)}>
          <DelayedTooltip content="Click to select the whole table">
            <button
              type="button"
              aria-label="Select the whole table"
              className={styles.label}
              style={{ border: 'none', borderRight: STRONG, borderBottom: STRONG }}
              onClick={grid.selectAll}
            />
          </DelayedTooltip>
          {fragments.map((fragment) => (
            <FragmentHeading key={fragment.id} fragment={fragment} spec={spec} onChange={onChange} />
          ))}
        </div>
        <div
          {...grid.containerProps}
          ref={grid.gridRef}
          role="grid"
          aria-label="Probabilities of the fragments"
          aria-multiselectable
          className={mergeClasses(styles.rows, !grid.selection && styles.focusable)}
        >
          {states.map((label, row) => (
            <div key={row} role="row" className={styles.row}>
              <DelayedTooltip content={`${label} — click to select this row`}>
                {/* biome-ignore lint/a11y/useKeyWithClickEvents: arrows with Shift select the same by keyboard */}
                <div
                  role="rowheader"
                  className={styles.label}
                  onMouseDown={(event) => event.preventDefault()}
                  onClick={() => grid.selectRow(row)}
                >
                  {label}
                </div>
              </DelayedTooltip>
              {fragments.map((_, column) => grid.cell(row, column, CELL))}
            </div>
          ))}
          <div role="row" className={mergeClasses(styles.row, styles.sums)}>
            <div role="rowheader" className={styles.label}>
              Σ
            </div>
            {fragments.map((fragment) => {
              // The colour is decided on the full sum, not on the three decimals shown, so a
              // rounded figure alone does not tell whether the column passes.
              const sum = fragmentSum(fragment);
              return (
                <div
                  key={fragment.id}
                  role="gridcell"
                  className={mergeClasses(styles.sum, !sumsToOne(sum) && styles.wrong)}
                >
                  {sum.toFixed(3)}
                </div>
              );
            })}
          </div>
        </div>
      </div>
      <div className={note}>
        Click or drag to select cells (Shift-click / Shift+arrows to extend; a row label selects the row, the
        corner the whole table — or {keyNames('Ctrl+A). Ctrl+C / Ctrl+X / Ctrl+V')} copy, cut, paste; Delete
        clears; type or double-click to edit.
      </div>
    </>
  );
}

/**
 * A heading changes the spec but needs nothing from the node, hence the Omit.
 */
interface FragmentHeadingProps extends Omit<FragmentGridProps, 'node'> {
  fragment: AsymmetricFragment;
}

function FragmentHeading({ fragment, spec, onChange }: FragmentHeadingProps) {
  const styles = useStyles();
  const form = useFormStyles();
  const { id, name } = fragment;
  // The default is stored once, as an id on the spec. Making another fragment the default
  // therefore takes it from the former one, with no flag to clear.
  const isDefault = spec.defaultFragmentId === id;
  // Runs on each keystroke. Only the fragment with this id is replaced; the others stay the same
  // objects, and the id, by which the default is found, does not change with the name.
  const rename = (name: string) =>
    onChange({
      ...spec,
      fragments: spec.fragments.map((each) => (each.id === id ? { ...each, name } : each)),
    });
  return (
    <div className={styles.heading}>
      <Input
        size="small"
        className={form.field}
        aria-label="Name of the fragment"
        value={name}
        onChange={(_, { value }) => rename(value)}
      />
      <div className={styles.actions}>
        <AppTooltip content="Use as the default (Otherwise) fragment" relationship="description">
          <ToggleButton
            size="small"
            appearance="subtle"
            checked={isDefault}
            onClick={() => onChange({ ...spec, defaultFragmentId: id })}
          >
            Default
          </ToggleButton>
        </AppTooltip>
        <IconButton
          tip="Remove fragment"
          icon={<DismissRegular />}
          onClick={() => onChange(withoutFragment(spec, id))}
        />
      </div>
    </div>
  );
}
