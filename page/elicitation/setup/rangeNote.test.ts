/*
 * Checks when a factor gets a note about where its values lie. Each case builds a one-parent
 * family, lays changes over the factor and looks for a piece of the note, or for no note at all.
 */
import { expect, test } from 'vitest';
import type { Model, NodeConfiguration } from '../../../common/document/documentTypes';
import { elicitedFamily, nodeOfType, yesNo } from '../testing/elicitedFamily';
import { rangeNote } from './RangeNote';

/**
 * The second argument of Normal is a variance: 10000 gives a deviation of 100, and the expected
 * 472 to 728 is the middle 80%, 600 ± 1.28 × 100. For Uniform(0, 40) that is 4 to 36.
 */
const law = (text: string) => ({ type: 'Expression' as const, expressions: [text] });

test.each<[string, Partial<NodeConfiguration>, object, string | undefined]>([
  [
    'beyond',
    { table: law('Normal(600, 10000)') },
    {},
    'between 472 and 728, and is asked about from 0 to 100',
  ],
  ['beyond the values asked at', { table: law('Normal(50, 100)') }, { values: [49, 51] }, 'from 49 to 51'],
  [
    'covered by a range that was typed',
    { table: law('Normal(600, 10000)') },
    { range: [100, 9000] },
    undefined,
  ],
  ['far from an end that nobody named', { table: law('Uniform(0, 40)') }, {}, 'between 4 and 36'],
  ['in states of its own', { simulated: false, states: ['0 - 50', '50 - 900'] }, {}, undefined],
  ['unknown', { table: law('Normal(mu, 4)') }, {}, undefined],
])('a factor’s values are told where they are %s', (_, configuration, changes, told) => {
  const parent = nodeOfType('load', { type: 'ContinuousInterval', simulated: true, ...configuration });
  const { network, record } = elicitedFamily(yesNo('fault'), [parent]);
  const model = { id: 'm', networks: [network], dataSets: [] } as unknown as Model;
  const [factor] = record.parents;
  // The changes come last, so a typed range or list of values replaces what the factor got from
  // its node.
  const note = rangeNote(model, network, { ...factor, ...changes } as Parameters<typeof rangeNote>[2]);
  if (told) expect(note).toContain(told);
  else expect(note).toBeUndefined();
});
