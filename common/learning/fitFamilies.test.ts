/*
 * Checks the support rules with hand-picked values at and beyond their edges, then runs each
 * family's example data through the same check, so the family list and the profiles can't drift
 * apart.
 */
import { expect, test } from 'vitest';
import { FIT_FAMILIES, valuesFitSupport } from './fitFamilies';
import { FIT_FAMILY_PROFILES } from './fitFamilyProfiles';

test.each([
  ['beta', [0.2, 0.9], [0, 1]],
  ['gamma', [0.1], [0, -1]],
  ['geometric', [1, 7], [0, 1.5]],
  ['poisson', [0, 3], [2.5, -1]],
  ['unheard-of', [-5, 0.5], [Number.NaN, Number.POSITIVE_INFINITY]],
])('%s takes only the values of its support', (family, fitting, others) => {
  expect(valuesFitSupport(family, fitting)).toBe(true);
  // One bad value joins the good ones at a time, so each must cause the refusal by itself.
  for (const value of others) expect(valuesFitSupport(family, [...fitting, value])).toBe(false);
  expect(valuesFitSupport(family, [])).toBe(true);
});

test('every family can fit its own example', () => {
  for (const { value } of FIT_FAMILIES) {
    const values = FIT_FAMILY_PROFILES[value].example.flatMap((group) => group.values);
    // Name and count sit beside the result so that a failure shows which family broke.
    expect([value, values.length, valuesFitSupport(value, values)]).toEqual([
      value,
      value === 'normalmix' ? 40 : 24,
      true,
    ]);
  }
});
