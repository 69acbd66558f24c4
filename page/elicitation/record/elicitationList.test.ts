/*
 * Checks the list of nodes to elicit, and the archived answers that can go back to their nodes.
 * The first tests build small networks and read the list from them: the reason for each form of
 * table, the order and readiness of the rows, and the say that the user's plan and findings have.
 * The later ones deal with the archive: which entries can be restored, and what becomes of the
 * shares when the states of the node or its parent have changed meanwhile. They work on plain
 * model objects, save the last, which goes through the store because renaming states there must
 * also reach the archive.
 */
import { expect, test } from 'vitest';
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import type { NodeTable } from '../../../common/document/tableTypes';
import {
  removeElicitationFromModel,
  restorableArchiveEntries,
  restoredRecord,
} from '../../model/elicitation/elicitationArchive';
import { withNodeListed } from '../../model/elicitation/elicitationPlan';
import { storeWith } from '../../model/store/testing/storeFixture';
import { answered, elicitedFamily, labelled, nodeOfType, yesNo } from '../testing/elicitedFamily';
import { elicitationList, elicitationProgress, nextNodeToElicit } from './elicitationList';

const modelOf = (network: Network, changes: Partial<Model> = {}): Model => ({
  networks: [network],
  dataSets: [],
  ...changes,
});

const yesOrNo = (id: string, ...states: string[]) => nodeOfType(id, { type: 'Boolean', states });

/** Why the node is on the list (+) or off it (-) below a yes/no node "p" and a node "q" of three states. */
function reasonFor(table: NodeTable, type: 'Labelled' | 'Ranked' = 'Labelled') {
  const child = nodeOfType('child', { type, states: ['x', 'y'], table });
  const { network } = elicitedFamily(child, [yesNo('p'), labelled('q', 'a', 'b', 'c')]);
  const { rows, offList } = elicitationList(modelOf(network), network);
  // Both lists are searched, since a node that is not listed but could be elicited turns up only
  // in offList.
  const { listed, reason } = [...rows, ...offList].find(({ node }) => node === 'child')!.candidate;
  return `${listed ? '+' : '-'} ${reason}`;
}

// The child has 2 states and its parents 2 and 3, so 6 columns and 12 cells. The count comes from
// the parents, not from the stored probabilities, which is why the two-column table and the empty
// one both give 12.
test.each<[NodeTable, string]>([
  [
    {
      type: 'Manual',
      probabilities: [
        [1, 0],
        [0, 1],
      ],
    },
    '- A table of certainties: each combination sets one state.',
  ],
  [
    {
      type: 'Manual',
      probabilities: [
        [1, 0.5],
        [0, 0.5],
      ],
    },
    '+ A hand-filled table of 12 cells.',
  ],
  [{}, '+ A hand-filled table of 12 cells.'],
  [{ mode: 'boolean', boolean: { fn: 'noisyor', parentIds: [] } }, '+ Noisy-OR strengths are judgements.'],
  [{ mode: 'boolean', boolean: { fn: 'and', parentIds: [] } }, '- A logical function of its parents.'],
  [
    { type: 'Partitioned', partitions: ['p'], expressions: ['Comparative("x")', 'Comparative("y")'] },
    '- A decision table: each combination sets a state.',
  ],
  [
    {
      type: 'Partitioned',
      partitions: ['p'],
      expressions: ['Comparative("x")', 'Comparative(if(q == "a", "x", "y"))'],
    },
    '- A formula of its parents in each partition.',
  ],
  [
    { type: 'Partitioned', partitions: ['p'], expressions: ['Discrete(0.2, 0.8)', 'Comparative("q")'] },
    '+ A partitioned table of 2 cells, each set by hand.',
  ],
  [
    { type: 'Expression', expressions: ['MultinomialLogit(q)'] },
    '+ A logit table whose weights are judgements.',
  ],
  [
    { type: 'Expression', expressions: ['Discrete(0.2, 0.8)'] },
    '+ The same distribution whatever its parents.',
  ],
  [
    { type: 'Expression', expressions: ['Comparative(if(q == "a", "x", "y"))'] },
    '- A formula of its parents.',
  ],
])('the table %j', (table, reason) => expect(reasonFor(table)).toBe(reason));

/** a → b → d and a → c, all unanswered priors and hand-filled tables. */
const chain = (changes: Partial<Network> = {}): Network => ({
  id: 'net',
  name: 'Net',
  nodes: ['d', 'c', 'b', 'a'].map(yesNo),
  links: [
    { parent: 'a', child: 'b' },
    { parent: 'a', child: 'c' },
    { parent: 'b', child: 'd' },
  ],
  ...changes,
});

test('parents come first, then what moves the target most; a node is ready after its parents', () => {
  const network = chain();
  // The sign of a bar does not matter, so c with 0.4 goes before b with 0.1. The bar of 0.9
  // belongs to another network and must not lift b.
  const bars = [
    { sensitivityNode: 'c', diff: -0.4 },
    { sensitivityNode: 'b', diff: 0.1 },
    { sensitivityNode: 'b', sensitivityNetwork: 'other', diff: 0.9 },
  ];
  const sensitivity = {
    id: 's',
    kind: 'sensitivity' as const,
    title: '',
    scope: { networkId: 'net' },
    settings: {},
    data: { tornadoGraphs: [{ graphBars: bars }] },
  };
  const order = (model: Model) => elicitationList(model, network).rows.map(({ node }) => node);
  // The network stores its nodes as d, c, b, a, so this order can only come from sorting. Without
  // a sensitivity analysis b and c tie at one link from a, and the name decides. With one, the
  // impact reorders those two but cannot move d, two links down, before its parent.
  expect(order(modelOf(network))).toEqual(['a', 'b', 'c', 'd']);
  expect(order(modelOf(network, { analyses: [sensitivity] }))).toEqual(['a', 'c', 'b', 'd']);
  const { rows } = elicitationList(modelOf(network), network);
  // Nothing is answered yet, so a alone has no unfinished node above it.
  expect(rows.map(({ ready }) => ready)).toEqual([true, false, false, false]);
  expect(nextNodeToElicit(rows)).toMatchObject({ node: 'a', questions: 1, columns: 1 });
});

test('the user’s own choice and findings in every case decide before the table does', () => {
  // Both choices are turned round: b goes from excluded to included, and a from included to
  // excluded. The expert named for b has to survive this.
  const plan = withNodeListed({ include: ['a'], exclude: ['b'], experts: { b: 'Ann' } }, 'b', true);
  const network = chain({ elicitationPlan: withNodeListed(plan, 'a', false) });
  // With one case in the model, a finding there means observed in every case. It takes c off the
  // list, but not b, which was added by hand.
  const findings = ['b', 'c'].map((node) => ({ node, entries: [{ value: 'Yes' }] }));
  const model = modelOf(network, { dataSets: [{ id: 'Case 1', observations: findings, results: [] }] });
  const { rows, offList } = elicitationList(model, network);
  expect(rows).toMatchObject([
    { node: 'b', expert: 'Ann', candidate: { reason: 'Added by hand.', byHand: true } },
    { node: 'd' },
  ]);
  // Nodes off the list keep the order of the network, where c comes before a.
  expect(offList.map(({ candidate }) => candidate.reason)).toEqual([
    'Observed in every case: its own table is never used.',
    'Taken off the list by hand.',
  ]);
  // The same four nodes in a dynamic network add nothing to the progress: the 2 listed are b and d
  // of the first network.
  const dynamic: Network = { ...chain(), id: 'steps', kind: 'dynamic' };
  expect(elicitationProgress({ ...model, networks: [network, dynamic] })).toEqual({
    signedOff: 0,
    listed: 2,
    review: 0,
  });
});

test('kept answers can go back to a node that has none now', () => {
  const { network, record } = elicitedFamily(yesNo('a'), []);
  const elicitation = answered(record, {}, 0.5, 0.5);
  const entry = (node: string) => ({
    network: 'net',
    node,
    name: node,
    elicitation,
    removedOn: '2026-01-01',
    why: 'removed' as const,
  });
  const answeredNode: Node = nodeOfType('b', {
    type: 'Boolean',
    states: ['No', 'Yes'],
    table: { elicitation },
  });
  const model = modelOf(
    { ...network, nodes: [...network.nodes, answeredNode] },
    { elicitationArchive: ['a', 'b', 'gone'].map(entry) },
  );
  // Node b has answers of its own now and "gone" is not in the network, so a alone can take its
  // entry back.
  expect(restorableArchiveEntries(model).map(({ node }) => node)).toEqual(['a']);
});

const delay = (...states: string[]) => labelled('delay', ...states);

// The kept shares are 0.7 for the first state and 0.3 for the second. They move with the state
// names when only the order changed, giving 0.3 and 0.7, and keep their places when No and Yes
// became False and True. Undefined means that the entry is not offered for restoring.
test.each<[string, Node, Node, string, number[] | undefined]>([
  ['another order', delay('None', 'Long'), delay('Long', 'None'), 'No,Yes', [0.3, 0.7]],
  ['other states', delay('None', 'Long'), delay('Cheap', 'Dear'), 'No,Yes', undefined],
  ['a state that is gone', delay('None', 'Long'), delay('None'), 'No,Yes', undefined],
  ['other words for yes and no', yesNo('delay'), yesOrNo('delay', 'False', 'True'), 'False,True', [0.7, 0.3]],
  ['a parent turned round', yesNo('delay'), yesNo('delay'), 'Yes,No', undefined],
])(
  'kept answers go back to the states that they are about, or stay kept: %s',
  (_, was, now, night, shares) => {
    const { network, node, record } = elicitedFamily(was, [yesNo('night')]);
    const table = { elicitation: answered(record, {}, 0.7, 0.3) };
    const asked = { ...node, configuration: { ...node.configuration, table } };
    const before = modelOf({ ...network, nodes: [asked, yesNo('night')] });
    const { elicitationArchive } = removeElicitationFromModel(before, 'net', 'delay');
    // The nodes keep their ids, so the archived entry still finds its node and only the states can
    // decide.
    const nodes = [now, yesOrNo('night', ...night.split(','))];
    const model = modelOf({ ...network, nodes }, { elicitationArchive });
    const [entry] = restorableArchiveEntries(model);
    expect(entry && restoredRecord(model, entry)!.answers[0].probabilities).toEqual(shares);
  },
);

test('kept answers follow the names of the states that they are about', () => {
  const { network, node, record } = elicitedFamily(delay('None', 'Long'), [
    labelled('wind', 'Calm', 'Storm'),
  ]);
  const elicitation = answered(record, { wind: 'Storm' }, 0.7, 0.3);
  const asked = { ...node, configuration: { ...node.configuration, table: { elicitation } } };
  const before = modelOf({ ...network, nodes: [asked, labelled('wind', 'Calm', 'Storm')] });
  const store = storeWith(removeElicitationFromModel(before, 'net', 'delay'));
  const { setNodeStates, restoreArchivedElicitation } = store.getState();
  // Both renames come after the answers went into the archive and before they are restored. The
  // answer given for Storm must therefore come back under Gale, with its shares unchanged.
  setNodeStates('delay', ['Short', 'Long'], 'net');
  setNodeStates('wind', ['Calm', 'Gale'], 'net');
  restoreArchivedElicitation('net', 'delay');
  const { table } = store.getState().model.networks[0].nodes[0].configuration;
  expect(table!.elicitation!.answers).toMatchObject([
    { config: { wind: 'Gale' }, probabilities: [0.7, 0.3] },
  ]);
});
