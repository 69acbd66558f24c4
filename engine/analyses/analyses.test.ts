/*
 * Puts questions to one running engine and checks its answers against figures worked out here: a
 * full enumeration for a small network of labelled nodes, and closed formulas for a network of
 * normal ones. Tests that need a calculation first await calculated, which runs it and hands back
 * a function that asks about that same run by its model token. Two models share their networks and
 * differ in calculation mode, so that computed answers can be the yardstick for drawn ones. The
 * margins for drawn figures follow from the number of particles, so changing a count or a
 * parameter means working them out again.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import type { Case, Model, Node } from '../../common/document/documentTypes';
import { startEngine, type TestEngine } from '../testing/bundledEngine';

let engine: TestEngine;
// The start gets a full minute, more than Vitest grants a hook by default, and without it a slow
// start would fail the whole file.
beforeAll(async () => {
  engine = await startEngine();
}, 60_000);
afterAll(() => engine.stop());

/**
 * Each row of probabilities belongs to a state and each column to a combination of the parents'
 * states, so a node without parents needs rows of one entry.
 */
const labelled = (id: string, states: string[], probabilities: number[][]): Node => ({
  id,
  name: id,
  configuration: { type: 'Labelled', states, table: { type: 'Manual', probabilities } },
});
/**
 * An expression refers to other nodes by id. In the networks below each id used this way also has
 * a link to the node.
 */
const numeric = (id: string, expression: string): Node => ({
  id,
  name: id,
  configuration: {
    type: 'ContinuousInterval',
    simulated: true,
    table: { type: 'Expression', expressions: [expression] },
  },
});
/**
 * A link is a string of two characters, parent first: 'ab' becomes parent a and child b. This
 * works only while ids are single characters, as a longer id would be cut to its first letter.
 */
const network = (id: string, nodes: Node[], links: string[] = []) => ({
  id,
  name: id,
  nodes,
  links: links.map((link) => ({ parent: link[0], child: link[1] })),
});

const A = [0.7, 0.3];
const D = [0.6, 0.4];
/** By state of b, then by a and d. */
const B = [
  [0.5, 0.1, 0.2, 0.3],
  [0.3, 0.6, 0.2, 0.3],
  [0.2, 0.3, 0.6, 0.4],
];
/**
 * Rows are the states of c and columns those of b, so given b = z, c is on with 0.8.
 */
const C = [
  [0.9, 0.5, 0.2],
  [0.1, 0.5, 0.8],
];
/**
 * Turns a plain list of shares into the one-column table of a node without parents: [0.7, 0.3]
 * becomes [[0.7], [0.3]].
 */
const column = (shares: number[]) => shares.map((share) => [share]);
/**
 * a and d are independent causes of b, and c depends on b alone. A finding on b or c therefore
 * makes a and d depend on one another, which several tests rely on. The order of the links to b, a
 * before d, matches the columns of B.
 */
const tree = network(
  'tree',
  [
    labelled('a', ['no', 'yes'], column(A)),
    labelled('d', ['low', 'high'], column(D)),
    labelled('b', ['x', 'y', 'z'], B),
    labelled('c', ['off', 'on'], C),
  ],
  ['ab', 'db', 'bc'],
);
/**
 * The second parameter of Normal is a variance. So y has mean 3·10 + 5·0 = 30 and variance 9·4 +
 * 25·1 + 39 = 100, a standard deviation of 10. Its covariance with x is 3·4 = 12, which gives a
 * correlation of 12 / (2·10) = 0.6. The expected figures below rest on these numbers. s is a
 * product of two normal nodes and so not normal itself.
 */
const normal = network(
  'normal',
  [
    numeric('x', 'Normal(10, 4)'),
    numeric('w', 'Normal(0, 1)'),
    numeric('y', 'Normal(3 * x + 5 * w, 39)'),
    numeric('s', 'Arithmetic(x * w)'),
  ],
  ['xy', 'wy', 'xs', 'ws'],
);
/**
 * With 40,000 particles the mean of x, whose standard deviation is 2, has a standard error of
 * 2/√40,000 = 0.01.
 */
const model: Model = {
  id: 'analyses',
  networks: [tree, normal],
  dataSets: [],
  settings: { particle: { count: 40_000 } },
};
/**
 * The settings are replaced as a whole by the spread, so the particle count has to be repeated
 * here to stay equal to that of the model above.
 */
const sampled: Model = {
  ...model,
  id: 'sampled',
  settings: { particle: { count: 40_000, calculationMode: 'sampled' } },
};
const data: Case = { id: 'Case 1', observations: [], results: [] };
const finding = (node: string, value: string | number) => ({ node, entries: [{ value, weight: 1 }] });
/**
 * Takes a string apart into one node per character, in that order: 'adb' asks for a, d and b. The
 * order decides which cell or axis a node ends up in.
 */
const named = (ids: string) => Array.from(ids, (node) => ({ node }));

/**
 * Calculates one case of a document and returns a function for asking about it. The fields of
 * request come last in the message, so a test can override the particle flag or add settings such
 * as networkIds.
 */
async function calculated(document: Model, observations: Case['observations'] = [], request: object = {}) {
  const { modelToken, message } = await engine.ask('calculate/stream', {
    model: document,
    dataSets: [{ ...data, observations }],
    particle: true,
    ...request,
  });
  // A failed calculation stops the test here. Otherwise the analyses would be asked about a run
  // that did not succeed, and the test would fail further on for a less obvious reason.
  if (message) throw new Error(message);
  return async (route: string, config: object) => {
    const { results, messages } = await engine.ask(`tools/${route}`, {
      modelToken,
      config: { dataSet: data.id, ...config },
    });
    // Where there are no results the messages come back as one string, so a test can compare a
    // refusal directly with the expected words.
    return results ?? messages.join(' ');
  };
}

/** Every combination of the states of a, d, b and c with its probability. */
const combinations = A.flatMap((pa, a) =>
  D.flatMap((pd, d) =>
    B.flatMap((row, b) => C.map((given, c) => ({ a, d, b, c, share: pa * pd * row[2 * a + d] * given[b] }))),
  ),
);

/**
 * Adds up the enumerated combinations into a table of two nodes, rows by x and columns by y. The
 * states of a, d, b and c are numbers here, counted from 0. One combination, for example, is a =
 * no, d = low, b = x, c = off with 0.7 · 0.6 · 0.5 · 0.9 = 0.189.
 */
function jointOf(x: 'a' | 'd' | 'b' | 'c', y: 'a' | 'd' | 'b' | 'c', among = combinations) {
  // Dividing by the sum of what is left makes the table conditional: with only the combinations
  // where c is on, the shares again add up to 1.
  const all = among.reduce((sum, { share }) => sum + share, 0);
  const table: number[][] = [];
  for (const each of among) {
    table[each[x]] ??= [];
    table[each[x]][each[y]] = (table[each[x]][each[y]] ?? 0) + each.share / all;
  }
  return table;
}

/**
 * Mutual information in bits: the sum of p · log2(p / (row sum · column sum)). Each entry must be
 * above zero, since 0 · log2(0) is NaN in JavaScript. The tables above contain no zeros, so the
 * joint tables made from them have none either.
 */
function bitsOf(table: number[][]) {
  const rows = table.map((row) => row.reduce((a, b) => a + b, 0));
  const columns = table[0].map((_, j) => table.reduce((sum, row) => sum + row[j], 0));
  return table
    .flatMap((row, i) => row.map((p, j) => p * Math.log2(p / rows[i] / columns[j])))
    .reduce((a, b) => a + b, 0);
}

describe('discrete networks', () => {
  test('pairs are computed from all combinations that the findings leave', async () => {
    const ask = await calculated(model, [finding('c', 'on')]);
    // State 1 of c is 'on', the same finding that the engine was given.
    const left = combinations.filter(({ c }) => c === 1);
    const { cells } = await ask('dependency', { nodes: named('adb') });
    // The cells come as the pairs of the list a, d, b: first with second, first with third, second
    // with third. This list has to keep that order.
    const pairs = [jointOf('a', 'd', left), jointOf('a', 'b', left), jointOf('d', 'b', left)];
    pairs.forEach((table, i) => {
      // a and d are independent without findings. The finding on c, a descendant of both, ties
      // them together, so the engine must report them as one block and not as independent.
      expect(cells[i]).toMatchObject({ exact: true, sameBlock: true });
      expect(cells[i].mi).toBeCloseTo(bitsOf(table), 10);
    });
    const { kind, joint } = await ask('bivariate', { nodes: named('ab') });
    expect(kind).toBe('heatmap');
    // Rounding both sides to ten decimals as text lets whole tables be compared at once, without
    // failing on the last bits of a sum taken in another order.
    expect(joint.flat().map((share: number) => share.toFixed(10))).toEqual(
      pairs[1].flat().map((share) => share.toFixed(10)),
    );
    const { arcs } = await ask('arcstrength', {});
    // The link from a to b must give the same bits as the pair in the matrix, again under the
    // finding on c.
    expect(arcs.find(({ parent }: { parent: string }) => parent === 'a').mi).toBeCloseTo(
      bitsOf(pairs[1]),
      10,
    );
  });

  test('both engines find what moves a state most', async () => {
    const ask = await calculated(model);
    const config = { network: 'tree', targetNode: 'c', sensitivityNodes: ['a', 'd', 'b'] };
    const particle = await ask('sensitivity', { ...config, engine: 'tpx' });
    // This request carries no token. The model goes along with its case in dataSets, and the
    // config names no engine.
    const { results: discretised } = await engine.ask('tools/sensitivity', {
      model: { ...model, dataSets: [data] },
      config,
    });
    for (const report of [particle, discretised]) {
      const { mutualInformation, tornadoGraphs, tables } = report;
      // The ranking is by information, not by the order of the config, which lists b last. b is
      // the direct parent of c, and a moves c more than d does.
      expect(mutualInformation.map((row: { sensitivityNode: string }) => row.sensitivityNode)).toEqual([
        'b',
        'a',
        'd',
      ]);
      expect(mutualInformation[0].mi).toBeCloseTo(bitsOf(jointOf('b', 'c')), 10);
      // The chance of c being on for each state of a. For a = no, b is x, y or z with 0.34, 0.42
      // and 0.24, which gives 0.034 + 0.21 + 0.192 = 0.436. For a = yes it is 0.56, so the bar is
      // 0.124 long.
      const on = jointOf('a', 'c').map((row) => row[1] / (row[0] + row[1]));
      expect(tornadoGraphs[1]).toMatchObject({ targetState: 'on' });
      // The first bar is that of a, the first input of the config, although b leads the ranking by
      // information.
      expect(tornadoGraphs[1].graphBars[0]).toMatchObject({ labelMin: 'no', labelMax: 'yes' });
      expect(tornadoGraphs[1].graphBars[0].diff).toBeCloseTo(on[1] - on[0], 10);
      expect(tables[0].rows[1][2]).toBeCloseTo(on[1], 10);
    }
  });
});

test('linked copies of a node are one input, that of the target’s network, and none of their own', async () => {
  // The second one has the same states in another order.
  const copy = network('copy', [labelled('a', ['yes', 'no'], column([0.5, 0.5])), numeric('fee', '5')]);
  // The inner spread replaces the networks of the model, and the links between networks are added
  // beside them. The link makes a of the tree the source of a in the copy, despite the copy's own
  // table of 0.5 each.
  const joined = {
    ...{ ...model, id: 'joined', networks: [tree, copy] },
    links: [{ sourceNetwork: 'tree', sourceNode: 'a', targetNetwork: 'copy', targetNode: 'a' }],
  };
  const ask = await calculated(joined);
  const sensitivityNodes = ['tree', 'copy'].map((id) => ({ node: 'a', network: id }));
  // Asks with both copies as inputs and returns the networks of those that were kept, so the
  // expectations show which copy stood for the pair.
  const told = async (target: object) => {
    const config = { engine: 'tpx', ...target, sensitivityNodes };
    const { mutualInformation } = await ask('sensitivity', config);
    return mutualInformation.map((row: { sensitivityNetwork: string }) => row.sensitivityNetwork);
  };
  expect(await told({ targetNode: 'b', targetNetwork: 'tree' })).toEqual(['tree']);
  // Here the target is itself one of the linked copies. Neither copy can be an input for it, and
  // the answer is an empty list rather than an error.
  expect(await told({ targetNode: 'a', targetNetwork: 'copy' })).toEqual([]);
});

test('an input that was observed moves nothing, whichever engine is asked', async () => {
  const observations = [finding('x', 10)];
  const config = { network: 'normal', targetNode: 'y', sensitivityNodes: ['x', 'w'] };
  const ask = await calculated(model, observations);
  // The case with its observation has to be part of the model here, since the request does not
  // refer to the earlier calculation.
  const { results: discretised } = await engine.ask('tools/sensitivity', {
    model: { ...model, dataSets: [{ ...data, observations }] },
    config,
  });
  for (const report of [await ask('sensitivity', { ...config, engine: 'tpx' }), discretised]) {
    // x is reported as not covered instead of getting a bar of length zero. That leaves one bar,
    // the one of w.
    expect(report.reportSummary.driversNotCovered).toEqual(['x']);
    expect(report.tornadoGraphs[0].graphBars).toHaveLength(1);
  }
});

describe('what draws show agrees with what is computed', () => {
  test('pairs, also where findings make independent nodes depend on one another', async () => {
    for (const observations of [[], [finding('y', 45)]]) {
      // The model order fixes which answer is which: the computed one first, the drawn one second.
      // Promise.all keeps that order whichever finishes first.
      const [exact, drawn] = await Promise.all(
        [model, sampled].map(async (each) =>
          (await calculated(each, observations))('dependency', { nodes: named('xw') }),
        ),
      );
      const [[computed], [estimated]] = [exact.cells, drawn.cells];
      // Given y: covariance -3·4·5·1/100 and variances 4 - 12²/100, 1 - 5²/100.
      const pearson = observations.length ? -0.6 / Math.sqrt(2.56 * 0.75) : 0;
      expect(computed.pearson).toBeCloseTo(pearson, 10);
      expect(computed.exact).toBe(true);
      // Without a finding the independence follows from the graph, so even the sampled model must
      // report an exact zero and not the small correlation its draws happen to show.
      if (!observations.length) expect(estimated).toMatchObject({ exact: true, independent: true, mi: 0 });
      else {
        // Five standard errors leave chance almost no room to fail the test, while an estimate
        // that is off by more than its own stated error still does.
        expect(Math.abs(estimated.pearson - pearson)).toBeLessThan(5 * estimated.pearsonSe);
        expect(Math.abs(estimated.spearman - computed.spearman)).toBeLessThan(5 * estimated.pearsonSe);
        expect(Math.abs(estimated.mi - computed.mi)).toBeLessThan(0.02);
      }
    }
  });

  test('the plot of a pair shows the figures of the matrix', async () => {
    const ask = await calculated(sampled);
    const nodes = named('wx');
    // The sampled model is used so that the pair is plotted as points. Its pearson is passed on to
    // the next expectation as the matrix gave it.
    const [{ pearson }] = (await ask('dependency', { nodes })).cells;
    const plot = await ask('bivariate', { nodes });
    expect(plot).toMatchObject({ kind: 'scatter', pearson, exact: true, independent: true });
    // x is the second node and so the vertical axis. For independent nodes the line is flat at the
    // mean of x, 10, and the margin of 0.1 is ten standard errors of that mean.
    expect(plot.regression.slope).toBe(0);
    expect(Math.abs(plot.regression.intercept - 10)).toBeLessThan(0.1);
  });

  test('a numeric target swept through an input, by all three ways', async () => {
    const config = {
      network: 'normal',
      targetNode: 'y',
      sensitivityNodes: ['x', 's'],
      reportSettings: {
        percentiles: [5, 50, 95],
        sensLowerPercentileValue: 10,
        sensUpperPercentileValue: 90,
      },
    };
    const reports = await Promise.all(
      [model, sampled].map(async (each) =>
        (await calculated(each))('sensitivity', { ...config, engine: 'tpx' }),
      ),
    );
    const [exact, drawn] = reports.map(({ sensitivityCurves }) => sensitivityCurves[0].points);
    // The curve has ten points, and the loop below pairs those of the exact and the drawn report
    // by position.
    expect(exact).toHaveLength(10);
    // The mean of y rises by 3 for each unit of x, and the range of x ends at its outer percentiles.
    const { results } = await engine.ask('tools/sensitivity', {
      model: { ...model, dataSets: [data] },
      config,
    });
    // For two normal nodes the information is -½ · log2(1 - r²). With r = 0.6 that is -½ ·
    // log2(0.64), about 0.32 bits.
    expect(reports[0].mutualInformation[0].mi).toBeCloseTo(-0.5 * Math.log2(1 - 0.36), 10);
    exact.forEach((point: { x: number; mean: number; percentiles: Record<string, number> }, i: number) => {
      // w has mean 0, so the mean of y given x is 3x without a constant.
      expect(Math.abs(point.mean - 3 * point.x)).toBeLessThan(0.05);
      expect(Math.abs(drawn[i].mean - point.mean)).toBeLessThan(0.8);
      for (const percent of ['5', '50', '95'])
        expect(Math.abs(drawn[i].percentiles[percent] - point.percentiles[percent])).toBeLessThan(1.6);
    });
    // The first graph is that of the mean and its first bar that of x. The bars stand in the order
    // exact, drawn, discretised, and bars[0] is the measure for the others.
    const bars = [...reports, results].map(({ tornadoGraphs: [mean] }) => mean.graphBars[0]);
    for (const { diff, valueMin, valueMax, inputMin, inputMax } of bars) {
      expect(Math.abs(diff - bars[0].diff)).toBeLessThan(1.5);
      // An end of a bar names where the input is there on average, not the middle of its range.
      expect(Math.abs(valueMin - 3 * inputMin)).toBeLessThan(0.8);
      expect(Math.abs(valueMax - 3 * inputMax)).toBeLessThan(0.8);
    }
    // Only the exact report is held to eight decimals, as the other two carry errors of sampling
    // or of intervals.
    expect(bars[0].valueMax).toBeCloseTo(3 * bars[0].inputMax, 8);
  });

  test('percentiles of the user’s choice among the statistics', async () => {
    const config = {
      network: 'normal',
      targetNode: 'y',
      sensitivityNodes: ['x'],
      engine: 'tpx',
      reportSettings: {
        summaryStats: ['lowerPercentile'],
        sumsLowerPercentileValue: 10,
        percentiles: [10],
      },
    };
    const { tornadoGraphs, tables, sensitivityCurves } = await (await calculated(model))(
      'sensitivity',
      config,
    );
    expect(tornadoGraphs[1]).toMatchObject({ summaryStatistic: 'lowerPercentile' });
    // The 10th percentile of a normal distribution lies 1.28155 standard deviations below its
    // mean: 30 - 12.8155 = 17.1845.
    expect(tornadoGraphs[1].originalValue).toBeCloseTo(30 - 10 * 1.2815515655446, 6);
    const chosen = tables[0].rows.map((row: number[]) => row[2]);
    const { points } = sensitivityCurves[0];
    // Table and curve must agree exactly, not just closely, so that a user never sees two figures
    // for the same percentile.
    expect(chosen).toEqual(
      points.map(({ percentiles }: { percentiles: Record<string, number> }) => percentiles['10']),
    );
  });

  test('tails, with errors as wide as they should be', async () => {
    const [exact, drawn] = await Promise.all(
      [model, sampled].map(async (each) => (await calculated(each))('risk', { nodes: named('ya') })),
    );
    // a has labelled states and therefore no tail. It is skipped and named in the summary while y
    // is still reported, so nodes holds y alone.
    expect(exact.reportSummary.nodesSkippedDiscrete).toEqual(['a']);
    const [[computed], [estimated]] = [exact.nodes, drawn.nodes];
    expect(computed).toMatchObject({ exact: true, exactForm: { kind: 'mixture' } });
    // A computed figure has no sampling error, and the field is left out rather than set to zero.
    expect(computed.varSe).toBeUndefined();
    // The 99th percentile is 2.3263 standard deviations above the mean: 30 + 23.263 = 53.263.
    expect(computed.var['99']).toBeCloseTo(30 + 10 * 2.3263478740408408, 8);
    // The density at the 99th percentile over the share beyond it.
    expect(computed.cvar['99']).toBeCloseTo(30 + 10 * 2.665214220345808, 6);
    for (const level of ['90', '95', '99', '99.5', '99.9']) {
      expect(Math.abs(estimated.var[level] - computed.var[level])).toBeLessThan(5 * estimated.varSe[level]);
      expect(Math.abs(estimated.cvar[level] - computed.cvar[level])).toBeLessThan(
        5 * estimated.cvarSe[level],
      );
    }
    // √(p(1 - p)/n) over the density there.
    const expected = (10 * Math.sqrt((0.01 * 0.99) / 40_000)) / 0.02665214220345808;
    // The expected error is about 0.187. An estimated error is itself uncertain, as it rests on
    // the density far out in the tail, so a band around the ratio is checked and not its digits.
    expect(estimated.varSe['99'] / expected).toBeGreaterThan(0.7);
    expect(estimated.varSe['99'] / expected).toBeLessThan(1.4);
    const beyond = estimated.exceedance.map(([, share]: number[]) => share);
    // The chance of exceeding a level cannot rise as the level does. The sorted copy keeps the
    // original order intact for the comparison.
    expect(beyond).toEqual([...beyond].sort((a, b) => b - a));
    expect(Math.min(...beyond)).toBeLessThan(0.001);

    // 40,000 particles that share 400 draws of another run know its tail no better than these.
    const values = Array.from({ length: 400 }, (_, i) => [i]);
    const brought = { particlePrior: [{ network: 'normal', nodes: ['x'], values }] };
    const [few] = (await (await calculated(sampled, [], brought))('risk', { nodes: named('x') })).nodes;
    // The values are spread evenly with density 1/400, so the error at the 90th percentile is 400
    // · √(0.09/400) = 6. Counting 40,000 particles instead of 400 draws would make it ten times
    // smaller.
    expect(few.varSe['90'] / (400 * Math.sqrt((0.1 * 0.9) / 400))).toBeCloseTo(1, 0);
    // Forty draws lie in the tail. Their own spread, 40²/12, and the uncertainty of where the tail
    // begins, 0.9 · 20², add up to about 493. Divided by 40, the root is about 3.5.
    expect(few.cvarSe['90'] / Math.sqrt((40 ** 2 / 12 + 0.9 * 20 ** 2) / 40)).toBeCloseTo(1, 0);

    // One of 1,000 lies beyond the last level, where others would have reached much farther.
    const heavy = Array.from({ length: 1000 }, (_, i) => [((i + 0.5) / 1000) ** (-1 / 2.5)]);
    const steep = { particlePrior: [{ network: 'normal', nodes: ['x'], values: heavy }] };
    const [far] = (await (await calculated(sampled, [], steep))('risk', { nodes: named('x') })).nodes;
    const [errors, means] = [far.cvarSe, far.cvar].map((each) =>
      ['99', '99.5', '99.9'].map((at) => each[at]),
    );
    expect(errors).toEqual([...errors].sort((a, b) => a - b));
    // A single draw has no spread of its own, so an error taken from it alone would be zero. The
    // estimate has to stay wide here, at more than 30% of the mean.
    expect(errors[2] / means[2]).toBeGreaterThan(0.3);

    // In 96 of 100 years nothing is lost, and these are no part of the tail.
    const years = network(
      'years',
      [numeric('z', 'Normal(0, 1)'), numeric('l', 'Arithmetic(max(0, z - 1.75))')],
      ['zl'],
    );
    const particle = { count: 4000, calculationMode: 'sampled' as const };
    const rare: Model = { id: 'rare', networks: [years], dataSets: [], settings: { particle } };
    const config = { nodes: [{ network: 'years', node: 'l' }] };
    const [loss] = (await (await calculated(rare))('risk', config)).nodes;
    // Of 4,000 draws 40 lie beyond the 99th percentile. The variance there is about 0.097 and the
    // mean excess 0.339, so √((0.097 + 0.99 · 0.339²) / 40) is about 0.07.
    expect(loss.cvarSe['99'] / 0.07).toBeGreaterThan(0.7);
    expect(loss.cvarSe['99'] / 0.07).toBeLessThan(1.5);
  });

  test('the mean over a grid of two drivers', async () => {
    const config = { target: { node: 'y' }, nodes: named('xw'), bins: 5 };
    const [exact, drawn] = await Promise.all(
      [model, sampled].map(async (each) => (await calculated(each))('response-surface', config)),
    );
    expect(exact.exact).toBe(true);
    type Cell = { count: number; mean: number; probability: number };
    const cells: Cell[] = exact.cells.flat();
    // Five bins for each of two independent drivers split the probability evenly, 1/25 per cell.
    for (const { probability } of cells) expect(probability).toBeCloseTo(1 / 25, 8);
    // As the cells weigh the same, the plain average of their means must give back the mean of y,
    // 30.
    expect(cells.reduce((sum, { mean }) => sum + mean / 25, 0)).toBeCloseTo(30, 6);
    drawn.cells.flat().forEach(({ count, mean }: Cell, i: number) => {
      // A cell is expected to hold 40,000 / 25 = 1,600 draws with a standard deviation of about
      // 39, so 1,400 lies five of these below.
      expect(count).toBeGreaterThan(1400);
      expect(Math.abs(mean - cells[i].mean)).toBeLessThan(1);
    });
  });
});

test.each([model, sampled])('a link is as strong as its pair: $id', async (document) => {
  const ask = await calculated(document);
  const { arcs } = await ask('arcstrength', {});
  const nodes = named('xwysabdc');
  const { cells } = await ask('dependency', { nodes });
  for (const { parent, child, mi, normalisedMi } of arcs) {
    // The cells name nodes by their place in the list asked for. A link may run in either
    // direction relative to that list, so both ends are compared without regard to order.
    const cell = cells.find(({ a, b }: { a: number; b: number }) =>
      [nodes[a].node, nodes[b].node].every((node) => node === parent || node === child),
    );
    expect(mi).toBeCloseTo(cell.mi, 10);
    // For labelled children the two may differ, since the strength of a link is measured against
    // the child's entropy alone.
    if ('xwys'.includes(child)) expect(normalisedMi).toBeCloseTo(cell.normalisedMi, 10);
  }
});

test('nodes that cannot be read are named in words that say what to calculate', async () => {
  // Only the tree is calculated, so the network normal is in the model but has no particles for
  // this case.
  const partly = await calculated({ ...model, id: 'partly' }, [], { networkIds: ['tree'] });
  const risk = { nodes: named('x') };
  expect(await partly('risk', risk)).toBe('The last calculation of this case did not include “normal”.');
  const { reportSummary } = await partly('dependency', { nodes: named('abx') });
  // With a and b readable the matrix answers for these and names the network it had to leave out,
  // whereas the risk of x alone had nothing to report and was refused.
  expect(reportSummary.networksNotCalculated).toEqual(['normal']);

  const discretised = await calculated({ ...model, id: 'dd' }, [], { particle: false });
  expect(await discretised('risk', risk)).toMatch(
    /“normal” has not been calculated with the particle engine/,
  );

  const networks = model.networks.map((each) => ({ ...each, settings: { engine: 'dd' as const } }));
  // The request still asks for particles here, but the setting of the network itself prevails, and
  // the message has to point to that setting.
  const pinned = await calculated({ ...model, id: 'pinned', networks });
  expect(await pinned('risk', risk)).toMatch(/“normal” is set to DD.* Choose TRAVEX/);

  const ask = await calculated(model);
  // a and x lie in networks without a link between them. A plot needs draws of both together and
  // is refused, while the matrix can state that they are independent.
  expect(await ask('bivariate', { nodes: named('ax') })).toMatch(/no joint particles/);
  const [apart] = (await ask('dependency', { nodes: named('ax') })).cells;
  expect(apart).toMatchObject({ sameBlock: false, independent: true, mi: 0 });
  const config = {
    network: 'tree',
    targetNode: 'a',
    sensitivityNodes: [
      { node: 'x', network: 'normal' },
      { node: 'b', network: 'tree' },
    ],
  };
  const { reportSummary: scope, mutualInformation } = await ask('sensitivity', { ...config, engine: 'tpx' });
  expect(scope.networksOutOfScope).toEqual([{ id: 'normal', name: 'normal' }]);
  // x is left out because nothing connects its network to the target. b stays and is the only row.
  expect(mutualInformation).toHaveLength(1);
});

test('an analysis is cancelled by the name that its settings give it', async () => {
  const ask = await calculated(model);
  // The cancellation arrives before the analysis is asked for. The engine has to remember the name
  // so that the later request carrying it stops.
  await engine.ask('calculate/cancel', { calcId: 'matrix' });
  expect(await ask('dependency', { nodes: named('xy'), calcId: 'matrix' })).toBe(
    'The calculation was cancelled.',
  );
});

test('a graph is asked for what a finding would tell about', async () => {
  // By default the evidence is the same as the hard findings. Passing them separately describes a
  // node that is known only in part.
  const ask = async (hard: string[], evidence = hard) => {
    const config = { network: 'tree', node: 'a', query: 'dConnected', hard, evidence };
    return (await engine.ask('tools/graph', { model, config })).results.nodes.sort();
  };
  // a tells of its descendants b and c. It tells nothing of d, since b, where their paths meet, is
  // open only when something is known of b or c.
  expect(await ask([])).toEqual(['b', 'c']);
  // Knowing b for certain cuts c off from a, and at the same time ties a to d, the other cause of
  // b.
  expect(await ask(['b'])).toEqual(['d']);
  // Evidence on c that is not hard opens the path to d through b, but fixes neither b nor c, so
  // both stay in the answer.
  expect(await ask([], ['c'])).toEqual(['b', 'c', 'd']);
});
