/*
 * Shows the library as a modal page over the window: filters at the side, and either the list or
 * one item's page in the middle. The entries are the loaded index joined with the user's own
 * items, while the selection and search text live in a shared store, so the filters, list and back
 * button act on the same state. Favourites and the dialog's target are local and last as long as
 * the page is open. Changes to the user's items go through the dialog or the remove action, and
 * both read the user's folder again afterwards.
 */
import { Button, makeStyles, SearchBox, Spinner } from '@fluentui/react-components';
import { ArrowLeftRegular, DismissRegular } from '@fluentui/react-icons';
import { type CSSProperties, type Ref, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { useTitlebarInsets } from '../../kit/blocks/titlebarInsets';
import { useFocusInside } from '../../kit/blocks/useFocusInside';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { useModelStore } from '../../model/store/modelStore';
import { useLibraryBrowser } from '../../model/views/libraryBrowserStore';
import { LibraryFilters } from './LibraryFilters';
import { LibraryItemPage } from './LibraryItemPage';
import { LibraryList } from './LibraryList';
import { readFavourites, toggleFavourite } from './libraryFavourites';
import { loadLibraryIndex } from './libraryIndex';
import type { LibraryIndex, LibraryIndexEntry } from './libraryItem';
import { listMyLibraryItems, myLibraryFolder } from './myLibraryItems';
import { notifyError } from './openLibraryItem';
import { deleteMyLibraryItem } from './saveMyLibraryItem';
import { UserItemDialog } from './UserItemDialog';

/**
 * `body` may shrink below the height of its content (`minHeight: 0`), which makes `main` scroll on
 * its own while the title row stays in place.
 */
const useStyles = makeStyles({
  page: {
    position: 'fixed',
    inset: 0,
    // Above the start screen, below questions and menus.
    zIndex: 1600,
    display: 'flex',
    flexDirection: 'column',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorNeutralForeground1)',
    fontSize: '13px',
    lineHeight: '18px',
  },
  head: {
    display: 'flex',
    alignItems: 'center',
    gap: '12px',
    minHeight: '48px',
    boxSizing: 'border-box',
    borderBottom: '1px solid var(--colorNeutralStroke2)',
  },
  back: { minWidth: 0, paddingInline: '8px' },
  title: { margin: 0, fontSize: '15px', lineHeight: '20px', fontWeight: 600, whiteSpace: 'nowrap' },
  search: { width: '360px', maxWidth: '360px', minWidth: '120px' },
  spacer: { flex: 1 },
  body: { display: 'flex', flex: 1, minHeight: 0 },
  main: { flex: 1, minWidth: 0, padding: '16px 24px 32px', overflow: 'auto' },
  failure: { color: 'var(--colorStatusDangerForeground1)' },
});

/** The title row below it moves the window, and would do so through it. */
const STAYS = { WebkitAppRegion: 'no-drag' } as CSSProperties;

/** The page "Model and Data Library" over the whole window. */
export function LibraryBrowser() {
  // The content mounts only while the library is open. Each opening therefore reads the index, the
  // user's items and the favourites again, and the Escape listener is gone once it closes.
  const isOpen = useLibraryBrowser((state) => state.open);
  return isOpen && <OpenLibrary />;
}

/** The item that the dialog edits; "new" for one to add. */
type DialogTarget = LibraryIndexEntry | 'new' | null;

function OpenLibrary() {
  const styles = useStyles();
  const { left, right } = useTitlebarInsets();
  const { index, failure } = useLibraryIndex();
  const mine = useMyLibrary();
  // The function itself is passed, so React calls it for the first render only and not on each
  // later one.
  const [favourites, setFavourites] = useState(readFavourites);
  const [target, setTarget] = useState<DialogTarget>(null);
  const { selected, text, setText, select, closeLibrary, openItem } = useLibraryBrowser();
  // Until the index has loaded, this holds just the user's items. Memoised so that the array
  // changes only when one of its two sources does.
  const entries = useMemo(() => [...(index?.items ?? []), ...mine.items], [index, mine.items]);
  // Undefined when nothing is selected, and also when the selected id is not among the entries,
  // for example before they are read. The list is shown in both cases.
  const entry = entries.find(({ id }) => id === selected);
  const back = useRef<HTMLButtonElement>(null);
  useFocusInside(back);
  // Escape goes back one level at a time: an open dialog keeps the key, then an item's page
  // returns to the list, and only from the list does the library close.
  useEscape(() => {
    // A dialog above it takes the key.
    if (target || useModelStore.getState().appDialog) return;
    if (entry) select(null);
    else closeLibrary();
  });

  const star = (id: string) => setFavourites(toggleFavourite(id));
  const remove = async (item: LibraryIndexEntry) => {
    // Nothing is touched until the user confirms. The page is left only after the deletion has
    // succeeded; if it fails, the item stays on screen and the error is reported.
    if (!(await mayRemove(item))) return;
    try {
      await deleteMyLibraryItem(item.path);
      select(null);
      mine.readAgain();
    } catch (error) {
      notifyError('Could not remove the item', error);
    }
  };
  // `saved` is undefined when the dialog closes without saving. Otherwise it is the item's id
  // without its shelf, so "abc" is opened as "user/abc".
  const closeDialog = async (saved?: string) => {
    setTarget(null);
    if (saved === undefined) return;
    // Must finish before the item is opened: a new item is not in `entries` until the folder has
    // been read again, and the list would show in place of its page.
    await mine.readAgain();
    openItem(`user/${saved}`, 'user');
  };
  return (
    <section
      role="dialog"
      aria-modal="true"
      aria-label="Model and Data Library"
      className={styles.page}
      style={STAYS}
    >
      <div className={styles.head} style={{ paddingLeft: 12 + left, paddingRight: 12 + right }}>
        <BackButton ref={back} toList={!!entry} />
        <h1 className={styles.title}>Model and Data Library</h1>
        <SearchBox
          size="small"
          className={styles.search}
          aria-label="Search the library"
          placeholder="Search the library"
          value={text}
          onChange={(_, { value }) => setText(value)}
        />
        <span className={styles.spacer} />
        <IconButton
          icon={<DismissRegular />}
          name="Close"
          tip="Close the library (Esc)"
          onClick={closeLibrary}
        />
      </div>
      <div className={styles.body}>
        <LibraryFilters catalogue={index?.catalogue} entries={entries} favourites={favourites} />
        {/* Every page starts at its top. */}
        <div key={entry?.id ?? 'list'} className={styles.main}>
          {failure ? (
            <>
              <div className={styles.failure}>{failure}</div>
              The library may not be installed with this build.
            </>
          ) : !index ? (
            <Spinner size="small" delay={400} label="Reading the library" />
          ) : entry ? (
            <LibraryItemPage
              entry={entry}
              favourite={favourites.has(entry.id)}
              onFavourite={() => star(entry.id)}
              onBack={() => select(null)}
              onEdit={entry.user && (() => setTarget(entry))}
              onDelete={entry.user && (() => remove(entry))}
            />
          ) : (
            <LibraryList
              facets={index.catalogue.facets}
              entries={entries}
              favourites={favourites}
              onFavourite={star}
              folder={mine.folder}
              onFolderChosen={mine.readAgain}
              onAdd={() => setTarget('new')}
            />
          )}
        </div>
      </div>
      {target && <UserItemDialog item={target === 'new' ? undefined : target} onClose={closeDialog} />}
    </section>
  );
}

function mayRemove({ title }: LibraryIndexEntry) {
  // The caller awaits this answer and goes on only if it is truthy.
  return useModelStore.getState().askConfirm('Remove from My Library', {
    message: `Remove “${title}” and its files from My Library? This cannot be undone.`,
    confirmLabel: 'Remove',
    danger: true,
  });
}

interface BackButtonProps {
  ref: Ref<HTMLButtonElement>;
  /** An item's page is shown. */
  toList: boolean;
}

function BackButton({ ref, toList }: BackButtonProps) {
  const styles = useStyles();
  const atStart = useModelStore((state) => state.showWelcome);
  // Read without subscribing, as only the actions are needed here. `showWelcome` above is
  // subscribed to because the label depends on it.
  const { select, closeLibrary } = useLibraryBrowser.getState();
  const [label, tip] = toList
    ? ['Library', 'Back to the library’s list (Esc)']
    : atStart
      ? ['Home', 'Close the library and go back to the Welcome page (Esc)']
      : ['Back to the model', 'Close the library and go back to the model (Esc)'];
  // The label and tip follow the same `toList` test as the click, so the words and the action
  // can't disagree.
  return (
    <AppTooltip content={tip} relationship="description">
      <Button
        ref={ref}
        appearance="subtle"
        className={styles.back}
        icon={<ArrowLeftRegular />}
        onClick={() => (toList ? select(null) : closeLibrary())}
      >
        {label}
      </Button>
    </AppTooltip>
  );
}

function useLibraryIndex(): { index?: LibraryIndex; failure?: string } {
  // Neither field is set while loading, which is what shows the spinner. Each outcome replaces the
  // whole state, so index and failure are never both present.
  const [state, setState] = useState<{ index?: LibraryIndex; failure?: string }>({});
  useEffect(() => {
    // The rejection handler is the second argument of `then`, so it handles a failed load and
    // turns it into text for the page.
    loadLibraryIndex().then(
      (index) => setState({ index }),
      (error: Error) => setState({ failure: error.message }),
    );
  }, []);
  return state;
}

/** What can't be read counts as empty. */
function useMyLibrary() {
  const [items, setItems] = useState<LibraryIndexEntry[]>([]);
  const [folder, setFolder] = useState<string | null>(null);
  const readAgain = useCallback(async () => {
    // Each read has its own fallback: a folder that can't be found doesn't discard the items, nor
    // the other way round. Both are awaited before either state is set, so they change together.
    const [read, dir] = await Promise.all([
      listMyLibraryItems().catch(() => []),
      myLibraryFolder().catch(() => null),
    ]);
    setItems(read);
    setFolder(dir);
  }, []);
  // `void` drops the promise, since React would take a returned value for the effect's cleanup.
  useEffect(() => void readAgain(), [readAgain]);
  return { items, folder, readAgain };
}

/** Before the key closes anything else: a dialog that it closes still counts as open. */
function useEscape(act: () => void) {
  // Without a dependency list the listener is replaced after every render, so `act` sees the
  // current dialog target and entry. With an empty list it would keep those of the first render.
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key === 'Escape') act();
    };
    window.addEventListener('keydown', onKeyDown, { capture: true });
    // The capture flag must match the one used for adding, or the listener would stay on the
    // window.
    return () => window.removeEventListener('keydown', onKeyDown, { capture: true });
  });
}
