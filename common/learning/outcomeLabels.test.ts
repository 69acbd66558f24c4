/*
 * Checks which of an outcome's two labels counts as its yes and whether earlier states settle
 * that, with 'dead' and 'alive' as the shared record.
 */
import { expect, test } from 'vitest';
import { isYesKnown, yesOf } from './outcomeLabels';

const before = { dead: 'False', alive: 'True' } as const;

test('a label that was the yes stays it, whatever rows come first and whatever the other is called', () => {
  expect(yesOf(['alive', 'dead'], before)).toBe('alive');
  expect(yesOf(['dead', 'alive'], before)).toBe('alive');
  // 'living' has no state, but 'dead' is the known False, so the one label without a state becomes
  // the yes.
  expect(yesOf(['living', 'dead'], before)).toBe('living');
});

test.each([
  [['dead', 'alive'], before, true],
  [['dead', 'unknown'], before, false],
  [['unknown', 'alive'], before, false],
  [['dead'], before, true],
  [['tot', 'lebend'], before, false],
  [['0', '1'], before, true],
  [['no', 'yes'], undefined, false],
  [['1', '2'], undefined, false],
])('the yes among %j after %j is known: %j', (labels, states, isKnown) => {
  expect(isYesKnown(labels, states)).toBe(isKnown);
});
