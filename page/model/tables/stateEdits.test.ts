/*
 * Checks that editing a node's list of states changes labels and positions wherever they are
 * stored without changing what the model says. The first half covers renames: an old and a new
 * list become a map of labels, which then runs through expressions, rules, experts' answers,
 * findings and links. The second half covers moves, where grid rows, grid columns and lists kept
 * per state must travel with their states. Many cases compare meaning before and after the edit
 * rather than text. Several also expect the very same object back when nothing applies, so
 * returning an equal copy would fail them.
 */
import { describe, expect, test } from 'vitest';
import type { Case, Model, Network, Node } from '../../../common/document/documentTypes';
import type { DecisionRulesSpec, ElicitationRecord, NodeTable } from '../../../common/document/tableTypes';
import { rulesMatchExpression } from './decisionRules';
import { gridFrame } from './gridFrames';
import { readDecisionRules } from './readDecisionRules';
import { renameQuotedStates, renameStateInComparisons } from './stateLabelRewriters';
import { stateMoves } from './stateMoves';
import { renamedStates, renameStatesInExpressions, renameStatesInObservations } from './stateRenames';
import { booleanStateOrder, moveNodeStates } from './stateReorders';
import { tableHeaders } from './tableShapes';
import { restoredGrid } from './tableStash';
import { childNetwork, columnsOf, nodeIn, nodeOf, yieldedValues } from './testing/tableTestNetwork';

/**
 * Changes the labels alone and leaves the tables as they were, so the result is the half-edited
 * network that the rename and move functions have to complete.
 */
const withStates = (network: Network, id: string, states: string[]): Network => ({
  ...network,
  nodes: network.nodes.map((node) =>
    node.id === id ? { ...node, configuration: { ...node.configuration, states } } : node,
  ),
});

describe('renamed states', () => {
  // Each row gives the list before, the list after, whether the node is Boolean, and the expected
  // pairs. Pairing goes by position, and more than one changed label normally cancels them all: a,
  // b, c to a, c, x would give b→c and c→x, so the result is empty. The Boolean row pairs
  // crosswise, because True now stands first while Yes stood second.
  test.each([
    ['by position', ['Low', 'Med'], ['Low', 'Medium'], false, [['Med', 'Medium']]],
    ['none in a reorder', ['a', 'b'], ['b', 'a'], false, []],
    ['none when states came or went', ['a', 'b'], ['a', 'x', 'b'], false, []],
    ['none where a label is in both lists', ['a', 'b', 'c'], ['a', 'c', 'x'], false, []],
    ['none in another list', ['a', 'b', 'c'], ['x', 'y', 'c'], false, []],
    ['none where a new label moves the others', ['a', 'b', 'c'], ['x', 'a', 'b'], false, []],
    [
      'the true state stays true',
      ['No', 'Yes'],
      ['True', 'Absent'],
      true,
      [
        ['No', 'Absent'],
        ['Yes', 'True'],
      ],
    ],
  ])('%s', (_what, before, after, boolean, renames) => {
    expect([...renamedStates(before, after, { boolean })]).toEqual(renames);
  });

  test('labels that were typed over one by one are all renamed, also by one that stood elsewhere', () => {
    // Without `typedOver` these three changed positions would count as a new list. With it,
    // position decides even though 2 and 3 are in both lists.
    const typed = renamedStates(['1', '2', '3'], ['2', '3', '4'], { typedOver: true });
    expect([...typed].map(String)).toEqual(['1,2', '2,3', '3,4']);
  });

  // High is both a new label and an old one, so a second pass over the text would turn Low into
  // Top "1". The quotes inside the last label also check that it is escaped when written back.
  const renames = new Map([
    ['Low', 'High'],
    ['High', 'Top "1"'],
  ]);
  // A label follows only where its owner is known to be Risk: beside == or !=, or right after the
  // node in a call that names one. `Risk > "Low"` is neither, so it stays. In AggregateLoss the
  // node is the third argument, so the first "Low" and the quoted "Risk" are left and only the
  // fourth argument changes.
  test.each([
    ['if(Risk == "Low", 1, 0)', 'if(Risk == "High", 1, 0)'],
    ['Risk=="Low" || Risk!="High"', 'Risk=="High" || Risk!="Top \\"1\\""'],
    ['OtherRisk == "Low" && Risk > "Low"', 'OtherRisk == "Low" && Risk > "Low"'],
    ['Indicator(Risk, "Low") + Indicator(Other, "Low")', 'Indicator(Risk, "High") + Indicator(Other, "Low")'],
    [
      'pstate("Risk", "Low") > 0.5 && Previous(Risk, 2) == "Low"',
      'pstate("Risk", "High") > 0.5 && Previous(Risk, 2) == "High"',
    ],
    ['Indicator(Previous(Risk), "Low") > 0.5', 'Indicator(Previous(Risk), "High") > 0.5'],
    ['CountTrue(100, Risk, "Low")', 'CountTrue(100, Risk, "High")'],
    ['AggregateLoss("Low", "Risk", Risk, "Low", Loss)', 'AggregateLoss("Low", "Risk", Risk, "High", Loss)'],
  ])('a child follows its parent: %s', (expression, renamed) => {
    expect(renameStateInComparisons(expression, 'Risk', renames)).toBe(renamed);
  });

  test('a node follows in what it yields, not in what it tests', () => {
    // The "Low" after `B==` and the one inside Indicator belong to B, so they stay. The last two
    // strings have no owner, which makes them the node's own results.
    const expression = 'Comparative(if(B=="Low" && Indicator(B, "Low") > 0.5, "Low", "High"))';
    expect(renameQuotedStates(expression, renames)).toBe(
      'Comparative(if(B=="Low" && Indicator(B, "Low") > 0.5, "High", "Top \\"1\\""))',
    );
  });

  test('a number is no state, though one may be called like it', () => {
    const counts = new Map([
      ['1', '2'],
      ['2', '3'],
    ]);
    // Only the quoted 2 and 1 are states here; the 2 in `x > 2` is a threshold. Mapping each label
    // once gives "3" and "2", not "3" and "3".
    const chain = 'Comparative(if(x > 2, "2", "1"))';
    expect(
      ['Poisson(2)', 'Arithmetic(max(x, 2))', chain].map((text) => renameQuotedStates(text, counts)),
    ).toEqual(['Poisson(2)', 'Arithmetic(max(x, 2))', 'Comparative(if(x > 2, "3", "2"))']);
    // Nor is a node that is called like one.
    expect(renameStateInComparisons('Infinity == "1"', 'Infinity', counts)).toBe('Infinity == "2"');
    // For this parent type an unquoted 2 is a value, so it stays although the map has an entry for
    // "2".
    expect(renameStateInComparisons('if(n == 2, 1, 0)', 'n', counts, 'IntegerInterval')).toBe(
      'if(n == 2, 1, 0)',
    );
  });

  test('real values are compared as numbers, and the truth of a Boolean by position', () => {
    // The old label is written 1.0 but the expression says 1, so the match has to be numeric. `D
    // == 1 + x` and `x + D == 1` stay because the number or the node is only part of a sum there,
    // and the 1 in pgt is a threshold.
    const real = new Map([
      ['1.0', '2'],
      ['2', '3'],
    ]);
    expect(
      renameStateInComparisons(
        'D == 1 || D==2 || D == 1 + x || x + D == 1 || pgt(D, 1) > x',
        'D',
        real,
        'DiscreteReal',
      ),
    ).toBe('D == 2 || D==3 || D == 1 + x || x + D == 1 || pgt(D, 1) > x');
    // Inside Indicator, "True" means the second state by position and must survive the rename. In
    // the comparison it is the label itself and becomes "Present".
    const labels = new Map([
      ['False', 'Absent'],
      ['True', 'Present'],
    ]);
    expect(renameStateInComparisons('Indicator(B, "True") * (B == "True")', 'B', labels, 'Boolean')).toBe(
      'Indicator(B, "True") * (B == "Present")',
    );
  });

  test('a child keeps its meaning in expression and rules, whatever the parent', () => {
    const expression =
      'Comparative(if(L=="a" && Indicator(R,"a") > 0.5, "a", if(D == 1 || L!="b", "b", if(not(B), "a", "c"))))';
    const parents = [
      nodeOf('L', 'Labelled', ['a', 'b', 'c']),
      nodeOf('R', 'Ranked', ['a', 'b', 'c']),
      nodeOf('D', 'DiscreteReal', ['1', '2', '3']),
      nodeOf('B', 'Boolean', ['False', 'True']),
    ];
    // The rules have to be read from the expression before they can be put into the table, hence
    // one network with a bare N and a second one with the finished table.
    const plain = childNetwork([...parents, nodeOf('N', 'Labelled', ['a', 'b', 'c'])]);
    const rules = readDecisionRules(plain, nodeIn(plain, 'N'), expression)!;
    const table: NodeTable = { type: 'Expression', mode: 'rules', expressions: [expression], rules };
    const before = childNetwork([...parents, nodeOf('N', 'Labelled', ['a', 'b', 'c'], table)]);
    const values = yieldedValues(before, nodeIn(before, 'N'), expression);

    // Most of these lists swap the first two labels, so a→b and b→a must happen at once. For D the
    // swap is 1→2, 2→1, and 3 becomes 7.
    for (const [id, states] of [
      ['L', ['b', 'a', 'x']],
      ['R', ['b', 'a', 'x']],
      ['D', ['2', '1', '7']],
      ['B', ['Off', 'On']],
      ['N', ['b', 'a', 'x']],
    ] as const) {
      const old = nodeIn(before, id).configuration.states!;
      const renamed = new Map(old.map((state, i) => [state, states[i]]));
      const after = renameStatesInExpressions(withStates(before, id, [...states]), id, renamed);
      const node = nodeIn(after, 'N');
      const { expressions, rules } = node.configuration.table!;
      // Renaming a parent must leave the results of N untouched. Renaming N itself changes the
      // results by the same map, so the expected values are mapped too.
      const expected = id === 'N' ? values.map((value) => renamed.get(value as string) ?? value) : values;
      expect(yieldedValues(after, node, expressions![0]), id).toEqual(expected);
      expect(rulesMatchExpression(after, node, rules!, expressions![0]), id).toBe(true);
    }
    // A label that occurs nowhere leaves the network object itself, not a copy.
    expect(renameStatesInExpressions(before, 'L', new Map([['z', 'y']]))).toBe(before);
  });

  test('older rules, asymmetric rules and answers of experts follow', () => {
    const rules: DecisionRulesSpec = {
      rules: [{ id: 'r', conds: [{ parentId: 'P', state: 'a' }], outcome: { kind: 'state', state: 'a' } }],
      otherwise: { kind: 'state', state: 'a' },
    };
    const asymmetric = {
      fragments: [],
      rules: [
        {
          id: 'r',
          conditions: [
            { parentId: 'P', state: 'a' },
            { parentId: 'Q', state: 'a' },
          ],
          fragmentId: 'f',
        },
      ],
    };
    // Only the fields that a rename touches are filled in, hence the cast.
    const elicitation = {
      parents: [{ id: 'P', reference: 'a' }],
      answers: [
        { id: 'a1', config: { P: 'a', Q: 'a' } },
        { id: 'a2', config: { P: 'b', Q: 'a' } },
      ],
    } as unknown as ElicitationRecord;
    const node = nodeOf('N', 'Labelled', ['a', 'b'], { rules, asymmetric, elicitation });
    // P already has its new labels when the tables are rewritten; the renames are passed
    // separately.
    const network = childNetwork([nodeOf('P', 'Labelled', ['b', 'c']), node]);
    const renames = new Map([
      ['a', 'b'],
      ['b', 'c'],
    ]);
    const table = nodeIn(renameStatesInExpressions(network, 'P', renames), 'N').configuration.table!;
    // The condition tests P and follows, while the outcome "a" is a state of N and stays.
    expect(table.rules!.rules[0]).toMatchObject({ conds: [{ state: 'b' }], outcome: { state: 'a' } });
    expect(table.asymmetric!.rules[0].conditions.map(({ state }) => state)).toEqual(['b', 'a']);
    expect(table.elicitation).toMatchObject({
      parents: [{ reference: 'b' }],
      answers: [{ config: { P: 'b', Q: 'a' } }, { config: { P: 'c', Q: 'a' } }],
    });
  });

  test('findings, do() settings and links that pass a state follow', () => {
    const model = {
      networks: [],
      links: [
        {
          sourceNetwork: 'net',
          sourceNode: 'P',
          targetNetwork: 'x',
          targetNode: 'y',
          type: 'State',
          passState: 'Med',
        },
      ],
      dataSets: [
        {
          id: 'c',
          results: [],
          observations: [
            { node: 'P', entries: [{ value: 'Med' }, { value: 'Low', weight: 2 }] },
            { node: 'P', network: 'other', entries: [{ value: 'Med' }] },
            { node: 'P', constantName: 'k', entries: [{ value: 'Med' }] },
          ],
          interventions: [{ network: 'net', node: 'P', state: 'Med' }],
        } satisfies Case,
      ],
    } satisfies Model;
    // The model has no networks, so the node isn't found and its findings are treated as labels.
    // The entries for another network and for a constant keep "Med".
    const renamed = renameStatesInObservations(model, 'net', 'P', new Map([['Med', 'Medium']]));
    const [{ observations, interventions }] = renamed.dataSets;
    expect(observations.map(({ entries }) => entries[0].value)).toEqual(['Medium', 'Med', 'Med']);
    expect([interventions![0].state, renamed.links![0].passState]).toEqual(['Medium', 'Medium']);
    expect(renameStatesInObservations(model, 'net', 'Q', new Map([['Med', 'Medium']]))).toBe(model);
    // With a numeric node present, its findings are observed values and must not follow the labels
    // of its ranges.
    const numbers = childNetwork([nodeOf('P', 'IntegerInterval', ['Low', 'Medium'])]);
    const ranges = renameStatesInObservations(
      { ...model, networks: [numbers] },
      'net',
      'P',
      new Map([['Med', 'Medium']]),
    );
    expect(ranges.dataSets[0].observations).toEqual(model.dataSets[0].observations);
  });

  test('formulas of other networks that read the node through a link follow', () => {
    const table: NodeTable = { type: 'Expression', expressions: ['Arithmetic(if(dynamic_P == "a", 5, 1))'] };
    const networks = [
      childNetwork([nodeOf('P', 'Labelled', ['a', 'b'])]),
      { ...childNetwork([nodeOf('N', 'ContinuousInterval', [], table)]), id: 'other' },
    ];
    const link = { sourceNetwork: 'net', sourceNode: 'P', targetNetwork: 'other', targetNode: 'N' };
    const model: Model = { networks, links: [{ ...link, type: 'MarginalForward' }], dataSets: [] };
    const renamed = renameStatesInObservations(model, 'net', 'P', new Map([['a', 'x']]));
    expect(nodeIn(renamed.networks[1], 'N').configuration.table!.expressions).toEqual([
      'Arithmetic(if(dynamic_P == "x", 5, 1))',
    ]);
    expect(renamed.networks[0]).toBe(networks[0]);
  });
});

describe('reordered states', () => {
  test('repeated labels keep their order, and states that stay or are all new did not move', () => {
    // The first "a" takes old place 0 and the second takes place 1, while b comes from place 2.
    expect(stateMoves(['a', 'a', 'b'], ['b', 'a', 'a'])?.from).toEqual([2, 0, 1]);
    expect(stateMoves(['a', 'b'], ['b', 'c', 'a'])?.from).toEqual([1, undefined, 0]);
    expect(stateMoves(['a', 'b'], ['c', 'd', 'e'])).toBeUndefined();
    expect(stateMoves(['a', 'b'], ['a', 'b'])).toBeUndefined();
  });

  /** Every cell of the node's grid by the states behind it. */
  const cells = (network: Network, node: Node, grid = node.configuration.table!) => {
    // Sorting the parents' states makes the key independent of their order, so a cell can be found
    // again after its column has moved.
    const columns = columnsOf(network, node).map((states) => JSON.stringify(Object.entries(states).sort()));
    const entries = node.configuration.states!.flatMap((state, row) =>
      columns.map((column, i) => [
        state + column,
        [grid.probabilities![row][i], grid.cellRefs?.[`${row},${i}`]],
      ]),
    );
    return Object.fromEntries(entries);
  };

  test('cells, constants, partitions and lists per state stay with their states', () => {
    const columns = Array.from({ length: 12 }, (_, i) => i);
    // Each cell gets its own number, such as 107 for y in column 7, so a misplaced one shows. The
    // 12 columns are 2 × 3 × 2 states of A, B and C.
    const probabilities = ['x', 'y', 'z'].map((_, row) => columns.map((column) => row * 100 + column));
    const cellRefs = { '0,1': 'k', '2,7': 'm' };
    const table: NodeTable = {
      probabilities,
      cellRefs,
      partitionStash: {
        partitions: ['B', 'A'],
        expressions: ['b1 a1', 'b1 a2', 'b2 a1', 'b2 a2', 'b3 a1', 'b3 a2'],
      },
      asymmetric: {
        fragments: [{ id: 'f', name: '', probs: [1, 2, 3], probRefs: ['k', null, null] }],
        rules: [],
      },
    };
    const nodes = [
      nodeOf('A', 'Labelled', ['a1', 'a2']),
      nodeOf('B', 'Labelled', ['b1', 'b2', 'b3']),
      nodeOf('C', 'Labelled', ['c1', 'c2']),
      nodeOf('N', 'Labelled', ['x', 'y', 'z'], table),
    ];
    const network = childNetwork(nodes);
    // The stash stores the frame it was made for, which can only be taken once the network exists.
    table.manualStash = { probabilities, cellRefs, ...gridFrame(network, nodeIn(network, 'N')) };
    const meaning = cells(network, nodeIn(network, 'N'));
    for (const [id, states] of [
      ['A', ['a2', 'a1']],
      ['B', ['b2', 'b3', 'b1']],
      ['N', ['y', 'z', 'x']],
    ] as const) {
      const after = moveNodeStates(network, withStates(network, id, [...states]), id);
      const node = nodeIn(after, 'N');
      expect(cells(after, node)).toEqual(meaning);
      expect(cells(after, node, restoredGrid(after, node))).toEqual(meaning);
      const { partitionStash, asymmetric } = node.configuration.table!;
      if (id === 'B')
        expect(partitionStash!.expressions.map((text) => text.slice(0, 2)).join()).toBe('b2,b2,b3,b3,b1,b1');
      // The new order y, z, x takes old places 1, 2, 0, so 1, 2, 3 becomes 2, 3, 1 and the
      // constant k moves to the end.
      if (id === 'N')
        expect(asymmetric!.fragments[0]).toMatchObject({ probs: [2, 3, 1], probRefs: [null, null, 'k'] });
    }
  });

  test('Boolean nodes of a file get the order False, True, also where one is linked twice', () => {
    const table: NodeTable = {
      probabilities: [
        [1, 2, 3, 4],
        [5, 6, 7, 8],
      ],
    };
    const nodes = [
      nodeOf('A', 'Boolean', ['True', 'False']),
      nodeOf('N', 'Boolean', ['True', 'False'], table),
    ];
    // A is a parent twice, once with a lag, so the grid has four columns and both places must
    // flip. That reverses the columns, and the flip of N reverses the rows: 5, 6, 7, 8 becomes the
    // first row as 8, 7, 6, 5.
    const model: Model = {
      networks: [childNetwork(nodes, ['A', { parent: 'A', child: 'N', lag: 1 }])],
      dataSets: [],
    };
    const ordered = booleanStateOrder(model);
    const { states, table: moved } = nodeIn(ordered.networks[0], 'N').configuration;
    expect(states).toEqual(['False', 'True']);
    expect(moved!.probabilities).toEqual([
      [8, 7, 6, 5],
      [4, 3, 2, 1],
    ]);
    // A second run finds the order already right and must answer the same model.
    expect(booleanStateOrder(ordered)).toBe(ordered);
  });

  test('a node with very many parents is not written out', () => {
    // Sixty two-state parents make 2^60 combinations, so listing them could never finish. The
    // column count has to come from multiplication, and the table without a grid must pass through
    // unchanged.
    const parents = Array.from({ length: 60 }, (_, i) => nodeOf(`P${i}`, 'Boolean', ['True', 'False']));
    const table: NodeTable = { type: 'Expression', expressions: ['Comparative("True")'] };
    const network = childNetwork([...parents, nodeOf('N', 'Boolean', ['False', 'True'], table)]);
    const ordered = booleanStateOrder({ networks: [network], dataSets: [] });
    expect(nodeIn(ordered.networks[0], 'N').configuration.table).toEqual(table);
    expect(tableHeaders(network, nodeIn(network, 'N')).columns).toBe(2 ** 60);
  });
});
