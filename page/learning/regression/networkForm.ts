import type { DataTable } from '../../../common/document/documentTypes';
import type { GlmSpec } from '../../../common/document/learningTypes';
import {
  canSummariseRows,
  collapsesToOneNode,
  countChain,
  MOST_DISTINCT_ROWS,
  MOST_ROW_NODES,
} from '../../../common/learning/regressionNetworkForm';
import { mainFactors } from '../../../common/learning/regressionRows';
import { countOf, grouped } from '../../../common/text/countTexts';
import { columnFacts, numberOrZero } from '../../model/dataTables/columnTypes';
import { designNote, factorForSpec, levelsOf } from './groupingFactors';
import type { RegressionColumns } from './regressionColumns';
import type { RegressionForm } from './regressionForm';
import { learnedTable } from './rowsLearned';

/** What the network will hold in place of the rows. */
interface NetworkForm {
  /** One node holds every row. */
  isCollapsed: boolean;
  /** The user may choose between a summary and a node for each row. */
  canSummarise: boolean;
  /** The nodes of the summary. */
  summaryNodes: number;
  /** Each row says something of its own. */
  mergesNothing: boolean;
  rows: number;
}

/** Above so many rows a node for each makes a large model. */
const MANY_ROW_NODES = 1000;

/** So much of the spec as tells the form of its network, without the rows. */
function outlineOf(form: RegressionForm, columns: RegressionColumns): Partial<GlmSpec> {
  const { family, covariates, factors } = columns;
  return {
    ...{ family, covariates, link: form.link },
    factors: factors.map((factor) => factorForSpec(factor, covariates, factors)),
    coefPrior: form.coefficients === 'learned' ? { treatment: 'learned' } : { treatment: 'fixed' },
    ...(form.selection && covariates.length && { selection: true }),
  };
}

export function networkForm(form: RegressionForm, columns: RegressionColumns, all: DataTable): NetworkForm {
  const table = learnedTable(columns, all);
  const outline = outlineOf(form, columns);
  const isLinear = columns.family === 'gaussian';
  const { length: rows } = table.rows;
  const few = isLinear ? rows : distinctRows(columns, table, MOST_DISTINCT_ROWS + 1);
  const isCollapsed =
    collapsesToOneNode(isLinear ? { ...outline, rows: Array(rows) } : outline, few) || !!outline.selection;
  const canSummarise = canSummariseRows(outline);
  const isChosen = canSummarise && !isCollapsed;
  const different = isChosen && !isLinear ? distinctRows(columns, table) : few;
  const summaryNodes = isLinear
    ? Math.min(rows, termCount(form, columns, table) + 1)
    : isChosen && columns.family === 'categorical' && different < rows
      ? countNodes(form, columns, table)
      : different;
  return {
    ...{ isCollapsed, canSummarise, summaryNodes, rows },
    mergesNothing: (isLinear ? summaryNodes : different) >= rows,
  };
}

/** Coefficients of a linear regression: an effect for each level of a category but the first. */
function termCount(
  { intercept }: RegressionForm,
  { covariates, factors }: RegressionColumns,
  table: DataTable,
) {
  const effects = (name: string) => Math.max(0, levelsOf(table, name).length - 1);
  return factors.reduce(
    (sum, { name, interaction = [name] }) =>
      sum + interaction.reduce((product, each) => product * effects(each), 1),
    covariates.length + Number(intercept),
  );
}

/** The last count over each table's rows, which are never changed in place. */
const counted = new WeakMap<DataTable['rows'], { key: string; count: number; isWhole: boolean }>();

/** How many rows differ in what the regression reads of them beside the outcome; counting ends at the limit. */
function distinctRows(
  columns: RegressionColumns,
  table: DataTable,
  limit = Number.POSITIVE_INFINITY,
): number {
  const { rows } = table;
  const { key, textOf } = readBesideOutcome(columns, table);
  const known = counted.get(rows);
  if (known?.key === key && (known.isWhole || known.count >= limit)) return known.count;
  const distinct = new Set<string>();
  for (const row of rows) {
    distinct.add(textOf(row));
    if (distinct.size >= limit) break;
  }
  counted.set(rows, { key, count: distinct.size, isWhole: distinct.size < limit });
  return distinct.size;
}

function readBesideOutcome({ covariates, factors }: RegressionColumns, { columns }: DataTable) {
  const numbers = covariates.map((name) => columns.indexOf(name));
  const groups = mainFactors({ factors }).map(({ name }) => columns.indexOf(name));
  return {
    key: `${numbers}|${groups}`,
    textOf: (row: string[]) => {
      const x = numbers.map((column) => numberOrZero(row[column]));
      return `${x.join()}|${groups.map((column) => row[column]?.trim()).join('\u001f')}`;
    },
  };
}

/** The nodes that count an outcome's labels among rows that say the same. */
function countNodes({ levels = [] }: RegressionForm, columns: RegressionColumns, table: DataTable): number {
  const outcome = table.columns.indexOf(columns.outcome ?? '');
  const labels = new Set([...levels, ...columnFacts(table.rows, outcome).present]);
  const places = new Map([...labels].map((label, i) => [label, i]));
  const { textOf } = readBesideOutcome(columns, table);
  const groups = new Map<string, number[]>();
  for (const row of table.rows) {
    const place = places.get(row[outcome]?.trim());
    if (place === undefined) continue;
    const text = textOf(row);
    if (!groups.has(text)) groups.set(text, Array<number>(places.size).fill(0));
    groups.get(text)![place]++;
  }
  return [...groups.values()].reduce((sum, counts) => sum + countChain(counts).length, 0);
}

/** What to know before the network is built. */
export function notesAhead(form: RegressionForm, columns: RegressionColumns, table: DataTable): string[] {
  const { isCollapsed } = networkForm(form, columns, table);
  const isHeldOpen =
    form.coefficients === 'learned' &&
    !isCollapsed &&
    networkForm({ ...form, coefficients: 'fixed' }, columns, table).isCollapsed;
  return [
    ...[designNote(form, columns.factors) ?? []].flat(),
    ...(isHeldOpen
      ? [
          'A learned coefficient scale keeps the row form (a node per row or the data’s summaries): the collapsed regression node does not take it. The fixed wide prior collapses it.',
        ]
      : []),
    ...(form.predict.on && isCollapsed
      ? ['The prediction will not be built: a collapsed regression has no prediction node yet.']
      : []),
  ];
}

/** Why a node for each row cannot be built, or how much it would be; nothing when it is little. */
export function rowNodesNote(
  form: RegressionForm,
  columns: RegressionColumns,
  table: DataTable,
): { text: string; isRefused: boolean } | undefined {
  const { isCollapsed, canSummarise, rows } = networkForm(form, columns, table);
  const { family, covariates, factors } = columns;
  if (isCollapsed || (canSummarise && form.layout === 'summary')) return undefined;
  if (rows > MOST_ROW_NODES)
    return {
      isRefused: true,
      text: `This regression would be built one node per row, and a network cannot hold ${grouped(rows)} of them. ${
        canSummarise ? 'Choose “Summary” in step 4' : 'Leave rows out with the row filter of step 1'
      }.`,
    };
  const main = mainFactors({ factors });
  if (rows <= MANY_ROW_NODES) return undefined;
  const terms = covariates.length + Number(form.intercept && family !== 'ordinal');
  const levels = main.reduce((sum, { name }) => sum + levelsOf(table, name).length, 0);
  const nodes = rows + terms + main.length + levels;
  const links = rows * (terms + main.length) + levels;
  const size = (rows * (700 + 90 * covariates.length)) / 1024 ** 2;
  return {
    isRefused: false,
    text: `This regression is built one node per row: about ${countOf(nodes, 'node')} and ${countOf(links, 'link')}, about ${size < 10 ? size.toFixed(1) : Math.round(size)} MB in the model.`,
  };
}
