/*
 * Checks the gallery's pictures by rendering them to static markup, and checks the fitting helpers
 * behind some of them by numbers. The first test runs over NETWORK_KINDS, so a newly added kind
 * needs a picture to pass.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { NETWORK_KINDS } from '../networkKinds';
import { previewOf } from './galleryPreviews';
import { categoryChances, fitCategories, fitOneCovariate } from './oneCovariateFits';

const previewOfId = (id: string) => previewOf(NETWORK_KINDS.find((entry) => entry.id === id)!)!;

test.each(NETWORK_KINDS.map((entry) => [entry.id, entry] as const))('%s has a picture', (_, entry) => {
  const { caption, legend = [], marks } = previewOf(entry)!;
  const drawn = renderToStaticMarkup(marks);
  // A length floor catches marks that render almost nothing.
  expect(drawn.length).toBeGreaterThan(400);
  // A failed calculation or a missing field tends to surface as one of these words in the markup,
  // caption or legend.
  for (const text of [drawn, caption, ...legend.map(({ label }) => label)])
    expect(text).not.toMatch(/NaN|Infinity|undefined|null/);
});

test('the pictures tell the figures of their examples', () => {
  const captions = ['reliabilityGrowth', 'multivariateNormal', 'multiResponse', 'linear'].map(
    (id) => previewOfId(id).caption,
  );
  expect(captions).toEqual([
    expect.stringContaining('β = 0.48'),
    expect.stringContaining('maths against physics (correlation 0.74'),
    expect.stringContaining('correlation 0.58'),
    expect.stringContaining('score against hours, and the straight line it fits (with experience as well'),
  ]);
  expect(previewOfId('ordinalRegression').legend!.map(({ label }) => label)).toEqual([
    'low',
    'medium',
    'high',
  ]);
});

// A Poisson fit with an intercept reproduces the observed total: the counts 0, 2, 1, 4, 3, 9 sum
// to 19, and each expected count is its exposure times exp(a + b·x).
test('the fits explain as many events as there were', () => {
  const x = [1, 2, 3, 4, 5, 6];
  const [y, exposure] = [
    [0, 2, 1, 4, 3, 9],
    [1, 2, 1, 2, 1, 2],
  ];
  const { a, b } = fitOneCovariate('poisson', { x, y, exposure });
  const expected = x.map((value, row) => exposure[row] * Math.exp(a + b * value));
  expect(expected.reduce((sum, each) => sum + each)).toBeCloseTo(19, 6);
  // Three of the six rows are in category 1, so its fitted chances should sum to about 3; one
  // decimal place allows a difference below 0.05.
  const lines = fitCategories(x, [0, 0, 1, 0, 1, 1], 2);
  const [, chance] = x
    .map((value) => categoryChances(lines, value)[1])
    .reduce(([n, sum], each) => [n + 1, sum + each], [0, 0]);
  expect(chance).toBeCloseTo(3, 1);
});
