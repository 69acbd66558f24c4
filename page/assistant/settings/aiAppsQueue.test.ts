/*
 * Checks the order of sending, the held-back host value and the taking back of a failed change,
 * with a host whose answers the test gives by hand.
 */
import { expect, test, vi } from 'vitest';
import { createQueue } from './aiAppsQueue';

test('changes show at once and reach the host one after another; its own answer shows when all are through', async () => {
  let shown: string | undefined;
  const queue = createQueue<string>((update) => {
    shown = update(shown);
  });
  // Each send leaves its resolve and reject here, so the length tells how many changes have
  // reached the host: one while A is open, although B is already shown.
  const sent: { answer(value: string): void; refuse(error: Error): void }[] = [];
  const onFailure = vi.fn();
  const append = (letter: string) =>
    queue.change({
      apply: (text) => text + letter,
      send: () => new Promise((answer, refuse) => sent.push({ answer, refuse })),
      onFailure,
    });

  queue.setHostValue('host');
  append('A');
  append('B');
  expect(shown).toBe('hostAB');
  await expect.poll(() => sent).toHaveLength(1);
  // Another program changed the list meanwhile.
  queue.setHostValue('other');
  expect(shown).toBe('hostAB');
  sent[0].refuse(new Error('The router is missing.'));
  await expect.poll(() => sent).toHaveLength(2);
  expect(onFailure).toHaveBeenCalledExactlyOnceWith('The router is missing.');
  expect(shown).toBe('hostAB');
  sent[1].answer('other, B');
  await expect.poll(() => shown).toBe('other, B');

  append('C');
  await expect.poll(() => sent).toHaveLength(3);
  sent[2].refuse(new Error('No.'));
  // C was shown as `other, BC` and is taken back to the host's last answer.
  await expect.poll(() => shown).toBe('other, B');
});
