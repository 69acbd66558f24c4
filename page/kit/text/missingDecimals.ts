const FIGURE = /^[−-]?([\d,]+)(?:\.(\d+))?$/;
/** A column that would need more room than this stays as it is. */
const MOST_CHARACTERS = 9;

/**
 * What each figure of a column lacks behind its point, so that all points can stand in one line: ".0" for "12" beside
 * "3.4". Texts of another kind lack nothing.
 */
export function missingDecimals(texts: readonly string[]): string[] {
  const figures = texts.map((text) => FIGURE.exec(text));
  const decimals = Math.max(0, ...figures.map((figure) => figure?.[2]?.length ?? 0));
  const whole = Math.max(0, ...figures.map((figure) => figure?.[1].length ?? 0));
  const fits = whole + 1 + decimals <= MOST_CHARACTERS;
  return figures.map((figure) => {
    if (!figure || !fits || !decimals) return '';
    const [, , own = ''] = figure;
    return (own ? '' : '.') + '0'.repeat(decimals - own.length);
  });
}
