import { tsvFromRows } from '../../kit/text/clipboardText';
import { sumOf } from '../record/outOf100';
import { parseOutOf100 } from './answerCellTexts';

/** A count out of 100 for each state; one that is not given is missing. */
export type StateCounts = readonly (number | undefined)[];

/** What the answer is about, for copies and pictures. */
export interface AnswerCaption {
  node: string;
  case: string;
}

/** The answer as a table that a spreadsheet or another answer takes. */
export function answerTsv(states: string[], counts: StateCounts, caption?: AnswerCaption): string {
  const head = ['State', 'Out of 100'];
  const rows = states.map((state, i) => [state, exactCount(counts[i])]);
  return caption
    ? tsvFromRows([caption.node, caption.case], [head, ...rows])!
    : (tsvFromRows(head, rows) ?? head.join('\t'));
}

export function exactCount(count: number | undefined): string {
  return count === undefined ? '' : String(Number(count.toPrecision(6)));
}

type PastedAnswer = { values: number[]; error?: undefined } | { error: string; values?: undefined };

/** Reads a copied answer, lines that name a state each, or bare numbers in the states' order. */
export function parsePastedAnswer(text: string, states: string[]): PastedAnswer {
  const named = new Map<string, number>();
  const bare: number[] = [];
  const labels = states.map(plainLabel);
  for (const cells of linesOfCells(text)) {
    const numbers = cells.map((cell) => parseOutOf100(cell) ?? NaN);
    const at = cells.findIndex((cell) => labels.includes(plainLabel(cell)));
    if (at >= 0) {
      const count = numbers.slice(at + 1).find(Number.isFinite);
      if (count !== undefined) named.set(plainLabel(cells[at]), count);
    } else if (numbers.every(Number.isFinite)) bare.push(...numbers);
  }
  const missing = states.filter((_, i) => !named.has(labels[i]));
  if (named.size && missing.length)
    return { error: `The pasted values have no number for ${missing.join(', ')}.` };
  if (!named.size && !bare.length) return { error: 'The clipboard holds no numbers to paste.' };
  if (!named.size && bare.length !== states.length)
    return {
      error: `The clipboard holds ${bare.length} numbers; this answer needs ${states.length}, one per state.`,
    };
  const values = named.size ? labels.map((label) => named.get(label)!) : bare;
  if (values.some((value) => value < 0 || value > 100))
    return { error: 'Each pasted number must be between 0 and 100.' };
  const areShares = Math.abs(sumOf(values) - 1) <= 0.005 && values.every((value) => value <= 1);
  return { values: areShares ? values.map((value) => value * 100) : values };
}

/** Without the mark that keeps a spreadsheet from taking a copied label for a formula. */
function plainLabel(text: string) {
  return text
    .trim()
    .toLowerCase()
    .replace(/^'(?=[=+\-@])/, '');
}

function linesOfCells(text: string): string[][] {
  const lines = text.replaceAll('\r', '').split('\n');
  return lines
    .map((line) => line.trim())
    .filter(Boolean)
    .map((line) => {
      const separator = line.includes('\t') ? '\t' : /[/;,]/.test(line) ? /\s*[/;,]\s*/ : /\s+/;
      return line.split(separator);
    });
}
