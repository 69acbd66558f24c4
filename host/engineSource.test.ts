/*
 * Checks, row by row, which source engineSourceFor picks for a branch and how it words the rule.
 */
import { expect, test } from 'vitest';
import { engineSourceFor } from './engineSource';

/**
 * The exact entry holds no valid source, so feature/engine-x falls through to the longest matching
 * prefix, feature/engine-*.
 */
const config = {
  branches: {
    main: 'tools',
    'feature/*': 'tools',
    'feature/engine-*': 'checkout',
    'feature/engine-x': 'typo',
  },
  default: 'checkout',
};

test.each([
  [config, 'main', 'tools', 'branch main'],
  [config, 'feature/a', 'tools', 'branch feature/a (feature/*)'],
  [config, 'feature/engine-x', 'checkout', 'branch feature/engine-x (feature/engine-*)'],
  [config, 'toString', 'checkout', 'branch toString (default)'],
  [config, null, 'checkout', 'no branch (default)'],
  [null, 'main', 'tools', 'branch main (default)'],
])('%o for branch %s: %s', (given, branch, source, rule) => {
  expect(engineSourceFor(given, branch)).toEqual({ source, rule });
});
