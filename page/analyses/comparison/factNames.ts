import type { FoundRange } from '../../../common/document/readFinding';

/**
 * A name without what people write differently: case and punctuation. Signs stay, as "+" and "-" or "<5" and ">5" are
 * not the same.
 */
export function normaliseFactName(text: string): string {
  const words = text
    .trim()
    .toLowerCase()
    .replace(/^-/, '−')
    .replace(/[^\p{L}\p{M}\p{N}+−<>=≤≥]+/gu, ' ')
    .trim();
  return words || text.trim();
}

const STOP_WORDS = new Set(
  'the and was were she her his him they with that this for from did not has had have are its into out who say says said'.split(
    ' ',
  ),
);

/** The words by which an observation can be recognised. */
export function factWords(label: string): Set<string> {
  const words = normaliseFactName(label).split(' ');
  return new Set(words.filter((word) => word.length > 2 && !STOP_WORDS.has(word)));
}

export function rangeFactLabel(name: string, { min, max }: FoundRange): string {
  if (min !== undefined && max !== undefined) return `${name} ${min} to ${max}`;
  return min !== undefined ? `${name} at least ${min}` : `${name} at most ${max}`;
}
