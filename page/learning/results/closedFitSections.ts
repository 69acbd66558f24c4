const STORAGE_KEY = 'zorvik.fittedModelClosed';
const MOST_KEPT = 500;

/** The sections that the user has closed, the latest last. */
export function readClosedFitSections(): string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '[]');
    return Array.isArray(stored) ? stored.filter((key) => typeof key === 'string') : [];
  } catch {
    return [];
  }
}

export function rememberFitSectionClosed(key: string, open: boolean): void {
  const others = readClosedFitSections().filter((each) => each !== key);
  const closed = open ? others : [...others, key].slice(-MOST_KEPT);
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(closed));
  } catch {
    // The choice then lasts as long as the page.
  }
}
