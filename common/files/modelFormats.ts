/** Network files of other software: Hugin, GeNIe, Netica, BIF and XMLBIF. They are opened, never written. */
export const FOREIGN_MODEL_EXTENSIONS: readonly string[] = [
  'net',
  'oobn',
  'xdsl',
  'dsl',
  'dne',
  'bif',
  'xmlbif',
];

/** The extension of a path or file name in lower case, looked at without a ".gz" behind it. */
export function fileExtensionOf(path: string): string {
  const name = path.split(/[\\/]/).at(-1)!.toLowerCase().replace(/\.gz$/, '');
  const dot = name.lastIndexOf('.');
  return dot > 0 ? name.slice(dot + 1) : '';
}

/** The name under which a model is saved that came from a file of another kind. */
export function cmpxNameFor(name: string): string {
  return `${name.replace(/\.gz$/i, '').replace(/(?<=.)\.[^.]*$/s, '')}.cmpx`;
}
