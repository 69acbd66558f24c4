/*
 * Runs the rebuilding of learned networks from data tables against the real model store, with the
 * engine's two calls mocked. A test opens tables and constructs in the store, saves or binds a
 * table, and reads the outcome there: `spec` holds what was built last, `next` what still waits
 * for the engine. The store outlives each test, so those that use it have to open their own model
 * first.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { DataTable, Node } from '../../../common/document/documentTypes';
import type {
  ConstructSubgraph,
  LearningConstruct,
  SeriesSpec,
} from '../../../common/document/learningTypes';
import { hasSameBasis } from '../../model/basis/basis';
import { parseModelText } from '../../model/document/readModelText';
import { serializeModel } from '../../model/document/writeModelText';
import { withGivenLaws } from '../../model/learning/givenLaws';
import type { Draft } from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';
import { linkedModel, yesNoNode } from '../../model/store/testing/storeFixture';
import { dataRefusal } from '../planning/calculationRefusal';
import { buildConstructSubgraph } from '../routes/constructRoutes';
import { seriesStep } from '../routes/dbnRoutes';
import { markedError } from '../routes/routeClient';
import { networksBuilt } from './networksBuilt';
import {
  rebuildConstructFromTable,
  saveDataTableAndRebuild,
  setConstructTableAndRebuild,
  storeDataTable,
} from './rebuildFromTables';
import {
  copyConstructDataTable,
  dataTableKey,
  mergeDuplicateTables,
  sameDataTable,
  shareConstructDataTable,
  tablesWithSameData,
  writeConstructDataBack,
} from './sharedDataTables';

// vitest lifts vi.mock above the imports, so the code under test gets the mock too, although the
// call stands below them.
vi.mock('../routes/constructRoutes', () => ({ buildConstructSubgraph: vi.fn() }));
vi.mock('../routes/dbnRoutes', () => ({ seriesStep: vi.fn() }));
const engine = vi.mocked(buildConstructSubgraph);
const built: ConstructSubgraph = { nodes: [yesNoNode('rate', 'Rate')], links: [] };

/**
 * Row i is plant Pi with the given count and 10 years: ['4'] gives the single row P0, 4, 10.
 */
const table = (id: string, events: string[], changes: Partial<DataTable> = {}): DataTable => ({
  ...{ id, name: `Table ${id}`, columns: ['plant', 'events', 'years'] },
  rows: events.map((count, i) => [`P${i}`, count, '10']),
  ...changes,
});
const map = { group: 'plant', events: 'events', exposure: 'years' };
/**
 * The default rows are what table('t', ['1']) gives, so a construct starts in step with its data.
 */
const learned = (network: string, tableId = 't', rows = [{ group: 'P0', events: 1, exposure: 10 }]) =>
  ({
    ...{ id: `c ${network}`, kind: 'eventRate', network, group: '', spec: { rows } },
    dataTable: { id: tableId, map },
  }) satisfies LearningConstruct;

/**
 * Called anew at each use, because a state that was fetched before a change still holds the old
 * model.
 */
const store = useModelStore.getState;
const constructOf = (network: string) => store().model.constructs!.find((each) => each.network === network)!;
const tableIds = () => store().model.dataTables!.map(({ id }) => id);

/**
 * Also clears what an earlier test may have left behind: a running calculation, a notice and the
 * steps to undo.
 */
function open(dataTables: DataTable[], constructs: LearningConstruct[]) {
  const model = linkedModel({ dataTables, constructs });
  useModelStore.setState({ model, calculating: false, appDialog: null, past: [] });
}
// mockReset drops the counted calls and any answers still queued, and the implementation with
// them, so the usual answer has to be set again.
beforeEach(() => {
  engine.mockReset().mockResolvedValue(built);
});

test('saving a table builds its readers again and names those that failed in one notice', async () => {
  open([table('t', ['1'])], [learned('weather'), learned('road')]);
  // Only the first request is refused. Weather is asked for first, so Road still gets the usual
  // answer.
  engine.mockRejectedValueOnce(new Error('No prior.'));
  expect(await saveDataTableAndRebuild(table('t', ['4']))).toEqual(['Road']);
  expect(store().appDialog).toMatchObject({
    title: 'Data set “Table t”',
    message: 'Could not update Weather: No prior. Updated: Road.',
  });
  expect(constructOf('road').spec.rows).toEqual([{ group: 'P0', events: 4, exposure: 10 }]);
  expect(constructOf('weather').spec.rows).toEqual([{ group: 'P0', events: 1, exposure: 10 }]);
  // The data never part from what was built from them.
  const eventsNow = () => [store().model.dataTables![0].rows[0][1], constructOf('road').spec.rows];
  // One undo takes back the table and the rows built from it, and no step is left after it: both
  // belong to the same step.
  store().undo();
  expect(eventsNow()).toEqual(['1', [{ group: 'P0', events: 1, exposure: 10 }]]);
  expect(store().past).toEqual([]);
  store().redo();
  expect(eventsNow()).toEqual(['4', [{ group: 'P0', events: 4, exposure: 10 }]]);
});

test('data are stored while the engine hangs, and the network follows whatever Undo and Redo bring', async () => {
  open([table('t', ['1'])], [learned('weather')]);
  // Each request leaves its own resolver in goOn, so calling it answers the latest request and no
  // earlier one.
  let goOn = () => {};
  engine.mockImplementation(() => new Promise((resolve) => (goOn = () => resolve(built))));
  // Pairs the stored cell with the spec that is to be built, or with the built one when nothing
  // waits. The two have to agree at every moment.
  const now = () => {
    const { spec, next } = constructOf('weather');
    return [store().model.dataTables![0].rows[0][1], (next ?? spec).rows![0]];
  };
  for (const events of ['2', '3']) await storeDataTable(table('t', [events]));
  const seen = [now()];
  // The two saves are two steps, so the count goes from 3 to 2 and 1, then back to 2 and 3, all
  // without an answer from the engine.
  for (const step of [store().undo, store().undo, store().redo, store().redo]) {
    step();
    seen.push(now());
  }
  const dataOf = (events: number) => [`${events}`, { group: 'P0', events, exposure: 10 }];
  expect(seen).toEqual([3, 2, 1, 2, 3].map(dataOf));
  store().undo();
  // waitFor repeats its callback until it passes, and each try answers whichever request is open
  // by then.
  await vi.waitFor(() => {
    goOn();
    expect(constructOf('weather').next).toBeUndefined();
  });
  expect(now()).toEqual(dataOf(2));
  // The finished build adds no step of its own: one save is still done and the other undone.
  expect([store().past.length, store().future.length]).toEqual([1, 1]);
});

test('what is typed for the new case while the engine works is built too', async () => {
  const years = (exposure: number): Node => {
    const table = { type: 'Expression' as const, expressions: [`Arithmetic(${exposure})`] };
    return { id: 't_pred', name: 'Years', configuration: { type: 'ContinuousInterval', table } };
  };
  const roles = { t_pred: { role: 'input' } };
  const setYears = (exposure: number) => {
    const { model } = store();
    const [weather, ...others] = model.networks;
    const networks = [{ ...weather, nodes: [years(exposure)], links: [] }, ...others];
    useModelStore.setState({ model: { ...model, networks } });
  };
  const spec = { rows: [{ group: 'P0', events: 1, exposure: 10 }], predict: { exposure: 1 } };
  open([table('t', ['1'])], [{ ...learned('weather'), roles, spec }]);
  setYears(1);
  engine.mockImplementation(async ({ spec }) => {
    // Typed while the first request, which was sent with 1, is under way. The engine gives back
    // the exposure it was sent, so its first answer still holds 1 and must not overwrite the 5.
    if (engine.mock.calls.length === 1) setYears(5);
    return { nodes: [years((spec!.predict as { exposure: number }).exposure)], links: [], nodeRoles: roles };
  });
  await saveDataTableAndRebuild(table('t', ['4']));
  expect(constructOf('weather').spec).toMatchObject({ rows: [{ events: 4 }], predict: { exposure: 5 } });
  expect(store().model.networks[0].nodes).toMatchObject([years(5)]);
});

test('figures go with the data that they were calculated from, and come back when the engine refuses', async () => {
  open([table('t', ['1'])], [learned('weather')]);
  const { model } = store();
  // A promise runs its executor at once, so refuse is ready before the table is stored, and the
  // test decides when the engine answers.
  let refuse = (_: Error) => {};
  engine.mockReturnValue(new Promise((_, reject) => (refuse = reject)));
  // Returns as soon as the data are stored. `built` settles later, when the engine has answered,
  // and a refusal does not make it reject.
  const stored = await storeDataTable(table('t', ['4']));
  // The waiting data already count as another basis for weather, before anything is built from
  // them.
  expect(hasSameBasis(model, store().model, { networkIds: ['weather'] })).toBe(false);
  refuse(new Error('No prior.'));
  await stored!.built;
  expect(hasSameBasis(model, store().model)).toBe(true);
});

test('an engine that ended is asked again, and until then the network is not calculated', async () => {
  open([table('t', ['1'])], [learned('weather')]);
  // The reason sets this apart from a plain refusal: the data go on waiting instead of being given
  // up, and dataRefusal reports the network until they are built.
  engine.mockRejectedValue(markedError('Gone', { reason: 'engine_ended' }));
  expect(await saveDataTableAndRebuild(table('t', ['4']))).toEqual([]);
  expect(store().appDialog?.message).toBe('Could not update Weather: Gone.');
  expect(dataRefusal(['weather'])).toMatch(/^The engine ended before “Weather”/);
  store().renameNetwork('road', 'Street');
  // It may be what ends the engine each time.
  for (const engineStatus of ['restarting', 'ready'] as const) useModelStore.setState({ engineStatus });
  expect(engine).toHaveBeenCalledTimes(1);
  engine.mockResolvedValue(built);
  // Asks again for what still waits and returns when it is built. The renaming and the engine's
  // restart above do neither.
  await networksBuilt();
  expect(constructOf('weather').spec.rows).toEqual([{ group: 'P0', events: 4, exposure: 10 }]);
  expect(dataRefusal()).toBeUndefined();
});

test('data that the engine refuses during a calculation are sent once', async () => {
  open([table('t', ['1'])], [learned('weather')]);
  engine.mockImplementation(async () => {
    // Set within the request, so that the refusal arrives while a calculation is running.
    useModelStore.setState({ calculating: true });
    throw new Error('No prior.');
  });
  const stored = await storeDataTable(table('t', ['4']));
  await vi.waitFor(() => expect(store().calculating).toBe(true));
  // Leaves time for a second request to show itself before the calculation ends.
  await new Promise((done) => setTimeout(done, 20));
  useModelStore.setState({ calculating: false });
  await stored!.built;
  expect(engine).toHaveBeenCalledTimes(1);
  expect(constructOf('weather').next).toBeUndefined();
});

test('what is not built yet comes into the file, and opening it builds it', async () => {
  open([table('t', ['1'])], [learned('weather')]);
  // This promise never settles, so the model is written out while its data still wait in `next`.
  engine.mockReturnValue(new Promise(() => {}));
  await storeDataTable(table('t', ['4']));
  const text = serializeModel(store().model);
  engine.mockReset().mockResolvedValue(built);
  store().setModel(parseModelText(text), {});
  await networksBuilt();
  const { next, spec } = constructOf('weather');
  // Building what came with the file does not mark the model as changed.
  expect([next, spec.rows, store().dirty]).toEqual([
    undefined,
    [{ group: 'P0', events: 4, exposure: 10 }],
    false,
  ]);
});

test('a cell that is no number is told, and the network keeps what it has learned', async () => {
  open([table('t', ['1'])], [learned('weather')]);
  // The cell holds a 2 and the letter l. It must be refused, not read as 2.
  await saveDataTableAndRebuild(table('t', ['2l']));
  expect(store().appDialog?.message).toBe(
    'Could not update Weather: Group P0: events (x): “2l” is not a whole number of 0 or more.',
  );
  expect(constructOf('weather').spec.rows).toEqual([{ group: 'P0', events: 1, exposure: 10 }]);
});

test('a reader whose column has gone is told in one sentence', async () => {
  open([table('t', ['1'])], [learned('weather')]);
  await saveDataTableAndRebuild({ ...table('t', []), columns: ['plant', 'years'], rows: [['P0', '10']] });
  expect(store().appDialog?.message).toMatch(/^Could not update Weather: The column “events”/);
});

test('a table that lacks a column is refused before the engine is asked, and the old one stays bound', async () => {
  open([table('t', ['1']), table('u', ['2'], { columns: ['plant', 'n', 'years'] })], [learned('weather')]);
  await expect(setConstructTableAndRebuild('c weather', { id: 'u', map })).rejects.toThrow(
    /^Weather was not rebuilt from “Table u”: .*“events”/,
  );
  // The missing column is found when the rows are read from the table, so no request is made.
  expect(engine).not.toHaveBeenCalled();
  engine.mockRejectedValueOnce(new Error('down'));
  // With n in place of events the map fits table u, so the next failure is the engine's own. The
  // binding to t has to outlast that as well.
  const toU = { id: 'u', map: { ...map, events: 'n' } };
  await expect(setConstructTableAndRebuild('c weather', toU)).rejects.toThrow('down');
  expect(constructOf('weather').dataTable!.id).toBe('t');
  await setConstructTableAndRebuild('c weather', toU);
  expect(constructOf('weather').dataTable).toEqual(toU);
  // The two failed attempts left no step to undo; only the one that succeeded did.
  expect(store().past).toHaveLength(1);
});

test('priors that nobody typed are those of the new data', async () => {
  const rows = [{ group: 'P0', events: 1, exposure: 10 }];
  // One event in 10 years is a rate of 0.1, and ten times that is the bound of 1.0. Road's bound
  // of 2 differs from it and so counts as typed.
  const usual = {
    priorTreatment: 'learned' as const,
    meanPrior: 'Uniform(0.0, 1.0)',
    spreadPrior: 'Uniform(0.05, 3.0)',
  };
  open(
    [table('t', ['1'])],
    [
      { ...learned('weather'), spec: { rows, ...usual } },
      { ...learned('road'), spec: { rows, ...usual, meanPrior: 'Uniform(0, 2)' } },
    ],
  );
  // 400 events in 10 years are a rate of 40, which moves the usual bound to 400.0.
  await saveDataTableAndRebuild(table('t', ['400']));
  // Ten times the new rate; a law that was typed stays.
  expect(constructOf('weather').spec).toMatchObject({ ...usual, meanPrior: 'Uniform(0.0, 400.0)' });
  expect(constructOf('road').spec).toMatchObject({ ...usual, meanPrior: 'Uniform(0, 2)' });
});

test('a started series takes the laws of new data, but for those that somebody changed', async () => {
  const law = (id: string, expression: string) => ({
    ...{ id, name: id, timeRole: 'dynamic' as const },
    configuration: {
      type: 'ContinuousInterval' as const,
      states: [],
      table: { type: 'Expression' as const, expressions: [expression] },
    },
  });
  // Plays the engine's answer for data of a given scale: the laws of sw and sv grow with it, while
  // that of y stays the same.
  const started = (scale: number) => ({
    ...{ id: 'level', name: 'Level', kind: 'dynamic' as const, links: [], dbn: { tableId: 's' } },
    nodes: [
      law('sw', `Uniform(0, ${scale})`),
      law('sv', `Uniform(0, ${2 * scale})`),
      law('y', 'Normal(0, sv^2)'),
    ],
  });
  const spec = { model: 'localLevel', series: [] } as unknown as SeriesSpec;
  const values = (...rows: string[]): DataTable => ({
    ...{ id: 's', name: 'Values', columns: ['y'], rows: rows.map((value) => [value]) },
  });
  open([values('1', '2')], []);
  // The given laws are recorded before sw is changed. Its Uniform(0, 7) then differs from the
  // given Uniform(0, 1) and is known as somebody's own.
  const network = withGivenLaws(started(1), spec);
  const [sw, ...others] = network.nodes;
  const typed = { ...sw, configuration: law('sw', 'Uniform(0, 7)').configuration };
  useModelStore.setState({
    model: { ...store().model, networks: [{ ...network, nodes: [typed, ...others] }] },
  });
  vi.mocked(seriesStep).mockResolvedValue({ network: started(50) });

  const lawsNow = () =>
    store().model.networks[0].nodes.map((node) => node.configuration.table!.expressions![0]);
  await saveDataTableAndRebuild(values('100', '250', ''));
  // toMatchObject compares the length of arrays too, so the third row, which has no value, must
  // not reach the series.
  expect(vi.mocked(seriesStep).mock.calls[0][0]).toMatchObject({
    model: 'localLevel',
    series: [{ y: 100 }, { y: 250 }],
  });
  // sw keeps its 7 although the engine answered 50; sv, which nobody touched, goes from 2 to 2 *
  // 50 = 100.
  expect(lawsNow()).toEqual(['Uniform(0, 7)', 'Uniform(0, 100)', 'Normal(0, sv^2)']);
  store().undo();
  expect(lawsNow()).toEqual(['Uniform(0, 7)', 'Uniform(0, 2)', 'Normal(0, sv^2)']);
  expect(store().model.dataTables![0].rows).toEqual([['1'], ['2']]);

  // The engine never answers here, yet the table has to be stored.
  vi.mocked(seriesStep).mockReturnValue(new Promise(() => {}));
  await storeDataTable(values('7', '8'));
  expect(store().model.dataTables![0].rows).toEqual([['7'], ['8']]);

  // The engine goes on writing sv after the node is renamed. Its law for that node must still
  // reach noise, and its new law for y must name noise in place of sv.
  store().changeNodeId('sv', 'noise', 'level');
  const { network: next } = { network: started(50) };
  next.nodes[2] = law('y', 'Normal(0, 9 * sv^2)');
  vi.mocked(seriesStep).mockResolvedValue({ network: next });
  await saveDataTableAndRebuild(values('100', '250', ''));
  expect(lawsNow()).toEqual(['Uniform(0, 7)', 'Uniform(0, 100)', 'Normal(0, 9 * noise^2)']);
});

test('an edit made while the engine works is built too, and another model gets nothing', async () => {
  open([table('t', ['1'])], [learned('weather')]);
  // The table changes after the request was made with 1, so the first answer is out of date when
  // it comes and a second request has to carry the 7.
  engine.mockImplementationOnce(async () => {
    store().putDataTable(table('t', ['7']));
    return built;
  });
  await rebuildConstructFromTable('c weather');
  expect(engine).toHaveBeenCalledTimes(2);
  expect(constructOf('weather').spec.rows).toMatchObject([{ events: 7 }]);

  // The other model has a construct with the same id, so finding that id is not reason enough to
  // apply the answer. toBe then shows that the model was not even copied.
  const other = linkedModel({ id: 'other', constructs: [learned('weather')] });
  engine.mockImplementationOnce(async () => {
    useModelStore.setState({ model: other, opening: { id: 'later' } });
    return built;
  });
  await expect(rebuildConstructFromTable('c weather')).rejects.toThrow('nothing was applied');
  expect(store().model).toBe(other);
});

test('a forecast keeps what was set on its network until the data say something new there', async () => {
  // The first three rows have sales and form the series; later rows have only a price and form the
  // future. Prices 1 to 5 thus give a future of 4 and 5.
  const prices = (...values: string[]): DataTable => ({
    ...{ id: 's', name: 'Sales', columns: ['sold', 'price'] },
    rows: values.map((price, i) => [i < 3 ? '5' : '', price]),
  });
  const rows = [1, 2, 3].map((price) => ({ y: 5, x: [price] }));
  const series = {
    ...{ id: 'c weather', kind: 'timeSeries', network: 'weather', group: '' },
    roles: { x1_at_1: { role: 'input' } },
    spec: { model: 'localLevel', covariates: ['price'], horizon: 2, series: rows, future: [[4], [5]] },
    dataTable: { id: 's', map: { y: 'sold', 'x:0': 'price' } },
  } as unknown as LearningConstruct;
  open([prices('1', '2', '3', '4', '5')], [series]);
  const typed = yesNoNode('x1_at_1', 'price at step 1');
  // Somebody has set 40 for step 1, where the data say 4.
  typed.configuration = { type: 'Continuous Interval', table: { expressions: ['Arithmetic(40)'] } } as never;
  const [weather, ...others] = store().model.networks;
  const network = { ...weather, nodes: [typed] };
  useModelStore.setState({ model: { ...store().model, networks: [network, ...others] } });

  engine.mockResolvedValue({ nodes: [typed], links: [], nodeRoles: series.roles } as never);
  // Only a past price changes, from 3 to 9, so the 40 stays for step 1.
  await saveDataTableAndRebuild(prices('1', '2', '9', '4', '5'));
  expect(constructOf('weather').spec).toMatchObject({ future: [[40], [5]] });
  // Now the data's own price for step 1 goes from 4 to 6, and that replaces the 40.
  await saveDataTableAndRebuild(prices('1', '2', '9', '6', '5'));
  expect(constructOf('weather').spec).toMatchObject({ future: [[6], [5]] });
});

test('edited data go into the rows they came from; a linked file is left alone', async () => {
  // The table's middle row has no count and gives no row here. P2 is therefore second in this list
  // but third in the table, and its 9 has to land there.
  const edited = [
    { group: 'P0', events: 1, exposure: 10 },
    { group: 'P2', events: 9, exposure: 10 },
  ];
  const own = { ...learned('weather', 't', edited), dataTable: { id: 't', map } };
  open([table('t', ['1', '', '3'])], [own, learned('road')]);
  // The result names the other network that reads the same table.
  expect(await writeConstructDataBack('c weather')).toEqual(['Road']);
  expect(store().model.dataTables![0].rows.map(([, events]) => events)).toEqual(['1', '', '9']);

  // A linked table must stay the same object. The edit goes into a new table without a link, and
  // only weather is bound to it, so no other reader is named.
  const link = { absPath: '/x.csv', format: 'csv', fingerprint: { size: 1, modified: 1, hash: 'h' } };
  const file = table('t', ['1', '', '3'], { link });
  open([file], [own, learned('road')]);
  expect(await writeConstructDataBack('c weather')).toEqual([]);
  const [kept, copy] = store().model.dataTables!;
  expect(kept).toBe(file);
  expect(copy).toMatchObject({ name: 'Table t (Weather, edited)' });
  expect(copy.link).toBeUndefined();
  expect(constructOf('weather').dataTable!.id).toBe(copy.id);
});

test('networks share a table with its row filter, and only tables without any reader go', () => {
  const rows = { column: 'plant', only: ['P0'] };
  const source = { ...learned('weather'), dataTable: { id: 't', map, rows } };
  open([table('t', ['1']), table('u', ['1'])], [source, learned('road', 'u')]);
  const copy = copyConstructDataTable('c weather')!;
  expect(constructOf('weather').dataTable).toEqual({ id: copy, map, rows });
  // Both t and the copy hold the same cells as u and give way to it; weather moves over with its
  // map and row filter.
  mergeDuplicateTables('u', ['t', copy]);
  expect(tableIds()).toEqual(['u']);
  expect(constructOf('weather').dataTable).toEqual({ id: 'u', map, rows });

  open([table('t', ['1']), table('u', ['2'])], [source, learned('road', 'u')]);
  const [weather, road] = store().model.networks;
  // Road's network now reads u by way of its dbn as well. When its construct moves to t, that
  // reader remains, so u must not be removed.
  useModelStore.setState({
    model: { ...store().model, networks: [weather, { ...road, dbn: { tableId: 'u' } }] },
  });
  shareConstructDataTable('c weather', ['c weather', 'c road']);
  expect(constructOf('road').dataTable).toEqual({ id: 't', map, rows });
  expect(tableIds()).toEqual(['t', 'u']);
});

test('tables are the same by their columns and cells', () => {
  const one = { id: 'a', name: 'A', columns: ['a'], rows: [['1']] };
  // The exact key is pinned, so a change in how keys are made fails here.
  expect(dataTableKey(one)).toBe('1x1:qwksek4mpr09');
  const [ab, ba] = [
    { ...one, columns: ['a', 'b'], rows: [['1', '']] },
    { ...one, columns: ['b', 'a'], rows: [['1', '']] },
  ];
  // Names and column types do not count, nor does a cell that is undefined where the other is
  // blank. The order of the columns does.
  expect(sameDataTable(ab, { ...ab, name: 'B', types: { a: 'integer' } })).toBe(true);
  expect(sameDataTable(ab, { ...ab, rows: [['1', undefined as never]] })).toBe(true);
  expect(sameDataTable(ab, ba)).toBe(false);
});

test('what a file brought is no copy of an empty table while it is not saved', () => {
  const empty = [table('a', ['']), table('b', ['']), table('c', [''])];
  const model = linkedModel({ dataTables: empty });
  // Gives one string for each of a, b and c: the ids of the other tables with the same data.
  const copies = (drafts: Draft[]) =>
    empty.map((each) =>
      tablesWithSameData({ model, drafts }, each)
        .map(({ id }) => id)
        .join(),
    );
  expect(copies([])).toEqual(['b,c', 'a,c', 'a,b']);
  // An unsaved draft counts in place of the stored table. With 7 typed into b, it matches nothing,
  // and a and c match only each other.
  expect(copies([{ place: { table: 'b' }, value: table('b', ['7']) }])).toEqual(['c', '', 'a']);
});
