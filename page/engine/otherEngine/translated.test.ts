/*
 * Checks how replies from other engines are turned into a reason and words for the user, first by
 * calling `translated` directly, then through a route against a stubbed engine.
 */
import { expect, test, vi } from 'vitest';
import { answeringEngine } from '../client/testing/realEngine';
import { buildConstructSubgraph } from '../routes/constructRoutes';
import { translated } from './translated';

// The fourth text also contains "inconsistent": the first matching pattern gives the reason, so
// the network-join pattern has to stay ahead of the general one.
test.each([
  [{ reason: 'out_of_memory', messages: ['Not calculated.'] }, 'out_of_memory'],
  [{ messages: ['The last calculation of this case did not include “Dam”.'] }, 'networks_not_calculated'],
  [{ messages: ['Recalculate with TPX first.'] }, 'not_calculated'],
  [
    { message: 'TPX network-join validation failed: the observations are inconsistent' },
    'networks_do_not_join',
  ],
  [{ message: 'The observations are mutually inconsistent' }, 'inconsistent_findings'],
])('the reason of %j is %s', (answer, reason) =>
  expect(translated(answer)).toMatchObject({ ...answer, reason }),
);

// Only a dotted class name at the very start is cut off, so a bare `RuntimeException:` or an
// `Error:` further on stays.
test.each([
  ['engine.core.TableException: Bad table', 'Bad table'],
  ['RuntimeException: x', 'RuntimeException: x'],
  ['The value 3.5: Error: none', 'The value 3.5: Error: none'],
  ['Needs the per-particle samples', 'Needs the particle-engine results'],
])('the engine says "%s"', (message, shown) =>
  expect(translated({ message, messages: [message] })).toMatchObject({ message: shown, messages: [shown] }),
);

test('an error without any words is told as a failure of what was asked', async () => {
  answeringEngine({ 'constructs/build': () => ({ status: 'error', messages: [null] }) });
  const built = buildConstructSubgraph({ construct: 'glm', spec: {} } as never);
  // The null message becomes an empty string, so the sentence must come from elsewhere.
  await expect(built).rejects.toThrow(/^[A-Z].* \(200\)$/);
  vi.unstubAllGlobals();
});
