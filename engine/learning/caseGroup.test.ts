/*
 * Checks which states and shares a new case gets from a choice by default, by label or by several
 * shares, including groups that have left the data. Each row holds a title, the groups present,
 * the choice, the shares expected and the labels lost.
 */
import { expect, test } from 'vitest';
import { caseGroup } from './caseGroup';

const SHARES = { shares: [0.8, 0.1, 0.1, 0], labels: ['North', 'South', 'West', 'a new region'] };

test.each<[string, string, Parameters<typeof caseGroup>[2], object, string[]]>([
  ['nothing chosen', 'North South', {}, { 'a new region': 1 }, []],
  ['other rows come first', 'South North', { label: 'North' }, { North: 1 }, []],
  ['shares in another order', 'West North South East', SHARES, { West: 0.1, North: 0.8, South: 0.1 }, []],
  ['shares of an older file', 'North South', { shares: [0.3, 0.7, 0] }, { North: 0.3, South: 0.7 }, []],
  ['the chosen one has gone', 'North Sud', { label: 'South' }, { South: 1 }, ['South']],
  ['one of several has gone', 'North West', SHARES, { North: 0.8, West: 0.1, South: 0.1 }, ['South']],
])('the region of a new case: %s', (_, regions, choice, chosen, gone) => {
  const { states, shares, gone: lost } = caseGroup(regions.split(' '), 'a new region', choice);
  const all = states.map((state, i) => [state, shares[i]]);
  // Shares of zero are dropped first, so a row names only groups with weight.
  expect(Object.fromEntries(all.filter(([, share]) => share))).toEqual(chosen);
  expect(lost).toEqual(gone);
  // Holds even when a lost group is added, as that goes before it.
  expect(states.at(-1)).toBe('a new region');
});
