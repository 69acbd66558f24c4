/*
 * Checks copying, cutting and pasting whole networks through the store's own actions, from the
 * copied text to the resulting model. The tests start mostly from `mapModel`, with Weather feeding
 * Road and a separate dynamic network that reads a data table. They follow what has to come along
 * with a network: links, groups, places, findings, results and tables. The steps within a test
 * build on each other, since the clipboard and the ids already in use carry over from one paste to
 * the next.
 */
import { expect, test, vi } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import { linkedModel, linkedStore, storeWith, yesNoNode } from '../store/testing/storeFixture';

vi.spyOn(console, 'log').mockImplementation(() => {});

/** Weather and Road with the marks that their link needs, and a dynamic network. */
function mapModel(changes: Partial<Model> = {}): Model {
  // The marks and the third network are put into this object in place, after `changes` has been
  // applied, so Tank comes last in the order.
  const model = linkedModel(changes);
  model.networks[0].nodes[1].configuration.output = true;
  model.networks[1].nodes[0].configuration.input = true;
  model.networks.push({
    id: 'tank',
    name: 'Tank',
    kind: 'dynamic',
    nodes: [yesNoNode('full', 'Full')],
    links: [],
    dbn: { tableId: 'steps' },
    mapPosition: { x: 300, y: 100 },
  });
  // The model is spread after the table, so `dataTables` given in `changes` replace this default.
  return { dataTables: [{ id: 'steps', name: 'Levels', columns: ['full'], rows: [['Yes']] }], ...model };
}

test('networks pasted into their own model are fed as the originals are, and read the same time table', () => {
  const store = storeWith(mapModel({ groups: [{ id: 'grp-1', label: 'Wet', members: ['road', 'tank'] }] }));
  // Road is copied from the place passed in, not from its stored one; Tank has no entry and keeps
  // 300, 100.
  const text = store.getState().copyGroup('grp-1', { road: { x: 100, y: 200 } })!;
  expect(store.getState().pasteNetworkText(text, { x: 10, y: 20 })).toEqual(['road_copy', 'tank_copy']);
  expect(store.getState().pasteNetwork()).toEqual(['road_copy_2', 'tank_copy_2']);

  const { model, activeNetworkId } = store.getState();
  expect(activeNetworkId).toBe('tank_copy_2');
  // The top left corner of the copied pair is 100, 100: x from Road, y from Tank. Pasting at 10,
  // 20 shifts both by -90, -80, so Road goes from 100, 200 to 10, 120 and Tank from 300, 100 to
  // 210, 20.
  expect(model.networks.slice(3, 5)).toMatchObject([
    { name: 'Road (copy)', mapPosition: { x: 10, y: 120 } },
    { name: 'Tank (copy)', mapPosition: { x: 210, y: 20 }, dbn: { tableId: 'steps' } },
  ]);
  // Weather wasn't copied, so each copy of Road hangs on the original Weather.
  expect(model.links!.map((link) => `${link.sourceNetwork} ${link.targetNetwork}`)).toEqual([
    'weather road',
    'weather road_copy',
    'weather road_copy_2',
  ]);
  expect(model.dataTables).toHaveLength(1);
  expect(model.groups).toMatchObject([
    { id: 'grp-1', members: ['road', 'tank'] },
    { id: 'grp-2', label: 'Wet', members: ['road_copy', 'tank_copy'] },
    { id: 'grp-3', members: ['road_copy_2', 'tank_copy_2'] },
  ]);
  // They are calculated from the same as the original, until what feeds them changes.
  const copied = () =>
    store.getState().model.dataSets[0].results.filter(({ network }) => network === 'road_copy');
  expect(copied()).toHaveLength(2);
  // Rain feeds the copy through its link, so the copied results are out of date without this
  // finding.
  store.getState().clearObservation('rain', 'Case 1', 'weather');
  store.getState().pasteNetwork();
  expect(copied()).toEqual([]);
});

test('networks that were cut come back to their places and groups, and a second paste is a copy', () => {
  const groups = [
    { id: 'grp-1', label: 'Dry', members: ['weather'] },
    { id: 'grp-2', label: 'Wet', members: ['road', 'tank'] },
  ];
  const store = storeWith(mapModel({ groups }));
  store.getState().cutNetworks(['weather', 'road']);
  // Dry lost its only network and is gone, while Wet goes on with Tank.
  expect(store.getState().model.groups).toEqual([{ ...groups[1], members: ['tank'] }]);
  expect(store.getState().pasteNetwork()).toEqual(['weather', 'road']);
  expect(store.getState().model.networks.map(({ id }) => id)).toEqual(['weather', 'road', 'tank']);
  // Road returns to the end of Wet, which still exists. Dry has to be made again and so comes
  // after it.
  expect(store.getState().model.groups).toMatchObject([
    { label: 'Wet', members: ['tank', 'road'] },
    { label: 'Dry', members: ['weather'] },
  ]);
  store.getState().pasteNetwork();
  expect(store.getState().model.networks.at(-1)!.id).toBe('road_copy');
  // Only the first paste restores groups; the copies join none and make no third one.
  expect(store.getState().model.groups).toHaveLength(2);
});

test('networks pasted into another model bring their findings and tables, and no link to a namesake', () => {
  const full = mapModel();
  full.dataTables!.push({ id: 'tides', name: 'Tides', columns: ['high'], rows: [['3']] });
  const { table } = full.networks[2].nodes[0].configuration;
  // The expression names both tables, so the paste has to rewrite each name on its own.
  table!.expressions = [
    'AggregateCount("Levels", "full", full, "Yes") + AggregateCount("Tides", "high", full)',
  ];
  const source = storeWith(full);
  source.getState().setObservation('slip', 'Yes', 'Case 1', 'road');
  const text = source.getState().copyNetworks(['road', 'tank'])!;

  // A copy of the same file, which has gone on by itself.
  const other = mapModel();
  // Two cases at once: Levels has the same id and name but other rows, so it must be brought in
  // beside the present one. Tides is here with the same content under another id and name, so it
  // must be reused.
  other.dataTables = [
    { ...other.dataTables![0], rows: [['No']] },
    { ...full.dataTables![1], id: 'own', name: 'Sea' },
  ];
  other.networks = other.networks.slice(0, 1);
  other.links = [];
  other.dataSets = other.dataSets.map((each) => ({ ...each, observations: [], results: [] }));
  const store = storeWith(other);
  expect(store.getState().pasteNetworkText(text)).toEqual(['road', 'tank']);
  const { model } = store.getState();
  // The other model has a Weather too, but it isn't the network that fed Road, so no link is made.
  expect(model.links).toEqual([]);
  expect(model.dataSets[0].observations).toMatchObject([{ network: 'road', node: 'slip' }]);
  // The first two tables are the model's own; exactly one may have been added.
  const [, , brought, ...more] = model.dataTables!;
  expect(more).toEqual([]);
  expect(brought).toMatchObject({ name: 'Levels 2', rows: [['Yes']] });
  expect(brought.id).not.toBe('steps');
  expect(model.networks[2].dbn!.tableId).toBe(brought.id);
  expect(model.networks[2].nodes[0].configuration.table!.expressions).toEqual([
    'AggregateCount("Levels 2", "full", full, "Yes") + AggregateCount("Sea", "high", full)',
  ]);
});

test('a network that was cut comes back with its links in both directions and its do() settings', () => {
  const store = storeWith(mapModel());
  store.getState().setIntervention('rain', { state: 'Yes' }, 'Case 2', 'weather');
  // Taken after the intervention is set, so that it serves as the measure for links and
  // interventions alike.
  const before = store.getState().model;
  store.getState().cutNetwork('weather');
  expect(store.getState().model.links).toEqual([]);
  store.getState().pasteNetwork();
  const back = store.getState().model;
  expect(back.links).toEqual(before.links);
  expect(back.dataSets[1].interventions).toEqual(before.dataSets[1].interventions);
  // The input has its link again, so a second copy does not get it.
  expect(store.getState().pasteNetwork()).toEqual(['weather_copy']);
  expect(store.getState().model.links).toEqual(before.links);
});

test('texts that hold no copied networks paste nothing', () => {
  const store = linkedStore();
  const { model } = store.getState();
  const prefix = 'zorvik-modeller:networks:';
  // In turn: no prefix, nothing after the prefix, an empty list, and a network without nodes and
  // links.
  for (const text of ['weather', prefix, `${prefix}{"networks":[]}`, `${prefix}{"networks":[{"id":"a"}]}`])
    expect(store.getState().pasteNetworkText(text)).toEqual([]);
  // `toBe` asks for the same object, so even an equal copy of the model would fail.
  expect(store.getState().model).toBe(model);
  expect(store.getState().copyNetworks(['nowhere'])).toBeNull();
});

test('results come along only where they would be calculated in the same way', () => {
  const store = storeWith(mapModel());
  const resultsOf = (id: string) =>
    store.getState().model.dataSets[0].results.filter(({ network }) => network === id);
  store.getState().copyNetwork('weather');
  store.getState().pasteNetwork();
  expect(resultsOf('weather_copy')).toHaveLength(2);
  // The clipboard is still the one copied before, so only the changed engine can keep the results
  // from coming along.
  store.getState().setModelSettings({ engine: 'particle' });
  store.getState().pasteNetwork();
  expect(resultsOf('weather_copy_2')).toEqual([]);
});
