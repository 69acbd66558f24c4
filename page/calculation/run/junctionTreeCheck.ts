import type { Model } from '../../../common/document/documentTypes';
import { inspectJunctionTrees } from '../../engine/client/junctionTreeInspection';
import {
  iterationsForConvergence,
  judgeJunctionTreeFeasibility,
} from '../../engine/planning/junctionTreeFeasibility';
import { readAppSettings } from '../../model/storage/appSettings';
import { networkFingerprint } from '../../model/store/fingerprints';
import { useModelStore } from '../../model/store/modelStore';
import { smallestConvergence } from './calculationScope';

/** What was last found to fit. Findings change nothing in it, and each of them may start a calculation. */
let knownToFit = '';

function sizeKey(model: Model, ddNetworks: string[]) {
  const networks = model.networks.filter(({ id }) => ddNetworks.includes(id)).map(networkFingerprint);
  return [...networks, JSON.stringify(model.links), model.settings?.convergence].join('\n');
}

/** Whether the size of these networks must be asked for. */
export function isSizeUnknown(model: Model, ddNetworks: string[]): boolean {
  return ddNetworks.length > 0 && sizeKey(model, ddNetworks) !== knownToFit;
}

interface Checked {
  /** The networks on dynamic discretisation. */
  ddNetworks: string[];
  log: string;
}

/**
 * Why these networks are too large for dynamic discretisation; null when they are not. A calculation that will
 * be heavy goes on with a warning. When the engine cannot tell, the calculation itself will.
 */
export async function junctionTreeRefusal(
  model: Model,
  { ddNetworks, log }: Checked,
  signal: AbortSignal,
): Promise<string | null> {
  const key = sizeKey(model, ddNetworks);
  const { particle, setCalcWarning } = useModelStore.getState();
  try {
    const simNodeStates = iterationsForConvergence(smallestConvergence(model, ddNetworks));
    const estimates = await inspectJunctionTrees(model, { signal, simNodeStates });
    const { engineThreads } = readAppSettings();
    const { level, message } = judgeJunctionTreeFeasibility(estimates, ddNetworks, { engineThreads });
    if (level === 'block')
      return particle ? `A network pinned to the DD engine is too heavy for it. ${message}` : message;
    if (level === 'warn') {
      setCalcWarning({ level, message });
      if (!particle) console.warn(`${log} junction-tree feasibility:`, level, message);
    } else knownToFit = key;
  } catch (error) {
    const what = particle ? 'mixed DD-pin feasibility probe' : 'feasibility probe';
    if (!signal.aborted && !(error as { unavailable?: boolean }).unavailable)
      console.warn(`${log} ${what} failed (proceeding):`, error);
  }
  return null;
}
