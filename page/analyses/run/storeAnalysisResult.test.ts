/*
 * Checks how stored results are grouped into undo steps, using the real model store. A result with
 * a new signal starts a step, and one without a signal joins the step of the last run.
 */
import { expect, test } from 'vitest';
import { parseModelText } from '../../model/document/readModelText';
import { useModelStore } from '../../model/store/modelStore';
import { storeAnalysisResult } from './storeAnalysisResult';

const store = useModelStore.getState;

test('what a run stores of further cases is undone with it, and another run apart', async () => {
  const analysis = { id: 'a', kind: 'sensitivity', title: 'a', settings: {}, scope: { networkId: 'n' } };
  const networks = [{ id: 'n', name: 'n', nodes: [], links: [] }];
  store().setModel(
    parseModelText(JSON.stringify({ id: 'm', networks, dataSets: [], analyses: [analysis] })),
    {},
  );
  // Each `AbortController` stands for a run of its own; without one, the result counts as a
  // further case.
  const keep = (data: string, run?: AbortController) =>
    storeAnalysisResult('a', data, 'tpx', { from: store().model }, run?.signal);
  const shown = () => store().model.analyses![0].data;
  await keep('first', new AbortController());
  await keep('first, in another case');
  await keep('second', new AbortController());
  await keep('second, in another case');
  // Four writes made two steps, so two undos lead back to the analysis without data.
  store().undo();
  expect(shown()).toBe('first, in another case');
  store().undo();
  expect(shown()).toBeUndefined();
});
