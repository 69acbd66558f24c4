import type { Model } from '../../../common/document/documentTypes';
import type { EngineReply } from '../../../common/routes/calculationTypes';
import type { FailureReason } from '../../../common/routes/failureReasons';
import { apiRoot } from '../../model/bridge/engineAddress';
import { engineFetch } from '../../model/bridge/engineFetch';
import {
  documentText,
  forgetModelToken,
  isModelNotCached,
  modelOrTokenBody,
  rememberModelToken,
  tokenForDocument,
  tokenForModel,
  tokenForModelId,
} from '../client/modelToken';
import { translated } from '../otherEngine/translated';

export interface RouteOptions {
  /** In place of the page's own engine. */
  server?: string;
  signal?: AbortSignal | null;
}

/** What callers may ask of a failure beside its message. */
interface FailureMarks {
  /** The engine can't be reached or lacks the route. */
  unavailable?: true;
  cancelled?: true;
  classicalRouteMissing?: true;
  reason?: FailureReason;
}

export function markedError(message: string, marks: FailureMarks): Error & FailureMarks {
  return Object.assign(new Error(message), marks);
}

/** Why the engine refused; nothing where only the user can act on it. */
export function reasonOf(error: unknown): FailureReason | undefined {
  return error instanceof Error ? (error as FailureMarks).reason : undefined;
}

export const NEEDS_CURRENT_ENGINE = 'Needs the current engine: this engine build cannot read this figure.';

/** The engine lacks the route. */
export class EngineUnavailableError extends Error {
  override name = 'EngineUnavailableError';
  readonly unavailable = true;

  constructor() {
    super(NEEDS_CURRENT_ENGINE);
  }
}

/** One answer of a route. `answer` is null when it was no JSON. */
export interface RouteReply {
  ok: boolean;
  status: number;
  answer: EngineReply | null;
}

/** Posts a body (JSON text, or what is to be written as such); without a body it is a GET. */
export async function askRoute(
  route: string,
  body?: object | string,
  { server = apiRoot(), signal }: RouteOptions = {},
): Promise<RouteReply> {
  const response = await fetchRoute(route, body, { server, signal });
  const answer = (await response.json().catch(() => null)) as EngineReply | null;
  const isRefusal = answer && answer.status !== 'success';
  return { ok: response.ok, status: response.status, answer: isRefusal ? translated(answer) : answer };
}

/** The same for a route that may answer with a file. */
export function fetchRoute(
  route: string,
  body?: object | string,
  { server = apiRoot(), signal }: RouteOptions = {},
): Promise<Response> {
  const post = { method: 'POST', headers: { 'Content-Type': 'application/json' }, body };
  return engineFetch(`${server}/public/v1/${route}`, { ...(body !== undefined && post), signal });
}

/** The answer, when it is a success; else an error with the engine's own words, or with `fallback` and the status. */
export function goodAnswer({ ok, status, answer }: RouteReply, fallback: string, joint = '\n'): EngineReply {
  if (ok && answer?.status === 'success') return answer;
  throw failure({ status, answer }, fallback, joint);
}

/** The member that a successful answer must have. */
export function answerMember<Member extends keyof EngineReply>(
  reply: RouteReply,
  member: Member,
  fallback: string,
  joint?: string,
): NonNullable<EngineReply[Member]> {
  const value = goodAnswer(reply, fallback, joint)[member];
  if (value === undefined || value === null) throw failure(reply, fallback, joint);
  return value;
}

function failure({ status, answer }: Omit<RouteReply, 'ok'>, fallback: string, joint = '\n') {
  const message = answer?.messages?.join(joint) || `${fallback} (${status})`;
  return markedError(message, { reason: answer?.reason as FailureReason | undefined });
}

/**
 * Asks a route that reads the engine document, by its token where the engine still holds it, else with the
 * whole. Null when the engine did not accept even that.
 */
export async function askWithDocument(
  route: string,
  { id }: Pick<Model, 'id'>,
  document: Model,
  fields: object,
  { server = apiRoot(), signal }: RouteOptions = {},
): Promise<RouteReply | null> {
  const modelJson = documentText(document);
  const ask = async (token: string | null) => {
    const reply = await askRoute(route, modelOrTokenBody(document, token, fields), { server, signal });
    return isModelNotCached(reply.answer) ? null : reply;
  };
  const token = tokenForDocument(server, modelJson);
  let reply = token ? await ask(token) : null;
  if (token && !reply) forgetModelToken(token);
  reply ??= await ask(null);
  if (reply?.answer?.status === 'success') rememberModelToken(server, modelJson, reply.answer.modelToken, id);
  return reply;
}

const NOT_CALCULATED =
  'This case has not been calculated with the particle engine yet — calculate this case with TRAVEX first.';
const NO_LONGER_LOADED =
  'The particle-engine results for this case are no longer loaded — recalculate with TRAVEX, then retry.';

/** The results that a request reads: those of a model, or of the model with this id. */
export type HeldResults = { model: Model } | { modelId: string | undefined };

interface HeldTexts {
  notCalculated?: string;
  noLongerLoaded?: string;
}

/** Asks a route that reads results which the engine holds. The model is never sent in their place. */
export async function askHeld(
  route: string,
  held: HeldResults,
  fields: object,
  { server = apiRoot(), signal }: RouteOptions = {},
  { notCalculated = NOT_CALCULATED, noLongerLoaded = NO_LONGER_LOADED }: HeldTexts = {},
): Promise<RouteReply> {
  const token = 'model' in held ? tokenForModel(server, held.model) : tokenForModelId(server, held.modelId);
  if (!token) throw markedError(notCalculated, { reason: 'not_calculated' });
  const reply = await askRoute(route, modelOrTokenBody(null, token, fields), { server, signal });
  if (!isModelNotCached(reply.answer)) return reply;
  forgetModelToken(token);
  throw markedError(noLongerLoaded, { reason: 'model_not_cached' });
}

export function requireNetworks(model: Model | null | undefined, message = 'No model'): asserts model {
  if (!model?.networks) throw new Error(message);
}
