/*
 * Makes random ids, falling back to weaker random sources when a call throws, and joins ids into
 * string keys that tell nodes and links apart across networks.
 */
import type { NetworkLink } from './documentTypes';

/** A random UUID of version 4. */
export function newUuid(): string {
  try {
    return crypto.randomUUID();
  } catch {
    // Missing outside secure contexts.
    return uuidOfBytes(randomBytes());
  }
}

function randomBytes() {
  try {
    return crypto.getRandomValues(new Uint8Array(16));
  } catch {
    return Uint8Array.from({ length: 16 }, () => Math.floor(Math.random() * 256));
  }
}

function uuidOfBytes(bytes: Uint8Array) {
  // Sets the version digit to 4 and the variant digit to 8, 9, a or b: 0xff becomes 0x4f here and
  // 0xbf below.
  bytes[6] = (bytes[6] & 0x0f) | 0x40;
  bytes[8] = (bytes[8] & 0x3f) | 0x80;
  const hex = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
  return hex.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5');
}

/** Names a node across networks. */
export function nodeKey(networkId: string, nodeId: string): string {
  return `${networkId}\0${nodeId}`;
}

export function networkOfKey(key: string): string {
  return key.split('\0', 1)[0];
}

export function nodeOfKey(key: string): string {
  // Without a separator indexOf gives -1, so the whole key comes back.
  return key.slice(key.indexOf('\0') + 1);
}

/** Tells the links between networks apart. */
export function networkLinkKey(link: NetworkLink): string {
  const ends = [link.sourceNetwork, link.sourceNode, link.targetNetwork, link.targetNode];
  // A step that is absent, not finite or below 1 in size adds nothing; 3 adds "s3".
  const step =
    link.step !== undefined && Number.isFinite(link.step) && Math.abs(link.step) >= 1
      ? [`s${link.step}`]
      : [];
  return ['mpl', ...ends, ...step].join('|');
}
