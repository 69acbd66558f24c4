/*
 * Checks how case findings become facts shared by several networks, how those facts survive
 * merging, splitting and re-reading, and what the engine is then asked. Small models come from one
 * builder that holds three fixed networks and varies only the findings. Facts flow from the case
 * through the merge and split helpers, or through the question and its engine form, and are mostly
 * compared by the nodes that hold them. The last test covers how figures are turned into text.
 */
import { describe, expect, test } from 'vitest';
import type { Model, Node, Observation } from '../../../common/document/documentTypes';
import { yesNoNode } from '../../model/store/testing/storeFixture';
import { type ComparisonFact, caseFacts, mergeFacts, splitFact } from './comparisonFacts';
import { bayesFactorText, ignoresAtUserProbability, plausibilityText } from './comparisonTexts';
import { factMap, factQuestion, factsWithoutRange } from './factQuestion';

/**
 * The optional last part is spread into the finding's single entry, so it can add a field such as
 * censoring beside the value.
 */
type Finding = [network: string, node: string, value: string | number, more?: object];

/**
 * It has no states, so a plain number observed on it gives a fact of kind "value", which needs a
 * range wherever a network ignores it.
 */
const numeric = (id: string, name: string): Node => ({
  id,
  name,
  configuration: { type: 'ContinuousInterval' },
});
/**
 * The node names are chosen to match in different ways. "Wet road" and "WET  ROAD" are equal once
 * case and spacing are levelled, while the two names about the car only share the words "car" and
 * "red".
 */
const modelWith = (...findings: Finding[]): Model => ({
  networks: [
    ['a', yesNoNode('car', 'The witness said the car was red'), yesNoNode('wet', 'Wet road')],
    ['b', yesNoNode('red', 'Red car'), yesNoNode('rain', 'WET  ROAD'), yesNoNode('guilty', 'Guilty')],
    ['c', numeric('speed', 'Speed'), yesNoNode('guilty', 'guilty'), yesNoNode('hurry', 'Speed was high')],
  ].map(([id, ...nodes]) => ({ id: id as string, name: `Net ${id}`, nodes: nodes as Node[], links: [] })),
  dataSets: [
    {
      id: 'Case',
      results: [],
      observations: findings.map(
        ([network, node, value, more]): Observation => ({ network, node, entries: [{ value, ...more }] }),
      ),
    },
  ],
});
/** "rain+wet": the nodes that hold each fact. */
const rows = (facts: readonly ComparisonFact[]) =>
  facts.map((fact) =>
    Object.values(fact.in)
      .map(({ node }) => node)
      .sort()
      .join('+'),
  );
/**
 * Order matters: a later test replaces index 2, the car finding. "Yes" and "yes" differ on
 * purpose, to show that values match regardless of case.
 */
const everywhere: Finding[] = [
  ['a', 'wet', 'Yes'],
  ['b', 'rain', 'yes'],
  ['a', 'car', 'Yes'],
  ['b', 'red', 'Yes'],
];

describe('the facts of a case', () => {
  test('are matched by name and value, then by wording', () => {
    const facts = caseFacts(modelWith(...everywhere), 'Case', ['a', 'b']);
    expect(rows(facts)).toEqual(['rain+wet', 'car+red']);
    // Only the pair joined by wording is marked as paired; the one with equal names is not.
    expect(facts.map(({ paired }) => !!paired)).toEqual([false, true]);
    // Matching ignores case, but the fact keeps the state as its own finding spells it.
    expect(facts[0].in.b).toEqual({ node: 'rain', state: 'yes' });
  });

  test('leave out what is uncertain, and what only sets a constant', () => {
    const model = modelWith(['a', 'wet', 'Yes'], ['a', 'car', 'Yes']);
    // A second entry makes the wet finding uncertain, and the constant name takes out the other
    // one, so no fact is left.
    model.dataSets[0].observations[0].entries.push({ value: 'No' });
    model.dataSets[0].observations[1].constantName = 'k';
    expect(caseFacts(model, 'Case', ['a'])).toEqual([]);
  });

  test('keep what the user has set when another network or finding comes', () => {
    const model = modelWith(...everywhere, ['c', 'speed', 90]);
    const ids = ['a', 'b'];
    // Node "red" leaves the fact it was paired into and becomes a third fact of its own.
    const split = splitFact(caseFacts(model, 'Case', ids), 'f2', 'b', model);
    expect(rows(split)).toEqual(['rain+wet', 'car', 'red']);
    const set = split.map((fact) => (fact.id === 'f2' ? { ...fact, ignored: { b: 0.1 } } : fact));
    const more = caseFacts(model, 'Case', [...ids, 'c'], set);
    // The known facts come back unchanged and in front, so the split pair is not joined again by
    // its wording and the 0.1 stays. The new speed finding is added behind them.
    expect(more.slice(0, 3)).toEqual(set);
    expect(more[3]).toMatchObject({ kind: 'value', value: 90, in: { c: { node: 'speed' } } });
    // With only network b asked, facts held by none of its nodes drop out: "car" and "speed" go,
    // "rain" and "red" stay.
    expect(rows(caseFacts(model, 'Case', ['b'], more))).toEqual(['rain', 'red']);

    // The known facts still say "Yes" for the car. The state must come from the case as it is now,
    // while the user's grouping is kept.
    const other = modelWith(...everywhere.with(2, ['a', 'car', 'No']));
    expect(caseFacts(other, 'Case', ids, set).find(({ in: { a } }) => a?.node === 'car')!.in.a.state).toBe(
      'No',
    );
  });

  test('a range and a state can be one fact, and two again', () => {
    const range = { censoring: { min: 80 } };
    const model = modelWith(['c', 'speed', '', range], ['b', 'red', 'Yes']);
    const facts = caseFacts(model, 'Case', ['b', 'c']);
    // The merged fact takes kind, bound and label from the range and still carries a count of
    // states from the other side.
    const [merged] = mergeFacts(facts, facts[1].id, facts[0].id);
    expect(merged).toMatchObject({ kind: 'range', min: 80, label: 'Speed at least 80', states: 2 });
    // Reading the case again with the merged fact as known must not pull it apart.
    expect(caseFacts(model, 'Case', ['b', 'c'], [merged])).toEqual([merged]);
    const [speed, red] = splitFact([merged], merged.id, 'b', model);
    expect([speed.kind, red.kind, red.label]).toEqual(['range', 'state', 'Red car']);
    // The half split off is described by its own finding, so the bound of 80 must not stay on it.
    expect(red).not.toHaveProperty('min');
  });
});

test('the engine is asked about the networks that are there, as the case is now', () => {
  const model = modelWith(...everywhere, ['c', 'speed', 90]);
  // One id has no network, one network has no prior, and the assertion names a node for b only, so
  // each fallback is used once.
  const settings = {
    mode: 'facts' as const,
    networkIds: ['b', 'gone', 'c'],
    priorsOn: true,
    priors: [{ network: 'b', value: 8 }],
    assertions: { b: { node: 'guilty', state: 'Yes' } },
  };
  const question = factQuestion(model, { settings, scope: { networkId: '*', dataSetId: 'Case' } });
  // Nobody can say how likely a number is without a range.
  expect(factsWithoutRange(question).map(({ label }) => label)).toEqual(['Speed']);
  // Both networks get an entry on every fact, including the network that observed it, to show that
  // the engine form drops the latter.
  const facts = question.facts.map((fact) => ({ ...fact, ignored: { b: { lo: 0, hi: 200 }, c: 0.2 } }));
  expect(factsWithoutRange({ ...question, facts })).toEqual([]);
  // The prior of b passes through as 8, not scaled to a sum of one. Network c has none and gets 1
  // / 2, as two networks are left.
  const map = factMap(model, { ...question, facts });
  expect(map.networks).toEqual([
    { id: 'b', label: 'Net b', prior: 8 },
    { id: 'c', label: 'Net c', prior: 0.5 },
  ]);
  // The rain and red facts are held in b and keep only c's figure; the speed fact is held in c and
  // keeps only b's range.
  expect(map.facts.map(({ ignored }) => ignored)).toEqual([
    { c: 0.2 },
    { c: 0.2 },
    { b: { lo: 0, hi: 200 } },
  ]);
  // No node was chosen, so b's comes from its assertion and c's from the node whose name is the
  // same apart from case.
  expect(question.average).toEqual({ b: 'guilty', c: 'guilty' });
});

test('figures of a comparison are read as what they are', () => {
  // The inputs are natural logs: −0.5 gives e^−0.5, about 0.607, and 20 gives about 4.9 × 10⁸,
  // shown as the nearest power of ten.
  expect([0, -0.5, Math.LN2, 20, null].map(bayesFactorText)).toEqual(['1', '0.607', '2', '10⁹', '—']);
  expect([Math.log(0.25), Math.log(1.02), -Infinity].map((log) => plausibilityText(log))).toEqual([
    '25%',
    '102%',
    '—',
  ]);
  expect(plausibilityText(Math.log(4), true)).toBe('4');
  const fact = (ignored: number): ComparisonFact => ({
    ...{ id: 'f1', label: '', kind: 'state', in: {} },
    ignored: { a: ignored },
  });
  // A figure of 0.5 on this fact doesn't count as the user's own probability, while 0.4 does.
  expect([0.5, 0.4].map((ignored) => ignoresAtUserProbability(fact(ignored), 'a'))).toEqual([false, true]);
});
