/*
 * Lets the user choose a function from a popover that has sections, a search field and a help
 * panel. The outer component holds whether it is open and which groups are collapsed, while the
 * search, the chosen section and the hovered entry live in a body that starts afresh with each
 * opening. A pick closes the popover, returns the focus to the button and then goes to the caller.
 * The picker can also open by itself, once no text field has the focus.
 */
import {
  Button,
  Input,
  makeStyles,
  mergeClasses,
  Popover,
  PopoverSurface,
  PopoverTrigger,
} from '@fluentui/react-components';
import { ChevronDownRegular, SearchRegular } from '@fluentui/react-icons';
import { type KeyboardEvent, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { LawCurveSeries } from '../../../common/laws/lawCurve';
import { isEditableTarget } from '../../kit/blocks/editableTarget';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { isWorkCovered } from '../../widgets/commands/useCommandKeys';
import { functionHelp } from '../functions/functionHelp';
import { engineCategoryLabel } from '../functions/functionSearch';
import {
  type FunctionPickerEntry,
  type FunctionPickerSection,
  filterPickerSections,
} from '../functions/pickerEntries';
import { FunctionHelpPanel } from './FunctionHelpPanel';
import { FunctionPickerList } from './FunctionPickerList';
import { type EngineFunctions, functionPickerSections } from './functionPickerSections';
import { useFunctionListStyles } from './useFunctionListStyles';

/**
 * Sections and help panel keep their widths of 190 and 290 px, and the list takes the rest. Its
 * minWidth of 0 lets it become narrower than its longest row.
 */
const useStyles = makeStyles({
  trigger: {
    minWidth: 'min(200px, 100%)',
    minHeight: '24px',
    maxWidth: '100%',
    justifyContent: 'space-between',
    fontWeight: 400,
    overflow: 'hidden',
  },
  text: { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  surface: { width: '860px', maxWidth: 'calc(100vw - 16px)' },
  body: { display: 'flex', gap: '8px', height: '460px', maxHeight: 'calc(100vh - 120px)' },
  sections: { width: '190px', flexShrink: 0, overflowY: 'auto' },
  section: { flexDirection: 'row', justifyContent: 'space-between', gap: '8px' },
  chosen: { background: 'var(--colorSubtleBackgroundSelected)', fontWeight: 600 },
  count: {
    fontWeight: 400,
    fontVariantNumeric: 'tabular-nums',
    color: 'var(--colorNeutralForeground3)',
  },
  entries: { flex: 1, minWidth: 0 },
});

/** In a small window it lies over its button, clear of the window's edges. */
const POSITIONING = {
  position: 'below',
  align: 'start',
  offset: 4,
  shiftToCoverTarget: true,
  overflowBoundaryPadding: 8,
} as const;

interface FunctionPickerProps {
  /** Keys of the engine functions that the node may use. */
  allowed: readonly string[];
  /**
   * Looked up by the same keys that entries carry as display and that value holds.
   */
  functions: EngineFunctions;
  /** The key of the present function. */
  value: string;
  onPick(entry: FunctionPickerEntry): void;
  label?: string;
  /** The catalogue function that the present formula calls. */
  activeRecipeName?: string | null;
  /** The small curve beside a distribution. */
  pointsFor?(key: string): LawCurveSeries | null | undefined;
  /** Opens as soon as it is shown and nobody types elsewhere. */
  autoOpen?: boolean;
  /**
   * Called right after the picker has opened by itself, not when the user opens it.
   */
  onAutoOpened?(): void;
}

/** Chooses what defines a node: a distribution, a formula of the catalogue or another function of the engine. */
export function FunctionPicker({
  allowed,
  functions,
  value,
  onPick,
  label,
  activeRecipeName,
  pointsFor,
  autoOpen = false,
  onAutoOpened,
}: FunctionPickerProps) {
  const styles = useStyles();
  const list = useFunctionListStyles();
  const [open, setOpen] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it opens by itself once, after it first appears
  useEffect(() => {
    // Read at the first appearance only; setting it later opens nothing.
    if (!autoOpen) return;
    // The returned function is the effect's cleanup, so a picker that is removed while waiting
    // does not open.
    return onceNobodyTypes(() => {
      // Commits the opening before onAutoOpened runs, instead of leaving it to a later render.
      flushSync(() => setOpen(true));
      onAutoOpened?.();
    });
  }, []);
  // Kept outside the body, so collapsed groups stay collapsed when the picker is closed and opened
  // again.
  const [collapsed, setCollapsed] = useState<ReadonlySet<string>>(new Set());
  const sections = useMemo(() => functionPickerSections(allowed, functions), [allowed, functions]);
  const trigger = useRef<HTMLButtonElement>(null);
  const close = () => {
    setOpen(false);
    // While the list still fades, the keys are no longer for it.
    trigger.current?.focus();
  };
  const text = label ?? `${engineCategoryLabel(value)}${functionHelp(value).template ?? ''}`;
  // Closing by key goes through close and brings the focus back to the button. Closing by pointer
  // only sets the state, so the focus can stay where the user pressed.
  return (
    <Popover
      open={open}
      onOpenChange={({ type }, data) => (type === 'keydown' && !data.open ? close() : setOpen(data.open))}
      trapFocus
      positioning={POSITIONING}
      surfaceMotion={fadeMotion}
    >
      <PopoverTrigger disableButtonEnhancement>
        <Button
          ref={trigger}
          size="small"
          className={styles.trigger}
          icon={<ChevronDownRegular />}
          iconPosition="after"
        >
          <span className={styles.text}>{text}</span>
        </Button>
      </PopoverTrigger>
      <PopoverSurface className={mergeClasses(list.surface, styles.surface)} aria-label="Functions">
        <PickerBody
          sections={sections}
          functions={functions}
          selected={selectedEntries(sections, value, activeRecipeName)}
          pointsFor={pointsFor}
          collapsed={collapsed}
          onCollapsed={setCollapsed}
          onPick={(entry) => {
            // Comes before onPick, as the focus call would otherwise take back a focus that the
            // caller has just set elsewhere.
            close();
            onPick(entry);
          }}
        />
      </PopoverSurface>
    </Popover>
  );
}

/**
 * Acts as soon as no text field has the focus, and no question is asked: a new node is named first. Who presses or
 * goes elsewhere meanwhile is not called away. Answers what calls it off.
 */
function onceNobodyTypes(act: () => void): () => void {
  // When it is too early, the listeners stay and the next loss of focus looks again. If a name
  // field has the focus after 100 ms, nothing opens; once that field is left for nothing else, the
  // picker does.
  const look = () => {
    if (isEditableTarget(document.activeElement) || isWorkCovered()) return;
    // Ends the waiting first, as opening moves the focus and would otherwise set off another look.
    stop();
    act();
  };
  // The field of a new node's name gets the focus a moment after it appears.
  const timer = setTimeout(look, 100);
  const onFocusOut = ({ relatedTarget }: FocusEvent) => {
    // The focus has moved, so the first timed look is void. If another element receives it, the
    // waiting goes on until a later loss of focus.
    clearTimeout(timer);
    // At once, as the next letter may follow.
    if (!relatedTarget) queueMicrotask(look);
  };
  // A press into a text field keeps the waiting alive, since typing there will end too; a press
  // anywhere else calls it off.
  const onPointerDown = ({ target }: PointerEvent) => {
    if (!isEditableTarget(target)) stop();
  };
  const stop = () => {
    clearTimeout(timer);
    document.removeEventListener('focusout', onFocusOut);
    document.removeEventListener('pointerdown', onPointerDown, true);
  };
  document.addEventListener('focusout', onFocusOut);
  // Listens in the capture phase, so a press is noticed even if its target stops the event. The
  // removal needs the same flag to find this listener.
  document.addEventListener('pointerdown', onPointerDown, true);
  return stop;
}

function selectedEntries(
  sections: readonly FunctionPickerSection[],
  value: string,
  recipeName: string | null | undefined,
): FunctionPickerEntry[] {
  const entries = sections.flatMap((section) => section.entries);
  // The formula's catalogue function is more precise than the engine function, so it wins. When no
  // entry carries that name, the entries whose display equals the value are selected.
  const recipes = recipeName ? entries.filter((entry) => entry.recipeName === recipeName) : [];
  return recipes.length ? recipes : entries.filter(({ display }) => display === value);
}

interface PickerBodyProps extends Pick<FunctionPickerProps, 'functions' | 'onPick' | 'pointsFor'> {
  sections: readonly FunctionPickerSection[];
  selected: readonly FunctionPickerEntry[];
  /** "section::group" */
  collapsed: ReadonlySet<string>;
  onCollapsed(groups: ReadonlySet<string>): void;
}

/** Made anew with each opening: nothing is searched for, and the section of the present function is shown. */
function PickerBody({ sections, functions, selected, onPick, ...groups }: PickerBodyProps) {
  const styles = useStyles();
  const list = useFunctionListStyles();
  const [query, setQuery] = useState('');
  // Runs once per opening. Entries are compared by identity, which works because the selected ones
  // were taken from these same sections. Without a match the first section is chosen.
  const [chosenKey, setChosenKey] = useState(
    () =>
      (sections.find(({ entries }) => entries.some((entry) => selected.includes(entry))) ?? sections[0])?.key,
  );
  const [hovered, setHovered] = useState<FunctionPickerEntry>();
  const searching = !!query.trim();
  const filtered = useMemo(() => filterPickerSections(sections, query), [sections, query]);
  // The chosen key is kept during a search, so clearing the query returns to the same section.
  const chosen = filtered.find(({ key }) => key === chosenKey) ?? filtered[0];
  const shown = searching ? filtered : chosen ? [chosen] : [];

  const entries = shown.flatMap((section) => section.entries);
  // The first hit, which Enter picks. Without a search there is none, so Enter in the empty field
  // picks nothing.
  const first = searching ? entries[0] : undefined;
  // A hovered entry counts only while it is listed, as a new query or section can remove it. Next
  // comes the first hit, then the selected entry.
  const focused =
    hovered && entries.includes(hovered)
      ? hovered
      : (first ?? entries.find((entry) => selected.includes(entry)));
  // Needs both a distribution and shapes in the help of its engine function; an entry without
  // display finds no function and gives false.
  const isPreviewable = ({ distribution, display = '' }: FunctionPickerEntry) =>
    !!distribution && !!functionHelp(functions[display]?.token).shapes;
  const rows = useRef<HTMLDivElement>(null);
  const search = useRef<HTMLInputElement>(null);
  // Before the next key comes.
  useLayoutEffect(() => search.current?.focus({ preventScroll: true }), []);
  const goToList = (event: KeyboardEvent) => {
    // Moves from the search field to the first button in the list.
    if (event.key === 'ArrowDown') rows.current?.querySelector('button')?.focus();
    else if (event.key === 'Enter' && first) onPick(first);
    else return;
    // Reached only for the two handled keys; all others return above and keep their usual effect
    // in the field.
    event.preventDefault();
  };
  // With a focused entry this is that entry or false, and on false the panel shows its description
  // instead of curves. With none focused, the first listed entry that has shapes stands in, so the
  // panel need not be empty.
  const previewed = focused ? isPreviewable(focused) && focused : entries.find(isPreviewable);
  return (
    <>
      <Input
        ref={search}
        size="small"
        className={list.search}
        contentBefore={<SearchRegular />}
        placeholder="Search functions…"
        aria-label="Search functions"
        value={query}
        onChange={(_, data) => setQuery(data.value)}
        onKeyDown={goToList}
      />
      <div className={styles.body}>
        {!searching && (
          <nav className={styles.sections} aria-label="Kinds of functions">
            {sections.map(({ key, heading, entries: { length } }) => (
              <button
                key={key}
                type="button"
                aria-current={key === chosen?.key || undefined}
                className={mergeClasses(list.row, styles.section, key === chosen?.key && styles.chosen)}
                onClick={() => setChosenKey(key)}
              >
                {heading}
                <span className={styles.count}>{length}</span>
              </button>
            ))}
          </nav>
        )}
        <div ref={rows} className={mergeClasses(list.list, styles.entries)}>
          {!shown.length && <div className={list.nothing}>No matching functions.</div>}
          <FunctionPickerList
            {...groups}
            sections={shown}
            searching={searching}
            selected={selected}
            first={first}
            isPreviewable={isPreviewable}
            onHover={setHovered}
            onPick={onPick}
          />
        </div>
        <FunctionHelpPanel
          entry={previewed || focused}
          law={previewed ? functions[previewed.display!] : undefined}
        />
      </div>
    </>
  );
}
