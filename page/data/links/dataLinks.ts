import type { DataFileInfo } from '../../../common/bridge/bridgeTypes';
import type { DataLink } from '../../../common/document/documentTypes';
import { isAbsolutePath, resolveRelativePath } from '../../model/document/relativePath';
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

export function fileBaseName(path: string): string {
  return path.split(/[/\\]/).at(-1)!;
}
