/**
 * Changes what stands at places of a document, given as paths: "links.*.parent" is the parent of every link.
 * "*" stands for every entry of a list or record, "**" for any depth. What holds no change stays the same object.
 */
export function changePlaces<T>(
  document: T,
  places: readonly string[],
  change: (value: unknown) => unknown,
): T {
  return places.reduce<unknown>(
    (changed, place) => changeAt(changed, place.split('.'), change),
    document,
  ) as T;
}

/** Several changes, one after another. */
export function changeInSteps<T>(
  document: T,
  steps: [places: readonly string[], change: (value: unknown) => unknown][],
): T {
  return steps.reduce((changed, [places, change]) => changePlaces(changed, places, change), document);
}

function changeAt(value: unknown, path: string[], change: (value: unknown) => unknown): unknown {
  const [key, ...rest] = path;
  if (key === undefined) return change(value);
  if (key === '**')
    return mapEntries(changeAt(value, rest, change), (entry) => changeAt(entry, path, change));
  if (key !== '*' && (!isRecord(value) || !Object.hasOwn(value, key))) return value;
  return mapEntries(value, (entry, name) =>
    key === '*' || key === name ? changeAt(entry, rest, change) : entry,
  );
}

/** A list or record with its entries changed; the same object when none changes, and any other value as it is. */
export function mapEntries<T>(value: T, change: (entry: unknown, key: string) => unknown): T {
  if (!isRecord(value)) return value;
  if (Array.isArray(value)) {
    const list = value.map((entry, i) => change(entry, String(i)));
    return list.every((entry, i) => Object.is(entry, value[i])) ? value : (list as T);
  }
  const entries = Object.entries(value);
  const changed = entries.map(([key, entry]) => [key, change(entry, key)] as const);
  return changed.every(([, entry], i) => Object.is(entry, entries[i][1]))
    ? value
    : (Object.fromEntries(changed) as T);
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null;
}
