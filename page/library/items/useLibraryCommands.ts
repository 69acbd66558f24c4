/*
 * Turns the built-in library and the user's own items into palette commands. The hook starts one
 * shared read on first need, and `libraryCommands` maps the joined entries to rows that open an
 * item in the library browser. If one source fails, the other's items still appear.
 */
import { LibraryRegular } from '@fluentui/react-icons';
import { useEffect, useState } from 'react';
import { useLibraryBrowser } from '../../model/views/libraryBrowserStore';
import { type Command, section } from '../../widgets/commands/command';
import { itemFacetValues, loadLibraryIndex, SHELF_LABELS } from './libraryIndex';
import type { LibraryIndexEntry } from './libraryItem';
import { listMyLibraryItems } from './myLibraryItems';

const NONE: Command[] = [];

/**
 * Kept outside the hook, so components that use it later wait for the same promise instead of
 * loading again.
 */
let read: Promise<Command[]> | undefined;

/** One command for each item, which opens its page. The items are read once, when the commands are first wanted. */
export function useLibraryCommands(enabled: boolean): Command[] {
  const [commands, setCommands] = useState(NONE);
  useEffect(() => {
    if (!enabled) return;
    read ??= libraryEntries().then(libraryCommands);
    void read.then(setCommands);
  }, [enabled]);
  // The loaded commands stay in state while disabled; the constant `NONE` keeps the returned array
  // identical between renders.
  return enabled ? commands : NONE;
}

/** What can't be read counts as empty. */
async function libraryEntries(): Promise<LibraryIndexEntry[]> {
  const [builtIn, mine] = await Promise.all([
    loadLibraryIndex().then(
      ({ items }) => items,
      () => [],
    ),
    listMyLibraryItems().catch(() => []),
  ]);
  return [...builtIn, ...mine];
}

function libraryCommands(entries: LibraryIndexEntry[]): Command[] {
  const rows = entries.map((entry) => {
    const { id, title, shelf, tags = [] } = entry;
    const label = SHELF_LABELS[shelf];
    const values = ['domain', 'task'].flatMap((facet) => itemFacetValues(entry, facet));
    return {
      id: `library.${id}`,
      label: `${label}: ${title}`,
      icon: LibraryRegular,
      keywords: ['library', 'example', label.toLowerCase(), ...values, ...tags],
      paletteOnly: true,
      searchOnly: true,
      // Reads the store when the command runs, so the hook needs no subscription to it.
      run: () => useLibraryBrowser.getState().openItem(id, shelf),
    };
  });
  return section('File', 'Library', rows);
}
