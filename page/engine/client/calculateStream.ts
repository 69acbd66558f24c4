/*
 * Sends a model with its cases to the engine and turns the stream of events that comes back into
 * results per case. Cases that see the same answers of the dynamic networks form a group, and the
 * groups run one after another. Each run prepares the document, tries the token of a document the
 * engine may still hold, and sends the whole document if there is none or the engine has dropped
 * it. Tokens and bases are remembered outside the model for later requests, except for a model
 * made for one run; the model itself is not changed.
 */
import type { Case, Model } from '../../../common/document/documentTypes';
import { isCombineAll } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import type { DbnResult, RetainedParticles } from '../../../common/document/resultTypes';
import { groupedBy } from '../../../common/lists/groupedBy';
import type {
  CalcAnswer,
  CalcFailure,
  CalcRequest,
  CalcStreamEvent,
  CaseAnswer,
  CaseCalcResult,
  RefusedObservation,
} from '../../../common/routes/calculationTypes';
import { apiRoot } from '../../model/bridge/engineAddress';
import { cancelledError, streamedEvents } from '../../model/bridge/engineFetch';
import { registerDistinctDraws } from '../dynamic/distinctDraws';
import { translated } from '../otherEngine/translated';
import { fetchRoute, markedError, requireNetworks } from '../routes/routeClient';
import { engineModel } from './engineDocument';
import { SseEventSplitter } from './eventSplitter';
import { rememberHeldBases, withBases } from './heldBases';
import {
  documentText,
  forgetModelToken,
  isModelNotCached,
  modelOrTokenBody,
  rememberModelToken,
  tokenForDocument,
  tokenForModel,
} from './modelToken';
import { applyLastParticleCount } from './particleCountSource';
import { addRunResources, withRunRecord } from './runResources';

/** What a request says beside the model and the cases. */
type CalcRequestExtras = Pick<
  CalcRequest,
  'flags' | 'calcId' | 'particle' | 'logPeOnly' | 'takeOffered' | 'takeOffers'
>;

export interface CalculateOptions extends CalcRequestExtras {
  /** The cases to calculate; all when absent. */
  dataSetIds?: string[];
  /**
   * The networks to calculate. When given, only the bases of these are remembered afterwards.
   */
  networkIds?: string[];
  /** The cases are sent with their results. */
  keepResults?: boolean;
  /** The model whose figures are calculated, where another one is sent for this run. */
  calculated?: Model;
  /** Networks whose stored results are read as they are. */
  storedOnly?: string[];
  /** Draw as many particles as the user's last calculation did. */
  forAnalysis?: boolean;
  /** The model was made for this run alone: the open model's results stay within reach of the analyses. */
  ownModel?: boolean;
  server?: string;
  /** What asked for the calculation, for the run history. */
  source?: string;
  signal?: AbortSignal | null;
  /** The dynamic networks are calculated in this same calculation: those that are ready, as the engine is asked for them. */
  coreDbn?: CalcRequest['dbnRuns'];
  /**
   * Sent only together with coreDbn.
   */
  dbnPrecision?: CalcRequest['dbnPrecision'];
  /** Takes what a case's answer says of them. */
  onDbnResults?(caseId: string, results: Record<string, DbnResult>): void;
  /**
   * Both numbers are 0 when the event has none, so a receiver must not divide by the total
   * unchecked.
   */
  onProgress?(current: number, total: number, message?: string): void;
  onWarnings?(warnings: string[]): void;
  /**
   * Awaited before the results are returned, and called only when there are results and a token.
   * If it fails, that is logged and the results still arrive.
   */
  onCasesCalculated?(caseIds: string[], token: string): unknown;
}

/** The engine could not read a finding. */
export class EngineObservationRefusedError extends Error {
  override name = 'EngineObservationRefusedError';

  constructor(
    message = 'A finding could not be read.',
    readonly observation: RefusedObservation = {},
  ) {
    super(message);
  }
}

/** Calculates cases and answers their results in the order asked. Writes nothing into the model. */
export async function calculateStream(
  given: Model,
  options: CalculateOptions = {},
): Promise<CaseCalcResult[]> {
  requireNetworks(given, 'No model to calculate');
  const model = options.forAnalysis ? applyLastParticleCount(given) : given;
  // Bases are taken from the model as given, without the particle count that forAnalysis borrows
  // for this run.
  const origin = { ...options, calculated: options.calculated ?? given };
  const caseIds = options.dataSetIds ?? model.dataSets.map(({ id }) => id);
  // With coreDbn the answers of the dynamic networks are made in this same run, so stored ones
  // must not split the cases.
  const groups = options.coreDbn ? [] : groupCasesByDbnResults(model, caseIds);
  const calculateGroup = (shown: Model, own: CalculateOptions) =>
    withRunRecord(shown, own, () => calculateOnce(shown, own));
  // A single group still needs its own answers shown, and its first case can stand for the rest
  // because they share them. With no group, or an empty one, the model goes as it is.
  if (groups.length <= 1)
    return calculateGroup(groups[0]?.length ? showCaseDbnResults(model, groups[0][0]) : model, origin);

  const results: CaseCalcResult[] = [];
  for (const group of groups) {
    throwIfCancelled(options.signal);
    const shown = showCaseDbnResults(model, group[0]);
    results.push(...(await calculateGroup(shown, { ...origin, dataSetIds: group })));
  }
  // Asked for a, b, c with the groups [a, c] and [b], the answers arrive as a, c, b and are put
  // back in order here. An id that was not asked for counts as place 0.
  const place = ({ id }: CaseCalcResult) => Math.max(0, caseIds.indexOf(id));
  return results.sort((a, b) => place(a) - place(b));
}

/**
 * Has the same error name as an aborted fetch, so callers need to test for one name only.
 */
export function throwIfCancelled(signal: AbortSignal | null | undefined): void {
  if (signal?.aborted) throw new DOMException('Calculation cancelled', 'AbortError');
}

/** Cases that read the same answers of the dynamic networks are calculated together. */
function groupCasesByDbnResults(model: Model, caseIds: string[]): string[][] {
  const perCase = model.networks.filter(({ dbnCaseResults }) => Object.keys(dbnCaseResults ?? {}).length);
  if (!perCase.length) return [caseIds];
  // The key joins, for each such network, the time mark of the answer the case sees: its own, or
  // else the shared one. Cases without own answers therefore share a key, and one with a newer
  // answer gets another.
  const versionsOf = (caseId: string) =>
    perCase
      .map(
        ({ id, dbnCaseResults, dbnResult }) =>
          `${id}:${(entryOf(dbnCaseResults!, caseId) ?? dbnResult)?.at ?? ''}`,
      )
      .join('|');
  return [...groupedBy(caseIds, versionsOf).values()];
}

/** The model as the case sees it: its own answers of the dynamic networks as the only ones. */
export function showCaseDbnResults(model: Model, caseId: string): Model {
  // Returns the same object when the case has no answers of its own, so nothing is copied
  // needlessly.
  if (!model.networks.some(({ dbnCaseResults }) => entryOf(dbnCaseResults, caseId))) return model;
  const networks = model.networks.map((network) => {
    const dbnResult = entryOf(network.dbnCaseResults, caseId);
    return dbnResult ? { ...network, dbnResult } : network;
  });
  return { ...model, networks };
}

function calcRequestExtras({
  flags,
  calcId,
  particle,
  logPeOnly,
  takeOffered,
  takeOffers,
}: CalcRequestExtras): CalcRequestExtras {
  // Options that are off, and an empty list of offers, are left out of the request altogether.
  return {
    ...(flags && { flags }),
    ...(calcId && { calcId }),
    ...(particle && { particle }),
    ...(logPeOnly && { logPeOnly }),
    ...(takeOffered && { takeOffered }),
    ...(takeOffers?.length && { takeOffers }),
  };
}

/** Where and for which document a request is made. */
interface Sending {
  server: string;
  document: Model;
  /**
   * The text that a token is remembered under. It has to be made from the document beside it, or a
   * later run would send a token for something else.
   */
  modelJson: string;
  modelId?: string;
}

async function calculateOnce(model: Model, options: CalculateOptions): Promise<CaseCalcResult[]> {
  const { server = apiRoot(), networkIds, dataSetIds, keepResults } = options;
  const { calculated = model, particle, storedOnly, coreDbn, dbnPrecision } = options;
  // The bases are added to copies of the cases before sending, for the engine that this run will
  // use.
  const cases = model.dataSets
    .filter(({ id }) => !dataSetIds || dataSetIds.includes(id))
    .map((each) => withBases(each, calculated, particle ? 'particle' : 'dd'));
  const { json, standIns } = await engineModel(model, {
    networkIds,
    server: options.server,
    coreDbn: !!coreDbn,
  });
  const caseIds = cases.map(({ id }) => id);
  registerDistinctDraws(caseIds, standIns);
  // The prepared document may name networks differently from the model, so the names from standIns
  // come before those that were asked for.
  const fields: CalcRequest = {
    dataSets: keepResults ? cases : cases.map((each): Case => ({ ...each, results: [] })),
    ...(networkIds && { networkIds: standIns.networkIds ?? networkIds }),
    ...(storedOnly?.length && { storedOnly }),
    ...calcRequestExtras(options),
    ...(standIns.particlePriors.length && { particlePrior: standIns.particlePriors }),
    ...(coreDbn && { dbnRuns: coreDbn, ...(dbnPrecision && { dbnPrecision }) }),
  };
  const sending = { server, document: json, modelJson: documentText(json), modelId: model.id };

  // The engine then holds another document, with the answers in the places of the dynamic networks.
  const known = isCombineAll(model) || coreDbn ? null : tokenForDocument(server, sending.modelJson);
  // Null from the first attempt means that the engine no longer has the document: the token is
  // forgotten and the document sent whole. Other failures are thrown by attempt and not tried
  // again.
  let outcome = known ? await attempt(sending, known, fields, options) : null;
  if (known && !outcome) forgetModelToken(known);
  outcome ??= await attempt(sending, null, fields, options);
  // The whole document was refused as not held as well, so a further attempt would change nothing.
  if (!outcome) throw new Error('calculation failed: the engine did not accept the model');

  if (!options.ownModel)
    for (const each of cases) rememberHeldBases(model.id, heldPart(each, networkIds), !!networkIds);
  // The answer's own token comes first, then the one remembered for this model. It is written into
  // what each case retains, so that later reads can name the calculation they mean.
  const token = outcome.token ?? tokenForModel(server, model) ?? undefined;
  const results = outcome.dataSets.map(({ retained, ...result }): CaseCalcResult => {
    const held = retained && { ...retained, ...(token && { token }) };
    return { ...result, ...(held && { retained: held }) };
  });
  if (token && results.length) await tellCalculated(options, results, token);
  return results;
}

/** The case with the bases of the networks that were calculated. */
function heldPart(each: Case, networkIds: string[] | undefined): Case {
  // Networks outside this run were not calculated, so their bases must not be recorded as new.
  const own = Object.entries(each.bases ?? {}).filter(([id]) => !networkIds || networkIds.includes(id));
  return { ...each, bases: Object.fromEntries(own) };
}

async function tellCalculated(
  { onCasesCalculated }: CalculateOptions,
  results: CaseCalcResult[],
  token: string,
) {
  // The calculation has succeeded by now, and a receiver that throws must not turn it into a
  // failure.
  try {
    await onCasesCalculated?.(
      results.map(({ id }) => id),
      token,
    );
  } catch (error) {
    console.error('[calculateStream] onCasesCalculated failed', error);
  }
}

interface Outcome {
  dataSets: CaseCalcResult[];
  token?: string;
}

/** One request; null when the engine no longer holds the model. */
async function attempt(
  sending: Sending,
  token: string | null,
  fields: CalcRequest,
  options: CalculateOptions,
): Promise<Outcome | null> {
  const response = await openStream(modelOrTokenBody(sending.document, token, fields), options);
  let outcome: Outcome | undefined;
  let failure: Error | undefined;
  let stale = false;
  // Reads on to the end also after an error, because a later event may say more. Nothing is thrown
  // inside the loop for an error event; the choice is made below.
  for await (const told of streamEvents(response)) {
    const event = told.type === 'error' ? translated(told) : told;
    if (event.type === 'progress') options.onProgress?.(event.current ?? 0, event.total ?? 0, event.message);
    else if (event.type === 'result') outcome = readAnswer(event, sending, options);
    else if (event.type === 'error' && isModelNotCached(event)) stale = true;
    else if (event.type === 'error') failure = failureOf(event, failure);
  }
  // Comes before the failure, since the caller can mend this one by sending the document.
  if (stale) return null;
  if (failure) throw failure;
  // A connection that closes early ends the loop like a finished one; the lack of a result tells
  // them apart.
  if (!outcome) throw new Error('calculation stream ended without a result');
  return outcome;
}

async function openStream(body: object, { server, signal }: CalculateOptions): Promise<Response> {
  let response: Response;
  try {
    response = await fetchRoute('calculate/stream', body, { server, signal });
  } catch (error) {
    // A cancel passes unchanged. Marked as unavailable, it would look like an engine that cannot
    // be reached.
    if ((error as Error).name === 'AbortError') throw error;
    throw markedError(`stream endpoint unreachable: ${(error as Error).message}`, { unavailable: true });
  }
  const type = response.headers.get('Content-Type') ?? 'no content-type';
  // A status of 200 is not enough: an HTML page, say, would be read as a stream without events and
  // end in a less telling error.
  if (response.ok && response.body && type.includes('text/event-stream')) return response;
  throw markedError(`stream endpoint unavailable (${response.status}, ${type})`, { unavailable: true });
}

async function* streamEvents(response: Response): AsyncGenerator<CalcStreamEvent> {
  // Where the bridge supplies events that are already parsed, they are passed on directly;
  // otherwise the bytes of the response are split and parsed below.
  const events = streamedEvents(response)?.getReader();
  if (events) {
    for (let event = await events.read(); !event.done; event = await events.read())
      yield event.value as CalcStreamEvent;
    return;
  }
  const reader = response.body!.getReader();
  const decoder = new TextDecoder();
  const splitter = new SseEventSplitter();
  for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
    // A piece may end in the middle of a character of several bytes. With stream set, the decoder
    // keeps the first part until the next piece brings the rest.
    for (const block of splitter.push(decoder.decode(piece.value, { stream: true }))) {
      const event = eventOf(block);
      if (event) yield event;
    }
  }
}

function eventOf(block: string): CalcStreamEvent | null {
  // Only the first data line of a block is read. Blocks without one, or with text that is not
  // JSON, give null and are skipped, so the stream goes on.
  const line = block.split('\n').find((each) => each.startsWith('data:'));
  try {
    return line === undefined ? null : JSON.parse(line.slice('data:'.length));
  } catch {
    return null;
  }
}

function readAnswer(answer: CalcAnswer, sending: Sending, options: CalculateOptions): Outcome {
  const { server, modelJson, modelId } = sending;
  const { dataSets = [], modelToken, run, warnings, engine, ess } = answer;
  // After a coreDbn run the token is remembered without this document's text, so a later run does
  // not take the engine's document for this one. A model made for one run leaves the remembered
  // token alone.
  if (!options.ownModel) rememberModelToken(server, options.coreDbn ? '' : modelJson, modelToken, modelId);
  for (const { id, dbnResults } of dataSets) if (dbnResults) options.onDbnResults?.(id, dbnResults);
  addRunResources(run);
  if (warnings?.length) options.onWarnings?.(warnings);
  // Engine and ess are told once for the whole answer and are copied into each case.
  return { dataSets: dataSets.map((each) => caseResult(each, { engine, ess })), token: modelToken };
}

function caseResult(answer: CaseAnswer, whole: Pick<CalcAnswer, 'engine' | 'ess'>): CaseCalcResult {
  const { id, results, diagnostics, runStopReason, sharpen, modelCouldBuyTotal, precisionTable } = answer;
  const retained = retainedOf(answer);
  return {
    id,
    results,
    ...whole,
    diagnostics,
    ...(runStopReason && { runStopReason }),
    ...(sharpen && { sharpen }),
    ...(modelCouldBuyTotal && { modelCouldBuyTotal }),
    ...(precisionTable && { precisionTable }),
    ...(retained && { retained }),
  };
}

/** By network; the engine also counts for the whole case. */
function retainedOf({ retained = {} }: CaseAnswer): RetainedParticles | undefined {
  // From { case: { count: 1000 }, dam: { count: 1000 }, b: { count: 0 } } only dam remains. If no
  // network holds particles, the answer is undefined and the case gets no retained field.
  const nets = Object.entries(retained)
    .filter(([network, held]) => network !== 'case' && held?.count > 0)
    .map(([network, { count, countUsed }]) => [
      network,
      { count, ...(typeof countUsed === 'number' && { countUsed }) },
    ]);
  return nets.length ? { nets: Object.fromEntries(nets) } : undefined;
}

function observationRefusedFrom({
  reason,
  message,
  observation,
}: CalcFailure): EngineObservationRefusedError | undefined {
  if (reason !== 'observation_unreadable') return undefined;
  // An empty message becomes undefined, so that the default text of the error applies.
  return new EngineObservationRefusedError(message || undefined, observation);
}

/** A refused finding says more than what the engine reports after it. */
function failureOf(event: CalcFailure, earlier: Error | undefined): Error {
  // The engine may report a general failure after the finding it refused; the first one names the
  // case and node and is therefore kept.
  if (earlier instanceof EngineObservationRefusedError) return earlier;
  if (event.reason === 'cancelled') return cancelledError();
  // The reason stays on the error, so callers can tell failures apart without reading the message.
  return (
    observationRefusedFrom(event) ??
    Object.assign(new Error(event.message || 'calculation error'), { reason: event.reason })
  );
}
