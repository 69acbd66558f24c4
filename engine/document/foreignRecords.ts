// Documents come from other programs too, so a member may be missing or of any kind, whatever its type says.

/** The records of a list; nothing for what is no list. */
export function records<T extends object>(items: T[] | undefined | null): T[] {
  return Array.isArray(items) ? items.filter((item) => item && typeof item === 'object') : [];
}

/** The items of a list as texts. */
export function texts(items: readonly unknown[] | undefined | null): string[] {
  return Array.isArray(items) ? items.map((item) => String(item ?? '')) : [];
}

/** A record, empty for anything else. */
export function record<T extends object>(value: T | undefined | null): Partial<T> {
  return value && typeof value === 'object' ? value : {};
}
