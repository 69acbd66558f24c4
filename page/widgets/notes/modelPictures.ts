import { calculationEnded, refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { nextImageId } from '../../model/networkEdits/notesAndPictures';
import { useModelStore } from '../../model/store/modelStore';

/** A picture kept as text, and how wide it is drawn. */
interface ShrunkPicture {
  src: string;
  width: number;
}

/** The longest side of a picture that is put into a model. */
const IMAGE_MAX_SIDE = 1000;

/** The most bytes of a picture among the model's pictures. */
export const IMAGE_CAP_BYTES = 300_000;

export const IMAGE_CAP_WORDS = `Pictures are stored inside the model file, shrunk to at most ${IMAGE_MAX_SIDE.toLocaleString('en-GB')} px on the longest side and ${IMAGE_CAP_BYTES / 1000} KB.`;

const PICTURE_TYPES = 'image/png,image/jpeg,image/gif,image/webp,image/svg+xml';
const USUAL_WIDTH = 320;
const CLIPBOARD_SIDE = 4096;
const CLIPBOARD_SCALE = 2;

interface ShrinkOptions {
  maxSide?: number;
  /** The picture is drawn at its own width divided by this. */
  displayScale?: number;
}

async function downscalePicture(
  file: Blob,
  { maxSide = IMAGE_MAX_SIDE, displayScale }: ShrinkOptions = {},
): Promise<ShrunkPicture> {
  const source = await dataUriOf(file);
  const image = await decodedImage(source);
  const [width, height] = [image.naturalWidth || USUAL_WIDTH, image.naturalHeight || USUAL_WIDTH];
  const factor = Math.min(1, maxSide / Math.max(width, height));
  const [drawnWidth, drawnHeight] = [width, height].map((side) => Math.max(1, Math.round(side * factor)));
  const shown = displayScale
    ? Math.max(1, Math.round(width / displayScale))
    : Math.min(USUAL_WIDTH, drawnWidth);
  // Vector drawings and animations stay as they are.
  if (factor === 1 && /svg|gif/.test(file.type)) return { src: source, width: shown };

  const format = /png|gif|svg/.test(file.type) ? 'image/png' : 'image/jpeg';
  const src = drawnAs(image, drawnWidth, drawnHeight, format, 0.85) ?? source;
  return { src, width: shown };
}

/** The picture in another size and format; undefined where nothing can be drawn. */
function drawnAs(
  image: HTMLImageElement,
  width: number,
  height: number,
  format: 'image/png' | 'image/jpeg',
  quality: number,
): string | undefined {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d');
  if (!context) return undefined;
  if (format === 'image/jpeg') {
    // It knows no transparency, and what is clear would turn black.
    context.fillStyle = '#fff';
    context.fillRect(0, 0, width, height);
  }
  context.drawImage(image, 0, 0, width, height);
  return canvas.toDataURL(format, quality);
}

/** The decoded size of a base64 data address. */
export function dataUriBytes(uri: string): number {
  const payload = uri.slice(uri.indexOf(',') + 1);
  const padding = /={0,2}$/.exec(payload)![0].length;
  return Math.floor((payload.length * 3) / 4) - padding;
}

/** Scale and JPEG quality of each try. */
const REENCODE_LADDER = [
  [1, 0.8],
  [1, 0.65],
  [0.8, 0.7],
  [0.65, 0.65],
  [0.5, 0.6],
] as const;

type Reencode = (scale: number, quality: number) => string | Promise<string>;

/** The picture, encoded anew where it is too large; null when it stays so. An empty text counts as a failed try. */
export async function capImageDataUri(
  uri: string,
  reencode: Reencode,
  cap = IMAGE_CAP_BYTES,
): Promise<string | null> {
  if (dataUriBytes(uri) <= cap) return uri;
  for (const [scale, quality] of REENCODE_LADDER) {
    const smaller = await reencode(scale, quality);
    if (smaller && dataUriBytes(smaller) <= cap) return smaller;
  }
  return null;
}

function capPictureForModel(uri: string): Promise<string | null> {
  return capImageDataUri(uri, async (scale, quality) => {
    try {
      const image = await decodedImage(uri);
      const [width, height] = [image.naturalWidth, image.naturalHeight].map((side) =>
        Math.max(1, Math.round((side || 1) * scale)),
      );
      return drawnAs(image, width, height, 'image/jpeg', quality) ?? '';
    } catch {
      return '';
    }
  });
}

/** Lets the user choose a picture; null when none is chosen or it can't be read. */
export async function pickPictureFile(): Promise<ShrunkPicture | null> {
  const file = await choosePictureFile();
  try {
    return file && (await downscalePicture(file));
  } catch (error) {
    console.error('[image annotation] could not process image', error);
    return null;
  }
}

async function pickPictureSource(): Promise<string | null> {
  return (await pickPictureFile())?.src ?? null;
}

function choosePictureFile(): Promise<File | null> {
  return new Promise((resolve) => {
    const input = document.createElement('input');
    input.type = 'file';
    input.accept = PICTURE_TYPES;
    input.onchange = () => resolve(input.files?.[0] ?? null);
    input.oncancel = () => resolve(null);
    input.click();
  });
}

/** Puts the picture among those of the open model and answers its id. */
function addModelImage(uri: string): string {
  const { model, putModelImage } = useModelStore.getState();
  const id = nextImageId(model);
  putModelImage(id, uri);
  return id;
}

/** Puts a pasted or dropped picture into the open model; null when it can't be. */
export async function storeNotePicture(file: Blob): Promise<string | null> {
  if (refusedWhileCalculating()) return null;
  try {
    return await storeCapped((await downscalePicture(file)).src);
  } catch (error) {
    console.error('[note image] could not read the picture', error);
  }
  return null;
}

/** Lets the user choose a picture for the open model; null when none has come into it. */
export async function storeChosenPicture(): Promise<string | null> {
  if (refusedWhileCalculating()) return null;
  const source = await pickPictureSource();
  return source && storeCapped(source);
}

async function storeCapped(source: string): Promise<string | null> {
  const uri = await capPictureForModel(source);
  if (!uri) {
    notifyPictureTooLarge();
    return null;
  }
  // One may have begun meanwhile, and the model would not take the picture.
  await calculationEnded();
  return addModelImage(uri);
}

function notifyPictureTooLarge() {
  useModelStore
    .getState()
    .showNotice('Picture not added', `It is too large even when shrunk. ${IMAGE_CAP_WORDS}`);
}

/** How a Markdown text shows a picture of the model. */
export function imageMarkdown(id: string, caption = ''): string {
  return `![${caption.replace(/[[\]]/g, '')}](image:${id})`;
}

/** Those of the pictures that the text shows. */
export function referencedImages(text: string, images: Record<string, string> = {}): Record<string, string> {
  return referencedEntries(text, 'image', images);
}

/** The entries that a Markdown text refers to as "](<scheme>:<name>)". */
export function referencedEntries<Entry>(
  text: string,
  scheme: 'image' | 'structure',
  entries: Record<string, Entry>,
): Record<string, Entry> {
  const names = [...text.matchAll(new RegExp(`\\]\\(${scheme}:([\\w-]+)\\)`, 'g'))].map(([, name]) => name);
  return Object.fromEntries(Object.entries(entries).filter(([name]) => names.includes(name)));
}

/** The picture on the system's clipboard; null when there is none, or it may not be read. */
export async function readClipboardPicture(): Promise<ShrunkPicture | null> {
  const items = (await navigator.clipboard?.read?.().catch(() => null)) ?? [];
  for (const item of items) {
    const type = item.types.find((each) => each.startsWith('image/'));
    if (!type) continue;
    try {
      const options = { maxSide: CLIPBOARD_SIDE, displayScale: CLIPBOARD_SCALE };
      return await downscalePicture(await item.getType(type), options);
    } catch (error) {
      console.error('[image annotation] clipboard image failed', error);
    }
  }
  return null;
}

function dataUriOf(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}

async function decodedImage(source: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.src = source;
  await image.decode().catch(() => {
    throw new Error('decode failed');
  });
  return image;
}
