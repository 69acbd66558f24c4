/*
 * Saves a calculation's particles as a file or to a cloud service, finds and deletes cloud sets,
 * and loads a set back into the engine. Saving needs the token of a calculation that the engine
 * still holds. Loading goes the other way: the engine returns a token, which is remembered for the
 * model so that later calls can read the set like a calculation. Saving and loading throw when
 * they fail, whereas the signature and cloud set queries answer with an empty list or false.
 */
import type { Model } from '../../../common/document/documentTypes';
import type { NetworkDiagnostics, NodeResult } from '../../../common/document/resultTypes';
import type { ParticleSetLocations } from '../../../common/routes/analysisRouteTypes';
import { apiRoot } from '../../model/bridge/engineAddress';
import { modelWithCasesForEngine } from '../client/engineDocument';
import { particlesToRead, rememberHeldBases, withBases } from '../client/heldBases';
import { documentText, modelOrTokenBody, rememberModelToken, tokenForModel } from '../client/modelToken';
import { getEngineVersion } from './engineVersion';
import { given, heldFileFailure } from './particleRoutes';
import { askRoute, fetchRoute, goodAnswer, type RouteOptions, requireNetworks } from './routeClient';

/**
 * Apart from `token` and `location`, the members go into the request under their own names,
 * without the falsy ones.
 */
export interface SaveParticleSet {
  /** Of the case's calculation; by default that of the model. */
  token?: string;
  dataSet?: string;
  header?: unknown;
  user?: string;
  signature?: string;
  modelName?: string;
  modelHash?: string;
  appVersion?: string;
  note?: string;
  precision?: unknown;
  location?: 'local' | 'cloud';
}

/**
 * A local save hands the bytes to the caller to store; a cloud save has no bytes to give, just the
 * id of the set.
 */
type SavedParticleSet =
  | { location: 'local'; filename: string; signature?: string; bytes: ArrayBuffer }
  | { location: 'cloud'; filename: string; signature?: string; cloudId?: string };

const NOTHING_TO_SAVE =
  'No particles to save — recalculate with the particle engine, then save the particle set.';

/** The calculation's particles, to be loaded again in place of a calculation. */
export async function saveParticleSet(
  model: Model,
  { token: ownToken, location, ...fields }: SaveParticleSet,
  { server = apiRoot() }: RouteOptions = {},
): Promise<SavedParticleSet> {
  requireNetworks(model);
  // A case calculated on its own has its own token, which takes precedence over the model's.
  const token = ownToken ?? tokenForModel(server, model);
  if (!token) throw new Error(NOTHING_TO_SAVE);
  const isCloud = location === 'cloud';
  const read = particlesToRead(model, fields.dataSet);
  // `location` is sent for the cloud alone; a request without it is answered with the file.
  const body = modelOrTokenBody(null, token, { ...given(fields), ...read, ...(isCloud && { location }) });
  const response = await fetchRoute('tools/particles/save', body, { server });
  if (!response.ok) throw await heldFileFailure(response, token, NOTHING_TO_SAVE, 'Save particle set failed');
  const filename = particleSetFileName(fields.modelName, fields.dataSet, new Date());
  // The two replies differ in form: the cloud one is JSON with the id and signature, the local one
  // is the file itself with its signature in a header.
  if (isCloud) {
    const { id, signature } = (await response.json()) as { id?: string; signature?: string };
    return { filename, location, cloudId: id, signature: signature || undefined };
  }
  const signature = response.headers.get('x-particle-set-signature') || undefined;
  return { bytes: await response.arrayBuffer(), filename, signature, location: 'local' };
}

/** "Dam c1 2026-03-02-09-05-03.qups" */
export function particleSetFileName(
  modelName: string | undefined,
  caseId: string | undefined,
  at: Date,
): string {
  // Each run of characters other than letters, digits, "_", ".", "-" and spaces becomes one
  // underscore, so "Flood/Risk: draft" gives "Flood_Risk_ draft". A name of nothing but spaces is
  // empty after the trim and takes the default.
  const name = (modelName || 'particle-set').replace(/[^\p{L}\d_. -]+/gu, '_').trim() || 'particle-set';
  // The time is UTC. The first 19 characters leave out the milliseconds and the Z, and colons,
  // which file names may not allow, become hyphens.
  const time = at.toISOString().slice(0, 19).replace(/[T:]/g, '-');
  return `${[name, caseId, time].filter(Boolean).join(' ')}.qups`;
}

/** One case's signature: calculations with the same one give the same particles. */
export interface CalculationSignature {
  /** The case. */
  dataSet?: string;
  signature?: string;
}

/**
 * Returns an empty list for a model without networks, a refusal or a failed request, so a caller
 * can't tell these from a model that has no signatures.
 */
export async function getCalculationSignatures(
  model: Model,
  options: RouteOptions = {},
): Promise<CalculationSignature[]> {
  if (!model?.networks) return [];
  try {
    const body = { model: await modelWithCasesForEngine(model) };
    const { ok, answer } = await askRoute('tools/particles/signature', body, { server: options.server });
    return (ok && (answer?.results as { cases?: CalculationSignature[] } | undefined)?.cases) || [];
  } catch {
    return [];
  }
}

/** The saved sets of a cloud service that match a calculation. */
export async function lookupCloudParticleSets(
  signature: string | undefined,
  options: RouteOptions = {},
): Promise<Record<string, unknown>[]> {
  // Without a signature there is nothing to match, and no request is made.
  const answer = signature ? await askSets({ signature }, options) : null;
  return answer?.enabled && Array.isArray(answer.sets) ? answer.sets : [];
}

export async function deleteCloudParticleSet(
  setId: string | undefined,
  options: RouteOptions = {},
): Promise<boolean> {
  // True only when the engine confirms the deletion; a missing id or a failed request gives false.
  return !!setId && !!(await askSets({ delete: setId }, options))?.deleted;
}

/**
 * Lookup and deletion share one route, and the member in the body tells them apart. Null stands
 * for any failure.
 */
async function askSets(body: object, { server }: RouteOptions) {
  const reply = await askRoute('tools/particles/sets', body, { server }).catch(() => null);
  return reply?.ok ? reply.answer : null;
}

/**
 * Either `fileBase64` or `setId` is required; with both, `setId` is used.
 */
export interface LoadParticleSet {
  /** The case that it is for. */
  dataSet: string;
  /** The file's bytes as Base64 text. */
  fileBase64?: string;
  /** A set of the cloud service. */
  setId?: string;
  token?: string;
}

interface LoadedParticleSet {
  results: NodeResult[];
  engine: 'particle';
  ess?: number;
  diagnostics?: Record<string, NetworkDiagnostics>;
  modelToken?: string;
}

/** Gives the engine a saved calculation, as if it had just been made. */
export async function loadParticleSet(
  model: Model,
  { dataSet, fileBase64, setId, token }: LoadParticleSet,
  { server = apiRoot() }: RouteOptions = {},
): Promise<LoadedParticleSet> {
  requireNetworks(model);
  if (!fileBase64 && !setId)
    throw new Error('loadParticleSet: provide fileBase64 (desktop) or setId (cloud)');
  // A token spares sending the model; without one the engine gets the model with its cases.
  const document = token ? null : await modelWithCasesForEngine(model);
  const set = setId ? { setId } : { file: fileBase64 };
  const body = modelOrTokenBody(document, token ?? null, { dataSet, ...set });
  const reply = await askRoute('tools/particles/load', body, { server });
  const answer = goodAnswer(reply, 'Load particle set failed') as Partial<LoadedParticleSet>;
  const { results = [], ess, diagnostics, modelToken } = answer;
  // The new token is tied to the exact text that was sent. When the caller passed a token, no text
  // was sent and nothing is remembered here.
  if (document) rememberModelToken(server, documentText(document), modelToken, model.id);
  // A case that is not in the model skips this step, and the results are still returned.
  const each = model.dataSets.find(({ id }) => id === dataSet);
  if (each) rememberHeldBases(model.id, withBases(each, model, 'particle'), false);
  return {
    results,
    engine: 'particle',
    ...(ess !== undefined && { ess }),
    ...(diagnostics && { diagnostics }),
    ...(modelToken && { modelToken }),
  };
}

export async function getParticleSetLocations(options: RouteOptions = {}): Promise<ParticleSetLocations> {
  // An engine that says nothing of locations, or doesn't answer, counts as local only: local needs
  // an explicit false to be off, cloud an explicit true to be on.
  const { local, cloud } = (await getEngineVersion(options))?.particleSetLocations ?? {};
  return { local: local !== false, cloud: cloud === true };
}
