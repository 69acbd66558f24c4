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
  const text = onOneLine(String(cell ?? '')).replace(/^−(?=[\d.]+(e[-+]?\d+)?$)/, '-');
  return typeof cell === 'string' && /^[=+\-@]/.test(text) && Number.isNaN(Number(text)) ? `'${text}` : text;
}

function onOneLine(text: string) {
  return text.replace(/[\t\r\n]+/g, ' ');
}

/** The cells of a text copied in a spreadsheet, which ends the last line too. */
export function pastedCells(text: string): string[][] {
  const lines = text.replaceAll('\r', '').replace(/\n$/, '').split('\n');
  return lines.map((line) => line.split('\t').map((cell) => cell.trim()));
}

/** Puts a text on the clipboard. A refusal is only logged; the answer says whether the text is there. */
export async function copyToClipboard(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch (error) {
    const copied = copyBySelection(text);
    if (!copied) console.warn('[copy] the clipboard refused the text', error);
    return copied;
  }
}

/** The browser's own copy command, which takes what is selected. */
function copyBySelection(text: string) {
  const area = document.createElement('textarea');
  const focused = document.activeElement as HTMLElement | null;
  area.value = text;
  area.style.cssText = 'position: fixed; opacity: 0';
  document.body.append(area);
  area.select();
  const copied = document.execCommand('copy');
  area.remove();
  focused?.focus();
  return copied;
}
