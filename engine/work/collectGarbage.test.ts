import { expect, test } from 'vitest';
import { collectGarbage } from './collectGarbage';

test('what nothing refers to any more is gone at once', async () => {
  const kept = new Array(1000).fill(0);
  const references = [new WeakRef(kept), new WeakRef(new Array(1000).fill(0))];
  // The runtime holds what a reference was made for until the present turn ends.
  await new Promise((resolve) => setTimeout(resolve));
  collectGarbage();
  expect(references.map((each) => each.deref())).toEqual([kept, undefined]);
});
