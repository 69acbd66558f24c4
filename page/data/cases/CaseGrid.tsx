/*
 * Puts the grid of cases together: a toolbar, and below it the table or a sentence that says why
 * there is none. Each render derives the networks, lines, rows and shown cases from the store,
 * fits the selection to them and bundles the outcome as content. A ref holds the latest content,
 * and the toolbar, the table and the key listeners on the window get at it through read. What an
 * action reports goes through say, which shows it for a while.
 */
import { makeStyles } from '@fluentui/react-components';
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { isEditableTarget } from '../../kit/blocks/editableTarget';
import { ownCases } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { usageModeOf } from '../../model/store/storeModelHelpers';
import { isWorkCovered } from '../../widgets/commands/useCommandKeys';
import { CaseGridTable } from './CaseGridTable';
import { CaseGridToolbar } from './CaseGridToolbar';
import {
  clearCells,
  copySelection,
  type GridContent,
  pasteCells,
  pasteText,
  type Said,
} from './caseGridActions';
import { gridLines, networksInScope } from './caseGridRows';
import { type CaseSelection, fittingSelection, hasSelection, NO_SELECTION } from './caseGridSelection';

const STATUS_MS = 4000;

const useStyles = makeStyles({
  grid: { display: 'flex', flexDirection: 'column', flex: 1, minHeight: 0, minWidth: 0 },
  nothing: { padding: '24px', color: 'var(--colorNeutralForeground3)' },
});

/** The observations or the results of a network's nodes in every case. */
export function CaseGrid() {
  const styles = useStyles();
  // The selector makes a new object at each call. The shallow comparison keeps the old one until a
  // field differs; without it the memos below that depend on view would never hold.
  const view = useModelStore(
    useShallow(({ dataTableMode, hiddenRows, dataScopeGroupId, activeNetworkId, dataGroupsCollapsed }) => ({
      ...{ dataTableMode, hiddenRows, dataScopeGroupId, activeNetworkId, dataGroupsCollapsed },
    })),
  );
  const model = useModelStore((state) => state.model);
  const hiddenCols = useModelStore((state) => state.hiddenCols);
  const isUse = useModelStore((state) => usageModeOf(state.usageMode, state.model) === 'use');
  const scope = useMemo(() => networksInScope(model, view), [model, view]);
  const { lines, rows } = useMemo(
    () => gridLines(model, scope.networks, view, !!scope.group),
    [model, scope, view],
  );
  // The index is given before hidden cases are dropped: of A, B and C with B hidden, C is the
  // second one shown but keeps index 2.
  const cases = useMemo(
    () =>
      ownCases(model)
        .map((each, index) => ({ each, index }))
        .filter(({ each }) => !hiddenCols.includes(each.id)),
    [model, hiddenCols],
  );
  const caseIds = useMemo(() => cases.map(({ each }) => each.id), [cases]);

  const [chosen, setSelection] = useState<CaseSelection>(NO_SELECTION);
  // The comparison below is by identity, so a selection that fits has to come back as the same
  // object. A new one each time would set the state in every render without end.
  const selection = fittingSelection(chosen, rows.length, cases.length);
  // Rows that come back later must not be selected again.
  if (selection !== chosen) setSelection(selection);
  const content: GridContent = { networks: scope.networks, rows, caseIds, selection };
  const now = useRef(content);
  now.current = content;
  // Since read never changes, the listeners on the window stay in place from render to render and
  // still see the newest content.
  const read = useCallback(() => now.current, []);
  const { status, say } = useStatus();
  useSelectionKeys(read, say, setSelection, isUse);

  const hasNodes = scope.networks.some(({ nodes }) => nodes.length);
  return (
    <div className={styles.grid}>
      <CaseGridToolbar {...{ scope, content, isUse, status, say, read }} onSelect={setSelection} />
      {hasNodes ? (
        <CaseGridTable
          {...{ scope, lines, rows, cases, selection, isUse, say, read }}
          onSelect={setSelection}
        />
      ) : (
        <div className={styles.nothing}>
          {scope.networks.length
            ? 'This network has no nodes yet.'
            : 'No network selected — pick one in the Navigation panel.'}
        </div>
      )}
    </div>
  );
}

/** What was done last, for a while. */
function useStatus() {
  const [status, setStatus] = useState<string>();
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  // Takes a text or a promise of one. An empty outcome leaves the message before it, and that
  // message's time, as they are.
  const say = useCallback(async (saying: Said | Promise<Said>) => {
    const said = await saying;
    if (!said) return;
    setStatus(said);
    // Without this, a message said at 0 s would take away one said at 3 s after just one second,
    // when its own four are over.
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setStatus(undefined), STATUS_MS);
  }, []);
  return { status, say };
}

/** Lists and windows that open over the grid take the keys themselves. */
const OWN_KEYS = '[role="combobox"], [role="listbox"], [role="menu"], [role="dialog"]';

/** The selection belongs to the keys wherever the focus is, but for fields that take text. */
function useSelectionKeys(
  read: () => GridContent,
  say: (said: Said | Promise<Said>) => void,
  onSelect: (selection: CaseSelection) => void,
  isUse: boolean,
) {
  useEffect(() => {
    if (isUse) return;
    const onKeyDown = (event: KeyboardEvent) => {
      const { key, ctrlKey, metaKey, altKey, target } = event;
      // With nothing selected the keys pass on untouched, as do those that another listener has
      // already handled.
      if (event.defaultPrevented || altKey || !hasSelection(read().selection)) return;
      if (isEditableTarget(target) || (target as Element).closest?.(OWN_KEYS) || isWorkCovered()) return;
      // Empty without Ctrl or Cmd, so a plain "c" copies nothing. Lower case makes it work with
      // Caps Lock too.
      const letter = ctrlKey || metaKey ? key.toLowerCase() : '';
      if (letter === 'c') say(copySelection(read()));
      else if (letter === 'v') say(pasteCells(read));
      else if (key === 'Delete' || key === 'Backspace') say(clearCells(read()));
      else if (key === 'Escape') return onSelect(NO_SELECTION);
      else return;
      // Stopping the default for Ctrl+V also keeps the browser from sending a paste event, which
      // onPaste would carry out a second time. Escape has returned before this and stays free for
      // others.
      event.preventDefault();
      event.stopPropagation();
    };
    // After a click the focus is in a cell's field, which takes a single value itself.
    const onPaste = (event: ClipboardEvent) => {
      const target = event.target as Element;
      const grid = target.closest?.('[data-cell]')?.closest<HTMLElement>('[role="grid"]');
      const text = event.clipboardData?.getData('text/plain') ?? '';
      if (!grid || !hasSelection(read().selection)) return;
      // In a field, "5" with a line break at its end is still one value and is left to the field.
      // A tab or a break between values, as in "5, tab, 6", means several cells.
      if (isEditableTarget(target) && !/[\t\n]/.test(text.trimEnd())) return;
      event.preventDefault();
      // Taking the focus out of a constant's field makes it commit what was typed there, before
      // the pasted values are written.
      grid.focus({ preventScroll: true });
      say(pasteText(text, read()));
    };
    // Listening in the capture phase puts these before the handlers of the elements inside. The
    // removal below has to pass the same flag, or the listeners would stay.
    window.addEventListener('keydown', onKeyDown, true);
    window.addEventListener('paste', onPaste, true);
    return () => {
      window.removeEventListener('keydown', onKeyDown, true);
      window.removeEventListener('paste', onPaste, true);
    };
  }, [read, say, onSelect, isUse]);
}
