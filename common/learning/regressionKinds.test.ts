/*
 * Checks how a regression's link, label and outcome states turn into text, and that each design's
 * example data holds the columns its factors name.
 */
import { expect, test } from 'vitest';
import { parseDelimitedText } from '../files/delimitedText';
import { EXPERIMENT_DESIGNS } from './experimentDesigns';
import { outcomeStatesText, regressionLabel, regressionLink } from './regressionKinds';

// The spec's own link wins, then a described one if it is recognised after lower-casing, so 'Log'
// counts; 'cloglog' is not recognised, and poisson falls back to its log.
test.each([
  [{ family: 'binomial', link: 'probit' }, { link: 'Logit' }, 'probit'],
  [{ family: 'gaussian' }, { link: 'Log' }, 'log'],
  [{ family: 'poisson' }, { link: 'cloglog' }, 'log'],
  [{ family: 'bernoulli' }, undefined, 'logit'],
  [{ family: 'ordinal' }, {}, 'probit'],
  [{}, undefined, 'probit'],
])('the link of %j, described as %j, is %s', (spec, description, link) => {
  expect(regressionLink(spec, description)).toBe(link);
});

test('only a yes/no logistic regression becomes a probit regression', () => {
  expect(regressionLabel('Logistic regression', 'binomial', 'probit')).toBe('Probit regression');
  expect(regressionLabel('Logistic regression', 'binomial', 'logit')).toBe('Logistic regression');
  expect(regressionLabel('Poisson regression', 'bernoulli', 'probit')).toBe('Poisson regression');
});

test('the outcome that is True comes first', () => {
  expect(outcomeStatesText({ no: 'False', yes: 'True' })).toBe('yes = True, no = False');
  expect(outcomeStatesText({})).toBeNull();
});

test('every factor of a design is made of columns of its example', () => {
  for (const { example, factors } of EXPERIMENT_DESIGNS) {
    const { columns, rows } = parseDelimitedText(example)!;
    // An interaction has no column under its own name, so the factors it crosses are looked up
    // instead.
    const used = factors.flatMap(({ name, interaction, nestedIn, slopes }) => [
      ...(interaction ?? [name]),
      ...(nestedIn ? [nestedIn] : []),
      ...(slopes ?? []),
    ]);
    expect(columns).toEqual(expect.arrayContaining(used));
    // regressionRows drops a row with a blank in a column it reads, so a gap would shrink the
    // example.
    expect(rows.every((row) => row.every((cell) => cell !== ''))).toBe(true);
  }
});
