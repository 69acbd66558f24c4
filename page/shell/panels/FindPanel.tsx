/*
 * Shows a search window over the model and jumps to a chosen match. The typed query goes through a
 * deferred, memoized search to one flat result array, and one index into that array says which
 * match is current. Keys, arrow buttons and clicks on rows all end in the same step function,
 * which wraps the index, stores it and navigates in the model store. The list groups the array by
 * kind for display, yet its rows still report positions in the flat array.
 */
import { Input, makeStyles, mergeClasses } from '@fluentui/react-components';
import {
  BracesVariableRegular,
  ChevronDownRegular,
  ChevronUpRegular,
  CircleRegular,
  FlowchartRegular,
  type FluentIcon,
  FolderRegular,
  GroupRegular,
  SearchRegular,
} from '@fluentui/react-icons';
import {
  type KeyboardEvent,
  memo,
  useCallback,
  useDeferredValue,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { IconButton } from '../../kit/controls/IconButton';
import { useModelStore } from '../../model/store/modelStore';
import { focusGroup, openNetwork } from '../../model/views/goToNetworks';
import { showWorkspace } from '../../model/views/workspaceViews';
import { FloatingWindow } from '../../widgets/FloatingWindow';
import { FIND_KINDS, type FindKind, type FindResult, type FindSnippet, findInModel } from './findInModel';

/**
 * Typed as a Record over FindKind, so a new kind does not compile until it has an icon here.
 */
const ICONS: Record<FindKind, FluentIcon> = {
  node: CircleRegular,
  constant: BracesVariableRegular,
  network: FlowchartRegular,
  modelGroup: FolderRegular,
  nodeGroup: GroupRegular,
};

/**
 * The 24px placeholder height of a row is its one-line height: 16px of line plus 4px of padding
 * above and below. Rows with a snippet are taller, and the `auto` keyword lets the browser
 * remember their real size once laid out. Change the padding or line height and the placeholder
 * should follow, or the scrollbar jumps more.
 */
const useStyles = makeStyles({
  page: { display: 'flex', flexDirection: 'column', gap: '6px', fontSize: '12px', lineHeight: '16px' },
  status: {
    display: 'flex',
    alignItems: 'center',
    minHeight: '24px',
    color: 'var(--colorNeutralForeground3)',
  },
  position: { flex: 1, fontVariantNumeric: 'tabular-nums' },
  results: { maxHeight: '46vh', overflow: 'auto', margin: '0 -6px' },
  heading: { padding: '6px 6px 2px', fontWeight: 600, color: 'var(--colorNeutralForeground2)' },
  count: { fontWeight: 400 },
  row: {
    display: 'grid',
    gridTemplateColumns: '16px 1fr',
    gap: '0 6px',
    width: '100%',
    padding: '4px 6px',
    border: 'none',
    borderRadius: '4px',
    background: 'transparent',
    color: 'inherit',
    font: 'inherit',
    textAlign: 'left',
    cursor: 'pointer',
    // Only the rows in view are laid out.
    contentVisibility: 'auto',
    containIntrinsicHeight: 'auto 24px',
    ':hover': { background: 'var(--colorSubtleBackgroundHover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-2px' },
  },
  current: {
    background: 'var(--colorBrandBackground2)',
    ':hover': { background: 'var(--colorBrandBackground2Hover)' },
  },
  icon: { color: 'var(--colorNeutralForeground3)' },
  names: { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  secondary: { marginLeft: '6px', color: 'var(--colorNeutralForeground3)' },
  via: {
    gridColumn: 2,
    display: '-webkit-box',
    WebkitBoxOrient: 'vertical',
    WebkitLineClamp: 2,
    overflow: 'hidden',
    fontSize: '11px',
    lineHeight: '15px',
    color: 'var(--colorNeutralForeground3)',
    '& mark': { background: 'var(--colorBrandBackground2)', color: 'var(--colorBrandForeground1)' },
  },
});

/** Finds nodes, networks and groups by their names and descriptions. */
export function FindPanel() {
  // Closing unmounts the window, so its query and chosen position are dropped and it opens empty
  // the next time.
  const isOpen = useModelStore((state) => state.findOpen);
  return isOpen && <FindWindow />;
}

/**
 * Holds the query and the position. `step` takes an absolute position in the results, while the
 * key handler deals in offsets and adds them to the current index.
 */
function FindWindow() {
  const styles = useStyles();
  const { setFindOpen } = useModelStore.getState();
  const [query, setQuery] = useState('');
  const results = useResults(query);
  const [chosen, setChosen] = useState(0);
  // The results can shrink under a stored position, for instance after a model edit: with 7 chosen
  // and 3 results left, the index becomes 2. With no results it is 0, which points at nothing, so
  // the list is rendered only when there are results.
  const index = Math.max(0, Math.min(chosen, results.length - 1));
  // Kept stable for as long as the results are, since the memoized rows receive it as a prop.
  const step = useCallback(
    (to: number) => {
      // Adding the length first makes stepping back from the top wrap: with 5 results, -1 gives 4
      // and 5 gives 0. An empty array would give NaN, so callers must not step without results.
      const next = (to + results.length) % results.length;
      setChosen(next);
      goTo(results[next]);
    },
    [results],
  );
  const onKeyDown = (event: KeyboardEvent) => {
    const action = keyAction(event, results.length, {
      close: () => setFindOpen(false),
      stepBy: (by) => step(index + by),
    });
    // Keys without an action pass through untouched, so typing and Enter on a button keep their
    // normal effect.
    if (!action) return;
    event.preventDefault();
    event.stopPropagation();
    action();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys work wherever the focus is in the window
    <div onKeyDown={onKeyDown}>
      <FloatingWindow
        title="Find"
        icon={<SearchRegular />}
        initial={{ x: 90, y: 96, w: 340, h: 0 }}
        fitContent
        onClose={() => setFindOpen(false)}
      >
        <div className={styles.page}>
          <Input
            size="small"
            autoFocus
            aria-label="Find in model"
            placeholder="Find nodes, networks, groups…"
            contentBefore={<SearchRegular />}
            value={query}
            onChange={(_, { value }) => {
              setQuery(value);
              // A new query starts again at its first match. Typing alone does not navigate; that
              // takes a step.
              setChosen(0);
            }}
          />
          <div className={styles.status}>
            <span className={styles.position} role="status">
              {statusText(query, index, results.length)}
            </span>
            {results.length > 0 && (
              <>
                <IconButton
                  icon={<ChevronUpRegular />}
                  name="Previous match"
                  tip="Previous (Shift+F3)"
                  onClick={() => step(index - 1)}
                />
                <IconButton
                  icon={<ChevronDownRegular />}
                  name="Next match"
                  tip="Next (F3 / Enter)"
                  onClick={() => step(index + 1)}
                />
              </>
            )}
          </div>
          {results.length > 0 && <ResultList results={results} index={index} step={step} />}
        </div>
      </FloatingWindow>
    </div>
  );
}

/** In a large model the search follows the typing a moment later. */
function useResults(query: string): FindResult[] {
  const model = useModelStore((state) => state.model);
  // While typing, React first renders with the former value, so the memo returns the former
  // results at once, and then searches in a later render. A model change also reruns the search.
  const sought = useDeferredValue(query);
  return useMemo(() => findInModel(model, sought), [model, sought]);
}

function statusText(query: string, index: number, count: number) {
  // Tests the live query rather than the deferred one, so clearing the field changes the text
  // immediately.
  if (!query.trim()) return 'Type to search the model.';
  return count ? `${index + 1} of ${count}` : 'No matches.';
}

interface KeyActions {
  /**
   * Only picks the action; the caller runs it.
   */
  close(): void;
  /**
   * Offset from the current match: 1 for next, -1 for previous, 0 to visit the current one.
   */
  stepBy(by: number): void;
}

function keyAction({ key, shiftKey, target }: KeyboardEvent, count: number, { close, stepBy }: KeyActions) {
  // Comes before the count check, so that Escape closes the window even with no results.
  if (key === 'Escape') return close;
  if (!count) return undefined;
  // On a button Enter presses that.
  if (key === 'Enter') return target instanceof HTMLInputElement ? () => stepBy(0) : undefined;
  if (key === 'ArrowDown' || (key === 'F3' && !shiftKey)) return () => stepBy(1);
  // F3 without Shift has returned above, so F3 here means Shift+F3.
  return key === 'ArrowUp' || key === 'F3' ? () => stepBy(-1) : undefined;
}

/** Shows the result where it is at home. */
function goTo(result: FindResult) {
  // Read at the time of the call, outside rendering, so it sees the present model without a
  // subscription.
  const { model, goToNode, pinSection, setSelectedGroupId } = useModelStore.getState();
  switch (result.kind) {
    case 'node':
      return goToNode(result.networkId, result.nodeId);
    case 'constant':
      goToNode(result.networkId, result.nodeId);
      return pinSection('constants', result.nodeId, result.networkId);
    case 'network':
      return openNetwork(result.networkId);
    case 'nodeGroup':
      // An empty group has no first node to go to, so its network is opened instead.
      return result.nodeIds.length
        ? goToNode(result.networkId, result.nodeIds[0])
        : openNetwork(result.networkId);
    case 'modelGroup': {
      showWorkspace('model');
      setSelectedGroupId(result.groupId);
      // The result carries just the group's id, while focusing needs the group itself. If the id
      // is not found, the workspace is still switched and the id selected, without a focus.
      const group = model.groups?.find(({ id }) => id === result.groupId);
      if (group) focusGroup(group);
    }
  }
}

interface ResultListProps {
  results: FindResult[];
  /** Of the current one. */
  index: number;
  /**
   * Takes a position in the whole array, not an offset and not a place within one kind.
   */
  step(index: number): void;
}

function ResultList({ results, index, step }: ResultListProps) {
  const styles = useStyles();
  const list = useRef<HTMLDivElement>(null);
  // Needs a non-empty array and an index within it; the window ensures both by its length check
  // and its clamping.
  const { key } = results[index];
  // biome-ignore lint/correctness/useExhaustiveDependencies: the current result changes with its key
  useEffect(() => {
    // React writes the boolean aria-current as the text "true", which this selector relies on.
    // With `nearest`, a row already in view does not move.
    list.current?.querySelector('[aria-current="true"]')?.scrollIntoView({ block: 'nearest' });
  }, [key]);
  return (
    <div ref={list} className={styles.results}>
      {FIND_KINDS.flatMap(([kind, label]) => {
        // Row positions are this start plus the place within the kind, which holds only if results
        // of one kind lie next to each other. With 3 nodes followed by 2 networks, the networks
        // start at 3 and get positions 3 and 4. Arrow keys follow the array, so its kinds must
        // also come in FIND_KINDS order for the highlight to move straight down.
        const start = results.findIndex((each) => each.kind === kind);
        if (start < 0) return [];
        const ofKind = results.filter((each) => each.kind === kind);
        return (
          <section key={kind} aria-label={label}>
            <div className={styles.heading}>
              {label} <span className={styles.count}>· {ofKind.length}</span>
            </div>
            {ofKind.map((result, i) => (
              <ResultRow
                key={result.key}
                result={result}
                index={start + i}
                isCurrent={start + i === index}
                step={step}
              />
            ))}
          </section>
        );
      })}
    </div>
  );
}

interface ResultRowProps {
  result: FindResult;
  index: number;
  isCurrent: boolean;
  step(index: number): void;
}

/**
 * Memoized so that moving from row 2 to row 3 renders just those two again: the other rows keep
 * the same result, step and isCurrent.
 */
const ResultRow = memo(function ResultRow({ result, index, isCurrent, step }: ResultRowProps) {
  const styles = useStyles();
  const { kind, primary, secondary, via } = result;
  const Icon = ICONS[kind];
  return (
    <button
      type="button"
      aria-current={isCurrent}
      className={mergeClasses(styles.row, isCurrent && styles.current)}
      onClick={() => step(index)}
    >
      <Icon fontSize={16} className={styles.icon} />
      <span className={styles.names}>
        {primary}
        {secondary && <span className={styles.secondary}>{secondary}</span>}
      </span>
      {via && <Snippet {...via} />}
    </button>
  );
});

/**
 * The match arrives already cut out of its text, so the three pieces are rendered as plain text
 * and only the middle one is marked.
 */
function Snippet({ field, before, match, after }: FindSnippet) {
  return (
    <span className={useStyles().via}>
      {field}: {before}
      <mark>{match}</mark>
      {after}
    </span>
  );
}
