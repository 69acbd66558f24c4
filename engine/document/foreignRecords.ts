import { Refusal } from '../work/refusal';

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

/** The numbers of a list that a request must bring as one. */
export function numberList(items: unknown, name: string): number[] {
  if (Array.isArray(items)) return items.map((item) => (item === null ? Number.NaN : Number(item)));
  throw new Refusal(`“${name}” must be a list of numbers.`);
}
