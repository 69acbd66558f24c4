import { useState } from 'react';

export type TableViewMode = 'numbers' | 'bars';

const STORAGE_KEY = 'zorvik.elicitGrid';

/** How elicited tables are drawn, kept on this machine; a page may begin with a mode of its own. */
export function useTableViewMode(
  initial?: TableViewMode,
): [mode: TableViewMode, setMode: (mode: TableViewMode) => void] {
  const [mode, setMode] = useState(() => initial ?? readMode());
  const change = (mode: TableViewMode) => {
    setMode(mode);
    try {
      localStorage.setItem(STORAGE_KEY, mode);
    } catch {
      // The choice then lasts as long as the page.
    }
  };
  return [mode, change];
}

function readMode(): TableViewMode {
  try {
    return localStorage.getItem(STORAGE_KEY) === 'bars' ? 'bars' : 'numbers';
  } catch {
    return 'numbers';
  }
}
