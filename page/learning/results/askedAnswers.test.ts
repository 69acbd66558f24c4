/*
 * Checks how answers from the engine are asked for, shared and repeated, with the engine's routes
 * mocked. One test covers the store of answers per spec, the other the limit on simultaneous
 * requests and the handling of a failed one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { describeConstruct } from '../../engine/routes/constructRoutes';
import { evaluateLaw } from '../../engine/routes/evaluateRoute';
import { EngineUnavailableError } from '../../engine/routes/routeClient';
import { requestConstructDescription } from './constructAnswers';
import { askIntervals } from './useParameterIntervals';

vi.mock('../../engine/routes/constructRoutes');
vi.mock('../../engine/routes/evaluateRoute');
// Drops set answers and recorded calls, so that call counts start afresh in each test.
afterEach(() => vi.resetAllMocks());

test('a spec is described once, but asked for again after a failure', async () => {
  // The same object serves every call, because answers are kept by the identity of its spec.
  const construct = { id: 'c', kind: 'normal' as const, group: '', spec: {} };
  const description = { diagnostics: [], fittedForm: false, dataSignature: '' };
  vi.mocked(describeConstruct)
    .mockRejectedValueOnce(new Error('The engine is starting.'))
    .mockResolvedValue(description);
  const ask = () => requestConstructDescription(construct);
  expect(await ask()).toEqual({ error: 'The engine is starting.' });
  // Both calls share one promise, so with the failed first try the engine is asked twice in all.
  expect(await Promise.all([ask(), ask()])).toEqual([{ answer: description }, { answer: description }]);
  expect(describeConstruct).toHaveBeenCalledTimes(2);
});

test('intervals are asked for a few at a time; those that the engine lacks are noted', async () => {
  let running = 0;
  let most = 0;
  vi.mocked(evaluateLaw).mockImplementation(async (subject) => {
    most = Math.max(most, ++running);
    // Keeps a request open for a turn, so that others overlap with it and the peak shows the
    // limit.
    await new Promise((resolve) => setTimeout(resolve));
    running--;
    const { mean } = (subject as { summaryStatistics: { mean: number } }).summaryStatistics;
    if (mean === 3) throw new EngineUnavailableError();
    return { intervals: [{ lower: mean - 1, upper: mean + 1 }] };
  });
  const open = Array.from({ length: 20 }, (_, mean) => ({ nodeId: `n${mean}`, statistics: { mean } }));
  const { intervals, note } = await askIntervals(open, 0.9, { abandoned: false });
  // At most 6 run at once, 19 of 20 succeed as the one with mean 3 fails, and n7 gets 7 - 1 and 7
  // + 1.
  expect([most, intervals.size, intervals.get('n7')]).toEqual([6, 19, [6, 8]]);
  expect(note).toMatch('Needs the current engine');
  expect(vi.mocked(evaluateLaw).mock.calls[0][1]).toEqual({ intervals: [90] });
});
