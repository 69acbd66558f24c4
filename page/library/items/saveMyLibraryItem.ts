import type { UserLibraryFiles, UserLibrarySaved } from '../../../common/bridge/bridgeTypes';
import { safeFolderName, withoutTail } from '../../../common/files/folderNames';
import type { ModelDiagram } from '../../widgets/notes/structurePictures';
import type { LibraryIndexEntry, LibraryItem } from './libraryItem';
import { listMyLibraryItems, myLibraryBridge } from './myLibraryItems';

/** What the user says of an item. */
export interface UserItemDraft {
  title: string;
  summary: string;
  /** Markdown. */
  description: string;
  tags: string[];
  domain: string[];
  /** Absent: the item's model stays. */
  modelText?: string;
  diagram?: ModelDiagram;
  /** Pictures as data addresses. */
  addImages: string[];
  /** File names. */
  removeImages: string[];
  storyImages?: Record<string, string>;
  structures?: Record<string, ModelDiagram>;
}

/** Writes an item of My Library, a new one when `slug` is null; answers the name of its folder. */
export async function saveMyLibraryItem(
  slug: string | null,
  draft: UserItemDraft,
  existing?: LibraryIndexEntry,
): Promise<string> {
  const library = myLibraryBridge();
  if (!library)
    throw new Error('My Library needs the desktop app: it keeps your items in a folder on this computer.');
  const save = (name: string, create?: true) =>
    library.saveItem(name, itemFiles(name, draft, existing), draft.removeImages, create);
  if (slug !== null) {
    requireSaved(await save(slug));
    return slug;
  }
  // Folders that hold no readable item are not listed, but their names are taken too.
  const taken = (await listMyLibraryItems()).map(({ path }) => path);
  for (;;) {
    const name = myLibrarySlug(draft.title, taken);
    const saved = await save(name, true);
    if (saved.ok || !saved.exists) {
      requireSaved(saved);
      return name;
    }
    taken.push(name);
  }
}

function requireSaved(saved: UserLibrarySaved) {
  if (!saved.ok) throw new Error(saved.message || 'My Library could not save the item.');
}

/** The title as the name of a folder that is not taken. */
export function myLibrarySlug(title: string, taken: string[]): string {
  const base = withoutTail(safeFolderName(title.trim()).replace(/\s+/g, ' ').slice(0, 60)) || 'Item';
  let slug = base;
  for (let n = 2; taken.includes(slug); n++) slug = safeFolderName(`${base} (${n})`);
  return slug;
}

function itemFiles(slug: string, draft: UserItemDraft, existing?: LibraryIndexEntry): UserLibraryFiles {
  const { files, images } = pictureFiles(draft, existing?.images);
  const { modelText } = draft;
  return {
    ...files,
    ...(modelText !== undefined && { 'model.cmpx': { text: modelText } }),
    'item.json': { text: JSON.stringify(itemRecord(slug, draft, images, existing), null, 2) },
    'story.md': { text: draft.description },
  };
}

/** A new picture never takes the name of one that this save removes. */
function pictureFiles({ addImages, removeImages }: UserItemDraft, before: string[] = []) {
  const images = before.filter((name) => !removeImages.includes(name));
  const files: UserLibraryFiles = {};
  let last = Math.max(0, ...before.map((name) => Number(/image-(\d+)/.exec(name)?.[1] ?? 0)));
  for (const picture of addImages.map(parseDataUri)) {
    if (!picture) continue;
    const name = `image-${++last}.${PICTURE_EXTENSIONS[picture.mime] ?? 'png'}`;
    files[name] = { base64: picture.base64 };
    images.push(name);
  }
  return { files, images };
}

function itemRecord(
  slug: string,
  draft: UserItemDraft,
  images: string[],
  existing?: LibraryIndexEntry,
): LibraryItem {
  const now = new Date().toISOString();
  return {
    id: `user/${slug}`,
    shelf: 'user',
    title: draft.title.trim() || slug,
    summary: draft.summary.trim(),
    facets: { domain: draft.domain },
    tags: draft.tags,
    files: { model: 'model.cmpx', story: 'story.md' },
    images,
    diagram: draft.diagram ?? existing?.diagram,
    storyImages: filled(draft.storyImages ?? existing?.storyImages),
    structures: filled(draft.structures ?? existing?.structures),
    modified: now,
    created: existing?.created ?? now,
  };
}

const filled = <Entries extends object>(entries?: Entries) =>
  entries && Object.keys(entries).length ? entries : undefined;

const PICTURE_EXTENSIONS: Record<string, string> = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/webp': 'webp',
  'image/gif': 'gif',
  'image/svg+xml': 'svg',
};

/** The parts of a base64 data address; null for any other text. */
function parseDataUri(uri: string): { mime: string; base64: string } | null {
  const parts = /^data:([^;,]+);base64,([\s\S]*)$/.exec(uri);
  return parts && { mime: parts[1], base64: parts[2] };
}

/** Removes the item's folder with everything in it. */
export async function deleteMyLibraryItem(slug: string): Promise<void> {
  const deleted = await myLibraryBridge()?.deleteItem(slug);
  if (deleted && !deleted.ok) throw new Error(deleted.message || 'The item could not be removed.');
}
