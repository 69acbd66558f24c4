/*
 * Checks that a new id for a network, a node or a case reaches the places in a model that refer to
 * it and leaves alone text that merely looks the same. Small builders fill in the required fields,
 * so each test states just the references it cares about. A test then builds a model, applies one
 * or more renames, each working on the model the previous one returned, and compares the result
 * with the expected document. Ids are deliberately reused as labels, states, titles and values, so
 * a blind text replacement would fail. Several tests compare by identity, since an untouched part
 * must stay the same object.
 */
import { describe, expect, it } from 'vitest';
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import type { NodeTable } from '../../../common/document/tableTypes';
import { renameCaseId, renameKey, renameNetworkId } from './idRenames';
import { nodeIdProblem } from './nodeIdProblem';
import { renameMemberKey, renameNodeId } from './nodeIdRenames';

/**
 * The name starts out equal to the id, which lets a test see that a rename changes the id and
 * keeps the name.
 */
const node = (id: string, table?: NodeTable): Node => ({
  id,
  name: id,
  configuration: { type: 'Boolean', table },
});
/**
 * `more` is spread last, so it replaces the empty node and link lists rather than adding to them.
 */
const network = (id: string, more: Partial<Network> = {}): Network => ({
  id,
  name: id,
  nodes: [],
  links: [],
  ...more,
});
/**
 * The override is shallow: a test that passes `scope` or `settings` replaces that whole object, so
 * it must give `networkId` again.
 */
const analysis = (more: Partial<Analysis>): Analysis => ({
  id: 'an',
  kind: 'risk',
  title: 'A',
  scope: { networkId: 'A' },
  settings: {},
  ...more,
});
/**
 * Optional collections such as `analyses`, `links` or `groups` are absent unless a test passes
 * them, so the renames also have to cope with models that lack them.
 */
const modelOf = (more: Partial<Model>): Model => ({ networks: [], dataSets: [], ...more });

it('what was set for a comparison of networks follows new ids', () => {
  // Builds the same analysis for any network id and node id, so calling it with the new ids gives
  // the expected result. Whatever is written literally here, such as network B and its node `x`,
  // must survive both renames.
  const comparison = (a: string, x: string) => {
    // In `f1` the state is also called `x` and must not follow the node. `in` and `ignored` are
    // keyed by network id, so there the key itself changes, not a value.
    const facts = [
      { id: 'f1', in: { [a]: { node: x, state: 'x' }, B: { node: 'x' } }, ignored: {} },
      { id: 'f2', in: { B: { node: 'y' } }, ignored: { [a]: 0.2 } },
    ];
    const average = { [a]: x, B: 'x' };
    const assertion = { node: x, state: 'x' };
    // `granted` has a node but no network of its own; the network stands beside it in the
    // candidate. A node rename therefore has to read the two together.
    const [granted, network] = [{ ...assertion, priorConclusion: 0.5 }, a];
    return analysis({
      kind: 'modelComparison',
      scope: { networkId: '*', scopeNetworkIds: [a, 'B'] },
      settings: { mode: 'facts', networkIds: [a, 'B'], facts, average, assertions: { [a]: assertion } },
      data: {
        asked: { networks: [{ id: a, assertion }, { id: 'B' }], facts },
        averaged: average,
        average: { byNetwork: [{ id: a }, { id: 'B' }] },
        candidates: [{ network, granted }],
        engines: { [a]: 'dd', B: 'dd' },
      },
    });
  };
  // Both networks have a node `x`, so a node rename that ignored the network would also change the
  // entries of B.
  const model = modelOf({
    networks: [network('A', { nodes: [node('x')] }), network('B', { nodes: [node('x')] })],
    analyses: [comparison('A', 'x')],
  });
  // The node goes first because its rename addresses the network as `A`; after the second step
  // that id is gone.
  const renamed = renameNetworkId(renameNodeId(model, 'A', 'x', 'motive'), 'A', 'First');
  expect(renamed.analyses).toEqual([comparison('First', 'motive')]);
});

// In this model `A` is at once a network id, a node id, a data set id, a label, a title, a state
// and a value. Only the field or the map it stands in tells which one is meant.
describe('a renamed network', () => {
  const model = modelOf({
    networks: [
      network('A'),
      network('View', {
        seriesViewOf: { network: 'A' },
        unrolledFrom: { network: 'A' },
        fittedFrom: { network: 'A' },
      }),
      network('Twin', { derivedFrom: { source: 'A', title: 'A', homeOf: { x: { network: 'A' } } } }),
    ],
    links: [{ sourceNetwork: 'A', sourceNode: 'x', targetNetwork: 'View', targetNode: 'A' }],
    dataSets: [
      {
        id: 'A',
        observations: [{ network: 'A', node: 'A', entries: [{ value: 'A' }] }],
        interventions: [{ network: 'A', node: 'x', state: 'A' }],
        results: [{ network: 'A', node: 'x', resultValues: [] }],
        diagnostics: {
          First: {},
          A: { routing: { feeds: [{ node: 'A', sourceNet: 'A', sourceNode: 'x' }] } },
          Z: {},
        },
        derivedFor: { network: 'A' },
        bases: { A: '1a' },
      },
    ],
    groups: [{ id: 'grp-1', label: 'A', members: ['B', 'A'] }],
    elicitationArchive: [{ network: 'A', node: 'A' } as never],
    mapSavedLayout: { A: { x: 1, y: 2 } },
    analyses: [
      analysis({
        settings: { networkIds: ['A', 'B'], label: 'A', outcomeNode: 'A\u0001x' },
        data: { rows: [{ bestNetwork: 'A', name: 'A' }] },
        provenance: {
          fp: { A: '1' },
          obs: { A: '2' },
          read: { bases: { u: { A: '1a' } } },
        },
      }),
    ],
  });

  it('is followed by all that names it, and by nothing that only reads alike', () => {
    const renamed = renameNetworkId(model, 'A', 'C');
    // The network keeps its position in the list and its name; just the id differs.
    expect(renamed.networks.map(({ id, name }) => [id, name])[0]).toEqual(['C', 'A']);
    expect(renamed.networks[1]).toMatchObject({
      seriesViewOf: { network: 'C' },
      unrolledFrom: { network: 'C' },
      fittedFrom: { network: 'C' },
    });
    // `title` is plain text and stays `A`, while `source` and the `network` inside `homeOf` are
    // references and follow.
    expect(renamed.networks[2].derivedFrom).toEqual({
      source: 'C',
      title: 'A',
      homeOf: { x: { network: 'C' } },
    });
    // The target node is called `A` too, but it is a node id, so it stays.
    expect(renamed.links).toEqual([
      { sourceNetwork: 'C', sourceNode: 'x', targetNetwork: 'View', targetNode: 'A' },
    ]);
    // The data set's own id, the node `A`, the entry value and the state stay as they are. In
    // `diagnostics` two things change: the key of the map, and `sourceNet` deep inside it, which
    // is among the fields searched in what a run reports.
    expect(renamed.dataSets[0]).toMatchObject({
      id: 'A',
      observations: [{ network: 'C', node: 'A', entries: [{ value: 'A' }] }],
      interventions: [{ network: 'C', state: 'A' }],
      results: [{ network: 'C' }],
      diagnostics: { C: { routing: { feeds: [{ node: 'A', sourceNet: 'C' }] } } },
      derivedFor: { network: 'C' },
      bases: { C: '1a' },
    });
    // `toMatchObject` ignores key order, so the order is checked on its own. `renameKey` rebuilds
    // the map key by key, which leaves `C` between `First` and `Z`, where `A` was.
    expect(Object.keys(renamed.dataSets[0].diagnostics!)).toEqual(['First', 'C', 'Z']);
    expect(renamed.groups![0]).toMatchObject({ label: 'A', members: ['B', 'C'] });
    expect(renamed.elicitationArchive![0]).toEqual({ network: 'C', node: 'A' });
    expect(renamed.mapSavedLayout).toEqual({ C: { x: 1, y: 2 } });
    expect(renamed.analyses![0]).toMatchObject({
      title: 'A',
      scope: { networkId: 'C' },
      settings: { networkIds: ['C', 'B'], label: 'A', outcomeNode: 'C\u0001x' },
      data: { rows: [{ bestNetwork: 'C', name: 'A' }] },
      provenance: {
        fp: { C: '1' },
        obs: { C: '2' },
        read: { bases: { u: { C: '1a' } } },
      },
    });
  });

  // Identity matters beyond saving work: `analysisNamesNetwork` tries a rename and takes a
  // different object as proof that the network is named. A needless copy would make it answer yes
  // for every analysis.
  it('that nothing names leaves the very same model', () => {
    expect(renameNetworkId(model, 'Unknown', 'C')).toBe(model);
  });
});

// For the kind `acrossNetworks` the fields `node`, `a` and `b` hold network ids, not node ids.
// They are rewritten for that kind alone, because elsewhere the same fields name nodes.
it('a renamed network is followed by what was compared across networks', () => {
  const data = (id: string) => ({ parameters: [{ node: id }], pairwise: [{ a: id, b: 'B' }] });
  const model = modelOf({
    networks: [network('A'), network('B')],
    analyses: [analysis({ kind: 'acrossNetworks', scope: { networkId: '*' }, data: data('A') })],
  });
  expect(renameNetworkId(model, 'A', 'North').analyses![0].data).toEqual(data('North'));
});

describe('a renamed node', () => {
  const rename = (model: Model) => renameNodeId(model, 'A', 'x', 'y');
  // Puts the table on a second node, `child`, and returns that node's table after `x` has become
  // `y`. No link joins the two nodes, so these references have to be followed without one.
  const renameTable = (table: NodeTable) =>
    rename(modelOf({ networks: [network('A', { nodes: [node('x'), node('child', table)] })] })).networks[0]
      .nodes[1].configuration.table;

  // Each row is a title, a table before and the table after. States, rule ids and answer values
  // called `x` stay, while parent ids, operands and config keys change. `compiled` and
  // `lastFit.answers` are JSON kept as text, the latter even JSON within JSON, and they are
  // compared as strings, so key order and spacing must come out unchanged as well.
  it.each<[string, NodeTable, NodeTable]>([
    [
      'expressions, but no quoted text and no longer name',
      { expressions: ['x + x_1 * mean(x) + "x"'], initialExpressions: ['x'], partitions: ['x', 'b'] },
      { expressions: ['y + x_1 * mean(y) + "x"'], initialExpressions: ['y'], partitions: ['y', 'b'] },
    ],
    [
      'the stashed partitions',
      { partitionStash: { partitions: ['x'], expressions: ['x'] } },
      { partitionStash: { partitions: ['y'], expressions: ['y'] } },
    ],
    [
      'decision rules at any depth',
      {
        rules: {
          otherwise: { kind: 'state', state: 'x' },
          rules: [
            {
              id: 'x',
              outcome: { kind: 'state', state: 'x' },
              condition: {
                kind: 'group',
                join: 'all',
                children: [
                  { kind: 'discrete', parentId: 'x', state: 'x' },
                  {
                    kind: 'group',
                    join: 'any',
                    children: [{ kind: 'numeric', lhs: 'x', op: '<', rhs: '2 * x' }],
                  },
                ],
              },
            },
          ],
        },
      },
      {
        rules: {
          otherwise: { kind: 'state', state: 'x' },
          rules: [
            {
              id: 'x',
              outcome: { kind: 'state', state: 'x' },
              condition: {
                kind: 'group',
                join: 'all',
                children: [
                  { kind: 'discrete', parentId: 'y', state: 'x' },
                  {
                    kind: 'group',
                    join: 'any',
                    children: [{ kind: 'numeric', lhs: 'y', op: '<', rhs: '2 * y' }],
                  },
                ],
              },
            },
          ],
        },
      },
    ],
    [
      'what an expert said, and the marks of what was written from it',
      {
        boolean: { fn: 'not', parentIds: ['x'] },
        elicitation: {
          parents: [{ id: 'x' }],
          interactions: [['m', 'x']],
          answers: [{ id: 'a1', config: { m: 1, x: 'x' } }],
          compiled: 'partitioned:{"partitions":["x"],"expressions":["Arithmetic(x)"]}',
          lastFit: {
            answers: JSON.stringify([
              JSON.stringify({
                config: [
                  ['m', 1],
                  ['x', 'x'],
                ],
                value: 2,
              }),
            ]),
          },
        } as never,
      },
      {
        boolean: { fn: 'not', parentIds: ['y'] },
        elicitation: {
          parents: [{ id: 'y' }],
          interactions: [['m', 'y']],
          answers: [{ id: 'a1', config: { m: 1, y: 'x' } }],
          compiled: 'partitioned:{"partitions":["y"],"expressions":["Arithmetic(y)"]}',
          lastFit: {
            answers: JSON.stringify([
              JSON.stringify({
                config: [
                  ['m', 1],
                  ['y', 'x'],
                ],
                value: 2,
              }),
            ]),
          },
        } as never,
      },
    ],
  ])('is followed by %s', (_, before, after) => expect(renameTable(before)).toEqual(after));

  // The link runs from `x` to itself with a lag, so both of its ends must change. Network B has
  // its own `x`, which must not.
  it('is followed in its own network and its cases only', () => {
    const own = network('A', {
      nodes: [node('x'), node('child')],
      links: [{ parent: 'x', child: 'x', lag: 1 }],
      confounders: [{ a: 'child', b: 'x' }],
      savedLayout: { x: { x: 0, y: 0 } },
      dbnResult: { key: '', at: 1, result: { nodes: { x: { mean: [1] } } } },
    });
    const other = network('B', { nodes: [node('x', { expressions: ['x'] })] });
    // Without an argument the finding has no `network` property at all, rather than one set to
    // undefined.
    const finding = (where?: string) => ({ ...(where && { network: where }), node: 'x', entries: [] });
    const renamed = rename(
      modelOf({
        networks: [own, other],
        links: [{ sourceNetwork: 'A', sourceNode: 'x', targetNetwork: 'B', targetNode: 'x' }],
        dataSets: [
          {
            id: 'c',
            observations: [finding('A'), finding(), finding('B')],
            interventions: [{ network: 'A', node: 'x', value: 1 }],
            results: [],
            diagnostics: { A: { observationSurprise: { x: 1 } }, B: { observationSurprise: { x: 1 } } },
          },
        ],
        nodeGroups: [{ id: 'ngrp-1', network: 'A', label: 'x', members: ['x', 'x k', 'xk'] }],
      }),
    );
    expect(renamed.networks[0]).toMatchObject({
      nodes: [{ id: 'y', name: 'x' }, { id: 'child' }],
      links: [{ parent: 'y', child: 'y', lag: 1 }],
      confounders: [{ a: 'child', b: 'y' }],
      savedLayout: { y: {} },
      dbnResult: { result: { nodes: { y: {} } } },
    });
    // Network B also reads an `x` in an expression, but it is its own, so the very same object
    // comes back.
    expect(renamed.networks[1]).toBe(other);
    expect(renamed.links![0]).toMatchObject({ sourceNode: 'y', targetNode: 'x' });
    // The finding without a network follows too, here where A is the first network of the model;
    // the one of B does not.
    expect(renamed.dataSets[0].observations.map((each) => each.node)).toEqual(['y', 'y', 'x']);
    expect(renamed.dataSets[0].interventions![0].node).toBe('y');
    expect(renamed.dataSets[0].diagnostics).toEqual({
      A: { observationSurprise: { y: 1 } },
      B: { observationSurprise: { x: 1 } },
    });
    // `x k` is the key of constant `k` on node `x`, the id and the name joined by a space, so its
    // first part follows. `xk` has no space and is a different member.
    expect(renamed.nodeGroups![0]).toMatchObject({ label: 'x', members: ['y', 'y k', 'xk'] });
  });

  // How a bare node id is read depends on the scope. Within network A, a plain `x` is its node.
  // With the scope `*` a plain `x` says nothing about its network and stays, whereas one with a
  // network beside it, or one joined to `A` by the separator, follows.
  it.each([
    [
      'in a single network',
      'A',
      { nodes: ['x', { network: 'B', node: 'x' }], target: 'x', label: 'x' },
      { nodes: ['y', { network: 'B', node: 'x' }], target: 'y', label: 'x' },
    ],
    [
      'of the whole model',
      '*',
      {
        nodes: ['x', { network: 'A', node: 'x' }],
        targetNetwork: 'A',
        targetNode: 'x',
        levers: ['A\u0001x', 'B\u0001x'],
      },
      {
        nodes: ['x', { network: 'A', node: 'y' }],
        targetNetwork: 'A',
        targetNode: 'y',
        levers: ['A\u0001y', 'B\u0001x'],
      },
    ],
    ['of another network', 'B', { nodes: ['x'], targetNode: 'x' }, { nodes: ['x'], targetNode: 'x' }],
  ])('is followed by analyses %s', (_, networkId, settings, expected) => {
    const model = modelOf({
      networks: [network('A')],
      analyses: [analysis({ scope: { networkId }, settings })],
    });
    expect(rename(model).analyses![0].settings).toEqual(expected);
  });

  // The new id is `z` here because `y` is already taken by the second node, whose own entries must
  // not move.
  it('is followed by results, whatever they call a node', () => {
    const results = (of: string) => ({
      mutualInformation: [{ sensitivityNode: of }, { sensitivityNode: 'y', sensitivityNetwork: 'A' }],
      pairwise: [{ a: of, b: 'y' }],
    });
    const model = modelOf({
      networks: [network('A', { nodes: [node('x'), node('y')] })],
      analyses: [analysis({ kind: 'hypothesis', data: results('x') })],
    });
    expect(renameNodeId(model, 'A', 'x', 'z').analyses![0].data).toEqual(results('z'));
  });

  // The node reads the column `x` by its id when its name is `Sales`, so the column and its type
  // take the new id. The name `X ` differs from the column just by case and a space, and there the
  // column keeps its heading.
  it('goes on reading its column of the time table', () => {
    const feeding = (name: string, more: Partial<Model> = {}) =>
      rename(
        modelOf({
          networks: [network('A', { nodes: [{ ...node('x'), name }], dbn: { tableId: 'dt' } })],
          dataTables: [{ id: 'dt', name: 'T', columns: ['t', 'x'], rows: [], types: { x: 'integer' } }],
          ...more,
        }),
      ).dataTables![0];
    expect(feeding('Sales')).toMatchObject({ columns: ['t', 'y'], types: { y: 'integer' } });
    expect(feeding('X ')).toMatchObject({ columns: ['t', 'x'] });
  });
});

it('a renamed node and the constants of its name stay apart', () => {
  // Gives a node an expression with `rate` and also a constant of that name, so the text alone
  // does not say which is meant.
  const reader = (id: string): Node => {
    const { configuration, ...rest } = node(id, { expressions: ['rate * 2'] });
    return { ...rest, configuration: { ...configuration, variables: [{ name: 'rate', value: 7 }] } };
  };
  // `linked` has the node `rate` as a parent, so its expression means that node; `apart` has no
  // link, so its expression means the constant.
  const links = [
    { parent: 'rate', child: 'linked' },
    { parent: 'x', child: 'linked' },
  ];
  const nodes = ['rate', 'x'].map((id) => node(id));
  const before = network('A', { nodes: [...nodes, reader('linked'), reader('apart')], links });
  // The first two nodes, `rate` and `x`, are skipped; the two readers are what matters.
  const [, , linked, apart] = renameNodeId(modelOf({ networks: [before] }), 'A', 'rate', 'speed').networks[0]
    .nodes;
  expect(linked.configuration.table?.expressions).toEqual(['speed * 2']);
  expect(apart.configuration.table?.expressions).toEqual(['rate * 2']);
  // `slice(1)` drops the node `rate`, which leaves that id unused among the nodes. What still
  // speaks against it is the constant of `linked`: as that node reads `x`, its expression could no
  // longer tell the two apart.
  expect(nodeIdProblem({ ...before, nodes: before.nodes.slice(1) }, 'x', 'rate')).toBe(
    '"rate" is a constant of “linked”, which reads this node.',
  );
});

// The first analysis holds an outdated case id but the uid `u`, and follows by the uid. The second
// holds the current id `c` but another uid, so it means a different case and stays.
it('a renamed case is followed by analyses, results by case and reference cases', () => {
  const model = modelOf({
    networks: [
      network('A', {
        entryValidation: { referenceCase: 'c' },
        dbnCaseResults: { c: { result: {}, key: '', at: 1 } },
      }),
    ],
    dataSets: [{ id: 'c', uid: 'u', observations: [], results: [] }],
    analyses: [
      analysis({
        scope: { networkId: 'A', dataSetId: 'old name', dataSetUid: 'u' },
        settings: { dataSetId: 'old name', selCases: ['b', 'c'] },
        data: { byCase: { c: { caseId: 'c', state: 'c' } }, provenance: { caseName: 'c' } },
      }),
      analysis({ scope: { networkId: 'A', dataSetId: 'c', dataSetUid: 'deleted' } }),
    ],
  });
  const renamed = renameCaseId(model, 'c', 'd');
  expect(renamed.dataSets[0].id).toBe('d');
  expect(renamed.networks[0]).toMatchObject({
    entryValidation: { referenceCase: 'd' },
    dbnCaseResults: { d: { at: 1 } },
  });
  // The state `c` is no case field and stays, while the key in `byCase` and the `caseId` below it
  // both change.
  expect(renamed.analyses![0]).toMatchObject({
    scope: { dataSetId: 'd' },
    settings: { dataSetId: 'd', selCases: ['b', 'd'] },
    data: { byCase: { d: { caseId: 'd', state: 'c' } }, provenance: { caseName: 'd' } },
  });
  // The same object is expected, not merely an equal one.
  expect(renamed.analyses![1]).toBe(model.analyses![1]);
});

// `old` takes the key `now` where it stood, and the former `now` with its 4 is dropped: had it
// been copied later in the loop, it would have overwritten the 2.
it('keys keep their place and replace a leftover of the new name', () => {
  const map = { a: 1, old: 2, b: 3, now: 4 };
  expect(Object.entries(renameKey(map, 'old', 'now'))).toEqual([
    ['a', 1],
    ['now', 2],
    ['b', 3],
  ]);
  expect(renameKey(map, 'none', 'now')).toBe(map);
  expect(['Cost', 'Cost rate', 'Costs'].map((key) => renameMemberKey(key, 'Cost', 'Expense'))).toEqual([
    'Expense',
    'Expense rate',
    'Costs',
  ]);
});

it('chosen chart colours follow the ids in their keys', () => {
  const colors = { 'A·x\u0001dry': 'red', 'A·xy\u0001dry': 'blue' };
  const model = modelOf({
    networks: [network('A', { nodes: [node('x'), node('xy')] })],
    dataSets: [{ id: 'dry', observations: [], results: [] }],
    analyses: [analysis({ scope: { networkId: '*' }, settings: { nodeColors: colors } })],
  });
  const renamed = renameCaseId(renameNetworkId(renameNodeId(model, 'A', 'x', 'z'), 'A', 'B'), 'dry', 'wet');
  expect(renamed.analyses![0].settings.nodeColors).toEqual({
    'B·z\u0001wet': 'red',
    'B·xy\u0001wet': 'blue',
  });
});
