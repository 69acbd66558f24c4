/*
 * Checks the real catalogue, not made-up entries, together with the search and the notes built on
 * it. Adding, moving or renaming an entry therefore can break these expectations.
 */
import { expect, test } from 'vitest';
import { galleryNote } from './galleryNotes';
import { NETWORK_KIND_FAMILIES } from './networkKindFamilies';
import { kindFollowUps, networkKindsOfFamily, searchNetworkKinds } from './networkKindSearch';
import { NETWORK_KINDS } from './networkKinds';

test('every kind has an id and a label of its own, and a family that lists it', () => {
  expect(new Set(NETWORK_KINDS.map(({ id }) => id)).size).toBe(NETWORK_KINDS.length);
  expect(new Set(NETWORK_KINDS.map(({ label }) => label)).size).toBe(NETWORK_KINDS.length);
  const counts = NETWORK_KIND_FAMILIES.map(({ id }) => networkKindsOfFamily(id).length);
  // The numbers follow the order of the families: the third, 18, is for 'Fit a distribution'. They
  // change with each entry added.
  expect(counts).toEqual([4, 13, 18, 6, 24, 4]);
  // An entry with a misspelt family would be counted nowhere, and the sum would fall short.
  expect(counts.reduce((a, b) => a + b)).toBe(NETWORK_KINDS.length);
});

const found = (query: string) => searchNetworkKinds(query).map(({ id }) => id);

test('a kind is found by words from any of its texts, and by what can follow it', () => {
  expect(found(' ')).toHaveLength(NETWORK_KINDS.length);
  // The two words may come from different texts of the entry, and capitals do not matter.
  expect(found('Strength weibull')).toEqual(['fit-weibull']);
  expect(found('weibull').slice(0, 2)).toEqual(['lifetimes-weibull', 'fit-weibull']);
  expect(found('ar(p) autoregressive')).toContain('ts_ar');
  expect(found('Change in level')[0]).toBe('ts_changePoint');
  const plotted = NETWORK_KINDS.filter((entry) => kindFollowUps(entry).dataFit).map(({ id }) => id);
  // Equality also demands that no other entry mentions the word and that the catalogue's order is
  // kept.
  expect(found('outliers')).toEqual(plotted);
});

test('a kind has its own note, else that of its family', () => {
  // The id must exist: galleryNote takes its argument apart and would throw on undefined.
  const note = (id: string) => galleryNote(NETWORK_KINDS.find((entry) => entry.id === id)!);
  expect(note('ts_dampedTrend')?.gives).toMatch(/bend to level off/);
  // Both fall back to the family, so this is the very same object.
  expect(note('fit-weibull')).toBe(note('fit-normal'));
  // A starter belongs to Time series, which has no family note, and Networks has none either.
  expect([note('dbn_localLevel'), note('bayesian')]).toEqual([undefined, undefined]);
});
