/*
 * Checks how an elicitation record is derived from a node and its parents, and how it holds up
 * when those parents change. Small builders make nodes and a one-child network,
 * `defaultElicitation` makes the record from them, and the functions under test then take that
 * record further. Several checks compare by identity, because an unchanged record or factor has to
 * come back as the same object. The node `grade` is shared between tests, while each test builds
 * its own networks around it.
 */
import { expect, test } from 'vitest';
import type { Network, Node, NodeConfiguration } from '../../../common/document/documentTypes';
import type { ElicitationAnswer } from '../../../common/document/tableTypes';
import {
  alignElicitationParents,
  continuousFactorRange,
  defaultElicitation,
  elicitationBlocker,
  factorsNoAnswerMentions,
  fillFactorInAnswers,
  toRankedLogit,
} from './elicitationRecord';
import { elicitationKind } from './elicitationTypes';
import { partitionFactors, withEveryCase, withPartitionBy } from './partitionFactors';

const node = (id: string, configuration: NodeConfiguration): Node => ({ id, name: id, configuration });
/**
 * The states read No and Yes, but records name them False and True, which is why the expected
 * values below do so too.
 */
const yesNo = (id: string) => node(id, { type: 'Boolean', states: ['No', 'Yes'] });
const level = (id: string, states: string[]) => node(id, { type: 'ContinuousInterval', states });
const grade = node('grade', { type: 'Ranked', states: ['Low', 'High'] });

/** The child with these parents, in this order. */
const family = (child: Node, ...parents: Node[]): Network => ({
  id: 'net',
  name: 'Net',
  nodes: [child, ...parents],
  links: parents.map(({ id }) => ({ parent: id, child: child.id })),
});

test('two states make a yes/no question, but not of a grade', () => {
  expect(elicitationKind(grade)).toBe('ranked');
  expect(elicitationKind(node('l', { type: 'Labelled', states: ['a', 'b'] }))).toBe('binary');
  expect(elicitationKind(node('l', { type: 'Labelled', states: ['a', 'b', 'c'] }))).toBe('discrete');
});

// Infinite ends don't count: the first case keeps 0 to 10, with 5 in the middle. With a single
// finite bound, as in the second, the range expected is 0 to 100. From 1 to 1000 the usual value
// is 30, close to the geometric mean of about 31.6 and far from the midpoint of 500.5. From 2 to 9
// it is 6, the midpoint of 5.5 rounded.
test.each([
  [['-Infinity - 0', '0 - 10', '10 - Infinity'], [0, 10], 5],
  [['-Infinity - 3', '3 - Infinity'], [0, 100], 50],
  [['1 - 1000'], [1, 1000], 30],
  [['2 - 9'], [2, 9], 6],
  // A round number outside the range would be no usual value.
  [['12 - 14'], [12, 14], 13],
])('the usual value of a factor with the states %o', (states, range, reference) => {
  const parent = level('p', states);
  expect(continuousFactorRange(parent)).toEqual(range);
  expect(defaultElicitation(family(grade, parent), grade).parents).toEqual([
    { id: 'p', kind: 'continuous', reference, range, shape: 'auto' },
  ]);
});

test('a partitioned table gives the first partitions, unless no other factor is left', () => {
  const partitions = ['a', 'b', 'c'];
  const child = node('child', {
    type: 'Labelled',
    states: ['x'],
    table: { type: 'Partitioned', partitions },
  });
  const [a, b, c] = partitions.map(yesNo);
  // The first two partitions split the table, and c remains as the factor to ask about.
  expect(defaultElicitation(family(child, a, b, c), child)).toMatchObject({
    partitionBy: ['a', 'b'],
    parents: [{ reference: 'False' }, {}, {}],
  });
  // Here a and b would use up both parents, so the record must not have the key at all.
  expect(defaultElicitation(family(child, a, b), child)).not.toHaveProperty('partitionBy');
});

test('a record follows its parents, and an answer waits for one that was not at its usual value', () => {
  const [a, b, c] = ['a', 'b', 'c'].map(yesNo);
  const answer: ElicitationAnswer = { id: 'a1', role: 'baseline', config: { a: 'False', b: 'False' } };
  const other: ElicitationAnswer = { id: 'a2', role: 'effect', config: { a: 'False', b: 'True' } };
  const record = {
    ...defaultElicitation(family(grade, a, b), grade),
    interactions: [['a', 'b']] as [string, string][],
    constraints: [{ parent: 'a', direction: 'increasing' as const }],
    answers: [answer, other],
  };
  // Nothing has changed, so the very same object is expected, not an equal copy.
  expect(alignElicitationParents(family(grade, a, b), grade, record)).toBe(record);
  // Here b goes, c arrives and the order changes. Answer a1 had b at its usual False and stays; a2
  // had it at True and is set aside as outdated. The interaction falls away with b, while the
  // constraint on a is kept.
  const aligned = alignElicitationParents(family(grade, c, a), grade, record);
  expect(aligned).toEqual({
    ...record,
    parents: [{ ...record.parents[0], id: 'c' }, record.parents[0]],
    interactions: [],
    answers: [answer],
    outdated: [other],
  });
  // Once b is back, the answer set aside returns to the others, and the outdated list disappears
  // instead of staying empty.
  const back = alignElicitationParents(family(grade, a, b), grade, aligned);
  expect(back.answers).toEqual([answer, other]);
  expect(back).not.toHaveProperty('outdated');
  // The answers were given before c was a parent, so none mentions it. Filling it in adds its
  // usual value, False, and leaves the old entry for b in place.
  expect(factorsNoAnswerMentions(aligned)).toEqual(['c']);
  expect(fillFactorInAnswers(aligned, 'c').answers[0].config).toEqual({ ...answer.config, c: 'False' });
});

// The last column is the start of the message that blocks a node, or undefined where elicitation
// is possible. The last two rows go together: a continuous parent blocks a ranked child but not a
// continuous one.
test.each<[string, NodeConfiguration, Node[], RegExp | undefined]>([
  ['an ordinary node', { type: 'Boolean' }, [yesNo('a')], undefined],
  ['an input', { type: 'Boolean', input: true }, [], /^An input node/],
  [
    'a regression',
    { type: 'ContinuousInterval', table: { expressions: ['Regression(d, 1)'] } },
    [],
    /^A generated regression/,
  ],
  [
    'a grade read from a number',
    { type: 'Ranked' },
    [yesNo('a'), level('speed', [])],
    /^speed is continuous/,
  ],
  ['a number read from a number', { type: 'ContinuousInterval' }, [level('speed', [])], undefined],
])('whether %s can be elicited', (_, configuration, parents, expected) => {
  const child = node('child', configuration);
  const blocker = elicitationBlocker(family(child, ...parents), child);
  if (expected) expect(blocker).toMatch(expected);
  else expect(blocker).toBeUndefined();
});

test('a learned node is known by its own network', () => {
  const network = family(grade);
  const nodeGroup = { id: 'g', network: 'net', label: 'G', members: ['grade'] };
  // The cast lets a construct with just these few fields pass the type check.
  const constructs = [{ id: 'c', kind: 'glm', group: 'g' } as never];
  const model = { networks: [network], dataSets: [], constructs, nodeGroups: [nodeGroup] };
  expect(elicitationBlocker(network, grade, model)).toMatch(/^Part of a learning construct/);
  // The group still lists `grade`, but in another network, so the member's id alone must not block
  // the node.
  const elsewhere = { ...model, nodeGroups: [{ ...nodeGroup, network: 'other' }] };
  expect(elicitationBlocker(network, grade, elsewhere)).toBeUndefined();
});

test('every case makes each factor a partition, until a factor has no list of values', () => {
  const [a, b] = ['a', 'b'].map(yesNo);
  const record = withPartitionBy(defaultElicitation(family(grade, a, b), grade), ['b']);
  const ids = (of: typeof record) => partitionFactors(of).map(({ id }) => id);
  // Asking for every case overrides the choice of b alone, and the next check expects that choice
  // to be removed from the record.
  expect([ids(record), ids(withEveryCase(record, true))]).toEqual([['b'], ['a', 'b']]);
  expect(withEveryCase(record, true)).not.toHaveProperty('partitionBy');
  // `speed` has no states to list, so there are no cases to go through and no factor becomes a
  // partition, not even a.
  const numeric = defaultElicitation(family(grade, a, level('speed', [])), grade);
  expect(ids(withEveryCase(numeric, true))).toEqual([]);
});

test('what was said of a part stays with it while the table is split by the same factors', () => {
  const [a, b, c] = ['a', 'b', 'c'].map(yesNo);
  const record = withPartitionBy(defaultElicitation(family(grade, a, b, c), grade), ['a', 'b']);
  const fixed = { fixed: { state: 'No' } };
  // A part's key joins the states in the order of the partitioning factors: 'False|True' is a at
  // False and b at True. Split by b and then a, the same part is 'True|False'. With c in place of
  // b the key would describe no such part, so the parts are dropped.
  const split = { ...record, parts: { 'False|True': fixed } };
  expect(withPartitionBy(split, ['b', 'a']).parts).toEqual({ 'True|False': fixed });
  expect(withPartitionBy(split, ['a', 'c'])).not.toHaveProperty('parts');
});

test('a grid of odds takes the grades of a factor in equal steps', () => {
  const child = node('child', { type: 'Ranked', states: ['Low', 'High'] });
  const network = family(child, grade, yesNo('a'));
  // Here `grade` is a parent. Being ranked, it is coded in equal steps, while the yes/no factor
  // gets a value for each state.
  expect(toRankedLogit(network, defaultElicitation(network, child))).toMatchObject({
    model: { link: 'logit' },
    parents: [{ coding: 'equalSteps' }, { coding: 'perState' }],
  });
});

test('a factor whose usual state is gone, or that became a number, gets another usual case', () => {
  const weather = node('weather', { type: 'Labelled', states: ['calm', 'storm', 'fog'] });
  const record = defaultElicitation(family(grade, weather), grade);
  const factorAfter = (configuration: NodeConfiguration) =>
    alignElicitationParents(family(grade, node('weather', configuration)), grade, record).parents[0];
  // Without calm, the first state left becomes the usual one. In the next check calm is still
  // there, so the factor stays the same object even though storm is gone and the order differs.
  expect(factorAfter({ type: 'Labelled', states: ['storm', 'fog'] })).toMatchObject({ reference: 'storm' });
  expect(factorAfter({ type: 'Labelled', states: ['fog', 'calm'] })).toBe(record.parents[0]);
  // The id is the same, but the type now makes it a number, so it gets a range in place of its old
  // states.
  expect(factorAfter({ type: 'ContinuousInterval', states: ['0 - 10'] })).toMatchObject({
    kind: 'continuous',
    range: [0, 10],
  });
});
