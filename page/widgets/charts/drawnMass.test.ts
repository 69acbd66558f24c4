/*
 * Checks that the area under a drawn outline matches the probability that the law itself gives to
 * the same stretch. Each law is cut into bins in two ways, and only the labels and shares of these
 * bins go through chart input, scales and outline. The area is then compared with the cumulative
 * distribution at each vertex, for the whole law and for two typed ranges.
 */
import { expect, test } from 'vitest';
import type { Model, Node } from '../../../common/document/documentTypes';
import { distributionCdf } from '../../../common/laws/lawCdf';
import type { Curve } from '../../../common/results/densityCurves';
import { distributionOutline } from './distributionOutline';
import { marginalChartScales } from './marginalChartScales';
import { chartPropsFromInput, nodeChartInput } from './nodeChartInput';

type Cdf = (x: number) => number;

const law =
  (name: string, ...params: number[]): Cdf =>
  (x) =>
    distributionCdf(name, params, x);
const mixed =
  (first: Cdf, second: Cdf): Cdf =>
  (x) =>
    0.5 * first(x) + 0.5 * second(x);

/**
 * Bisection over -1e9 to 1e9, so the cumulative function must not fall and the wanted value must
 * lie in between. A hundred halvings use up the precision of a double.
 */
function quantile(cdf: Cdf, share: number): number {
  let [lo, hi] = [-1e9, 1e9];
  for (let i = 0; i < 100; i++) {
    const middle = (lo + hi) / 2;
    if (cdf(middle) < share) lo = middle;
    else hi = middle;
  }
  return hi;
}

/** As the particle engine tells its draws: even ranges, and one for all that lies far out at either end. */
function evenEdges(cdf: Cdf) {
  // Sixty equal bins between the 0.5% and 99.5% quantiles, and one wide bin at either end, make 62
  // bins from 63 edges.
  const [least, from, to, most] = [1e-5, 0.005, 0.995, 1 - 1e-5].map((share) => quantile(cdf, share));
  return [least, ...Array.from({ length: 61 }, (_, i) => from + (i * (to - from)) / 60), most];
}

/** As discretisation makes them: narrow where much changes, over many powers of ten in a long tail. */
function unevenEdges(cdf: Cdf) {
  // Six edges in each tail and 19 in steps of 5% between them make 31 edges, so 30 bins of very
  // uneven width.
  const tail = [1e-8, 1e-6, 1e-4, 1e-3, 0.005, 0.02];
  const body = Array.from({ length: 19 }, (_, i) => (i + 1) / 20);
  return [...tail, ...body, ...tail.map((share) => 1 - share).reverse()].map((share) => quantile(cdf, share));
}

/** The greatest difference between the shares of the seen stretch as drawn and as the law has them. */
function misplaced(cdf: Cdf, edges: number[], domain?: [number, number]) {
  const configuration = { type: 'ContinuousInterval' as const };
  const node: Node = { id: 'x', name: 'x', configuration, chart: domain && { domain } };
  const network = { id: 'n', name: 'n', nodes: [node], links: [] };
  const model: Model = { networks: [network], dataSets: [] };
  const resultValues = edges
    .slice(1)
    .map((hi, i) => ({ label: `${edges[i]} - ${hi}`, value: cdf(hi) - cdf(edges[i]) }));
  const input = nodeChartInput(model, network, node, { node: 'x', resultValues })!;
  const scales = marginalChartScales({ ...chartPropsFromInput(input), width: 400, height: 300 }, {});
  const line = distributionOutline(scales.distributions[0], scales)!;
  const [from, to] = [line[0][0], line.at(-1)![0]];
  // With a typed range the line has to reach both of its ends exactly, not stop at the nearest
  // bin.
  if (domain) expect([from, to]).toEqual(domain);
  else {
    expect(cdf(to) - cdf(from)).toBeGreaterThan(0.975);
    // What nearly always happens is no line at the edge.
    expect(quantile(cdf, 0.95) - quantile(cdf, 0.05)).toBeGreaterThan(0.2 * (to - from));
  }
  // Sums trapezoids from left to right, so the callback depends on the order of map. Because of
  // the slice, line[i] is the vertex before the current one. Comparing running totals also finds
  // area that is right in sum but in the wrong place.
  let drawn = 0;
  return Math.max(
    ...line.slice(1).map(([x, y]: Curve[number], i) => {
      drawn += ((x - line[i][0]) * (y + line[i][1])) / 2;
      return Math.abs(drawn - (cdf(x) - cdf(from)));
    }),
  );
}

test.each<[string, Cdf]>([
  ['a bell', law('Normal', 50, 9)],
  ['a triangle', law('Triangle', 35, 70, 42)],
  ['an even law', law('Uniform', 3, 9)],
  ['a fall from the lower end', law('Exponential', 0.1)],
  ['a long tail', law('LogNormal', 8, 1.4)],
  ['a longer one', law('Pareto', 5, 1.8)],
  ['two humps', mixed(law('Normal', 0, 1), law('Normal', 8, 4))],
])('%s is drawn where its values lie, whole and through a range', (_, cdf) => {
  for (const edges of [evenEdges(cdf), unevenEdges(cdf)]) {
    // The bounds are amounts of probability: 0.06 for the whole law, 0.025 for its middle 40%, and
    // 0.004 for the stretch from 60% to 90%.
    expect(misplaced(cdf, edges)).toBeLessThan(0.06);
    expect(misplaced(cdf, edges, [quantile(cdf, 0.3), quantile(cdf, 0.7)])).toBeLessThan(0.025);
    expect(misplaced(cdf, edges, [quantile(cdf, 0.6), quantile(cdf, 0.9)])).toBeLessThan(0.004);
  }
});
