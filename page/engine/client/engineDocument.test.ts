/*
 * Runs the document builders, the token slot, the event splitter and the streamed calculation on
 * small models and compares what comes out. The pure functions are called directly. The
 * calculations go through a stub that answers by route and records each request, so a test can
 * check both what was sent and what came back.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Case, Model, Network, Node } from '../../../common/document/documentTypes';
import { tableConstantRefs } from '../../model/tables/tableConstants';
import { calculateStream } from './calculateStream';
import { modelForEngine } from './engineDocument';
import { SseEventSplitter } from './eventSplitter';
import { forgetModelToken, rememberModelToken, tokenForModel, tokenForModelId } from './modelToken';
import { answeringEngine } from './testing/realEngine';

// The token slot lives in its module, not in a test, so a token remembered in one test would still
// be found in the next.
afterEach(() => {
  vi.unstubAllGlobals();
  forgetModelToken();
});

/**
 * The given members are spread last, so they replace the empty defaults.
 */
const network = (id: string, members: Partial<Network> = {}): Network => ({
  id,
  name: id.toUpperCase(),
  nodes: [],
  links: [],
  ...members,
});
const node = (expression: string): Node => ({
  id: 'x',
  name: 'X',
  configuration: { type: 'ContinuousInterval', table: { type: 'Expression', expressions: [expression] } },
});
const caseOf = (id: string): Case => ({ id, observations: [], results: [] });

test('the engine gets what it calculates with, and only that', () => {
  const link = { absPath: '/x', format: 'csv', fingerprint: { size: 1, modified: 1, hash: '' } };
  const table = (name: string, rows: string[][]) => ({ id: name, name, columns: ['a'], rows, link });
  const model: Model = {
    id: 'm',
    networks: [
      network('learned', { ownedBy: 'learning', settings: { engine: 'dd', iterations: 9 } }),
      network('steps', { kind: 'dynamic' }),
      network('own', { nodes: [node('AggregateLoss("read", 1)'), node('AggregateCount( "linked")')] }),
    ],
    links: [{ sourceNetwork: 'steps', sourceNode: 'x', targetNetwork: 'own', targetNode: 'x' }],
    dataSets: [caseOf('a')],
    about: 'About',
    dataTables: [table('read', [['1']]), table('linked', []), table('other', [['1']])],
    constructs: [
      { id: 'k', kind: 'glm', network: 'learned', group: '', spec: { covariates: [], leftOut: [] } },
    ],
  };
  const sent = modelForEngine(model);
  expect(sent.networks.map(({ id }) => id)).toEqual(['learned', 'own']);
  expect(sent.networks[0]).not.toHaveProperty('ownedBy');
  expect(sent.networks[0].settings).toEqual({ engine: 'particle', iterations: 9 });
  // “read” has rows, so its link is dropped. “linked” has none and keeps the link, from which the
  // engine reads the file. No expression names “other”, so it is not sent. The space before
  // "linked" in the expression must not hide the name.
  expect(sent.dataTables!.map(({ name, link }) => [name, !!link])).toEqual([
    ['read', false],
    ['linked', true],
  ]);
  expect(sent.constructs![0].spec).toEqual({ covariates: [] });
  // The only link starts at “steps” and has to go with it; the cases are emptied for every
  // document.
  expect(sent).toMatchObject({ links: [], dataSets: [] });
  expect(sent).not.toHaveProperty('about');
});

test('a token fits its own model alone', () => {
  const model: Model = { id: 'm', networks: [network('a')], dataSets: [] };
  rememberModelToken('', JSON.stringify(modelForEngine(model)), 'token', 'm');
  expect([tokenForModel('', model), tokenForModel('', { id: 'n' }), tokenForModel('else', model)]).toEqual([
    'token',
    null,
    null,
  ]);
  // There is one slot, so this token displaces the first. It was remembered without a model id and
  // therefore fits no model that has one.
  rememberModelToken('', '{}', 'nameless');
  expect([tokenForModel('', model), tokenForModelId('', 'm')]).toEqual([null, null]);
});

// The last block has no empty line after it, so it stays pending and is not returned.
test('events are cut out of a text that arrives in any pieces', () => {
  const text = 'data: 1\n\ndata: 2\ndata: 3\n\ndata: 4';
  // Each size cuts elsewhere: 8 ends the first piece between the two line breaks of the first
  // empty line, and 1 separates every pair. The pattern uses [^] because a dot would skip line
  // breaks.
  for (let size = 1; size < text.length; size++) {
    const splitter = new SseEventSplitter();
    const pieces = text.match(new RegExp(`[^]{1,${size}}`, 'g'))!;
    expect(pieces.flatMap((piece) => splitter.push(piece))).toEqual(['data: 1', 'data: 2\ndata: 3']);
  }
});

test('cases that read other runs of a dynamic network are calculated apart, on stand-ins of their own', async () => {
  const run = (at: number) => ({ at, key: '', result: {} });
  // Only “b” has a run of its own; “a” and “c” fall back to the network's run 1. That makes two
  // groups, of two cases and of one.
  const model: Model = {
    id: 'm',
    networks: [
      network('steps', { kind: 'dynamic', dbnResult: run(1), dbnCaseResults: { b: run(2) } }),
      network('own'),
    ],
    links: [{ sourceNetwork: 'steps', sourceNode: 's', targetNetwork: 'own', targetNode: 'o' }],
    dataSets: [caseOf('a'), caseOf('b'), caseOf('c')],
  };
  const requests = answeringEngine({
    'dbn/standins': ({ model: given }: { model: Model }) => ({
      status: 'success',
      results: {
        model: { ...given, networks: [given.networks[1]], name: `run ${given.networks[0].dbnResult?.at}` },
      },
    }),
    'calculate/stream': ({ dataSets }: { dataSets: Case[] }) => ({
      type: 'result',
      dataSets: dataSets.map(({ id }) => ({ id, results: [] })),
    }),
  });
  const results = await calculateStream(model);
  // The results come back in the order of the model's cases, although “b” was calculated apart
  // from its neighbours.
  expect(results.map(({ id }) => id)).toEqual(['a', 'b', 'c']);
  const sent = requests.filter(({ route }) => route === 'calculate/stream').map(({ params }) => params);
  expect(
    sent.map(({ model: given, dataSets }) => [(given as Model).name, (dataSets as Case[]).length]),
  ).toEqual([
    ['run 1', 2],
    ['run 2', 1],
  ]);

  // A run that no other network reads needs none.
  requests.length = 0;
  await calculateStream({ ...model, links: [], dataSets: [caseOf('a')] });
  expect(requests.map(({ route }) => route)).not.toContain('dbn/standins');
  expect((requests.at(-1)!.params.model as Model).networks.map(({ id }) => id)).toEqual(['own']);
});

// A reason is turned into a sentence, a message is passed on as it is, and an answer that is
// neither error nor result counts as a stream that ended early.
test.each([
  [{ type: 'error', reason: 'model_not_cached' }, 'calculation failed: the engine did not accept the model'],
  [{ type: 'error', message: 'Out of memory' }, 'Out of memory'],
  [{ type: 'error', reason: 'observation_unreadable' }, 'A finding could not be read.'],
  [{ status: 'success' }, 'calculation stream ended without a result'],
])('a calculation that ends with %j fails', async (answer, message) => {
  answeringEngine({ 'calculate/stream': () => answer });
  const model: Model = { networks: [network('a')], dataSets: [] };
  await expect(calculateStream(model)).rejects.toThrow(message);
});

test('a table that has left a form reads none of its constants', () => {
  const boolean = { fn: 'noisyor' as const, parentIds: ['a'], probs: { a: 'p' }, leak: '0' };
  const refs = (mode: 'boolean' | 'manual') => {
    const given = node('');
    given.configuration.variables = [{ name: 'p', value: 0.5 }];
    // The form stays on the table in both modes, with its reference to “p”; the mode alone decides
    // whether that counts.
    given.configuration.table = { type: 'Manual', boolean, mode, probabilities: [[1], [0]] };
    return tableConstantRefs(given);
  };
  expect([refs('boolean'), refs('manual')]).toEqual([['p'], []]);
});
