/*
 * Checks how a column gets its origin, how a split table falls into blocks, which answers count
 * once a part is fixed, and what the panel writes from all this. The cases share small families of
 * nodes in which the first parent is the outermost.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { answeredGridWithFallback, answersByColumn } from '../record/answeredColumns';
import { askedReference } from '../record/elicitationParts';
import { answered, elicitedFamily, labelled, yesNo } from '../testing/elicitedFamily';
import { ElicitedTablePanel } from './ElicitedTablePanel';
import { columnProvenance, fillFixedParts, partitionColumnLayout } from './elicitedColumns';

// The tolerance is 0.005: 0.504 is off by 0.004 and still given, 0.506 is off by 0.006. NaN fails
// every comparison, so a column not yet fitted keeps the kind of its answer.
test.each([
  [0.504, 'given'],
  [0.506, 'adjusted'],
  [NaN, 'given'],
])('a column answered with 0.5 that holds %s is %s', (cell, provenance) => {
  expect(columnProvenance([[cell], [1 - cell]], 0, new Map([[0, [0.5, 0.5]]]))).toBe(provenance);
});

const season = labelled('season', 'dry', 'wet');
const guard = yesNo('guard');

test('a table in parts is laid out in blocks when its split factors stand first', () => {
  const parts = { wet: { fixed: { state: 'Some' } } };
  const split = { partitionBy: ['season'], parts };
  const { network, node, record } = elicitedFamily(
    labelled('damage', 'None', 'Some'),
    [season, guard],
    split,
  );
  const layout = partitionColumnLayout(network, node, record);
  expect(layout).toEqual({ size: 2, labels: ['SEASON dry', 'SEASON wet'], fixed: [false, true] });
  // Guard has two states, so each season spans two columns. Wet is part 1 and takes columns 2 and
  // 3, where only the row of "Some" becomes 1.
  const open = [new Array(4).fill(0.5), new Array(4).fill(0.5)];
  expect(fillFixedParts(network, node, record, open, layout)).toEqual([
    [0.5, 0.5, 0, 0],
    [0.5, 0.5, 1, 1],
  ]);
  // With guard first, the first parent is no longer the split factor, and there are no blocks to
  // lay out.
  const other = elicitedFamily(node, [guard, season], split);
  expect(partitionColumnLayout(other.network, node, other.record)).toBeUndefined();
});

test('what was answered before a part was fixed counts nowhere, and drawing starts where there are questions', () => {
  const { network, node, record } = elicitedFamily(labelled('damage', 'None', 'Some'), [season, guard]);
  // The usual case fills column 0. Changing season to wet skips the two dry columns and fills
  // column 2.
  const both = answered(answered(record, {}, 0.7, 0.3), { season: 'wet' }, 0.4, 0.6);
  const split = { ...both, partitionBy: ['season'], parts: { dry: { fixed: { state: 'None' } } } };
  expect([...answersByColumn(network, node, both).keys()]).toEqual([0, 2]);
  expect([...answersByColumn(network, node, split)]).toEqual([[2, [0.4, 0.6]]]);
  expect(askedReference(network, split)).toEqual({ season: 'wet', guard: 'False' });
});

test('the panel counts the columns that are neither answered nor fitted, and draws only those in view', () => {
  // Ten parents with two states make 1024 columns, and the one answer leaves 1023 open.
  const parents = Array.from({ length: 10 }, (_, i) => yesNo(`p${i}`));
  const { network, node, record } = elicitedFamily(yesNo('x'), parents);
  const full = answered(record, {}, 0.7, 0.3);
  const html = renderToStaticMarkup(
    <ElicitedTablePanel
      network={network}
      node={node}
      record={full}
      probabilities={answeredGridWithFallback(network, node, full, undefined)!}
      initialView="numbers"
    />,
  );
  expect(html).toContain('1023 of the 1024 columns are not fitted yet');
  expect(html).toContain('0.7000');
  expect(html.match(/role="gridcell"/g)!.length).toBeLessThan(100);
});
