/*
 * Turns a law of probability, given as a family with numbers, as text or as the stored statistics
 * of a result, into a Distribution, and reads curves and figures from one. Text is parsed into a
 * family and its numbers and then takes the same path as a spec, so both meet the same checks
 * before the law is built. Stored statistics give their exact form if they have one, else a law
 * from percentiles. Input that these checks turn down ends in a Refusal with a sentence for the
 * user.
 */
import type { SummaryStatistics } from '../../common/document/resultTypes';
import { evaluateFormula } from '../../common/expressions/evaluateFormula';
import { FormulaError, parseFormula } from '../../common/expressions/formula';
import { lawOf, lawParameters, parameterCounts } from '../../common/laws/lawTable';
import { windowOf } from '../../common/laws/truncation';
import { askedFigures } from '../../common/results/askedFigures';
import { type Distribution, storedDistribution } from '../../common/results/distribution';
import { exactDistribution } from '../../common/results/exactForm';
import type {
  EvaluatedCurve,
  EvaluationRequests,
  EvaluationResults,
} from '../../common/routes/analysisRouteTypes';
import { numberList } from '../document/foreignRecords';
import { Refusal } from '../work/refusal';
import { densityCurve } from './drawnDensity';

export interface LawSpec {
  family: string;
  params: number[];
  /**
   * Lower and upper bound; a null leaves that end open, so [null, 5] keeps what lies up to 5.
   */
  truncation?: [number | null, number | null];
}

/** Answers in the order asked. What is not known is null. */
export function evaluateRequests(law: Distribution, requests: EvaluationRequests): EvaluationResults {
  const { curve } = requests;
  const lists = Object.fromEntries(
    Object.entries(LISTS).flatMap(([name, isPercent]) => {
      const asked = requests[name as keyof typeof LISTS];
      return asked ? [[name, numbersIn(asked, name, isPercent)]] : [];
    }),
  );
  return { ...(curve && { curve: curveOf(law, curve) }), ...askedFigures(law, lists) };
}

/** What can be asked for, and whether by per cent. */
const LISTS = { exceed: false, cdf: false, quantiles: true, tailMeans: true, intervals: true };

function numbersIn(asked: unknown, name: string, isPercent: boolean) {
  const numbers = numberList(asked, name);
  // Negated so that NaN, which fails both comparisons, counts as wrong too.
  const wrong = isPercent ? numbers.find((each) => !(each >= 0 && each <= 100)) : undefined;
  if (wrong === undefined) return numbers;
  throw new Refusal(`${wrong} is no percentage: it must lie between 0 and 100.`);
}

/** A finite end of the support is drawn where the density there reaches this share of the peak. */
const VISIBLE = 0.001;

function curveOf(
  law: Distribution,
  { points = 200, range = 'auto', scale }: Partial<NonNullable<EvaluationRequests['curve']>>,
): EvaluatedCurve {
  const { quantile, lower, upper } = law;
  // At least 2 points, because the spacing below divides by count - 1.
  const count = Math.min(5000, Math.max(2, Math.round(points)));
  const source = law.stepped ? 'tabulated' : law.source;
  const chosen = Array.isArray(range) ? range.map(Number) : [quantile(0.0005), quantile(0.9995)];
  let [from, to] = chosen;
  // Negated so that NaN ends are refused; equal ends pass.
  if (!(from <= to) || to - from === Infinity)
    throw new Refusal('The range of the curve must run from a lower to a higher number.');
  if (law.discrete) {
    // A range that holds no whole number, such as 0.2 to 0.8, gives first 1 and last 0 and hence
    // no bars.
    const [first, last] = [Math.ceil(from), Math.floor(to)];
    // Neighbours share a bar once there are more whole numbers than points: 0 to 999 with 200
    // points gives step 5, and the first bar stands at 0 with cdf(4) - cdf(-1).
    const step = Math.max(1, Math.ceil((last - first + 1) / count));
    const massFrom = (start: number, end: number) =>
      end === start ? law.mass(start) : law.cdf(end) - law.cdf(start - 1);
    const bars = Array.from(
      { length: Math.max(0, Math.ceil((last - first + 1) / step)) },
      (_, i): [number, number] => {
        const start = first + i * step;
        return [start, massFrom(start, Math.min(last, start + step - 1))];
      },
    );
    return { kind: 'pmf', points: bars, source };
  }
  const at = densityCurve(law);
  if (range === 'auto' && from < to) {
    const heights = Array.from({ length: 65 }, (_, i) => at(from + (i * (to - from)) / 64));
    // Infinite heights are left out, or no finite density could reach the visible share of the
    // peak.
    const peak = Math.max(...heights.filter(Number.isFinite));
    const nudge = 1e-9 * (to - from);
    // Looks just inside the end, as the density may jump at the end itself. The negation also
    // takes in an infinite density. An exponential law is highest at 0, so its curve starts there
    // and not at the 0.0005 quantile.
    if (Number.isFinite(lower) && !(at(lower + nudge) <= VISIBLE * peak)) from = lower;
    if (Number.isFinite(upper) && !(at(upper - nudge) <= VISIBLE * peak)) to = upper;
  }
  const log = scale === 'log' && to > 0;
  // A logarithmic scale cannot start at 0 or below, so the start moves to a positive number, at
  // least a millionth of the upper end.
  if (log && !(from > 0)) from = Math.max(quantile(0.0005), to * 1e-6);
  const xs = Array.from({ length: count }, (_, i) => {
    const t = i / (count - 1);
    if (i === count - 1) return to;
    // Equal ratios on a logarithmic scale: 1 to 100 in three points gives 1, 10, 100.
    return log ? from * (to / from) ** t : from + t * (to - from);
  });
  // A density may be infinite or jump exactly at its end.
  const inset = 1e-9 * (to - from);
  const height = (x: number) => {
    const y = at(x);
    return Number.isFinite(y) && y > 0 ? y : at(Math.min(to - inset, Math.max(from + inset, x)));
  };
  return {
    kind: 'density',
    points: xs
      .map((x): [number, number] => [x, height(x)])
      .filter(([x, y]) => Number.isFinite(x) && Number.isFinite(y)),
    source,
  };
}

/** A law with its numbers, or a sentence that says what is wrong with them. */
export function lawOfSpec({ family, params, truncation }: LawSpec): Distribution {
  const law = lawOf(family);
  const numbers = (Array.isArray(params) ? params : []).map(Number);
  const bounds = Array.isArray(truncation) ? truncation : [];
  const component = { family, params: numbers, weight: 1 };
  if (!law) {
    // Without an entry from lawOf only these two families go on, and they skip the checks below.
    if (family !== 'Atom' && family !== 'Tabulated') throw new Refusal(`There is no law “${family}”.`);
    return exactDistribution({ kind: 'mixture', components: [component] });
  }
  const [least, most] = parameterCounts(law);
  if (numbers.length < least || numbers.length > most || numbers.some(Number.isNaN)) {
    throw new Refusal(`${family} takes these numbers: ${law.parameters.join(', ')}.`);
  }
  const [a, b, c, d] = lawParameters(law, numbers);
  const problem = law.check(a, b, c, d);
  if (problem) throw new Refusal(problem);
  const [from, to] = [bounds[0] ?? -Infinity, bounds[1] ?? Infinity];
  // Comes after law.check, so the window is computed from accepted parameters only.
  if (!(windowOf(law, from, to, a, b, c, d).mass > 0))
    throw new Refusal(`Nothing of ${family} lies between the two bounds.`);
  return exactDistribution({ kind: 'mixture', components: [{ ...component, truncation: [from, to] }] });
}

/** One call of a law with constant arguments, such as Gamma(2, 1.5). */
export function lawOfText(text: string): Distribution {
  try {
    const call = parseFormula(text);
    if (call.kind !== 'call') throw new Refusal(`“${text}” is no law.`);
    const law = lawOf(call.name);
    const numbers = call.args.map((argument) => Number(evaluateFormula(argument)));
    const most = law ? parameterCounts(law)[1] : numbers.length;
    // The splice also shortens numbers, so it must run before they are passed on. With most = 2,
    // the arguments 2, 1.5, 0, 10 become parameters 2, 1.5 and bounds 0, 10; three arguments stay
    // together and lawOfSpec refuses their count.
    const bounds = law?.truncatable && numbers.length === most + 2 ? numbers.splice(most) : undefined;
    return lawOfSpec({
      family: call.name,
      params: numbers,
      truncation: bounds as [number, number] | undefined,
    });
  } catch (error) {
    if (error instanceof FormulaError) throw new Refusal(`“${text}” cannot be read: ${error.message}`);
    throw error;
  }
}

/** The exact law of a result, else what its percentiles tell. */
export function lawOfStatistics(summaryStatistics: SummaryStatistics): Distribution {
  const { exactForm } = summaryStatistics;
  if (exactForm) {
    // The lists are checked at run time because a stored form may not match its declared type.
    const lists = exactForm.kind === 'pmf' ? [exactForm.values, exactForm.probs] : [exactForm.components];
    if (!lists.every(Array.isArray)) throw new Refusal('The law of this result cannot be read.');
    return exactDistribution(exactForm);
  }
  const law = storedDistribution({ summaryStatistics }, { type: 'ContinuousInterval' });
  if (law) return law;
  throw new Refusal(
    'This result holds neither a law nor percentiles, so no other figure can be read from it.',
  );
}
