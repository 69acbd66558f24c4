/*
 * Turns a failed calculation into text for the user and, where findings contradict each other,
 * searches for the cases responsible. An error's reason code selects advice to append, and a run's
 * outcome and error text shrink to a short phrase. The search recalculates the cases one after
 * another, so it costs up to one engine run per case and takes the caller's abort signal. The
 * particle setting is read from the store, while the model is handed in.
 */
import type { Model } from '../../../common/document/documentTypes';
import { calculatePerCase } from '../../engine/client/calculatePerCase';
import { reasonOf } from '../../engine/routes/routeClient';
import { useModelStore } from '../../model/store/modelStore';
import { blockedEntryMessages } from '../../rules/entries/entryChecks';

export const NO_STREAM_MESSAGE =
  'The engine has no streaming calculate endpoint (a stale or half-built engine), so this calculation would run without progress and could not be cancelled. Nothing was calculated. Restart the engine (Settings > Engine) and calculate again.';

/**
 * Keyed by the reason code that reasonOf reads from an error; a code without an entry leaves the
 * engine's message as it is.
 */
const ADVICE: Partial<Record<string, string>> = {
  out_of_memory:
    "Dynamic Discretisation can't fit this model's junction tree in memory. Run it on the TRAVEX engine (Model settings → Engine), or use a coarser DD convergence — a larger tolerance, e.g. 0.01 — to discretise less finely (you can also raise the engine memory in Settings).",
  too_many_particles:
    'Use fewer particles (Model settings → Engine), or raise the engine memory in Settings.',
};

/** The engine's message in plain words, and with advice where there is some. */
export function cleanEngineError(error: Error): string {
  const advice = ADVICE[reasonOf(error) ?? ''];
  return advice ? `${error.message}\n\n${advice}` : error.message;
}

/** A few words on why a run did not end well. */
export function failureReasonWords(outcome: string, error: string | null | undefined): string {
  if (outcome === 'cancelled') return 'was cancelled';
  const text = error?.trim();
  if (!text) return 'failed';
  if (/out of memory|OutOfMemory|heap space/i.test(text)) return 'failed: out of memory';
  // Splits only where whitespace follows the punctuation, so "Tolerance 0.01 is too small. Try
  // again." gives "Tolerance 0.01 is too small".
  const sentence = text.split(/(?<=[.!?])\s/, 1)[0].replace(/[.!?]+$/, '');
  // A sentence of 121 characters or more becomes its first 117 and an ellipsis; one of exactly 120
  // stays whole.
  const short = sentence.length > 120 ? `${sentence.slice(0, 117)}…` : sentence;
  return `failed: ${short.charAt(0).toLowerCase()}${short.slice(1)}`;
}

interface Diagnosis {
  message: string;
  /** Case id → why it fails. */
  failing: Record<string, string>;
}

interface FailedRun {
  caseIds: string[];
  /** Null for every network. */
  networkIds: string[] | null;
  message: string;
  signal?: AbortSignal;
}

/** Findings contradict each other: tries each case alone, to say which and why. */
export async function diagnoseInconsistentCases(
  model: Model,
  { caseIds, networkIds, message, signal }: FailedRun,
): Promise<Diagnosis> {
  const failing: Record<string, string> = {};
  const causes: string[] = [];
  for (const id of caseIds) {
    const calculates = await calculatesAlone(model, id, networkIds, signal);
    // One case that could not be tried makes the diagnosis incomplete, so causes found for earlier
    // cases are dropped too and the plain message stands.
    if (calculates === 'unknown') return { message, failing: {} };
    if (calculates) continue;
    // The entry checks see only this case, so what they report belongs to it; the general text is
    // used when they find nothing.
    const blocked = blockedEntryMessages({
      ...model,
      dataSets: model.dataSets.filter((each) => each.id === id),
    });
    const found = blocked.length ? blocked : [contradictionText(id)];
    causes.push(...found);
    failing[id] = found.join(' ; ');
  }
  // Each case calculated alone, so there is nobody to blame.
  if (!causes.length) return { message, failing };
  const head = causes.length > 1 ? 'Likely causes:' : 'Likely cause:';
  return { message: `${message}\n\n${head}\n${causes.map((cause) => `• ${cause}`).join('\n')}`, failing };
}

async function calculatesAlone(
  model: Model,
  caseId: string,
  networkIds: string[] | null,
  signal: AbortSignal | undefined,
): Promise<boolean | 'unknown'> {
  try {
    // The figures are thrown away: only whether the call throws matters.
    await calculatePerCase(model, {
      ...(networkIds && { networkIds }),
      dataSetIds: [caseId],
      flags: networkIds ? ['WITH_ANCESTORS'] : [],
      particle: useModelStore.getState().particle,
      signal,
    });
    return true;
  } catch (error) {
    const { name, unavailable } = error as Error & { unavailable?: boolean };
    // A cancel must end the whole search, not count as a failing case; failureOf then sees the
    // aborted signal and reports 'cancelled'.
    if (name === 'AbortError') throw error;
    return unavailable ? 'unknown' : false;
  }
}

function contradictionText(caseId: string) {
  return useModelStore.getState().particle
    ? `Case "${caseId}": the observations have almost zero likelihood under the model (a value too improbable, a measure-zero constraint, or a hard observation on a deterministic node). Use a soft or interval observation, raise the particle count, or widen the model's support.`
    : `Case "${caseId}": the observations are mutually inconsistent (no single value is out of range).`;
}
