/**
 * Requests about the same data repeat long lists, such as a data set's rows. To write one out takes the page long
 * enough to be felt, so it does that once: the host keeps the last lists, and later requests only name them.
 */
export interface RepeatedList {
  /** The way from the params to the list's place, which is empty. */
  path: string[];
  name: number;
  /** Only with the first request. */
  items?: unknown[];
}

type Params = Record<string, unknown>;

const LONG = 2000;
/** How deep data lie: those of a document in the spec of one of its constructs. */
const DEPTH = 4;
const KEPT = 4;

/** For a page: names its lists. They are told by identity, as lists of the model are never changed. */
export function listNames() {
  let names = new WeakMap<unknown[], number>();
  let last = 0;

  /** The record without its long lists, which are noted in `lists`. */
  const without = <Value extends object>(record: Value, path: string[], lists: RepeatedList[]): Value => {
    let changed: Params | undefined;
    for (const [key, value] of Object.entries(record)) {
      if (typeof value !== 'object' || !value) continue;
      const here = [...path, key];
      const isLong = Array.isArray(value) && value.length >= LONG;
      if (!isLong && (path.length >= DEPTH || ArrayBuffer.isView(value))) continue;
      const left = isLong ? null : without(value, here, lists);
      if (left === value) continue;
      if (isLong) lists.push({ path: here, ...nameOf(value) });
      changed ??= (Array.isArray(record) ? [...record] : { ...record }) as Params;
      changed[key] = left;
    }
    return (changed as Value | undefined) ?? record;
  };
  const nameOf = (items: unknown[]): Omit<RepeatedList, 'path'> => {
    const known = names.get(items);
    if (known !== undefined) return { name: known };
    names.set(items, ++last);
    return { name: last, items };
  };

  return {
    /** The params without their long lists. */
    take(params: Params): { params: Params; lists: RepeatedList[] } {
      const lists: RepeatedList[] = [];
      return { params: without(params, [], lists), lists };
    },
    /** The host has lost some. */
    forget() {
      names = new WeakMap();
    },
  };
}

/** For the host: keeps the lists of one page and puts them back into its requests. */
export function listKeeper() {
  const kept = new Map<number, unknown[]>();
  /** The params, made whole; nothing when a list is no longer kept. */
  return (params: Params, lists: readonly RepeatedList[]): Params | undefined => {
    const found = lists.map(({ name, items }) => items ?? kept.get(name));
    lists.forEach(({ path, name }, i) => {
      const items = found[i];
      if (!items) return;
      // The one used last is the last to go.
      kept.delete(name);
      kept.set(name, items);
      const holder = path.slice(0, -1).reduce((place, step) => place[step] as Params, params);
      holder[path.at(-1)!] = items;
    });
    // All of one request stay: the next one will name them.
    const most = Math.max(KEPT, lists.length);
    for (const name of kept.keys()) {
      if (kept.size <= most) break;
      kept.delete(name);
    }
    return found.includes(undefined) ? undefined : params;
  };
}
