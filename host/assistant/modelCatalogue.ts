/*
 * Fetches the provider's model lists, turns their entries into ModelInfo and keeps the last
 * non-empty list in memory together with the key it was fetched for. A turn is served from that
 * cache while it is fresh; the settings fetch anew each time. Both ways lead through the one
 * function that writes the two module variables, so a list loaded for the settings also serves the
 * next turns. A failed request is handed on as an error text beside an empty list instead of being
 * thrown.
 */
import type { ModelInfo, ModelList, ModelNeed } from '../../common/bridge/assistantTypes';
import { readLlmKey } from './assistantKey';
import { unavailableReason } from './modelNotes';
import { unsuitableReason } from './modelSuitability';
import { fetchBounded, providerAddress } from './providerRequest';

/** What is read of an entry in the provider's list. */
interface WireModel {
  id?: string;
  name?: string;
  pricing?: { prompt?: string; completion?: string };
  supported_parameters?: string[];
  context_length?: number;
  top_provider?: { context_length?: number; max_completion_tokens?: number | null };
  architecture?: { output_modalities?: string[] };
}

const CATALOG_TTL_MS = 30 * 60_000;
/** So long no turn waits again for a list that did not come. */
const NO_CATALOG_TTL_MS = 5 * 60_000;
const CATALOG_TIMEOUT_MS = 15_000;
const KEY_MODELS = '/api/v1/models/user';
const ALL_MODELS = '/api/v1/models';
const NO_MODELS =
  'Your OpenRouter key can’t use any models. In your OpenRouter account, check the allowed providers and models, ' +
  'and the “free endpoints that may publish prompts” privacy setting.';

/**
 * Bound to the key, since another key may be allowed other models. It has no age limit of its own:
 * callers decide how old is too old.
 */
let cache: { at: number; key: string; models: ModelInfo[] } | undefined;
let failure: { at: number; key: string } | undefined;

/** The models for a turn. An old list serves when no new one comes. */
export async function getCatalog(): Promise<ModelInfo[]> {
  const key = await readLlmKey();
  if (cache?.key === key && Date.now() - cache.at < CATALOG_TTL_MS) return cache.models;
  // A list from 10:00 is stale at 10:31. If the refresh fails then, turns until 10:36 skip the
  // request and get the old list at once. A changed key matches neither variable, so it is tried
  // immediately.
  if (failure?.key !== key || Date.now() - failure.at >= NO_CATALOG_TTL_MS) await refreshed();
  // The key is compared again because a failed refresh leaves the cache of an earlier key in
  // place; then the answer is an empty list.
  return cache?.key === key ? cache.models : [];
}

/** A fresh list for the settings, with the reason at each model that does not suit. */
export async function listModels(need: ModelNeed): Promise<ModelList> {
  const { models, error } = await refreshed();
  // Models that the provider refused are left out, while unsuitable ones stay in and carry their
  // reason.
  const shown = models
    .filter(({ id }) => !unavailableReason(id))
    .map((model) => {
      const unsuitable = unsuitableReason(model, need);
      // A copy, because these objects are also the cached ones, and the reason depends on the need
      // of this call.
      return unsuitable ? { ...model, unsuitable } : model;
    });
  // An error does not mean an empty list: it also accompanies the fallback to all models.
  return { models: shown, ...(error && { error }) };
}

async function refreshed() {
  const key = await readLlmKey();
  const list = await fetchCatalogModels(key);
  const at = Date.now();
  // An empty result never replaces a good list. The fallback list of all models counts as a
  // success here and is cached like the key's own.
  if (list.models.length) cache = { at, key, models: list.models };
  failure = list.models.length ? undefined : { at, key };
  return list;
}

/** The models that the key can use; all models when that list fails. */
async function fetchCatalogModels(key: string): Promise<ModelList> {
  if (!key) return fetchCatalog(ALL_MODELS, key);
  const own = await fetchCatalog(KEY_MODELS, key);
  if (own.models.length) return own;
  // The request succeeded and named no model, so the key itself is restricted. Falling back to all
  // models would hide that.
  if (!own.error) return { models: [], error: NO_MODELS };
  const all = await fetchCatalog(ALL_MODELS, key);
  const error = all.models.length
    ? `Couldn’t load the models your key can use (${own.error}). Showing all models, so some may be blocked by your access policy.`
    : `Couldn’t load the model list (${own.error}; ${all.error ?? 'empty'}). Check your connection and try again.`;
  return { models: all.models, error };
}

async function fetchCatalog(path: string, key: string): Promise<ModelList> {
  const headers: Record<string, string> = key ? { Authorization: `Bearer ${key}` } : {};
  try {
    // The limit holds for each request, so a failed first list and its fallback can take twice as
    // long together.
    const deadline = Date.now() + CATALOG_TIMEOUT_MS;
    const { ok, status, statusText, body } = await fetchBounded(providerAddress(path), { headers }, deadline);
    // An empty body adds nothing after the status; a long one is cut to 200 characters.
    if (!ok) return { models: [], error: `${status} ${statusText}${body && `: ${body.slice(0, 200)}`}` };
    // A body of "null" parses without an error, hence the empty object. Text that is no JSON
    // throws and ends in the catch below.
    const { data } = JSON.parse(body) ?? {};
    return { models: Array.isArray(data) ? data.flatMap(modelInfo).sort(freeFirst) : [] };
  } catch (error) {
    return { models: [], error: (error as Error).message || 'network error' };
  }
}

/**
 * Gives a list of one or none, so that flatMap drops entries without an id.
 */
function modelInfo(entry: WireModel | null): ModelInfo[] {
  if (!entry?.id) return [];
  const { id, pricing, top_provider: provider, architecture } = entry;
  const supports = (...parameters: string[]) =>
    parameters.some((each) => entry.supported_parameters?.includes(each));
  // Stays undefined when no price can be read, so an unknown price is not taken for a free model;
  // "0" gives 0.
  const promptPrice = price(pricing?.prompt);
  return [
    {
      id,
      name: entry.name || id,
      free: id.endsWith(':free') || (promptPrice === 0 && price(pricing?.completion) === 0),
      promptPrice,
      structured: supports('response_format', 'structured_outputs'),
      reasoning: supports('reasoning', 'include_reasoning'),
      tools: supports('tools'),
      contextLength: entry.context_length ?? provider?.context_length,
      maxCompletionTokens: provider?.max_completion_tokens ?? undefined,
      ...(architecture?.output_modalities?.includes('audio') && { audio: true }),
    },
  ];
}

/** The provider gives prices as text. */
function price(text: string | undefined) {
  const value = Number.parseFloat(text ?? '');
  return Number.isNaN(value) ? undefined : value;
}

function freeFirst(one: ModelInfo, other: ModelInfo) {
  // Free minus paid is 1 or -1; two of a kind give 0 and fall through to the order of names.
  return Number(other.free) - Number(one.free) || one.name.localeCompare(other.name);
}
