/*
 * Checks that a particle calculation survives being saved and loaded. One engine calculates a case
 * and saves its particles, a second engine loads the file, and both are asked the same questions,
 * whose answers must agree to seven digits. This runs for a hand-made model with several kinds of
 * nodes, for learned networks, and for files rewritten into an older form. One test skips the
 * engines and passes draws straight through `savedColumns` and `readSavedColumns`.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Case, Model, Network, Node } from '../../common/document/documentTypes';
import { readZipEntries } from '../../common/files/zipEntries';
import type { CalcAnswer } from '../../common/routes/calculationTypes';
import { engineModelOf } from '../document/engineModel';
import { startEngine, type TestEngine } from '../testing/bundledEngine';
import { builtNetwork } from '../testing/learnedNetwork';
import { neverStop } from '../work/stop';
import { drawnParquet } from './drawnTable';
import { readSavedColumns, savedColumns } from './savedDraws';
import { writeZip } from './zipArchive';

let engine: TestEngine;
let other: TestEngine;
const folder = mkdtempSync(join(tmpdir(), 'records-'));
beforeAll(async () => {
  // Two engines, so that `other` cannot answer from particles that the first still holds in
  // memory.
  [engine, other] = await Promise.all([startEngine(), startEngine()]);
}, 60_000);
afterAll(async () => {
  await Promise.all([engine.stop(), other.stop()]);
  rmSync(folder, { recursive: true });
});

/**
 * With states the node has ranges and its expression is spread over them; without, it is simulated
 * and has numbers alone.
 */
const formula = (id: string, expression: string, states?: string[]): Node => ({
  id,
  name: id,
  configuration: {
    type: 'ContinuousInterval',
    ...(states ? { states } : { simulated: true }),
    table: { type: 'Expression', expressions: [expression] },
  },
});
/**
 * Rows are states and columns are combinations of the parents' states. For `depth`, `firstIn(0.2,
 * 0.7)` makes the rows 0.2, 0.7 and 0.8, 0.3, so "0 - 2" has 0.2 when the dam is old and 0.7 when
 * it is new.
 */
const typed = (id: string, states: string[], probabilities: number[][], type = 'Labelled') =>
  ({ id, name: id, configuration: { type, states, table: { type: 'Manual', probabilities } } }) as Node;
/** How likely the first of two states is, column by column. */
const firstIn = (...shares: number[]) => [shares, shares.map((share) => 1 - share)];
/**
 * A link is written "parent child" and split at the space, so the ids here must not contain one.
 */
const network = (id: string, nodes: Node[], ...links: string[]): Network => ({
  id,
  name: id,
  nodes,
  links: links.map((link) => ({ parent: link.split(' ')[0], child: link.split(' ')[1] })),
});
const OPEN = ['-Infinity - -1', '-1 - 1', '1 - Infinity'];
/**
 * The networks mix what is saved in different ways: expressions with ranges, expressions without
 * states, labelled states, and ranges with a typed table. The cost of `river` feeds that of
 * `town`, so results must also carry across a link.
 */
const model: Model = {
  id: 'saved records',
  networks: [
    network(
      'river',
      [
        formula('level', 'Normal(5, 4)', OPEN),
        formula('gauge', 'Normal(level, 1)'),
        formula('loss', 'LogNormal(level / 5, 1)', ['0 - 1', '1 - 3', '3 - Infinity']),
        typed('dam', ['old', 'new'], firstIn(0.97)),
        typed('depth', ['0 - 2', '2 - 10'], firstIn(0.2, 0.7), 'ContinuousInterval'),
        typed('alarm', ['off', 'on'], firstIn(0.9, 0.2)),
        formula('cost', 'loss + 10 * depth'),
      ],
      ...['level gauge', 'level loss', 'dam depth', 'depth alarm', 'loss cost', 'depth cost'],
    ),
    network('town', [formula('cost', 'Normal(0, 1)'), formula('tax', '0.2 * cost', OPEN)], 'cost tax'),
  ],
  links: [
    {
      sourceNetwork: 'river',
      sourceNode: 'cost',
      targetNetwork: 'town',
      targetNode: 'cost',
      type: 'MarginalForward',
    },
  ],
  dataSets: [],
  settings: { engine: 'particle', particle: { count: 1000 } },
};
const observed = (node: string, value: number | string) => ({
  network: 'river',
  node,
  entries: [{ value, weight: 1 }],
});
/**
 * Both observed nodes have parents, so the evidence also shifts what is believed of `level`,
 * `depth` and `dam`.
 */
const data: Case = {
  id: 'Case 1',
  observations: [observed('gauge', 9), observed('alarm', 'on')],
  results: [],
};

type Question = [route: string, body: object];

/** What two engines answer: the one that calculated the case, and one that has loaded its saved particles. */
async function beforeAndAfter(
  document: Model,
  each: Case,
  questions: Question[],
  { changed = async (file: Uint8Array) => file, precision = 'double' } = {},
) {
  const { modelToken, dataSets } = await engine.ask<CalcAnswer>('calculate/stream', {
    model: document,
    dataSets: [each],
    particle: true,
  });
  // Each call writes to this same path. That works because the tests of a file run one after
  // another and the file is read back at once.
  const out = join(folder, 'set.zip');
  const settings = { modelToken, dataSet: each.id, out, precision };
  expect(await engine.ask('tools/particles/save', settings)).toMatchObject({ path: out });
  // `changed` can rewrite the archive between saving and loading; by default it passes the bytes
  // through.
  const file = Buffer.from(await changed(readFileSync(out))).toString('base64');
  const loaded = await other.ask('tools/particles/load', { model: document, file });
  // Thrown rather than compared, so that a test can expect a refusal by its text.
  if (loaded.messages) throw new Error(loaded.messages.join(' '));
  // Compared without rounding, unlike the answers below.
  expect(loaded.results).toEqual(dataSets[0].results);
  // What else is calculated reads these results.
  const dataOf = { ...each, results: dataSets[0].results };
  const answers = [];
  for (const [route, body] of questions) {
    // `body` comes last, so a question may replace the case or its data.
    const asked = { dataSet: each.id, dataSets: [dataOf], ...body };
    // Tokens belong to the engine that gave them, hence one for each side.
    const [before, after] = await Promise.all([
      engine.ask(route, { ...asked, modelToken }),
      other.ask(route, { ...asked, modelToken: loaded.modelToken }),
    ]);
    // Two engines that fail alike would agree, so the first must answer without messages for the
    // comparison to mean anything.
    expect(before.messages ?? [], JSON.stringify([route, body])).toEqual([]);
    answers.push({ question: JSON.stringify([route, body]), before: rounded(before), after: rounded(after) });
  }
  return answers;
}

/** Weights are saved on another scale. */
function rounded(answer: object) {
  // Keys mapped to undefined disappear from the JSON; the token and the run differ between engines
  // by nature. Seven digits hide the rounding that rescaled weights bring: 0.123456789 becomes
  // 0.1234568.
  return JSON.parse(
    JSON.stringify(answer, (key, value) =>
      key === 'modelToken' || key === 'run'
        ? undefined
        : typeof value === 'number'
          ? Number(value.toPrecision(7))
          : value,
    ),
  );
}

test('a case that was saved and loaded answers every question as before', async () => {
  const names = model.networks.flatMap(({ id, nodes }) =>
    nodes.map((node) => ({ network: id, node: node.id })),
  );
  // The order of the nodes in `model` counts here: below, `river[0]` is `level`, `river[4]` is
  // `depth` and `river[6]` is `cost`.
  const river = names.filter((each) => each.network === 'river');
  const config = (settings: object) => ({ config: { dataSet: data.id, ...settings } });
  const pair = (...nodes: string[]) => config({ nodes: nodes.map((node) => ({ network: 'river', node })) });
  const sensitivity = { network: 'river', engine: 'tpx', sensitivityNodes: ['level', 'dam', 'depth'] };
  // The calculation of `town` alone takes what it needs of `river` from the results sent along.
  // Quantiles are not asked of `dam` and `alarm`, whose states are labels without numbers.
  const answers = await beforeAndAfter(model, data, [
    ['tools/risk', config({ nodes: names })],
    ['tools/dependency', config({ nodes: river })],
    ['tools/arcstrength', config({})],
    ['tools/bivariate', pair('level', 'loss')],
    ['tools/bivariate', pair('dam', 'cost')],
    ['tools/joint', pair('dam', 'depth')],
    ['tools/sensitivity', config({ ...sensitivity, targetNode: 'cost' })],
    ['tools/sensitivity', config({ ...sensitivity, targetNode: 'depth' })],
    ['tools/response-surface', config({ target: river[6], nodes: [river[0], river[4]], bins: 4 })],
    ['tools/hypothesis', config({ networkId: 'river', set: { nodes: ['level', 'loss', 'cost'] } })],
    ['tools/across', config({ networks: ['river', 'town'], node: 'cost' })],
    ['calculate/stream', { particle: true, networkIds: ['town'] }],
    ...names.flatMap((name): Question[] => [
      ['tools/samples', { ...name, max: 50 }],
      ['tools/marginal', name],
    ]),
    ...names
      .filter(({ node }) => node !== 'dam' && node !== 'alarm')
      .map((name): Question => ['results/evaluate', { ...name, quantiles: [1, 99.9], tailMeans: [99] }]),
  ]);
  // The question is passed as the message, so a failure names the route and body that differ.
  for (const { question, before, after } of answers) expect(after, question).toEqual(before);
}, 60_000);

test('states that are closer than numbers are saved stay apart', async () => {
  // Near 1, neighbouring 32-bit numbers lie about 0.0000001 apart, so the borders 1, 1.00000001
  // and 1.00000002 all become 1 when saved as singles.
  const ends = [0, 1, 1.00000001, 1.00000002, 2];
  const states = ends.slice(1).map((end, i) => `${ends[i]} - ${end}`);
  const close = typed('close', states, [[0.25], [0.25], [0.25], [0.25]], 'ContinuousInterval');
  const [net] = engineModelOf({
    ...model,
    id: 'close',
    links: [],
    networks: [network('net', [close])],
  }).networks;
  const column = Float64Array.of(0, 1, 2, 3);
  // Each draw is the middle of its state: 0.5, 1.000000005, 1.000000015 and 1.50000001. As singles
  // the second and third are both 1, so no rule could recover both states from the number.
  const drawn = { column, states, numbers: column.map((state) => (ends[state] + ends[state + 1]) / 2) };
  const draws = { count: 4, nodes: new Map([['close', drawn]]), replicates: 1 };
  // `saved` says what the columns hold. It must list `close` under `states`, or reading would
  // derive the states from the rounded numbers.
  const { columns, ...saved } = savedColumns(net, draws, { single: true });
  const { nodes } = await readSavedColumns(
    net,
    saved,
    drawnParquet({ columns, rows: 4, drawAt: (row) => row }, neverStop, true),
    4,
  );
  expect(nodes.get('close')!.column).toEqual(column);
});

/**
 * The outcome is 1 + 2x plus a sine that serves as scatter. Being fixed, it gives each run the
 * same data, without a random seed.
 */
const rows = Array.from({ length: 30 }, (_, i) => ({ x: [i / 10], y: 1 + i / 5 + Math.sin(9 * i) }));
test.each([
  ['glm', { family: 'gaussian', intercept: true, covariates: ['x'], outcome: 'y', rows }, 'tools/fitcheck'],
  [
    'timeSeries',
    { model: 'localLevel', horizon: 3, series: rows.map(({ y }) => ({ y })) },
    'tools/hypothesis',
  ],
])(
  'so does a network that was learned as %s',
  async (kind, spec, route) => {
    const { nodes, links, observations, nodeRoles } = await builtNetwork(engine, kind, spec);
    const learned = {
      id: kind,
      networks: [{ id: 'net', name: 'Net', nodes, links }],
      constructs: [{ id: 'c', kind, network: 'net', group: '', spec, roles: nodeRoles }],
      dataSets: [],
      settings: { engine: 'particle', particle: { count: 1000 } },
    } as unknown as Model;
    // The observations are given the id of the single network in `learned`; the construct refers
    // to the same id.
    const found = observations.map(({ node, entries }) => ({ network: 'net', node, entries }));
    // The first question suits the kind of analysis, the second asks for the risk of each learned
    // node.
    const answers = await beforeAndAfter(learned, { id: 'Case 1', observations: found, results: [] }, [
      [route, { networkId: 'net', construct: kind, spec, analysis: kind }],
      ['tools/risk', { nodes: nodes.map(({ id }) => ({ node: id })) }],
    ]);
    for (const { question, before, after } of answers) expect(after, question).toEqual(before);
  },
  60_000,
);

/** The set as versions wrote it that kept results and states alone. */
async function older(file: Uint8Array) {
  // The manifest has to be the first member, as it is taken by position here and written back
  // first below.
  const members = (await readZipEntries(file)).filter(({ name }) => name !== 'records.json');
  const manifest = JSON.parse(Buffer.from(members[0].bytes).toString());
  // The list of checksums must not name a member that is gone.
  delete manifest.checksum.members['records.json'];
  // Without these lists `readSavedColumns` falls back to empty ones and takes each column of a
  // node with states as labels.
  for (const each of manifest.networks) {
    delete each.numbers;
    delete each.states;
  }
  return writeZip([
    { name: 'manifest.json', bytes: Buffer.from(JSON.stringify(manifest)) },
    ...members.slice(1),
  ]);
}

test('a set of an older version is read where it tells enough', async () => {
  // None of these nodes has states, so their columns hold plain numbers and lose nothing when the
  // lists are deleted.
  const nodes = [formula('a', 'LogNormal(8, 1)'), formula('b', 'LogNormal(7, 1)'), formula('loss', 'a + b')];
  const simple = {
    ...model,
    id: 'simple',
    links: [],
    networks: [network('river', nodes, 'a loss', 'b loss')],
  };
  const risk: Question = ['tools/risk', { nodes: nodes.map(({ id }) => ({ node: id })) }];
  const [{ before, after }] = await beforeAndAfter(simple, { ...data, observations: [] }, [risk], {
    changed: older,
  });
  expect(after).toEqual(before);
  // `model` has nodes with ranges, whose numbers the older form does not mark. The refusal comes
  // while loading, so no questions are needed.
  await expect(beforeAndAfter(model, data, [], { changed: older })).rejects.toThrow(
    /saved by an older version: calculate again/,
  );
}, 60_000);
