/** The name, or the first of "<name> (2)", "<name> (3)", … that is free. */
export function uniqueName(name: string, takenNames: Iterable<string>): string {
  const taken = new Set(takenNames);
  let candidate = name;
  for (let n = 2; taken.has(candidate); n++) candidate = `${name} (${n})`;
  return candidate;
}
