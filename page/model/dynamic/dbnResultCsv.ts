/*
 * Turns a result into CSV text: a title line, a line for each step and, when there are parameters,
 * a blank line and a table of them. Columns pair a title with a function from a zero-based step to
 * a cell, so titles and rows come from one list and stay aligned. Raw cells travel through the
 * line builders unchanged and become text in one last function.
 */
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { DbnNodeSeries, DbnResult } from '../../../common/document/resultTypes';
import { dataStepCount, dbnStepCount, stepLabels } from './dbnResult';

type Cell = string | number | null | undefined;

/** One column of the export: its title and its cell at a step. */
interface Column {
  title: string;
  cell(step: number): Cell;
}

/**
 * Position is the key: title i heads entry i of a step's bands and of a parameter's bands, so this
 * order has to match theirs.
 */
const BAND_TITLES = ['5%', '25%', '50%', '75%', '95%'];

/** The figures of every step as a data file, followed by the parameters. */
export function dbnResultCsv(model: Model, network: Network, result: DbnResult): string {
  const steps = dbnStepCount(result);
  const dataSteps = dataStepCount(result, network);
  const labels = stepLabels(model, network, steps, dataSteps);
  const columns: Column[] = [
    { title: 'step', cell: (step) => step + 1 },
    { title: network.dbn?.timeColumn || 'time', cell: (step) => labels[step] },
    { title: 'part', cell: (step) => (step < dataSteps ? 'data' : 'forecast') },
    ...network.nodes.flatMap((node) => nodeColumns(node, entryOf(result.nodes, node.id), dataSteps)),
  ];
  const lines = [
    columns.map(({ title }) => title),
    ...labels.map((_, step) => columns.map(({ cell }) => cell(step))),
    ...parameterLines(network, result),
  ];
  // The last line ends in CRLF too, and an empty list of cells comes out as a blank line.
  return lines.map((cells) => `${cells.map(csvCell).join(',')}\r\n`).join('');
}

function nodeColumns({ id, timeRole }: Node, series: DbnNodeSeries | undefined, dataSteps: number): Column[] {
  if (!series || series.fixed || timeRole === 'static') return [];
  const observed: Column = {
    title: `${id} observed`,
    cell: (step) => (step < dataSteps ? series.observed?.[step] : null),
  };
  // Undefined figures give no column, while an empty list gives a titled column of blank cells.
  // That is why mean and sd fall back to an empty list, and the filtered mean does not.
  const figure = (title: string, figures: (number | null)[] | undefined): Column[] =>
    figures ? [{ title: `${id} ${title}`, cell: (step) => figures[step] }] : [];
  const shares = (word: string, probabilities: DbnNodeSeries['probabilities']): Column[] =>
    probabilities
      ? (series.states ?? []).map((state, i) => ({
          title: `${word}P(${id}=${state})`,
          cell: (step) => probabilities[step]?.[i],
        }))
      : [];
  if (series.states)
    return [observed, ...shares('', series.probabilities), ...shares('filtered ', series.filtered)];

  const { bands } = series;
  return [
    observed,
    ...figure('mean', series.mean ?? []),
    ...figure('sd', series.sd ?? []),
    ...(bands
      ? BAND_TITLES.map((title, i) => ({ title: `${id} ${title}`, cell: (step: number) => bands[step]?.[i] }))
      : []),
    ...figure('filtered mean', series.filteredMean),
    ...figure('filtered sd', series.filteredMean && (series.filteredSd ?? [])),
  ];
}

function parameterLines({ nodes }: Network, { parameters = {} }: DbnResult): Cell[][] {
  const entries = Object.entries(parameters);
  // Without parameters the blank separator line is left out as well.
  if (!entries.length) return [];
  return [
    [],
    ['parameter', 'name', 'mean', 'sd', ...BAND_TITLES, 'prior'],
    ...entries.map(([id, { mean, sd, bands = [], prior }]) => [
      id,
      nodes.find((node) => node.id === id)?.name || id,
      mean,
      sd,
      ...BAND_TITLES.map((_, i) => bands[i]),
      prior as Cell,
    ]),
  ];
}

/**
 * NaN and infinities become blank, just as null does.
 */
function csvCell(value: Cell): string {
  if (value === null || value === undefined) return '';
  if (typeof value === 'number') return Number.isFinite(value) ? String(value) : '';
  const text = String(value);
  // Quotes inside a quoted cell are doubled: a"b,c is written as "a""b,c".
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}
