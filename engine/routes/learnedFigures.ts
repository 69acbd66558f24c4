/*
 * Learns a network from a spec by building it and running it through the ordinary calculation of a
 * case. The built nodes, links and observations are wrapped in a throwaway model with one network
 * and one case, and the results are reduced to a mean and standard deviation per node. The
 * caller's context is passed on, except that nothing is kept of the calculation.
 */
import type { LearningKind } from '../../common/document/learningTypes';
import type { ConstructRequest } from '../../common/routes/learningRouteTypes';
import { buildNetwork } from '../learning/build';
import type { LearnedFigures } from '../learning/exportFitted';
import { specOf } from '../learning/kinds/kindTable';
import type { HeldValues, TaskContext } from '../work/taskContext';
import { calculateOn } from './calculateCase';

/** Nobody asks for this calculation again. */
const NOTHING_HELD: HeldValues = {
  // Every lookup misses and every write is dropped, so the calculation can neither reuse nor leave
  // behind a held value.
  get: async () => undefined,
  put: async () => {},
  remove: async () => {},
  keys: async () => [],
};

/** Calculates the network of a spec with its data, and gives the figures of its nodes. */
export async function learnedFigures(
  { construct, spec }: ConstructRequest,
  context: TaskContext,
): Promise<LearnedFigures> {
  const { nodes, links, observations, nodeRoles: roles } = await buildNetwork({ construct, spec });
  const network = 'learned';
  const kind = construct as LearningKind;
  // The fixed seed and count make repeated calls for the same spec draw from the same start.
  const model = {
    id: '',
    networks: [{ id: network, name: 'Learned network', nodes, links }],
    dataSets: [],
    constructs: [{ id: 'construct', kind, network, group: '', spec: specOf(spec), roles }],
    settings: { particle: { count: 4000, seed: 1 } },
  };
  const data = { id: 'case', observations: observations.map((each) => ({ network, ...each })), results: [] };
  // Other workers only know documents that are held.
  const { results } = await calculateOn(
    model,
    { token: '', particle: true, data },
    { ...context, held: NOTHING_HELD },
  );
  // `== null` catches both null and undefined, so a node without a mean is left out of the map
  // while a mean of 0 stays. A missing deviation counts as 0.
  return new Map(
    results.flatMap(({ node, summaryStatistics: found }) =>
      found?.mean == null ? [] : [[node, { mean: found.mean, sd: found.standardDeviation ?? 0 }] as const],
    ),
  );
}
