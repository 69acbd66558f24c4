type Cell = string | number | boolean | null | undefined;

/** A name or label as a cell of a copied table. A spreadsheet must not take it for a formula. */
export function tsvCell(text: string): string {
  const plain = onOneLine(text)
    .replaceAll('-Infinity', 'minus infinity')
    .replaceAll('Infinity', 'plus infinity');
  return /^[=+\-@]/.test(plain) ? `'${plain}` : plain;
}

/** A table as tab-separated text; null without rows. */
export function tsvFromRows(header: readonly Cell[], rows: readonly (readonly Cell[])[]): string | null {
  if (!rows.length) return null;
  return [header, ...rows].map((row) => row.map(cellText).join('\t')).join('\n');
}

/** Figures stay figures, also when they are written as text. */
function cellText(cell: Cell) {
  const text = onOneLine(String(cell ?? ''));
  return typeof cell === 'string' && /^[=+\-@]/.test(text) && Number.isNaN(Number(text)) ? `'${text}` : text;
}

function onOneLine(text: string) {
  return text.replace(/[\t\r\n]+/g, ' ');
}
