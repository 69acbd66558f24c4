import { expect, test } from 'vitest';
import type { Case, Model, Network, NetworkLink } from '../../../common/document/documentTypes';
import type { PlanInput } from './dirtyWork';
import { coversEveryNetwork, planStages } from './planStages';

// Networks whose id begins with "~" are dynamic.

const network = (id: string): Network => ({
  id,
  name: id,
  nodes: [{ id: 'x', name: 'x', configuration: { type: 'Boolean' } }],
  links: [],
  ...(id.startsWith('~') && { kind: 'dynamic' }),
});

const link = (ends: string): NetworkLink => {
  const [sourceNetwork, targetNetwork] = ends.split('>');
  return { sourceNetwork, sourceNode: 'x', targetNetwork, targetNode: 'x' };
};

/** A calculated model, but for what `lacking` names as "<case> <network>". */
function modelOf(ids: string, links: string[] = [], lacking: string[] = [], cases = ['1', '2']): Model {
  const networks = ids.split(' ').map(network);
  const dataSets = cases.map(
    (id): Case => ({
      id,
      observations: [],
      results: networks
        .filter((each) => !lacking.includes(`${id} ${each.id}`))
        .map((each) => ({ network: each.id, node: 'x', resultValues: [] })),
    }),
  );
  return { id: 'M', networks, links: links.map(link), dataSets };
}

/** Every dynamic network was answered for the key that it has now. */
function plan(model: Model, more: Partial<PlanInput> = {}) {
  const dynamic = model.networks.filter(({ kind }) => kind).map(({ id }) => id);
  const answered = Object.fromEntries(dynamic.map((id) => [id, { key: 'now', version: 7 }]));
  const { stages } = planStages({
    model,
    dbn: answered,
    dbnCase: {},
    stepKeyOf: () => 'now',
    caseDependent: () => false,
    sharedGroups: [],
    ...more,
  });
  return stages.map((stage) => {
    const ids = stage.kind === 'cases' ? stage.networkIds : stage.kind === 'dbn' ? [stage.id] : stage.dbnIds;
    return `${stage.kind} ${ids.join('+')}${stage.caseIds ? ` in ${stage.caseIds.join('+')}` : ''}`;
  });
}

const changed = (...ids: string[]): Partial<PlanInput> => ({
  stepKeyOf: (id) => (ids.includes(id) ? 'changed' : 'now'),
});

test('ordinary networks', () => {
  expect(plan(modelOf('A B'))).toEqual([]);
  expect(plan(modelOf('A B C', [], ['2 A', '1 C']))).toEqual(['cases A+C in 1+2']);
  // What reads a network is calculated with it, in the same cases.
  expect(plan(modelOf('C B A', ['A>B', 'B>C'], ['2 A']))).toEqual(['cases A+B+C in 2']);
  expect(plan(modelOf('A B', ['A>B', 'B>A'], ['1 A', '1 B']))).toEqual(['cases A+B in 1']);
  expect(plan(modelOf('A B C D', ['A>B', 'B>C']), { all: true, targets: ['B'] })).toEqual([
    'cases A+B in 1+2',
  ]);
  const staleOf: PlanInput['staleOf'] = ({ id }, networkId) => id === '2' && networkId === 'B';
  expect(plan(modelOf('A B'), { staleOf })).toEqual(['cases B in 2']);
});

test('a dynamic network runs before what reads it, and again when its step plan has changed', () => {
  const model = modelOf('A ~D R', ['A>~D', '~D>R']);
  expect(plan(model)).toEqual([]);
  expect(plan(model, changed('~D'))).toEqual(['dbn ~D', 'cases R in 1+2']);
  expect(plan(model, { stepKeyOf: () => null })).toEqual(['dbn ~D', 'cases R in 1+2']);
  expect(plan(modelOf('A ~D R', ['A>~D', '~D>R'], ['1 A']))).toEqual([
    'cases A in 1',
    'dbn ~D',
    'cases R in 1+2',
  ]);
  // The second case was calculated with an earlier answer.
  const dataSets = model.dataSets.map((each, i) => ({ ...each, dbnVersions: { '~D': i ? 6 : 7 } }));
  expect(plan({ ...model, dataSets })).toEqual(['cases R in 2']);
});

test('a dynamic network with an answer for each case runs only in the cases that need it', () => {
  const stamp = { key: 'now', version: 7 };
  const perCase = { caseDependent: () => true, dbnCase: { '~D': { 1: stamp, 2: { ...stamp, key: 'old' } } } };
  expect(plan(modelOf('~D R', ['~D>R']), perCase)).toEqual(['dbn ~D in 2', 'cases R in 2']);
});

test('networks that share their sources run together, once all of them can', () => {
  const together = { sharedGroups: [['~D', '~E', '~F']] };
  const model = modelOf('~D ~E ~F H R', ['H>~D', 'H>~E', 'H>~F', '~F>R']);
  expect(plan(model, { ...together, ...changed('~E') })).toEqual(['shared ~D+~E+~F', 'cases R in 1+2']);
  const stamp = { key: 'now', version: 7 };
  const answers = { 1: stamp, 2: stamp };
  const perCase: Partial<PlanInput> = {
    caseDependent: () => true,
    dbnCase: { '~D': answers, '~E': answers, '~F': answers },
    stepKeyOf: (id, caseId) => (id === '~E' && caseId === '2' ? 'changed' : 'now'),
  };
  expect(plan(model, { ...together, ...perCase })).toEqual(['shared ~D+~E+~F in 2', 'cases R in 2']);
  // One that reads another of the group has to wait for it.
  const reading = modelOf('~D ~E', ['~D>~E']);
  expect(plan(reading, { sharedGroups: [['~D', '~E']], all: true })).toEqual(['dbn ~D', 'dbn ~E']);
});

test('cases that belong to a generated network are calculated there alone', () => {
  const model = modelOf('A G', [], ['1 A', 'own G'], ['1', 'own']);
  const dataSets = model.dataSets.map((each) =>
    each.id === 'own' ? { ...each, derivedFor: { network: 'G' } } : each,
  );
  expect(plan({ ...model, dataSets })).toEqual(['cases A in 1', 'cases G in own']);
});

test('a plan of every network with nodes covers the model', () => {
  const model = modelOf('A B');
  const empty = { ...network('E'), nodes: [] };
  expect(coversEveryNetwork({ ...model, networks: [...model.networks, empty] }, ['B', 'A'])).toBe(true);
  expect(coversEveryNetwork(model, ['B'])).toBe(false);
});
