import type { DataTable } from '../../../common/document/documentTypes';
import type { CountBound } from '../../../common/document/learningTypes';
import { numberOrNull, numberOrZero, numbersInColumn } from './columnTypes';
import type { DataRole } from './dataRoleTable';

/** A count that may be known only within a range; the count is then 0. */
interface BoundedCount {
  n: number;
  nBound?: CountBound;
}

/** Reads "12", "15..30", ">= 10" and "> 9", which is the same. */
export function parseTrialBound(text: string): BoundedCount {
  const range = /^(\d+)\s*\.\.\s*(\d+)$/.exec(text.trim());
  if (range) {
    const ends = [Number(range[1]), Number(range[2])];
    return { n: 0, nBound: { min: Math.min(...ends), max: Math.max(...ends) } };
  }
  const [, sign, least] = /^(>=|≥|>)\s*(\d+)$/.exec(text.trim()) ?? [];
  return sign ? { n: 0, nBound: { min: Number(least) + Number(sign === '>') } } : { n: numberOrZero(text) };
}

/** The count in the form that `parseTrialBound` reads. */
export function trialBoundText(count: number | null | undefined, bound?: Partial<CountBound> | null): string {
  const { min, max } = bound ?? {};
  if (min !== undefined && max !== undefined) return `${min}..${max}`;
  if (min !== undefined) return `≥${min}`;
  return max !== undefined ? `≤${max}` : String(count ?? '');
}

/** How numbers tell whether a unit was still working or failed. */
export type StatusCoding = '0/1' | '1/2';

/** "1/2" needs a 2: a column of nothing but 1 may mean either. */
export function statusCoding(cells: readonly string[]): StatusCoding {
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

export function isSurvivalWord(text: string, coding: StatusCoding = '0/1'): boolean {
  return isStatus(text, 'survived', coding === '1/2' ? 1 : 0);
}

export function isFailureWord(text: string, coding: StatusCoding = '0/1'): boolean {
  return isStatus(text, 'failed', coding === '1/2' ? 2 : 1);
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

const COUNT = /^(?:\d+|\d+\s*\.\.\s*\d+|(?:>=|≥|>)\s*\d+)$/;

/** Why a cell cannot be read as what its column is for; a blank one has no problem. */
export function cellProblem({ label, type }: DataRole, text = ''): string | undefined {
  const cell = text.trim();
  if (!cell) return undefined;
  const value = numberOrNull(cell);
  if (type === 'number' && value === null) return `${label}: “${cell}” is not a number`;
  const isCount = COUNT.test(cell) || (Number.isInteger(value) && value! >= 0);
  return type === 'count' && !isCount ? `${label}: “${cell}” is not a whole number of 0 or more` : undefined;
}

/** The roles whose column may hold such cells, with its place. Most columns hold none, which is found quickly. */
export function doubtfulRoles(
  roles: readonly DataRole[],
  { columns, rows }: DataTable,
  map: Record<string, string>,
): { role: DataRole; column: number }[] {
  return roles.flatMap((role) => {
    const column = columns.indexOf(map[role.key]);
    if (column < 0 || !(role.type === 'number' || role.type === 'count')) return [];
    const numbers = numbersInColumn(rows, column);
    const isSound = numbers?.every(
      (value) => role.type === 'number' || (Number.isInteger(value) && value >= 0),
    );
    return isSound ? [] : [{ role, column }];
  });
}
