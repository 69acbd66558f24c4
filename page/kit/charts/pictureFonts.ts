/**
 * A style element with the page's own fonts that the texts of a drawing need. A drawing that becomes a picture sees
 * only the fonts of the machine.
 */
export async function fontsOf(svg: string): Promise<string> {
  const faces = pageFaces().filter((face) => svg.includes(familyOf(face)) && isNeeded(face, svg));
  const rules = await Promise.all(faces.map(withFile));
  return rules.some(Boolean) ? `<style>${rules.join('')}</style>` : '';
}

function pageFaces(): CSSFontFaceRule[] {
  return [...document.styleSheets]
    .flatMap(({ cssRules }) => [...cssRules])
    .filter((rule) => rule instanceof CSSFontFaceRule);
}

const familyOf = ({ style }: CSSFontFaceRule) =>
  style.getPropertyValue('font-family').replaceAll(/^["']|["']$/g, '');

/** A face holds one range of characters, such as the Greek ones. */
function isNeeded({ style }: CSSFontFaceRule, text: string): boolean {
  const ranges = [
    ...style.getPropertyValue('unicode-range').matchAll(/U\+([0-9A-F]+)(?:-([0-9A-F]+))?/gi),
  ].map(([, from, to = from]) => `\\u{${from}}-\\u{${to}}`);
  return !ranges.length || new RegExp(`[${ranges.join('')}]`, 'u').test(text);
}

const files = new Map<string, Promise<string>>();

/** The rule with its file inside; nothing when that cannot be read. */
async function withFile({ cssText, parentStyleSheet }: CSSFontFaceRule): Promise<string> {
  const [whole, address] = /url\("?([^")]+)"?\)/.exec(cssText) ?? [];
  if (!whole) return '';
  const url = new URL(address, parentStyleSheet?.href ?? document.baseURI).href;
  if (!files.has(url)) files.set(url, dataAddress(url));
  try {
    return cssText.replace(whole, `url(${await files.get(url)})`);
  } catch {
    files.delete(url);
    return '';
  }
}

async function dataAddress(url: string): Promise<string> {
  const blob = await (await fetch(url)).blob();
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });
}
