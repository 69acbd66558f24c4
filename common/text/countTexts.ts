/** "1 node", "2 nodes". */
export function counted(count: number, noun: string): string {
  return `${count} ${noun}${count === 1 ? '' : 's'}`;
}

/** A large count with thousands separators. */
export function grouped(count: number): string {
  return Math.round(count).toLocaleString('en-GB');
}

/** "1,200 nodes". */
export function countOf(count: number, noun: string): string {
  return `${grouped(count)} ${noun}${count === 1 ? '' : 's'}`;
}
