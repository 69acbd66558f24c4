import { canvasToPng } from './canvasToSvg';

/** A picture that may still be in the making. */
type Picture = string | null | Promise<string | null>;

/** Puts the text on the system's clipboard, with the picture where the platform takes both. */
export async function copyPictureToClipboard(text: string, svg?: Picture): Promise<void> {
  const plain = new Blob([text], { type: 'text/plain' });
  if (svg && (await copyItem({ 'text/plain': plain, 'image/png': pngOf(svg) }))) return;
  // Without the system's clipboard the store's own still holds what was copied.
  await navigator.clipboard?.writeText(text).catch(() => {});
}

/** False when there is nothing to copy, or the platform takes no pictures. */
export async function copyPngToClipboard(svg: Picture): Promise<boolean> {
  return !!svg && copyItem({ 'image/png': pngOf(svg) });
}

async function pngOf(svg: Picture) {
  const text = await svg;
  if (!text) throw new Error('There is nothing to draw.');
  return canvasToPng(text);
}

/** The write starts at once, while the user's key or click still allows it; the picture may follow. */
async function copyItem(parts: Record<string, Blob | Promise<Blob>>): Promise<boolean> {
  try {
    // A part that fails ends the write, which says so.
    for (const part of Object.values(parts)) Promise.resolve(part).catch(() => {});
    await navigator.clipboard.write([new ClipboardItem(parts)]);
    return true;
  } catch {
    return false;
  }
}
