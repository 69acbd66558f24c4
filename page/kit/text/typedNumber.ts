const NUMBER = /^([-+]?(?:\d+\.?\d*|\.\d+))(e[-+]?\d+)?\s*(%?)$/i;

/** The number that a text is as a whole: "0.3", "1e-5", or "5%" for 0.05. "0,3" and "1/1000" are none. */
export function typedNumber(text: string): number | undefined {
  const [, digits, power = '', percent] = NUMBER.exec(withPlainMinus(text)) ?? [];
  if (digits === undefined) return undefined;
  // Moving the point in the text rounds once: 1.1 / 100 is 0.011000000000000001.
  const value = Number(digits + (percent && !power ? 'e-2' : power)) / (percent && power ? 100 : 1);
  return Number.isFinite(value) ? value : undefined;
}

/** The number in a field that is in per cent, which may be typed with the sign or without: "95%" is 95. */
export function typedPercent(text: string): number | undefined {
  return typedNumber(text.replace('%', ''));
}

/** Whether somebody meant a number by the text, though it may not be written as one. */
export function isMeantAsNumber(text: string): boolean {
  return /^[-+]?[\d.,/']*\d\s*%?$/.test(withPlainMinus(text));
}

/** Results are shown, and copied, with the sign of print. */
function withPlainMinus(text: string) {
  return text.trim().replaceAll('−', '-');
}

/** What to say of a text that is no number. */
export function noNumberText(text: string): { title: string; body: string } {
  const written = text.trim();
  // "4,000" is four thousand for one reader and four for the other.
  if (/^[-+]?[1-9]\d{0,2},\d{3}$/.test(written))
    return {
      title: `Write ${written.replace(',', '')}, or ${written.replace(',', '.')} for a decimal number`,
      body: 'Nothing was changed: the comma can mean either.',
    };
  const hasComma = /^[-+]?\d*,\d+$/.test(written);
  const title = hasComma
    ? 'Numbers need a decimal point'
    : `${written ? `“${written}”` : 'This'} is not a number`;
  return { title, body: 'Nothing was changed: write 0.3 or 30%, not 0,3 or 3/10.' };
}
