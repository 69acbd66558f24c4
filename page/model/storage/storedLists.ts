/*
 * Windows share the page's storage key by key, and none sees what another one writes. So each entry of a list that two
 * of them may change has a key of its own.
 */

/** Id → entry. `idOf` answers nothing for what is no entry. */
export function readList<Entry>(
  list: string,
  idOf: (entry: Entry) => string | undefined,
): Map<string, Entry> {
  // Earlier versions kept a list whole, under the key that now only begins those of its entries.
  const older = readStored(list);
  const keys = typeof localStorage === 'undefined' ? [] : Object.keys(localStorage);
  const own = keys.filter((key) => key.startsWith(`${list}/`)).map(readStored);
  return new Map(
    [...(Array.isArray(older) ? older : []), ...own].flatMap((entry: Entry) => {
      const id = idOf(entry);
      return id === undefined ? [] : [[id, entry]];
    }),
  );
}

/** The list holds these entries, and no others that this window knows of. Throws where the storage takes no more. */
export function writeList(list: string, entries: ReadonlyMap<string, unknown>): void {
  const start = `${list}/`;
  for (const key of Object.keys(localStorage))
    if (key.startsWith(start) && !entries.has(key.slice(start.length))) localStorage.removeItem(key);
  // The first one is new, and the others may have become shorter to make room for it.
  for (const [id, entry] of [...entries].reverse()) {
    const text = JSON.stringify(entry);
    // Written again, it would take the place of what another window has made of it.
    if (localStorage.getItem(start + id) !== text) localStorage.setItem(start + id, text);
  }
  localStorage.removeItem(list);
}

/** What lies under a key; undefined where there is nothing that can be read. */
export function readStored(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null') ?? undefined;
  } catch {
    return undefined;
  }
}
