/** Quoted texts, which stay as they are, or single identifiers. */
const QUOTED_OR_WORD = /"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|\w+/gs;

/** The expression with whole identifiers renamed, all in one pass: x to y and y to x swaps the two. */
export function renameIdentifiers(expression: string, renames: ReadonlyMap<string, string>): string {
  if (!renames.size) return expression;
  return expression.replace(QUOTED_OR_WORD, (piece) => renames.get(piece) ?? piece);
}
