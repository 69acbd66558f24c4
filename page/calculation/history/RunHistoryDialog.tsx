/*
 * Shows the calculations saved in the model, together with those still waiting to be recorded, as
 * a resizable dialog whose table can be copied or cleared. The outer component stays mounted while
 * the dialog is closed and so holds the opened groups and the size, whereas the inner one is
 * dropped on closing. Saved and pending records are joined once; the table reverses and groups
 * them, while the copy takes them in the joined order. One list of columns drives the head and the
 * cells, so that single runs, group heads and parts stay aligned. The grip in the corner reports a
 * new size to the outer component, which passes it back down to the frame.
 */
import { Button, makeStyles, mergeClasses } from '@fluentui/react-components';
import { ChevronDownRegular, ChevronRightRegular } from '@fluentui/react-icons';
import { type PointerEvent, type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import type { RunRecord } from '../../../common/document/resultTypes';
import { dateTimeText } from '../../../common/text/dateTexts';
import {
  clockText,
  coresBusy,
  ENGINE_RUN_LABELS,
  fmtBytes,
  fmtDuration,
  groupRuns,
  machineText,
  processorText,
  type RunGroup,
  runActionText,
  runScopeText,
} from '../../engine/records/runRecordTexts';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { textButton } from '../../kit/blocks/textButton';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { copyToClipboard } from '../../kit/text/clipboardText';
import { MultilineText } from '../../kit/text/MultilineText';
import { MutedText } from '../../kit/text/MutedText';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';
import { lastAccuracyRun } from '../precision/runSummary';
import { runHistoryTsv } from './runHistoryTsv';

/**
 * How long the button reads "Copied" after a copy that succeeded, in milliseconds.
 */
const COPIED_MS = 1500;
/**
 * The lower bound of dragging, in pixels. It wins over the window: with a window 400 wide the
 * largest width is 384, but a drag still gives 480.
 */
const LEAST = { width: 480, height: 280 };
/** Between the dialog and the edges of the window. */
const MARGIN = 16;

/**
 * `minHeight: 0` lets the frame shrink below the height of its table in a flex column.
 * `touchAction: 'none'` on the grip keeps the browser from taking a touch drag as scrolling, which
 * would cancel the pointer in the middle of a resize.
 */
const useStyles = makeStyles({
  frame: { flex: '0 1 auto', minHeight: 0 },
  table: { width: '100%', whiteSpace: 'nowrap' },
  head: { position: 'sticky', top: 0, zIndex: 1 },
  part: { color: 'var(--colorNeutralForeground3)' },
  indented: { paddingLeft: '18px' },
  toggle: {
    ...textButton,
    display: 'inline-flex',
    alignItems: 'center',
    gap: '4px',
  },
  grip: {
    position: 'absolute',
    right: '2px',
    bottom: '2px',
    width: '14px',
    height: '14px',
    padding: 0,
    border: 'none',
    borderRight: '2px solid var(--colorNeutralStrokeAccessible)',
    borderBottom: '2px solid var(--colorNeutralStrokeAccessible)',
    borderBottomRightRadius: '6px',
    background: 'none',
    cursor: 'nwse-resize',
    touchAction: 'none',
    // Easier to get hold of than it looks.
    '::before': { content: '""', position: 'absolute', inset: '-8px -2px -2px -8px' },
  },
});

interface RunHistoryDialogProps {
  open: boolean;
  onClose(): void;
}

/** Every calculation of the model, the newest first. What is opened and its size outlive its closing. */
export function RunHistoryDialog({ open, onClose }: RunHistoryDialogProps) {
  // Holds group keys as made by `RunTable`. The set is replaced at each change and not altered in
  // place.
  const [opened, setOpened] = useState<ReadonlySet<string>>(new Set());
  // Null until the grip is used, and again when a double-click leaves the largest size.
  const [size, setSize] = useState<Size | null>(null);
  // Must come after the hooks, since React needs the same hooks in each render. Returning null
  // unmounts the inner component and ends its subscriptions to the store.
  if (!open) return null;
  const toggle = (key: string) => {
    // A copy, because React compares state by identity: changing the held set and passing it back
    // would not render anew.
    const keys = new Set(opened);
    // `delete` returns false when the key was not there, so this one line closes an open group and
    // opens a closed one.
    if (!keys.delete(key)) keys.add(key);
    setOpened(keys);
  };
  return <OpenRunHistory {...{ onClose, opened, toggle, size, setSize }} />;
}

interface OpenProps extends Pick<RunHistoryDialogProps, 'onClose'> {
  /** Keys of groups. */
  opened: ReadonlySet<string>;
  toggle(key: string): void;
  /** Null: as the window allows. */
  size: Size | null;
  setSize(size: Size | null): void;
}

/**
 * Reads the state at the moment of the call, for event handlers; unlike the hook it does not
 * subscribe a component.
 */
const store = useModelStore.getState;

function OpenRunHistory({ onClose, opened, toggle, size, setSize }: OpenProps) {
  const saved = useModelStore(({ model }) => model.runHistory);
  const pending = useModelStore((state) => state.pendingRuns);
  // Reduced to a boolean, so that this selector causes a render when the answer flips and not at
  // each change of the model. The stored run is renamed because the imported function bears the
  // same name.
  const hasReport = useModelStore(({ model, lastAccuracyRun: stored }) => !!lastAccuracyRun(model, stored));
  // Pending runs come after the saved ones, which puts them on top once the table reverses the
  // list. The memo keeps the array's identity while the grip is dragged, as each move renders this
  // component and the table would otherwise group its records again.
  const records = useMemo(() => [...(saved ?? []), ...pending], [saved, pending]);
  const { width, height } = size ?? usualSize();
  // Closes this dialog before the report opens, so that the two do not lie on top of each other.
  const openReport = () => {
    onClose();
    store().setAccuracyRunOpen(true);
  };
  return (
    <ModalFrame
      title="Run history"
      dense
      size={{ width, height }}
      onClose={onClose}
      actions={
        <>
          {records.length > 0 && (
            <>
              <CopyButton records={records} />
              <AppTooltip
                relationship="description"
                content="Remove every record from this model (saved when the model is next saved)."
              >
                <Button onClick={clearHistory}>Clear history</Button>
              </AppTooltip>
            </>
          )}
          {hasReport && (
            <AppTooltip
              relationship="description"
              content="Open the precision report of the last run: what it reached and what more precision would cost. Read from the run's record, never recalculated."
            >
              <Button onClick={openReport}>Precision report</Button>
            </AppTooltip>
          )}
          <Button appearance="primary" onClick={onClose}>
            Close
          </Button>
          <ResizeGrip size={{ width, height }} setSize={setSize} />
        </>
      }
    >
      <MutedText>
        Each calculation on this model, saved with the file (the last 50). CPU time and memory are the
        engine's: CPU time ÷ time is the number of processor cores it kept busy on average.
      </MutedText>
      {records.length ? (
        <RunTable records={records} opened={opened} toggle={toggle} />
      ) : (
        <span>
          No calculations recorded yet. Each calculation from now on is added here and saved with the model.
        </span>
      )}
    </ModalFrame>
  );
}

function CopyButton({ records }: { records: readonly RunRecord[] }) {
  const [copied, setCopied] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Clears the timer when the button goes away, which also happens when the dialog is closed
  // within the period.
  useEffect(() => () => clearTimeout(timer.current), []);
  const copy = async () => {
    // A copy that did not succeed leaves the label as it was.
    if (!(await copyToClipboard(runHistoryTsv(records)))) return;
    setCopied(true);
    // A second copy starts the period again. With copies at 0 and 1000 ms the label stays until
    // 2500 ms; without this line the first timer would reset it at 1500 ms.
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setCopied(false), COPIED_MS);
  };
  return (
    <AppTooltip
      relationship="description"
      content="Copy the whole history as a table (tab-separated) to paste into a spreadsheet."
    >
      <Button onClick={copy}>{copied ? 'Copied' : 'Copy as table'}</Button>
    </AppTooltip>
  );
}

/** Setting the model would take up runs that wait to be recorded, so they go first. */
function clearHistory() {
  // While the edit is refused, both the pending runs and the saved ones stay.
  if (refusedWhileCalculating()) return;
  useModelStore.setState({ pendingRuns: [] });
  const { model, setModel } = store();
  // Leaves the property out of a new object instead of emptying the list, so the model held by the
  // store is not altered in place and `saved` becomes undefined.
  const { runHistory: _, ...cleared } = model;
  setModel(cleared);
}

/**
 * `head` also serves as React key and must therefore be unique among the columns.
 */
interface Column {
  head: string;
  tip?: string;
  align?: 'right';
  cell(record: RunRecord): ReactNode;
}

/**
 * Shared by the column and by `RunRow`, which finds by it the cell that takes the toggle or the
 * indent.
 */
const RAN_BY = 'Ran by';

const COLUMNS: readonly Column[] = [
  { head: 'Finished', cell: ({ at }) => dateTimeText(at) },
  {
    head: RAN_BY,
    tip: 'What ran the calculation: Calculate, Calculate with ancestors and the network it ran for, a dynamic network, or the analysis or tool that asked for it (Hypothesis tests, Time series, Model comparison, ...).',
    cell: runActionText,
  },
  { head: 'Engine', cell: ({ engine }) => engine && ENGINE_RUN_LABELS[engine] },
  { head: 'Calculated', cell: runScopeText },
  { head: 'Time', align: 'right', cell: ({ ms }) => fmtDuration(ms) },
  {
    head: 'CPU time (cores busy)',
    tip: "The engine process's CPU time over the run, and that divided by the run time: the average number of processor cores kept busy.",
    align: 'right',
    // The cores follow in brackets when they can be told: 9000 ms of CPU time over 3000 ms of
    // engine time adds "(3.0)". Otherwise the CPU time stands alone.
    cell(record) {
      const cores = coresBusy(record);
      return fmtDuration(record.cpuMs) + (cores === undefined ? '' : ` (${cores.toFixed(1)})`);
    },
  },
  {
    head: 'Peak memory',
    tip: "The engine's memory high-water mark during the run (its heap).",
    align: 'right',
    cell: ({ peakHeapBytes }) => fmtBytes(peakHeapBytes),
  },
  {
    head: 'Threads',
    tip: "The engine's worker threads.",
    align: 'right',
    // `??` and not `||`, so that a count of 0 would be shown as 0 and just a missing one as a
    // dash.
    cell: ({ threads }) => threads ?? '—',
  },
  {
    head: 'Machine',
    // The clock is left out when missing or 0. The `!!` matters, since React would print a bare 0
    // as text.
    cell: ({ machine }) => (
      <AppTooltip relationship="description" content={<MultilineText text={machineText(machine)} />}>
        <span>
          {processorText(machine)}
          {!!machine?.clockMHz && ` · ${clockText(machine.clockMHz)}`}
        </span>
      </AppTooltip>
    ),
  },
];

interface RunTableProps extends Pick<OpenProps, 'opened' | 'toggle'> {
  records: readonly RunRecord[];
}

function RunTable({ records, opened, toggle }: RunTableProps) {
  const styles = useStyles();
  const table = useTableStyles();
  // Copies before reversing, because `reverse` works in place and would turn round the array that
  // the copy button shares.
  const groups = useMemo(() => groupRuns([...records].reverse()), [records]);
  return (
    <div className={mergeClasses(table.frame, styles.frame)}>
      <table className={mergeClasses(table.table, table.hover, styles.table)}>
        <thead className={styles.head}>
          <tr>
            {COLUMNS.map(({ head, tip, align }) => (
              <AppTooltip key={head} relationship="description" content={tip}>
                <th scope="col" align={align}>
                  {head}
                </th>
              </AppTooltip>
            ))}
          </tr>
        </thead>
        <tbody>
          {groups.map((group, i) => {
            // Serves both as React key and as entry in `opened`, so a group with an action stays
            // open when newer runs are added above it. Without an action, the position tells apart
            // two runs that finished at the same time.
            const key = group.head.action ?? `${group.head.at}-${i}`;
            return (
              <GroupRows key={key} group={group} isOpen={opened.has(key)} onToggle={() => toggle(key)} />
            );
          })}
        </tbody>
      </table>
    </div>
  );
}

interface GroupRowsProps {
  group: RunGroup;
  isOpen: boolean;
  onToggle(): void;
}

/** One action of the user; its engine runs follow on demand. */
function GroupRows({ group: { head, parts }, isOpen, onToggle }: GroupRowsProps) {
  const styles = useStyles();
  // A group of one run is a plain row, with nothing to unfold.
  if (parts.length === 1) return <RunRow record={head} />;
  const Chevron = isOpen ? ChevronDownRegular : ChevronRightRegular;
  return (
    <>
      <RunRow
        record={head}
        ranBy={
          <AppTooltip
            relationship="description"
            content={
              isOpen
                ? 'Hide its parts'
                : 'This one action made several engine runs, one after another: show them'
            }
          >
            <button type="button" className={styles.toggle} aria-expanded={isOpen} onClick={onToggle}>
              <Chevron fontSize={14} />
              {`${runActionText(head)} · ${parts.length} runs`}
            </button>
          </AppTooltip>
        }
      />
      {isOpen && parts.map((part, i) => <RunRow key={`${part.at} ${i}`} record={part} isPart />)}
    </>
  );
}

interface RunRowProps {
  record: RunRecord;
  /**
   * Stands in place of the "Ran by" text; the other cells still come from the record.
   */
  ranBy?: ReactNode;
  isPart?: boolean;
}

function RunRow({ record, ranBy, isPart = false }: RunRowProps) {
  const styles = useStyles();
  return (
    <tr className={isPart ? styles.part : undefined}>
      {COLUMNS.map(({ head, align, cell }) => (
        <td key={head} align={align}>
          <span className={isPart && head === RAN_BY ? styles.indented : undefined}>
            {(head === RAN_BY && ranBy) || cell(record)}
          </span>
        </td>
      ))}
    </tr>
  );
}

interface Size {
  width: number;
  height: number;
}

/**
 * A function, not a constant, as the window may have changed its size since the last call.
 */
const largestSize = (): Size => ({
  width: window.innerWidth - MARGIN,
  height: window.innerHeight - MARGIN,
});

/**
 * In a window of 1920 by 1000 this gives 1400 by 800; in one 1200 wide the width is 1160.
 */
function usualSize(): Size {
  return { width: Math.min(1400, window.innerWidth - 40), height: Math.round(0.8 * window.innerHeight) };
}

/** The dialog stays in the middle, so each side moves as far as the pointer. */
function draggedSize(from: Size, x: number, y: number, largest: Size): Size {
  // Moving the pointer 50 to the right takes a width of 800 to 900, 50 at each edge. The upper
  // bound is applied first and the lower one last, so the lower one holds where they conflict.
  const kept = (side: keyof Size, by: number) =>
    Math.round(Math.max(LEAST[side], Math.min(largest[side], from[side] + 2 * by)));
  return { width: kept('width', x), height: kept('height', y) };
}

function ResizeGrip({ size, setSize }: { size: Size; setSize: OpenProps['setSize'] }) {
  const styles = useStyles();
  // The pointer's position and the size at the moment of pressing. Each move is measured from
  // there and not from the move before, so rounding and bounds do not add up along the drag. A ref
  // will do, since nothing drawn depends on it.
  const held = useRef<{ x: number; y: number; size: Size }>(null);
  const drop = () => {
    held.current = null;
  };
  // Goes to the largest size, or back to the usual one when already there. After the window has
  // changed, the old largest size no longer matches, and a double-click fits the dialog to the
  // window again.
  const turnOver = () => {
    const largest = largestSize();
    const isLargest = size.width === largest.width && size.height === largest.height;
    setSize(isLargest ? null : largest);
  };
  return (
    <AppTooltip relationship="description" content="Drag to resize; double-click for the whole window">
      <button
        type="button"
        className={styles.grip}
        aria-label="Resize the run history"
        onPointerDown={(event: PointerEvent<HTMLElement>) => {
          held.current = { x: event.clientX, y: event.clientY, size };
          // Keeps the move and release events coming to this small button when the pointer runs
          // ahead of it.
          event.currentTarget.setPointerCapture(event.pointerId);
        }}
        onPointerMove={({ clientX, clientY }: PointerEvent) => {
          // Null while nothing is held, so merely passing over the grip changes nothing.
          const from = held.current;
          if (from) setSize(draggedSize(from.size, clientX - from.x, clientY - from.y, largestSize()));
        }}
        onPointerUp={drop}
        onPointerCancel={drop}
        onDoubleClick={turnOver}
      />
    </AppTooltip>
  );
}
