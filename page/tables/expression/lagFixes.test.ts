/*
 * Checks which link changes `lagFixes` proposes for the expression of node `y` in a dynamic
 * network of two nodes. A row gives the expression, the links that already lead to `y`, and the
 * fixes expected in order. The field `add` is not compared; its effect shows in the wording.
 */
import { expect, test } from 'vitest';
import type { Network, Node, ParentLink } from '../../../common/document/documentTypes';
import { lagFixes } from './lagFixes';

const node = (id: string, name: string): Node => ({
  id,
  name,
  configuration: { type: 'ContinuousInterval' },
});
/**
 * Rows leave out the child, which is `y` throughout. A link without a lag counts as step 0, which
 * is why `x + Previous( x )` ends with lags 0 and 1.
 */
const network = (...links: Omit<ParentLink, 'child'>[]): Network => ({
  id: 'net',
  name: 'net',
  kind: 'dynamic',
  nodes: [node('x', 'Level'), node('y', 'Flow')],
  links: links.map((link) => ({ ...link, child: 'y' })),
});

test.each<
  [string, Omit<ParentLink, 'child'>[], [kind: string, parent: string, lags: number[], text: string][]]
>([
  [
    'Previous(x, 3)',
    [{ parent: 'x', lag: 1 }],
    [['lags', 'x', [1, 3], 'Make the link from Level also read t−3 (for Previous(x, 3))']],
  ],
  [
    'x + Previous( x )',
    [{ parent: 'x' }],
    [['lags', 'x', [0, 1], 'Make the link from Level also read t−1 (for Previous(x))']],
  ],
  [
    'x * 2',
    [{ parent: 'x', lag: 1 }],
    [['lags', 'x', [0, 1], 'Make the link from Level also read t (for x)']],
  ],
  ['x * 2', [], [['link', 'x', [0], 'Link Level → Flow (it is named here but is not a parent)']]],
  [
    'Previous(x, 1) + Previous(x, 3) + Previous(x, 2)',
    [],
    [
      [
        'link',
        'x',
        [1, 2, 3],
        'Link Level → Flow at t−1…t−3 (for Previous(x), Previous(x, 2), Previous(x, 3))',
      ],
    ],
  ],
  ['y + Previous(y)', [], [['link', 'y', [1], 'Link Flow → Flow at t−1 (for Previous(y))']]],
  ['Indicator(z, "x") + x(1) + "Previous(x)"', [], []],
])('%s', (expression, links, fixes) => {
  const found = lagFixes(network(...links), 'y', expression);
  expect(found.map(({ kind, parent, lags, text }) => [kind, parent, lags, text])).toEqual(fixes);
});
