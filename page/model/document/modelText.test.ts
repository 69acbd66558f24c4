/*
 * Puts models through the writer and the reader and checks that nothing is lost but what opening
 * can restore or the file should not hold. Random models cover the whole round trip, while small
 * hand-made ones show single rules: what is left out, how older files reach today's form, what is
 * refused. `saved` gives the written JSON as it stands and `opened` sends any value through the
 * reader, so a test can look at one half alone or chain both. One test breaks a valid file member
 * by member and accepts only a plain refusal or a model that the store can hold and save again.
 */
import { isDeepStrictEqual } from 'node:util';
import { describe, expect, test } from 'vitest';
import type { EngineName, Model } from '../../../common/document/documentTypes';
import { basisOf } from '../basis/basis';
import { createModelStore } from '../store/modelStore';
import { linkedModel, result, yesNoNode } from '../store/testing/storeFixture';
import { STANDARD_PERCENTILE_KEYS } from './pointPercentiles';
import { parseModelText } from './readModelText';
import { randomModel } from './testing/randomModel';
import { modelTextSlices, serializeModel } from './writeModelText';

const saved = (model: Model, path?: string): Model => JSON.parse(serializeModel(model, path)).model;
const opened = (model: unknown) => parseModelText(JSON.stringify({ version: 3, model }));

test('what is saved opens again as the same model, by both writers', async () => {
  for (let seed = 1; seed <= 40; seed++) {
    const model = randomModel(seed);
    // Both writers leave parts out of the text, and must do so without touching the model itself;
    // this copy shows it.
    const before = structuredClone(model);
    const text = serializeModel(model);
    // The awkward ids confuse `toEqual`.
    expect(isDeepStrictEqual(parseModelText(text), model), `seed ${seed}`).toBe(true);
    expect((await modelTextSlices(model, 0)).join('')).toBe(text);
    expect(isDeepStrictEqual(model, before)).toBe(true);
  }
});

test('the page gets its turn inside a large network, a large case and a large answer', async () => {
  const large = randomModel(1, { networks: 1, nodes: 400, cases: 1 });
  const { dbnResult, ...network } = large.networks[1];
  const density = Array.from({ length: 200 }, () => [Array(50).fill(0.1), Array(50).fill(2)]);
  const answer = { ...dbnResult!, result: { nodes: { demand: { density } } } } as unknown as typeof dbnResult;
  // Each model leaves out other large parts, so a missing pause in one part cannot be hidden by
  // the pauses in another. The last one holds 200 pairs of 50-number lists, 20,000 numbers within
  // a single answer.
  for (const model of [
    { ...large, dataSets: [] },
    { ...large, networks: [] },
    { networks: [{ ...network, dbnResult: answer }], dataSets: [] },
  ]) {
    let turns = 0;
    let writing = true;
    // Each call books the next, so the count rises with every turn that the event loop gets while
    // the writer pauses. Without the flag, the chain would never end.
    const count = () => {
      turns++;
      if (writing) setImmediate(count);
    };
    setImmediate(count);
    await modelTextSlices(model, 0);
    writing = false;
    expect(turns).toBeGreaterThan(10);
  }
});

describe('what the writer leaves out comes back on opening, or was not the model’s', () => {
  test('kinds of networks, the target of a precision run, pictures that no text shows', () => {
    const particle = { count: 5, refineTarget: 0.1, refineMax: 10 };
    // The data of `unused` itself contains `image:unused`, so a search for references that took in
    // the pictures would count it as shown.
    const model = linkedModel({
      settings: { particle },
      about: '![a](image:used)',
      images: { used: 'data:1', unused: 'data:image:unused' },
    });
    model.networks[1].kind = 'decision';
    expect(saved(model)).toMatchObject({
      networks: [{ kind: 'standard' }, { kind: 'decision' }],
      settings: { particle: { count: 5 } },
      images: { used: 'data:1' },
    });
    expect(Object.keys(saved(model).images!)).toEqual(['used']);
    // `standard` is written out in the file but read back as no kind at all, while another kind
    // stays.
    expect(opened(saved(model)).networks.map(({ kind }) => kind)).toEqual([undefined, 'decision']);
    expect(saved({ ...model, about: '' })).not.toHaveProperty('images');
  });

  test('results, when the model keeps none', () => {
    const model = linkedModel({ settings: { saveResults: false } });
    // These members stand beside the results on the case. The comparison below is exact, so each
    // of them has to be gone from the file.
    Object.assign(model.dataSets[0], { ess: 5, diagnostics: {}, engineResults: {}, arcStrengths: [] });
    Object.assign(model.dataSets[0], { sharpen: { value: 0.25 }, precisionTable: {}, runStopReason: {} });
    const { id, uid, observations } = model.dataSets[0];
    expect(saved(model).dataSets[0]).toEqual({ id, uid, observations, results: [] });
  });

  test('percentiles that are all one value', () => {
    const all = (value: number) => Object.fromEntries(STANDARD_PERCENTILE_KEYS.map((key) => [key, value]));
    const statistics = { median: 1e12, percentiles: all(1e12), percentileSamplingErrors: all(0) };
    const { 99.99: _missing, ...fewer } = all(1e12);
    const model = linkedModel();
    // Only the first of these may shrink to a single number. The second differs at the 5th
    // percentile by 5000 in 1e12, which is little but must not be rounded away; the third lacks
    // the 99.99 key, and the fourth has a sampling error of 1.
    const cases = [
      statistics,
      { ...statistics, percentiles: { ...all(1e12), 5: 1e12 + 5000 } },
      { ...statistics, percentiles: fewer },
      { ...statistics, percentileSamplingErrors: { ...all(0), 5: 1 } },
    ];
    model.dataSets[0].results = cases.map((summaryStatistics) => ({
      ...result('road', 'wet'),
      summaryStatistics,
    }));
    const written = saved(model).dataSets[0].results.map(({ summaryStatistics }) => summaryStatistics);
    expect(written).toEqual([{ median: 1e12, pointPercentiles: 1e12 }, ...cases.slice(1)]);
    expect(opened(saved(model)).dataSets[0].results[0].summaryStatistics).toEqual(statistics);
  });

  test('a computed grid that no longer fits its node', () => {
    const model = linkedModel();
    const table = { type: 'Expression' as const, expressions: ['x'], nptCompiled: true };
    // The node takes two rows of one column. `stale` has one row, so its grid is left out and
    // `nptCompiled` becomes false, or the file would claim a computed table that it does not hold.
    const fits = { ...table, probabilities: [[0.5], [0.5]] };
    const stale = { ...table, probabilities: [[1]] };
    model.networks[0].nodes = [fits, stale].map((each, i) => {
      const node = yesNoNode(`n${i}`, `N${i}`);
      return { ...node, configuration: { ...node.configuration, table: each } };
    });
    const tables = saved(model).networks[0].nodes.map(({ configuration }) => configuration.table);
    expect(tables).toEqual([fits, { ...table, nptCompiled: false }]);
  });

  test('a learning analysis’ data, which its table holds', () => {
    // The table holds texts and the spec numbers, so `10` and 10 have to count as the same figure
    // when the two are compared.
    const rows = [
      ['north', '10', '3'],
      ['south', '20', '4'],
    ];
    const columns = ['g', 'n', 'x'];
    const spec = {
      priorParam: 'ab' as const,
      rows: [
        { group: 'north', n: 10, x: 3 },
        { group: 'south', n: 20, x: 4 },
      ],
      alpha: 2,
    };
    const map = { group: 'g', trials: 'n', successes: 'x' };
    const network = linkedModel().networks[0].id;
    const construct = { id: 'construct1', kind: 'betaBinomial' as const, group: '', network, spec };
    // This one lacks the row of `north`, so its rows are not those of the table and must be
    // written in full.
    const own = { ...construct, id: 'construct2', spec: { ...spec, rows: spec.rows.slice(1) } };
    const model = linkedModel({
      dataTables: [{ id: 't', name: 'T', columns, rows }],
      constructs: [construct, own].map((each) => ({ ...each, dataTable: { id: 't', map } })),
    });
    const [reduced, whole] = saved(model).constructs!;
    expect(reduced).toMatchObject({ spec: { priorParam: 'ab', alpha: 2 }, specFromTable: ['rows'] });
    expect(reduced.spec).not.toHaveProperty('rows');
    expect(whole).toEqual(model.constructs![1]);
    // The rows are filled in from the table again and the mark `specFromTable` goes, so the
    // constructs equal those from before saving.
    const again = opened(saved(model));
    expect(again.constructs).toEqual(model.constructs);
    // So its figures are still those of its data.
    const { id: caseId } = model.dataSets[0];
    expect(basisOf(again, caseId, network)).toBe(basisOf(model, caseId, network));

    const link = {
      absPath: '/home/data/t.csv',
      format: 'csv',
      fingerprint: { size: 1, modified: 1, hash: '' },
    };
    // A linked table is saved without its rows, and its path is told from the folder of the
    // model's file: from `/home/models` to `/home/data/t.csv` is `../data/t.csv`.
    const linked = { ...model, dataTables: [{ ...model.dataTables![0], link }] };
    const waiting = opened(saved(linked, '/home/models/m.cmpx'));
    expect(waiting.dataTables![0]).toMatchObject({ rows: [], link: { path: '../data/t.csv' } });
    // There are no rows yet to fill the spec from, so the mark has to stay, through another saving
    // too; else nothing would tell that the data is still to come.
    expect(waiting.constructs![0].specFromTable).toEqual(['rows']);
    expect(saved(waiting).constructs![0].specFromTable).toEqual(['rows']);

    // A prior that nobody typed belongs to the data that the file holds when it is read.
    const usual = { ...construct, dataTable: { id: 't', map }, spec: { ...spec, beta: 1 } };
    const [made] = saved({ ...linked, constructs: [usual] }, '/home/models/m.cmpx').constructs!;
    expect(made).toMatchObject({ spec: { alpha: 2 }, specFromTable: ['rows', 'beta'] });
  });
});

test('older files open in today’s form', () => {
  // Split at `~`, the last field names network 0 and node 1, which is `y`. The three fields before
  // it, 255, 0 and 10, become `#ff000a`.
  const label = 'x~CanvassLabel~255~0~10~ExtendedBN=0 ExtendedEN=1';
  const model = opened({
    networks: [
      {
        id: 'a',
        name: '',
        description: 'New network',
        kind: 'learning',
        learningType: 'glm',
        nodes: [
          { id: 'x', description: 'Said', configuration: { type: 'ContinuousInterval' } },
          { id: 'y', name: 'Y', description: ' Y ', configuration: { type: 'Boolean' } },
        ],
      },
    ],
    dataSets: [
      { id: 'Scenario 1', observations: [{ node: 'x', entries: [{ value: '1e3' }, { value: '' }] }] },
      { id: 'Case 1' },
    ],
    analyses: [{ id: 'r', kind: 'risk', scope: { networkId: 'a', dataSetId: 'Scenario 1' } }],
    groups: [
      { id: 'g', members: ['a', 'gone'] },
      { id: 'empty', members: ['gone'] },
    ],
    graphics: { canvasData: [`nothing\r\n${label}`] },
  });
  // Descriptions that are a default or repeat the name are gone, and missing names are taken from
  // the ids. `Scenario 1` would become `Case 1`, which exists, so it is `Case 1 2`, and the
  // analysis follows it. `1e3` is read as 1000 while an empty entry stays a text. Group members
  // that point nowhere are dropped, and so is a group left empty.
  expect(model).toEqual({
    id: expect.stringMatching(/^[\da-f]{8}-[\da-f]{4}-4/),
    networks: [
      {
        id: 'a',
        name: 'a',
        links: [],
        nodes: [
          { id: 'x', name: 'x', description: 'Said', configuration: { type: 'ContinuousInterval' } },
          {
            id: 'y',
            name: 'Y',
            configuration: { type: 'Boolean' },
            graphics: { appearance: { backgroundColor: '#ff000a' } },
          },
        ],
      },
    ],
    dataSets: [
      {
        id: 'Case 1 2',
        observations: [{ node: 'x', entries: [{ value: 1000 }, { value: '' }] }],
        results: [],
      },
      { id: 'Case 1', observations: [], results: [] },
    ],
    analyses: [{ id: 'r', kind: 'risk', scope: { networkId: 'a', dataSetId: 'Case 1 2' }, settings: {} }],
    groups: [{ id: 'g', label: 'g', members: ['a'] }],
    graphics: { canvasData: [`nothing\r\n${label}`] },
  });
  expect(parseModelText('{"networks":[],"dataSets":[]}').dataSets).toEqual([
    { id: 'Case 1', observations: [], results: [] },
  ]);
});

describe('files that are no model', () => {
  const text = serializeModel(randomModel(5));
  // An empty text, the first bytes of a zip archive, a file without its last character and half a
  // file: none is JSON, and all give the same sentence.
  test.each(['', 'PK\u0003\u0004', text.slice(0, -1), text.slice(0, text.length / 2)])(
    'text that breaks off or is something else (%#)',
    (broken) => {
      expect(() => parseModelText(broken)).toThrow(
        'File is not valid JSON (older zipped .cmpx is not supported yet).',
      );
    },
  );
  // These are valid JSON, so parsing alone does not stop them; each lacks a list of networks, the
  // last having an object in its place.
  test.each(['null', '5', '"x"', '[]', '{}', '{"model":5}', '{"model":{"networks":{}}}'])('%s', (other) => {
    expect(() => parseModelText(other)).toThrow('Not a valid model: no "networks" array found.');
  });
  test('one nested so deeply that it could never be saved again', () => {
    const deep = '['.repeat(100_000) + ']'.repeat(100_000);
    expect(() => parseModelText(`{"networks":[],"about":${deep}}`)).toThrow('nested too deeply');
  });
});

function smallFile() {
  const model = randomModel(8, { networks: 1, nodes: 2, cases: 1 });
  // Each opening would else lay out the network anew.
  for (const node of model.networks.flatMap(({ nodes }) => nodes))
    node.graphics ??= { graph: { position: { x: 0, y: 200 } } };
  return JSON.parse(serializeModel(model));
}

// The member names are read once to list the tests, and each test makes its own file, so the wrong
// values of one cannot reach another.
test.each(Object.keys(smallFile().model))(
  'a wrong type in “%s” gives a sentence, or a model that the page can hold and save',
  (member) => {
    const file = smallFile();
    const store = createModelStore();
    const faults: string[] = [];
    // Two outcomes pass: the reader refuses with its own sentence, or the model goes through the
    // store, is saved and opens again. Faults are gathered rather than thrown, so that one run can
    // show several.
    const tryFile = (place: string, wrong: unknown) => {
      let model: Model;
      try {
        model = parseModelText(JSON.stringify(file));
      } catch (error) {
        const { message, cause } = error as Error;
        // An error with a `cause` has another error underneath, so it counts as a fault even when
        // its sentence is right.
        if (cause || !message.startsWith('Not a valid model'))
          faults.push(`${place} = ${JSON.stringify(wrong)}: ${(cause as Error)?.stack ?? message}`);
        return;
      }
      try {
        store.getState().setModel(model, {});
        parseModelText(serializeModel(store.getState().buildSaveModel()));
      } catch (error) {
        faults.push(`${place} = ${JSON.stringify(wrong)}: ${(error as Error).stack}`);
      }
    };
    const replaceEach = (holder: Record<string, unknown>, place: string, only?: string) => {
      // Two entries stand for a long list or map.
      const keys = only ? [only] : Object.keys(holder);
      const tried = Array.isArray(holder) || keys.length > 25 ? keys.slice(0, 2) : keys;
      for (const key of tried) {
        const value = holder[key];
        // Assigning to a key called `__proto__` would change the prototype instead of a member;
        // defining the property works for whatever key the file has.
        const put = (instead: unknown) =>
          Object.defineProperty(holder, key, {
            value: instead,
            enumerable: true,
            configurable: true,
            writable: true,
          });
        for (const wrong of [null, 7, [null], { a: [5] }]) {
          put(wrong);
          tryFile(`${place}.${key}`, wrong);
        }
        // The right value returns before the walk goes deeper, so the file has just one wrong
        // place at a time.
        put(value);
        if (typeof value === 'object' && value)
          replaceEach(value as Record<string, unknown>, `${place}.${key}`);
      }
    };
    replaceEach(file.model, 'model', member);
    expect(faults.slice(0, 10).join('\n')).toBe('');
  },
);

test('results that do not fit are dropped, as they can be made again, and so is a place off every canvas', () => {
  const { networks, dataSets } = opened({
    networks: [
      {
        id: 'n',
        nodes: [
          {
            id: 'x',
            configuration: { type: 'Boolean' },
            graphics: { graph: { position: { x: 1e15, y: 0 } } },
          },
        ],
        dbnResult: { key: '', at: 0, result: { nodes: { x: { states: ['a'], probabilities: [null, 5] } } } },
      },
    ],
    dataSets: [
      { id: 'numbers', results: [{ node: 'x', resultValues: [{ label: 7, value: 1 }] }] },
      { id: 'unlabelled', results: [{ node: 'x', resultValues: [{ value: 1 }] }] },
    ],
  });
  // The node stays and loses just its position. The answer with a broken grid goes as a whole, and
  // so does the result without a label, while the label 7 is only turned into text.
  expect(networks[0].nodes[0].graphics?.graph).toEqual({});
  expect(networks[0]).not.toHaveProperty('dbnResult');
  expect(dataSets.map(({ results }) => results)).toEqual([
    [{ node: 'x', resultValues: [{ label: '7', value: 1 }] }],
    [],
  ]);
});

test('labels and formulas that another program wrote as numbers, or left out, are texts', () => {
  const configuration = {
    type: 'Labelled',
    states: [1, 2],
    table: { type: 'Manual', expressions: [null, 5] },
  };
  const nodes = [{ id: 'size', name: 'Size', configuration }];
  const [{ configuration: read }] = opened({ networks: [{ id: 'n', name: 'N', nodes, links: [] }] })
    .networks[0].nodes;
  // A missing formula becomes an empty text rather than being dropped, so `5` keeps its place in
  // the list.
  expect([read.states, read.table?.expressions]).toEqual([
    ['1', '2'],
    ['', '5'],
  ]);
});

test('an analysis of a kind that this version does not know is kept as it is', () => {
  const analysis = {
    id: 'a',
    title: 'A',
    scope: { networkId: '*' },
    settings: { level: 3 },
    data: { rows: [1] },
  };
  const model = opened({ networks: [], analyses: [{ ...analysis, kind: 'tomorrow' }] });
  expect(saved(model).analyses).toEqual([{ ...analysis, kind: 'tomorrow' }]);
  // An older name of a kind.
  expect(opened({ networks: [], analyses: [{ ...analysis, kind: 'causal' }] }).analyses).toEqual([
    { ...analysis, kind: 'causalEffects' },
  ]);
});

test('results of another table than the one that a file’s rules write are left out on opening', () => {
  // With no rules to apply, `otherwise` fills the whole grid: 0.2 and 0.8, a row for each state.
  const rules = { rules: [], otherwise: { kind: 'dist', probs: [0.2, 0.8] } };
  const withGrid = (probabilities: number[][], engine: EngineName = 'dd') => {
    const model = linkedModel();
    model.dataSets[0].engine = engine;
    const { configuration } = model.networks[1].nodes[0];
    configuration.table = { type: 'Manual', mode: 'rules', rules, probabilities } as never;
    const { networks, dataSets } = opened(model);
    const results = dataSets[0].results.map(({ network }) => network);
    return [networks[1].nodes[0].configuration.table!.probabilities, new Set(results)];
  };
  const written = [[0.2], [0.8]];
  expect(withGrid(written)).toEqual([written, new Set(['weather', 'road'])]);
  // The file's grid says 0.5 and 0.5, but the rules write 0.2 and 0.8. The rules win, so the
  // results of `road`, which belong to the other grid, go, while those of `weather` are kept.
  expect(withGrid([[0.5], [0.5]])).toEqual([written, new Set(['weather'])]);
  // Particles calculate linked networks together.
  expect(withGrid([[0.5], [0.5]], 'particle')).toEqual([written, new Set()]);
});
