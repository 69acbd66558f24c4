/*
 * Runs conversions against a stubbed desktop engine and fake timers, so the waits between polls
 * pass at once. The reading of a foreign answer and the wording of the notice are called directly,
 * since they need no engine.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { convertLegacyModel, foreignConversionNotice, readForeignConversionAnswer } from './convertedModels';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('a long conversion is asked for until it ends, past questions that fail', async () => {
  vi.useFakeTimers();
  const waiting = { status: 'running', pollingUrl: '/public/v1/jobs/7' };
  const model = {
    networks: [{ id: 'n', nodes: [{ id: 'x', configuration: { type: 'ContinuousInterval' } }] }],
    dataSets: [{ observations: [{ node: 'x', entries: [{ value: ' 2.5 ' }, { value: 'high' }] }] }],
  };
  // The queue serves the first request and then three polls. The null makes one poll reject, after
  // which the last waiting answer must still be in use.
  const answers = [waiting, waiting, null, { status: 'success', results: { model } }];
  const request = vi.fn((_route: string, _params: unknown) => {
    const answer = answers.shift();
    return { id: 1, promise: answer ? Promise.resolve({ answer }) : Promise.reject(new Error('lost')) };
  });
  vi.stubGlobal('window', { desktop: { engine: { request, cancel() {} } } });
  const converting = convertLegacyModel('QUJD', 'dam.ast');
  // The waits grow by 100 ms each, so three polls need 1000, 1100 and 1200 ms. The conversion is
  // awaited after this, because with fake timers it would otherwise never end.
  await vi.advanceTimersByTimeAsync(1000 + 1100 + 1200);
  expect((await converting).dataSets[0].observations[0].entries).toEqual([{ value: 2.5 }, { value: 'high' }]);
  expect(request.mock.calls.map(([route]) => route)).toEqual([
    'tools/modeljson',
    'jobs/7',
    'jobs/7',
    'jobs/7',
  ]);
  expect(request.mock.calls[0][1]).toEqual({
    keepGraphics: true,
    keepCaseData: true,
    name: 'dam.ast',
    file: 'QUJD',
  });
});

// A string given to toThrow has to be contained in the message, so the first row leaves out the
// advice that follows it.
test.each([
  [{ reason: 'no_such_endpoint' }, 'The engine is too old to open a.net.'],
  [{ reason: 'unreadable_model_file', messages: ['Line 3.'] }, 'a.net could not be read. Line 3.'],
  [{ status: 'failure', messages: ['Why.'] }, 'a.net could not be converted: Why.'],
  [null, 'a.net could not be converted.'],
])('a conversion that fails says why (%#)', (answer, message) => {
  expect(() => readForeignConversionAnswer(answer, 'a.net')).toThrow(message);
});

test('the notice lists what did not convert, up to a dozen', () => {
  const notice = (count: number) =>
    foreignConversionNotice({ warnings: Array(count).fill('`x` lost'), formatTitle: 'Netica' }, 'a.dne')
      .message;
  expect(notice(0)).toMatch(/\n\nEverything converted\.$/);
  expect(notice(1)).toMatch(/\n\nOne thing did not convert as it was:\n• “x” lost$/);
  // With 13 warnings, 12 are listed and the last line counts the remaining one.
  expect(notice(13)).toMatch(/\n\n13 things did not convert as they were:\n(• “x” lost\n){12}…and 1 more\.$/);
});
