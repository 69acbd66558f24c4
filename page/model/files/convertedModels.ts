/*
 * Sends model files to the engine and turns its JSON answers into models, or into errors worded
 * for the user. An older binary file travels as base64, and its answer may point to a job that is
 * then polled until it ends. Another tool's file is named by its path, and its first answer is
 * final. On both ways text observations that are numbers become numbers before the model is handed
 * on. The notice about a foreign conversion is built separately from its warnings and format.
 */
import type { Model } from '../../../common/document/documentTypes';
import { apiRoot } from '../bridge/engineAddress';
import { engineFetch } from '../bridge/engineFetch';
import { numericObservationValues } from '../document/readModelText';
import { bytesToBase64 } from './saveFiles';

/** A model read from another tool's file. */
interface ForeignConversion {
  model: Model;
  /** What did not convert as it was. */
  warnings: string[];
  /** The other software's format. */
  formatTitle: string;
}

/**
 * Every field is optional because the JSON is taken as it comes. The readers treat an absent
 * status or model as a failure.
 */
interface ConversionAnswer {
  status?: string;
  reason?: string;
  messages?: string[];
  results?: { model?: Model; warnings?: string[]; formatTitle?: string } | null;
  /** Where to ask for the answer of a long conversion. */
  pollingUrl?: string;
}

/**
 * The body sent with these is JSON text all the same. Polls use the same headers.
 */
const LEGACY_HEADERS = {
  Accept: 'application/json',
  'Content-Type': 'text/plain; charset=utf-8',
  'Authentication-Mode': 'Anonymous',
};
const JSON_HEADERS = { Accept: 'application/json', 'Content-Type': 'application/json' };
/**
 * The waits rise from 1 second to 5 seconds at the 41st poll. All 200 together make 918 seconds, a
 * good 15 minutes, plus the time of the requests.
 */
const MOST_POLLS = 200;
const LISTED_WARNINGS = 12;

/** Has the engine convert an older binary model file. Its errors are sentences for the user. */
export async function convertLegacyModel(base64: string, name: string): Promise<Model> {
  const body = JSON.stringify({ keepGraphics: true, keepCaseData: true, name, file: base64 });
  let answer: ConversionAnswer | null;
  try {
    answer = await ask('tools/modeljson', LEGACY_HEADERS, body);
  } catch (error) {
    // An answer that is not JSON ends up here too, since parsing happens inside ask. An empty root
    // means there is no address to show.
    const address = apiRoot() || 'the engine sidecar';
    throw new Error(
      `Conversion request failed — is the engine running? (${address}) ${(error as Error).message}`,
    );
  }
  // A null answer becomes an empty object and so fails below. A job still running after the last
  // poll fails there as well, with "unknown error" if it brought no messages.
  const { status, results, messages } = (await settledAnswer(answer)) ?? {};
  if (status !== 'success' || !results?.model)
    throw new Error(`Conversion failed: ${messages?.join('; ') || 'unknown error'}`);
  return numericObservationValues(results.model);
}

export async function convertLegacyFile(file: File): Promise<Model> {
  return convertLegacyModel(bytesToBase64(new Uint8Array(await file.arrayBuffer())), file.name);
}

/** Has the engine convert another tool's file, which it reads from its path. */
export async function importForeignModel(path: string, name: string): Promise<ForeignConversion> {
  let answer: ConversionAnswer | null;
  try {
    answer = await ask('tools/import', JSON_HEADERS, JSON.stringify({ path }));
  } catch (error) {
    throw new Error(`The engine could not be asked to convert ${name}: ${(error as Error).message}`);
  }
  return readForeignConversionAnswer(answer, name);
}

/**
 * Returns for a success that carries a model and throws in every other case. Missing warnings
 * become an empty list, so the notice can count them.
 */
export function readForeignConversionAnswer(
  answer: ConversionAnswer | null,
  name: string,
): ForeignConversion {
  const { status, reason, messages, results } = answer ?? {};
  if (status === 'success' && results?.model)
    return {
      model: numericObservationValues(results.model),
      warnings: results.warnings ?? [],
      formatTitle: results.formatTitle || 'other software',
    };
  // The first message alone is quoted. An unreadable file without one falls through to the general
  // sentence, which then ends in a full stop instead of a colon and a reason.
  const message = messages?.[0];
  if (reason === 'no_such_endpoint')
    throw new Error(
      `The engine is too old to open ${name}. Update it in Zorvik Ventrix (Tools & Environment), then open the file again.`,
    );
  if (reason === 'unreadable_model_file' && message) throw new Error(`${name} could not be read. ${message}`);
  throw new Error(`${name} could not be converted${message ? `: ${message}` : '.'}`);
}

/** What the user is told of a conversion. */
export function foreignConversionNotice(
  { warnings, formatTitle }: Omit<ForeignConversion, 'model'>,
  name: string,
): { title: string; message: string } {
  const count = warnings.length;
  // Zero or negative up to 12 warnings, which leaves out the closing line; 13 warnings give 1.
  const more = count - LISTED_WARNINGS;
  const outcome = !count
    ? ['Everything converted.']
    : [
        `${count === 1 ? 'One thing' : `${count} things`} did not convert as ${count === 1 ? 'it was' : 'they were'}:`,
        ...warnings.slice(0, LISTED_WARNINGS).map((text) => `• ${text.replace(/`([^`]*)`/g, '“$1”')}`),
        ...(more > 0 ? [`…and ${more} more.`] : []),
      ];
  const lines = [
    `${name} was converted to a Zorvik model. The file itself is left as it is: Save asks where to keep the model, as a .cmpx.`,
    '',
    ...outcome,
  ];
  return { title: `Opened from a ${formatTitle} file`, message: lines.join('\n') };
}

/**
 * The HTTP status is not looked at here. Callers judge by the status and reason in the body, and a
 * failed request or unparsable body rejects into their catch.
 */
async function ask(
  route: string,
  headers: Record<string, string>,
  body: string,
): Promise<ConversionAnswer | null> {
  const response = await engineFetch(`${apiRoot()}/public/v1/${route}`, { method: 'POST', headers, body });
  return response.json();
}

/** Waits for the end of a conversion that the engine answers later. A question that fails is asked again. */
async function settledAnswer(first: ConversionAnswer | null): Promise<ConversionAnswer | null> {
  let answer = first;
  for (let polls = 0; polls < MOST_POLLS; polls++) {
    const { status = '', pollingUrl } = answer ?? {};
    // An answer without a polling address is final whatever its status, so every reply has to
    // carry the address again to be followed up.
    if (!pollingUrl || ['success', 'failure', 'rejected'].includes(status)) break;
    await new Promise((resolve) => setTimeout(resolve, Math.min(5000, 1000 + 100 * polls)));
    // A failed poll falls back to the answer before it, which still has its address, so the loop
    // goes on. The failure uses up one of the polls.
    answer = await engineFetch(pollingUrl, { headers: LEGACY_HEADERS })
      .then((response) => response.json())
      .catch(() => answer);
  }
  return answer;
}
