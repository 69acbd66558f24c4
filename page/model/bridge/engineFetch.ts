import {
  ENGINE_FILE_ROUTES,
  type EngineBridge,
  type EngineBridgeError,
  type EngineBridgeResult,
} from '../../../common/bridge/bridgeTypes';

interface EngineFetchOptions {
  method?: string;
  headers?: Record<string, string>;
  /** JSON text, or what is to be written as such: large data are then written only once. */
  body?: string | object;
  signal?: AbortSignal | null;
}

type Params = Record<string, unknown>;

const STREAMED_ROUTE = 'calculate/stream';

/**
 * Asks the engine as an ordinary fetch would. In the desktop application the host carries the request, and
 * failures that the engine reports come with status 200: the answer's own `status` tells.
 */
export async function engineFetch(url: string, options: EngineFetchOptions = {}): Promise<Response> {
  const { pathname, searchParams } = new URL(url, 'http://engine');
  const [, route] = /\/public\/v1\/(.*)$/.exec(pathname) ?? [];
  const engine = desktopEngine();
  if (!engine || route === undefined) return fetch(url, { ...options, body: bodyText(options.body) });

  const params = requestParams(options.body, searchParams);
  const { signal } = options;
  if (signal?.aborted) throw cancelledError();
  if (route === STREAMED_ROUTE) return streamedResponse(engine, params, signal);

  const { id, promise } = engine.request(route, params);
  const cancel = () => engine.cancel(id);
  signal?.addEventListener('abort', cancel, { once: true });
  const result = await promise.finally(() => signal?.removeEventListener('abort', cancel));
  if (signal?.aborted) throw cancelledError();
  return responseOf(route, result);
}

function bodyText(body: EngineFetchOptions['body']) {
  return typeof body === 'object' ? JSON.stringify(body) : body;
}

/** The host's way to the engine; null when the page runs in an ordinary browser. */
export function desktopEngine(): EngineBridge | null {
  return (typeof window !== 'undefined' && window.desktop?.engine) || null;
}

function jsonResponse(value: unknown, status = 200): Response {
  const headers = { 'Content-Type': 'application/json; charset=utf-8' };
  return new Response(JSON.stringify(value), { status, headers });
}

/** Callers know a cancelled request by the error's name. */
export function cancelledError(): DOMException {
  return new DOMException('The engine request was cancelled.', 'AbortError');
}

/** The body with what only the address says. */
function requestParams(body: EngineFetchOptions['body'], query: URLSearchParams): Params {
  const given = (typeof body === 'string' && body ? JSON.parse(body) : body || {}) as Params;
  const added = [...query]
    .filter(([key]) => !Object.hasOwn(given, key))
    .map(([key, text]) => [key, key === 'gzip' ? text === '1' || text === 'true' : text]);
  return { ...Object.fromEntries(added), ...given };
}

const streamed = new WeakMap<Response, ReadableStream<unknown>>();

/** The events of a streamed answer as they came from the host: to read them from its text takes long for large ones. */
export function streamedEvents(response: Response): ReadableStream<unknown> | undefined {
  return streamed.get(response);
}

function streamedResponse(engine: EngineBridge, params: Params, signal: AbortSignal | null | undefined) {
  const events = engineEvents(engine, params, signal);
  const headers = { 'Content-Type': 'text/event-stream; charset=utf-8' };
  const response = new Response(eventText(events), { headers });
  streamed.set(response, events);
  return response;
}

/** Written only when somebody reads it. */
function eventText(events: ReadableStream<unknown>) {
  const encoder = new TextEncoder();
  let reader: ReadableStreamDefaultReader<unknown> | undefined;
  return new ReadableStream<Uint8Array>(
    {
      async pull(text) {
        reader ??= events.getReader();
        const { done, value } = await reader.read();
        if (done) text.close();
        else text.enqueue(encoder.encode(`data: ${JSON.stringify(value)}\n\n`));
      },
      cancel: () => (reader ?? events).cancel(),
    },
    { highWaterMark: 0 },
  );
}

/** Each value that the engine sends on the way, and its answer at the end. */
function engineEvents(engine: EngineBridge, params: Params, signal: AbortSignal | null | undefined) {
  let stop = () => {};
  return new ReadableStream<unknown>({
    start(events) {
      let open = true;
      const write = (value: unknown) => {
        if (open) events.enqueue(value);
      };
      const end = (finish: () => void) => {
        if (!open) return;
        open = false;
        signal?.removeEventListener('abort', abort);
        finish();
      };
      const { id, promise } = engine.request(STREAMED_ROUTE, params, write);
      const abort = () => {
        engine.cancel(id);
        end(() => events.error(cancelledError()));
      };
      signal?.addEventListener('abort', abort, { once: true });
      stop = () => {
        engine.cancel(id);
        end(() => {});
      };
      promise.then(
        ({ error, answer }) => {
          write(error ? errorEvent(error) : answer);
          end(() => events.close());
        },
        (failure) => end(() => events.error(failure)),
      );
    },
    cancel: () => stop(),
  });
}

function errorEvent({ cancelled, message }: EngineBridgeError) {
  return { type: 'error', ...(cancelled && { reason: 'cancelled' }), message };
}

function responseOf(route: string, { error, answer, bytes }: EngineBridgeResult): Response {
  if (error?.cancelled) throw cancelledError();
  if (error) {
    const { missing, message, code: own } = error;
    const code = missing ? 404 : 500;
    // What the service itself says has a code.
    const reason = missing ? 'no_such_endpoint' : own === null ? 'engine_ended' : undefined;
    return jsonResponse({ status: 'failure', code, ...(reason && { reason }), messages: [message] }, code);
  }
  const reply = (answer ?? {}) as FileReply;
  if (bytes) return new Response(bytes as Uint8Array<ArrayBuffer>, { headers: fileHeaders(reply) });
  return jsonResponse(reply, ENGINE_FILE_ROUTES.includes(route) ? fileRouteStatus(reply) : 200);
}

/** What the engine says of a file, or why there is none. */
interface FileReply {
  status?: string;
  code?: unknown;
  contentType?: unknown;
  filename?: unknown;
  headers?: Record<string, unknown>;
}

/** Callers of these routes save the body of a good response, so an answer without a file must not look like one. */
function fileRouteStatus({ status, code }: FileReply) {
  if (status === 'success') return 200;
  return Number.isInteger(code) && (code as number) >= 400 && (code as number) < 600 ? (code as number) : 500;
}

function fileHeaders({ contentType, filename, headers: others = {} }: FileReply) {
  const headers = new Headers({
    'Content-Type': contentType ? headerText(contentType) : 'application/octet-stream',
  });
  if (filename) headers.set('Content-Disposition', attachment(String(filename)));
  for (const [name, value] of Object.entries(others)) headers.set(name, headerText(value));
  return headers;
}

function attachment(name: string) {
  const plain = headerText(name);
  const whole =
    plain === name ? '' : `; filename*=UTF-8''${encodeURIComponent(name.replace(/[\ud800-\udfff]/gu, '_'))}`;
  return `attachment; filename="${plain}"${whole}`;
}

/** Headers hold no line breaks and no letters past Latin ones. */
function headerText(value: unknown) {
  return String(value).replace(/[^\x20-\x7e\xa0-\xff]/g, '_');
}
