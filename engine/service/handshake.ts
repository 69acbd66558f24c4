import { PROTOCOL_UNSUPPORTED, SidecarError } from '../../common/protocol/errorCodes';

/** The protocol that this service speaks, and the oldest that it understands. */
const PROTOCOL = '0.36';
const OLDEST_PROTOCOL = '0.27';

/** Answers a client's first request, or refuses a client that speaks another protocol. */
export function handshake({ protocol }: Record<string, unknown>, engine: string) {
  if (typeof protocol !== 'string' || !/^\d+\.\d+$/.test(protocol)) {
    throw refusal(`"${protocol}" is no protocol version`, 'CLIENT_UNKNOWN');
  }
  const spoken = `This app speaks protocol ${protocol}, the engine service ${OLDEST_PROTOCOL} to ${PROTOCOL}`;
  if (compare(protocol, PROTOCOL) > 0)
    throw refusal(`${spoken}: the engine service is too old.`, 'SIDECAR_TOO_OLD');
  if (compare(protocol, OLDEST_PROTOCOL) < 0) throw refusal(`${spoken}: update the app.`, 'CLIENT_TOO_OLD');
  return { engine, protocol: PROTOCOL, pid: process.pid };
}

function refusal(message: string, fit: string) {
  return new SidecarError(message, PROTOCOL_UNSUPPORTED, { fit });
}

function compare(a: string, b: string): number {
  const [majorA, minorA] = a.split('.').map(Number);
  const [majorB, minorB] = b.split('.').map(Number);
  return majorA - majorB || minorA - minorB;
}
