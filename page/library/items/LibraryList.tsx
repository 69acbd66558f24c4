/*
 * Shows the entries that pass the current shelf, search text and chosen facets as a grid of cards,
 * under a line that tells what is listed and how many there are. Shelf, text and chosen facets
 * live in the browser store, which the filter chips change directly, while entries, favourites and
 * the folder come in as props and are changed through callbacks. Opening a card puts its id into
 * the store. On the user shelf, outside a search, a bar for adding items and changing the folder
 * comes first.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { AddRegular, DismissRegular } from '@fluentui/react-icons';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { type BrowserShelf, useLibraryBrowser } from '../../model/views/libraryBrowserStore';
import { LibraryCard } from './LibraryCard';
import { shownFacets } from './LibraryFilters';
import type { LibraryFacet, LibraryIndexEntry } from './libraryItem';
import { filterLibraryItems } from './librarySearch';
import { chooseMyLibraryFolder, hasMyLibrary, NEEDS_DESKTOP } from './myLibraryItems';
import { notifyError } from './openLibraryItem';

/**
 * The count of shown items is appended to these texts, so each has to end as a full sentence. The
 * Record type makes the compiler ask for a text when a shelf is added.
 */
const SHELF_BLURBS: Record<BrowserShelf, string> = {
  user: 'Your own models, with your descriptions and pictures, kept in a folder on this computer.',
  dataSet:
    'Data sets, each with its story, which says where the values come from. Start an analysis from any of them.',
  caseStudy: 'Models of several linked networks, with the analysis done.',
  example: 'Small models, one idea each.',
  tutorial: 'Step-by-step models.',
  favourites: 'The items you starred.',
};

/**
 * Shelves that are left out here fall back to "Nothing matches." when they are empty.
 */
const NOTHING_YET: Partial<Record<BrowserShelf, string>> = {
  favourites: 'Nothing here yet: click the star of an item.',
  user: 'Nothing here yet: add the model you have open, or a model file.',
};

const useStyles = makeStyles({
  list: { display: 'flex', flexDirection: 'column', gap: '12px' },
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '6px 8px', fontSize: '12px' },
  folder: { minWidth: 0, overflowWrap: 'anywhere' },
  chip: { minWidth: 0, fontWeight: 400 },
  hidden: { color: 'var(--colorStatusWarningForeground1)' },
  grid: { display: 'grid', gridTemplateColumns: 'repeat(auto-fill, minmax(270px, 1fr))', gap: '12px' },
});

interface LibraryListProps {
  facets: LibraryFacet[];
  entries: LibraryIndexEntry[];
  favourites: ReadonlySet<string>;
  onFavourite(id: string): void;
  /** Of My Library. */
  folder: string | null;
  onFolderChosen(): void;
  onAdd(): void;
}

/** The items of the shelf, or those that a search finds. */
export function LibraryList({
  facets,
  entries,
  favourites,
  onFavourite,
  folder,
  onFolderChosen,
  onAdd,
}: LibraryListProps) {
  const styles = useStyles();
  // The store's facets are the chosen values by facet id; they are renamed because the prop of the
  // same name holds the facets themselves, with their labels.
  const { shelf, text, facets: chosen, select } = useLibraryBrowser();
  const query = { shelf, text, facets: chosen };
  const shown = filterLibraryItems(entries, query, favourites);
  // Blanks alone do not count as a search.
  const searches = text.trim() !== '';
  // A facet id with an empty list of values is no filter, so the lengths are tested and not the
  // presence of keys.
  const filters = Object.values(chosen).some((values) => values.length);
  // Counts what the same search finds without the facets, to tell how many the filters hide: 12
  // found and 5 shown gives 7 more. Without a search it is 0, the difference is then never above
  // zero, and the chips show no such note.
  const unfiltered = searches ? filterLibraryItems(entries, { ...query, facets: {} }, favourites).length : 0;
  const onShelf = entries.filter((entry) => entry.shelf === shelf);
  // A search on the favourites shelf keeps that shelf's own text instead of the one about
  // searching every shelf. The hint for an empty shelf appears only when neither a search nor a
  // filter is on, since otherwise those may be why the list is empty.
  return (
    <div className={styles.list}>
      {shelf === 'user' && !searches && (
        <MyLibraryBar folder={folder} onFolderChosen={onFolderChosen} onAdd={onAdd} />
      )}
      <MutedText>
        {searches && shelf !== 'favourites'
          ? `Searching every shelf: ${shown.length} found.`
          : `${SHELF_BLURBS[shelf]} ${shown.length} shown.`}
      </MutedText>
      {filters && (
        <ChosenFilters facets={shownFacets(facets, shelf, onShelf)} hidden={unfiltered - shown.length} />
      )}
      {shown.length > 0 ? (
        <div className={styles.grid}>
          {shown.map((entry) => (
            <LibraryCard
              key={entry.id}
              entry={entry}
              favourite={favourites.has(entry.id)}
              onFavourite={() => onFavourite(entry.id)}
              onOpen={() => select(entry.id)}
            />
          ))}
        </div>
      ) : (
        <div>{(!searches && !filters && NOTHING_YET[shelf]) || 'Nothing matches.'}</div>
      )}
    </div>
  );
}

/**
 * Reads the chosen values from the store itself and removes them there; the props supply just the
 * labels and the number of hidden items.
 */
function ChosenFilters({
  facets,
  hidden,
}: {
  facets: LibraryFacet[] | { id: string; label: string }[];
  hidden: number;
}) {
  const styles = useStyles();
  const { facets: chosen, toggleFacet, clearFacets } = useLibraryBrowser();
  return (
    <div className={styles.row}>
      <MutedText>Filtered by</MutedText>
      {Object.entries(chosen).flatMap(([id, values]) =>
        values.map((value) => {
          // A facet that is not among those given is named by its id. The text also serves as the
          // React key, which works because it joins the facet with the value.
          const name = `${facets.find((facet) => facet.id === id)?.label ?? id}: ${value}`;
          return (
            <AppTooltip key={name} content={`Remove the filter ${name}`} relationship="description">
              <Button
                size="small"
                shape="circular"
                className={styles.chip}
                icon={<DismissRegular />}
                iconPosition="after"
                onClick={() => toggleFacet(id, value)}
              >
                {name}
              </Button>
            </AppTooltip>
          );
        }),
      )}
      <Button size="small" appearance="subtle" onClick={clearFacets}>
        Clear all
      </Button>
      {hidden > 0 && <span className={styles.hidden}>{hidden} more found without the filters.</span>}
    </div>
  );
}

type MyLibraryBarProps = Pick<LibraryListProps, 'folder' | 'onFolderChosen' | 'onAdd'>;

function MyLibraryBar({ folder, onFolderChosen, onAdd }: MyLibraryBarProps) {
  const styles = useStyles();
  // The styles hook has to run before this return, so that the hooks are called in the same order
  // on every render.
  if (!hasMyLibrary()) return <div>{NEEDS_DESKTOP}</div>;
  const choose = async () => {
    try {
      // The parent is told only after a folder was really chosen. A choice that comes back falsy
      // changes nothing, and a failure is shown as a notice instead of being lost in the click
      // handler.
      if (await chooseMyLibraryFolder()) onFolderChosen();
    } catch (error) {
      notifyError('Could not change the folder', error);
    }
  };
  return (
    <div className={styles.row}>
      <AppTooltip
        content="Keep the model open now, or a model file, in My Library with a title, a description and pictures."
        relationship="description"
      >
        <Button size="small" appearance="primary" icon={<AddRegular />} onClick={onAdd}>
          Add to My Library
        </Button>
      </AppTooltip>
      <span className={styles.folder}>Folder: {folder ?? '…'}</span>
      <AppTooltip
        content="Keep My Library in another folder (items already in the old folder stay there)."
        relationship="description"
      >
        <Button size="small" appearance="subtle" onClick={choose}>
          Change folder
        </Button>
      </AppTooltip>
    </div>
  );
}
