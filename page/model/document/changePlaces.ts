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
    (changed, place) => changeAt(changed, pathOf(place), 0, change),
    document,
  ) as T;
}

const paths = new Map<string, string[]>();

/** The places are few and asked for often. */
function pathOf(place: string) {
  let path = paths.get(place);
  if (!path) paths.set(place, (path = place.split('.')));
  return path;
}

/** Several changes, one after another. */
export function changeInSteps<T>(
  document: T,
  steps: [places: readonly string[], change: (value: unknown) => unknown][],
): T {
  return steps.reduce((changed, [places, change]) => changePlaces(changed, places, change), document);
}

/** What stands `depth` steps down the path. */
function changeAt(
  value: unknown,
  path: string[],
  depth: number,
  change: (value: unknown) => unknown,
): unknown {
  if (depth === path.length) return change(value);
  if (!isRecord(value)) return path[depth] === '**' ? changeAt(value, path, depth + 1, change) : value;
  const key = path[depth];
  if (key === '**')
    return mapEntries(changeAt(value, path, depth + 1, change), (entry) =>
      changeAt(entry, path, depth, change),
    );
  if (key === '*') return mapEntries(value, (entry) => changeAt(entry, path, depth + 1, change));
  if (!Object.hasOwn(value, key)) return value;
  const changed = changeAt(value[key], path, depth + 1, change);
  return Object.is(changed, value[key]) ? value : { ...value, [key]: changed };
}

/**
 * A list or record with its entries changed; the same object when none changes, and any other value as it is.
 * In a list the key is "".
 */
export function mapEntries<T>(value: T, change: (entry: unknown, key: string) => unknown): T {
  if (!isRecord(value)) return value;
  if (Array.isArray(value)) {
    let list: unknown[] = value;
    value.forEach((entry, i) => {
      const changed = change(entry, '');
      if (Object.is(changed, entry)) return;
      if (list === value) list = [...value];
      list[i] = changed;
    });
    return list as T;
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
