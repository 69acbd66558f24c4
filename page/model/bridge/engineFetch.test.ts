/*
 * Runs engineFetch and the catalogue loader against a fake host engine set on window.desktop, so
 * no request leaves the test. A test installs the engine, makes its call, then checks the route
 * and parameters that reached the host and the response or error that came back. The fake's
 * promise is settled from the start when a result is given; otherwise the test plays the host
 * through `answer` and the progress callback. The loader keeps its catalogue in module variables,
 * which makes the order of steps in the last test matter.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { EngineBridgeResult } from '../../../common/bridge/bridgeTypes';
import { engineFetch } from './engineFetch';
import { functionsMeta, loadFunctionsMeta } from './functionsCatalogue';

// The window is looked up at each call, so a stub left in place would still answer in the next
// test.
afterEach(() => {
  vi.unstubAllGlobals();
});

/** The host's engine member; `answer` settles its one request. */
function engine(given?: EngineBridgeResult) {
  // Set only when no result is given; with one, `answer` stays undefined and must not be called.
  let answer!: (result: EngineBridgeResult) => void;
  const promise = given
    ? Promise.resolve(given)
    : new Promise<EngineBridgeResult>((resolve) => {
        answer = resolve;
      });
  const request = vi.fn((_route: string, _params?: object, _progress?: (value: unknown) => void) => ({
    id: 7,
    promise,
  }));
  const cancel = vi.fn();
  vi.stubGlobal('window', { desktop: { engine: { request, cancel } } });
  return { request, cancel, answer };
}

test('the route and its parameters come from address and body, the body first', async () => {
  const { request } = engine({ answer: { status: 'failure', code: 409 } });
  const body = '{"case":"mine","__proto__":1}';
  const response = await engineFetch('/public/v1/tools/x?case=other&gzip=1&modelToken=t', { body });
  // Parsed from text because `__proto__: 1` in an object literal would not create a key of that
  // name.
  const params = JSON.parse('{"modelToken":"t","gzip":true,"case":"mine","__proto__":1}');
  expect(request.mock.calls[0].slice(0, 2)).toEqual(['tools/x', params]);
  // A failure of the engine's own is told in the answer, not by the status.
  expect([response.status, await response.json()]).toEqual([200, { status: 'failure', code: 409 }]);
});

// A code counts as the status only from 400 to 599, so -32000 and a missing code both become 500.
// On a route outside ENGINE_FILE_ROUTES all four would give 200.
test.each([
  [{ status: 'failure', code: 409 }, 409],
  [{ status: 'failure', messages: ['The disk is full.'] }, 500],
  [{ status: 'error', code: -32000 }, 500],
  [{ status: 'success' }, 200],
])('a file route without a file: %j has status %i', async (answer, status) => {
  engine({ answer });
  expect((await engineFetch('/public/v1/tools/particles/export')).status).toBe(status);
});

test('a file comes with its name and headers', async () => {
  // The dash lies outside Latin-1, so the plain name gets "_" and the full one follows
  // percent-encoded in `filename*`. The line break in the other header is replaced too, since
  // Headers refuses it.
  const answer = { filename: 'Risk – 2.zip', contentType: 'application/zip', headers: { 'X-Sign': 'a\nb' } };
  engine({ answer, bytes: Uint8Array.of(1, 2) });
  const response = await engineFetch('/public/v1/tools/particles/save');
  expect(new Uint8Array(await response.arrayBuffer())).toEqual(Uint8Array.of(1, 2));
  expect(Object.fromEntries(response.headers)).toEqual({
    'content-type': 'application/zip',
    'content-disposition': `attachment; filename="Risk _ 2.zip"; filename*=UTF-8''Risk%20%E2%80%93%202.zip`,
    'x-sign': 'a_b',
  });
});

test('an engine without the route, and one that broke down', async () => {
  const failure = { code: null, message: 'No such method', cancelled: false };
  engine({ error: { ...failure, missing: true } });
  const missing = await engineFetch('/public/v1/tools/across');
  expect([missing.status, await missing.json()]).toEqual([
    404,
    { status: 'failure', code: 404, reason: 'no_such_endpoint', messages: ['No such method'] },
  ]);
  engine({ error: { ...failure, missing: false } });
  expect((await engineFetch('/public/v1/tools/across')).status).toBe(500);
});

test('cancelling reaches the host, and a request cancelled before is never sent', async () => {
  const { request, cancel, answer } = engine();
  const stop = new AbortController();
  // Not awaited: engineFetch runs up to its first await at once, so the host has the request and
  // the abort listener is set before `abort()` is called.
  const asked = engineFetch('/public/v1/tools/x', { signal: stop.signal });
  stop.abort();
  expect(cancel).toHaveBeenCalledWith(7);
  // The promise rejects only after the host has settled, and then even a success is dropped
  // because the signal is checked again.
  answer({ answer: { status: 'success' } });
  await expect(asked).rejects.toMatchObject({ name: 'AbortError' });
  await expect(engineFetch('/public/v1/tools/x', { signal: stop.signal })).rejects.toThrow('cancelled');
  expect(request).toHaveBeenCalledOnce();
});

test('a streamed calculation sends its progress, then how it ended', async () => {
  const { request, answer } = engine();
  const response = await engineFetch('/public/v1/calculate/stream', { body: '{}' });
  // The third argument is the stream's own write function. The request goes out as soon as the
  // stream is built, so it is there before anything is read.
  const progress = request.mock.calls[0][2]!;
  progress({ type: 'progress', done: 1 });
  answer({ error: { code: 1, message: 'Out of memory', cancelled: false, missing: false } });
  expect(await response.text()).toBe(
    'data: {"type":"progress","done":1}\n\ndata: {"type":"error","message":"Out of memory"}\n\n',
  );
  // A value after the end must be ignored, because enqueuing on a closed stream throws.
  progress({ late: true });
});

test('a streamed calculation that the user cancels ends with the cancellation', async () => {
  const { cancel } = engine();
  const stop = new AbortController();
  const response = await engineFetch('/public/v1/calculate/stream', { signal: stop.signal });
  // The read is pending when the abort comes; the error passes from the event stream through the
  // text stream to this reader.
  const read = response.body!.getReader().read();
  stop.abort();
  await expect(read).rejects.toMatchObject({ name: 'AbortError' });
  expect(cancel).toHaveBeenCalledWith(7);
});

// Both early calls share one promise and fail together. Nothing is held then, so the second engine
// is asked, once for all three later calls.
test('the function catalogue is asked for once, and again after a bad answer', async () => {
  engine({ answer: { results: { functions: {} } } });
  const failed = [loadFunctionsMeta(), loadFunctionsMeta()];
  for (const each of failed) await expect(each).rejects.toThrow('malformed functions metadata');

  const { request } = engine({ answer: { results: { functions: {}, nodeTypes: {} } } });
  await Promise.all([loadFunctionsMeta(), loadFunctionsMeta()]);
  await loadFunctionsMeta();
  expect(request).toHaveBeenCalledOnce();
  expect(functionsMeta()).toEqual({ functions: {}, nodeTypes: {} });
});
