/*
 * Compares dynamic networks that read common sources with the same model written out over the
 * steps as one ordinary network. Both forms are drawn from a seed, run through the calculate
 * command on a real engine and compared by their probabilities. The later tests turn the links
 * into One-way ones and look at the route, the warnings and the label instead. Each run puts its
 * model into the one shared store, so its results are picked up right after it.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type {
  Model,
  NetworkLink,
  Node,
  ObservationEntry,
  ParentLink,
} from '../../../common/document/documentTypes';
import { calculateCommand } from '../../calculation/run/calculateCommand';
import { howCalculatedLabel } from '../../model/dynamic/dbnResult';
import { useModelStore } from '../../model/store/modelStore';
import { engineForTests } from '../client/testing/realEngine';

// Must stand at the top level, as it registers the hooks that start the engine before the first
// test and stop it after the last.
engineForTests();
beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
});

/**
 * Numbers as texts, so that a finding with a lower limit can be put to them as well as a single
 * value.
 */
const STATES = ['1', '2', '5'];

interface Shape {
  steps?: number;
  /** The second network reads the first one, too. */
  isFed?: boolean;
}

/**
 * Two networks over time read the rain of each step, and one of them the climate behind it. The same is written out over
 * the steps as one ordinary network.
 */
function twice(seed: number, { steps = 3, isFed = false }: Shape = {}) {
  let state = seed;
  const source = {
    uniform() {
      // The product stays far below 2^53, so it is exact and a seed gives the same model
      // everywhere. A seed of 0 would stay 0.
      state = (state * 48_271) % 2_147_483_647;
      return state / 2_147_483_647;
    },
  };
  // A small seed begins near zero, with about 0.00002 for seed 1, so the first numbers are thrown
  // away.
  for (let i = 0; i < 9; i++) source.uniform();
  // Each call uses up a number. An additional draw anywhere changes everything drawn after it.
  const chance = (share: number) => source.uniform() < share;
  // A random table with a column for each combination of parent states: 1 column without parents,
  // 3 with one, 9 with two. The 0.1 keeps each probability above zero, at no less than 0.1 / 2.3,
  // and each column is divided by its sum.
  const grid = (parents: number) => {
    const columns = Array.from({ length: STATES.length ** parents }, () => {
      const weights = STATES.map(() => 0.1 + source.uniform());
      const sum = weights.reduce((total, weight) => total + weight, 0);
      return weights.map((weight) => weight / sum);
    });
    // Turns the columns into rows, one for each state. The index here hides the generator's state
    // of the same name.
    return STATES.map((_, state) => columns.map((column) => column[state]));
  };
  const node = (id: string, probabilities: number[][], more: Partial<Node> = {}): Node => ({
    id,
    name: id,
    configuration: { type: 'DiscreteReal', states: STATES, table: { type: 'Manual', probabilities } },
    ...more,
  });
  const years = Array.from({ length: steps }, (_, i) => i + 1);
  // One table serves all years, because a joint step is refused when the years differ.
  const rain = grid(1);
  const weather = [node('climate', grid(0)), ...years.map((year) => node(`rain_${year}`, rain))];
  const weatherLinks = years.map((year): ParentLink => ({ parent: 'climate', child: `rain_${year}` }));
  // Copies of the lists, as the networks' nodes are added to them below and must not get into the
  // weather network.
  const written = { nodes: [...weather], links: [...weatherLinks] };
  const observations: { network: string; node: string; entries: ObservationEntry[] }[] = [];
  if (chance(0.5))
    observations.push({
      network: 'weather',
      node: chance(0.5) ? `rain_${Math.min(2, steps)}` : 'climate',
      entries: [chance(0.5) ? { value: '', censoring: { min: 2 } } : { value: '2', weight: 1 }],
    });
  const found = observations.map((each) => ({ ...each, network: 'written' }));
  const links: NetworkLink[] = [];
  const chains = ['a', 'b'].map((id) => {
    // Only the first network can read the climate and only the second one the other network, so
    // the last table never needs more than two parents.
    const [first, later, readsClimate] = [grid(1), grid(2), id === 'a' && chance(0.5)];
    const readsOther = isFed && id === 'b';
    const last = grid(readsClimate || readsOther ? 2 : 1);
    const x = node('x', later);
    // The first step has no x before it, so it takes a table with the rain as its only parent.
    Object.assign(x.configuration.table!, { initialProbabilities: first, initialParents: ['rain'] });
    // The tables of the inputs are random and have no counterpart in the written-out network, so
    // using one of them by mistake would show in the comparison.
    const nodes = [
      node('rain', grid(0), { timeRole: 'input', perStepLink: true }),
      x,
      node('y', last),
      ...(readsClimate ? [node('climate', grid(0), { timeRole: 'static' })] : []),
      ...(readsOther ? [node('other', grid(0), { timeRole: 'input', perStepLink: true })] : []),
    ];
    // About six steps in ten get a value. The same values become findings of the written-out
    // network below.
    const rows = years.map(() => (chance(0.6) ? STATES[Math.floor(3 * source.uniform())] : ''));
    const place = (of: string, year: number) => `${id}_${of}_${year}`;
    for (const year of years) {
      const link = { sourceNetwork: 'weather', targetNetwork: id, type: 'Marginals' as const };
      links.push({ ...link, sourceNode: `rain_${year}`, targetNode: 'rain', step: year });
      written.nodes.push(node(place('x', year), year > 1 ? later : first), node(place('y', year), last));
      written.links.push({ parent: `rain_${year}`, child: place('x', year) });
      if (year > 1) written.links.push({ parent: place('x', year - 1), child: place('x', year) });
      written.links.push({ parent: place('x', year), child: place('y', year) });
      if (readsClimate) written.links.push({ parent: 'climate', child: place('y', year) });
      if (readsOther) {
        written.links.push({ parent: `a_x_${year}`, child: place('y', year) });
        links.push({ ...link, sourceNetwork: 'a', sourceNode: 'x', targetNode: 'other', step: year });
      }
      const value = rows[year - 1];
      if (value) found.push({ network: 'written', node: place('y', year), entries: [{ value, weight: 1 }] });
    }
    if (readsClimate) {
      const link = { sourceNetwork: 'weather', targetNetwork: id, type: 'Marginals' as const };
      links.push({ ...link, sourceNode: 'climate', targetNode: 'climate' });
    }
    // The parents stand in the same order as in the written-out links, so that a table's nine
    // columns mean the same combinations in both.
    const inside: ParentLink[] = [
      { parent: 'rain', child: 'x' },
      { parent: 'x', child: 'x', lag: 1 },
      { parent: 'x', child: 'y' },
      ...(readsClimate ? [{ parent: 'climate', child: 'y' }] : []),
      ...(readsOther ? [{ parent: 'other', child: 'y' }] : []),
    ];
    return {
      network: { id, name: id, kind: 'dynamic', nodes, links: inside, dbn: { tableId: id } },
      table: { id, name: id, columns: ['y'], rows: rows.map((value) => [value]) },
    };
  });
  const particle = { count: 1000 };
  return {
    overTime: {
      id: 'm',
      networks: [
        { id: 'weather', name: 'Weather', nodes: weather, links: weatherLinks },
        ...chains.map(({ network }) => network),
      ],
      links,
      dataTables: chains.map(({ table }) => table),
      dataSets: [{ id: 'Case 1', observations, results: [] }],
      settings: { engine: 'particle', particle },
    } as unknown as Model,
    written: {
      id: 'w',
      networks: [{ id: 'written', name: 'Written out', ...written }],
      dataSets: [{ id: 'Case 1', observations: found, results: [] }],
      settings: { engine: 'particle', particle },
    } as unknown as Model,
  };
}

async function calculated(model: Model) {
  useModelStore.getState().setModel(model, {});
  expect(await calculateCommand()).toBe('ok');
  const { dbnResults, model: after } = useModelStore.getState();
  // Reads the model as it was after this run, so it still works when a later run has replaced the
  // store's model.
  const sharesOf = (id: string) =>
    after.dataSets[0].results.find(({ node }) => node === id)!.resultValues.map(({ value }) => value);
  return { dbnResults, sharesOf };
}

// Eight seeds with the plain shape, two where one network also feeds the other, and one with a
// single step, where nothing is carried over from a step before.
test.each<[number, Shape?]>([
  ...[1, 2, 3, 4, 5, 6, 7, 8].map((seed): [number] => [seed]),
  [1, { isFed: true }],
  [2, { isFed: true }],
  [6, { steps: 1 }],
])('networks with a common source are as exact as written out (%i, %o)', async (seed, shape) => {
  const { overTime, written } = twice(seed, shape);
  const right = await calculated(written);
  const { dbnResults, sharesOf } = await calculated(overTime);
  // Nine decimals leave room for rounding, as the two forms add up in different orders.
  const near = (shares: readonly (number | null)[], id: string) =>
    expect(shares.map((share) => Number(share!.toFixed(9)))).toEqual(
      right.sharesOf(id).map((share) => Number(share.toFixed(9))),
    );
  for (const { id } of overTime.networks[0].nodes) near(sharesOf(id), id);
  for (const chain of ['a', 'b']) {
    const { exact, nodes } = dbnResults[chain].result;
    expect(exact).toBe('exact');
    // Steps count from 0 here and years from 1 there: step 0 of x in network a is compared with
    // a_x_1.
    for (const id of ['x', 'y'])
      for (const [step, shares] of nodes![id].probabilities!.entries())
        near(shares!, `${chain}_${id}_${step + 1}`);
  }
});

/**
 * Links that are not kept are removed altogether, so their target nodes are left without a source.
 */
const ofLinks = (model: Model, isKept: (link: NetworkLink) => boolean): Model => ({
  ...model,
  links: model.links!.filter(isKept).map((link) => ({ ...link, type: 'MarginalForward' })),
});

test('what a network reads One-way of another is there before both read their common source', async () => {
  const { dbnResults } = await calculated(ofLinks(twice(1, { isFed: true }).overTime, () => true));
  expect(['a', 'b'].map((id) => dbnResults[id].result.route)).toEqual(['shared', 'shared']);
  expect(dbnResults.a.result.warnings).toBeUndefined();
  expect(dbnResults.b.result.warnings).toEqual([
    expect.stringMatching(/^“b” reads each step of “a” by itself/),
  ]);
});

test('steps that are read one by one are not called exact', async () => {
  const { overTime } = twice(1, { isFed: true });
  const model = ofLinks(overTime, ({ sourceNetwork }) => sourceNetwork === 'a');
  // The rain has lost its links, so it becomes an ordinary node of each step with its own table.
  for (const { nodes } of model.networks)
    for (const each of nodes)
      if (each.id === 'rain') Object.assign(each, { timeRole: 'dynamic', perStepLink: false });
  const { a, b } = (await calculated(model)).dbnResults;
  expect(howCalculatedLabel(a.result)?.exact).toBe(true);
  expect(howCalculatedLabel(b.result)).toEqual({
    label: 'Approximate · an input with each step by itself',
    exact: false,
  });
  expect(b.result.warnings).toEqual([
    '“b” reads each step of “a” by itself, as if the steps had nothing to do with one another.',
  ]);
});
