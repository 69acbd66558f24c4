/*
 * Solves a small model in which seven yes/no risks feed one summed loss, and checks that the
 * answer keeps to sums these risks can make.
 */
import { expect, test } from 'vitest';
import { solveSmall } from './testing/smallModels';

test('a sum over many yes/no risks never lies where no risk can put it', async () => {
  const losses = [100, 210, 330, 450, 570, 690, 810];
  const risks = losses.map((_, i) => `r${i}`);
  const grid = [[0.9], [0.1]];
  const { results } = await solveSmall({
    nodes: {
      ...Object.fromEntries(risks.map((id) => [id, { type: 'Labelled', states: ['No', 'Yes'], grid }])),
      loss: losses.map((loss, i) => `${loss}*Indicator(r${i},"Yes")`).join(' + '),
    },
    links: risks.map((id) => `${id} loss`).join(', '),
  });
  const { summaryStatistics: figures, resultValues } = results.get('loss')!;
  // No loss has probability 0.9^7, about 0.478; 100 alone adds 0.1 * 0.9^6, about 0.053, which
  // passes one half. The mean is 0.1 * 3160.
  expect(figures).toMatchObject({ lowerPercentile: 0, median: 100, mean: expect.closeTo(316) });
  expect(resultValues!.find(({ label }) => label === '0')!.value).toBeCloseTo(0.9 ** 7);
  expect(Math.min(...resultValues!.map(({ label }) => Number.parseFloat(label)))).toBe(0);
});
