/** Statuses of an endpoint that is busy: another try may succeed. */
const RETRYABLE_STATUS = new Set([408, 429, 502, 503, 504, 524]);
const BUSY_WORDS: Record<number, string> = { 429: 'rate-limited', 503: 'no provider available' };
const RATE_LIMITED =
  'The model is rate-limited right now (429). Free endpoints are often busy. Try again in a moment, ' +
  'or choose a different model in Application settings, under Assistant.';

/** What the provider holds against the key or its account: no other model would answer either. */
const KEY_FAULTS: Record<number, string> = {
  401: 'OpenRouter refuses the key. Save it again, or a new one, in Application settings, under Assistant.',
  402: 'The OpenRouter account has not enough credit. Add some there, or choose a free model.',
};

export const isKeyFault = (status: number) => status in KEY_FAULTS;
export const isBusyStatus = (status: number) => RETRYABLE_STATUS.has(status);
export const busyWords = (status: number) => BUSY_WORDS[status] ?? 'not responding';

export function friendlyHttpError(status: number, body: string): string {
  if (isKeyFault(status)) return `${KEY_FAULTS[status]}\n\n(${providerMessage(body).slice(0, 300)})`;
  if (status !== 429) return `OpenRouter ${status}: ${body.slice(0, 300)}`;
  const { message, metadata } = providerError(body);
  const detail = metadata?.raw || message;
  return detail ? `${RATE_LIMITED}\n\n(${detail})` : RATE_LIMITED;
}

/** The provider's own words in a failed answer; the whole body when it has none. */
export function providerMessage(body: string): string {
  const { message } = providerError(body);
  return typeof message === 'string' && message ? message : body;
}

/** Whether a refused request asked for more output than the model gives. */
export function namesOutputLimit(status: number, body: string): boolean {
  const named = /max_?(?:completion_?)?tokens|token limit|too large|too long/i;
  return (status === 400 || status === 422) && named.test(body);
}

function providerError(body: string): { message?: unknown; metadata?: { raw?: unknown } } {
  try {
    return JSON.parse(body)?.error ?? {};
  } catch {
    return {};
  }
}
