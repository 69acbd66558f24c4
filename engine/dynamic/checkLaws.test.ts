/*
 * Checks that impossible numbers in a law are refused by name and that everything still open
 * passes. An empty problem means no refusal, which holds for the unfinished formula too.
 */
import { expect, test } from 'vitest';
import { checkLaws } from './checkLaws';

test.each([
  ['Normal(Previous(level), -1)', 'Normal: the variance must be above 0.'],
  ['Gamma(k, 0)', 'Gamma: both parameters must be above 0.'],
  ['Normal(level, spread^2)', ''],
  ['Normal(level, 1 - t)', ''],
  ['Uniform(10000000, top)', ''],
  ['Triangle(5, mode, 6)', ''],
  ['Binomial(n, 0.2)', ''],
  ['Normal(level,', ''],
])('%s: %s', (expression, problem) => {
  const check = () => checkLaws([{ id: 'y', role: 'dynamic', expression }]);
  if (problem) expect(check).toThrow(`The node “y” cannot be calculated: ${problem}`);
  else expect(check).not.toThrow();
});
