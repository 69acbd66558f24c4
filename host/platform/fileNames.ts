import { FOREIGN_MODEL_EXTENSIONS } from '../../common/files/modelFormats';
import type { FileFilter } from './index';

/** "Report.final" has none of these: what stands behind the dot belongs to the name. */
const KNOWN_EXTENSIONS = [
  ...[
    'cmpx',
    'json',
    'ast',
    'cmp',
    'xml',
    'csv',
    'tsv',
    'txt',
    'md',
    'parquet',
    'qups',
    'zip',
    'gz',
    'png',
    'svg',
  ],
  ...FOREIGN_MODEL_EXTENSIONS,
];

export function fitsFilter(name: string, { extensions }: Pick<FileFilter, 'extensions'>) {
  const lower = name.toLowerCase();
  return extensions.some((extension) => extension === '*' || lower.endsWith(`.${extension.toLowerCase()}`));
}

/** The name with the filter's first extension, unless it has one of its own. */
export function withExtension(name: string, filter: FileFilter | undefined) {
  const extension = filter?.extensions[0];
  if (!extension || extension === '*' || fitsFilter(name, filter)) return name;
  if (fitsFilter(name, { extensions: KNOWN_EXTENSIONS })) return name;
  return `${name.replace(/\.+$/, '')}.${extension}`;
}

/** The name after another filter was chosen: an extension of the old filter gives way to one of the new. */
export function forFilter(name: string, old: FileFilter, chosen: FileFilter) {
  const extension = chosen.extensions[0];
  const fits = old.extensions.find((each) => name.toLowerCase().endsWith(`.${each.toLowerCase()}`));
  if (!fits || !extension || extension === '*' || fitsFilter(name, chosen)) return name;
  return `${name.slice(0, -fits.length)}${extension}`;
}
