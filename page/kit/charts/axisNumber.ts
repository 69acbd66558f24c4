import { withMinusSign } from '../../../common/text/minusSign';
import { typedNumber } from '../text/typedNumber';

export type NumberText = (value: number | null | undefined) => string;

const NOTHING = '—';

/** How an axis writes a value: two decimals, with an exponent where those would say nothing; "—" without one. */
export function axisNumber(value: number | null | undefined): string {
  if (typeof value !== 'number' || !Number.isFinite(value)) return NOTHING;
  const size = Math.abs(value);
  if (size !== 0 && (size < 0.01 || size >= 1e5)) return withMinusSign(value.toExponential(1));
  // Without a minus before a zero.
  return withMinusSign(String(Number(value.toFixed(2)) || 0));
}

/** So much of a chart's range may a number be away from its value. */
const MOST_ERROR = 1 / 40;

/** Writes the numbers of one chart as usual, but with more digits where they would tell too little of its range. */
export function numbersApart(values: readonly number[], usual: NumberText = axisNumber): NumberText {
  const finite = values.filter(Number.isFinite);
  const [least, greatest] = [Math.min(...finite), Math.max(...finite)];
  const range = greatest - least;
  const isExact = (value: number) => Math.abs(typedNumber(usual(value))! - value) <= MOST_ERROR * range;
  return range > 0 && !finite.every(isExact)
    ? numbersInSteps(range / 100, Math.max(-least, greatest))
    : usual;
}

/** Writes numbers rounded to the power of ten below the step; `largest` tells whether they need an exponent. */
export function numbersInSteps(step: number, largest: number): NumberText {
  const unit = 10 ** Math.floor(Math.log10(step));
  const hasExponent = largest >= 1e8 || largest < 1e-3;
  return (value) => {
    if (typeof value !== 'number' || !Number.isFinite(value)) return NOTHING;
    const rounded = Number((Math.round(value / unit) * unit).toPrecision(12)) || 0;
    return withMinusSign(hasExponent && rounded ? rounded.toExponential() : String(rounded));
  };
}
