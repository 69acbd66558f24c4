import type { DataFileInfo } from '../../../common/bridge/bridgeTypes';
import type { DataLink } from '../../../common/document/documentTypes';
import { isAbsolutePath, resolveRelativePath } from '../../model/document/relativePath';
import { readStored } from '../../model/storage/storedLists';
import { useModelStore } from '../../model/store/modelStore';

/** Only the desktop application reads files by their path. */
export function canLinkDataFiles(): boolean {
  return typeof window !== 'undefined' && !!window.desktop?.readDataFile;
}

/** Where the open model is saved, when that is a file of the desktop. */
export function modelSavePath(): string | undefined {
  const { saveTarget } = useModelStore.getState();
  return saveTarget?.kind === 'desktop' ? saveTarget.path : undefined;
}

/** A link holds one table, and so never an archive. */
export function linkFormat(format: string | undefined): string {
  return !format || format === 'zip' || format === 'qups' ? 'csv' : format;
}

export function newDataLink(
  { path, format, size = 0, modified = 0, hash = '' }: DataFileInfo,
  modelPath: string | undefined,
): DataLink {
  noteAskedFor(path);
  return {
    absPath: path,
    format: linkFormat(format),
    fingerprint: { size, modified, hash },
    // Saving the model makes it relative to the model's file.
    ...(!modelPath && { path }),
  };
}

/** The places where the file may be, the likeliest first. */
export function linkCandidatePaths({ path, absPath }: DataLink, modelPath: string | undefined): string[] {
  const told = path && (isAbsolutePath(path) ? path : modelPath && resolveRelativePath(modelPath, path));
  return [...new Set([told, absPath].filter((each): each is string => !!each))];
}

const SERVER_KEY = 'zorvik.dataServer/';
const askedFor = new Set<string>();

/** The other computer that a network path names. */
const serverOf = (path = '') => /^[\\/]{2}([^\\/]+)/.exec(path)?.[1].toLowerCase();

/**
 * Whether the file may be read. Windows signs in to the computer that a path names, and the path may come from somebody
 * else's model: so the user must have asked for a file there, or for the model itself.
 */
export function isKnownPlace(path: string): boolean {
  const server = serverOf(path);
  if (!server || server === serverOf(modelSavePath()) || askedFor.has(server)) return true;
  return readStored(SERVER_KEY + server) === true;
}

/** Notes that the user has asked for the file, also for the next time. */
export function noteAskedFor(path: string): void {
  const server = serverOf(path);
  if (!server) return;
  askedFor.add(server);
  try {
    localStorage.setItem(SERVER_KEY + server, 'true');
  } catch {
    // Then it holds until the page closes.
  }
}

export function fileBaseName(path: string): string {
  return path.split(/[/\\]/).at(-1)!;
}
