/** A drive ("C:\"), a share ("\\server") or the root ("/"). */
export function isAbsolutePath(path: string): boolean {
  return path.startsWith('/') || isWindowsPath(path);
}

/** The path as seen from the model file's folder; the path itself where there is no way from one to the other. */
export function relativePathFrom(modelPath: string, path: string): string {
  if (!isAbsolutePath(modelPath) || !isAbsolutePath(path)) return path;
  const windows = isWindowsPath(modelPath) || isWindowsPath(path);
  const same = (a: string, b: string | undefined) =>
    a === b || (windows && a.toLowerCase() === b?.toLowerCase());
  const folder = partsOf(modelPath).slice(0, -1);
  const target = partsOf(path);
  if (windows && (!folder.length || !same(folder[0], target[0]))) return path;
  const apart = folder.findIndex((part, i) => !same(part, target[i]));
  const shared = apart < 0 ? folder.length : apart;
  if (!shared) return path;
  const way = [...folder.slice(shared).map(() => '..'), ...target.slice(shared)];
  return way.join(windows ? '\\' : '/') || '.';
}

/** Where a path told from the model file's folder leads. */
export function resolveRelativePath(modelPath: string, path: string): string {
  if (isAbsolutePath(path) || !isAbsolutePath(modelPath)) return path;
  const parts = partsOf(modelPath).slice(0, -1);
  for (const part of partsOf(path)) {
    if (part === '..') parts.pop();
    else if (part !== '.') parts.push(part);
  }
  const start = modelPath.startsWith('\\\\') ? '\\\\' : modelPath.startsWith('/') ? '/' : '';
  return start + parts.join(modelPath.includes('\\') ? '\\' : '/');
}

function isWindowsPath(path: string) {
  return /^([A-Za-z]:[\\/]|\\\\)/.test(path);
}

function partsOf(path: string) {
  return path.split(/[\\/]+/).filter((part) => part !== '');
}
