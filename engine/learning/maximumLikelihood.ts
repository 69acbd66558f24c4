import { evaluateFormula } from '../../common/expressions/evaluateFormula';
import { lawParameters } from '../../common/laws/lawTable';
import type { ClassicalFitRecord, ClassicalTerm } from '../../common/routes/learningRouteTypes';
import { readExpression } from '../document/nodeExpression';
import { inverse, newtonMaximum } from '../numeric/optimise';
import { neverStop } from '../work/stop';
import type { Support } from './priorLaws';

export interface SoughtParameter {
  /** The node's id. */
  id: string;
  support: Support;
  /** Within its support, where it may not lie anywhere. */
  range?: [lower: number, upper: number];
  /** A likely value. */
  start: number;
  /** Over which the likelihood changes noticeably: of a place, a part of the values' spread. */
  step?: number;
}

/** A line without ends on which a parameter is sought. */
interface Line {
  to(value: number): number;
  from(place: number): number;
  slope(place: number): number;
}

const LINES: Record<Support, Line> = {
  real: { to: (x) => x, from: (u) => u, slope: () => 1 },
  positive: { to: Math.log, from: Math.exp, slope: Math.exp },
  unit: lineWithin([0, 1]),
};

function lineWithin([lower, upper]: [lower: number, upper: number]): Line {
  const width = upper - lower;
  return {
    to: (x) => Math.log((x - lower) / (upper - x)),
    from: (u) => lower + width / (1 + Math.exp(-u)),
    slope: (u) => width / (Math.exp(u) + 2 + Math.exp(-u)),
  };
}

/** On the line of a range: the last hundredth of it. */
const AT_END = 4.6;
const Z = 1.959963984540054;

/** The parameters that make the data most likely, with errors from the likelihood's curvature there. */
export function maximumFit(
  parameters: SoughtParameter[],
  logLikelihood: (values: number[]) => number,
  rows: number,
): ClassicalFitRecord {
  const lines = parameters.map(({ support, range }) => (range ? lineWithin(range) : LINES[support]));
  const start = Float64Array.from(parameters, ({ start: value }, i) => lines[i].to(value));
  const { place, value, curvature, settled } = newtonMaximum(
    (places, count) =>
      Float64Array.from({ length: count }, (_, i) => {
        const found = logLikelihood(lines.map((line, k) => line.from(places[k][i])));
        return Number.isNaN(found) ? -Infinity : found;
      }),
    start,
    Float64Array.from(parameters, ({ step = 0.05 }) => step),
    neverStop,
  );
  const covariance = inverse(curvature, place.length);
  const failures: string[] = [];
  const terms = parameters.map(({ id, range, step = 0.05 }, i): ClassicalTerm => {
    const line = lines[i];
    const error = Math.sqrt(covariance[i * place.length + i]);
    const estimate = line.from(place[i]);
    // On a line without ends an error this wide, or a place this far away, means that the data favour an end of the
    // parameter's range.
    const isAtEnd = range ? Math.abs(place[i]) > AT_END : Math.abs(place[i] - start[i]) > 500 * step;
    if (isAtEnd || !(error < 1000 * step)) {
      failures.push(`the data favour an extreme value of ${id}`);
      return { id, node: id, estimate };
    }
    const ci95: [number, number] = [line.from(place[i] - Z * error), line.from(place[i] + Z * error)];
    return { id, node: id, estimate, se: error * line.slope(place[i]), ci95, ciMethod: 'Wald' };
  });
  if (!settled) failures.push('the search ended before the highest likelihood was certain');
  return {
    method: 'maximum likelihood',
    failures,
    terms,
    fitStats: { logLik: value, aic: 2 * parameters.length - 2 * value, nUsed: rows },
  };
}

interface LawData {
  values: number[];
  /** What each of them counts; 1 without. */
  weights?: ArrayLike<number>;
  /** Values of which it is only known that they are above. */
  above?: number[];
}

/** The log-likelihood of values with the law that an expression states; `scope`: its names. */
export function lawLikelihood(
  text: string,
  scope: Record<string, number>,
  { values, weights, above = [] }: LawData,
): number {
  const expression = readLaw(text);
  const [a, b, c, d] = lawParameters(
    expression.law,
    expression.parameters.map((formula) => Number(evaluateFormula(formula, scope))),
  );
  const { law } = expression;
  if (law.check(a, b, c, d)) return -Infinity;
  let sum = 0;
  for (let i = 0; i < values.length; i++) sum += (weights?.[i] ?? 1) * law.logDensity(values[i], a, b, c, d);
  for (const value of above) sum += Math.log(law.survival(value, a, b, c, d));
  return sum;
}

const read = new Map<string, ReturnType<typeof parse>>();

function readLaw(text: string) {
  let law = read.get(text);
  if (!law) {
    if (read.size > 200) read.clear();
    read.set(text, (law = parse(text)));
  }
  return law;
}

function parse(text: string) {
  const expression = readExpression(text, 'ContinuousInterval');
  if (expression.kind !== 'law') throw new Error(`“${text}” is no law.`);
  return expression;
}
