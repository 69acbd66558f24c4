/** Remembers one computed value for each object, and makes it anew when one of its inputs is another. */
export function keptPerObject<Key extends object, Inputs extends readonly unknown[], Value>(
  make: (key: Key, ...inputs: Inputs) => Value,
): (key: Key, ...inputs: Inputs) => Value {
  const kept = new WeakMap<Key, { inputs: Inputs; value: Value }>();
  return (key, ...inputs) => {
    const known = kept.get(key);
    if (known?.inputs.every((input, i) => input === inputs[i])) return known.value;
    const value = make(key, ...inputs);
    kept.set(key, { inputs, value });
    return value;
  };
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
