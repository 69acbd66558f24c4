/** The file's name. Only Windows takes a backslash for the end of a folder's name. */
export function fileNameOf(path: string): string {
  return path.split(/^([A-Za-z]:|\\\\)/.test(path) ? /[\\/]/ : '/').at(-1) || path;
}

/** Whether two paths name one file, however their slashes were written. */
export function sameModelFile(a: string, b: string, windows: boolean): boolean {
  const plain = (path: string) => {
    const slashed = path
      .trim()
      .replace(/[\\/]+/g, '/')
      .replace(/\/$/, '');
    return windows ? slashed.toLowerCase() : slashed;
  };
  return plain(a) === plain(b);
}
