import { availableParallelism } from 'node:os';
import type { EngineVersionInfo } from '../../common/routes/analysisRouteTypes';
import { engineText } from '../work/buildFacts';
import { runtimeName } from '../work/memory';
import { threadsFor } from '../work/pool';
import { Refusal } from '../work/refusal';
import type { Service } from '../work/serviceState';

/** What clients may count on beyond the plain routes. A flag goes on with the code that serves it. */
const CAPABILITIES = {
  calculationMode: true,
  dbnPerCase: true,
  dbnCalculationMode: true,
  sharedOneWay: true,
  sharpenUnreached: true,
  takeOffered: false,
  dbnPlan: true,
};

/** Kinds of exact routes that clients cannot know by themselves. */
const EXACT_KINDS: string[] = [];

export function version(_: unknown, { build, memoryLimit, pool, held }: Service): EngineVersionInfo {
  const { coreBuild, coreParticleBuild, apiBuild, serverBuild } = build;
  const used = process.memoryUsage.rss();
  return {
    version: engineText(build),
    coreBuild,
    coreParticleBuild,
    apiBuild,
    serverBuild,
    java: runtimeName(),
    threads: pool.threads(),
    processors: availableParallelism(),
    memoryMax: memoryLimit,
    memoryUsed: used,
    memoryLive: held.bytes(),
    // The runtime's own parts and the results are not told apart: all of it is in use.
    memoryCommitted: used,
    memoryNonHeap: 0,
    caps: CAPABILITIES,
    routeKinds: { exact: EXACT_KINDS },
    particleSetLocations: { local: true, cloud: false },
  };
}

/** Sets the number of calculation threads; 0 leaves it to the machine. */
export function threads(body: Record<string, unknown>, { pool }: Service) {
  if (body.threads !== undefined) {
    if (!(Number(body.threads) >= 0))
      throw new Refusal('The number of threads must be 0 (automatic) or more.');
    pool.resize(threadsFor(body.threads));
  }
  return { threads: pool.threads(), processors: availableParallelism() };
}

/** Stops every request that goes by this `calcId`; those requests answer "cancelled". */
export function cancelCalculation({ calcId }: Record<string, unknown>, { runs }: Service) {
  if (typeof calcId !== 'string' || calcId === '')
    throw new Refusal('Which calculation? "calcId" is missing.');
  return runs.cancel(calcId);
}

/** Saved sets lie with the clients: there is no cloud store to look into. */
export function particleSets() {
  return { enabled: false };
}
