import type { MessageHead } from '../work/readHead';

const HEAD_BYTES = 1024;
const USUAL_ORDER =
  /^\s*\{\s*(?:"jsonrpc"\s*:\s*"2\.0"\s*,\s*)?"id"\s*:\s*(\d{1,15}|"[^"\\]{0,200}")\s*,\s*"method"\s*:\s*("[^"\\]{1,200}")\s*,\s*"params"\s*:/;
const ID = /"id"\s*:\s*(\d{1,15}|"[^"\\]{0,200}")/;

/** Id and method of a long request whose members stand in the usual order, from its first bytes alone. */
export function usualHead(body: Uint8Array): MessageHead | undefined {
  const found = USUAL_ORDER.exec(Buffer.from(body.slice(0, HEAD_BYTES)).toString('utf8'));
  return found ? { id: JSON.parse(found[1]), method: JSON.parse(found[2]) } : undefined;
}

/** The id that an unreadable request seems to have, so that its sender learns what became of it. */
export function idIn(head: string): number | string | null {
  const found = ID.exec(head);
  return found ? JSON.parse(found[1]) : null;
}
