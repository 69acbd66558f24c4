/*
 * Checks which dynamic networks are grouped with the ordinary networks they read step by step, and
 * which notes explain why a group cannot be formed. Each test builds a small model with modelOf,
 * mostly from the links that feed makes, and compares the groups, inputs or warnings with fixed
 * values. Whether One-way links count as shared depends on a flag in the tested module, not on the
 * model.
 */
import { afterEach, expect, test } from 'vitest';
import type {
  Model,
  Network,
  NetworkLink,
  NetworkLinkType,
  Node,
} from '../../../common/document/documentTypes';
import {
  ONE_WAY_HUB_NOTE,
  oneWayHubNote,
  setSharedOneWay,
  sharedHubGroups,
  sharedInputsOf,
  withOneWayHubNote,
} from './sharedHubs';

// Without this, the flag that the One-way test switches on would stay on for the tests after it.
afterEach(() => setSharedOneWay(false));

/** A source's node for each step of a dynamic network's input. */
const feed = (source: string, target: string, steps = [1, 2], type?: NetworkLinkType): NetworkLink[] =>
  steps.map((step) => ({
    sourceNetwork: source,
    sourceNode: `s${step}`,
    targetNetwork: target,
    targetNode: 'x',
    step,
    ...(type && { type }),
  }));

/** Networks D, E and F are dynamic, H and I ordinary. */
function modelOf(...links: NetworkLink[]): Model {
  const node = (id: string): Node => ({
    id,
    name: id,
    configuration: {
      type: 'Boolean',
      states: ['No', 'Yes'],
      table: { type: 'Manual', probabilities: [[0.5], [0.5]] },
    },
  });
  // The default steps 1 and 2 of the links match the horizon of 2, so x has a link for every step.
  const input: Node = { ...node('x'), timeRole: 'input', perStepLink: true };
  return {
    id: 'M',
    settings: { engine: 'particle' },
    networks: [...'DEF']
      .map(
        (id): Network => ({ id, name: id, kind: 'dynamic', nodes: [input], links: [], dbn: { horizon: 2 } }),
      )
      .concat([...'HI'].map((id) => ({ id, name: id, nodes: ['x', 's1', 's2'].map(node), links: [] }))),
    links,
    dataSets: ['1', '2'].map((id) => ({ id, observations: [], results: [] })),
  };
}

// The links are given in the order D, F, E, but the groups and their chains follow the order of
// the networks in the model.
test('dynamic networks that read one source step by step belong together', () => {
  const model = modelOf(...feed('H', 'D'), ...feed('I', 'F'), ...feed('H', 'E'));
  expect(sharedHubGroups(model, ['D', 'E', 'F']).groups).toEqual([
    { hubs: ['H'], chains: ['D', 'E'] },
    { hubs: ['I'], chains: ['F'] },
  ]);
  // A group is returned only if it holds a requested network, so asking for F leaves out D and E.
  expect(sharedHubGroups(model, ['F']).groups).toHaveLength(1);
  expect(sharedInputsOf(model, 'D').inputs).toEqual({ x: { hub: 'H', nodes: ['s1', 's2'] } });
});

test('a source read One-way is shared only by an engine that can', () => {
  const model = modelOf(...feed('H', 'D', [1, 2], 'MarginalForward'));
  expect(sharedHubGroups(model, ['D']).groups).toEqual([]);
  expect(oneWayHubNote(model, 'D')).toBe(ONE_WAY_HUB_NOTE);
  setSharedOneWay(true);
  expect(sharedHubGroups(model, ['D']).groups).toHaveLength(1);
  expect(sharedInputsOf(model, 'D').oneWay).toBe(true);
  expect(oneWayHubNote(model, 'D')).toBeNull();
});

// The added link has neither step nor type. A missing type counts as Combined, and the note also
// needs a time table with at least one row.
test('a Combined link that tells its source nothing says so', () => {
  const model = modelOf(...feed('H', 'E'));
  model.links!.push({ sourceNetwork: 'I', sourceNode: 'x', targetNetwork: 'D', targetNode: 'x' });
  model.dataTables = [{ id: 't', name: 'Data', columns: ['x'], rows: [['Yes']] }];
  for (const { dbn } of model.networks) if (dbn) dbn.tableId = 't';
  const warningsOf = (id: string) => withOneWayHubNote({}, model, id).warnings;
  expect(warningsOf('D')).toEqual([expect.stringContaining('“D” tells nothing about “I”')]);
  expect(warningsOf('E')).toBeUndefined();
  model.links!.at(-1)!.type = 'MarginalForward';
  expect(warningsOf('D')).toBeUndefined();
});

// Steps 1, 2 and 4 leave a gap: sorted by step, the third link would have to be step 3.
test('why networks are not calculated together', () => {
  const notes = (model: Model) => sharedHubGroups(model, ['D', 'E']).notes;
  expect(notes(modelOf(...feed('H', 'D', [1, 2, 4])))).toEqual([
    'D: not calculated together with their common source, H (D: x has no link for some steps) - each reads its result step by step on its own.',
  ]);
  const plain = { sourceNode: 'x', targetNode: 'x' };
  const loop = [
    { ...plain, sourceNetwork: 'H', targetNetwork: 'I' },
    { ...plain, sourceNetwork: 'I', targetNetwork: 'H' },
  ];
  expect(notes(modelOf(...feed('H', 'D'), ...loop))[0]).toContain(
    'the common sources H, I read each other in a loop',
  );
  const fed = { ...plain, sourceNetwork: 'E', targetNetwork: 'H' };
  expect(notes(modelOf(...feed('H', 'D'), fed))[0]).toContain('H reads E, which is not a common source');
});
