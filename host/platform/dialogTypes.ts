import type { FileFilter, MessageBoxOptions } from './index';

/** A message box as the window draws it. The answer is the position of the button pressed. */
export type MessageQuestion = Required<Omit<MessageBoxOptions, 'detail'>> & { detail?: string };

/** A file dialog as the window draws it. The answer is a path, or null. */
export interface FileQuestion {
  kind: 'open' | 'save' | 'folder';
  title: string;
  buttonLabel: string;
  /** Empty when a folder is chosen. */
  filters: FileFilter[];
  places: Place[];
  start: FolderListing;
  /** The name first offered. */
  name: string;
}

/** A folder that the dialog offers at its side. */
export interface Place {
  name: string;
  path: string;
  icon: 'home' | 'document' | 'desktop' | 'download' | 'drive';
}

export interface FolderListing {
  path: string;
  /** The folders above it, from the top, itself included. */
  trail: { name: string; path: string }[];
  entries: FolderEntry[];
}

export interface FolderEntry {
  name: string;
  folder: boolean;
  size: number;
  /** In milliseconds since 1970. */
  modified: number;
}

/** What a typed name or path leads to. */
export interface FoundPath {
  path: string;
  kind: 'file' | 'folder' | 'missing';
}
