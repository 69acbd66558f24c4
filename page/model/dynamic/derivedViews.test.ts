/*
 * Checks what happens to views and tables that are derived from a series: which networks survive
 * saving, when a view can run over the series' own table, and how skipped times are found and
 * filled in. Two small builders supply the models, tied together by the table id, which is the
 * network id with _table added. They return new objects on each call, so a test can change its
 * model freely.
 */
import { expect, it } from 'vitest';
import type { Model, Network } from '../../../common/document/documentTypes';
import { seriesDataBinding, withoutDerivedDbnViews } from './derivedViews';
import { dbnStepKey } from './stepKeys';
import { missingSteps, timeTableGaps, withMissingSteps } from './timeTableGaps';

const view = (id: string): Network => ({
  id,
  name: id,
  kind: 'dynamic',
  nodes: [
    {
      id: 'y',
      name: 'Sales',
      configuration: {
        type: 'ContinuousInterval',
        table: { type: 'Expression', expressions: ['Normal(0, 1)'] },
      },
    },
  ],
  links: [],
  dbn: { tableId: `${id}_table`, timeColumn: 'year', horizon: 1 },
});
const table = (id: string, ...rows: string[][]) => ({ id, name: id, columns: ['year', 'sales'], rows });

it('saves a series view only when it was changed or is analysed, and a written-out network only when it is analysed', () => {
  const model: Model = {
    networks: [
      view('kept'),
      view('edited'),
      view('untouched'),
      { ...view('copy'), unrolledFrom: { network: 'kept' } },
    ],
    links: [{ sourceNetwork: 'untouched', sourceNode: 'y', targetNetwork: 'kept', targetNode: 'y' }],
    dataTables: ['kept_table', 'edited_table', 'untouched_table'].map((id) => table(id)),
    groups: [{ id: 'g', label: 'G', members: ['untouched'] }],
    dataSets: [{ id: 'c', observations: [], results: [{ network: 'copy', node: 'y', resultValues: [] }] }],
  };
  // This key differs from the one computed for the network, so the view counts as changed and is
  // saved.
  model.networks[1].seriesViewOf = { network: 'series', key: 'as it was made' };
  // The key is computed from the model as it stands, so this view counts as unchanged and can be
  // left out.
  model.networks[2].seriesViewOf = { network: 'series', key: dbnStepKey(model, 'untouched') };
  const saved = withoutDerivedDbnViews(model);
  expect(saved.networks.map(({ id }) => id)).toEqual(['kept', 'edited']);
  expect(saved.dataTables?.map(({ id }) => id)).toEqual(['kept_table', 'edited_table']);
  // The link, the group's only member and the result each name a removed network; a group left
  // without members goes too.
  expect([saved.links, saved.groups, saved.dataSets[0].results]).toEqual([[], [], []]);
  const savedWithAnalysisOf = (networkId: string) => {
    const analysis = { id: 'a', kind: 'dataFit' as const, title: 'Fit', scope: { networkId }, settings: {} };
    return withoutDerivedDbnViews({ ...model, analyses: [analysis] }).networks.map(({ id }) => id);
  };
  // The copy still goes: it was written out from kept, and the analysis names neither the copy nor
  // another network written out from kept.
  expect(savedWithAnalysisOf('untouched')).toEqual(['kept', 'edited', 'untouched']);
  expect(savedWithAnalysisOf('copy')).toEqual(['kept', 'edited', 'copy']);
});

it('shares the data table of a series unless a column would be misread', () => {
  const binding = { id: 't', map: { y: 'sales', time: 'year' } };
  const model: Model = {
    networks: [],
    dataSets: [],
    dataTables: [{ ...table('t'), columns: ['year', 'sales', 'Level '] }],
  };
  const [y] = view('v').nodes;
  expect(seriesDataBinding(model, binding, [y], 0)).toEqual({
    tableId: 't',
    timeColumn: 'year',
    valueColumn: 'sales',
  });
  // Trimmed and in lower case, the column 'Level ' equals the node name level, so its cells would
  // be read as that node's values.
  expect(seriesDataBinding(model, binding, [y, { ...y, id: 'l', name: 'level' }], 0)).toBeNull();
  expect(seriesDataBinding(model, binding, [y], 1)).toBeNull();
  expect(seriesDataBinding(model, { ...binding, rows: { column: 'site', only: ['A'] } }, [y], 0)).toBeNull();
});

it.each([
  [['1', '2', '4', '5', '8'], 1, [3, 6, 7]],
  [['0.1', '0.2', '0.5'], 0.1, [0.3, 0.4]],
  [['1', '2.5', '3'], 0.5, [1.5, 2]],
])('finds the times that %j skips', (times, step, missing) => {
  // The match is exact, so 0.3 must not come back as 0.30000000000000004, which adding up steps of
  // 0.1 can give.
  expect(missingSteps(times, 'year')?.missing).toEqual(missing);
  expect(missingSteps(times, 'year')?.step).toBeCloseTo(step, 12);
});

// In turn: a complete run, a repeated time, a distance of 1.5 that is no multiple of the step 1, a
// jump that would need 99,996 rows, and a blank time.
it.each([
  [['1', '2', '3']],
  [['1', '2', '2']],
  [['1', '2', '3.5']],
  [['1', '2', '99999']],
  [['', '2', '3', '4']],
])('finds no gaps in %j', (times) => {
  expect(missingSteps(times, 'year')).toBeNull();
});

it('adds the missing rows to a time table, unless a node reckons with the gaps', () => {
  const network = view('v');
  const rows = [
    ['2001', '5'],
    ['2002', '6'],
    ['2004', '7'],
  ];
  const model: Model = { networks: [network], dataSets: [], dataTables: [table('v_table', ...rows)] };
  const gaps = timeTableGaps(model, network)!;
  expect(withMissingSteps(model.dataTables![0], gaps).rows).toEqual([
    ...rows.slice(0, 2),
    ['2003', ''],
    rows[2],
  ]);
  // The model holds this same network object, so the change reaches the next call without building
  // a new model.
  network.nodes[0].configuration.table!.expressions = ['Normal(0, dt)'];
  expect(timeTableGaps(model, network)).toBeNull();
});
