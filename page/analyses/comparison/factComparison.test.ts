/*
 * Checks the comparison by facts against probabilities that can be worked out by hand, with the
 * real engine. The model has two compared networks, Reader and Other, and a third, Sky, that
 * Reader reads but that is not compared. One test follows an observation on Sky through the
 * question and the run; the other expects a refusal.
 */
import { expect, test } from 'vitest';
import type { Model, Node } from '../../../common/document/documentTypes';
import { engineForTests } from '../../engine/client/testing/realEngine';
import { compareByFacts } from './factComparison';
import { factQuestion } from './factQuestion';
import { namesBeside } from './findingsBeside';

engineForTests();

/**
 * One chance of True for each state of the parent, False first: `truth('wet', 0.1, 0.8)` is true
 * with 0.1 when its parent is False and 0.8 when it is True. The table has a row per state, so the
 * complements come first.
 */
const truth = (id: string, ...chances: number[]): Node => ({
  ...{ id, name: id },
  configuration: {
    ...{ type: 'Boolean', states: ['False', 'True'] },
    table: { type: 'Manual', probabilities: [chances.map((chance) => 1 - chance), chances] },
  },
});
const seen = (network: string, node: string) => ({ network, node, entries: [{ value: 'True', weight: 1 }] });

/** "Reader" takes the rain from a network that is not compared. */
const weather = (type: 'Marginals' | 'MarginalForward', engineName: 'dd' | 'particle'): Model => ({
  id: `weather-${type}-${engineName}`,
  networks: [
    { id: 'sky', name: 'Sky', nodes: [truth('rain', 0.3)], links: [] },
    {
      ...{ id: 'reader', name: 'Reader' },
      nodes: [truth('in', 0.5), truth('wet', 0.1, 0.8)],
      links: [{ parent: 'in', child: 'wet' }],
    },
    { id: 'other', name: 'Other', nodes: [truth('wet', 0.4)], links: [] },
  ],
  links: [{ sourceNetwork: 'sky', sourceNode: 'rain', targetNetwork: 'reader', targetNode: 'in', type }],
  dataSets: [
    {
      ...{ id: 'Case', results: [] },
      observations: [seen('sky', 'rain'), seen('reader', 'wet'), seen('other', 'wet')],
    },
  ],
  settings: { engine: engineName },
});

// With rain seen, Reader must give wet exactly 0.8. Leaving the observation out would give 0.3 ·
// 0.8 + 0.7 · 0.1 = 0.31, and counting it as a fact to explain would give 0.3 · 0.8 = 0.24. Other
// reads nothing and stays at 0.4.
test.each([
  ['MarginalForward', 'dd'],
  ['MarginalForward', 'particle'],
  ['Marginals', 'particle'],
] as const)(
  'what is known of a network that is only read holds, and is no fact to explain (%s, %s)',
  async (type, engineName) => {
    const model = weather(type, engineName);
    const settings = { mode: 'facts' as const, networkIds: ['reader', 'other'] };
    const question = factQuestion(model, { settings, scope: { networkId: '*', dataSetId: 'Case' } });
    const run = { model, signal: new AbortController().signal, calcId: 'facts' };
    expect(namesBeside(model, question)).toEqual(['rain (Sky)']);
    const { candidates } = await compareByFacts(run, question);
    expect(candidates!.map(({ logPlausibility }) => Math.exp(logPlausibility))).toEqual([
      expect.closeTo(0.8, 9),
      expect.closeTo(0.4, 9),
    ]);
  },
  60_000,
);

test('a value that a network ignores is not weighed without a range', async () => {
  const model = weather('MarginalForward', 'dd');
  // The fact has a node in Reader only, so Other ignores it. It is a number, for which no count of
  // states can supply a usual probability.
  const question = {
    ...{ networkIds: ['reader', 'other'], dataSetId: 'Case', average: {} },
    facts: [{ id: 'f1', label: 'Rain', kind: 'value' as const, value: 3, in: { reader: { node: 'wet' } } }],
  };
  const run = { model, signal: new AbortController().signal, calcId: 'facts' };
  await expect(compareByFacts(run, question)).rejects.toThrow('Give a range');
});
