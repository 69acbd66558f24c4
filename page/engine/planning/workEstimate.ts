import type { Model, Network } from '../../../common/document/documentTypes';
import { effectiveEngine, isCombineAll, modelDefaultEngine } from '../../../common/document/engineChoice';
import { DEFAULT_PARTICLE_COUNT } from '../../../common/document/particleSettings';
import { networksInLinkOrder } from '../../model/networks/networkOrder';
import { iterationsForConvergence } from './junctionTreeFeasibility';

/** A model of this work or less is calculated after each edit. */
const SMALL_MODEL_WORK = 4000;
/** A full calculation that takes longer than this is not started by itself. */
export const AUTO_CALC_LIMIT_MS = 1500;

/** What the work on every network of a model depends on. */
interface WorkContext {
  model: Model;
  runIsParticle: boolean;
  combineAll: boolean;
  modelConvergence: number;
  modelParticles: number;
  /** Of the one calculation that combines all networks. */
  fusedParticles: number;
  hasEvidence: boolean;
}

function workContext(model: Model): WorkContext {
  const particles = model.settings?.particle?.count ?? DEFAULT_PARTICLE_COUNT;
  return {
    model,
    runIsParticle: modelDefaultEngine(model) === 'particle',
    combineAll: isCombineAll(model),
    modelConvergence: model.settings?.convergence ?? 0.01,
    modelParticles: particles,
    fusedParticles: particles,
    hasEvidence: model.dataSets.some(({ observations }) =>
      observations.some(({ constantName, entries }) => !constantName && entries?.length > 0),
    ),
  };
}

/** The work of one case, in units that only compare with one another. */
function networkWork(network: Network, context: WorkContext): number {
  const { model, combineAll, runIsParticle, fusedParticles, modelParticles, hasEvidence } = context;
  if (combineAll || effectiveEngine(network, runIsParticle, model) === 'particle') {
    const particles = combineAll ? fusedParticles : modelParticles;
    return network.nodes.length * (particles / 100) * (hasEvidence ? 3 : 1);
  }
  const simulated = 2 * iterationsForConvergence(network.settings?.convergence ?? context.modelConvergence);
  return network.nodes.reduce((sum, { configuration }) => sum + (configuration.simulated ? simulated : 1), 0);
}

export function modelWork(model: Model): number {
  const context = workContext(model);
  const work = model.networks.reduce((sum, network) => sum + networkWork(network, context), 0);
  return work * caseCount(model);
}

/**
 * Small enough to calculate after each edit; the time of the last full calculation decides when it is known. A quick one
 * that was saved with the model speaks for it too.
 */
export function isSmallModel(model: Model, lastFullCalcMs?: number | null): boolean {
  if (lastFullCalcMs != null) return lastFullCalcMs <= AUTO_CALC_LIMIT_MS;
  const engine = modelDefaultEngine(model);
  const saved = model.runHistory?.findLast((run) => run.scope === 'all' && run.engine === engine);
  return modelWork(model) <= SMALL_MODEL_WORK || (saved?.ms ?? Infinity) <= AUTO_CALC_LIMIT_MS;
}

interface WorkEntry {
  id: string;
  name: string;
  nodeCount: number;
  work: number;
  /** The work done before this network, and after it. */
  cumStart: number;
  cumEnd: number;
}

interface WorkEntries {
  entries: WorkEntry[];
  total: number;
}

/** The networks (all, or those listed) in the order in which they are calculated. */
export function workEntries(model: Model, networkIds?: Iterable<string>): WorkEntries {
  const context = workContext(model);
  let total = 0;
  const entries = networksInLinkOrder(model, networkIds).map((network) => {
    const work = networkWork(network, context) * caseCount(model);
    const cumStart = total;
    total += work;
    return {
      id: network.id,
      name: network.name,
      nodeCount: network.nodes.length,
      work,
      cumStart,
      cumEnd: total,
    };
  });
  return { entries, total };
}

interface WorkPosition {
  entry: WorkEntry;
  index: number;
  count: number;
  nodeInNetwork: number;
}

/** Where a calculation is likely to be when this share of it is done. */
export function workPosition({ entries, total }: WorkEntries, fraction: number): WorkPosition | null {
  if (!entries.length || !(total > 0)) return null;
  const position = Math.min(total, Math.max(0, fraction * total));
  const found = entries.findIndex(({ cumEnd }) => cumEnd > position);
  const index = found < 0 ? entries.length - 1 : found;
  const entry = entries[index];
  const share = entry.work ? (position - entry.cumStart) / entry.work : 0;
  const nodeInNetwork = Math.min(entry.nodeCount, Math.max(0, Math.round(share * entry.nodeCount)));
  return { entry, index, count: entries.length, nodeInNetwork };
}

function caseCount({ dataSets }: Model) {
  return Math.max(1, dataSets.length);
}
