/** The label as expressions write it. */
export function quoteState(label: string): string {
  return `"${label.replace(/["\\]/g, '\\$&')}"`;
}

/** The label that a text names when it is one quoted string. */
export function unquoteState(text: string): string | undefined {
  return /^"((?:\\.|[^"\\])*)"$/s.exec(text.trim())?.[1].replace(/\\(["\\])/g, '$1');
}
