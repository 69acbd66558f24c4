/**
 * A text as the name of a file or folder on every platform: ASCII letters, digits, "_", ".", "-" and blanks
 * stay, each run of anything else becomes one "_". May be empty or dots alone; the caller decides what then.
 */
export function safeFolderName(text: string): string {
  return text.replace(/[^A-Za-z0-9_.\- ]+/g, '_').trim();
}
