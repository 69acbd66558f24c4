/** The piece as it is put between two texts: a blank keeps it from joining a word or number beside it. */
export function setApart(before: string, piece: string, after: string): string {
  const left = /[\w.]$/.test(before) && /^[\w.]/.test(piece) ? ' ' : '';
  const right = /[\w.]$/.test(piece) && /^[\w.]/.test(after) ? ' ' : '';
  return left + piece + right;
}
