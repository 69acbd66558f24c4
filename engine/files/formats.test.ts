/*
 * Writes one and the same network in several formats and checks that the imports agree. STATES and
 * law define the network, nested and flat lay out the table of X in two shapes, and FILES wraps
 * them in the syntax of each format. The test compares the imported table by state labels instead
 * of positions, so a reader that mixes up parents, states or the direction of a table is caught.
 */
import { expect, test } from 'vitest';
import type { Network } from '../../common/document/documentTypes';
import { parentCombinations, parentStates } from '../../common/document/parentCombinations';
import { importNetwork } from './importNetworkFile';

/**
 * The states lead to different node types: `yes` and `no` make A Boolean, the numbers make C
 * DiscreteReal, with `1e2` in another spelling, and B and X become Labelled.
 */
const STATES = {
  A: ['yes', 'no'],
  B: ['low', 'mid', 'high'],
  C: ['10', '20', '30', '1e2'],
  X: ['p', 'q', 'r'],
};
const PARENTS = ['A', 'B', 'C'] as const;

/** P(X | A, B, C) by the positions of the states above; no two columns are alike. */
function law(a: number, b: number, c: number) {
  // The term 12a + 4b + c runs from 0 to 23 without repeats, so p runs from 1/32 to 24/32.
  // Dividing by powers of two keeps the numbers exact, which is why toEqual can compare them.
  const p = (1 + a * 12 + b * 4 + c) / 32;
  return [p, (1 - p) / 4, ((1 - p) * 3) / 4];
}
/**
 * The last parent, C, changes fastest; `flat` and the BIF table with X slowest are built on this
 * order.
 */
const positions = STATES.A.flatMap((_, a) =>
  STATES.B.flatMap((_, b) => STATES.C.map((_, c): [number, number, number] => [a, b, c])),
);
/**
 * Template strings join arrays with commas, so groups are parted by commas and the numbers of a
 * column by blanks. Hugin's text swaps the commas for comments that end the line; Netica's keeps
 * them.
 */
const nested = `(${STATES.A.map(
  (_, a) => `(${STATES.B.map((_, b) => `(${STATES.C.map((_, c) => `(${law(a, b, c).join(' ')})`)})`)})`,
)})`;
const flat = positions.flatMap((each) => law(...each)).join(' ');
/**
 * Thirds are not exact in print, but their sum misses 1 by far less than the import tolerates, so
 * B causes no warning.
 */
const even = (states: string[]) => states.map(() => String(1 / states.length));
const roots = PARENTS.map((id) => ({ id, states: STATES[id], law: even(STATES[id]) }));

const bifVariables = Object.entries(STATES).map(
  ([id, states]) => `variable ${id} { type discrete[${states.length}] { ${states.join(', ')} }; }`,
);
const bifRoots = roots.map((root) => `probability (${root.id}) { table ${root.law}; }`);
/**
 * Puts a body for X behind shared declarations, so the BIF entries built with it differ in how
 * they give that one table.
 */
const bif = (body: string) =>
  [...bifVariables, ...bifRoots, `probability (X | A, B, C) { ${body} }`].join('\n');

/**
 * The texts hold traps besides the table: a lone quotation mark in a comment, a `>` in an XML
 * comment, single quotes round an attribute, a `;` in a comment. The BIF rows stand in reverse,
 * since they name their parents' states and their order must not matter.
 */
const FILES: Record<string, string> = {
  Hugin: [
    'net { node_size = (80 40); } % a comment with "one quote',
    ...Object.entries(STATES).map(
      ([id, states]) => `node ${id} { states = (${states.map((each) => `"${each}"`).join(' ')}); }`,
    ),
    ...roots.map((root) => `potential (${root.id}) { data = (${root.law.join(' ')}); }`),
    `potential (X | A B C) { data = ${nested.replaceAll(',', ' % row\n')}; }`,
  ].join('\n'),
  'GeNIe, .xdsl': `<?xml version="1.0"?><!-- > --><smile id="N"><nodes>${[
    ...roots.map(
      (root) =>
        `<cpt id="${root.id}">${root.states.map((id) => `<state id="${id}"/>`).join('')}<probabilities>${root.law.join(' ')}</probabilities></cpt>`,
    ),
    `<cpt id='X'><state id="p" /><state id="q" /><state id="r" /><parents>A B C</parents><probabilities>${flat}</probabilities></cpt>`,
  ].join('\n')}</nodes></smile>`,
  'GeNIe, .dsl': `net N { ${[
    ...roots.map(
      (root) =>
        `node ${root.id} { TYPE = CPT; PARENTS = (); DEFINITION = { NAMESTATES = (${root.states}); PROBABILITIES = (${root.law}); }; };`,
    ),
    `node X { TYPE = CPT; PARENTS = (A, B, C); DEFINITION = { NAMESTATES = (p, q, r); PROBABILITIES = (${flat}); }; };`,
  ].join('\n')} };`,
  Netica: `// ~->[DNET-1]->~\nbnet N { ${[
    ...roots.map(
      (root) =>
        `node ${root.id} { kind = NATURE; states = (${root.states}); parents = (); probs = (${root.law}); };`,
    ),
    `node X { kind = NATURE; states = (p, q, r); parents = (A, B, C); probs = // p q r\n ${nested}; // ; \n };`,
  ].join('\n')} };`,
  'BIF with rows': `// made by hand\nnetwork "N" { }\n${bif(
    positions
      .map(([a, b, c]) => `(${STATES.A[a]}, ${STATES.B[b]}, ${STATES.C[c]}) ${law(a, b, c).join(', ')};`)
      .reverse()
      .join(' /* a comment */\n'),
  )}`,
  'BIF with a table, X slowest': bif(
    `table ${STATES.X.flatMap((_, x) => positions.map((each) => law(...each)[x])).join(', ')};`,
  ),
  'BIF with a table, X fastest': bif(`table ${flat};`),
  XMLBIF: `<?xml version="1.0"?><!DOCTYPE BIF [ <!ELEMENT BIF (NETWORK)*> ]><BIF VERSION="0.3"><NETWORK><NAME>N</NAME>${[
    ...Object.entries(STATES).map(
      ([id, states]) =>
        `<VARIABLE TYPE="nature"><NAME>${id}</NAME>${states.map((each) => `<OUTCOME>${each}</OUTCOME>`).join('')}</VARIABLE>`,
    ),
    ...roots.map(
      (root) => `<DEFINITION><FOR>${root.id}</FOR><TABLE>${root.law.join(' ')}</TABLE></DEFINITION>`,
    ),
    `<DEFINITION><FOR>X</FOR><GIVEN>A</GIVEN><GIVEN>B</GIVEN><GIVEN>C</GIVEN><TABLE>${flat}</TABLE></DEFINITION>`,
  ].join('\n')}</NETWORK></BIF>`,
};

test.each(Object.entries(FILES))('%s: every probability stands with its states', async (format, text) => {
  const { model, formatTitle, warnings } = await importNetwork(new TextEncoder().encode(text), 'any.txt');
  // The title serves as the pattern, so a key of FILES has to contain the title of its format.
  expect(format).toMatch(formatTitle);
  // An empty list also proves that no column was scaled.
  expect(warnings).toEqual([]);
  const [network] = model.networks;
  expect(network.nodes.map(({ configuration }) => configuration.type)).toEqual([
    'Boolean',
    'Labelled',
    'DiscreteReal',
    'Labelled',
  ]);
  // The files give A as yes, no. The import puts the false state first, and the columns of X must
  // move along with it.
  expect(network.nodes[0].configuration.states).toEqual(['no', 'yes']);
  expect(tableByLabels(network, 'X')).toEqual(
    Object.fromEntries(
      positions.map(([a, b, c]) => [`${STATES.A[a]} ${STATES.B[b]} ${STATES.C[c]}`, law(a, b, c)]),
    ),
  );
});

/** "yes low 10" → the column of the node's grid. */
function tableByLabels(network: Network, id: string) {
  const node = network.nodes.find((each) => each.id === id)!;
  const { probabilities } = node.configuration.table!;
  // Each column index comes together with the labels of its parents' states, so the result does
  // not depend on how the model orders them. A value holds one number for each state of the node.
  return Object.fromEntries(
    parentCombinations(parentStates(network, node)).map(({ cells, index }) => [
      cells.map(({ state }) => state).join(' '),
      probabilities!.map((row) => row[index]),
    ]),
  );
}
