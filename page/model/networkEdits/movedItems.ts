/** The list with one item moved; the same list when the item is missing or would leave it. */
export function movedBy<T>(items: T[], isMoved: (item: T) => boolean, step: number): T[] {
  const from = items.findIndex(isMoved);
  const to = from + step;
  if (from < 0 || !step || to < 0 || to >= items.length) return items;
  return items.toSpliced(from, 1).toSpliced(to, 0, items[from]);
}
