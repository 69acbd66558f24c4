import type { Command } from './command';
import { fileRows } from './rows/fileRows';

/** Every command in its order, as things stand now. */
export function useCommands(): Command[] {
  return fileRows();
}
