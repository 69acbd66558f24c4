import type { Case } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';

/** Whether the network's figures in the case come from the particle engine, exact ones included. */
export function isOnParticles<Each extends Pick<Case, 'engine' | 'diagnostics'>>(
  each: Each | null | undefined,
  networkId: string | undefined,
): each is Each {
  // A case may have networks of both engines. Only that of particles tells how many there were.
  if (!each?.diagnostics || !networkId) return each?.engine === 'particle';
  const { particles, ess } = entryOf(each.diagnostics, networkId) ?? {};
  return particles !== undefined || ess !== undefined;
}
