/*
 * Turns a chart on the page into SVG text that stands alone, and such text into a PNG. Serializing
 * settles style variables, the namespace and the font while the element is still in the page to be
 * asked. Rasterizing needs only text: it finds a size, puts the fonts inside, loads the result as
 * an image and paints it on a canvas.
 */
import { fontsOf } from './pictureFonts';
import { resolveCssVariables } from './svgText';

/** Pixels of a picture for each pixel of the drawing. */
const PNG_EXPORT_SCALE = 2;

/** The drawing as a picture file of its own, with the fonts and colours that it has on the page. */
export function serializeChartSvg(svg: Element): string {
  let text = resolveCssVariables(new XMLSerializer().serializeToString(svg), svg);
  if (!/<svg[^>]*\sxmlns\s*=/.test(text)) text = withAttributes(text, 'xmlns="http://www.w3.org/2000/svg"');
  if (/<svg[^>]*\sfont-family\s*=/.test(text)) return text;
  const { fontFamily, fontSize } = getComputedStyle(svg);
  // Double quotes around a family name would end the attribute early.
  const family = fontFamily.replaceAll('"', "'") || 'sans-serif';
  return withAttributes(text, `font-family="${family}" font-size="${fontSize || '12px'}"`);
}

function withAttributes(svg: string, attributes: string) {
  // A function as replacement keeps a "$" in the attributes literal; only the first svg tag
  // changes.
  return svg.replace(/<svg(?=[\s>])/, () => `<svg ${attributes}`);
}

export async function svgToPngBlob(svg: string, scale = PNG_EXPORT_SCALE): Promise<Blob> {
  const { width, height } = svgSize(svg);
  const fonts = await fontsOf(svg);
  // Old sizes go first, since a repeated attribute is an XML error and the image would not load.
  // The space in the pattern spares stroke-width.
  const sized = svg.replace(
    /<svg\b[^>]*>/,
    (tag) =>
      withAttributes(tag.replace(/\s(width|height)="[^"]*"/g, ''), `width="${width}" height="${height}"`) +
      fonts,
  );
  const address = URL.createObjectURL(new Blob([sized], { type: 'image/svg+xml' }));
  try {
    const image = await loadImage(address);
    const canvas = document.createElement('canvas');
    // A canvas without area yields no blob, so each side has at least one pixel.
    canvas.width = Math.max(1, Math.round(width * scale));
    canvas.height = Math.max(1, Math.round(height * scale));
    const context = canvas.getContext('2d');
    if (!context) throw new Error('no 2d context');
    context.drawImage(image, 0, 0, canvas.width, canvas.height);
    return await new Promise((resolve, reject) =>
      canvas.toBlob((blob) => (blob ? resolve(blob) : reject(new Error('toBlob failed'))), 'image/png'),
    );
  } finally {
    URL.revokeObjectURL(address);
  }
}

function loadImage(address: string) {
  return new Promise<HTMLImageElement>((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error('svg image load failed'));
    image.src = address;
  });
}

/** From the view box, else from the attributes, else a common size. */
export function svgSize(svg: string): { width: number; height: number } {
  // "0 0 640 360" gives 640 by 360. Anything but four finite numbers parted by single spaces falls
  // through to the attributes.
  const box = /viewBox="([^"]+)"/.exec(svg)?.[1].trim().split(' ').map(Number);
  if (box?.length === 4 && box.every(Number.isFinite)) return { width: box[2], height: box[3] };
  // "12.5px" is read as 12.5, while "50%" does not match and gives the usual size.
  const size = (name: string, usual: number) =>
    Number(new RegExp(`\\s${name}="(\\d+(?:\\.\\d+)?)(?:px)?"`).exec(svg)?.[1] ?? usual);
  return { width: size('width', 800), height: size('height', 600) };
}
