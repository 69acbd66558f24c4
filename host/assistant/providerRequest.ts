/** One running turn; cancelling it aborts the requests that wait. */
export interface ChatTurn {
  cancelled: boolean;
  inFlight: Set<AbortController>;
}

interface ProviderAnswer {
  ok: boolean;
  status: number;
  statusText: string;
  body: string;
}

/** A request took longer than its limit. */
export class TimeLimitReached extends Error {}

const PROVIDER = 'https://openrouter.ai';
const LOOPBACK = ['localhost', '127.0.0.1', '[::1]'];
const REQUEST_TIMEOUT_MS = 120_000;
/** No answer and no list of models is so long. */
const MOST_CHARACTERS = 8_000_000;

/** `ZORVIK_MODEL_PROVIDER` puts a server on this computer in the provider's place; the key goes to no other. */
export function providerAddress(path: string): string {
  const asked = process.env.ZORVIK_MODEL_PROVIDER ?? '';
  const local = URL.canParse(asked) && LOOPBACK.includes(new URL(asked).hostname);
  return new URL(path, local ? asked : PROVIDER).href;
}

/**
 * One request with a time limit, never past the deadline by more than a second. In a turn the limit ends when the answer
 * begins: a long one may take its time, and the turn has an end of its own. Cancelling the turn aborts it until the last byte.
 */
export async function fetchBounded(
  address: string,
  init: RequestInit,
  deadline: number,
  turn?: ChatTurn,
): Promise<ProviderAnswer> {
  const request = new AbortController();
  const limit = Math.max(1000, Math.min(REQUEST_TIMEOUT_MS, deadline - Date.now()));
  const timer = setTimeout(() => request.abort(new TimeLimitReached('The answer took too long')), limit);
  turn?.inFlight.add(request);
  try {
    const response = await fetch(address, { ...init, signal: request.signal });
    if (turn) clearTimeout(timer);
    const { ok, status, statusText } = response;
    return { ok, status, statusText, body: await textOf(response) };
  } catch (error) {
    throw request.signal.aborted ? request.signal.reason : connectionFailure(error as Error);
  } finally {
    clearTimeout(timer);
    turn?.inFlight.delete(request);
  }
}

/** An answer without an end would fill the memory. */
async function textOf({ body }: Response): Promise<string> {
  let text = '';
  if (!body) return text;
  for await (const part of body.pipeThrough(new TextDecoderStream())) {
    text += part;
    if (text.length > MOST_CHARACTERS) throw new Error('The answer has no end, so it was cut off');
  }
  return text;
}

/** The runtime says no more than "fetch failed" and keeps the reason apart. */
function connectionFailure(error: Error) {
  const { code } = (error.cause ?? {}) as { code?: string };
  return code ? new Error(`OpenRouter couldn’t be reached (${code})`) : error;
}
