import type { ResultValue } from '../../../common/document/resultTypes';
import { grouped } from '../../../common/text/countTexts';

/** With fewer supporting particles (probability × particles) a state shows its upper bound, not an error. */
export const FEW_PARTICLES_SUPPORT = 10;
/** An exact figure with a smaller numerical error is a closed form. */
const NEGLIGIBLE_ERROR = 1e-12;
/** Turns a state's standard error into half of its 90 % interval. */
const ONE_SIDED_95 = 1.6448536;

/** Whether some state's error is wider than the precision asked for. */
export function stateErrorTooWide(
  probabilities: readonly number[],
  errors: readonly (number | undefined)[],
  forced: boolean,
  target: number,
): boolean {
  return (
    forced ||
    probabilities.some((p, i) => {
      const error = errors[i] ?? 0;
      const scale = Math.max(p, Math.sqrt(p * (1 - p)));
      return p > 0 && error > 0 && Number.isFinite(error) && (ONE_SIDED_95 * error) / scale > target;
    })
  );
}

/** Where a figure comes from that has no error of its own. */
interface FigureOrigin {
  observed?: boolean;
  /** The source's name and network. */
  fedFrom?: string;
}

export function stateSourceWords({ observed, fedFrom }: FigureOrigin): string {
  if (observed) return 'observed';
  return fedFrom ? 'as its source' : 'not measured';
}

export function unreachedStateText(particles?: number, largestError?: string): string {
  const missed = particles ? `${grouped(particles)} particles` : 'the particles';
  const others = largestError ? ` The node's other states have errors up to ${largestError}.` : '';
  return `No particle reached this state: the figure is the largest probability ${missed} could miss.${others}`;
}

interface FigureError extends FigureOrigin {
  hasError?: boolean;
  /** The error is that of `top`, a rare state. */
  rare?: boolean;
  top?: Pick<ResultValue, 'label'>;
}

export function fedOrObservedErrorText({ observed, fedFrom, hasError, rare, top }: FigureError): string {
  if (observed) return 'An observation: no sampling error.';
  if (fedFrom && !hasError)
    return `A fed input: its law is its source's (${fedFrom}), and so is its precision.`;
  if (hasError && rare && top) return `Error on P(${top.label}), the less likely state.`;
  if (hasError) return 'The largest error on its states’ probabilities.';
  return 'Sampled, with no error measured for this figure (for example a single population quantile, such as a value at risk).';
}

/** The numerical error of an exact figure, beside the sampling error that 1,000 particles would leave. */
export function exactErrorText(bound?: number | null, samplingError?: number | null): string | undefined {
  if (typeof bound !== 'number' || !Number.isFinite(bound)) return undefined;
  if (bound <= NEGLIGIBLE_ERROR) return 'exact - closed form';
  const text = `exact - numerical error at most ±${exactBoundDigits(bound)}`;
  if (typeof samplingError !== 'number' || !Number.isFinite(samplingError) || samplingError <= 0) return text;
  const ratio = samplingError / bound;
  const share = ratio >= 2 ? `about 1/${grouped(Number(ratio.toPrecision(1)))} of` : 'about';
  return `${text} (${share} the sampling error at 1,000 particles)`;
}

/** One digit, a half rounded up as it is written. */
function exactBoundDigits(bound: number): string {
  const [mantissa, exponent] = bound.toExponential(6).split('e');
  const rounded = Number(`${Math.round(Number(mantissa))}e${exponent}`);
  if (bound < 1e-6) return rounded.toExponential(0);
  return rounded.toFixed(Math.max(0, -Math.floor(Math.log10(rounded))));
}
