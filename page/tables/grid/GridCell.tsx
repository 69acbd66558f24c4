// biome-ignore-all lint/a11y/useSemanticElements: a table element can't leave out the columns that are not in view
// biome-ignore-all lint/a11y/useFocusableInteractive: the grid has the focus, and names its active cell
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { type CSSProperties, type MouseEvent, memo, useRef, useState } from 'react';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { HoverTooltip } from '../../kit/controls/HoverTooltip';
import { isEnteredAgain } from '../../kit/controls/leaveField';

/** What cells tell their grid. The functions stay the same while the grid shows, so that cells are drawn anew only for a reason. */
export interface GridCellHandlers {
  press(row: number, column: number, event: MouseEvent): void;
  enter(row: number, column: number): void;
  leave(): void;
  startEdit(row: number, column: number): void;
  commit(text: string | undefined, move?: 'next' | 'previous'): void;
  /** The same, and the user goes on typing there. */
  store(text: string | undefined): void;
  cancel(): void;
  pasteBlock(text: string): void;
}

interface GridCellProps {
  value: number;
  row: number;
  column: number;
  /** The constant that the cell shows. */
  refName?: string | null;
  selected: boolean;
  /** The sides on which the selection ends: letters of "trbl". */
  edges: string;
  editing: boolean;
  /** The character that started the edit. */
  initial?: string;
  tipped: boolean;
  handlers: GridCellHandlers;
  id?: string;
  style?: CSSProperties;
}

const useStyles = makeStyles({
  cell: {
    boxSizing: 'border-box',
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: '4px',
    width: '66px',
    height: '26px',
    padding: '0 8px',
    overflow: 'hidden',
    whiteSpace: 'nowrap',
    fontFamily: 'var(--fontFamilyMonospace)',
    fontVariantNumeric: 'tabular-nums',
    cursor: 'cell',
    userSelect: 'none',
  },
  stripe: { background: 'var(--zmStripe)' },
  negative: {
    color: 'var(--colorStatusDangerForeground1)',
    background: 'var(--colorStatusDangerBackground1)',
    fontWeight: 700,
  },
  selected: { background: 'var(--colorBrandBackground2)' },
  bound: { gap: '3px', paddingLeft: '3px' },
  name: {
    minWidth: 0,
    fontSize: '11px',
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    color: 'var(--colorBrandForeground1)',
    fontWeight: 700,
  },
  editing: { padding: 0, background: 'var(--colorNeutralBackground1)' },
  input: {
    width: '100%',
    height: '100%',
    boxSizing: 'border-box',
    padding: '0 6px',
    border: '2px solid var(--colorBrandStroke1)',
    outline: 'none',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorNeutralForeground1)',
    font: 'inherit',
    textAlign: 'right',
  },
});

/** Whether the number can't be a probability: below 0, or none at all. */
export function isNegativeCell(value: number): boolean {
  return !(value >= 0);
}

export const GridCell = memo(function GridCell(props: GridCellProps) {
  const { value, row, column, refName, selected, edges, editing, initial, tipped, handlers, id, style } =
    props;
  const styles = useStyles();
  const element = useRef<HTMLDivElement>(null);
  const negative = isNegativeCell(value);
  return (
    <div
      ref={element}
      id={id}
      role="gridcell"
      aria-colindex={column + 2}
      aria-selected={selected}
      className={mergeClasses(
        styles.cell,
        !!refName && styles.bound,
        column % 2 === 1 && styles.stripe,
        negative && styles.negative,
        selected && styles.selected,
        editing && styles.editing,
      )}
      style={{ boxShadow: editing ? undefined : linesOf(edges), ...style }}
      onMouseDown={(event) => !editing && handlers.press(row, column, event)}
      onMouseEnter={() => handlers.enter(row, column)}
      onMouseLeave={handlers.leave}
      onDoubleClick={() => !editing && handlers.startEdit(row, column)}
    >
      {editing ? (
        <GridCellInput value={value} refName={refName} initial={initial} handlers={handlers} />
      ) : (
        <>
          {refName && <span className={styles.name}>{refName}</span>}
          <span>{cellText(value, refName ? 3 : 4)}</span>
        </>
      )}
      {tipped && !editing && (
        <HoverTooltip visible content={tipText(value, refName)} positioning={{ target: element.current }} />
      )}
    </div>
  );
});

/** What is nearly certain does not read as certain; its tip has all digits. */
function cellText(value: number, digits: number) {
  const text = formatSignificant(value, digits);
  return text === '1' && value < 1 ? '>0.9999' : text;
}

function tipText(value: number, refName?: string | null) {
  const text = refName ? `${refName} = ${value}` : String(value);
  return isNegativeCell(value) ? `${text} — a probability can’t be negative` : text;
}

const SIDES: Record<string, string> = { t: '0 2px', r: '-2px 0', b: '0 -2px', l: '2px 0' };
const HAIRLINES = ['-1px 0', '0 -1px'].map((side) => `inset ${side} 0 var(--colorNeutralStroke3)`);

/** The lines of the grid, over them one line around the whole selection. As borders they would leave gaps in it. */
function linesOf(edges: string) {
  return [...[...edges].map((edge) => `inset ${SIDES[edge]} 0 var(--colorBrandStroke1)`), ...HAIRLINES].join(
    ', ',
  );
}

type GridCellInputProps = Pick<GridCellProps, 'value' | 'refName' | 'initial' | 'handlers'>;

/** The field in a cell that is being typed into. */
function GridCellInput({ value, refName, initial, handlers }: GridCellInputProps) {
  const styles = useStyles();
  /** Nothing when the cell is only looked at: it may get another value meanwhile. */
  const [typed, setTyped] = useState(initial);
  /** Taking the field away blurs it, which must not commit once more. */
  const done = useRef(false);
  const finish = (run: () => void) => {
    if (done.current) return;
    done.current = true;
    run();
  };
  return (
    <input
      aria-label="Cell value"
      className={styles.input}
      // biome-ignore lint/a11y/noAutofocus: the user has just begun to type here
      autoFocus
      value={typed ?? refName ?? String(value)}
      spellCheck={false}
      autoComplete="off"
      onFocus={({ currentTarget }) => {
        if (initial === undefined) currentTarget.select();
        else currentTarget.setSelectionRange(initial.length, initial.length);
      }}
      onChange={(event) => setTyped(event.target.value)}
      onBlur={() => (isEnteredAgain() ? handlers.store(typed) : finish(() => handlers.commit(typed)))}
      onKeyDown={(event) => {
        if (event.nativeEvent.isComposing) return;
        const { key, shiftKey } = event;
        if (key === 'Enter' || key === 'Tab')
          finish(() => handlers.commit(typed, shiftKey ? 'previous' : 'next'));
        else if (key === 'Escape') finish(handlers.cancel);
        else return;
        event.preventDefault();
        event.stopPropagation();
      }}
      onPaste={(event) => {
        const pasted = event.clipboardData.getData('text/plain');
        if (!/[\t\n\r]/.test(pasted.replace(/[\r\n]+$/, ''))) return;
        event.preventDefault();
        finish(() => handlers.pasteBlock(pasted));
      }}
    />
  );
}
