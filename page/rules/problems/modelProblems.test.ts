/*
 * Checks which problems are found in small models built by hand, and how they are worded. The
 * builders at the top make nodes, networks and models with plain defaults, so a test states only
 * what matters to it. Many tests go through `findModelProblems`; those about calculated results
 * call the separate warning checks, with results written into the cases by hand. Lists are often
 * compared whole and in order, so an extra problem fails a test just as a missing one does.
 */
import { expect, test } from 'vitest';
import type {
  Model,
  Network,
  NetworkLink,
  Node,
  NodeConfiguration,
} from '../../../common/document/documentTypes';
import type { ElicitationRecord, NodeTable } from '../../../common/document/tableTypes';
import { checkAskedValues } from './askedValues';
import {
  checkDdConvergence,
  checkDynamicNetworks,
  checkMixedJoinPass,
  checkOpenStates,
  checkOutsideStates,
} from './calculationWarnings';
import { findModelProblems } from './modelProblems';

/**
 * A Boolean node unless told otherwise. Its name differs from its id, so a message shows which of
 * the two it uses.
 */
const node = (id: string, configuration: Partial<NodeConfiguration>): Node => ({
  id,
  name: `The ${id}`,
  configuration: { type: 'Boolean', states: ['False', 'True'], ...configuration },
});
/**
 * A simulated continuous node: `states` is cleared on purpose, because the builder would otherwise
 * leave it False and True.
 */
const formula = (id: string, expression: string): Node =>
  node(id, {
    type: 'ContinuousInterval',
    states: undefined,
    simulated: true,
    table: { type: 'Expression', expressions: [expression] },
  });
/**
 * Links are written as "parent>child", both by id. The ends needn't exist, which the tests on lost
 * links rely on.
 */
const network = (id: string, nodes: Node[], ...links: string[]): Network => ({
  id,
  name: `Network ${id}`,
  nodes,
  links: links.map((ends) => {
    const [parent, child] = ends.split('>');
    return { parent, child };
  }),
});
/**
 * One empty case is there by default. A `dataSets` in `more` replaces it, as the spread comes
 * last.
 */
const model = (networks: Network[], more: Partial<Model> = {}): Model => ({
  id: 'M',
  networks,
  dataSets: [{ id: 'Case 1', observations: [], results: [] }],
  ...more,
});

const codesOf = (given: Model) => findModelProblems(given).map(({ code, nodeId }) => `${nodeId}: ${code}`);

// Two things that must stay silent are mixed in. The link gone>away has neither end in the
// network, so there is no node to show it on. The observation with a `constantName` has the value
// 7, which is no state of the gate, yet it isn't told.
test('links, cases and inputs that have lost their other end come with the change that removes them', () => {
  const dam = network('dam', [node('gate', { input: true })], 'lost>gate', 'gone>away');
  const river = network('river', [node('lost', {})]);
  const given = model([dam, river], {
    links: [{ sourceNetwork: 'sea', sourceNode: 'tide', targetNetwork: 'river', targetNode: 'lost' }],
    dataSets: [
      {
        id: 'Storm',
        results: [],
        observations: [
          { network: 'dam', node: 'gate', entries: [{ value: 'ajar' }] },
          { network: 'dam', node: 'gate', entries: [{ value: 'True' }] },
          { node: 'nowhere', entries: [{ value: 1 }] },
          { network: 'dam', node: 'gate', constantName: 'k', entries: [{ value: 7 }] },
        ],
      },
    ],
  });
  expect(findModelProblems(given).map(({ code, message, fix }) => [code, message, fix?.kind])).toEqual([
    [
      'link.dangling',
      'Link lost → gate refers to "lost", which is not a node in this network (a node with that id exists in "Network river").',
      'remove-link',
    ],
    [
      'link.dangling',
      'Cross-network link refers to network "sea", which no longer exists.',
      'remove-cross-link',
    ],
    ['link.io-unconnected', 'Input node has no incoming cross-network link.', undefined],
    [
      'case.unknown-state',
      'Case "Storm" observes "The gate" at "ajar", which is not one of its states (False, True) — the engine ignores that observation and calculates without it.',
      'clear-observation',
    ],
    [
      'case.unknown-network',
      'Case "Storm" observes "nowhere", which no longer exists — the engine ignores that observation and calculates without it.',
      'clear-observation',
    ],
  ]);
});

test('findings that the engine would ignore', () => {
  const nodes = [
    node('gate', { states: ['No', 'Yes'] }),
    node('depth', { type: 'ContinuousInterval', states: ['0 - 5', '5 - 10'] }),
  ];
  // Cuts the part from " at " to the dash out of each message. A message without that part would
  // give `undefined` and not vanish, so an empty list below means no problem at all.
  const found = (id: string, value: string | number) =>
    findModelProblems(
      model([network('dam', nodes)], {
        dataSets: [{ id: 'A', results: [], observations: [{ node: id, entries: [{ value }] }] }],
      }),
    ).map(({ message }) => / at .* — /.exec(message)?.[0]);
  expect(found('gate', 'Maybe')).toEqual([' at "Maybe", which is not one of its states (No, Yes) — ']);
  // Both a single number and a whole range can lie outside: 12 is above the last bound of 10, and
  // so is everything in 10 - 15 but its lower edge.
  for (const value of [12, '10 - 15'])
    expect(found('depth', value)).toEqual([
      ` at "${value}", which is in none of its ranges (0 - 5, 5 - 10) — `,
    ]);
  // Spaces around a state don't matter, and a Boolean node accepts "True" even when its states are
  // called No and Yes.
  for (const value of ['Yes', ' Yes ', 'True']) expect(found('gate', value)).toEqual([]);
  // 7 lies in 5 - 10, "10" is the last bound itself, and 2 - 3 fits inside 0 - 5. An empty value
  // isn't told either.
  for (const value of [7, '10', '2 - 3', '']) expect(found('depth', value)).toEqual([]);
  // A state that is set by intervention goes through the same test of names but gets a remedy of
  // its own kind.
  const set = (state: string) =>
    findModelProblems(
      model([network('dam', nodes)], {
        dataSets: [{ id: 'A', results: [], observations: [], interventions: [{ node: 'gate', state }] }],
      }),
    ).map(({ fix }) => fix?.kind);
  expect(set('Maybe')).toEqual(['clear-intervention']);
  expect(set('Yes')).toEqual([]);
});

// Boolean, continuous and ranked parents have codes of their own. For a child with a real formula
// the offer is to remove the link; for `fresh` it is to partition on the parent.
test('a parent that is linked but never used', () => {
  const ranked = (id: string, table?: NodeConfiguration['table']) =>
    node(id, { type: 'Ranked', states: ['Low', 'High'], table });
  const table = { type: 'Expression' as const, expressions: ['TNormal(0.5, 0.1, 0, 1)'] };
  const given = network(
    'N',
    [
      node('flag', {}),
      ranked('skill'),
      formula('x', 'Normal(0, 1)'),
      formula('y', 'Normal(2, 1)'),
      ranked('z', table),
      formula('fresh', 'Normal(0, 1000000)'),
    ],
    'flag>y',
    'x>y',
    'skill>z',
    'flag>fresh',
  );
  const found = findModelProblems(model([given]));
  expect(found.map(({ code, fix }) => [code, fix?.label])).toEqual([
    ['expr.unused-discrete-parent', 'Remove link The flag → The y'],
    ['expr.unused-parent', 'Remove link The x → The y'],
    ['expr.unused-ranked-parent', 'Remove link The skill → The z'],
    // Here nobody has written a formula yet.
    ['expr.unused-discrete-parent', 'Partition on The flag'],
  ]);
  // The hint quotes the first state of the parent, so that the example can be used as it stands.
  expect(found[0].message).toContain('test it in the expression (e.g. `flag == "False"` inside if(...))');
});

test('a grid counts until an expression takes its place', () => {
  const parent = node('a', { table: { type: 'Manual', probabilities: [[0.5], [0.5]] } });
  const grid = [
    [0.9, 0.2],
    [0.1, 0.8],
  ];
  const problemsOf = (table: NodeConfiguration['table']) =>
    codesOf(model([network('net', [parent, node('b', { table })], 'a>b')]));
  // The type of the table decides, not its mode. Both tables below are in expression mode, but the
  // first is a Manual one with a full grid and lacks nothing.
  expect(problemsOf({ type: 'Manual', probabilities: grid, mode: 'expression' })).toEqual([]);
  expect(problemsOf({ type: 'Expression', mode: 'expression' })).toContain('b: npt.no-expression');
});

test('a name in a formula is told its id', () => {
  const costs = ['a', 'b', 'c'].map((id) => formula(id, 'Normal(1, 1)'));
  const found = (expression: string) =>
    findModelProblems(model([network('N', [...costs, formula('t', expression)], 'a>t', 'b>t', 'c>t')]));
  // Only the first message is compared. The name contains a space, so the formula can't be read as
  // one identifier there.
  expect(found('Arithmetic(The a + b + c)')[0].message).toBe(
    '"The a" is the name of a node. In a formula its id stands: a.',
  );
});

test('columns that do not add up to 1 are told, with the way to mend them', () => {
  const parent = node('a', { table: { type: 'Manual', probabilities: [[0.5], [0.5]] } });
  const found = (rows: number[][], more: Partial<NodeConfiguration> = {}) =>
    findModelProblems(
      model([network('net', [parent, node('b', { table: { probabilities: rows }, ...more })], 'a>b')]),
    ).map(({ severity, message, fix }) => [severity, message, fix?.kind]);
  // The first column adds up to 0.7 + 0.2 = 0.9 and is told. The second misses 1 by a
  // ten-millionth, which has to pass as rounding.
  const [near, far] = [0.7, 0.9999999];
  expect(
    found([
      [near, far],
      [0.2, 0],
    ]),
  ).toEqual([
    [
      'warning',
      'The probabilities where The a = False add up to 0.9, not 1. The calculation scales them.',
      'normalise',
    ],
  ]);
  // The first column adds up to 0.4 and the second to 0. Just one problem comes back, and it is
  // the worse one: an error, since a column of zeros can't be scaled.
  expect(
    found([
      [0.2, 0],
      [0.2, 0],
    ]),
  ).toEqual([
    [
      'error',
      'The probabilities where The a = True are all 0. At least one state must be possible.',
      'normalise',
    ],
  ]);
  // A link takes the place of an input's own table.
  expect(
    found(
      [
        [near, far],
        [0.2, 0],
      ],
      { input: true },
    )[0][1],
  ).toContain('no incoming');
});

// The link offered must carry the step that the expression reads, or adding it would not satisfy
// the expression.
test('a link that is missing gives the step that the expression reads', () => {
  const fixes = (expression: string) => {
    const nodes = [formula('a', 'Normal(1, 1)'), formula('t', expression)];
    return findModelProblems(model([{ ...network('N', nodes), kind: 'dynamic' }])).flatMap(
      ({ fix }) => fix ?? [],
    );
  };
  const fix = { kind: 'add-link', label: 'Add link The a → The t', parent: 'a', child: 't' };
  // `Previous(a, 2)` reads two steps back and nothing at the current step, so the lag is 2. A
  // plain `a` is read at the current step, and an ordinary link will do.
  expect(fixes('Arithmetic(Previous(a, 2))')).toMatchObject([{ ...fix, lags: [2] }]);
  expect(fixes('Arithmetic(a)')).toMatchObject([fix]);
});

// With a>b in place, a link b>a would close the loop, so node a gets an explanation and no offer.
// Without any link both directions are offered, as either one alone closes nothing. A node that
// reads itself is told in words of its own.
test('a link that would close a loop is not offered', () => {
  const nodes = [formula('a', 'Arithmetic(b + 1)'), formula('b', 'Arithmetic(a + 1)')];
  const linked = network('N', nodes, 'a>b');
  // Gives the label of the offer where there is one and the message otherwise, so the lists show
  // which of the two a problem has.
  const problemsOf = (each: Network) =>
    findModelProblems(model([each])).map(({ fix, message }) => fix?.label ?? message);
  expect(problemsOf(linked)).toEqual([expect.stringContaining('"b" depends on this node')]);
  expect(problemsOf({ ...linked, links: [] })).toEqual(['Add link The b → The a', 'Add link The a → The b']);
  expect(problemsOf(network('N', [formula('a', 'Arithmetic(a + 1)')]))).toEqual([
    expect.stringContaining('this node itself'),
  ]);
});

test('a value that a link passes has a name, and a wrong one can be put right', () => {
  const source = network('rain', [formula('amount', 'Normal(3, 1)')]);
  const link = { sourceNetwork: 'rain', sourceNode: 'amount', targetNetwork: 'dam', type: 'Mean' as const };
  const reading = (name: string) =>
    model([source, network('dam', [formula('depth', `Normal(${name}, 1)`)])], {
      links: [{ ...link, targetNode: 'depth' }],
    });
  // The name that the link passes is made from the name of the source node, "The amount", and not
  // from its id.
  expect(codesOf(reading('dynamic_The_amount'))).toEqual([]);
  expect(findModelProblems(reading('dynamic_old'))[0]).toMatchObject({
    code: 'expr.dangling-parent',
    fix: { kind: 'use-dynamic-name', label: 'use dynamic_The_amount' },
  });
  // The same formula with another type of link: the name is still right, but the source's values
  // now arrive as they are. That one warning is all that is expected.
  const { links, ...rest } = reading('dynamic_The_amount');
  const combined = links!.map((each) => ({ ...each, type: 'Marginals' as const }));
  expect(codesOf({ ...rest, links: combined })).toEqual(['depth: link.unused-formula']);
});

// The edits copy the network but keep the nodes they don't touch as the same objects. Node y is
// never replaced, yet its problems change with its parent and its links, so nothing remembered for
// y alone may be reused. The start model comes first and last to show that problems also go away
// again.
test('after an edit every node that it concerns is checked again', () => {
  const chooses = 'Arithmetic(if(flag == "True", x, 2))';
  const start = model([
    network('A', [node('flag', {}), formula('x', 'Normal(0, 1)'), formula('y', chooses)], 'flag>y', 'x>y'),
  ]);
  const edit = (change: (each: Network) => Partial<Network>): Model => ({
    ...start,
    networks: start.networks.map((each) => ({ ...each, ...change(each) })),
  });
  // Renaming the states to No and Yes is harmless, since "True" still works for a Boolean node.
  // With a Labelled flag the comparison no longer finds its state.
  const edits: [Model, string[]][] = [
    [start, []],
    [edit(({ nodes }) => ({ nodes: [node('flag', { states: ['No', 'Yes'] }), ...nodes.slice(1)] })), []],
    [
      edit(({ nodes }) => ({
        nodes: [node('flag', { type: 'Labelled', states: ['a', 'b'] }), ...nodes.slice(1)],
      })),
      ['y: expr.compare-state'],
    ],
    [edit(({ links }) => ({ links: links.slice(1) })), ['y: expr.unlinked-parent']],
    [edit(({ nodes }) => ({ nodes: nodes.slice(1) })), ['y: link.dangling', 'y: expr.dangling-parent']],
    [start, []],
  ];
  for (const [given, expected] of edits) expect(codesOf(given)).toEqual(expected);
  // The nodes are unchanged and only the id of the network differs. The link offered must point at
  // the new id.
  const renamed = edit(({ links }) => ({ id: 'B', links: links.slice(1) }));
  expect(findModelProblems(renamed)[0].fix).toMatchObject({ kind: 'add-link', networkId: 'B' });
});

test('warnings about how the networks are calculated', () => {
  const result = (entropyError: number) => ({
    node: 'x',
    resultValues: [],
    summaryStatistics: { entropyError },
  });
  const networks = ['A', 'B'].map((id) => network(id, [formula('x', 'Normal(0, 1)')]));
  const cases = [0.02, 0.05].map((error, i) => ({
    id: `${i}`,
    engine: 'dd' as const,
    observations: [],
    results: [result(error)],
  }));
  const ends = { sourceNetwork: 'A', sourceNode: 'x', targetNetwork: 'B', targetNode: 'x' };
  const given = model(networks, { dataSets: cases, links: [ends, { ...ends, type: 'MarginalForward' }] });
  // The errors are 0.02 and 0.05. The message gives the worst as 5.0 times the target, so the
  // target is 0.01; case “1” is the one with 0.05.
  const missed = checkDdConvergence(given);
  expect(missed).toHaveLength(1);
  expect(missed[0].message).toContain('case “1”: 1 simulation node hit');
  expect(missed[0].message).toContain('worst ≈5.0× target');
  // Two links join the same pair of networks, one without a type and one that passes forward. The
  // mixture is told at the target network, and only when the second argument is true.
  expect(checkMixedJoinPass(given, true)[0]).toMatchObject({
    networkId: 'B',
    fix: { kind: 'unify-cross-links', type: 'MarginalForward' },
  });
  expect(checkMixedJoinPass(given, false)).toEqual([]);
});

test('a node whose values lie beyond its states is told', () => {
  const states = ['-Infinity - -1', '-1 - 1', '1 - Infinity'];
  const heat = node('heat', { type: 'ContinuousInterval', states });
  const fed = [{ sourceNetwork: 'A', sourceNode: 'x', targetNetwork: 'N', targetNode: 'heat' }];
  // Fills the three states with the given shares. An observation of the node, or a link that feeds
  // it, can be added to see that either silences the warning.
  const messagesFor = (shares: number[], observed = false, links: NetworkLink[] = []) => {
    const resultValues = states.map((label, i) => ({ label, value: shares[i] }));
    const observations = observed ? [{ node: 'heat', entries: [{ value: 24 }] }] : [];
    const dataSets = [{ id: 'A', observations, results: [{ network: 'N', node: 'heat', resultValues }] }];
    return checkOpenStates(model([network('N', [heat])], { dataSets, links })).map(({ message }) => message);
  };
  // 0.996 is shown as 100 %, since the message rounds to whole per cents. Tails of 0.05 on both
  // sides are too small to be told.
  expect(messagesFor([0, 0.004, 0.996])[0]).toMatch(
    /^100 % of the probability lies in the state "1 - Infinity"/,
  );
  expect(messagesFor([0.05, 0.9, 0.05])).toEqual([]);
  expect(messagesFor([0, 0, 1], true)).toEqual([]);
  expect(messagesFor([0, 0, 1], false, fed)).toEqual([]);
});

test('a tail in an open state matters only to tables and choices that go by it, where its own law is known', () => {
  const states = ['0 - 1000', '1000 - Infinity'];
  const table = { type: 'Expression' as const, expressions: ['LogNormal(6, 1)'] };
  const claim = node('claim', { type: 'ContinuousInterval', states, table });
  const resultValues = states.map((label, i) => ({ label, value: [0.8, 0.2][i] }));
  const dataSets = [{ id: 'A', observations: [], results: [{ network: 'N', node: 'claim', resultValues }] }];
  // Counts the warnings for a claim with a share of 0.2 in its open state, depending on who reads
  // it.
  const told = (reader: NodeTable, ...links: string[]) => {
    const nodes = [claim, node('reader', { type: 'ContinuousInterval', table: reader })];
    return checkOpenStates(model([network('N', nodes, ...links)], { dataSets })).length;
  };
  const choice: NodeTable = { type: 'Partitioned', partitions: ['claim'], expressions: ['1', 'claim'] };
  // Nothing is told without a link. A grid and a partition go by the state of the claim, so the
  // open state matters to them. The formula 2 * claim uses the value itself and is left alone.
  expect([
    told({ type: 'Manual' }),
    told({ type: 'Manual' }, 'claim>reader'),
    told(choice, 'claim>reader'),
    told({ type: 'Expression', expressions: ['2 * claim'] }, 'claim>reader'),
  ]).toEqual([0, 1, 1, 0]);
});

test('a law that reaches beyond its node’s states is told, with the most that any case leaves out', () => {
  const states = ['0 - 1000', '1000 - 10000'];
  const claim = node('claim', { type: 'ContinuousInterval', states });
  const messagesFor = (...shares: (number | undefined)[]) => {
    const dataSets = shares.map((outsideStates, i) => ({
      id: `${i}`,
      observations: [],
      results: [{ network: 'N', node: 'claim', resultValues: [], summaryStatistics: { outsideStates } }],
    }));
    return checkOutsideStates(model([network('N', [claim])], { dataSets })).map(({ message }) => message);
  };
  // Two cases leave out 0.02 and 0.113. One message comes back, with the larger share rounded to
  // 11 %. The two states are told as one span from 0 to 10000.
  expect(messagesFor(0.02, 0.113)).toEqual([
    expect.stringMatching(/^11 % of what .* lies outside of its states \(0 – 10000\)/),
  ]);
  expect(messagesFor(undefined)).toEqual([]);
});

// Here no results exist, so the share comes from the law alone. For Poisson(4), values above 5
// have a probability of about 0.215, told as 21 %. With states that begin at 1, just the value 0
// is left out: e^-4 is about 0.018, told as 1.8 %. An open last state, or a law cut off at 0 and
// 10, leaves nothing outside.
test.each([
  ['LogNormal(8, 1)', '0 - 1000, 1000 - 5000, 5000 - 10000', '11 %'],
  ['LogNormal(8, 1)', '0 - 1000, 1000 - 5000, 5000 - Infinity', undefined],
  ['Normal(mu, 25)', '0 - 5, 5 - 10', '100 %'],
  ['Normal(100, 25, 0, 10)', '0 - 5, 5 - 10', undefined],
  ['Poisson(4)', '0 - 2, 3 - 5', '21 %'],
  ['Poisson(4)', '1 - 2, 3 - 20', '1.8 %'],
])('before any calculation it is known what %s has outside of %s', (expression, states, share) => {
  // The Poisson rows need whole-number states. `mu` is given as a variable, so Normal(mu, 25) is
  // as well known as a law written with numbers.
  const law = node('claim', {
    type: expression.startsWith('P') ? 'IntegerInterval' : 'ContinuousInterval',
    states: states.split(', '),
    variables: [{ name: 'mu', value: 100 }],
    table: { type: 'Expression', expressions: [expression] },
  });
  const [found] = checkOutsideStates(model([network('N', [law])]));
  // Without a problem `found` is undefined, and so is the share expected in that row.
  expect(found?.message.match(/^[\d.]+ %/)?.[0]).toBe(share);
});

// The expert was asked between 940 and 1060. Before a calculation the law of the parent decides:
// around 2000 it mostly lies between 1970 and 2030, outside of that range, while the same spread
// around 1000 stays inside. Calculated percentiles go before the law, as the last two rows show:
// there law and percentiles contradict each other, and the percentiles win.
test.each<[string, Record<string, number> | undefined, string | undefined]>([
  ['Normal(1000, 400)', undefined, undefined],
  ['Normal(2000, 400)', undefined, ', and it mostly lies between 1970 and 2030'],
  [
    'Normal(1000, 400)',
    { '0': 1900, '10': 1970, '90': 2030, '100': 2100 },
    ', and in case “A” it mostly lies',
  ],
  ['Normal(2000, 400)', { '0': 900, '10': 970, '90': 1030, '100': 1100 }, undefined],
])('an expert’s table that is read beyond his answers is told: %s, %o', (law, percentiles, told) => {
  const table = { type: 'Expression' as const, expressions: [law] };
  const load = node('load', { type: 'ContinuousInterval', simulated: true, table });
  const formula = 'MultinomialLogit(0.1 * load)';
  const answers = [1000, 940, 1060].map((value, i) => ({ id: `a${i}`, config: { load: value } }));
  const parents = [{ id: 'load', kind: 'continuous', reference: 1000, range: [940, 1060] }];
  // Just the parts of the record that the check needs are filled in, hence the cast. `compiled`
  // equals the formula in the table of the node.
  const elicitation = { answers, parents, compiled: formula } as unknown as ElicitationRecord;
  const broken = node('broken', {
    type: 'Boolean',
    table: { type: 'Expression', expressions: [formula], elicitation },
  });
  const resultValues = [{ label: '900 - 2100', value: 1 }];
  // Without percentiles the case has no results at all, which stands for a model that hasn't been
  // calculated.
  const results = percentiles
    ? [{ network: 'N', node: 'load', resultValues, summaryStatistics: { percentiles } }]
    : [];
  const given = model([network('N', [load, broken], 'load>broken')], {
    dataSets: [{ id: 'A', observations: [], results }],
  });
  const found = checkAskedValues(given).map(({ message }) => message);
  expect(found).toEqual(told ? [expect.stringContaining(`from 940 to 1060${told}`)] : []);
});

test('over time an input needs no formula, intervals are numbers, and what stops the run is told', () => {
  const intervals = node('x', {
    type: 'ContinuousInterval',
    states: ['0 - 1', '1 - 2'],
    table: { expressions: ['Normal(1, 1)'] },
  });
  const grid = {
    type: 'Manual' as const,
    probabilities: [
      [0.5, 0.5],
      [0.5, 0.5],
    ],
  };
  const given = model([
    { ...network('read', [intervals, node('b', { table: grid })], 'x>b'), kind: 'dynamic' },
    { ...network('given', [{ ...formula('rain', ''), timeRole: 'input' }]), kind: 'dynamic' },
  ]);
  const found = findModelProblems(given);
  // The empty formula of `rain` isn't told, because over time an input gets its values from the
  // time table. What is told is the grid of b, whose parent x counts as a number over time
  // although it has intervals.
  expect(found.map(({ code, nodeId }) => [code, nodeId])).toEqual([['npt.interval-parent', 'b']]);
  // The problems found before are handed in. The network `read` has one of them and isn't told a
  // second time here.
  expect(checkDynamicNetworks(given, found).map(({ networkId, message }) => [networkId, message])).toEqual([
    ['given', 'Give the time table its rows (Data), or some forecast steps.'],
  ]);
  // A link from a node to itself is allowed with a lag of 1. What is missing is a value for the
  // first step, which has no earlier one to read.
  const run = { ...network('run', [formula('x', 'Previous(x) + 1')]), kind: 'dynamic' as const };
  run.links = [{ parent: 'x', child: 'x', lag: 1 }];
  expect(checkDynamicNetworks(model([run]), [])).toContainEqual(
    expect.objectContaining({
      message: 'The x reads an earlier step (Previous): give its expression at the first step.',
      nodeId: 'x',
    }),
  );
});

test('an input needs a formula until a link feeds it', () => {
  const networks = [network('a', [formula('x', 'Normal(0, 1)')]), network('b', [formula('y', '')])];
  const link = { sourceNetwork: 'a', sourceNode: 'x', targetNetwork: 'b', targetNode: 'y' };
  // An empty formula is a problem only as long as nothing feeds the node; the link alone clears
  // it.
  expect(codesOf(model(networks))).toEqual(['y: npt.no-expression']);
  expect(codesOf(model(networks, { links: [link] }))).toEqual([]);
});

test('an input that a link feeds must have the states of what it takes', () => {
  // Passes `sky` to `mood`, both of the same type. The two strings give the states of the source
  // and the target, separated by slashes.
  const told = (
    type: NodeConfiguration['type'],
    [before, after]: string[],
    link: Partial<NetworkLink> = {},
    table?: NodeConfiguration['table'],
  ) => {
    const air = network('air', [node('sky', { type, states: before.split('/'), output: true })]);
    const beach = network('beach', [node('mood', { type, states: after.split('/'), input: true, table })]);
    const ends = { sourceNetwork: 'air', sourceNode: 'sky', targetNetwork: 'beach', targetNode: 'mood' };
    return findModelProblems(model([air, beach], { links: [{ ...ends, ...link }] })).map(
      ({ severity, message }) => `${severity}: ${message}`,
    );
  };
  // "Warm" is in both lists but at different places, so "Cold" can't be matched by its place and
  // this is an error. In the next pair "Warm" keeps its place, and the mismatch is a warning.
  expect(told('Labelled', ['Cold/Warm', 'Warm/Full'])).toEqual([
    'error: "The mood" takes the value of "The sky" in "Network air", but has no state "Cold". Give both nodes the same states.',
  ]);
  expect(told('Labelled', ['Cold/Warm', 'Kalt/Warm'])).toEqual([
    'warning: "The mood" takes the value of "The sky" in "Network air", whose states are called differently: "Cold" counts as "Kalt", by its place.',
  ]);
  // "1.0" and "1" are the same number, so only "2" is missing. Among numbers that is a warning.
  expect(told('DiscreteReal', ['1/2', '1.0/3'])[0]).toMatch(
    /^warning: .* no state "2", which then counts as/,
  );
  expect(told('Boolean', ['No/Yes', 'No/Yes'], { type: 'State', passState: 'Yes' })[0]).toMatch(
    /^error: .* the probability of state “Yes” of "The sky" in "Network air", which is a number/,
  );
  const chance = { type: 'Expression' as const, expressions: ['Bernoulli(dynamic_sky_state)'] };
  // The formula reads the passed value, so the differing states of the two nodes don't matter. The
  // state “Hot”, which the source doesn't have, is told all the same.
  expect(
    told('Labelled', ['Cold/Warm', 'No/Yes'], { type: 'State', passState: 'Hot' }, chance),
  ).toContainEqual(
    expect.stringMatching(/^error: .* of "The sky" in "Network air", which has no state "Hot"/),
  );
  const reading = {
    type: 'Expression' as const,
    expressions: ['Comparative(if(dynamic_sky == "Cold", "a", "b"))'],
  };
  // The formula turns Cold and Warm into a and b, so the link needs no common states. Once the
  // source says "Cool", the formula itself is at fault and not the link.
  expect(told('Labelled', ['Cold/Warm', 'a/b'], { type: 'MarginalForward' }, reading)).toEqual([]);
  expect(told('Labelled', ['Cool/Warm', 'a/b'], { type: 'MarginalForward' }, reading)).toEqual([
    'error: "Cold" is not a state of "dynamic_sky", so this condition is never true — did you mean "Cool"?.',
  ]);
  // The same names in another order fit, for Labelled and Ranked nodes alike. Boolean and Ranked
  // nodes with two states each fit under different names too.
  expect(told('Labelled', ['Cold/Warm', 'Warm/Cold'])).toEqual([]);
  for (const type of ['Boolean', 'Ranked'] as const) expect(told(type, ['No/Yes', 'Off/On'])).toEqual([]);
  expect(told('Ranked', ['High/Low', 'Low/High'])).toEqual([]);
  // Low/High has fewer levels than its target. None/Low/High has as many, but Low and High stand
  // at other places.
  for (const before of ['Low/High', 'None/Low/High'])
    expect(told('Ranked', [before, 'Low/Medium/High'])).toEqual([
      expect.stringMatching(/^warning: .* they count by their place between the lowest and the highest/),
    ]);
});

test('a link whose ends have become different types passes names only to their namesakes', () => {
  const wind = formula('wind', 'Normal(5, 1)');
  const ranges = node('depth', { type: 'ContinuousInterval', states: ['0 - 1', '1 - 2'] });
  const names = node('mood', { type: 'Labelled', states: ['Calm', 'Rough'] });
  // The pairs without a message show what may pass: the same names in another order, a name with a
  // space at its end, names into a plain number, and ranked levels into intervals.
  const cases: [from: Node, to: Node, told: string[]][] = [
    [node('flag', {}), names, ['has no state "False"']],
    [names, ranges, ['has no state "Calm"']],
    [wind, names, ['which is a number, but its own states are names']],
    [node('flag', {}), node('sign', { type: 'Labelled', states: ['True', 'False'] }), []],
    [
      node('tide', { type: 'Labelled', states: ['Low ', 'High'] }),
      node('level', { type: 'Ranked', states: ['Low', 'High'] }),
      [],
    ],
    [names, wind, []],
    [node('level', { type: 'Ranked', states: ['Low', 'High'] }), ranges, []],
  ];
  for (const [from, to, told] of cases) {
    const ends = { sourceNetwork: 'a', sourceNode: from.id, targetNetwork: 'b', targetNode: to.id };
    const found = findModelProblems(model([network('a', [from]), network('b', [to])], { links: [ends] }));
    // The lists must have the same length, so a pair with an empty list has to give no problem of
    // any kind.
    expect(found.map(({ message }) => message)).toEqual(told.map((text) => expect.stringContaining(text)));
  }
});

test('an expression that a grid took the place of says nothing any more', () => {
  const size = node('size', { type: 'Labelled', states: ['S', 'L'] });
  // The table holds an expression and a grid at once, and just its type says which one counts. The
  // case observes `cost`, which matters to `mode(size)`.
  const given = (type: 'Manual' | 'Expression', expression: string) => {
    const table = {
      type,
      expressions: [expression],
      probabilities: [
        [1, 0],
        [0, 1],
      ],
    };
    const cost = node('cost', { type: 'DiscreteReal', states: ['1', '2'], table });
    const dataSets = [{ id: 'A', results: [], observations: [{ node: 'cost', entries: [{ value: '1' }] }] }];
    return codesOf(model([network('N', [size, cost], 'size>cost')], { dataSets }));
  };
  expect(given('Expression', 'Arithmetic(max(size, 1))')).toContain('cost: expression.labelled-numeric');
  expect(given('Expression', 'mode(size)')).toContain('cost: reader.observed');
  // The same two expressions that were told above are silent once the type is Manual, since they
  // no longer take part.
  for (const expression of ['Arithmetic(max(size, 1))', 'mode(size)'])
    expect(given('Manual', expression)).toEqual([]);
});

test('a count of units needs its data set and column, and tells of a column that no node reads', () => {
  // The zone is a parent of `hit`, so the count needs a column for it in the data set. Messages
  // about unknown functions are dropped, because they have nothing to do with the columns.
  const told = (columns: string[], expression = 'AggregateCount("Exposure", "houses", hit, "True")') => {
    const zone = node('zone', { type: 'Labelled', states: ['Coast', 'Inland'] });
    const nodes = [zone, node('hit', {}), formula('count', expression)];
    const rows = [
      ['Coast', '100', 'a'],
      ['Inland', '300', 'b'],
    ];
    const dataTables = [{ id: 't', name: 'Exposure', columns, rows }];
    return findModelProblems(model([network('N', nodes, 'zone>hit', 'hit>count')], { dataTables }))
      .filter(({ message }) => !message.startsWith('Unknown function'))
      .map(({ severity, message }) => `${severity}: ${message}`);
  };
  // A column can go by the name of a node, whatever the case of its letters, or by its id, as
  // "zone" does further down. The column "owner", which belongs to no node, isn't told.
  expect(told(['The Zone', 'houses', 'owner'])).toEqual([]);
  // "Region" matches no node, but it holds Coast and Inland, the states of the zone. The warning
  // therefore suggests which node is meant.
  expect(told(['Region', 'houses', 'owner'])).toEqual([
    expect.stringMatching(/^warning: The column “Region” .* If it holds the values of “The zone”, call it/),
  ]);
  expect(told(['zone', 'homes', 'owner'])).toEqual([
    'error: The data set “Exposure” has no column “houses”.',
  ]);
  expect(told(['zone', 'houses'], 'AggregateCount("Plants", "n", hit, "True")')).toEqual([
    'error: The model has no data set “Plants”.',
  ]);
});
