const STORAGE_KEY = 'zorvik.fittedModelClosed';
const MOST_KEPT = 500;

/** The keys of the closed sections, the latest last. */
function readClosedSections(): string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '[]');
    return Array.isArray(stored) ? stored.filter((key) => typeof key === 'string') : [];
  } catch {
    return [];
  }
}

export function isFitSectionOpen(key: string): boolean {
  return !readClosedSections().includes(key);
}

export function rememberFitSection(key: string, open: boolean): void {
  const others = readClosedSections().filter((each) => each !== key);
  const closed = open ? others : [...others, key].slice(-MOST_KEPT);
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(closed));
  } catch {
    // The choice then lasts as long as the page.
  }
}
