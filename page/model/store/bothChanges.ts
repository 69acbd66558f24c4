/**
 * A value that was changed twice, each time from what it was before: a text, list or record gets its parts from both.
 * Where they meet the second change counts.
 */
export function bothChanges(before: unknown, first: unknown, then: unknown): unknown {
  if (isSame(then, before)) return first;
  if (isSame(first, before)) return then;
  const texts = [before, first, then].map((value) => typeof value === 'string' && value.split(/([\w.]+)/));
  if (texts.every(Array.isArray)) {
    const joined = bothChanges(...(texts as [string[], string[], string[]]));
    return (joined as string[]).join('');
  }
  if (Array.isArray(before) && Array.isArray(first) && Array.isArray(then)) {
    const areAlike = before.length === first.length && first.length === then.length;
    return areAlike ? then.map((part, i) => bothChanges(before[i], first[i], part)) : then;
  }
  if (!isRecord(before) || !isRecord(first) || !isRecord(then)) return then;
  const names = new Set([...Object.keys(first), ...Object.keys(then)]);
  const parts = [...names].map((name) => [name, bothChanges(before[name], first[name], then[name])]);
  return Object.fromEntries(parts.filter(([, part]) => part !== undefined));
}

const isSame = (a: unknown, b: unknown) => a === b || JSON.stringify(a) === JSON.stringify(b);

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && !!value;
