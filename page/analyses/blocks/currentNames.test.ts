/*
 * Checks that results are shown under the names in use now and keep their object while nothing
 * changes. Each test builds its data through a small factory, once with the stored name and once
 * with the expected one, so only names can differ.
 */
import { expect, test } from 'vitest';
import type { Analysis } from '../../../common/document/analysisTypes';
import { linkedModel } from '../../model/store/testing/storeFixture';
import { namedAnalysis, withCurrentNames } from './currentNames';

test('results name their nodes as they are called now, and those that are gone as they were', () => {
  const { networks } = linkedModel();
  const [{ nodes }, road] = networks;
  // Renames the first node on copies, so the fixture's own networks stay as they were.
  const now = [{ ...networks[0], nodes: [{ ...nodes[0], name: 'Inundation' }, ...nodes.slice(1)] }, road];
  // The bar points to a node that exists, while 'gone' matches no node and must keep its stored
  // name.
  const named = (name: string, gone: string) => ({
    tornadoGraphs: [{ graphBars: [{ sensitivityNode: nodes[0].id, sensitivityName: name }] }],
    nodes: [{ node: 'gone', network: 'weather', name: gone }],
  });
  const analysis: Analysis = {
    ...{ id: 'a', kind: 'sensitivity', title: 'A', settings: {}, scope: { networkId: 'weather' } },
    data: named('Flood', 'Old'),
  };
  const shown = namedAnalysis(now, analysis);
  expect(shown.data).toEqual(named('Inundation', 'Old'));
  // What was chosen on its page is kept by this object.
  expect(namedAnalysis([...now], analysis)).toBe(shown);
});

test('a comparison speaks of its networks as they are called now', () => {
  const [weather, road] = linkedModel().networks;
  // A label, a pair and a bold sentence all carry the old name; labelB is already current and must
  // not change.
  const data = (name: string) => ({
    parameters: [{ node: weather.id, label: name }],
    pairwise: [{ a: weather.id, b: road.id, labelA: name, labelB: road.name }],
    summary: [{ level: 'finding', text: `**${name}** is larger.` }],
  });
  const analysis: Analysis = {
    ...{ id: 'a', kind: 'acrossNetworks', title: 'A', settings: {}, scope: { networkId: '*' } },
    data: data('Before'),
  };
  expect(withCurrentNames([weather, road], analysis).data).toEqual(data(weather.name));
});
