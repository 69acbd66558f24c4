/*
 * Sends cases to a calculation service and waits for their results. calculateCloudCase posts one
 * case and, while the service answers 202 with a polling address, asks there until another answer,
 * an interruption or the poll limit ends the wait. calculateBatch runs many cases through it in
 * batches and feeds each answer to BatchTimes, which sets the size of the next batch and the poll
 * interval. Failed requests come back as replies with status 'error' instead of exceptions, so
 * callers look at code and results. The settings in config are shared by all calls.
 */
import type { Case, Model } from '../../../common/document/documentTypes';
import type { NodeResult } from '../../../common/document/resultTypes';
import type { EngineReply } from '../../../common/routes/calculationTypes';
import { createDataset, type GivenObservation } from './cloudCases';

// Where the page runs without the desktop application, cases are calculated by a service over plain HTTP.

interface CloudClientConfig {
  /** The address of the service. */
  server: string;
  /** Milliseconds between two polls. */
  pollInterval: number;
  /** 0: no limit. */
  pollMaxAttempts: number;
  debug: boolean;
  debugLevel: number;
  /** Answers carry the raw response too. */
  debugResponse: boolean;
}

/**
 * Read when a call needs them, not when the module loads: a change reaches later calls, and a new
 * poll limit even reaches a poll already running.
 */
const config: CloudClientConfig = {
  server: '',
  pollInterval: 1000,
  pollMaxAttempts: 1000,
  debug: false,
  debugLevel: 1,
  debugResponse: false,
};

export function configureCloudClient(changes: Partial<CloudClientConfig>): void {
  Object.assign(config, changes);
}

interface CloudReply extends EngineReply {
  results?: NodeResult[];
  error?: unknown;
  /** Where to ask again while the calculation runs. */
  pollingUrl?: string;
  /** Milliseconds. */
  duration?: { calculation?: number | string; turnaround?: number | string };
}

export interface CloudRequest {
  method?: string;
  body?: string;
  bearerToken?: string;
  url: string;
  headers?: Record<string, string>;
}

/** One request. A failure is an answer too. */
async function sendRequest({
  method = 'POST',
  body = '',
  bearerToken,
  url,
  headers,
}: CloudRequest): Promise<CloudReply> {
  try {
    // An empty body is left out altogether, because fetch rejects a GET request that has one. The
    // bearer token is spread last and so replaces an Authorization header of the same spelling.
    const response = await fetch(url, {
      method,
      headers: {
        'Content-Type': 'text/plain; charset=utf-8',
        ...headers,
        ...(bearerToken && { Authorization: `Bearer ${bearerToken}` }),
      },
      ...(body && { body }),
      cache: 'no-store',
      redirect: 'follow',
    });
    const { status: code, statusText } = response;
    // An answer that is not JSON becomes null and is reported below as a failure with the HTTP
    // status text.
    const answer = (await response.json().catch(() => null)) as CloudReply | null;
    const raw = config.debugResponse && { debugResponse: response };
    // The HTTP status is written after the members of the answer, so it wins over a code in the
    // body. An error status whose JSON has no error member passes through as it is, with its code.
    if (!answer || typeof answer !== 'object' || answer.error) return { ...failed(statusText), code, ...raw };
    return { ...answer, code, ...raw };
  } catch (error) {
    // No code is set when the request itself failed; a poll therefore ends on it, since only 202
    // keeps it going.
    return failed((error as Error).message);
  }
}

function failed(message: string): CloudReply {
  return { status: 'error', messages: [message], message };
}

interface CloudCalculation {
  server?: string;
  resolveBearerToken?: () => string | Promise<string>;
  model?: Model;
  modelPath?: string;
  observations?: GivenObservation[];
  /**
   * Takes precedence over observations, which are turned into a case only when this is undefined.
   */
  dataSet?: Case;
  syncWait?: boolean;
  /** More members of the request. */
  body?: object;
  appId?: string;
  pollInterval?: number;
  isInterrupted?: () => boolean;
  headers?: Record<string, string>;
  mode?: string;
}

/**
 * In lower case, since header names are compared without regard to case. They go with the first
 * request, not with the polls.
 */
const PASSED_HEADERS = ['x-referer', 'user-id'];

/** Calculates one case, asking again as long as the service is at work. */
export async function calculateCloudCase({
  server = config.server,
  resolveBearerToken = () => '',
  model,
  modelPath,
  observations,
  dataSet = observations && createDataset({ observations }),
  syncWait = true,
  body,
  appId,
  pollInterval = config.pollInterval,
  isInterrupted = () => false,
  headers = {},
  mode = 'calculation',
}: CloudCalculation): Promise<CloudReply> {
  if (isInterrupted()) return { status: 'error', messages: ['Aborted by requester'] };
  // Fetched once for each case and reused for its polls.
  const bearerToken = await resolveBearerToken();
  const passed = Object.entries(headers).filter(([name]) => PASSED_HEADERS.includes(name.toLowerCase()));
  const wait = syncWait && { 'sync-wait': true };
  // The named members are spread after body and replace its members of the same name, even when
  // undefined, in which case JSON.stringify drops them. Trailing slashes of the server are cut so
  // that the path does not begin with two.
  const first = await sendRequest({
    url: `${server.trim().replace(/\/+$/, '')}/public/v1/calculate`,
    body: JSON.stringify({ ...body, model, ...wait, appId, modelPath, dataSet, mode }),
    bearerToken,
    headers: Object.fromEntries(passed),
  });
  const { code, pollingUrl } = first;
  // Everything but a 202 with an address is final, failures included.
  if (code !== 202 || !pollingUrl) return first;

  const url = absolute(pollingUrl, server);
  // The answer chooses the address, so the token goes only to the service that the user trusts with it.
  const ownToken = url.origin === absolute('', server).origin ? bearerToken : undefined;
  // Has no end condition of its own: each way out is a return. It waits before asking, as the
  // service has only just said that it is busy.
  for (let attempts = 1; ; attempts++) {
    await new Promise((done) => setTimeout(done, pollInterval));
    const answer = await sendRequest({ method: 'GET', url: url.href, bearerToken: ownToken });
    // Comes before the check for an interruption, so an answer that has already arrived is still
    // handed over.
    if (answer.code !== 202) return answer;
    if (isInterrupted()) return first;
    const limit = config.pollMaxAttempts;
    // With a limit of 0 the first comparison fails and polling goes on without end.
    if (limit > 0 && attempts > limit) {
      const messages = [`Maximum polling attempts (${limit}) reached`, ...(answer.messages ?? [])];
      return { ...answer, status: 'error', messages };
    }
  }
}

function absolute(url: string, server: string) {
  const page = typeof location === 'undefined' ? 'http://localhost' : location.href;
  return new URL(url, new URL(server.trim() || '/', page));
}

interface CloudBatch
  extends Omit<CloudCalculation, 'observations' | 'dataSet' | 'syncWait' | 'body' | 'pollInterval'> {
  /** Each is marked once it has its answer. */
  dataSets: (Case & { done?: boolean })[];
  /**
   * Called only for cases with results, in the order in which they finish.
   */
  dataSetCallback?: (result: { id: string; results: NodeResult[] }) => void;
  /** Receives what went wrong. */
  errorsArray?: string[];
  /** Receives every answer, by case id. */
  rawResponses?: Record<string, CloudReply>;
}

/** Calculates many cases, as many at once as the service answers without wasting time. */
export async function calculateBatch({
  dataSets,
  dataSetCallback,
  errorsArray,
  rawResponses,
  ...calculation
}: CloudBatch): Promise<{ id: string; results: NodeResult[] }[]> {
  const started = performance.now();
  const results: { id: string; results: NodeResult[] }[] = [];
  const times = new BatchTimes();
  let next = 0;
  for (let batch = 1; next < dataSets.length; batch++) {
    // The size is read once for each batch; what its answers change counts from the next one on.
    const cases = dataSets.slice(next, next + times.batchSize);
    next += cases.length;
    // Slower services are asked less often: a mean of 2000 ms and an overhead of 400 ms give 1000
    // + 2400 / 4 = 1600 ms. The overhead can be negative, hence the lower bound of a second.
    const pollInterval = Math.max(1000, Math.ceil(1000 + (times.meanCalculation + times.overhead) / 4));
    await Promise.all(
      cases.map(async (dataSet) => {
        const sent = performance.now();
        const answer = await calculateCloudCase({ ...calculation, dataSet, pollInterval });
        if (rawResponses) rawResponses[dataSet.id] = answer;
        // Set on the caller's own object, and for a failed case as well.
        dataSet.done = true;
        const waste = times.add(answer, performance.now() - sent);
        // An empty list of results still counts as calculated; only a missing one is a failure,
        // and the remaining cases go on.
        if (!answer.results) {
          const why = calculation.isInterrupted?.() ? 'aborted by requester' : 'failed to calculate';
          console.error(new Date().toISOString(), `Dataset ${dataSet.id} ${why}`);
          errorsArray?.push(`Dataset ${dataSet.id} calculation aborted`, ...(answer.messages ?? []));
          return;
        }
        const result = { id: dataSet.id, results: answer.results };
        // Pushed on arrival, so the order can differ from that of dataSets; match by id.
        results.push(result);
        dataSetCallback?.(result);
        const elapsed = Math.round(performance.now() - started);
        debugLog({ ...times, index: results.length, batch, case: dataSet.id, waste, pollInterval, elapsed });
      }),
    );
  }
  for (const line of times.totals(results.length, performance.now() - started)) debugLog(line);
  return results;
}

/** What the answers so far say of the service's speed. */
class BatchTimes {
  batchSize = 1;
  meanCalculation = 0;
  /** Mean time that the last answers took beyond their calculation. */
  overhead = 0;
  sum = 0;
  longest = 0;
  /**
   * Infinity lets the first calculation time become the minimum.
   */
  shortest = Number.POSITIVE_INFINITY;
  waste = 0;
  private count = 0;
  private readonly overheads: number[] = [];

  /** Answers how long the page waited in vain. */
  add({ duration, results }: CloudReply, waited: number): number {
    // Text such as '100' is converted, and a missing time becomes NaN, which the checks for finite
    // numbers below filter out.
    const [calculation, turnaround] = [Number(duration?.calculation), Number(duration?.turnaround)];
    this.overheads.push(turnaround - calculation);
    // The last four answers count, including those without times: 200, NaN, 400 and 600 give a
    // mean of 400 over three values.
    const recent = this.overheads.slice(-4).filter(Number.isFinite);
    this.overhead = recent.length ? Math.ceil(recent.reduce((a, b) => a + b) / recent.length) : 0;
    // Time beyond the service's own turnaround, mostly spent between polls: 1500 ms waited for a
    // turnaround of 1200 ms makes 300.
    const waste = Number.isFinite(turnaround) ? Math.max(0, Math.round(waited - turnaround)) : 0;
    this.waste += waste;
    // A failure adds to overhead and waste but leaves the batch size and the mean alone.
    if (!results) return waste;

    this.count += 1;
    if (Number.isFinite(calculation)) {
      this.sum += calculation;
      this.longest = Math.max(this.longest, calculation);
      this.shortest = Math.min(this.shortest, calculation);
    }
    this.meanCalculation = Math.ceil(this.sum / this.count);
    // Both must hold: an overhead of 600 ms is accepted while calculations take 800 ms on average.
    const isSlow = this.overhead > 500 && this.overhead >= this.meanCalculation;
    // Moves one step for each answer, so four good answers in a batch add four. It must not fall
    // below 1: an empty batch would never advance through the cases and calculateBatch would not
    // end.
    this.batchSize = Math.max(1, this.batchSize + (isSlow ? -1 : 1));
    return waste;
  }

  totals(calculated: number, ms: number): string[] {
    // Minutes are what is left after whole hours: 3,725,500 ms is 1 hour, 2 minutes and 5.500
    // seconds.
    const [hours, minutes] = [Math.floor(ms / 3_600_000), Math.floor(ms / 60_000) % 60];
    return [
      'Batch calculation finished',
      `Datasets: ${calculated}`,
      `Total time: ${hours} hours, ${minutes} minutes, ${((ms % 60_000) / 1000).toFixed(3)} seconds`,
      `Total waste: ${this.waste} ms`,
      `Average calculate time: ${(this.sum / (this.count || 1)).toFixed(2)} ms`,
      `Longest calculate time: ${this.longest} ms`,
      `Shortest calculate time: ${this.count ? this.shortest : 0} ms`,
    ];
  }
}

function debugLog(line: string | object, level = 1) {
  if (config.debug && level <= config.debugLevel) console.log(new Date().toISOString(), line);
}
