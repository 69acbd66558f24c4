/** A small file can unpack to gigabytes; nothing of use here is larger than this. */
export const UNPACKED_LIMIT = 512 * 1024 * 1024;

export async function gunzipBytes(bytes: Uint8Array, limit = UNPACKED_LIMIT): Promise<Uint8Array> {
  return decompressBytes(bytes, 'gzip', limit);
}

/** The unpacked bytes; unpacking stops with an error once they are more than `limit`. */
export async function decompressBytes(
  bytes: Uint8Array,
  scheme: CompressionFormat,
  limit = UNPACKED_LIMIT,
): Promise<Uint8Array> {
  const reader = new Blob([bytes as Uint8Array<ArrayBuffer>])
    .stream()
    .pipeThrough(new DecompressionStream(scheme))
    .getReader();
  const chunks: Uint8Array[] = [];
  let size = 0;
  for (;;) {
    const { done, value } = await reader.read().catch(() => {
      throw new Error('The file is damaged: it could not be unpacked.');
    });
    if (done) return joined(chunks, size);
    chunks.push(value);
    size += value.length;
    if (size > limit) {
      // The answer is settled; how the abandoned stream ends no longer matters.
      reader.cancel().catch(() => undefined);
      throw new Error('The file is too large when unpacked.');
    }
  }
}

function joined(chunks: Uint8Array[], size: number): Uint8Array {
  const whole = new Uint8Array(size);
  let offset = 0;
  for (const chunk of chunks) {
    whole.set(chunk, offset);
    offset += chunk.length;
  }
  return whole;
}
