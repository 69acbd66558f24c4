/*
 * Runs the expression checks against one small invented network and compares what they report.
 * Nearly all tests go through a helper that turns each finding into its code and the piece of the
 * expression it marks, so a wrong position fails as surely as a wrong code. A case changes the
 * shared context by spreading its own fields over it, which leaves the original untouched for the
 * next one. The remaining tests read the messages themselves, or look at the replacement of node
 * names by ids.
 */
import { expect, test } from 'vitest';
import type { NodeType } from '../../../common/document/documentTypes';
import { checkExpression, idsForNames } from './expressionChecks';
import type { ExpressionCheckContext } from './expressionDiagnostic';

/**
 * Each entry gives the type first and the states after it. Two Boolean nodes are needed: flag
 * keeps the names False and True, while light has labels of its own, which Indicator does not
 * match. The odd labels of colour and shape hold quotes, a bracket and a number with two points,
 * which would trip a check that looked inside quoted text.
 */
const NODES: Record<string, [NodeType, ...string[]]> = {
  x: ['ContinuousInterval'],
  far: ['ContinuousInterval'],
  flag: ['Boolean', 'False', 'True'],
  light: ['Boolean', 'Off', 'On'],
  colour: ['Labelled', 'red', 'so-called "blue" :)'],
  shape: ['Labelled', 'round', 'v 1.2.3'],
  level: ['Ranked', 'Low', 'High'],
  size: ['DiscreteReal', '1', '2.5'],
  count: ['IntegerInterval', '0 - 1', '2 - 3'],
};

/**
 * Every node but far is a parent, so far is known to the network and yet not linked, while a name
 * like lost is not known at all. The two cases have different codes. A law absent from the allowed
 * tokens, such as Poisson, passes or fails by mathAllowed.
 */
const context: ExpressionCheckContext = {
  allowedTokens: new Set([
    'Arithmetic',
    'Comparative',
    'Normal',
    'Beta',
    'Triangle',
    'Probit',
    'CompoundSum',
  ]),
  allTokens: new Set(['CompoundSum']),
  parentIds: new Set(Object.keys(NODES).filter((id) => id !== 'far')),
  partitionParentIds: new Set(),
  numericPartitionParentIds: new Set(),
  nodeIds: new Set(Object.keys(NODES)),
  constantNames: new Set(['k']),
  mathAllowed: true,
  dd: false,
  stateLabels: ['Good', 'Bad (worse)'],
  checkQuotedStates: true,
  nodeStates: new Map(Object.entries(NODES).map(([id, [type, ...states]]) => [id, { type, states }])),
};

/**
 * Rows that spread this in say that the checked node itself has labelled states; in the others its
 * type stays unset.
 */
const LABELLED = { stateType: 'Labelled' } as const;

/** "code: the text it is about" */
const found = (expression: string, more: Partial<ExpressionCheckContext> = {}) =>
  checkExpression(expression, { ...context, ...more }).map(
    ({ code, from, to }) => `${code.slice('expr.'.length)}: ${expression.slice(from, to)}`,
  );

// A row holds the expression, the one expected finding and changes to the context. No finding
// means that the expression must pass. Some marks are shorter than the fault: "no-state: a" covers
// just the first letter of and(…), and the blank after "empty-arg:" is the space between two
// commas. Neighbouring rows often show both sides of a rule: valueAtRisk(x, 95) is refused while
// percentile(x, 95) passes, and 3% is refused while x % 7 is a remainder.
test.each([
  ['Arithmetic(x + (k)', 'unbalanced: )'],
  [')(', 'unbalanced: )'],
  ['Arithmetic(1.2.3 + x)', 'malformed-number: 1.2.3'],
  ['Comparative(x > 2)', 'comparative-boolean: >'],
  ['Arithmetic(2 * Sensitivity(10, 20))', 'dist-nested: Sensitivity'],
  ['Normal(Beta(2, 3), 1)', 'dist-nested: Beta'],
  ['Arithmetic(0.5x + k)', 'unreadable: x'],
  ['Arithmetic(x + PV(100, 0.05))', 'unreadable: PV'],
  ['Arithmetic(3,5 * x)', 'unreadable: ,'],
  ['Arithmetic(Arithmetic(x) + 1)', 'dist-nested: Arithmetic'],
  ['Arithmetic(valueAtRisk(x, 95))', 'unreadable: valueAtRisk'],
  ['Arithmetic(valueAtRisk(x, 0.95) + percentile(x, 95))'],
  ['Comparative(noisyor(flag, 0.8, light, 35, 0.05))', 'unreadable: noisyor'],
  ['Comparative(noisyand(flag, 0.8, light, k, 0.05))'],
  ['Comparative(and(flag, light))', 'no-state: a', LABELLED],
  ['Comparative(if(x > 1, "Good", noisyor(flag, 0.8, 0.1)))', 'no-state: n', LABELLED],
  ['Comparative(if(x > 1, "Good", x))', 'no-state: x', LABELLED],
  ['Comparative(colour)', 'no-state: colour', LABELLED],
  ['Comparative(colour)', undefined, { ...LABELLED, stateLabels: ['so-called "blue" :)', 'red', 'green'] }],
  ['Comparative(if(flag, "Good", k))', undefined, LABELLED],
  ['Comparative(DecisionUniform())', undefined, LABELLED],
  ['Probit(x, 1, 1.3, 0)', 'unreadable: Probit'],
  ['Probit(x, 1, -1, 0)'],
  ['Uniform(5, 2 / 2)', 'unreadable: Uniform'],
  ['Uniform(5, x)'],
  ['Sensitivity(10, 20)'],
  ['Poisson(3)', undefined, { mathAllowed: true }],
  ['Poisson(3)', 'fn-not-allowed: Poisson', { mathAllowed: false }],
  ['Poisson(3)', undefined, { mathAllowed: false, allowedTokens: new Set<string>() }],
  ['foo(x)', 'unknown-fn: foo'],
  ['Arithmetic(far + 2e5)', 'unlinked-parent: far'],
  ['CompoundSum(far, x)'],
  ['CompoundSum(lost, x)', 'dangling-parent: lost'],
  ['if(1 < x < 5, 1, 0)', 'comparison-chain: <'],
  ['if((1 < x) < max(x, 5) && 1 < x, 1, 0)'],
  ['100 * 3% + x', 'percent-sign: %'],
  ['x % 7 + 17 % -3'],
  ['max(0, CompoundSum(far, x) - 20)', 'dist-nested: CompoundSum'],
  ['CompoundSum(far, x) * 1.05', 'dist-nested: CompoundSum'],
  ['CompoundSum(far, x)', 'drawn-function: CompoundSum', { dd: true }],
  ['Arithmetic(lost + k + pi)', 'dangling-parent: lost'],
  ['Arithmetic(x + level)', 'partition-parent: x', { partitionParentIds: new Set(['x']) }],
  ['Arithmetic(Indicator(light, "On"))', 'indicator-boolean-alias: "On"'],
  ['Arithmetic(Indicator(light, "True") + Indicator(size, "1.0") + Indicator(level, 0.5))'],
  ['Arithmetic(Indicator(colour, "reed"))', 'indicator-state: "reed"'],
  ['Arithmetic(Indicator(level, 1.5))', 'indicator-numeric-value: 1.5'],
  ['Comparative(if(noisyor(flag, 0.3), "Good", "Bad (worse)"))', 'noisy-wrapped: noisyor'],
  ['Arithmetic(colour * 2)', 'discrete-parent-arithmetic: colour'],
  ['Comparative(if(x > 2, "Good", "Fine"))', 'unknown-state: "Fine"'],
  ['Comparative(if(pstate(colour, "Red") > 0.5, "Good", "Fine"))', 'unknown-state: "Fine"'],
  ['Arithmetic(pstate(colour, "reed"))', 'indicator-state: "reed"'],
  ['Comparative(if(colour < "red", "Good", "Good"))', 'compare-ordered-label: colour < "red"'],
  ['Comparative(if("red" == colour, "Good", "Good"))', 'compare-literal-first: "red" == colour'],
  ['Comparative(if(flag == true, "Good", "Good"))'],
  ['Comparative(if(colour == shape, "Good", "Good"))', 'compare-two-nodes: colour == shape'],
  ['Comparative(if(flag > 0.5, "Good", "Good"))', 'compare-state: flag'],
  ['Comparative(if(-1 == colour, "Good", "Good"))', 'compare-state: colour'],
  ['Comparative(if(and(flag, shape), "Good", "Good"))', 'compare-state: shape'],
  ['Comparative(if(level == "Low", "Good", "Good"))', 'discrete-compare: level == "Low"'],
  ['Comparative(if(count == "0 - 1", "Good", "Good"))', 'discrete-compare: count == "0 - 1"'],
  ['Comparative(if(colour == "round", "Good", "Good"))', 'compare-state: colour == "round"'],
  ['Triangle(0, 5, 10)', 'triangle: Triangle(0, 5, 10)'],
  ['Arithmetic(max(x, , 2))', 'empty-arg:  '],
  ['Arithmetic(mean("x"))', 'marginal-needs-node: "x"'],
  // Labels may hold quotes, brackets and numbers of any kind.
  [String.raw`Comparative(if(colour == "so-called \"blue\" :)", "Good", "Bad (worse)"))`],
  ['Comparative(if(shape == "v 1.2.3" && x == k, "Good", "Bad (worse)"))'],
] as [string, string?, Partial<ExpressionCheckContext>?][])('%s', (expression, problem, more) => {
  // Quoted texts are held against the node's own states only in rows that begin with Comparative.
  // The row's changes are spread last, so they can override this too.
  const inState = { checkQuotedStates: expression.startsWith('Comparative'), ...more };
  // The whole list is compared, so a second finding about the same mistake fails the row as well.
  expect(found(expression, inState)).toEqual(problem ? [problem] : []);
});

test('the reader is told what to write instead', () => {
  // Neither label says which one means true, so the second is taken: Flooded is what the node
  // becomes when x > 2 holds.
  const [condition] = checkExpression('Comparative(x > 2)', { ...context, stateLabels: ['Dry', 'Flooded'] });
  expect(condition.message).toContain('Comparative(if(x > 2, "Flooded", "Dry")).');
  const [truth] = checkExpression('Comparative(x > 2)', { ...context, stateLabels: ['False', 'True'] });
  expect(truth.message).toContain('Comparative(if(x > 2, "True", "False")).');
  const [label] = checkExpression('Arithmetic(Indicator(colour, "reed"))', context);
  expect(label.message).toContain('did you mean "red"?');
  // Two slips are mended in one suggestion: the single "=" becomes "==" and True gets its quotes.
  const [unquoted] = checkExpression('if(flag = True, 1, 2)', context);
  expect(unquoted.message).toContain('flag == "True".');
  // The order is Left, Right, Middle, so 10 is a Middle outside 0 to 5, and swapping the last two
  // gives the proposed Triangle(0, 10, 5). Only the severity and the message are compared here;
  // the code and the position belong to the table above.
  const [triangle] = checkExpression('Triangle(0, 5, 10)', { ...context, dd: true });
  expect(triangle).toMatchObject({
    severity: 'warning',
    message:
      'Triangle(0, 5, 10): the Middle 10 is outside [Left 0, Right 5]. The order is Triangle(Left, Right, Middle); did you mean Triangle(0, 10, 5)? Dynamic discretisation will run it with a warning: correct the parameters.',
  });
});

// The advice is fed back into the check. The two ids cover both ways of writing it: a Boolean node
// with labels of its own, which needs the underlying name, and a Labelled node, which takes its
// first state.
test.each(['light', 'colour'])('what is advised for arithmetic with states can be written: %s', (id) => {
  const [{ message }] = checkExpression(`Arithmetic(${id} * 2)`, context);
  // The match stops at the first closing bracket followed by "for". If the wording changes, there
  // is no match and the test fails at this line.
  const advised = /Use (Indicator\(.*?\)) for/.exec(message)![1];
  expect(found(`Arithmetic(${advised} * 2)`)).toEqual([]);
});

// Longer names must win, or "Site works" would turn into "x works". Case does not matter, as
// "site" becomes x too, but part of a word is no match, so Sites stays. A name followed by its own
// bracket, as in Site(2), is read as a call, and quoted text is left alone.
test.each([
  ['Arithmetic(Site works + site)', 'Arithmetic(far + x)'],
  ['Arithmetic(Cost (EUR) * 2)', 'Arithmetic(flag * 2)'],
  ['CompoundSum(Site works, Site)', 'CompoundSum(far, x)'],
  // What has a meaning of its own, or is no name at all, stays.
  ['Arithmetic(size + k + max(k, 1) + Sites)', 'Arithmetic(size + k + max(k, 1) + Sites)'],
  ['Arithmetic(Site(2) + Indicator(colour, "Site"))', 'Arithmetic(Site(2) + Indicator(colour, "Site"))'],
])('names of nodes become their ids: %s', (typed, stored) => {
  // The last three names are also an id, a constant and a function. They are mapped to x, so
  // replacing one by mistake would show in the result.
  const names = { Site: 'x', 'Site works': 'far', 'Cost (EUR)': 'flag', size: 'x', k: 'x', max: 'x' };
  expect(idsForNames(typed, { ...context, idsByName: new Map(Object.entries(names)) })).toBe(stored);
});

test('a dynamic node reads the steps that its links give it', () => {
  // The list holds the steps at which x is linked, 0 being the same step. The first map has an
  // entry only if some step is not 0, and keeps the largest: [0] leaves it empty, and [0, 1, 3]
  // gives 3.
  const lagged = (lags: number[]) => ({
    dynamic: {
      lagged: new Map(lags.some(Boolean) ? [['x', Math.max(...lags)]] : []),
      lags: new Map([['x', lags]]),
    },
  });
  // Linked only one step back, x has no value in the present step, so the plain name is refused.
  // Previous(x, 2) fails next because 2 is not in the list.
  expect(found('Arithmetic(x)', lagged([1]))).toEqual(['lagged-plain: x']);
  expect(found('Arithmetic(Previous(x, 2))', lagged([1]))).toEqual(['previous-lag: Previous(x, 2)']);
  expect(found('Arithmetic(Previous(x))', lagged([0]))).toEqual(['previous-not-lagged: Previous(x)']);
  // Each reading has its own step here: plain x uses 0, Previous(x) uses 1 and Previous( x, 3 )
  // uses 3. The blanks inside the brackets do no harm.
  expect(found('Arithmetic(x + Previous(x) + Previous( x, 3 ) + t * dt)', lagged([0, 1, 3]))).toEqual([]);
  // In the first step there is nothing earlier to read, so Previous is refused even though the
  // link of one step exists. The plain x, refused above with the same link, is accepted here.
  const first = { dynamic: { ...lagged([1]).dynamic, isFirstStep: true } };
  expect(found('Arithmetic(x + t + Previous(x))', first)).toEqual(['previous-first-step: Previous']);
});
