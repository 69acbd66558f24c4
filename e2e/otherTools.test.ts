/*
 * Drops files in four foreign network formats and one very large network on a single shared
 * application, then checks the calculated figures and the layout of the cards. Every case passes
 * through `openForeign`, which returns once the conversion is confirmed and the title shows the
 * converted model. The four small files describe the same two nodes, so one pair of expected
 * percentages serves them all.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { type Application, startApplication } from './application';
import { asks, calculate, card, dropFile, press, startNetwork, titleShows } from './workbenchPage';

let application: Application;

beforeAll(async () => {
  application = await startApplication();
  await startNetwork(application, 'New model');
});

async function openForeign(name: string, contents: string) {
  const path = join(application.documents, name);
  writeFileSync(path, contents);
  await dropFile(application, path);
  // Waiting for this very sentence makes the test fail when the conversion reports anything else.
  await asks(application, 'Everything converted.');
  await press(application, 'OK');
  // Only the last ending is exchanged: `PumpA.bif` is awaited as `PumpA.cmpx`.
  await titleShows(application, name.replace(/\.\w+$/, '.cmpx'));
}

/** A worn seal leaks more often. */
const PUMP = {
  'PumpA.bif': `network Pump { }
variable Seal { type discrete [ 2 ] { Good, Worn }; }
variable Leak { type discrete [ 2 ] { No, Yes }; }
probability ( Seal ) { table 0.8, 0.2; }
probability ( Leak | Seal ) { (Good) 0.95, 0.05; (Worn) 0.4, 0.6; }`,
  'PumpB.net': `net { node_size = (80 40); }
node Seal { states = ("Good" "Worn"); position = (100 200); }
node Leak { states = ("No" "Yes"); position = (100 100); }
potential (Seal) { data = (0.8 0.2); }
potential (Leak | Seal) { data = ((0.95 0.05)(0.4 0.6)); }`,
  'PumpC.dne': `// ~->[DNET-1]->~
bnet Pump {
node Seal { kind = NATURE; discrete = TRUE; states = (Good, Worn); parents = (); probs = (0.8, 0.2);
  visual V1 { center = (100, 50); }; };
node Leak { kind = NATURE; discrete = TRUE; states = (No, Yes); parents = (Seal);
  probs = ((0.95, 0.05), (0.4, 0.6)); visual V1 { center = (100, 150); }; };
};`,
  'PumpD.xdsl': `<?xml version="1.0" encoding="UTF-8"?>
<smile version="1.0" id="Pump"><nodes>
<cpt id="Seal"><state id="Good"/><state id="Worn"/><probabilities>0.8 0.2</probabilities></cpt>
<cpt id="Leak"><state id="No"/><state id="Yes"/><parents>Seal</parents>
<probabilities>0.95 0.05 0.4 0.6</probabilities></cpt></nodes></smile>`,
};

test.each(Object.entries(PUMP))('%s opens and calculates', async (name, contents) => {
  await openForeign(name, contents);
  await calculate(application);
  await card(application, 'Seal').getByText('20.0%').waitFor();
  // A leak has the probability 0.8 * 0.05 + 0.2 * 0.6 = 0.04 + 0.12 = 0.16. A reader that mixed up
  // the rows and columns of the table would arrive at 0.8 * 0.4 + 0.2 * 0.6 = 0.44 instead.
  await card(application, 'Leak').getByText('16.0%').waitFor();
});

test('a thousand nodes open without delay, and their cards leave room for one another', async () => {
  const states = Array.from({ length: 9 }, (_, i) => `s${i}`);
  // One state gets 0.6 and the other eight 0.05 each, which sums to 1 as a probability row must.
  const row = (likely: number) => states.map((_, i) => (i === likely ? 0.6 : 0.05)).join(', ');
  const nodes = Array.from({ length: 1000 }, (_, i) => {
    // Gives each node up to three children: `n1` to `n3` hang on `n0`, `n4` on `n1`, and `n999` on
    // `n332`. For `i` 0 the result is -1, which goes unused because the root takes the other
    // branch below.
    const parent = Math.floor((i - 1) / 3);
    // State `k` of the parent makes state `k` of the child the likely one; the root has a single
    // row without conditions.
    const table = i ? states.map((state, k) => `(${state}) ${row(k)};`).join(' ') : `table ${row(0)};`;
    // The blocks are joined in reverse order below, so a node's parent is declared after the node
    // itself.
    return `variable n${i} { type discrete [ 9 ] { ${states.join(', ')} }; }
probability ( n${i}${i ? ` | n${parent}` : ''} ) { ${table} }`;
  });
  // The leaves stand closest; the list of nodes begins with them.
  await openForeign('Large.bif', `network Large { }\n${nodes.reverse().join('\n')}`);
  await calculate(application);
  const { page } = application;
  await page.getByRole('treeitem', { name: 'n999', exact: true }).click();
  // `s8` is the last of the nine states, so the card is filled before anything is measured.
  await card(application, 'n999').getByText('s8').waitFor();
  const cards = await page.locator('.react-flow__node').evaluateAll((elements) =>
    elements.map((element) => {
      const { x, y, width, height } = element.getBoundingClientRect();
      return { x, y, width, height };
    }),
  );
  // Without several cards on the page the empty list expected below would prove nothing.
  expect(cards.length).toBeGreaterThan(2);
  // Compares each pair once, through `k > i`, and only cards of one column, whose left edges
  // differ by less than a pixel. Two of them overlap when each begins above the other's lower
  // edge: with heights of 100, tops at 0 and 90 overlap, while tops at 0 and 100 merely touch and
  // pass.
  const overlapping = cards.filter((one, i) =>
    cards.some(
      (other, k) =>
        k > i &&
        Math.abs(one.x - other.x) < 1 &&
        one.y < other.y + other.height &&
        other.y < one.y + one.height,
    ),
  );
  expect(overlapping).toEqual([]);
});
