/*
 * Copies or cuts nodes with nodeClipboardPayload, pastes them with pasteNodeClipboard, and checks
 * the ids, links and tables that come out. Some pastes go back into the network the nodes came
 * from, where a cut parent can be joined to its child again. Others go into a second network,
 * where a node of the same id counts as the same parent only if its name matches too.
 */
import { expect, test } from 'vitest';
import type { Network } from '../../../common/document/documentTypes';
import { linkedModel, yesNoNode } from '../store/testing/storeFixture';
import { nodeClipboardPayload, pasteNodeClipboard } from './nodeCopies';

const OFFSET = { x: 40, y: 40 };

/**
 * The given parts replace those of the first network, which the tests paste into as "weather"; the
 * second stays as the fixture has it.
 */
function modelWith(network: Partial<Network>) {
  const { networks, ...model } = linkedModel({ links: [] });
  return { ...model, networks: [{ ...networks[0], ...network }, networks[1]] };
}

function reader(id: string, expression: string) {
  const node = yesNoNode(id, id);
  node.configuration.table = { type: 'Expression', expressions: [expression] };
  return node;
}

test('copies take free ids, and their expressions read the copies', () => {
  const model = modelWith({
    kind: 'dynamic',
    nodes: [yesNoNode('x', 'x'), yesNoNode('x_1', 'x_1'), reader('sum', 'x + x_1 + "x"')],
    links: [
      { parent: 'x', child: 'sum' },
      { parent: 'x_1', child: 'sum' },
      { parent: 'sum', child: 'sum', lag: 1 },
    ],
  });
  // The id "x" can't become "x_1", as that is taken, so it goes on to "x_2"; "x_1" itself becomes
  // "x_1_1".
  const copied = nodeClipboardPayload(model.networks[0], ['x', 'x_1', 'sum'], false)!;
  const { model: pasted, newIds } = pasteNodeClipboard(model, 'weather', copied, OFFSET);
  expect(newIds).toEqual(['x_2', 'x_1_1', 'sum_1']);
  const copy = pasted.networks[0].nodes.find(({ id }) => id === 'sum_1')!;
  expect(copy.name).toBe('sum (copy)');
  // Ids are replaced as whole names, so "x" doesn't change the start of "x_1", and the quoted text
  // stays.
  expect(copy.configuration.table!.expressions).toEqual(['x_2 + x_1_1 + "x"']);
  // The three links of the originals come first. The lagged one is copied because the network is
  // dynamic.
  expect(pasted.networks[0].links.slice(3)).toEqual([
    { parent: 'x_2', child: 'sum_1' },
    { parent: 'x_1_1', child: 'sum_1' },
    { parent: 'sum_1', child: 'sum_1', lag: 1 },
  ]);
});

test('a parent that was cut comes back to its place among the parents, with the table as it was', () => {
  const grid = [
    [0.1, 0.2, 0.3, 0.4],
    [0.9, 0.8, 0.7, 0.6],
  ];
  const wet = yesNoNode('wet', 'Wet', 2);
  wet.configuration.table = { type: 'Manual', probabilities: grid };
  const links = [
    { parent: 'rain', child: 'wet' },
    { parent: 'hose', child: 'wet' },
  ];
  const full = modelWith({ nodes: [yesNoNode('rain', 'Rain'), yesNoNode('hose', 'Hose'), wet], links });
  // Cutting also keeps the link to the child and the child's table, from which the grid is
  // restored below.
  const cut = nodeClipboardPayload(full.networks[0], ['rain'], true)!;
  const without = modelWith({
    nodes: [yesNoNode('hose', 'Hose'), yesNoNode('wet', 'Wet', 1)],
    links: [links[1]],
  });

  const { model: back } = pasteNodeClipboard(without, 'weather', cut, OFFSET);
  // The order matters as well: the columns of the grid follow the parents, so rain has to come
  // before hose again.
  expect(back.networks[0].links).toEqual(links);
  expect(back.networks[0].nodes[1].configuration.table!.probabilities).toEqual(grid);
  // A second paste, and one into a network that happens to have such a node, leave the child alone.
  const again = pasteNodeClipboard(back, 'weather', cut, OFFSET).model;
  // Rain is linked to wet again by now, so the second copy gets no link to it.
  expect(again.networks[0].links).toEqual(links);
  const elsewhere = pasteNodeClipboard(without, 'road', cut, OFFSET).model;
  expect(elsewhere.networks[1].nodes[0]).toEqual(without.networks[1].nodes[0]);
});

test.each([
  ['Rain', [{ parent: 'node_1', child: 'node_2' }]],
  ['Price', []],
])(
  'in another network a copy is linked to a parent of the same id only when it is the same: %s',
  (name, links) => {
    const model = modelWith({
      nodes: [yesNoNode('node_1', 'Rain'), yesNoNode('node_2', 'Flood', 1)],
      links: [{ parent: 'node_1', child: 'node_2' }],
    });
    const copied = nodeClipboardPayload(model.networks[0], ['node_2'], false)!;
    // Named "Rain", this node is taken for the parent of the copy; named "Price", it is a
    // stranger, and the copy loses that link.
    const other = { ...model.networks[1], nodes: [yesNoNode('node_1', name)], links: [] };
    const { model: pasted } = pasteNodeClipboard({ ...model, networks: [other] }, other.id, copied, OFFSET);
    const [{ nodes, links: made }] = pasted.networks;
    expect(made).toEqual(links);
    // A parent with two states gives the table two columns; without a parent one is left.
    expect(nodes[1].configuration.table!.probabilities![0]).toHaveLength(links.length ? 2 : 1);
  },
);

test('in another network a formula reads no stranger that has the id of its parent', () => {
  const model = modelWith({
    nodes: [yesNoNode('node_1', 'Pump load'), yesNoNode('node_2', 'Wear'), reader('sum', 'node_1 + node_2')],
    links: ['node_1', 'node_2'].map((parent) => ({ parent, child: 'sum' })),
  });
  const here = [yesNoNode('node_1', 'Price'), yesNoNode('node_3', 'Tax')];
  const other = { ...model.networks[1], nodes: here, links: [] };
  // Pastes the chosen nodes into the other network and returns the formula of the last one, which
  // is the copy of "sum".
  const read = (copied: string[]) => {
    const clipboard = nodeClipboardPayload(model.networks[0], copied, false)!;
    const { model: pasted } = pasteNodeClipboard(
      { ...model, networks: [other] },
      other.id,
      clipboard,
      OFFSET,
    );
    return pasted.networks[0].nodes.at(-1)!.configuration.table!.expressions;
  };
  // "node_1" is another node here, so the formula names the parent by its old name instead.
  // "node_2" is free here and keeps its id, copied or not. When "node_1" is copied too, the
  // formula reads that copy, "node_1_1".
  expect(read(['sum'])).toEqual(['Pump_load + node_2']);
  expect(read(['node_2', 'sum'])).toEqual(['Pump_load + node_2']);
  expect(read(['node_1', 'sum'])).toEqual(['node_1_1 + node_2']);
});

// Each row gives the states that rain has in the other network, and the chance in the second row
// of the copied table under each. Undefined marks a state the original table knew nothing of.
test.each([
  [
    ['Wet', 'Dry'],
    [0.4, 0.01],
  ],
  [
    ['Dry', 'Wet', 'Snow'],
    [0.01, 0.4, undefined],
  ],
  [
    ['Dry', 'Snow'],
    [0.01, undefined],
  ],
  [
    ['Yes', 'No'],
    [undefined, undefined],
  ],
])('below a parent with the states %j a copied table says of each what it said', (states, shares) => {
  const rain = yesNoNode('rain', 'Rain');
  const flood = yesNoNode('flood', 'Flood', 2);
  rain.configuration = { ...rain.configuration, type: 'Labelled', states: ['Dry', 'Wet'] };
  flood.configuration.table = {
    type: 'Manual',
    manualEdited: true,
    probabilities: [
      [0.99, 0.6],
      [0.01, 0.4],
    ],
  };
  const model = modelWith({ nodes: [rain, flood], links: [{ parent: 'rain', child: 'flood' }] });
  const copied = nodeClipboardPayload(model.networks[0], ['flood'], false)!;
  // Id and name stay the same, so this is taken for the same parent, though its states differ.
  const here = { ...rain, configuration: { ...rain.configuration, states } };
  const other = { ...model.networks[1], nodes: [here], links: [] };
  const { model: pasted } = pasteNodeClipboard({ ...model, networks: [other] }, other.id, copied, OFFSET);
  const { probabilities } = pasted.networks[0].nodes[1].configuration.table!;
  // What nothing is known of is alike in all states.
  expect(probabilities![1]).toEqual(shares.map((share) => share ?? 0.5));
});
