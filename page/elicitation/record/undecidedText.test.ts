/*
 * Checks the sentence about two factors that were never asked about together, for a yes/no node, a
 * node with three states and a numeric node.
 */
import { expect, test } from 'vitest';
import { elicitedFamily, labelled, nodeOfType, yesNo } from '../testing/elicitedFamily';
import { undecidedText } from './undecidedText';

const shares = (...probabilities: number[]) => ({ probabilities });

// For damage the shares change by −0.2, −0.1 and +0.3, so the sentence speaks of heavy. The
// numeric row shows rounding to three digits, 41.26 to 41.3.
test.each([
  [yesNo('slip'), shares(0.44, 0.56), shares(0.31, 0.69), '56 in 100', '69'],
  [
    labelled('damage', 'none', 'light', 'heavy'),
    shares(0.5, 0.3, 0.2),
    shares(0.3, 0.2, 0.5),
    '20 in 100 for heavy',
    '50',
  ],
  [
    nodeOfType('delay', { type: 'ContinuousInterval' }),
    { typical: 30 },
    { typical: 41.26 },
    'typically 30',
    '41.3',
  ],
])('says what two factors do together to %o', (node, fitted, possible, has, might) => {
  const { network, record } = elicitedFamily(node, [yesNo('worn'), labelled('season', 'dry', 'wet')]);
  // The value True is left unsaid, while wet is named after its factor.
  const config = { worn: 'True', season: 'wet' };
  expect(undecidedText(network, node, record, { config, undecided: { fitted, possible } })).toBe(
    `WORN and SEASON wet together were not asked about. The table has ${has}; the answers would allow ${might} as well.`,
  );
});
