/** Where two records differ, as ".rules.0.fragmentId"; nothing unless it is in a single value. */
export function onlyDifference(before: unknown, after: unknown): string | undefined {
  const places = differences(before, after, '');
  return places.length === 1 ? places[0] : undefined;
}

function differences(before: unknown, after: unknown, place: string): string[] {
  if (Object.is(before, after)) return [];
  if (!isRecord(before) || !isRecord(after)) return [place];
  const keys = new Set([...Object.keys(before), ...Object.keys(after)]);
  return [...keys].flatMap((key) => differences(before[key], after[key], `${place}.${key}`));
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null;
}
