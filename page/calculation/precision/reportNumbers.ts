import { formatSignificant } from '../../../common/document/stateIntervals';

/** A share in per cent: "3.4%", "25%". */
export function sharePercent(share: number): string {
  return `${(100 * share).toFixed(share < 0.1 ? 1 : 0)}%`;
}

/** Behind a sharpened figure: half of the interval around it. */
export function halfWidthText(halfWidth: number | undefined, format = figureValue): string {
  return typeof halfWidth === 'number' ? `±${format(halfWidth)}` : '(error unknown)';
}

/** A figure with four digits, a very large or small one with its exponent. */
export function figureValue(value: number): string {
  const size = Math.abs(value);
  return size >= 100_000 || (size > 0 && size < 0.001) ? value.toExponential(3) : formatSignificant(value, 4);
}
