/*
 * Checks that a given reason wins and that sentences are matched otherwise.
 */
import { expect, test } from 'vitest';
import { failureReason } from './failureReason';

// The network-join message also contains “inconsistent”, so its pattern has to be tried before the
// general one. A sentence that fits no pattern gives undefined.
test.each([
  [{ reason: 'out_of_memory', messages: ['Not calculated.'] }, 'out_of_memory'],
  [{ messages: ['The last calculation of this case did not include “Dam”.'] }, 'networks_not_calculated'],
  [{ messages: ['Recalculate with TPX first.'] }, 'not_calculated'],
  [
    { message: 'TPX network-join validation failed: the observations are inconsistent' },
    'networks_do_not_join',
  ],
  [{ message: 'The observations are mutually inconsistent' }, 'inconsistent_findings'],
  [{ messages: ['Choose two nodes.'] }, undefined],
])('the reason of %j is %s', (answer, reason) => expect(failureReason(answer)).toBe(reason));
