/*
 * Runs the particle routes of a real engine on a small model of two linked networks: saving a
 * calculated case and loading it into a second engine, exporting its draws as tables, and
 * generating data without findings. One engine serves all tests, and they write to the same path,
 * so each answer has to be read before the next request overwrites it.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Case, Model, Node } from '../../common/document/documentTypes';
import { parseDelimitedText } from '../../common/files/delimitedText';
import { readZipEntries } from '../../common/files/zipEntries';
import { startEngine, type TestEngine } from '../testing/bundledEngine';
import { readParquet } from './parquetTable';

let engine: TestEngine;
const folder = mkdtempSync(join(tmpdir(), 'particles-'));
const out = join(folder, 'answer.out');
beforeAll(async () => {
  engine = await startEngine();
}, 60_000);
afterAll(async () => {
  await engine.stop();
  rmSync(folder, { recursive: true });
});

/**
 * The configuration is spread last, so a node can replace the defaults, as the labelled one does.
 */
const node = (id: string, name: string, configuration: Partial<Node['configuration']>): Node => ({
  id,
  name,
  configuration: { type: 'ContinuousInterval', simulated: true, ...configuration },
});
const formula = (text: string) => ({ table: { type: 'Expression' as const, expressions: [text] } });
/**
 * The names are awkward on purpose of the checks below: commas in a node and a state, a slash in a
 * network, and two nodes called “Level”. `source` has no table, as it takes its law from `level`
 * through the link between the networks.
 */
const model: Model = {
  id: 'sets',
  networks: [
    {
      id: 'flood',
      name: 'Flood / risk',
      nodes: [
        node('wet', 'Wet, or not', {
          type: 'Labelled',
          simulated: false,
          states: ['dry', 'wet, very'],
          table: { type: 'Manual', probabilities: [[0.5], [0.5]] },
        }),
        node('level', 'Level', formula('Gamma(2, 1)')),
        node('height', 'Level', formula('Normal(level * level, 1)')),
      ],
      links: [{ parent: 'level', child: 'height' }],
    },
    {
      id: 'loss',
      name: 'Loss',
      nodes: [node('source', 'Source', {}), node('cost', 'Cost', formula('Normal(source, 1)'))],
      links: [{ parent: 'source', child: 'cost' }],
    },
  ],
  links: [
    {
      sourceNetwork: 'flood',
      sourceNode: 'level',
      targetNetwork: 'loss',
      targetNode: 'source',
      type: 'Marginals',
    },
  ],
  dataSets: [],
  settings: { particle: { count: 2000 } },
};
/**
 * `height` is normal around the square of `level`, so observing 9 draws `level` towards 3, away
 * from its prior mean of 2.
 */
const data: Case = {
  id: 'Case 1',
  observations: [{ network: 'flood', node: 'height', entries: [{ value: 9, weight: 1 }] }],
  results: [],
};
const withCases = { ...model, dataSets: [data] };

async function calculated() {
  const { modelToken, dataSets } = await engine.ask('calculate/stream', {
    model,
    dataSets: [data],
    particle: true,
  });
  return { modelToken, results: dataSets[0].results };
}

test('a saved case stands in for its calculation in another engine', async () => {
  const { modelToken, results } = await calculated();
  // The signature is worked out from the model with its cases, handed to the saving route and
  // expected back in a header.
  const {
    results: { cases },
  } = await engine.ask('tools/particles/signature', { model: withCases });
  const settings = { dataSet: data.id, header: 'name', signature: cases[0].signature, modelName: 'Dam', out };
  const saved = await engine.ask('tools/particles/save', { modelToken, ...settings });
  expect(saved).toMatchObject({
    path: out,
    contentType: 'application/zip',
    headers: { 'x-particle-set-signature': cases[0].signature },
  });
  const file = readFileSync(out);
  const members = await readZipEntries(file);
  // Member 0 is passed over; the first table follows it. Unlike an export, a saved set has a
  // column of weights.
  expect((await readParquet(members[1].bytes)).columns).toEqual([
    'Wet, or not',
    'Level',
    'Level (2)',
    'weight',
  ]);
  const pairs = { nodes: [{ node: 'level' }, { node: 'cost' }], dataSet: data.id };
  // Looks at one node's samples and at a correlation across both networks. The latter would change
  // if the draws of the two networks lost their pairing.
  const ask = async (from: TestEngine, token: string) => [
    (await from.ask('tools/samples', { modelToken: token, node: 'cost', dataSet: data.id })).samples,
    (await from.ask('tools/dependency', { modelToken: token, config: pairs })).results.cells[0].pearson,
  ];
  const before = await ask(engine, modelToken);

  // A fresh engine has calculated nothing, so whatever it answers about the case must come from
  // the loaded file.
  const other = await startEngine();
  const load = (document: Model, bytes: Buffer = file) =>
    other.ask('tools/particles/load', { model: document, file: bytes.toString('base64') });
  // Names and places don't count, and members may stand in another order.
  const moved: Model = {
    settings: model.settings,
    ...withCases,
    networks: model.networks.map((each) => ({ ...each, name: `${each.name}!` })),
  };
  const loaded = await load(moved);
  expect(loaded).toMatchObject({ dataSet: data.id, engine: 'particle', results });
  expect(await ask(other, loaded.modelToken)).toEqual(before);

  // The seed affects the draws, so unlike a new name it must make the saved set unfit for the
  // model.
  const otherSeed = { ...withCases, settings: { particle: { count: 2000, seed: 8 } } };
  expect((await load(otherSeed)).messages[0]).toMatch(/changed since/);
  // Works on a copy, since `file` is the default for later loads. One bit is flipped 200 bytes
  // after the first Parquet mark, which lies inside a table and leaves the archive's own layout as
  // it was.
  const damaged = Buffer.from(file);
  damaged[damaged.indexOf('PAR1') + 200] ^= 1;
  expect((await load(withCases, damaged)).messages[0]).toMatch(/damaged/);
  await other.stop();
}, 60_000);

test('the draws of a case as tables, each draw weighing the same', async () => {
  const { modelToken } = await calculated();
  // Settings come last and can override the defaults; without `network` both networks are
  // exported.
  const write = (settings: object) =>
    engine.ask('tools/particles/export', { modelToken, dataSet: data.id, header: 'name', out, ...settings });
  // 2500 rows are more than the 2000 draws of the model's settings, so the last 500 must repeat.
  const answer = await write({ network: 'flood', gzip: true, count: 2500 });
  expect(answer).toMatchObject({ contentType: 'application/gzip', headers: { 'x-particle-networks': '1' } });
  // This node has a plain table and no links, so its law is known without sampling. The header is
  // parsed as JSON because the name itself has a comma.
  expect(JSON.parse(answer.headers['x-exact-law-columns'])).toContain('Wet, or not');
  const { columns, rows } = parseDelimitedText(gunzipSync(readFileSync(out)).toString())!;
  expect(columns).toEqual(['Wet, or not', 'Level', 'Level (2)']);
  expect(rows).toHaveLength(2500);
  // Row 2000 is draw 2000 % 2000 = 0 again.
  expect(rows[2000]).toEqual(rows[0]);
  const { samples } = await engine.ask('tools/samples', { modelToken, node: 'level', dataSet: data.id });
  // Compared in order, not merely as a set: a table must keep the sequence in which the samples
  // are told.
  expect(rows.slice(0, 2000).map((row) => Number(row[1]))).toEqual(samples);
  expect(new Set(rows.map(([wet]) => wet))).toEqual(new Set(['dry', 'wet, very']));

  // Three columns and two, times a billion rows, are the five billion values in the message.
  expect((await write({ count: 1e9 })).messages).toEqual([
    expect.stringMatching(/^That would be 5,000,000,000/),
  ]);
  expect(await write({ format: 'parquet' })).toMatchObject({
    contentType: 'application/zip',
    headers: { 'x-particle-networks': '2' },
  });
  // The slash in the network's name has become an underscore, and the manifest stands before the
  // tables.
  const members = await readZipEntries(readFileSync(out));
  expect(members.map(({ name }) => name)).toEqual(['manifest.json', 'Flood _ risk.parquet', 'Loss.parquet']);
  expect((await readParquet(members[2].bytes)).rows).toHaveLength(2000);
});

test('draws without findings, and failures that leave no file', async () => {
  // The test before leaves a file at this path, which would spoil the check that failures write
  // none.
  rmSync(out, { force: true });
  const generate = (request: object) =>
    engine.ask('tools/particles/generate', { model, out, rows: 1001, ...request });
  // Without a choice both networks are wanted, and they are linked.
  const linked = await generate({});
  expect(linked).toMatchObject({ status: 'failure', code: 400 });
  expect(linked.messages[0]).toMatch(/linked/);
  // Three nodes times 1e8 rows are 3e8 values, above the limit of ten million.
  expect(await generate({ network: 'flood', rows: 1e8 })).toMatchObject({ code: 400 });
  expect(await engine.ask('tools/particles/export', { modelToken: 'gone', out })).toMatchObject({
    code: 400,
    reason: 'model_not_cached',
  });
  expect(existsSync(out)).toBe(false);

  // `loss` alone is accepted although its source lies in the other network. No `header` is given,
  // so the columns carry the ids of the nodes.
  expect(await generate({ network: 'loss', seed: 3 })).toMatchObject({ path: out, contentType: 'text/csv' });
  const first = readFileSync(out, 'utf8');
  const { columns, rows } = parseDelimitedText(first)!;
  expect(columns).toEqual(['source', 'cost']);
  // 1001 is no multiple of the eight runs, so this also checks that surplus draws are cut off.
  expect(rows).toHaveLength(1001);
  // Gamma(2, 1) has mean 2, which `source` takes over and `cost` keeps. The variance of `cost` is
  // 2 + 1 = 3, so the mean of 1001 rows has a standard error of about 0.055 and the tolerance of
  // 0.3 is wide.
  const mean = rows.reduce((sum, row) => sum + Number(row[1]), 0) / rows.length;
  expect(Math.abs(mean - 2)).toBeLessThan(0.3);
  await generate({ network: 'loss', seed: 4 });
  expect(readFileSync(out, 'utf8')).not.toBe(first);

  // A rare event is as rare in data, also where a calculation looks into what follows from it.
  const nodeOf = (id: string, configuration: object) => ({ id, name: id, configuration });
  const nodes = [
    nodeOf('fire', {
      type: 'Boolean',
      states: ['No', 'Yes'],
      table: { type: 'Manual', probabilities: [[0.999], [0.001]] },
    }),
    nodeOf('size', { type: 'ContinuousInterval', simulated: true, table: lawOf('LogNormal(1, 1)') }),
    nodeOf('loss', {
      type: 'ContinuousInterval',
      simulated: true,
      table: lawOf('Arithmetic(if(fire, size^2, 0))'),
    }),
  ];
  const links = ['fire', 'size'].map((parent) => ({ parent, child: 'loss' }));
  await generate({ model: { id: 'rare', networks: [{ id: 'net', name: 'Net', nodes, links }] } });
  // About one fire is expected in 1001 rows at a chance of 0.001. A sampler that favoured fires
  // because the loss depends on them would show many more, so the bound of ten tells the two
  // apart.
  const fires = parseDelimitedText(readFileSync(out, 'utf8'))!.rows.filter(([fire]) => fire === 'Yes');
  expect(fires.length).toBeLessThan(10);
});

function lawOf(expression: string) {
  return { type: 'Expression', expressions: [expression] };
}
