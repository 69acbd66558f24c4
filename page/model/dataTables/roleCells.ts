import type { CountBound } from '../../../common/document/learningTypes';
import { numberOrNull, numberOrZero } from './columnTypes';

/** A count that may be known only within a range; the count is then 0. */
interface BoundedCount {
  n: number;
  nBound?: CountBound;
}

/** Reads "12", "15..30" and ">= 10". */
export function parseTrialBound(text: string): BoundedCount {
  const range = /^(\d+)\s*\.\.\s*(\d+)$/.exec(text.trim());
  if (range) {
    const ends = [Number(range[1]), Number(range[2])];
    return { n: 0, nBound: { min: Math.min(...ends), max: Math.max(...ends) } };
  }
  const least = /^(?:>=|≥|>)\s*(\d+)$/.exec(text.trim());
  return least ? { n: 0, nBound: { min: Number(least[1]) } } : { n: numberOrZero(text) };
}

/** The count in the form that `parseTrialBound` reads. */
export function trialBoundText(count: number | null | undefined, bound?: Partial<CountBound> | null): string {
  const { min, max } = bound ?? {};
  if (min !== undefined && max !== undefined) return `${min}..${max}`;
  if (min !== undefined) return `≥${min}`;
  return max !== undefined ? `≤${max}` : String(count ?? '');
}

/** "1/2": 1 marks a unit that is still working, 2 a failure. */
export function statusCoding(cells: readonly string[]): '0/1' | '1/2' {
  const codes = cells.map((cell) => cell.trim()).filter(Boolean);
  return codes.includes('2') && codes.every((code) => code === '1' || code === '2') ? '1/2' : '0/1';
}

/** Compared with the whole text. */
const SHORT_ANSWERS = { survived: ['n', 'no'], failed: ['y', 'yes'] };
/** Compared with the first word, so that "not working" says nothing. */
const STATUS_WORDS = {
  survived: ['false', 'survived', 'censored', 'working', 'still', 'alive'],
  failed: ['true', 'failed', 'failure', 'dead', 'died', 'death', 'event'],
};

export function isSurvivalWord(text: string): boolean {
  return isStatus(text, 'survived', 0);
}

export function isFailureWord(text: string): boolean {
  return isStatus(text, 'failed', 1);
}

function isStatus(text: string, status: keyof typeof STATUS_WORDS, code: number) {
  const words = text.trim().toLowerCase();
  const [first] = words.split(/[\s,;:.()]+/, 1);
  return (
    numberOrNull(words) === code ||
    SHORT_ANSWERS[status].includes(words) ||
    STATUS_WORDS[status].includes(first)
  );
}

/** The trimmed cell of a row; the fallback for a blank one and for a role without a column. */
export function roleColumn(cells: readonly string[] | undefined, row: number, fallback: string): string {
  return cells?.[row]?.trim() || fallback;
}
