/*
 * Shows the gallery of network kinds as a dialog with families, a list and details of one entry.
 * GalleryDialog follows the store and mounts OpenGallery while the gallery is open; OpenGallery
 * holds the chosen family, the search text and the place of the highlighted entry. That place ties
 * the parts together: pointer, focus and arrow keys move it, and the list, the details pane and
 * Enter in the search box read it. It is an index into the entries shown, so a new search or
 * family sets it back to 0. Click, Enter and the Create button all end in startGalleryEntry.
 */
import { makeStyles, mergeClasses, SearchBox, Tab, TabList } from '@fluentui/react-components';
import { type KeyboardEvent, memo, useEffect, useRef, useState } from 'react';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { useModelStore } from '../../model/store/modelStore';
import { usageModeOf } from '../../model/store/storeModelHelpers';
import { GalleryEntryDetails } from './GalleryEntryDetails';
import { NETWORK_KIND_FAMILIES } from './networkKindFamilies';
import { networkKindsOfFamily, searchNetworkKinds } from './networkKindSearch';
import type { NetworkKindEntry } from './networkKinds';
import { previewOf } from './previews/galleryPreviews';
import { SmallPreview } from './previews/PreviewFigure';

/**
 * The grid row may shrink to 0, which lets the list scroll within the dialog's height instead of
 * stretching it. An entry has a transparent outline that `highlighted` only recolours.
 */
const useStyles = makeStyles({
  columns: {
    display: 'grid',
    gridTemplateColumns: '170px minmax(220px, 1fr) minmax(300px, 1.25fr)',
    gridTemplateRows: 'minmax(0, 1fr)',
    gap: '16px',
    height: 'min(490px, 100vh - 240px)',
    minHeight: '260px',
  },
  families: {
    '& .fui-Tab': {
      minHeight: '24px',
      justifyContent: 'start',
      paddingInline: '10px 4px',
      textAlign: 'left',
    },
    '& .fui-Tab::before, & .fui-Tab::after': { insetInline: '0 auto' },
  },
  list: {
    display: 'flex',
    flexDirection: 'column',
    gap: '4px',
    padding: '2px',
    overflow: 'auto',
  },
  muted: { fontSize: '12px', lineHeight: '16px', color: 'var(--colorNeutralForeground3)' },
  about: { flexShrink: 0, marginBottom: '4px' },
  entry: {
    display: 'flex',
    alignItems: 'center',
    gap: '8px',
    flexShrink: 0,
    padding: '5px 8px 5px 10px',
    border: 'none',
    borderRadius: '4px',
    outline: '1px solid transparent',
    background: 'none',
    color: 'var(--colorNeutralForeground1)',
    font: 'inherit',
    textAlign: 'left',
    cursor: 'pointer',
  },
  names: { display: 'flex', flex: 1, flexDirection: 'column', minWidth: 0 },
  highlighted: {
    outline: '1px solid var(--colorBrandStroke1)',
    background: 'var(--colorSubtleBackgroundHover)',
  },
});

/** What a new model starts with, a network for the open one, or an analysis of data. */
export function GalleryDialog() {
  // The selector returns the stored dialog object itself or null, so changes elsewhere in the
  // store don't draw the gallery again.
  const gallery = useModelStore(({ dialog }) => (dialog?.kind === 'gallery' ? dialog : null));
  // The key mounts a fresh gallery when the family changes. Without it the new family would be
  // ignored, as useState reads its starting value only once.
  return gallery && <OpenGallery key={gallery.family} family={gallery.family} />;
}

function OpenGallery({ family }: { family: string | null }) {
  const styles = useStyles();
  const isNew = useModelStore((state) => state.galleryMode === 'newModel');
  const analyses = useModelStore((state) => usageModeOf(state.usageMode, state.model) === 'analyse');
  // Read without subscribing, as only the actions are needed here.
  const { closeGallery, startGalleryEntry } = useModelStore.getState();

  // For analyses a family goes by its `analysisLabel`, and one without such a label is left out
  // altogether.
  const families = NETWORK_KIND_FAMILIES.map((each) => ({
    ...each,
    label: analyses ? each.analysisLabel : each.id,
    entries: networkKindsOfFamily(each.id),
  })).filter(({ label }) => label);
  const [chosen, setChosen] = useState(family);
  const [query, setQuery] = useState('');
  const [place, setPlace] = useState(0);
  // With no family chosen, or one that isn't shown in this mode, the first family is taken.
  const current = families.find(({ id }) => id === chosen) ?? families[0];
  const isSearch = query.trim() !== '';
  // A search goes across all families, so its results are cut down to those that have a tab here.
  const shown = new Set(families.map(({ id }) => id));
  const entries = isSearch
    ? searchNetworkKinds(query).filter((entry) => shown.has(entry.family))
    : current.entries;
  // Undefined when a search finds nothing. The type says so explicitly because indexing an array
  // doesn't by default.
  const highlighted: NetworkKindEntry | undefined = entries[place];

  // The text and the place change together, as the old place would point into a different list.
  const search = (text: string) => {
    setQuery(text);
    setPlace(0);
  };
  // Moves the real focus from button to button; the button's onFocus then sets the place. It
  // counts the buttons inside the section, so these must be exactly the entries, in their order.
  // Beyond either end there is no button and nothing moves, but the key is still kept from
  // scrolling the list.
  const onListKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const step = ARROWS[event.key];
    if (!step) return;
    event.preventDefault();
    event.currentTarget.querySelectorAll('button')[place + step]?.focus();
  };
  // Here the focus stays in the search box and only the highlight moves, so that typing can go on.
  const onKeyDown = (event: KeyboardEvent) => {
    const step = ARROWS[event.key];
    // Stops at both ends: with 5 entries, a step down from place 4 stays at 4. An empty list gives
    // -1 from the inner limit, which the outer one lifts to 0.
    if (step) setPlace(Math.max(0, Math.min(entries.length - 1, place + step)));
    else if (event.key === 'Enter' && highlighted) startGalleryEntry(highlighted);
    else return;
    // Reached only for keys that were used; it keeps the arrows from moving the text cursor.
    event.preventDefault();
  };
  const what = analyses ? 'analysis' : 'network';
  return (
    <ModalFrame title={titleOf(isNew, analyses)} withCross width={1080} onClose={closeGallery}>
      {isNew && (
        <div>
          {analyses
            ? 'Choose the first analysis. You can add more later, and test hypotheses or compare analyses once they are calculated.'
            : 'Choose what the model starts with. Bayesian network (or Esc) gives an empty model; you can add networks of any type later.'}
        </div>
      )}
      <SearchBox
        size="small"
        style={{ maxWidth: 'none' }}
        placeholder={`Search ${what} types`}
        aria-label={`Search ${what} types`}
        aria-activedescendant={highlighted && entryId(highlighted)}
        value={query}
        onChange={(_, { value }) => search(value)}
        onKeyDown={onKeyDown}
      />
      <div className={styles.columns}>
        <TabList
          vertical
          size="small"
          aria-label="Families"
          className={styles.families}
          selectedValue={isSearch ? null : current.id}
          onTabSelect={(_, { value }) => {
            setChosen(value as string);
            // Leaves a running search, since its results would otherwise hide the chosen family,
            // and highlights the family's first entry.
            search('');
          }}
        >
          {families.map(({ id, label, entries: { length } }) => (
            <Tab key={id} value={id}>
              {label} ({length})
            </Tab>
          ))}
        </TabList>
        <section className={styles.list} aria-label="Network types" onKeyDown={onListKeyDown}>
          {!isSearch && <div className={mergeClasses(styles.muted, styles.about)}>{current.description}</div>}
          {!entries.length && (
            <div className={styles.muted}>
              No {what} type matches “{query}”.
            </div>
          )}
          {entries.map((entry, i) => (
            <EntryButton
              key={entry.id}
              entry={entry}
              highlighted={i === place}
              withFamily={isSearch}
              onHighlight={() => setPlace(i)}
              onCreate={() => startGalleryEntry(entry)}
            />
          ))}
        </section>
        {highlighted ? (
          <GalleryEntryDetails entry={highlighted} onCreate={() => startGalleryEntry(highlighted)} />
        ) : (
          <div />
        )}
      </div>
    </ModalFrame>
  );
}

/**
 * Other keys give undefined. Both steps differ from 0, so a plain truth test is enough to
 * recognise an arrow.
 */
const ARROWS: Record<string, number | undefined> = { ArrowDown: 1, ArrowUp: -1 };

/**
 * Used for the button's id and for the search box's aria-activedescendant, which must match for
 * the highlight to be announced while the focus is in the box.
 */
const entryId = (entry: NetworkKindEntry) => `gallery-${entry.id}`;

function titleOf(isNew: boolean, analyses: boolean) {
  if (analyses) return isNew ? 'New data analysis' : 'New analysis';
  return isNew ? 'New model' : 'Add network';
}

/** Drawn once: the list is drawn again with every step through it. */
const EntryPicture = memo(({ entry }: { entry: NetworkKindEntry }) => {
  // The drawing is reused only while the same entry object comes in, because memo compares props
  // by reference.
  const preview = previewOf(entry);
  return preview && <SmallPreview preview={preview} />;
});

interface EntryButtonProps {
  entry: NetworkKindEntry;
  highlighted: boolean;
  withFamily: boolean;
  onHighlight(): void;
  onCreate(): void;
}

function EntryButton({ entry, highlighted, withFamily, onHighlight, onCreate }: EntryButtonProps) {
  const styles = useStyles();
  const button = useRef<HTMLButtonElement>(null);
  // Keeps the highlight in view when keys move it past the edge of the list. With `nearest`, an
  // entry that is already fully visible causes no scrolling.
  useEffect(() => {
    if (highlighted) button.current?.scrollIntoView({ block: 'nearest' });
  }, [highlighted]);
  // Missing parts are dropped before joining, so no separator is left dangling. The family is
  // added for search results, which mix families.
  const more = [entry.textbook, withFamily && entry.family].filter(Boolean).join(' · ');
  return (
    <button
      ref={button}
      id={entryId(entry)}
      type="button"
      className={mergeClasses(styles.entry, highlighted && styles.highlighted)}
      // Entries that scroll under a resting pointer are not meant.
      onPointerMove={onHighlight}
      onFocus={onHighlight}
      onClick={onCreate}
    >
      <span className={styles.names}>
        <b>{entry.label}</b>
        {more && <span className={styles.muted}>{more}</span>}
      </span>
      <EntryPicture entry={entry} />
    </button>
  );
}
