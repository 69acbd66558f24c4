/** Bounds lie between the blanks, so negative numbers need no brackets: "-5 - -1". */
const SEPARATOR = ' - ';
const INFINITE = /^(-|−|minus|\+|plus)?\s*(inf|infinity|∞)$/i;

/** NaN for a text that is no number. */
export function parseBound(text: string): number {
  const bound = text.trim();
  const [infinite, sign = ''] = INFINITE.exec(bound) ?? [];
  if (infinite) return /^(-|−|minus)$/i.test(sign) ? -Infinity : Infinity;
  return Number(bound);
}

export function formatBound(value: number, integer: boolean): string {
  if (!Number.isFinite(value)) return String(value);
  return integer ? String(Math.round(value)) : formatSignificant(value, 12);
}

/** At most so many significant digits, without trailing zeros. */
export function formatSignificant(value: number, digits: number): string {
  return String(Number.isFinite(value) ? Number(value.toPrecision(digits)) : value);
}

/**
 * The boundaries between the states. A repeated value is a point state; an integer node's state ends
 * one below its upper boundary.
 */
export function intervalBoundaries(labels: string[], integer: boolean): number[] {
  return labels.flatMap((label, i) => {
    const parts = labelParts(label).map(parseBound);
    const lower = parts[0];
    const upper = parts[parts.length - 1] + (integer ? 1 : 0);
    return i === 0 ? [lower, upper] : [upper];
  });
}

export function boundaryLabels(boundaries: number[], integer: boolean): string[] {
  return boundaries.slice(1).map((next, i) => {
    const lower = formatBound(boundaries[i], integer);
    if (!integer && next === boundaries[i]) return lower;
    return lower + SEPARATOR + formatBound(integer ? next - 1 : next, integer);
  });
}

/** Why a list of boundaries is refused, or "". */
export function boundariesProblem(boundaries: number[], integer: boolean): string {
  if (boundaries.length < 2) return 'Need at least two boundaries (one bin).';
  if (boundaries.some(Number.isNaN)) return 'Boundaries must be numbers or Infinity.';
  const steps = boundaries.slice(1).map((next, i) => [boundaries[i], next]);
  if (integer && steps.some(([last, next]) => next <= last)) return 'Boundaries must strictly increase.';
  if (steps.some(([last, next]) => next < last))
    return 'Boundaries must not decrease (repeat a value for a point).';
  if (steps.some(([last, next], i) => last === next && next === boundaries[i + 2]))
    return 'A point takes its value twice, not more often.';
  if (integer && boundaries.some((value) => Number.isFinite(value) && !Number.isInteger(value)))
    return 'Integer node: boundaries must be whole numbers.';
  return '';
}

/** The label shortened for display, with as many more digits as a narrow interval of large numbers needs. */
export function formatStateLabel(label: string, integer: boolean, digits = 5): string {
  if (integer) return formatIntervalState(label, integer);
  const parts = labelParts(label);
  const [lower, upper = lower] = parts.map(parseBound);
  const size = Math.max(Math.abs(lower), Math.abs(upper)) / Math.abs(upper - lower);
  const needed = Number.isFinite(size) ? Math.min(Math.ceil(Math.log10(size)) + 2, 12) : 0;
  return joinParts(
    parts.map((part) => withNumber(part, (value) => formatSignificant(value, Math.max(digits, needed)))),
  );
}

/** The label with its numbers written in one way. */
export function formatIntervalState(label: string, integer: boolean): string {
  return joinParts(
    labelParts(label).map((part) => {
      if (INFINITE.test(part) || part.includes('∞')) return part.replace(/\s+/g, '');
      return withNumber(part, (value) => formatBound(value, integer));
    }),
  );
}

/** "2 - 5", or one number for both ends; NaN where the text is neither. */
export function rangeOf(text: string): [lower: number, upper: number] {
  const [lower, upper = lower] = labelParts(text).map((part) => (part ? parseBound(part) : Number.NaN));
  return [lower, upper];
}

/** The two ends of an interval, or the one text of a point state. */
function labelParts(label: string) {
  const parts = label.split(SEPARATOR);
  return (parts.length === 2 ? parts : [label]).map((part) => part.trim());
}

function withNumber(part: string, write: (value: number) => string) {
  const value = parseBound(part);
  return part && Number.isFinite(value) ? write(value) : part;
}

function joinParts([lower, upper = lower]: string[]) {
  return lower === upper ? lower : lower + SEPARATOR + upper;
}

/** The range of an expression that is just `Uniform(a, b)` with two plain numbers. */
export function uniformBounds(expression: string): { min: number; max: number } | undefined {
  const number = String.raw`\s*(-?(?:\d+\.?\d*|\.\d+))\s*`;
  const found = new RegExp(String.raw`^\s*Uniform\s*\(${number},${number}\)\s*$`).exec(expression);
  return found ? { min: Number(found[1]), max: Number(found[2]) } : undefined;
}
