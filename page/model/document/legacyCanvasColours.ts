import type { Model } from '../../../common/document/documentTypes';

const WHITE = '255,255,255';

/** Gives nodes of converted older files the colour that their canvas had, in place. Answers how many got one. */
export function legacyCanvasColours(model: Model): number {
  const lines = (model.graphics?.canvasData ?? []).flatMap((text) => text.split(/\r?\n/));
  let coloured = 0;
  for (const line of lines) {
    const found = line.includes('CanvassLabel') && colourInLine(line.split('~'));
    const node = found && model.networks[found.network]?.nodes[found.node];
    if (!node || node.graphics?.appearance?.backgroundColor) continue;
    const appearance = { ...node.graphics?.appearance, backgroundColor: found.color };
    node.graphics = { ...node.graphics, appearance };
    coloured++;
  }
  return coloured;
}

/** The label's red, green and blue stand before the field that names its network and node by their positions. */
function colourInLine(fields: string[]) {
  const at = fields.findIndex((field) => /ExtendedBN=\d/.test(field) && /EN=\d/.test(field));
  if (at < 3) return undefined;
  const parts = fields.slice(at - 3, at).map((part) => part.trim());
  if (parts.join() === WHITE || !parts.every((part) => /^\d{1,3}$/.test(part) && Number(part) <= 255))
    return undefined;
  const positionAfter = (mark: RegExp) => Number(mark.exec(fields[at])![1]);
  return {
    network: positionAfter(/ExtendedBN=(\d+)/),
    node: positionAfter(/EN=(\d+)/),
    color: `#${parts.map((part) => Number(part).toString(16).padStart(2, '0')).join('')}`,
  };
}
