/*
 * Renders the matrix to static markup and checks, through the opacities of its rectangles, that
 * probability lying in ties gives neither side a colour.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { ProbabilityGreaterMatrix } from './ProbabilityGreaterMatrix';

test('two that are mostly equal lean to neither side', () => {
  const parameters = ['a', 'b'].map((node) => ({ node, label: node }));
  const shades = (pEqual: number) => {
    const difference = { mean: 0, lo: 0, hi: 0 };
    const pair = { ...{ a: 'a', b: 'b', labelA: 'a', labelB: 'b' }, pGreater: 0.02, pEqual, difference };
    const drawn = renderToStaticMarkup(
      <ProbabilityGreaterMatrix parameters={parameters} pairs={[pair]} levelLabel="95%" />,
    );
    // A width of 64 is the smallest column, 66, less its gap of 2. It picks out the cells and
    // skips the legend's swatches, which are 22 wide.
    return [...drawn.matchAll(/<rect width="64"[^>]*fill-opacity="([\d.]+)"/g)].map(([, each]) =>
      Number(each),
    );
  };
  // The diagonal, a grey and a coloured shade for each pair.
  expect(shades(0.96)).toEqual([0.06, 0.12, 0, 0.12, 0, 0.06].map((each) => expect.closeTo(each, 2)));
  // Index 2 is the coloured layer of the first pair. Without ties the leaning is 0.02, so its
  // weight is 2 × 0.48 = 0.96 and its opacity 0.34 × 0.96 ≈ 0.33.
  expect(shades(0)[2]).toBeCloseTo(0.33, 2);
});
