import { missingDecimals } from '../text/missingDecimals';

/**
 * For the `ref` of a table that has the look of `useTableStyles`: the points of a column's figures stand in one line.
 * What a figure lacks behind its point takes its room unseen, and is neither read out nor copied.
 * Where the same mark follows each figure, the figure has an element of its own with `data-figure`.
 */
export function alignFigures(table: HTMLTableElement | null) {
  if (!table) return;
  const align = () => {
    for (const cells of figureColumns(table)) {
      const missing = missingDecimals(cells.map(({ textContent }) => textContent ?? ''));
      for (const [i, cell] of cells.entries()) {
        if (missing[i]) cell.dataset.missing = missing[i];
        else delete cell.dataset.missing;
      }
    }
  };
  align();
  const observer = new MutationObserver(align);
  observer.observe(table, { childList: true, characterData: true, subtree: true });
  return () => observer.disconnect();
}

function figureColumns(table: HTMLTableElement): HTMLElement[][] {
  const columns: HTMLElement[][] = [];
  for (const row of [...table.tBodies].flatMap((body) => [...body.rows])) {
    // From the end: a name that several rows share stands in the first of them only.
    let place = 0;
    for (const cell of [...row.cells].reverse()) {
      place += cell.colSpan;
      if (cell.getAttribute('align') !== 'right') continue;
      (columns[place] ??= []).push(cell.querySelector<HTMLElement>('[data-figure]') ?? cell);
    }
  }
  return columns.filter(Boolean);
}
