/*
 * Tries the bytes of a file as a model: they are unpacked into one or more candidate texts, and
 * the first that parses and has a list of networks is returned.
 */
import type { Model } from '../../common/document/documentTypes';
import { gunzipBytes } from '../../common/files/decompress';
import { readZipEntries } from '../../common/files/zipEntries';
import { Refusal } from '../work/refusal';

/** The model in a file that holds it as JSON: plain, gzipped, or as a member of a zip archive. */
export async function olderModel(bytes: Uint8Array): Promise<Model> {
  for (const text of await textsIn(bytes)) {
    const model = modelIn(text);
    if (model) return model;
  }
  throw new Refusal('This file is in an older binary format that this engine cannot read.');
}

async function textsIn(bytes: Uint8Array): Promise<Uint8Array[]> {
  if (bytes[0] === 0x1f && bytes[1] === 0x8b) return [await gunzipBytes(bytes)];
  if (bytes[0] === 0x50 && bytes[1] === 0x4b)
    return (await readZipEntries(bytes)).map((entry) => entry.bytes);
  return [bytes];
}

function modelIn(bytes: Uint8Array): Model | undefined {
  try {
    // Fatal decoding throws at bytes that are not UTF-8, so binary members of an archive are
    // passed over just as broken JSON is.
    const read = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes));
    // The model may stand under `model` or be the whole document; a parsed `null` fails the test
    // below without throwing.
    const model = read?.model ?? read;
    return Array.isArray(model?.networks) ? model : undefined;
  } catch {
    return undefined;
  }
}
