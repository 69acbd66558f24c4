/*
 * Runs calculations for cases whose constants may differ, on top of calculateStream, and also
 * offers a calculation without progress and a request to cancel. Cases are grouped by the values
 * of their constants, each group gets a copy of the model with its tables resolved, and the groups
 * run one after another inside one run record. The calculation without progress asks once per case
 * on the desktop and otherwise hands all cases to the batch client at once.
 */
import type { Case, Model } from '../../../common/document/documentTypes';
import type { NodeResult } from '../../../common/document/resultTypes';
import { groupedBy } from '../../../common/lists/groupedBy';
import type { CaseCalcResult } from '../../../common/routes/calculationTypes';
import { apiRoot } from '../../model/bridge/engineAddress';
import { desktopEngine } from '../../model/bridge/engineFetch';
import { askRoute, requireNetworks } from '../routes/routeClient';
import { type CalculateOptions, calculateStream, throwIfCancelled } from './calculateStream';
import { constantBoundTables, constantValuesKey, withResolvedTables } from './caseConstants';
import { calculateBatch, configureCloudClient } from './cloudCalculation';
import { engineModel } from './engineDocument';
import { withRunRecord } from './runResources';

/**
 * Calculates cases that may set constants of tables. The engine reads plain tables, so cases with the same
 * constants are sent together.
 */
export function calculatePerCase(model: Model, given: CalculateOptions = {}): Promise<CaseCalcResult[]> {
  // The groups below send copies with resolved tables, so the given model goes along as the one
  // that the bases of the cases are taken from.
  const options = { ...given, calculated: given.calculated ?? model };
  return withRunRecord(model, options, async () => {
    const caseIds = options.dataSetIds ?? model.dataSets.map(({ id }) => id);
    const bound = constantBoundTables(model);
    // An empty list of cases has to leave here too: it would give no groups, and the loop would
    // answer an empty list without calling calculateStream.
    if (!bound.length || !caseIds.length) return calculateStream(model, options);
    const caseOf = (id: string) => model.dataSets.find((each) => each.id === id);
    // If case a sets p to 0.3 while b and c set nothing, there are two groups, [a] and [b, c], and
    // so two requests.
    const groups = [...groupedBy(caseIds, (id) => constantValuesKey(bound, caseOf(id))).values()];
    if (groups.length === 1) {
      const first = caseOf(groups[0][0]);
      return calculateStream(first ? withResolvedTables(model, first, bound) : model, options);
    }
    const results: CaseCalcResult[] = [];
    // Groups run in turn, so a cancel also stops those that have not begun. Results come group by
    // group, which may differ from the order asked; applyResults finds them by id.
    for (const [index, group] of groups.entries()) {
      throwIfCancelled(options.signal);
      const resolved = withResolvedTables(model, caseOf(group[0]), bound);
      const onProgress = groupProgress(options.onProgress, index, groups.length);
      results.push(...(await calculateStream(resolved, { ...options, dataSetIds: group, onProgress })));
    }
    return results;
  });
}

/** One bar for all groups, a thousand steps each. */
function groupProgress(
  onProgress: CalculateOptions['onProgress'],
  index: number,
  count: number,
): CalculateOptions['onProgress'] {
  // The second of two groups at 30 of 60 tells 1000 + 500 = 1500 of 2000. The cap at 1 keeps a
  // count beyond its total from running into the next group's share.
  return (current, total, message) => {
    const label = `Case set ${index + 1}/${count}${message ? ` · ${message}` : ''}`;
    // Without a total there is no share to work out, and dividing by 0 must not happen, so the
    // figures pass through as they are.
    if (!total) onProgress?.(current, total, label);
    else onProgress?.(1000 * index + Math.round(1000 * Math.min(1, current / total)), 1000 * count, label);
  };
}

interface OneShotOptions {
  source?: string;
  server?: string;
  /** The engine reads the model from this file. */
  modelPath?: string;
  appId?: string;
  mode?: string;
  /** For a calculation service outside the desktop application. */
  token?: string;
}

/**
 * Less than a CaseCalcResult: no diagnostics, stop reason or retained particles.
 */
interface CaseResults {
  id: string;
  results: NodeResult[];
}

/** Calculates every case without telling of progress. */
export function calculate(model: Model, options: OneShotOptions = {}): Promise<CaseResults[]> {
  return withRunRecord(model, options, async () => {
    const { server = apiRoot() } = options;
    configureCloudClient({ server });
    requireNetworks(model, 'No model to calculate');
    // With a modelPath no document is built, and the request carries the path with an undefined
    // model.
    const json = options.modelPath ? undefined : (await engineModel(model, { server: options.server })).json;
    const errors: string[] = [];
    const results = desktopEngine()
      ? await calculateHere(model, json, options, errors)
      : await calculateBatch({
          server,
          resolveBearerToken: () => options.token ?? '',
          model: json,
          modelPath: options.modelPath,
          appId: options.appId,
          mode: options.mode,
          dataSets: model.dataSets.map(withoutResults),
          errorsArray: errors,
          headers: pageHeaders(),
        });
    // A single failed case rejects the whole calculation, also when other cases have results; the
    // messages of all failures are joined into one error.
    if (!errors.length) return results;
    console.error('[zorvikClient] calculation errors', errors);
    throw new Error(errors.join('\n'));
  });
}

async function calculateHere(
  model: Model,
  json: Model | undefined,
  { server, modelPath, appId, mode = 'calculation' }: OneShotOptions,
  errors: string[],
): Promise<CaseResults[]> {
  const results: CaseResults[] = [];
  // One request at a time. A case without results adds its messages to the shared errors and the
  // loop goes on, so the caller hears of every case that failed.
  for (const each of model.dataSets) {
    const body = { model: json, modelPath, appId, 'sync-wait': true, mode, dataSet: withoutResults(each) };
    const { answer } = await askRoute('calculate', body, { server });
    if (answer?.results) results.push({ id: each.id, results: answer.results as NodeResult[] });
    else errors.push(`Dataset ${each.id} calculation aborted`, ...(answer?.messages ?? []));
  }
  return results;
}

function withoutResults(each: Case): Case {
  return { ...each, results: [] };
}

/**
 * Outside a page there is no location, and the fixed name is sent instead.
 */
function pageHeaders(): Record<string, string> {
  return { 'x-referer': (typeof location !== 'undefined' && location.href) || 'vedodive' };
}

/** Asks the engine to stop a calculation. Never fails. */
export async function cancelCalculation(
  calcId: string,
  { server }: { server?: string } = {},
): Promise<{ requested: boolean; stopped: boolean }> {
  // A request that fails reads like one that was declined: both flags are false.
  const reply = await askRoute('calculate/cancel', { calcId }, { server }).catch(() => null);
  return { requested: !!reply?.answer?.requested, stopped: !!reply?.answer?.stopped };
}
