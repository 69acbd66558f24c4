/*
 * Builds small models from short strings and compares the stages planned for them, each written as
 * one line of text. `modelOf` decides which results the ordinary networks lack, `plan` which
 * dynamic networks are outdated, so the two kinds of missing work are set independently.
 */
import { expect, test } from 'vitest';
import type { Case, Model, Network, NetworkLink } from '../../../common/document/documentTypes';
import type { PlanInput } from './dirtyWork';
import { coversEveryNetwork, networksOfStage, planStages } from './planStages';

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

/** Every dynamic network has its answers, but for what `outdated` names as "<case> <network>". */
function plan(model: Model, more: Partial<PlanInput> = {}, outdated: string[] = []) {
  const { stages } = planStages({
    model,
    caseDependent: () => false,
    sharedGroups: [],
    // Replaces the default check of a dynamic network's answer, so results missing from `modelOf`
    // make only ordinary networks dirty.
    isAnswered: (network, { id }) => !outdated.includes(`${id} ${network.id}`),
    ...more,
  });
  return stages.map((stage) => {
    const ids = networksOfStage(stage);
    return `${stage.kind} ${ids.join('+')}${stage.caseIds ? ` in ${stage.caseIds.join('+')}` : ''}`;
  });
}

test('ordinary networks', () => {
  expect(plan(modelOf('A B'))).toEqual([]);
  // A stage has one list of networks and one of cases, so the cases are the union: A also runs in
  // 1 and C in 2, though neither lacks them.
  expect(plan(modelOf('A B C', [], ['2 A', '1 C']))).toEqual(['cases A+C in 1+2']);
  // B and C join A's stage because they read only what runs in the same request.
  expect(plan(modelOf('C B A', ['A>B', 'B>C'], ['2 A', '2 B', '2 C']))).toEqual(['cases A+B+C in 2']);
  // In a circle no network is ever ready, so all open ordinary ones begin together.
  expect(plan(modelOf('A B', ['A>B', 'B>A'], ['1 A', '1 B']))).toEqual(['cases A+B in 1']);
  // A comes along because B reads it; C, which reads B, stays out even with `all`.
  expect(plan(modelOf('A B C D', ['A>B', 'B>C']), { all: true, targets: ['B'] })).toEqual([
    'cases A+B in 1+2',
  ]);
  const staleOf: PlanInput['staleOf'] = ({ id }, networkId) => id === '2' && networkId === 'B';
  expect(plan(modelOf('A B'), { staleOf })).toEqual(['cases B in 2']);
});

test('a dynamic network runs before what reads it, in the cases that need it', () => {
  const lacking = (cases: string[]) =>
    modelOf(
      'A ~D R',
      ['A>~D', '~D>R'],
      cases.map((id) => `${id} R`),
    );
  expect(plan(lacking([]))).toEqual([]);
  // R still has its results and so is not run, although ~D, which it reads, is. One answer serves
  // all cases, hence no case list.
  expect(plan(lacking([]), {}, ['1 ~D', '2 ~D'])).toEqual(['dbn ~D']);
  expect(plan(lacking(['1', '2']), {}, ['1 ~D', '2 ~D'])).toEqual(['dbn ~D', 'cases R in 1+2']);
  const perCase = { caseDependent: () => true };
  expect(plan(lacking(['2']), perCase, ['2 ~D'])).toEqual(['dbn ~D in 2', 'cases R in 2']);
});

test('common sources are calculated with their dynamic networks alone, and their readers wait', () => {
  const sharedGroups = [{ hubs: ['H'], chains: ['~D', '~E'] }];
  const links = ['A>H', 'H>~D', 'H>~E', 'H>Q', '~E>R'];
  const model = modelOf('Q R H ~D ~E A', links, ['1 A', '1 H', '1 Q', '2 Q']);
  // H is ordinary but belongs to a group, so it cannot join A's batch. Q reads H and must wait for
  // the shared stage; R lacks nothing and is left out.
  expect(plan(model, { sharedGroups }, ['2 ~E'])).toEqual([
    'cases A in 1',
    'shared H+~D+~E',
    'cases Q in 1+2',
  ]);
  // Only ~E lacks an answer, and only in case 2, yet the whole group runs in that case.
  const perCase = { sharedGroups, caseDependent: () => true };
  expect(plan(modelOf('H ~D ~E', links), perCase, ['2 ~E'])).toEqual(['shared H+~D+~E in 2']);
});

test('cases that belong to a generated network are calculated there alone', () => {
  const model = modelOf('A G', [], ['1 A', 'own G'], ['1', 'own']);
  const dataSets = model.dataSets.map((each) =>
    each.id === 'own' ? { ...each, derivedFor: { network: 'G' } } : each,
  );
  // Both networks are ready at once, but G is checked and run against its own cases instead of the
  // ordinary ones, so it gets a separate stage.
  expect(plan({ ...model, dataSets })).toEqual(['cases A in 1', 'cases G in own']);
});

test('a plan of every network with nodes covers the model', () => {
  const model = modelOf('A B');
  const empty = { ...network('E'), nodes: [] };
  // E has no nodes and need not be named; the order of the ids does not matter.
  expect(coversEveryNetwork({ ...model, networks: [...model.networks, empty] }, ['B', 'A'])).toBe(true);
  expect(coversEveryNetwork(model, ['B'])).toBe(false);
});
