/*
 * Follows a fit from the request built for the engine, through its errors and its timing, to
 * tables put together from parts that were fitted separately. Engine replies come from
 * `answeringEngine`, with a handler for each route, while `watchedFits` replaces the fit call
 * itself so that a test can settle each fit by hand. Fake timers run in each test, so waiting time
 * passes only when a test advances it. The request for the families outlives a single call, so the
 * order of the failing and the succeeding call matters in that test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ElicitationFitRequest } from '../../../common/routes/elicitationRouteTypes';
import { answeringEngine } from '../../engine/client/testing/realEngine';
import { answered, elicitedFamily, labelled, nodeOfType, yesNo } from '../testing/elicitedFamily';
import { familiesForChildKind, fetchElicitationFamilies, withFamily } from './distributionFamilies';
import { type AnswersFit, ElicitationUnavailableError, fitElicitation } from './elicitationClient';
import { fitRequest } from './fitRequest';
import { assemblePartitionedTable, canFitMainEffects, fittedGrid } from './fittedTable';
import { fitPartitioned, SHARED_EFFECTS_NEED_UPDATE } from './partitionedFit';
import { type ElicitationFitState, type FitFunction, startFit } from './useElicitationFit';

const slip = yesNo('slip');
/**
 * `dry` comes first and is the reference in the requests below; `ice` serves as the part with a
 * fixed outcome.
 */
const season = labelled('season', 'dry', 'wet', 'ice');
const speed = nodeOfType('speed', { type: 'ContinuousInterval', states: ['0 - 100'] });
/**
 * `members` is spread last, so a test can override the defaults. The cast allows a fit with only
 * the members that a test needs.
 */
const fitOf = (members: object = {}) =>
  ({ status: 'exact', expression: 'e', terms: [], answers: [], ...members }) as unknown as AnswersFit;

beforeEach(() => vi.useFakeTimers());
// Restores the clock and any stubbed globals, so that no test inherits them from the one before.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('the request holds the factors as they are and only answers that still fit', () => {
  const { network, node, record } = elicitedFamily(slip, [season, speed], { partitionBy: ['season'] });
  // `snow` is not a state of `season`, so the second answer has to be missing from the request.
  const some = answered(answered(record, {}, 0.9, 0.1), { season: 'snow' }, 0.5, 0.5);
  const withParts = { ...some, parts: { ice: { fixed: { state: 'Yes' } } } };
  // The empty `predictAt` adds no member. `speed` gets the middle of 0 to 100 as its reference,
  // and parts without settings of their own appear with shared effects.
  expect(fitRequest(network, node, withParts, { table: true, predictAt: [] })).toEqual({
    child: { id: 'slip', type: 'Boolean', states: ['No', 'Yes'] },
    model: { link: 'auto' },
    parents: [
      {
        id: 'season',
        name: 'SEASON',
        type: 'Labelled',
        states: ['dry', 'wet', 'ice'],
        reference: 'dry',
        coding: 'perState',
      },
      {
        id: 'speed',
        name: 'SPEED',
        type: 'ContinuousInterval',
        reference: 50,
        range: [0, 100],
        shape: 'auto',
      },
    ],
    interactions: [],
    constraints: [],
    answers: [some.answers[0]],
    table: true,
    partitionBy: ['season'],
    partitions: {
      dry: { effects: 'shared' },
      wet: { effects: 'shared' },
      ice: { effects: 'shared', fixed: { state: 'Yes' } },
    },
  });
  // A ranked child goes out as a labelled one and its `logit` link as `auto`. With `everyCase` the
  // request says so and has no partitions.
  const grade = elicitedFamily(nodeOfType('g', { type: 'Ranked', states: ['a', 'b'] }), [season], {
    model: { link: 'logit' },
    everyCase: true,
  });
  const request = fitRequest(grade.network, grade.node, grade.record);
  expect(request).toMatchObject({ child: { type: 'Labelled' }, model: { link: 'auto' }, everyCase: true });
  expect(request).not.toHaveProperty('partitions');
  // The last interval has no finite end, so the upper bound is expected at 10, the last finite
  // edge, and marked as not closed.
  const open = nodeOfType('cost', { type: 'ContinuousInterval', states: ['0 - 10', '10 - Infinity'] });
  const childOf = (node: typeof speed) => {
    const level = elicitedFamily(node, []);
    return fitRequest(level.network, level.node, level.record).child;
  };
  expect(childOf(speed)).toMatchObject({ bounds: [0, 100], closed: [true, true] });
  expect(childOf(open)).toMatchObject({ bounds: [0, 10], closed: [true, false] });
});

// Each row gives a name, the engine's answer, text that the error must contain, and whether it
// means that there is no fitter. A missing answer, or one that only names the service, does; a
// failure that the fitter reports is an ordinary error, with its messages on separate lines or
// else its code.
test.each<[string, object | undefined, string, boolean]>([
  ['lacks the route', undefined, 'This engine server has no elicitation fitter yet.', true],
  ['only says what it is', { status: 'ok', service: 'engine' }, 'no elicitation fitter yet', true],
  [
    'fails without a word',
    { status: 'failure', code: 500 },
    'The engine could not fit the answers (500).',
    false,
  ],
  ['says why it fails', { status: 'failure', messages: ['One.', 'Two.'] }, 'One.\nTwo.', false],
])('an engine that %s', async (_, answer, message, unavailable) => {
  answeringEngine(answer ? { 'elicitation/fit': () => answer } : {});
  // The error is caught as a value so that both its text and its class can be checked; a fit that
  // succeeded would fail the next line.
  const failure = await fitElicitation({} as ElicitationFitRequest).catch((error) => error);
  expect(failure.message).toContain(message);
  expect(failure instanceof ElicitationUnavailableError).toBe(unavailable);
});

/** The state that the page would show, with a fit that ends when the test says so. */
function watchedFits() {
  // Held in an object so that the test sees the state that later changes put there.
  const shown: { state: ElicitationFitState } = { state: { pending: false } };
  // Filled in the order in which fits really begin, so `ends[0]` is the first fit and not the
  // first call of `start`.
  const ends: { resolve: (fit: AnswersFit) => void; reject: (error: Error) => void; request: unknown }[] = [];
  const fit: FitFunction = (request) =>
    new Promise((resolve, reject) => ends.push({ resolve, reject, request }));
  const start = (id: string, members: Partial<ElicitationFitRequest> = {}) =>
    startFit(
      { answers: [{ id, config: {} }], ...members } as ElicitationFitRequest,
      (change) => {
        // A change is a function of the last state, as with a React state setter, so what it
        // leaves alone stays.
        shown.state = change(shown.state);
      },
      { fit },
    );
  return { shown, ends, start };
}

test('edits that follow one another are fitted once, and a late answer is not heard', async () => {
  answeringEngine({ 'elicitation/next': () => ({ status: 'success', next: { config: { a: 1 } } }) });
  const { shown, ends, start } = watchedFits();
  for (const id of ['a1', 'a2', 'a3']) {
    const stop = start(id);
    // Each edit is stopped after 100 ms, before its fit begins; 140 ms are enough for one to
    // begin.
    await vi.advanceTimersByTimeAsync(100);
    stop();
  }
  expect(ends).toHaveLength(0);
  const stop = start('a4');
  await vi.advanceTimersByTimeAsync(140);
  expect(ends).toMatchObject([{ request: { answers: [{ id: 'a4' }] } }]);
  // The fit of `a4` is already running when it is stopped, so its answer can still come in.
  stop();
  start('a5');
  await vi.advanceTimersByTimeAsync(140);
  // The newer fit ends first and the older one after it; without the stop, `old` would replace
  // `new`.
  ends[1].resolve(fitOf({ expression: 'new' }));
  ends[0].resolve(fitOf({ expression: 'old' }));
  // Advancing by nothing still lets the settled promises run their callbacks.
  await vi.advanceTimersByTimeAsync(0);
  expect(shown.state).toMatchObject({
    fit: { expression: 'new' },
    next: { config: { a: 1 } },
    pending: false,
  });
});

test('a slow fit is announced and still arrives; a failed one leaves the last', async () => {
  const { shown, ends, start } = watchedFits();
  start('a1');
  // 140 ms for the fit to begin and 30 s for it to count as slow. It is no longer pending then,
  // but it is not given up either.
  await vi.advanceTimersByTimeAsync(30_140);
  expect(shown.state).toMatchObject({
    pending: false,
    slow: expect.stringContaining('longer than 30 s; nothing'),
  });
  ends[0].resolve(fitOf());
  await vi.advanceTimersByTimeAsync(0);
  expect(shown.state).toMatchObject({ fit: { expression: 'e' } });
  expect(shown.state.slow).toBeUndefined();
  start('a2');
  await vi.advanceTimersByTimeAsync(140);
  ends[1].reject(new Error('Too few.'));
  await vi.advanceTimersByTimeAsync(0);
  // An ordinary error stands beside the last good fit, so the page doesn't lose its table.
  expect(shown.state).toMatchObject({ fit: { expression: 'e' }, error: 'Too few.', pending: false });
  start('a3');
  await vi.advanceTimersByTimeAsync(140);
  ends[2].reject(new ElicitationUnavailableError('No fitter.'));
  await vi.advanceTimersByTimeAsync(0);
  // Without a fitter the whole state is replaced: neither the earlier fit nor the error remains.
  expect(shown.state).toEqual({ pending: false, unavailable: 'No fitter.' });
});

test('without answers there is nothing to fit, unless parts always have one outcome', async () => {
  const { ends, start } = watchedFits();
  // The empty list overrides the answer that `start` puts in by default.
  start('', { answers: [] });
  await vi.advanceTimersByTimeAsync(140);
  expect(ends).toHaveLength(0);
  // A fixed outcome gives the fitter something to work with, so one fit begins without answers.
  start('', { answers: [], partitions: { a: { fixed: { state: 'x' } } } });
  await vi.advanceTimersByTimeAsync(140);
  expect(ends).toHaveLength(1);
});

test('the list of families is asked for until it comes', async () => {
  const families = [
    { family: 'Binomial', childKinds: ['trials'], extraQuestions: [{ key: 'n' }] },
    { family: 'Normal', childKinds: ['continuous'], extraQuestions: [] },
  ];
  // This failure has to come first: once a list has arrived, it is kept and no later call asks
  // again.
  answeringEngine({});
  expect(await fetchElicitationFamilies()).toBeUndefined();
  const requests = answeringEngine({ 'elicitation/families': () => ({ status: 'success', families }) });
  const list = await fetchElicitationFamilies();
  await fetchElicitationFamilies();
  // The second call shares the first one's promise, so only one request reaches the engine.
  expect(requests).toHaveLength(1);
  // An integer node is served by the kinds `integer` and `trials`, and here only Binomial has one
  // of these.
  expect(familiesForChildKind('integer', list).map(({ family }) => family)).toEqual(['Binomial']);
  const { record } = elicitedFamily(speed, [], { model: { link: 'auto', n: 5, nParent: 'p' } });
  // Binomial asks for `n` alone, so `nParent` goes; Normal asks for nothing extra and loses both.
  expect(withFamily(record, 'Binomial', list).model).toEqual({ link: 'auto', family: 'Binomial', n: 5 });
  expect(withFamily(record, 'Normal', list).model).toEqual({ link: 'auto', family: 'Normal' });
});

/** An engine that fits no parts itself; each part's table has its baseline in the first column. */
const plainFitter = (statuses: string[]) =>
  answeringEngine({
    'elicitation/fit': ({ partitionBy, answers }: ElicitationFitRequest) => {
      // Refusing a request for all parts together is what makes `fitPartitioned` turn to the
      // single parts.
      if (partitionBy) return { status: 'failure' };
      // The second share, that of "Yes", from the part's first answer.
      const first = answers[0].probabilities![1];
      const table = {
        probabilities: [
          [1 - first, 0],
          [first, 1],
        ],
        partial: false,
      };
      // Each part takes the next status, so the list must follow the order in which the parts are
      // fitted.
      return { status: 'success', fit: fitOf({ status: statuses.shift(), table, messages: ['Note.'] }) };
    },
  });

const signal = new AbortController().signal;

test('parts that the engine does not fit together are fitted one by one into one table', async () => {
  const { network, node, record } = elicitedFamily(slip, [yesNo('worn'), season], {
    partitionBy: ['season'],
    partEffects: 'separate',
    parts: { ice: { fixed: { state: 'Yes' } } },
  });
  const fitted = async (given: typeof record) => {
    // A new engine for each call, so both runs start with the full list of statuses.
    plainFitter(['exact', 'infeasible']);
    const request = fitRequest(network, node, given, { table: true });
    return fitPartitioned(network, node, given, request, signal);
  };
  const dry = answered(record, {}, 0.75, 0.25);
  const half = await fitted(dry);
  // `wet` has no answer yet: it is listed as missing and makes the whole underdetermined, though
  // `dry` is exact. `ice` needs no fit, as its outcome is fixed.
  expect(half).toMatchObject({
    status: 'underdetermined',
    missing: [{ parent: 'season', message: 'SEASON wet: no answer yet.', config: { season: 'wet' } }],
    partitions: [{ status: 'exact' }, { status: 'underdetermined' }, { expression: 'Comparative("Yes")' }],
    table: { partial: true },
  });
  // A partial table gives no grid, so half a result can't be taken for a whole one.
  expect(fittedGrid(half)).toBeUndefined();
  const whole = await fitted(answered(dry, { season: 'wet' }, 0.5, 0.5));
  // One infeasible part makes the whole infeasible. In the grid below, the first three columns
  // hold the baselines: 0.75 / 0.25 for dry, 0.5 / 0.5 for wet and the fixed 0 / 1 for ice. The
  // other three are the second column of each part's table, 0 / 1.
  expect(whole).toMatchObject({ status: 'infeasible', messages: ['SEASON dry: Note.', 'SEASON wet: Note.'] });
  // "worn" is the first parent: dry, wet and ice stand side by side below each of its states.
  expect(fittedGrid(whole)).toEqual([
    [0.75, 0.5, 0, 0, 0, 0],
    [0.25, 0.5, 1, 1, 1, 1],
  ]);
});

test('effects shared across parts are left to the engine, and its own parts are taken as they are', async () => {
  const { network, node, record } = elicitedFamily(slip, [yesNo('worn'), season], {
    partitionBy: ['season'],
    parts: { ice: { fixed: { state: 'Yes' } } },
  });
  // No `partEffects` is set here, and effects are then shared, which separate fits of the parts
  // could not respect.
  const request = fitRequest(network, node, record);
  plainFitter([]);
  // Only the fixed part is exact; the two others wait for an engine that can fit them together.
  expect(await fitPartitioned(network, node, record, request, signal)).toMatchObject({
    status: 'underdetermined',
    messages: [SHARED_EFFECTS_NEED_UPDATE],
    partitions: [{ status: 'underdetermined' }, { status: 'underdetermined' }, { status: 'exact' }],
  });
  // Partitions in the engine's own reply show that it handled the parts, so the fit comes back
  // unchanged.
  const own = fitOf({ partitions: [{ key: 'dry' }] });
  answeringEngine({ 'elicitation/fit': () => ({ status: 'success', fit: own }) });
  expect(await fitPartitioned(network, node, record, request, signal)).toEqual(own);
});

test('only a table of states below states is taken apart into main effects, or put together', () => {
  const can = (...family: Parameters<typeof elicitedFamily>) => {
    const { network, node } = elicitedFamily(...family);
    return canFitMainEffects(network, node);
  };
  const grade = nodeOfType('g', { type: 'Ranked', states: ['a', 'b'] });
  // Only the first passes: it has a yes/no child below a labelled factor. The others have no
  // factor, a factor with intervals, and a ranked child.
  expect([can(slip, [season]), can(slip, []), can(slip, [speed]), can(grade, [season])]).toEqual([
    true,
    false,
    false,
    false,
  ]);
  // `speed` has intervals instead of states, so there are no columns to put the parts into.
  const mixed = elicitedFamily(slip, [season, speed], { partitionBy: ['season'] });
  expect(assemblePartitionedTable(mixed.network, mixed.node, mixed.record, [])).toBeUndefined();
});
