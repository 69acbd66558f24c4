/*
 * Checks the sentences and the two flags of diffModels on small variations of one fixture model.
 * The helpers build partial models that linkedModel is called with, and each table row states the
 * lines expected from comparing two of them. A second test covers the flags when the lists stay
 * empty.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import { linkedModel } from '../../model/store/testing/storeFixture';
import { diffModels } from './diffModels';

const [weather, road] = linkedModel().networks;
const [first, second] = linkedModel().dataSets;
const [rain, wet] = weather.nodes;
/**
 * An observation with a single entry, in the weather network.
 */
const finding = (node: string, value: string) => ({ network: 'weather', node, entries: [{ value }] });
/**
 * Spreads the entry last, so its members keep the order in which the caller wrote them. The row on
 * a range imported again depends on that.
 */
const range = (entry: object) => ({ network: 'weather', node: 'rain', entries: [{ value: '', ...entry }] });
/**
 * Replaces members of the weather network and keeps road as it is, so that expected lines can come
 * from weather alone.
 */
const inWeather = (changes: object) => ({ networks: [{ ...weather, ...changes }, road] });
const note = { id: 'n1', position: { x: 0, y: 0 } };

// Each row holds a title, the changes to the older model, those to the newer one and the expected
// lines. Some rows matter for what they leave out: a description that only repeats the node name
// “Wet” gets no line, nor do group members in another order or findings of a network that is
// itself new.
test.each<[string, Partial<Model>, Partial<Model>, string[]]>([
  [
    'a renamed network and node',
    {},
    inWeather({ name: 'Sky', nodes: [{ ...rain, name: 'Showers' }, wet] }),
    ['~ Renamed network “Weather” → “Sky” (weather)', '~ Renamed “Rain” → “Showers” (rain) in Sky'],
  ],
  [
    'a removed node with its link',
    {},
    inWeather({ nodes: [wet], links: [] }),
    ['- Node Rain (rain) in Weather', '- Link rain→wet in Weather'],
  ],
  [
    'a table and notes',
    {},
    inWeather({
      description: 'Measured at the pier',
      nodes: [
        rain,
        { ...wet, description: 'Wet', configuration: { ...wet.configuration, table: undefined } },
      ],
    }),
    ['~ Notes of network “Weather” changed (weather)', '~ Probability table of Wet (wet) changed in Weather'],
  ],
  [
    'observations of a case, and another case',
    { dataSets: [{ ...first, observations: [finding('rain', 'Yes'), finding('wet', 'No')] }] },
    { dataSets: [{ ...first, observations: [finding('rain', 'No')] }, second] },
    ['+ Case “Case 2”', '~ 2 observation changes in case “Case 1”'],
  ],
  [
    'a range that was imported again',
    { dataSets: [{ ...first, observations: [range({ weight: 1, censoring: { min: 5, max: 9 } })] }] },
    { dataSets: [{ ...first, observations: [range({ censoring: { min: 5, max: 9 }, weight: 1 })] }] },
    [],
  ],
  [
    'a network that comes with its data',
    { networks: [road], dataSets: [{ ...first, observations: [] }] },
    { networks: [weather, road], dataSets: [{ ...first, observations: [finding('rain', 'No')] }] },
    ['+ Network Weather (weather)'],
  ],
  [
    'settings',
    { settings: { iterations: 50, notes: 'a', tolerance: 1, particle: { count: 1 } } },
    { settings: { iterations: 100, notes: 'b', particle: { count: 2 }, discreteTails: true } },
    [
      '+ Setting “discreteTails” set to on',
      '- Setting “Evidence tolerance” cleared',
      '~ Setting “Max iterations”: 50 → 100',
      '~ Setting “Notes” changed',
      '~ Setting “particle” changed',
    ],
  ],
  [
    'notes on a canvas and on the map',
    { ...inWeather({ annotations: [{ ...note, image: 'data:,' }] }), annotations: [{ ...note, text: 'a' }] },
    { ...inWeather({ annotations: [note] }), annotations: [{ ...note, text: 'b' }] },
    ['~ Annotation replaced on network “Weather”', '~ Note text edited on the model diagram'],
  ],
  [
    'groups',
    { groups: [{ id: 'g', label: 'A', members: ['road', 'weather'] }] },
    { groups: [{ id: 'g', label: 'B', members: ['weather', 'road'] }] },
    ['~ Group renamed “A” → “B”'],
  ],
])('%s', (_, before, now, expected) => {
  // The prefix tells the list an entry came from: + for added, - for removed, ~ for changed. Since
  // the three are joined in this order, the expected lines must follow it as well.
  const { added, removed, changed } = diffModels(linkedModel(before), linkedModel(now));
  const lines = [
    ...added.map(({ text }) => `+ ${text}`),
    ...removed.map(({ text }) => `- ${text}`),
    ...changed.map(({ text }) => `~ ${text}`),
  ];
  // An exact match, so a superfluous line fails as much as a missing one, and so does a different
  // order.
  expect(lines).toEqual(expected);
});

test('results make no difference, and what is not compared is not called identical', () => {
  // Emptying the results of both cases leaves a model that differs from the fixture in nothing but
  // results.
  const uncalculated = linkedModel({ dataSets: [first, second].map((each) => ({ ...each, results: [] })) });
  expect(diffModels(uncalculated, linkedModel())).toMatchObject({ empty: true, identical: true });
  // The links of the model itself, unlike those inside a network, have no list of their own in the
  // diff. Their change leaves it empty but must keep identical false.
  expect(diffModels(linkedModel({ links: [] }), linkedModel())).toMatchObject({
    empty: true,
    identical: false,
  });
});
