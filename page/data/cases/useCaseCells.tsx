// biome-ignore-all lint/a11y/useSemanticElements: a table element can't leave out what is not in view
// biome-ignore-all lint/a11y/useFocusableInteractive: the grid has the focus
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { type CSSProperties, type KeyboardEvent, type MouseEvent, useCallback, useRef } from 'react';
import { tintColor } from '../../kit/charts/displayColours';
import { paletteColor } from '../../kit/charts/seriesPalette';
import { useModelStore } from '../../model/store/modelStore';
import { useInk } from '../../widgets/charts/useInk';
import { isWorkCovered } from '../../widgets/commands/useCommandKeys';
import { CaseCellContent, useCaseCellFacts } from './CaseCellContent';
import { editCell } from './CaseEntryCell';
import { CaseHeader } from './CaseGridHeaders';
import { copyCases, type GridContent, pasteCells, type Said } from './caseGridActions';
import type { GridLine, networksInScope, PlacedRow, ShownCase } from './caseGridRows';
import {
  type CaseSelection,
  extendedSpan,
  hasSelection,
  isInSpan,
  movedSelection,
  selectionEdges,
} from './caseGridSelection';

const HAIRLINES = 'inset -1px 0 0 var(--colorNeutralStroke3), inset 0 -1px 0 var(--colorNeutralStroke3)';

const useStyles = makeStyles({
  cell: {
    position: 'absolute',
    top: 0,
    height: '100%',
    boxSizing: 'border-box',
    // A pixel for the lines, which are shadows: as borders they would leave gaps in the selection's.
    padding: '0 1px 1px 0',
    boxShadow: HAIRLINES,
    background: 'var(--colorNeutralBackground1)',
  },
  result: { display: 'flex', alignItems: 'center', padding: '0 7px' },
  selected: { background: 'var(--colorBrandBackground2)' },
});

export interface CaseGridTableProps {
  scope: ReturnType<typeof networksInScope>;
  lines: GridLine[];
  rows: PlacedRow[];
  cases: ShownCase[];
  selection: CaseSelection;
  isUse: boolean;
  say(said: Said | Promise<Said>): void;
  read(): GridContent;
  onSelect(selection: CaseSelection): void;
}

const ARROWS: Record<string, readonly [down: number, right: number]> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
};

/** What both layouts share: the cells, how they are selected, and the headers of the cases. */
export function useCaseCells({ rows, cases, selection, isUse, say, read, onSelect }: CaseGridTableProps) {
  const styles = useStyles();
  const ink = useInk();
  const facts = useCaseCellFacts();
  const activeId = useModelStore((state) => state.activeCaseId);
  const isResults = useModelStore((state) => state.dataTableMode === 'results');
  const casesAsRows = useModelStore((state) => state.caseTableLayout === 'casesAsRows');
  const counts = { rows: rows.length, cases: cases.length };
  const { setActiveNetwork, selectNode, setActiveCase } = useModelStore.getState();
  /** The cell where the mouse was pressed; while it is down, moving on selects. */
  const pressed = useRef({ row: 0, shownCase: 0, dragging: false, hasLeft: false });

  const selectBlock = useCallback(
    (row: number, shownCase: number, frame: HTMLElement | null) => {
      const { row: from, shownCase: fromCase } = pressed.current;
      // What is typed in a field is stored when it loses the focus.
      frame?.focus({ preventScroll: true });
      window.getSelection()?.removeAllRanges();
      onSelect({ rows: { from, to: row }, cases: { from: fromCase, to: shownCase } });
    },
    [onSelect],
  );
  const frameOf = (event: MouseEvent) => event.currentTarget.closest<HTMLElement>('[role="grid"]');
  const press = (row: number, shownCase: number, event: MouseEvent) => {
    if (isUse || event.button !== 0) return;
    if (event.shiftKey) {
      event.preventDefault();
      return selectBlock(row, shownCase, frameOf(event));
    }
    pressed.current = { row, shownCase, dragging: true, hasLeft: false };
    const release = () => {
      const { hasLeft } = pressed.current;
      pressed.current.dragging = false;
      // Not before: the cell drawn anew would lose the focus that the press gives it.
      if (!hasLeft) onSelect({ rows: { from: row, to: row }, cases: { from: shownCase, to: shownCase } });
    };
    window.addEventListener('mouseup', release, { once: true });
  };
  const enter = (row: number, shownCase: number, event: MouseEvent) => {
    const { current } = pressed;
    if (!current.dragging || !event.buttons) return;
    // A cell is also entered when its editor appears under the pointer.
    current.hasLeft ||= row !== current.row || shownCase !== current.shownCase;
    if (current.hasLeft) selectBlock(row, shownCase, frameOf(event));
  };

  return {
    isResults,
    isRowSelected: (row: number) => !!selection.rows && isInSpan(selection.rows, row),
    selectRow(place: number, extend: boolean) {
      const { network, row } = rows[place];
      onSelect({ ...selection, rows: extendedSpan(selection.rows, place, extend) });
      setActiveNetwork(network.id);
      selectNode(row.node.id);
    },
    caseHeader(place: number, role: 'rowheader' | 'columnheader') {
      const { id } = cases[place].each;
      const { networks } = read();
      return (
        <CaseHeader
          shown={cases[place]}
          role={role}
          active={id === activeId}
          selected={!!selection.cases && isInSpan(selection.cases, place)}
          isUse={isUse}
          onSelect={(extend) => {
            if (!extend || isUse) setActiveCase(id);
            if (!isUse) onSelect({ ...selection, cases: extendedSpan(selection.cases, place, extend) });
          }}
          onCopy={() => say(copyCases(networks, [id]))}
          onPaste={() =>
            say(
              pasteCells(() => ({ ...read(), selection: { rows: null, cases: { from: place, to: place } } })),
            )
          }
        />
      );
    },
    cell(row: number, shownCase: number, style: CSSProperties) {
      const { each, index } = cases[shownCase];
      const edges = selectionEdges(selection, row, shownCase, counts);
      const tint =
        each.id === activeId && tintColor(ink(paletteColor(index)), 'var(--colorNeutralBackground1)', 5);
      return (
        <div
          key={`${rows[row].network.id} ${rows[row].row.key} ${each.id}`}
          role="gridcell"
          aria-selected={edges !== undefined}
          data-cell={`${row},${shownCase}`}
          className={mergeClasses(
            styles.cell,
            isResults && styles.result,
            edges !== undefined && styles.selected,
          )}
          style={{
            ...style,
            ...(edges === undefined && tint && { background: tint }),
            ...(edges && { boxShadow: linesOf(edges, casesAsRows) }),
          }}
          onMouseDown={(event) => press(row, shownCase, event)}
          onMouseEnter={(event) => enter(row, shownCase, event)}
        >
          <CaseCellContent placed={rows[row]} each={each} facts={facts} isResults={isResults} />
        </div>
      );
    },
    /** Keys of the grid itself; those in a cell are the field's. */
    onKeyDown(event: KeyboardEvent<HTMLElement>, reveal: (row: number, shownCase: number) => void) {
      if (isUse || event.altKey || !rows.length || !cases.length) return;
      const select = (next: CaseSelection) => {
        onSelect(next);
        reveal(next.rows!.to, next.cases!.to);
      };
      if (event.target !== event.currentTarget) {
        const isIn = (field: string) => (event.target as Element).matches(`[data-cell] ${field}`);
        // A list that is open takes Escape for itself.
        if (event.key === 'Escape' && isIn('[role="combobox"][aria-expanded="false"]'))
          return event.currentTarget.focus({ preventScroll: true });
        // What was typed or chosen is stored, and the keys go on below it.
        const isDone = isIn('input') || isIn('[role="combobox"][aria-expanded="true"]');
        if (event.key !== 'Enter' || !isDone || !hasSelection(selection) || isWorkCovered()) return;
        event.currentTarget.focus({ preventScroll: true });
        select(movedSelection(selection, casesAsRows ? [0, 1] : [1, 0], false, counts));
        return;
      }
      const { key, shiftKey, ctrlKey, metaKey } = event;
      const arrow = ARROWS[key];
      const at = { row: selection.rows?.to ?? 0, shownCase: selection.cases?.to ?? 0 };
      if (ctrlKey || metaKey) {
        if (key.toLowerCase() !== 'a') return;
        onSelect({ rows: { from: 0, to: rows.length - 1 }, cases: { from: 0, to: cases.length - 1 } });
      } else if (arrow) {
        const [down, right] = casesAsRows ? [arrow[1], arrow[0]] : arrow;
        const step = hasSelection(selection) ? ([down, right] as const) : ([0, 0] as const);
        select(movedSelection(selection, step, shiftKey, counts));
      } else if (
        hasSelection(selection) &&
        !isResults &&
        (key === 'Enter' || key === 'F2' || key.length === 1)
      ) {
        reveal(at.row, at.shownCase);
        editCell(event.currentTarget.querySelector(`[data-cell="${at.row},${at.shownCase}"]`), event);
      } else return;
      event.preventDefault();
      event.stopPropagation();
    },
  };
}

const SIDES: Record<string, string> = { t: '0 1px', r: '-1px 0', b: '0 -1px', l: '1px 0' };
/** The sides when nodes stand across and cases down. */
const TURNED: Record<string, string> = { t: 'l', r: 'b', b: 'r', l: 't' };

function linesOf(edges: string, turned: boolean) {
  const sides = [...edges].map((edge) => SIDES[turned ? TURNED[edge] : edge]);
  return [...sides.map((side) => `inset ${side} 0 var(--colorBrandStroke1)`), HAIRLINES].join(', ');
}
