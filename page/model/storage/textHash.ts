/** The SHA-256 of the text's UTF-8 bytes in hexadecimal; `shortHash` where the page has no digest function. */
export async function sha256Hex(text: string | Uint8Array<ArrayBuffer>): Promise<string> {
  const isText = typeof text === 'string';
  const subtle = globalThis.crypto?.subtle;
  if (!subtle) return shortHash(isText ? text : new TextDecoder().decode(text));
  const bytes = new Uint8Array(
    await subtle.digest('SHA-256', isText ? new TextEncoder().encode(text) : text),
  );
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

/** 32 bits in hexadecimal: enough to notice a change, at once. */
export function shortHash(text: string): string {
  let hash = 5381;
  for (let i = 0; i < text.length; i++) hash = (Math.imul(hash, 33) + text.charCodeAt(i)) | 0;
  return (hash >>> 0).toString(16);
}
