import { textWidthAt } from '../../kit/charts/textMeasure';
import { findObservationEntry } from '../../model/cases/observationIndex';
import { CASE_CELL_CHART_WIDTH, resultHeight } from './CaseGridCells';
import type { GridLine, PlacedRow, ShownCase } from './caseGridRows';

/*
 * The sizes of the grid's lines and columns, known before anything is drawn.
 */

/** Of a row of observations. */
export const ROW_HEIGHT = 30;
export const HEAD_HEIGHT = 28;
const CONSTANT_HEIGHT = 38;
const RESULT_PADDING = 10;
const LEAST_CASE_WIDTH = 150;
const MOST_CASE_WIDTH = 260;
const LEAST_NODE_WIDTH = 130;
const MOST_NODE_WIDTH = 236;

export function lineHeight(line: GridLine, cases: readonly ShownCase[], isResults: boolean): number {
  if (line.kind === 'row') return rowHeight(line.placed, cases, isResults);
  return line.kind === 'label' ? 24 : 30;
}

export function rowHeight(
  { network, row }: PlacedRow,
  cases: readonly ShownCase[],
  isResults: boolean,
): number {
  if (row.kind === 'const') return CONSTANT_HEIGHT;
  const hasResult =
    isResults && cases.some(({ each }) => findObservationEntry(each.results, network.id, row.node.id));
  return hasResult ? resultHeight(row.node) + RESULT_PADDING : ROW_HEIGHT;
}

export function caseWidth({ each }: ShownCase, isResults: boolean): number {
  const least = isResults ? CASE_CELL_CHART_WIDTH + 16 : LEAST_CASE_WIDTH;
  return Math.min(MOST_CASE_WIDTH, Math.max(least, Math.ceil(textWidthAt(each.id, 12)) + 62));
}

export function nodeWidth({ row }: PlacedRow, isResults: boolean): number {
  const least = isResults ? CASE_CELL_CHART_WIDTH + 16 : LEAST_NODE_WIDTH;
  const name = row.kind === 'const' ? row.varName : row.node.name || row.node.id;
  return Math.min(MOST_NODE_WIDTH, Math.max(least, Math.ceil(textWidthAt(name, 12) * 1.05) + 18));
}
