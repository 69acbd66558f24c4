import interFaces from '@fontsource-variable/inter/wght.css?inline';
import monoFaces from '@fontsource-variable/jetbrains-mono/wght.css?inline';

/** The faces that the page is measured in, and what stands in for each where the machine lacks it. */
const STAND_INS = [
  { family: 'Segoe UI', faces: interFaces, shipped: 'Inter Variable', sizeAdjust: '95%' },
  { family: 'Consolas', faces: monoFaces, shipped: 'JetBrains Mono Variable', sizeAdjust: '91.7%' },
];

/**
 * Supplies the missing faces under their own names, with the letters of the start screen. Wait for it before drawing:
 * label widths are measured once and kept.
 */
export async function supplyPageFonts() {
  const missing = STAND_INS.filter(({ family }) => !hasFont(family));
  if (!missing.length) return;
  const style = document.createElement('style');
  style.textContent = missing.map(renamedFaces).join('\n');
  document.head.append(style);
  await lettersLoaded('a');
}

/** Names in a model may have Greek or Cyrillic letters, each in a file of its own. Wait for it before drawing them. */
export const allLettersLoaded = () => lettersLoaded(' ');

/** The files that hold the text; a blank is in each of them. */
function lettersLoaded(text: string): Promise<unknown> {
  return Promise.allSettled(STAND_INS.map(({ family }) => document.fonts.load(`12px "${family}"`, text)));
}

function renamedFaces({ family, faces, shipped, sizeAdjust }: (typeof STAND_INS)[number]) {
  return faces
    .replaceAll(/font-family:\s*(['"]?)([^;'"]+)\1/g, (rule, _quote, name) =>
      name === shipped ? `font-family: "${family}"; size-adjust: ${sizeAdjust}` : rule,
    )
    .replaceAll(/font-display:\s*swap/g, 'font-display: block');
}

/** A missing family is drawn in the one named after it, so the widths then change with that one. */
function hasFont(family: string) {
  const context = document.createElement('canvas').getContext('2d');
  if (!context) return true;
  const widthBefore = (fallback: string) => {
    context.font = `40px "${family}", ${fallback}`;
    return context.measureText('Width of illustrated words').width;
  };
  return widthBefore('monospace') === widthBefore('serif');
}
