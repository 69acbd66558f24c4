/** A picture kept as text, and how wide it is drawn. */
export interface ShrunkPicture {
  src: string;
  width: number;
}

/** The longest side of a picture that is put into a model. */
export const IMAGE_MAX_SIDE = 1000;

const USUAL_WIDTH = 320;
const CLIPBOARD_SIDE = 4096;
const CLIPBOARD_SCALE = 2;

interface ShrinkOptions {
  maxSide?: number;
  /** The picture is drawn at its own width divided by this. */
  displayScale?: number;
}

export async function downscalePicture(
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

  const canvas = document.createElement('canvas');
  canvas.width = drawnWidth;
  canvas.height = drawnHeight;
  const context = canvas.getContext('2d');
  if (!context) return { src: source, width: shown };
  context.drawImage(image, 0, 0, drawnWidth, drawnHeight);
  const keepsClear = /png|gif|svg/.test(file.type);
  const src = keepsClear ? canvas.toDataURL('image/png') : canvas.toDataURL('image/jpeg', 0.85);
  return { src, width: shown };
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
