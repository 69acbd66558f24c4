import { textWidthAt, widestText } from '../../kit/charts/textMeasure';
import { answerFor } from '../../model/basis/resultBases';
import { findFindingEntry, findObservationEntry } from '../../model/cases/observationIndex';
import { CASE_CELL_CHART_WIDTH, figuresWidth, resultHeight } from './CaseGridCells';
import type { GridLine, PlacedRow, ShownCase } from './caseGridRows';

/*
 * The sizes of the grid's lines and columns, known before anything is drawn.
 */

/** Of a row of observations. */
export const ROW_HEIGHT = 30;
export const HEAD_HEIGHT = 28;
const CONSTANT_HEIGHT = 38;
const RESULT_PADDING = 10;
export const LEAST_CASE_WIDTH = 150;
const MOST_CASE_WIDTH = 260;
export const LEAST_NODE_WIDTH = 130;
const MOST_NODE_WIDTH = 236;
const CELL_PADDING = 16;
/** Figures of further cases are as wide as those of the first ones. */
const MEASURED_CASES = 10;
/** The mark, the state and the menu of a case, beside its name. */
const BESIDE_CASE = 84;
const LEAST_CASE_COLUMN = 120;
/** Longer names stand in two lines. */
const MOST_CASE_NAME = 180;

export function lineHeight(line: GridLine, cases: readonly ShownCase[], isResults: boolean): number {
  if (line.kind === 'row') return rowHeight(line.placed, cases, isResults);
  return line.kind === 'label' ? 24 : 30;
}

function rowHeight(placed: PlacedRow, cases: readonly ShownCase[], isResults: boolean): number {
  if (placed.row.kind === 'const') return CONSTANT_HEIGHT;
  const hasChart = isResults && cases.some((each) => isCharted(placed, each));
  return hasChart ? resultHeight(placed.row.node) + RESULT_PADDING : ROW_HEIGHT;
}

/** Of the lines when each stands for a case: as high as the highest chart in it. */
export function caseHeights(
  rows: readonly PlacedRow[],
  cases: readonly ShownCase[],
  isResults: boolean,
): number[] {
  const charts = rows.map((placed) => rowHeight(placed, cases, isResults));
  return cases.map((each) =>
    isResults ? Math.max(ROW_HEIGHT, ...charts.filter((_, i) => isCharted(rows[i], each))) : ROW_HEIGHT,
  );
}

/** A finding is a line of text. Over time it may stand at one step and not at the next. */
function isCharted({ network, row: { node } }: PlacedRow, { each }: ShownCase): boolean {
  if (answerFor(network, each.id)) return true;
  const finding = findFindingEntry(each.observations, network.id, node.id);
  return !finding?.entries.length && !!findObservationEntry(each.results, network.id, node.id);
}

/** `least`: what the cells need. */
export function caseWidth({ each }: ShownCase, least: number): number {
  return Math.max(least, Math.min(MOST_CASE_WIDTH, Math.ceil(textWidthAt(each.id, 12)) + 62));
}

export function nodeWidth({ row }: PlacedRow, least: number): number {
  const name = row.kind === 'const' ? row.varName : row.node.name || row.node.id;
  return Math.max(least, Math.min(MOST_NODE_WIDTH, Math.ceil(textWidthAt(name, 12) * 1.05) + 18));
}

/** The least width of a column that shows the charts of these nodes, and their figures whole. */
export function resultWidth(rows: readonly PlacedRow[], cases: readonly ShownCase[]): number {
  const widths = rows.flatMap(({ network, row }) =>
    cases.slice(0, MEASURED_CASES).map(({ each }) => figuresWidth(network, row.node, each)),
  );
  return Math.max(CASE_CELL_CHART_WIDTH, ...widths) + CELL_PADDING;
}

/** Of the column with the names of the cases. */
export function caseNamesWidth(cases: readonly ShownCase[]): number {
  const names = cases.map(({ each }) => each.id);
  const widest = Math.min(MOST_CASE_NAME, Math.ceil(widestText(names, 12.5)));
  return Math.max(LEAST_CASE_COLUMN, widest + BESIDE_CASE);
}
