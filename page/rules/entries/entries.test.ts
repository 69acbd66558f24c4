/*
 * Checks how ranges for typed values are read, derived, compared and put into words, mostly on
 * small nodes built by two helpers. Nodes with states or stored bounds exercise the value checks,
 * and nodes with an expression exercise the ranges that follow from a distribution. The last tests
 * join both: a calculation notes its ranges, and findings that a node cannot have are listed case
 * by case.
 */
import { expect, test } from 'vitest';
import type { Model, Network, Node, NodeType } from '../../../common/document/documentTypes';
import { updateCurrentBounds } from './currentBounds';
import { blockedEntryMessages, checkEntryValue, entryCheckMessage } from './entryChecks';
import { entryHintText, typedRange } from './entryText';
import {
  boundsInCases,
  expectedRange,
  modelValueBounds,
  nodeValueBounds,
  structuralEntryBounds,
} from './valueBounds';

function numeric(states: string[], members: Partial<Node> = {}, type: NodeType = 'ContinuousInterval'): Node {
  return { id: 'x', name: 'X', configuration: { type, states }, ...members };
}

/**
 * The node is simulated, so its range comes from the expression and not from states. `members`
 * goes into the configuration here, not into the node itself.
 */
function expressed(expression: string, id = 'x', members = {}): Node {
  const table = { type: 'Expression' as const, expressions: [expression] };
  const configuration = { type: 'ContinuousInterval' as const, simulated: true, table, ...members };
  return { id, name: id.toUpperCase(), configuration };
}

// A hyphen needs spaces around it to part two ends, as it may also be a minus sign, so "6-5" is no
// range. Ends come back in ascending order, and an infinite one is left out.
test.each([
  ['≥5', { min: 5 }],
  ['>= 5', { min: 5 }],
  ['< -2', { max: -2 }],
  ['10..5', { min: 5, max: 10 }],
  ['1.5 .. 2.5', { min: 1.5, max: 2.5 }],
  ['40 - 60', { min: 40, max: 60 }],
  ['-5 - -1', { min: -5, max: -1 }],
  ['60 - ∞', { min: 60 }],
  ['-∞ - ∞', undefined],
  ['5', undefined],
  ['6-5', undefined],
  // More or less than a whole number is another one.
  ['> 3', { min: 4 }, 'IntegerInterval'],
  ['<3', { max: 2 }, 'IntegerInterval'],
  ['> 2.5', { min: 3 }, 'IntegerInterval'],
  ['≤3', { max: 3 }, 'IntegerInterval'],
] as const)('reads the range in "%s"', (text, range, type: NodeType = 'ContinuousInterval') => {
  expect(typedRange(text, numeric([], {}, type))).toEqual(range);
});

const tens = numeric(['0 - 10', '10 - 20']);
/**
 * The shares add up to 0.05, 0.5 and 0.95 at 10, 20 and 40, which are therefore the quantiles
 * used. Values pass up to 40 + 2 × 20 = 80 and down to 10 - 2 × 10 = -10.
 */
const reference = [
  { label: '0 - 10', value: 0.05 },
  { label: '10 - 20', value: 0.45 },
  { label: '20 - 40', value: 0.45 },
  { label: '40 - 100', value: 0.05 },
];

test.each([
  ['outside the states', tens, 25, undefined, 'block'],
  ['at the last boundary', tens, 20, undefined, undefined],
  ['of a whole number', numeric(['0 - 4', '5 - 9'], {}, 'IntegerInterval'), 10.5, undefined, 'block'],
  ['beyond open ends', numeric(['-Infinity - 0', '0 - Infinity']), 1e9, undefined, undefined],
  ['near the reference', numeric([]), 80, reference, undefined],
  ['far from the reference', numeric([]), 80.1, reference, 'warn'],
  ['far below it', numeric([]), -10.1, reference, 'warn'],
  ['near the last range', numeric([], { currentBounds: { min: 0, max: 10 } }), 20, undefined, undefined],
  ['far from the last range', numeric([], { currentBounds: { min: 0, max: 10 } }), 21, undefined, 'warn'],
  [
    'outside bounds by hand',
    numeric([], { entryBounds: { min: 0, max: null, source: 'manual' } }),
    -1,
    undefined,
    'block',
  ],
] as const)('a value %s', (_, node, value, values, level) => {
  expect(checkEntryValue(value, node, undefined, values)?.level).toBe(level);
  // Switching validation off silences the warnings alone; a blocked value stays blocked.
  const quiet = checkEntryValue(value, node, { enabled: false }, values)?.level;
  expect(quiet).toBe(level === 'block' ? 'block' : undefined);
});

test('messages and hints', () => {
  const context = { value: 1_234_567.8, nodeName: 'X', caseId: 'c', networkName: 'N' };
  const messageOf = (node: Node, values?: typeof reference) =>
    entryCheckMessage(checkEntryValue(context.value, node, null, values, 'base')!, context);
  expect(messageOf(tens)).toBe('N · case c · X = 1234570 is outside the fixed range 0 – 20.');
  expect(messageOf(numeric([]), reference)).toMatch(
    /the reference case \(base\) expects: about 20, 90% between 10 and 40\. Check/,
  );
  // Entry bounds without the manual source only warn, where those set by hand block.
  expect(messageOf(numeric([], { entryBounds: { min: 0, max: 10 } }))).toMatch(
    /the inferred range 0 – 10\. C/,
  );
  expect(entryHintText(tens, reference, 'dd')).toBe(
    'Must be 0 to 20; expected about 20 (90% between 10 and 40, in the reference case)',
  );
  const seen = numeric([], { currentBounds: { min: 1, max: 2 } });
  expect(entryHintText(seen, null, 'particle')).toBe('Typically 1 to 2');
});

test('an expected end close to the fixed one is taken for it', () => {
  const range = (min: number, max: number) =>
    expectedRange(numeric(['0 - 100'], { currentBounds: { min, max } }));
  // On a range of 100, an end that is 1 away from the fixed one is moved onto it, and an end that
  // is 2 away stays.
  expect([range(0.5, 99.2), range(2, 99)]).toEqual([
    { min: 0, max: 100 },
    { min: 2, max: 100 },
  ]);
});

test.each([
  ['Beta(2, 3)', 0, 1],
  ['Beta(2, 3, -1, 4)', -1, 4],
  ['Gamma(1, 2)', 0, null],
  ['Sensitivity(153, 160)', 0, 1],
  ['Specificity(369, 371)', 0, 1],
  ['Pareto(5, 3)', 5, null],
  ['Pareto(a, 3)', 0, null],
  ['Hypergeometric(a, 8, 5)', 0, 5],
  ['GEV(0, 1, 0.5)', -2, null],
  ['GEV(0, 1, -0.5)', null, 2],
  ['GeneralisedPareto(1, 2, -0.5)', 1, 5],
  ['Arithmetic(a + 2*b)', -2, 7],
  ['Arithmetic(a * unknown)', null, null],
  ['CompoundSum(a, 3)', 0, null],
  ['Uniform(low, 5)', 2, 5],
])('%s lies from %s to %s', (expression, min, max) => {
  const node = expressed(expression, 'x', { variables: [{ name: 'low', value: 2 }] });
  // The ranges of the parents carry through: a from 0 to 1 and b from -1 to 3 put a + 2*b between
  // 0 - 2 and 1 + 6. A name that belongs to no node or constant leaves both ends open.
  const network = { nodes: [node, expressed('Uniform(0, 1)', 'a'), expressed('Uniform(-1, 3)', 'b')] };
  expect(nodeValueBounds(node, network as Network)).toEqual({ min, max });
});

test('an input takes the range of its source, also in a circle', () => {
  const input = expressed('Normal(0, 1)', 'x', { input: true });
  const networks = ['a', 'b'].map((id): Network => ({ id, name: id, links: [], nodes: [input] }));
  networks[1] = { ...networks[1], nodes: [expressed('Uniform(3, 4)')] };
  const link = (from: string, to: string) => ({
    sourceNetwork: from,
    sourceNode: 'x',
    targetNetwork: to,
    targetNode: 'x',
  });
  const model: Model = { networks, links: [link('b', 'a')], dataSets: [] };
  expect(modelValueBounds(model, input)).toEqual({ min: 3, max: 4 });
  // Each node is now the input of the other, so no source has a range to give; the search must
  // still end, with both ends open.
  const circle = { ...model, networks: [networks[0], { ...networks[1], nodes: [{ ...input }] }] };
  circle.links = [link('b', 'a'), link('a', 'b')];
  expect(modelValueBounds(circle, input)).toEqual({ min: null, max: null });
  // These cases give a fixed range only where both ends are known: `a` cannot be resolved without
  // a network, and Pareto has no upper end.
  expect(structuralEntryBounds(expressed('Uniform(a, 4)'))).toBeNull();
  expect(structuralEntryBounds(expressed('Pareto(5, 3)'))).toBeNull();
  expect(structuralEntryBounds(expressed('Beta(2, 3)'))).toEqual({ min: 0, max: 1 });
  // With several expressions the range has to hold them all: 0 to 3 and 2 to 9 give 0 to 9.
  const partitioned = expressed('Uniform(0, 3)');
  partitioned.configuration.table!.expressions!.push('TNormal(5, 1, 2, 9)');
  expect(structuralEntryBounds(partitioned)).toEqual({ min: 0, max: 9 });
});

test('each calculation notes the ranges of what it found, not of what was observed', () => {
  const result = (node: string, label: string) => ({
    network: 'n',
    node,
    resultValues: [{ label, value: 1 }],
  });
  // This finding keeps `b` from taking a range from its result, and as 99 lies outside Uniform(0,
  // 1) it is also the one blocked entry.
  const finding = { network: 'n', node: 'b', entries: [{ value: 99 }] };
  const nodes = [expressed('Normal(0, 1)', 'a'), expressed('Uniform(0, 1)', 'b')];
  const model: Model = {
    networks: [{ id: 'n', name: 'N', links: [], nodes }],
    dataSets: [
      { id: 'c', observations: [finding], results: [result('a', '-1.23456789 - 2'), result('b', '0 - 1')] },
    ],
  };
  const noted = updateCurrentBounds(model, 'c');
  expect(noted.networks[0].nodes.map(({ currentBounds }) => currentBounds)).toEqual([
    { min: -1.23457, max: 2 },
    undefined,
  ]);
  expect(updateCurrentBounds(noted, 'c')).toBe(noted);
  expect(blockedEntryMessages(noted)).toEqual(['N · case c · B = 99 is outside the fixed range 0 – 1.']);
});

test("a case's value for a constant moves the fixed range, and states left from before say nothing", () => {
  const capacity = expressed('Uniform(0, top)', 'x', {
    variables: [{ name: 'top', value: 10 }],
    states: ['0 - 1', '1 - 2'],
  });
  const network: Network = { id: 'n', name: 'N', links: [], nodes: [capacity] };
  const observed = { network: 'n', node: 'x', entries: [{ value: 30 }] };
  // This case sets the constant to 50, so 30 passes here, while the other case keeps the node's
  // own 10 and blocks it. The leftover states end at 2, which would show in the message if they
  // counted.
  const wide = { network: 'n', node: 'x', constantName: 'top', entries: [{ value: 50 }] };
  const dataSets = [
    { id: 'usual', observations: [observed], results: [] },
    { id: 'wide', observations: [observed, wide], results: [] },
  ];
  expect(blockedEntryMessages({ networks: [network], dataSets })).toEqual([
    'N · case usual · X = 30 is outside the fixed range 0 – 10.',
  ]);
  // The range has to cover both cases: 0 to 10 and 0 to 50 give 0 to 50.
  expect(boundsInCases(network, capacity, dataSets)).toEqual({ min: 0, max: 50 });
});
