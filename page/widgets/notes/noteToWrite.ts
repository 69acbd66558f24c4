import type { Annotation, Position } from '../../../common/document/documentTypes';
import { newUuid } from '../../../common/document/ids';

let wanted: string | undefined;

/** A new text note, which opens for writing as soon as it stands there: else what is typed next would be shortcuts. */
export function noteToWrite(position: Position): Annotation {
  wanted = `note-${newUuid()}`;
  return { id: wanted, position, text: '' };
}

export function opensForWriting(id: string): boolean {
  return id === wanted;
}

/** It is open: it does not open by itself again. */
export function noteOpened() {
  wanted = undefined;
}
