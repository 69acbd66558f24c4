/*
 * Reads a range typed as text and, the other way round, words the range that a node allows and the
 * one to expect. The hint puts the hard range first and the expectation after it. That expectation
 * comes from the reference case if its quantiles can be read, and from the expected range if not.
 */
import type { EngineName, Node } from '../../../common/document/documentTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import type { ResultValue, SummaryStatistics } from '../../../common/document/resultTypes';
import { formatSignificant, rangeOf } from '../../../common/document/stateIntervals';
import { expectedRange, hardBounds, resultQuantiles, type ValueBounds } from './valueBounds';

const NUMBER = String.raw`-?(?:\d+(?:\.\d+)?|\.\d+)`;
/** Small bounds are written as "1e-7". */
const BOUND = String.raw`(${NUMBER}(?:e[-+]?\d+)?)`;
const ONE_END = new RegExp(String.raw`^(>=|≥|>|<=|≤|<)\s*${BOUND}$`);
const BETWEEN = new RegExp(String.raw`^${BOUND}\s*\.\.\s*${BOUND}$`);

/**
 * Reads "≥5", "<= 5", "2..5", and "2 - 5" as states are written. More than 5 is 6 or more for a count, which makes no
 * difference between real numbers.
 */
export function typedRange(
  text: string,
  { configuration: { type } }: Node,
): { min?: number; max?: number } | undefined {
  const isCount = type === 'IntegerInterval';
  const typed = text.trim();
  const [, sign, bound] = ONE_END.exec(typed) ?? [];
  const end = Number(bound);
  // The next whole number above the bound: 3 gives 4, and 2.5 gives 3.
  if (sign === '>' && isCount) return { min: Math.floor(end) + 1 };
  // The next whole number below the bound: 3 gives 2, and so does 2.5.
  if (sign === '<' && isCount) return { max: Math.ceil(end) - 1 };
  if (sign) return /[>≥]/.test(sign) ? { min: end } : { max: end };
  // A hyphen parts two ends only with spaces around it, since a bare one may be a sign: "-5 - -1"
  // is a range.
  const range = BETWEEN.exec(typed)?.slice(1).map(Number) ?? (typed.includes(' - ') ? rangeOf(typed) : []);
  // Text that is no range leaves an empty list, whose minimum is Infinity and whose maximum is
  // -Infinity; the finite test below then drops both ends, and the result is undefined.
  const [min, max] = [Math.min(...range), Math.max(...range)];
  const ends = { ...(Number.isFinite(min) && { min }), ...(Number.isFinite(max) && { max }) };
  return Object.keys(ends).length ? ends : undefined;
}

/** What may be typed for a node, and what is to be expected. */
export function entryHintText(
  node: Node,
  referenceValues: readonly ResultValue[] | null | undefined,
  engine: EngineName,
  referenceStatistics?: SummaryStatistics | null,
): string | null {
  if (!isContinuousNode(node)) return null;
  const hard = hardBounds(node);
  const allowed = hard && rangeWords(hard);
  const usual = expectationWords(node, hard, referenceValues, engine, referenceStatistics);
  if (!allowed) return usual && usual[0].toUpperCase() + usual.slice(1);
  return [`Must be ${allowed}`, usual].filter(Boolean).join('; ');
}

function expectationWords(
  node: Node,
  hard: ValueBounds | null,
  values: readonly ResultValue[] | null | undefined,
  engine: EngineName,
  statistics: SummaryStatistics | null | undefined,
): string | null {
  const read = values?.length ? resultQuantiles(values, [0.05, 0.5, 0.95], statistics) : null;
  if (read) {
    const [low, median, high] = read.map(figure);
    return `expected about ${median} (90% between ${low} and ${high}, in the reference case)`;
  }
  const range = expectedRange(node, values);
  // An expectation equal to the hard range would say the same thing twice, so it is left out.
  // Without a hard range the ends are compared with undefined and always differ.
  const says = range && (range.min !== hard?.min || range.max !== hard?.max) && rangeWords(range);
  return says ? `${engine === 'particle' ? 'typically' : 'expected'} ${says}` : null;
}

function rangeWords({ min, max }: ValueBounds): string | null {
  if (min !== null && max !== null) return `${figure(min)} to ${figure(max)}`;
  if (min !== null) return `at least ${figure(min)}`;
  return max === null ? null : `at most ${figure(max)}`;
}

function figure(value: number) {
  return formatSignificant(value, 6);
}
