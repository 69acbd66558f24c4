/*
 * Fetches files of particles from the engine: fresh draws from a model, or the draws of a
 * calculation that the engine holds. Fresh draws send the model's text, while an export sends the
 * token of an earlier calculation and fails without one. The reply's content type decides the file
 * ending, and its headers tell what is inside. A refusal becomes an Error with the engine's
 * messages; if the engine has dropped the calculation, its token is forgotten too. Saving particle
 * sets uses the same body filter and the same handling of dropped results.
 */
import type { Model } from '../../../common/document/documentTypes';
import type { EngineReply } from '../../../common/routes/calculationTypes';
import { apiRoot } from '../../model/bridge/engineAddress';
import { engineModel } from '../client/engineDocument';
import { particlesToRead } from '../client/heldBases';
import { forgetModelToken, isModelNotCached, modelOrTokenBody, tokenForModel } from '../client/modelToken';
import { translated } from '../otherEngine/translated';
import { fetchRoute, type RouteOptions, requireNetworks } from './routeClient';

export interface ParticleFile {
  bytes: ArrayBuffer;
  /** The kind of file, as its name ends. */
  ext: string;
}

interface GenerateParticles {
  rows: number;
  seed?: number;
  network?: string;
  discretiseContinuous?: boolean;
  header?: unknown;
  gzip?: boolean;
  format?: string;
}

/** Draws from the model as it is, without any findings. */
export async function generateParticlesCsv(
  model: Model,
  { rows, seed, network, discretiseContinuous, header, gzip, format }: GenerateParticles,
  options: RouteOptions = {},
): Promise<ParticleFile> {
  requireNetworks(model);
  // Written as a negation so that NaN is refused as well as 0 and negative numbers.
  if (!(rows > 0)) throw new Error('rows must be a positive integer');
  const { json } = await engineModel(model, { server: options.server });
  // `rows` and `seed` stay outside `given`, which would drop a seed of 0.
  const fields = {
    rows,
    seed,
    ...given({ network, discretiseContinuous, header, gzip, format }),
  };
  const body = modelOrTokenBody(json, null, fields);
  const response = await fetchRoute('tools/particles/generate', body, { server: options.server });
  if (!response.ok) throw await fileFailure(response, 'Export particles failed');
  return { bytes: await response.arrayBuffer(), ext: fileKind(response, ['parquet', 'gzip']) };
}

interface ExportParticles {
  network?: string;
  dataSet?: string;
  header?: unknown;
  gzip?: boolean;
  format?: string;
  /** Only so many draws. */
  count?: number;
}

export interface ExportedParticles extends ParticleFile {
  /** How many networks are in the file. */
  networks?: number;
  /** The columns that were drawn from an exact law. */
  exactLawColumns: string[];
}

const NO_PARTICLES = 'No particles available — recalculate with the particle engine, then export particles.';

/** The draws of a calculated case. */
export async function exportParticlesCsv(
  model: Model,
  { network, dataSet, header, gzip, format, count = 0 }: ExportParticles,
  { server = apiRoot() }: RouteOptions = {},
): Promise<ExportedParticles> {
  requireNetworks(model);
  const token = tokenForModel(server, model);
  if (!token) throw new Error(NO_PARTICLES);
  // 12.7 becomes 12. Zero, a negative number, NaN or a fraction below 1 ends as 0, which `given`
  // leaves out, so no limit is sent.
  const most = count > 0 ? Math.trunc(count) : 0;
  const read = particlesToRead(model, dataSet);
  const fields = given({ network, dataSet, header, gzip, format, count: most, ...read });
  const response = await fetchRoute('tools/particles/export', modelOrTokenBody(null, token, fields), {
    server,
  });
  // The token goes along so that it can be forgotten if the engine no longer has the calculation.
  if (!response.ok) throw await heldFileFailure(response, token, NO_PARTICLES, 'Export particles failed');
  // A missing header reads as 0 and other text as NaN; in both cases `networks` is left out of the
  // result.
  const networks = Number(response.headers.get('x-particle-networks'));
  return {
    bytes: await response.arrayBuffer(),
    ext: fileKind(response, ['gzip', 'zip', 'parquet']),
    ...(networks > 0 && Number.isFinite(networks) && { networks }),
    exactLawColumns: exactLawColumnsOf(response),
  };
}

/** The members that say something. */
export function given(fields: object): object {
  // Drops every falsy value: false, 0, NaN, an empty text, null and undefined. A member whose 0 or
  // false has a meaning must be added to the body separately.
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value));
}

/**
 * From a word in the content type to the file's ending.
 */
const KINDS: Record<string, string> = { gzip: 'csv.gz', zip: 'zip', parquet: 'parquet' };

/**
 * The first word of `order` found in the content type wins. "gzip" contains "zip", so a list with
 * both must name gzip first, or "application/gzip" would end as zip. No match, or no content type,
 * gives csv.
 */
function fileKind(response: Response, order: string[]) {
  const type = response.headers.get('Content-Type')?.toLowerCase() ?? '';
  const found = order.find((word) => type.includes(word));
  return found ? KINDS[found] : 'csv';
}

async function fileFailure(response: Response, fallback: string): Promise<Error> {
  const answer = await refusalOf(response);
  // An empty list of messages joins to an empty text, so the fallback with the status is used then
  // too.
  return new Error(answer?.messages?.join('\n') || `${fallback} (${response.status})`);
}

/** The same for a file made of results that the engine may have dropped. */
export async function heldFileFailure(
  response: Response,
  token: string,
  dropped: string,
  fallback: string,
): Promise<Error> {
  // A body can be read only once, and `fileFailure` reads it again, hence the clone.
  if (!isModelNotCached(await refusalOf(response.clone()))) return fileFailure(response, fallback);
  // Otherwise the next export would find the same token and run into the same refusal.
  forgetModelToken(token);
  return new Error(dropped);
}

/**
 * A body that is not JSON gives null, and the callers then fall back on the status.
 */
async function refusalOf(response: Response): Promise<EngineReply | null> {
  const answer = (await response.json().catch(() => null)) as EngineReply | null;
  return answer && translated(answer);
}

/**
 * A missing header, broken JSON or JSON that is not a list gives an empty list: the file itself is
 * good, so this must not fail the export.
 */
function exactLawColumnsOf({ headers }: Pick<Response, 'headers'>): string[] {
  try {
    const columns: unknown = JSON.parse(headers.get('x-exact-law-columns') ?? '[]');
    return Array.isArray(columns) ? columns.map(String) : [];
  } catch {
    return [];
  }
}

const MOST_NAMED = 6;

/** A sentence to put after another one. */
export function exactLawNotice(columns: string[], ext: string): string {
  // Comes before the check for no columns, so a zip gets this sentence whatever `columns` holds.
  if (ext === 'zip')
    return ' manifest.json lists, for each network, the columns drawn from an exact law rather than taken from the calculation’s particles.';
  const count = columns.length;
  if (!count) return '';
  // With 8 columns the first 6 are named, followed by "and 2 more"; with exactly 6 nothing is
  // added.
  const more = count > MOST_NAMED ? ` and ${count - MOST_NAMED} more` : '';
  const names = columns.slice(0, MOST_NAMED).join(', ') + more;
  return count === 1
    ? ` 1 column is drawn from its exact law, not taken from the calculation’s particles: ${names}.`
    : ` ${count} columns are drawn from their exact law, not taken from the calculation’s particles: ${names}.`;
}
