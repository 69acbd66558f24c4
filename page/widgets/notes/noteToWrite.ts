import type { Annotation, Position } from '../../../common/document/documentTypes';
import { newUuid } from '../../../common/document/ids';

let wanted: string | undefined;

/** A new text note, which opens for writing as soon as it stands there: else what is typed next would be shortcuts. */
export function noteToWrite(position: Position): Annotation {
  wanted = `note-${newUuid()}`;
  return { id: wanted, position, text: '' };
}

/** Whether the note is to open; only once. */
export function opensForWriting(id: string): boolean {
  if (id !== wanted) return false;
  wanted = undefined;
  return true;
}
