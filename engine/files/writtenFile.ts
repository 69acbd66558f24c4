import { createWriteStream } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { createGzip } from 'node:zlib';
import { errorSentence } from '../../common/files/systemErrors';
import { Refusal } from '../work/refusal';

/** What a route that writes a file answers: clients then take the file. */
export interface WrittenFile {
  path: string;
  contentType: string;
  headers?: Record<string, string>;
}

/** Writes the pieces where the request wants them. A file that can't be finished is not left there. */
export async function writeFileFor(
  out: unknown,
  pieces: Iterable<string | Uint8Array>,
  { gzip = false } = {},
): Promise<string> {
  if (typeof out !== 'string' || !isAbsolute(out))
    throw new Refusal('The whole path of the file to write is needed.');
  const unfinished = `${out}.part`;
  try {
    // Private: draws may tell of what the model knows.
    const target = createWriteStream(unfinished, { mode: 0o600 });
    if (gzip) await pipeline(Readable.from(pieces), createGzip(), target);
    else await pipeline(Readable.from(pieces), target);
    await rename(unfinished, out);
    return out;
  } catch (error) {
    await rm(unfinished, { force: true });
    throw error;
  }
}

/** A failure of such a route carries a number, by which clients tell it from a file. */
export async function answeredFile(write: () => Promise<WrittenFile>): Promise<WrittenFile> {
  try {
    return await write();
  } catch (error) {
    if ((error as Error).name === 'CancelledError') throw error;
    if (error instanceof Refusal) throw new Refusal(error.message, { code: 400, ...error.members });
    throw new Refusal(errorSentence(error), { code: 500 });
  }
}
