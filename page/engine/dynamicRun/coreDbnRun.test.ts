/*
 * Checks that calculating dynamic and ordinary networks in one engine request gives the same
 * figures as calculating them stage by stage. The first tests look at which structures one
 * calculation covers. The others put a model into the shared store, run the calculate command with
 * the capability `dbnPlan` switched on or off, and compare what the store then holds. They also
 * read which path the last run took.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Model, Network, NetworkLink } from '../../../common/document/documentTypes';
import { calculateCommand } from '../../calculation/run/calculateCommand';
import { useModelStore } from '../../model/store/modelStore';
import type { RunRequest } from '../../model/store/storeRecords';
import { numberNode } from '../client/testing/numberNode';
import { engineForTests } from '../client/testing/realEngine';
import { planNow } from '../planNow';
import { engineCaps, engineCapsNow } from '../routes/engineCaps';
import { coreRunsDbns, lastDbnPath, structureNotCovered } from './coreDbnRun';

engineForTests();
beforeEach(async () => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
  // Loads the capabilities before each test, because the tests below set `dbnPlan` on the object
  // that engineCapsNow() returns.
  await engineCaps();
});

const network = (id: string, more: Partial<Network> = {}): Network => ({
  id,
  name: id,
  nodes: [numberNode('x', 'Normal(1, 1)')],
  links: [],
  ...more,
});
const steps = (id: string) => network(id, { kind: 'dynamic', dbn: { horizon: 3 } });
/**
 * Without a step the member is left out altogether, which makes the link read the end of the run.
 */
const link = (sourceNetwork: string, targetNetwork: string, step?: number): NetworkLink => ({
  sourceNetwork,
  sourceNode: 'x',
  targetNetwork,
  targetNode: 'x',
  ...(step && { step }),
});
const model = (networks: Network[], ...links: NetworkLink[]): Model => ({
  id: 'M',
  networks,
  links,
  dataSets: ['1', '2', '3'].map((id) => ({ id, observations: [], results: [] })),
});

test.each([
  [null, model([steps('D'), network('R')], link('D', 'R', 2))],
  ['no dynamic network', model([network('R')])],
  ['two dynamic networks linked not step by step', model([steps('D'), steps('E')], link('D', 'E'))],
  [
    'a dynamic network reading a network a dynamic network feeds',
    model(
      [steps('D'), network('R'), network('S'), steps('E')],
      link('D', 'R', 2),
      link('R', 'S'),
      link('S', 'E', 1),
    ),
  ],
])('what one calculation cannot cover: %s', (reason, given) => {
  expect(structureNotCovered(given)).toBe(reason);
  const stages = [{ kind: 'dbn' as const, id: 'D' }];
  // Both are needed: a structure that is covered, for which the reason is null, and an engine that
  // has the capability.
  expect(coreRunsDbns(given, stages, { caps: { dbnPlan: true } })).toBe(reason === null);
  expect(coreRunsDbns(given, stages, { caps: {} })).toBe(false);
});

/** A walk that two networks read, beside one that has nothing to do with it; `source` feeds the walk. */
function walk(seed: number): Model {
  // Reads the seed like a number with mixed digits, so a few seeds vary the choices separately.
  // Seed 6 with turn 4 gives floor(1.5) = 1, the second item; with turn 2 it gives 3 % 2 = 1, also
  // the second.
  const pick = <T>(items: T[], turn: number) => items[Math.floor(seed / turn) % items.length];
  const level = numberNode('x', pick(['Normal(Previous(x), 1)', 'Normal(sqrt(1 + Previous(x)^2), 1)'], 1));
  // x reads its own previous value, so the first step needs an expression that does not.
  level.configuration.table!.initialExpressions = ['Normal(0, 1)'];
  const shift = numberNode('shift', pick(['Normal(2, 1)', 'Uniform(0, 3)'], 2), { timeRole: 'static' });
  const seen = numberNode('seen', 'Normal(x + shift, 1)');
  const sum = numberNode('sum', pick(['Normal(x + 1, 1)', 'Arithmetic(x * x)'], 4));
  const run: Network = {
    ...network('D', { kind: 'dynamic', dbn: { tableId: 't', horizon: 2 } }),
    nodes: [level, shift, seen],
    links: [
      { parent: 'x', child: 'x', lag: 1 },
      { parent: 'x', child: 'seen' },
      { parent: 'shift', child: 'seen' },
    ],
  };
  const reader = (id: string) => ({
    ...network(id),
    nodes: [numberNode('x', 'Normal(0, 1)'), sum],
    links: [{ parent: 'x', child: 'sum' }],
  });
  const type = pick(['Marginals', 'MarginalForward'] as const satisfies string[], 8);
  // R reads a certain step and S the end of the run. Seed 6 picks step 4, which is beyond the
  // horizon of 2; seeds 9 and 12 are the ones in the list below that pick 'MarginalForward'.
  const links = [link('D', 'R', pick([1, 2, 4], 3)), link('D', 'S')].map((each) => ({ ...each, type }));
  return {
    ...model([network('apart'), run, reader('R'), reader('S')], ...links),
    id: `walk ${seed}`,
    dataTables: [{ id: 't', name: 'Times', columns: ['seen'], rows: [['3'], [''], ['4']] }],
    settings: { engine: 'particle' },
  };
}

/**
 * Runs the model along one of the two paths and returns its figures. The path is asserted as well,
 * since a silent fallback would compare the staged calculation with itself.
 */
async function figures(given: Model, isInOne: boolean, request?: RunRequest) {
  engineCapsNow().dbnPlan = isInOne;
  // A fresh copy each time, so the second run does not start from results or cached requests of
  // the first.
  useModelStore.getState().setModel(structuredClone(given), {});
  expect(await calculateCommand(request)).toBe('ok');
  expect(lastDbnPath().path).toBe(isInOne ? 'core' : 'vedodive');
  expect(planNow().stages).toEqual([]);
  const { dbnResults, model: calculated } = useModelStore.getState();
  // Diagnostics are left out of the comparison; everything else in the run's result must match.
  const { diagnostics: _, ...run } = dbnResults.D.result;
  const results = calculated.dataSets.map((each) =>
    Object.fromEntries(
      each.results.map(({ network: id, node, resultValues, summaryStatistics }) => [
        `${id} ${node}`,
        { resultValues, summaryStatistics },
      ]),
    ),
  );
  return { run, results };
}

test.each([0, 1, 2, 3, 5, 6, 9, 12])('one calculation gives the figures of its stages (%i)', async (seed) => {
  const given = walk(seed);
  // The runs follow one another because they share the store and the capabilities. Equality is
  // exact, without a tolerance for sampling noise.
  expect(await figures(given, true)).toEqual(await figures(given, false));
});

test('a run to precision gives the same in one calculation, too', async () => {
  const given = walk(4);
  const request = { refine: { startCount: 1000, target: 0.05 } };
  expect(await figures(given, true, request)).toEqual(await figures(given, false, request));
});

test('what the engine takes only stage by stage is calculated so, and not asked for again', async () => {
  engineCapsNow().dbnPlan = true;
  const given = model([network('S'), steps('D'), network('R')], link('S', 'D'), link('D', 'R'));
  // S feeds a static node of D, the structure that the engine turns down here.
  given.networks[1].nodes[0].timeRole = 'static';
  useModelStore.getState().setModel({ ...given, id: 'fed', settings: { engine: 'particle' } }, {});
  expect(await calculateCommand()).toBe('ok');
  expect(lastDbnPath()).toEqual({
    path: 'vedodive',
    fallbacks: [expect.stringMatching(/^“D” .* in one calculation by this engine yet\.$/)],
  });
  // The refusal is recorded as a fallback and does not surface as a calculation error.
  expect(useModelStore.getState().calcError).toBeNull();
  expect(planNow().stages).toEqual([]);
  // Forced, because nothing is left to calculate. The empty list of fallbacks shows that the
  // engine was not asked a second time.
  await calculateCommand({ force: true });
  expect(lastDbnPath()).toEqual({ path: 'vedodive', fallbacks: [] });
});
