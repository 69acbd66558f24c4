const STORAGE_KEY = 'zorvik.fittedModelClosed';
const MOST_KEPT = 500;

/** The sections that do not stand as they begin, the latest last: the key of a closed one, with a mark that of an opened one. */
function readToggledSections(): string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '[]');
    return Array.isArray(stored) ? stored.filter((key) => typeof key === 'string') : [];
  } catch {
    return [];
  }
}

const entryOf = (key: string, beginsOpen: boolean) => (beginsOpen ? key : `${key} open`);

export function isFitSectionOpen(key: string, beginsOpen: boolean): boolean {
  return readToggledSections().includes(entryOf(key, beginsOpen)) !== beginsOpen;
}

export function rememberFitSection(key: string, open: boolean, beginsOpen: boolean): void {
  const entry = entryOf(key, beginsOpen);
  const others = readToggledSections().filter((each) => each !== entry);
  const toggled = open === beginsOpen ? others : [...others, entry].slice(-MOST_KEPT);
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(toggled));
  } catch {
    // The choice then lasts as long as the page.
  }
}
