import { parseBound } from '../../../common/document/stateIntervals';
import { textWidth } from './textMeasure';

/** The font of measured chart text. */
export const CHART_FONT = "'Segoe UI', system-ui, -apple-system, sans-serif";

/** A quick guess of a label's width in pixels. */
export function labelWidthEstimate(text: string): number {
  return 6.3 * text.length + 8;
}

export function truncateText(text: string, most: number): string {
  return text.length <= most ? text : `${text.slice(0, most - 1)}…`;
}

/** A state as a short reading: the middle of a range, or the label with its numbers rounded. */
export function rangeLabelMidpoint(label: string): string {
  const named = /=\s*([^=]*?)\s*\)\s*$/.exec(label)?.[1];
  const text = (named ?? label).trim();
  const ends = text.split(' - ').map((end) => (end.trim() ? parseBound(end) : Number.NaN));
  if (ends.length === 2 && ends.every(Number.isFinite)) return roundBySize((ends[0] + ends[1]) / 2, 2);
  return text.replace(/-?\d+\.\d+/g, (number) => roundBySize(Number(number), 1));
}

function roundBySize(x: number, decimalsFromOne: number) {
  const size = Math.abs(x);
  return String(Number(x.toFixed(size >= 100 ? 0 : size >= 1 ? decimalsFromOne : 3)));
}

interface NamedEntry {
  name?: string;
  node: string;
  network?: string;
}

/** The names of nodes, with their network's where two nodes share a name. */
export function disambiguatedNames(
  entries: readonly NamedEntry[],
  networkName: (networkId: string) => string,
): string[] {
  const names = entries.map(({ name, node }) => name || node);
  const counts = new Map<string, number>();
  for (const name of names) counts.set(name, (counts.get(name) ?? 0) + 1);
  return entries.map(({ network }, i) =>
    counts.get(names[i])! > 1 && network ? `${names[i]} (${networkName(network)})` : names[i],
  );
}

export function stripErrorPrefix(message: string): string {
  return message.replace(/^Error:\s*/, '');
}

/** At most two lines; the second is cut where it doesn't fit. */
export function wrapTwoLines(text: string, width: number, font: string): string[] {
  if (!text) return [];
  if (textWidth(text, font) <= width) return [text];
  const words = text.split(/\s+/).filter(Boolean);
  let taken = 1;
  while (taken < words.length && textWidth(words.slice(0, taken + 1).join(' '), font) <= width) taken++;
  const first = words.slice(0, taken).join(' ');
  let rest = words.slice(taken).join(' ');
  if (!rest) return [first];
  if (textWidth(rest, font) <= width) return [first, rest];
  while (rest.length > 1 && textWidth(`${rest}…`, font) > width) rest = rest.slice(0, -1);
  return [first, `${rest}…`];
}
