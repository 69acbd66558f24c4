/*
 * Flattens a risk view into tab-separated text with one row per node and case, where each shown
 * column gives two cells, the figure and its error. Header and rows walk the same column list, so
 * a change to one must be made to the other.
 */
import { accuracyDisplayLabel } from '../../engine/figures/figureAccuracy';
import { tsvCell, tsvFromRows } from '../../kit/text/clipboardText';
import { riskNodeKey, riskNodeLabel } from './riskNodes';
import { plainNumberText } from './riskTexts';
import { FIGURE_NAMES, type RiskView, shownColumns } from './riskView';

/** The figures of every case as tab-separated text. */
export function riskTablesText({ cases, nodes, level, shown, display, figuresOf }: RiskView): string | null {
  const columns = shownColumns(shown);
  const header = [
    'Case',
    'Node',
    'Mean',
    ...columns.flatMap((column) => {
      const name = `${FIGURE_NAMES[column]} ${level}%`;
      return [name, `${name} ± ${accuracyDisplayLabel(display)}`];
    }),
  ];
  const rows = cases.flatMap((each) =>
    each.nodes.map((figures) => {
      const atLevel = figuresOf(figures, each);
      // The node map must hold a key for each of these figures, as the lookup is asserted to
      // succeed.
      return [
        tsvCell(each.caseId),
        tsvCell(riskNodeLabel(nodes.get(riskNodeKey(figures))!)),
        plainNumberText(figures.mean),
        ...columns.flatMap((column) => {
          const { value, text, error } = atLevel[column];
          return [text ?? plainNumberText(value), plainNumberText(error)];
        }),
      ];
    }),
  );
  return tsvFromRows(header, rows);
}
