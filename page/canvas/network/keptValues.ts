/** Remembers one value for each object, and makes it anew when something else is told of it than last time. */
export function keptWhile<Value>(): (key: object, told: readonly unknown[], make: () => Value) => Value {
  const kept = new WeakMap<object, { told: readonly unknown[]; value: Value }>();
  return (key, told, make) => {
    const known = kept.get(key);
    if (known?.told.length === told.length && known.told.every((each, i) => each === told[i])) {
      if (import.meta.env?.DEV) checkKept(known.value, make());
      return known.value;
    }
    const value = make();
    kept.set(key, { told, value });
    return value;
  };
}

/** During development and in tests: a forgotten dependency would show old values for good. */
function checkKept(kept: unknown, made: unknown) {
  // What a function will answer can't be compared.
  if (typeof made === 'function' || sameContent(kept, made)) return;
  const [before, now] = [kept, made].map((value) => Object(value) as Record<string, unknown>);
  const changed = Object.keys(now).filter((member) => !sameContent(before[member], now[member]));
  throw new Error(`A kept value is out of date (${changed.join(', ')}): tell what else it depends on.`);
}

/** The function, worked out once for each object and its further arguments. */
export function keptPerObject<Key extends object, Rest extends readonly unknown[], Value>(
  make: (key: Key, ...rest: Rest) => Value,
): (key: Key, ...rest: Rest) => Value {
  const keep = keptWhile<Value>();
  return (key, ...rest) => keep(key, rest, () => make(key, ...rest));
}

/** The new list with the old objects wherever they say the same; the old list itself when all do. */
export function keepUnchanged<Item extends { id: string }>(old: Item[], now: Item[]): Item[] {
  const known = new Map(old.map((item) => [item.id, item]));
  const kept = now.map((item) => {
    const before = known.get(item.id);
    return before && sameContent(before, item) ? before : item;
  });
  return kept.length === old.length && kept.every((item, i) => item === old[i]) ? old : kept;
}

/** Whether two plain records say the same. Parts that are the same object are not looked into. */
export function sameContent(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) return false;
  if (Array.isArray(a) !== Array.isArray(b)) return false;
  const [left, right] = [a as Record<string, unknown>, b as Record<string, unknown>];
  const keys = Object.keys(left);
  return (
    keys.length === Object.keys(right).length &&
    keys.every((key) => Object.hasOwn(right, key) && sameContent(left[key], right[key]))
  );
}
