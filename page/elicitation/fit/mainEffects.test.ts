/*
 * Takes a small table through the whole conversion with the engine: reading its main effects,
 * writing them to the store, and looking at what the store then holds. The node starts with a
 * manual table and an elicitation with an answer of its own, so both kinds of earlier work can be
 * checked afterwards.
 */
import { expect, test } from 'vitest';
import type { Model, Network } from '../../../common/document/documentTypes';
import { engineForTests } from '../../engine/client/testing/realEngine';
import { useModelStore } from '../../model/store/modelStore';
import { elicitationStatus } from '../record/elicitationStatus';
import { answered, elicitedFamily, yesNo } from '../testing/elicitedFamily';
import { readMainEffects, writeMainEffects } from './mainEffects';

engineForTests();

test('a table becomes its main effects, and the answers that an expert gave before are kept', async () => {
  const { network, node, record } = elicitedFamily(yesNo('slip'), [yesNo('wet'), yesNo('worn')]);
  // Odds of 1/9, times 9 when wet, times 4 when worn.
  const yes = [0.1, 4 / 13, 0.5, 0.8];
  node.configuration.table = {
    type: 'Manual',
    probabilities: [yes.map((share) => 1 - share), yes],
    elicitation: answered(record, {}, 0.6, 0.4),
  };
  const model: Model = { id: 'm', networks: [network], dataSets: [] };
  useModelStore.setState({ model, activeNetworkId: network.id });

  // The odds 1/9, 4/9, 1 and 4 are pure products of the two effects, as 9 * 4 / 9 = 4, so main
  // effects alone can reproduce the table.
  const fit = await readMainEffects(model, network, node);
  expect(fit.residual.max).toBeLessThan(0.005);
  writeMainEffects(network, node, fit);

  const now = useModelStore.getState().model;
  const [written] = (now.networks[0] as Network).nodes;
  const { type, probabilities, manualStash, elicitation } = written.configuration.table!;
  expect(type).toBe('Expression');
  expect(probabilities![1].map((share) => Number(share.toFixed(3)))).toEqual([0.1, 0.308, 0.5, 0.8]);
  expect(manualStash?.probabilities[1]).toEqual(yes);
  // The ids are numbered afresh, one answer for each of the four seed cells.
  expect(elicitation!.answers.map(({ id }) => id)).toEqual(['a1', 'a2', 'a3', 'a4']);
  expect(elicitationStatus(now.networks[0], written).status).toBe('coherent');
  expect(now.elicitationArchive).toMatchObject([
    { node: 'slip', elicitation: { answers: [{ probabilities: [0.6, 0.4] }] } },
  ]);
});
