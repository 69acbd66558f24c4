/*
 * Lists the shelves and, below them, the facet values that can narrow the shown shelf, all with
 * counts. The chosen shelf and the ticked values live in the browser's store; a click changes them
 * there, and this column renders again from the result. Facet counts are worked out from the
 * entries of the current shelf, so the list of values changes with the shelf. Search text and
 * ticked values don't affect any of the counts here.
 */
import { Button, makeStyles, mergeClasses } from '@fluentui/react-components';
import { CheckmarkRegular } from '@fluentui/react-icons';
import type { ReactNode } from 'react';
import { type BrowserShelf, useLibraryBrowser } from '../../model/views/libraryBrowserStore';
import { facetCounts } from './libraryIndex';
import type { LibraryFacet, LibraryIndex, LibraryIndexEntry } from './libraryItem';

/** The most values listed of a facet. */
const FACET_VALUES_SHOWN = 12;

const useStyles = makeStyles({
  column: {
    display: 'flex',
    flexDirection: 'column',
    gap: '2px',
    width: '230px',
    flexShrink: 0,
    boxSizing: 'border-box',
    padding: '4px 10px 16px',
    overflow: 'auto',
    borderRight: '1px solid var(--colorNeutralStroke2)',
    background: 'var(--colorNeutralBackground2)',
  },
  section: {
    margin: '12px 0 4px',
    padding: '0 8px',
    fontSize: '10.5px',
    lineHeight: '14px',
    fontWeight: 600,
    letterSpacing: '0.06em',
    textTransform: 'uppercase',
    color: 'var(--colorNeutralForeground3)',
  },
  filter: {
    display: 'flex',
    alignItems: 'center',
    gap: '8px',
    flexShrink: 0,
    width: '100%',
    minHeight: '26px',
    padding: '0 8px',
    border: 'none',
    borderRadius: '4px',
    background: 'transparent',
    color: 'var(--colorNeutralForeground1)',
    font: 'inherit',
    fontSize: '12px',
    lineHeight: '16px',
    textAlign: 'left',
    cursor: 'pointer',
    ':hover': { background: 'var(--colorSubtleBackgroundHover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-1px' },
  },
  active: {
    fontWeight: 600,
    background: 'var(--colorBrandBackground2)',
    color: 'var(--colorBrandForeground1)',
    ':hover': { background: 'var(--colorBrandBackground2Hover)' },
  },
  check: {
    display: 'grid',
    placeItems: 'center',
    flexShrink: 0,
    width: '14px',
    height: '14px',
    boxSizing: 'border-box',
    border: '1px solid var(--colorNeutralStrokeAccessible)',
    borderRadius: '3px',
    fontSize: '10px',
  },
  checked: {
    border: 'none',
    background: 'var(--colorBrandBackground)',
    color: 'var(--colorNeutralForegroundOnBrand)',
  },
  label: { flex: 1, minWidth: 0, overflowWrap: 'anywhere' },
  count: {
    fontWeight: 400,
    fontVariantNumeric: 'tabular-nums',
    color: 'var(--colorNeutralForeground3)',
  },
  clear: { alignSelf: 'flex-start', marginTop: '8px' },
});

interface LibraryFiltersProps {
  /**
   * Undefined until the index has loaded. The catalogue's shelves and facets are left out until
   * then, while Favourites and My Library are already there.
   */
  catalogue?: LibraryIndex['catalogue'];
  /**
   * Items of the index and of the user together; `shelf` tells them apart.
   */
  entries: LibraryIndexEntry[];
  favourites: ReadonlySet<string>;
}

/** The shelves of the library, and what narrows down the one that is shown. */
export function LibraryFilters({ catalogue, entries, favourites }: LibraryFiltersProps) {
  const styles = useStyles();
  // `facets` maps a facet's id to its ticked values. The button that clears them looks at the
  // whole map, so it also appears when a ticked value isn't in the list below.
  const { shelf, facets, setShelf, toggleFacet, clearFacets } = useLibraryBrowser();
  const countOn = (id: string) => entries.filter((entry) => entry.shelf === id).length;
  const shelfButton = (id: BrowserShelf, label: string, count: number) => (
    <LibraryFilterButton
      key={id}
      active={shelf === id}
      label={label}
      count={count}
      onClick={() => setShelf(id)}
    />
  );
  // Favourites is not a shelf that entries carry: its members come from the set of ids and may
  // belong to several shelves. For the others the entry's own shelf decides.
  const onShelf = entries.filter((entry) =>
    shelf === 'favourites' ? favourites.has(entry.id) : entry.shelf === shelf,
  );
  return (
    <nav className={styles.column} aria-label="Shelves and filters">
      <LibrarySectionTitle>Shelves</LibrarySectionTitle>
      {catalogue?.shelves.map(({ id, label }) => shelfButton(id, label, countOn(id)))}
      {shelfButton('favourites', 'Favourites', favourites.size)}
      <LibrarySectionTitle>Yours</LibrarySectionTitle>
      {shelfButton('user', 'My Library', countOn('user'))}
      {shownFacets(catalogue?.facets, shelf, onShelf).map(({ id, label, values }) => (
        <div key={id}>
          <LibrarySectionTitle>{label}</LibrarySectionTitle>
          {values.map(([value, count]) => (
            <LibraryFilterButton
              key={value}
              check
              active={!!facets[id]?.includes(value)}
              label={value}
              count={count}
              onClick={() => toggleFacet(id, value)}
            />
          ))}
        </div>
      ))}
      {Object.values(facets).some((values) => values.length) && (
        <Button size="small" className={styles.clear} onClick={clearFacets}>
          Clear filters
        </Button>
      )}
    </nav>
  );
}

/** The facets that tell the shelf's entries apart, with their most frequent values. */
export function shownFacets(facets: LibraryFacet[] = [], shelf: BrowserShelf, onShelf: LibraryIndexEntry[]) {
  // A facet without `shelves` applies to every shelf. The one with id "size" is never offered
  // here.
  return facets
    .filter(({ id, shelves }) => id !== 'size' && (!shelves || shelves.includes(shelf)))
    .map((facet) => {
      // Maps each value found among the shelf's entries to its number of entries.
      const counts = facetCounts(onShelf, facet.id);
      // Values that no entry has are dropped, then the most frequent come first and the list is
      // cut. With counts A 3 and C 7 and no B, the catalogue's A, B, C becomes C 7, A 3. Equal
      // counts keep the catalogue's order, as the sort is stable, and the catalogue's own array
      // isn't reordered because `flatMap` makes a new one.
      const values = facet.values
        .flatMap((value): [string, number][] => (counts.has(value) ? [[value, counts.get(value)!]] : []))
        .sort(([, a], [, b]) => b - a)
        .slice(0, FACET_VALUES_SHOWN);
      // The catalogue's plain values are replaced by pairs of value and count. A facet left with
      // none is removed below, so no heading stands over an empty list.
      return { ...facet, values };
    })
    .filter(({ values }) => values.length);
}

function LibrarySectionTitle({ children }: { children: ReactNode }) {
  return <h2 className={useStyles().section}>{children}</h2>;
}

/**
 * Serves both shelves, where one is active at a time, and facet values, where several can be.
 */
interface LibraryFilterButtonProps {
  active: boolean;
  label: string;
  count: number;
  /** With a box that is ticked while active. */
  check?: boolean;
  onClick(): void;
}

function LibraryFilterButton({ active, label, count, check, onClick }: LibraryFilterButtonProps) {
  const styles = useStyles();
  // The pressed state tells assistive technology what the colours and the tick show. The box is
  // there for facet values even when not ticked, so labels don't shift on a click.
  return (
    <button
      type="button"
      aria-pressed={active}
      className={mergeClasses(styles.filter, active && styles.active)}
      onClick={onClick}
    >
      {check && (
        <span className={mergeClasses(styles.check, active && styles.checked)}>
          {active && <CheckmarkRegular />}
        </span>
      )}
      <span className={styles.label}>{label}</span>
      <span className={styles.count}>{count}</span>
    </button>
  );
}
