/*
 * Puts questions about a small causal model to the engine and checks the lines and labels made
 * from its answers. The model has two networks joined at the cancer node, so that effects can be
 * followed from one into the other. Questions use node ids, while the expected texts use names.
 */
import { expect, test, vi } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import { engineForTests } from '../client/testing/realEngine';
import { causalDescendants, causalNodeLabel, identificationLines } from './causalIdentification';

engineForTests();

const node = (id: string, name: string) => ({
  ...{ id, name },
  configuration: { type: 'Boolean' as const, states: ['False', 'True'] },
});

/** Smoking works through tar. What makes people smoke and fall ill is not measured. */
const habits: Model = {
  id: 'm',
  networks: [
    {
      ...{ id: 'habits', name: 'Habits', kind: 'causal' },
      nodes: [node('s', 'Smoking'), node('t', 'Tar'), node('c', 'Cancer')],
      links: [
        { parent: 's', child: 't' },
        { parent: 't', child: 'c' },
      ],
      confounders: [{ a: 's', b: 'c' }],
    },
    {
      id: 'costs',
      name: 'Costs',
      kind: 'causal',
      nodes: [node('c', 'Cancer'), node('b', 'Bill')],
      links: [],
    },
  ],
  links: [{ sourceNetwork: 'habits', sourceNode: 'c', targetNetwork: 'costs', targetNode: 'c' }],
  dataSets: [],
};
// Gives the second network an effect of its own, so that what follows from tar goes on past the
// shared node to the bill.
habits.networks[1].links.push({ parent: 'c', child: 'b' });

test('only the steps of an effect that a front door identifies have a back-door set', async () => {
  // The first line is for the effect of a on b, the second for the reverse.
  const lines = (a: string, b: string, model = habits) => identificationLines(model, 'habits', [a, b]);
  expect((await lines('s', 'c'))[0]).toBe(
    'Smoking → Cancer: not identifiable by back-door (an unmeasured common cause of “Smoking” and “Cancer”)',
  );
  // The only other way from smoking to tar runs through cancer, where two arrows meet. That blocks
  // it, so nothing needs adjusting.
  expect((await lines('s', 't'))[0]).toBe('Smoking → Tar: identifiable — adjust for nothing');
  // Tar and cancer are also joined backwards through smoking and the unmeasured cause. Adjusting
  // for smoking closes that way.
  const tar = [
    'Tar → Cancer: identifiable — adjust for { Smoking }',
    'Cancer → Tar: there is no causal path from “Cancer” to “Tar”: its effect is 0',
  ];
  expect(await lines('t', 'c')).toEqual(tar);
  // Generated networks are asked about as they stand; for other questions the engine does not see them.
  const [network, ...others] = habits.networks;
  // derivedFrom marks the network as generated. The mark is cleared for a network that is asked
  // about, so the answers must stay the same.
  const generated = { ...network, derivedFrom: { analysisId: 'a', source: 'x' } } as typeof network;
  expect(await lines('t', 'c', { ...habits, networks: [generated, ...others] })).toEqual(tar);
}, 60_000);

test('effects reach other networks, whose nodes are named with them; a failure is told in words', async () => {
  // Cancer comes up once in each network, and only the one away from home carries its network's
  // name.
  const below = await causalDescendants(habits, { network: 'habits', node: 't' });
  expect(below.map((each) => causalNodeLabel(habits, each, 'habits'))).toEqual([
    'Cancer',
    'Cancer (Costs)',
    'Bill (Costs)',
  ]);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Promise.all rejects as soon as one of the two questions fails, so a single message replaces
  // both lines.
  expect(await identificationLines(habits, 'habits', ['s', 'gone'])).toEqual([
    expect.stringContaining('no node “gone”'),
  ]);
}, 60_000);
