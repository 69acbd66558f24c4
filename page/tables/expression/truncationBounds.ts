import { isOneArgument } from '../../../common/expressions/expressionCall';
import { OPEN_BOUND } from '../../../common/laws/truncation';

/** The two last arguments of a law that is cut off, as texts. */
export type TruncationWindow = readonly [lower: string, upper: string];
type Ends = readonly [low: number, high: number];

/** The bounds as the fields show them: nothing for an open end and for the law's own end. */
export function shownBounds(window: TruncationWindow | undefined, support: Ends): TruncationWindow {
  return [boundDisplayText(window?.[0], support[0]), boundDisplayText(window?.[1], support[1])];
}

function boundDisplayText(text: string | undefined, supportEnd: number): string {
  if (!text?.trim() || isOpenBound(text)) return '';
  return Number.isFinite(supportEnd) && Number(text) === supportEnd ? '' : text;
}

function isOpenBound(text: string): boolean {
  return Number.isFinite(Number(text)) && Math.abs(Number(text)) >= OPEN_BOUND;
}

/** An open side is stored as the law's own end, or as a number beyond all others. */
function boundToStore(text: string, side: 'lower' | 'upper', [low, high]: Ends): string {
  const end = side === 'lower' ? low : high;
  const open = side === 'lower' ? -OPEN_BOUND : OPEN_BOUND;
  return text.trim() || String(Number.isFinite(end) ? end : open);
}

export function windowToStore([lower, upper]: TruncationWindow, support: Ends): TruncationWindow {
  return [boundToStore(lower, 'lower', support), boundToStore(upper, 'upper', support)];
}

/** The bounds for other parameters: a side that was open stays open when the law's own end moves. */
export function windowAfter(window: TruncationWindow, before: Ends, after: Ends): TruncationWindow {
  return windowToStore(shownBounds(window, before), after);
}

/** Why the bounds cannot be used: "empty" says nothing, the others are told. */
export function boundsProblem(
  window: TruncationWindow,
  support: Ends,
  massIn?: (lower: number, upper: number) => number,
): 'empty' | 'broken' | 'inverted' | 'nothing left' | undefined {
  const typed = window.filter((text) => text.trim());
  if (!typed.length) return 'empty';
  if (!typed.every(isOneArgument)) return 'broken';
  const [low, high] = typed.map(Number);
  if (typed.length === 2 && Number.isFinite(low) && Number.isFinite(high) && high <= low) return 'inverted';
  const [lower, upper] = windowToStore(window, support).map(Number);
  const isNumeric = Number.isFinite(lower) && Number.isFinite(upper);
  return massIn && isNumeric && massIn(lower, upper) <= 1e-12 ? 'nothing left' : undefined;
}

/** "Truncated 0 – 10"; what the button says. */
export function truncationWords([lower, upper]: TruncationWindow): string {
  if (lower && upper) return `Truncated ${lower} – ${upper}`;
  if (upper) return `Truncated below ${upper}`;
  return lower ? `Truncated above ${lower}` : 'Truncate';
}
