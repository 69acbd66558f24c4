import type { FileFilter } from './index';

export function fitsFilter(name: string, { extensions }: FileFilter) {
  const lower = name.toLowerCase();
  return extensions.some((extension) => extension === '*' || lower.endsWith(`.${extension.toLowerCase()}`));
}

/** The name with the filter's first extension, unless it has one of its own. */
export function withExtension(name: string, filter: FileFilter | undefined) {
  const extension = filter?.extensions[0];
  if (!extension || extension === '*' || /\.(?=\d*[a-z])[a-z\d]{1,10}$/i.test(name)) return name;
  return `${name.replace(/\.+$/, '')}.${extension}`;
}

/** The name after another filter was chosen: an extension of the old filter gives way to one of the new. */
export function forFilter(name: string, old: FileFilter, chosen: FileFilter) {
  const extension = chosen.extensions[0];
  const fits = old.extensions.find((each) => name.toLowerCase().endsWith(`.${each.toLowerCase()}`));
  if (!fits || !extension || extension === '*' || fitsFilter(name, chosen)) return name;
  return `${name.slice(0, -fits.length)}${extension}`;
}
