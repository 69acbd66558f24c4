/**
 * A text as the name of a file or folder on every platform: ASCII letters, digits, "_", ".", "-" and blanks
 * stay, each run of anything else becomes one "_". May be empty or dots alone; the caller decides what then.
 */
export function safeFolderName(text: string): string {
  const name = withoutTail(text.replace(/[^A-Za-z0-9_.\- ]+/g, '_').trim());
  return isDeviceName(name) ? `${name}_` : name;
}

/**
 * A name or a path without dots and blanks at its end, which Windows leaves out: what has them all the same cannot be
 * opened in Explorer.
 */
export const withoutTail = (path: string) => path.replace(/(?<=[^\\/. ])[. ]+$/, '');

/** Names that Windows keeps for its devices, whatever ending follows. */
export const isDeviceName = (name: string) => /^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\.|$)/i.test(name);
