/*
 * Compares the engine's reports on a plant whose failures are too rare for its draws with the same
 * figures summed by hand. Ten independent failures lead to an accident by a fixed rule, and the
 * accident alone decides whether there is a loss. The expected values come from listing every
 * combination of failures, so they owe nothing to sampling. One engine serves all tests; most
 * first calculate the plant and pass the token they get to an analysis route.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Model, Node } from '../../common/document/documentTypes';
import { startEngine, type TestEngine } from '../testing/bundledEngine';

let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngine();
}, 60_000);
afterAll(() => engine.stop());

/**
 * The position is the failure's number: f0 happens with 1e-2, f9 with 1e-5.
 */
const CHANCES = [1e-2, 5e-3, 2e-3, 1e-3, 5e-4, 2e-4, 1e-4, 5e-5, 2e-5, 1e-5];
/** The first two only harm together, as do the fourth and the fifth. */
const HARM = '(f0 == "True" && f1 == "True") || (f3 == "True" && f4 == "True")';
const ALONE = [2, 5, 6, 7, 8, 9];
/**
 * The same rule as the formula made of HARM and ALONE below, written for the enumeration. Both
 * must change together, or the expected values describe another plant.
 */
const isAccident = (f: boolean[]) => (f[0] && f[1]) || (f[3] && f[4]) || ALONE.some((i) => f[i]);

/**
 * The order matters: the rows of each probability table, the partitions of the loss and the places
 * in resultValues follow it, so place 1 is the failure or the accident.
 */
const states = ['False', 'True'];
const failures = CHANCES.map(
  (p, i): Node => ({
    id: `f${i}`,
    name: `f${i}`,
    configuration: { type: 'Boolean', states, table: { type: 'Manual', probabilities: [[1 - p], [p]] } },
  }),
);
const anyOf = [HARM, ...ALONE.map((i) => `f${i} == "True"`)].join(' || ');
const accident: Node = {
  id: 'accident',
  name: 'accident',
  configuration: {
    type: 'Boolean',
    states,
    table: { type: 'Expression', expressions: [`if(${anyOf}, "True", "False")`] },
  },
};
/**
 * Without an accident the loss is exactly 0, with one its mean is 1000, so any mean loss is 1000
 * times the chance of an accident.
 */
const loss: Node = {
  id: 'loss',
  name: 'loss',
  configuration: {
    type: 'ContinuousInterval',
    simulated: true,
    table: { type: 'Partitioned', partitions: ['accident'], expressions: ['0', 'Normal(1000, 10000)'] },
  },
};
/**
 * With 2000 draws f0 is expected in 20 of them, f2 in 4 and f9 in 0.02, so most failures can't be
 * judged by counting draws.
 */
const plant: Model = {
  id: 'plant',
  networks: [
    {
      ...{ id: 'plant', name: 'Plant', kind: 'causal' },
      nodes: [...failures, accident, loss],
      links: [
        ...failures.map(({ id }) => ({ parent: id, child: 'accident' })),
        { parent: 'accident', child: 'loss' },
      ],
    },
  ],
  dataSets: [{ id: 'Case 1', observations: [], results: [] }],
  settings: { particle: { count: 2000 } },
};

/**
 * All 1024 combinations: bit i of k says whether failure i happened, so k = 5 means f0 and f2
 * alone. As failures are independent, a combination's share is the product of their chances, and
 * the shares add up to 1.
 */
const worlds = Array.from({ length: 2 ** CHANCES.length }, (_, k) => {
  const failed = CHANCES.map((_, i) => (k & (1 << i)) > 0);
  const share = CHANCES.reduce((product, p, i) => product * (failed[i] ? p : 1 - p), 1);
  return { failed, share };
});
const chance = (holds: (failed: boolean[]) => boolean) =>
  worlds.reduce((sum, { failed, share }) => (holds(failed) ? sum + share : sum), 0);
const ACCIDENT = chance(isAccident);
/**
 * A conditional chance: the joint share divided by the chance of the condition. For f0 it is about
 * 0.0074 when failed, since f1 must join in or something else go wrong; for f9 it is 1.
 */
const accidentWhen = (i: number, is: boolean) =>
  chance((failed) => failed[i] === is && isAccident(failed)) / (is ? CHANCES[i] : 1 - CHANCES[i]);
/**
 * Entropy of a yes-or-no event. The ends are taken apart because 0 * log2(0) is NaN, and a failure
 * that harms alone brings p to 1.
 */
const bits = (p: number) => (p > 0 && p < 1 ? -p * Math.log2(p) - (1 - p) * Math.log2(1 - p) : 0);
/** What a failure tells of the accident. */
const toldBy = (i: number) =>
  bits(ACCIDENT) - CHANCES[i] * bits(accidentWhen(i, true)) - (1 - CHANCES[i]) * bits(accidentWhen(i, false));

const calculated = () =>
  engine.ask('calculate/stream', { model: plant, dataSets: plant.dataSets, particle: true });

/**
 * A refusal comes back as its messages in one string, so a failed comparison shows what the engine
 * said.
 */
async function ask(route: string, config: object, from: object = { model: plant, particle: true }) {
  const { results, messages } = await engine.ask(route, { ...from, config });
  return results ?? messages.join(' ');
}

test.each(['tpx', 'dd'])('%s ranks failures by what they tell, however rare they are', async (by) => {
  const { modelToken } = await calculated();
  const config = {
    ...{ dataSet: 'Case 1', engine: by, network: 'plant', targetNode: 'accident' },
    sensitivityNodes: failures.map(({ id }) => id),
  };
  const report = await ask('tools/sensitivity', config, by === 'dd' ? { model: plant } : { modelToken });
  const bars = report.tornadoGraphs[1].graphBars;
  // Rarity isn't what ranks them: f9 happens a thousand times less often than f0 but settles the
  // matter, telling about 0.00009 bits against 0.00005. Of a pair, the rarer one tells more,
  // because its partner is the likelier to be there.
  expect(report.mutualInformation.map((row: { sensitivityNode: string }) => row.sensitivityNode)).toEqual([
    'f2',
    'f5',
    'f6',
    'f7',
    'f8',
    'f9',
    'f1',
    'f0',
    'f4',
    'f3',
  ]);
  CHANCES.forEach((_, i) => {
    const ofNode = ({ sensitivityNode }: { sensitivityNode: string }) => sensitivityNode === `f${i}`;
    // Compared as a ratio, since with amounts this small an absolute tolerance would accept even
    // 0.
    expect(report.mutualInformation.find(ofNode).mi / toldBy(i)).toBeCloseTo(1, 5);
    expect(bars.find(ofNode).valueMax).toBeCloseTo(accidentWhen(i, true), 9);
  });
});

test('a loss shows what each failure costs, also where no draw has it', async () => {
  const { modelToken } = await calculated();
  const config = {
    ...{ dataSet: 'Case 1', engine: 'tpx', network: 'plant', targetNode: 'loss' },
    sensitivityNodes: failures.map(({ id }) => id),
  };
  const { tornadoGraphs, mutualInformation, reportSummary } = await ask('tools/sensitivity', config, {
    modelToken,
  });
  expect(reportSummary.driversNotCovered).toEqual([]);
  for (const { sensitivityNode, valueMin, valueMax } of tornadoGraphs[0].graphBars) {
    const i = Number(sensitivityNode.slice(1));
    // For f9 these are 1000 and about 2.4: the failure brings the accident for certain, while
    // without it the other causes remain.
    expect(valueMax).toBeCloseTo(1000 * accidentWhen(i, true), 6);
    expect(valueMin).toBeCloseTo(1000 * accidentWhen(i, false), 6);
  }
  // The loss tells whether there was an accident.
  for (const { sensitivityNode, mi } of mutualInformation.slice(0, 6))
    expect(mi / toldBy(Number(sensitivityNode.slice(1)))).toBeCloseTo(1, 1);
  // The dependency route has to find the same for the rarest failure. One decimal allows 5 percent
  // either way.
  const nodes = [{ node: 'f9' }, { node: 'loss' }];
  const { cells } = await ask('tools/dependency', { dataSet: 'Case 1', nodes }, { modelToken });
  expect(cells[0].mi / toldBy(9)).toBeCloseTo(1, 1);
});

test('the tail of a loss that hardly ever happens is that of its law', async () => {
  const { modelToken } = await calculated();
  const { nodes } = await ask('tools/risk', { dataSet: 'Case 1', nodes: [{ node: 'loss' }] }, { modelToken });
  // An accident has a chance of about 0.0024, less than the 0.005 beyond the 99.5 percent point,
  // so that point is still 0. The worst 0.5 percent hold all accidents and are filled up with
  // zeros, which gives a mean of about 2.43 / 0.005 = 486.
  expect(nodes[0].mean).toBeCloseTo(1000 * ACCIDENT, 9);
  expect(nodes[0].var['99.5']).toBe(0);
  expect(nodes[0].cvar['99.5']).toBeCloseTo((1000 * ACCIDENT) / 0.005, 6);
});

test.each([0, 2, 9])('what failure %i changes, and would have changed', async (i) => {
  const cause = (state: string) => ({ node: `f${i}`, state });
  const outcome = { node: 'accident', event: 'True' };
  const policies = states.map((state) => ({ interventions: [cause(state)] }));
  // Failures have no parents, so setting one changes the accident just as observing it would, and
  // accidentWhen serves as the expected value.
  const { outcomeLaws } = await ask('causal/effects', { network: 'plant', outcome, policies });
  [false, true].forEach((is, k) => {
    expect(outcomeLaws[k].result.resultValues[1].value).toBeCloseTo(accidentWhen(i, is), 9);
  });

  const spared = {
    interventions: [cause('False')],
    factual: { observations: [{ ...outcome, state: 'True' }] },
  };
  const answer = await ask('causal/counterfactual', { network: 'plant', outcome, ...spared });
  // Among combinations with an accident, the share that has one even with failure i undone; `with`
  // copies, so the combination itself stays as it was. For f2 it is about 0.18, as f2 is behind
  // most accidents.
  const still = chance((failed) => isAccident(failed) && isAccident(failed.with(i, false))) / ACCIDENT;
  expect(answer.counterfactualOutcome.resultValues[1].value).toBeCloseTo(still, 9);
});

test('probabilities that had to be scaled are told as well as the same ones that add up to 1', async () => {
  const reports = await Promise.all(
    [1, 2].map(async (sum) => {
      // Doubling is exact in binary floating point, so scaling 1.998 and 0.002 back can restore
      // the plain numbers to the last digit, which the strict comparison below relies on.
      const probabilities = [[0.999 * sum], [0.001 * sum]];
      const model = structuredClone(plant);
      model.id = `sum ${sum}`;
      // Node 5 is f5, whose chance becomes 0.001 in both models. The clone keeps the plant of the
      // other tests unchanged.
      model.networks[0].nodes[5].configuration.table!.probabilities = probabilities;
      const { modelToken } = await engine.ask('calculate/stream', {
        ...{ model, dataSets: model.dataSets, particle: true },
      });
      const place = { dataSet: 'Case 1', engine: 'tpx', network: 'plant' };
      const tornado = { ...place, targetNode: 'loss', sensitivityNodes: ['f0', 'f5', 'f9'] };
      const { tornadoGraphs } = await ask('tools/sensitivity', tornado, { modelToken });
      const risk = await ask(
        'tools/risk',
        { ...place, nodes: [{ network: 'plant', node: 'loss' }] },
        { modelToken },
      );
      const { exact, ...figures } = risk.nodes[0];
      return { tornadoGraphs, figures, exact };
    }),
  );
  const [plain, scaled] = reports;
  // Only the mark of exactness may differ: the scaled table loses it, and every other figure has
  // to be equal.
  expect([plain.exact, scaled.exact]).toEqual([true, undefined]);
  expect({ ...scaled, exact: true }).toEqual(plain);
});
