import type { Model } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { changePlaces } from '../document/changePlaces';
import { nextImageId } from '../networkEdits/notesAndPictures';

/** Picture id → its source. */
type Pictures = Record<string, string>;

/** Where the notes of networks, or of nodes, may show pictures of their model. */
const NOTES = ['*.description', '*.nodes.*.description', '*.annotations.*.text'];

/** Those of the pictures that the notes of the networks or nodes show. */
export function picturesShownBy(items: readonly object[], images: Pictures = {}): Pictures {
  const shown: Pictures = {};
  withPictureIds(items, (id) => {
    const picture = entryOf(images, id);
    // Copies come from the clipboard, which may hold anything.
    if (typeof picture === 'string') shown[id] = picture;
    return id;
  });
  return shown;
}

/**
 * Networks or nodes of another model as this one can take them, and the pictures with them: what has the same id here
 * may be another picture.
 */
export function withNeededPictures<T extends object>(
  { images = {} }: Pick<Model, 'images'>,
  items: T[],
  copied: Pictures = {},
): { items: T[]; images: Pictures | undefined } {
  let known = images;
  const newIds = new Map<string, string>();
  for (const [id, picture] of Object.entries(picturesShownBy(items, copied))) {
    const present = entryOf(known, id);
    const newId = present === undefined || present === picture ? id : nextImageId({ images: known });
    if (present !== picture) known = { ...known, [newId]: picture };
    newIds.set(id, newId);
  }
  return {
    items: withPictureIds(items, (id) => newIds.get(id) ?? id),
    images: known === images ? undefined : known,
  };
}

function withPictureIds<T>(items: T, newId: (id: string) => string): T {
  return changePlaces(items, NOTES, (text) =>
    typeof text === 'string'
      ? text.replace(/\bimage:([\w-]+)/g, (_, id: string) => `image:${newId(id)}`)
      : text,
  );
}
