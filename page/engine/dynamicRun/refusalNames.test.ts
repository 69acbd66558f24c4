/*
 * Checks that a refusal reaches the caller as an error with node names in place of ids, whether
 * the request fails or resolves to an error.
 */
import { expect, test } from 'vitest';
import type { Network } from '../../../common/document/documentTypes';
import { answerWithNames } from './refusalNames';

const network: Network = {
  id: 'river',
  name: 'River',
  nodes: [{ id: 'n1', name: 'Water level', configuration: { type: 'Boolean' } }],
  links: [],
};

test('a refusal names the nodes, however it comes; a cancelled request stays one', async () => {
  // The second “n1” is a value that was typed in, so it stays although it matches an id.
  const refusal = 'Row 2 of the time table: “n1” takes a number, not “n1”.';
  const named = 'Row 2 of the time table: “Water level” takes a number, not “n1”.';
  await expect(answerWithNames(network, Promise.reject(new Error(refusal)))).rejects.toThrow(named);
  await expect(answerWithNames(network, Promise.resolve({ error: refusal }))).rejects.toThrow(named);
  const cancelled = new DOMException('Cancelled', 'AbortError');
  // The very same object has to come back, so that callers still recognise the cancellation.
  await expect(answerWithNames(network, Promise.reject(cancelled))).rejects.toBe(cancelled);
});
