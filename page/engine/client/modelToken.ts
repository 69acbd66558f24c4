import { listNames } from '../../../common/bridge/repeatedLists';
import type { Model } from '../../../common/document/documentTypes';
import type { EngineReply } from '../../../common/routes/calculationTypes';
import { apiRoot } from '../../model/bridge/engineAddress';

/** The engine's name for a document that it still holds. */
interface ModelTokenSlot {
  server: string;
  /** What `documentText` gives for the document. */
  modelJson: string;
  token: string;
  modelId?: string;
}

/** The page keeps the newest one alone. */
let slot: ModelTokenSlot | null = null;
let engineBuild: string | null = null;

const names = listNames();

/** Tells a document from all others. Long data are named, not written out: they change only with their list. */
export function documentText(document: object): string {
  const { params, lists } = names.take(document as Record<string, unknown>);
  if (!lists.length) return JSON.stringify(document);
  return JSON.stringify([params, lists.map(({ path, name }) => [path, name])]);
}

export function rememberModelToken(
  server: string,
  modelJson: string,
  token: string | null | undefined,
  modelId?: string,
): void {
  if (token) slot = { server, modelJson, token, modelId };
}

/** Forgets the token, or only this one when another has taken its place. */
export function forgetModelToken(token?: string): void {
  if (!token || slot?.token === token) slot = null;
}

/** For a request that needs just this document. */
export function tokenForDocument(server: string, modelJson: string): string | null {
  return slot?.server === server && slot.modelJson === modelJson ? slot.token : null;
}

/** For a request that reads what was calculated from the model, whatever was changed since. */
export function tokenForModel(server: string, model: Pick<Model, 'id'>): string | null {
  const fits = slot?.server === server && (!model.id || slot.modelId === model.id);
  return fits ? slot!.token : null;
}

export function tokenForModelId(server: string, modelId: string | undefined): string | null {
  return modelId ? tokenForModel(server, { id: modelId }) : null;
}

export function heldToken(): string | null {
  return slot?.token ?? null;
}

export function hasWarmModel(server = apiRoot(), modelId?: string): boolean {
  return tokenForModel(server, { id: modelId }) !== null;
}

/** What a request says: the document, or its token where the engine holds it. */
export function modelOrTokenBody(document: object | null, token: string | null, fields: object = {}): object {
  return { ...(token ? { modelToken: token } : { model: document }), ...fields };
}

/** The engine has dropped the document that the token named. */
export function isModelNotCached(answer: EngineReply | null | undefined): boolean {
  return answer?.reason === 'model_not_cached';
}

/** Notes the build of the engine that answers now. */
export function setEngineBuild(build: string | null | undefined): void {
  engineBuild = build || null;
}

export function currentEngineBuild(): string | null {
  return engineBuild;
}
