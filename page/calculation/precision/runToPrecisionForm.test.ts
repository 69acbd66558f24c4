/*
 * Checks the form for tightening a figure: what it offers, how it opens, what holds a run back and
 * which request it yields. The tests share one small model and case, and the offered figures are
 * worked out from them once, when the module loads. The helpers bind these shared values, so a
 * test only varies the form. Forms are changed by spreading into new objects, which keeps the
 * tests independent of each other.
 */
import { expect, test } from 'vitest';
import type { Case, Model, Node } from '../../../common/document/documentTypes';
import type { SummaryStatistics } from '../../../common/document/resultTypes';
import {
  currentFigure,
  EMPTY_PRECISION_FORM,
  lackingInForm,
  offeredFigures,
  openedPrecisionForm,
  type PrecisionForm,
  type PrecisionPreset,
  sharpenRequest,
  withNode,
} from './runToPrecisionForm';

const numeric = (id: string): Node => ({ id, name: id, configuration: { type: 'ContinuousInterval' } });
const yesNo = (id: string): Node => ({
  id,
  name: id,
  configuration: { type: 'Boolean', states: ['No', 'Yes'] },
});
/**
 * With yes at 0 the state Yes has a value of exactly 0, the only value for which currentFigure
 * goes on to look for a bound.
 */
const result = (network: string, node: string, summaryStatistics: SummaryStatistics = {}, yes = 0.2) => ({
  network,
  node,
  resultValues: [
    { label: 'No', value: 1 - yes },
    { label: 'Yes', value: yes },
  ],
  summaryStatistics,
});

const dataSet: Case = {
  id: 'Base',
  engine: 'particle',
  observations: [],
  results: [
    result('a', 'loss', { mean: 5, percentiles: { '99.5': 40 } }),
    result('a', 'known', { exact: true }),
    result('a', 'strike', {}, 0),
    result('b', 'known', { exact: true }),
    // Without particles, as the whole network.
    result('b', 'discretised', { mean: 5 }),
  ],
  diagnostics: { a: { particles: 1000 } },
};
/**
 * The target of 0.05 is what the opened form shows as a tolerance of "5", in per cent.
 */
const model: Model = {
  id: 'm',
  networks: [
    { id: 'a', name: 'A', nodes: [numeric('known'), numeric('loss'), yesNo('strike')], links: [] },
    { id: 'b', name: 'B', nodes: [numeric('known'), numeric('discretised')], links: [] },
  ],
  dataSets: [dataSet],
  settings: { particle: { refineTarget: 0.05 } },
};
const offered = offeredFigures(model, dataSet);
const opened = (preset: PrecisionPreset | null, activeNetworkId = 'a') =>
  openedPrecisionForm(EMPTY_PRECISION_FORM, { model, offered, activeNetworkId, preset });
const figure = (form: PrecisionForm) => currentFigure(model, dataSet, form);
/**
 * The form holds only the node's id, so the node is looked up in the first offered network, which
 * is a.
 */
const lacking = (form: PrecisionForm, canSharpenUnreached = false) =>
  lackingInForm(
    form,
    offered[0].nodes.find(({ id }) => id === form.node),
    figure(form),
    canSharpenUnreached,
  );

test('only sampled figures are offered, and the form opens on what it was asked for', () => {
  // Both known nodes drop out as exact. The discretised one isn't exact, but its whole network is
  // left out because it isn't on particles.
  expect(offered.map(({ network, nodes }) => [network.id, nodes.map(({ id }) => id)])).toEqual([
    ['a', ['loss', 'strike']],
  ]);
  // Without a preset the rule is the whole model, and the node is the first one offered in the
  // active network.
  expect(opened(null)).toMatchObject({ rule: 'model', network: 'a', node: 'loss', tolerance: '5' });
  // The network asked for has nothing to tighten.
  expect(opened({ network: 'b', node: 'known' })).toMatchObject({
    rule: 'figure',
    network: 'a',
    node: 'loss',
  });
  // A node with states has no mean, so the statistic asked for gives way to the first state. Going
  // on to a continuous node clears the state and returns to the mean.
  const strike = opened({ network: 'a', node: 'strike', statistic: 'mean' });
  expect(strike).toMatchObject({ statistic: 'state', state: 'No' });
  expect(withNode(strike, numeric('loss'))).toMatchObject({ statistic: 'mean', state: '' });
});

test('a run starts with numbers that make sense, and says in which units the tolerance is', () => {
  const form: PrecisionForm = {
    ...opened({ network: 'a', node: 'loss' }),
    statistic: 'percentile',
    percentile: '99.50',
    tolerance: '2',
  };
  // The percentile is parsed before the lookup, so "99.50" as typed finds the entry stored under
  // "99.5".
  expect(figure(form).value).toBe(40);
  expect(lacking(form)).toBeUndefined();
  // Text that is no number counts as a tolerance of 0, so all three fail the same check.
  for (const wrong of [{ tolerance: '0' }, { tolerance: 'two' }, { tolerance: '' }])
    expect(lacking({ ...form, ...wrong })).toContain('a positive tolerance');
  expect(lacking({ ...form, percentile: '100' })).toContain('a percentile between 0 and 100');
  const place = { network: 'a', node: 'loss', statistic: 'percentile', percentile: 99.5 };
  // A relative tolerance is typed in per cent and sent as a share, 2 as 0.02; an absolute one is
  // sent as typed.
  expect(sharpenRequest(form)).toEqual({ ...place, tolerance: 0.02, relative: true });
  expect(sharpenRequest({ ...form, relative: false })).toEqual({ ...place, tolerance: 2, relative: false });
});

test('a state that no particle reached has a bound, and needs an engine that can climb for it', () => {
  // The form opens on No, which has a value of 1, so the unreached state has to be set by hand.
  const form = { ...opened({ network: 'a', node: 'strike' }), state: 'Yes' };
  expect(figure(form)).toMatchObject({ ruledOut: false, bound: expect.closeTo(0.0038, 4) });
  // The same form is refused or accepted by the last argument alone.
  expect([lacking(form), lacking(form, true)]).toEqual([expect.stringContaining('no particle'), undefined]);
});
