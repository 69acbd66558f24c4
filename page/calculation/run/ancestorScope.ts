import type { Case, EngineName, Model } from '../../../common/document/documentTypes';
import { particleCountOf } from '../../../common/document/particleSettings';
import type { CaseCalcResult } from '../../../common/routes/calculationTypes';
import { calculatePerCase } from '../../engine/client/calculatePerCase';
import type { CalculateOptions } from '../../engine/client/calculateStream';
import { warmTokenFor } from '../../engine/client/modelToken';
import { networkNeedsCalc } from '../../model/cases/caseCalcStatus';
import { groupOfNetwork } from '../../model/networks/groups';
import { upstreamNetworks } from '../../model/networks/networkOrder';
import { networkById } from '../../model/store/storeModelHelpers';

type ScopeOptions = Omit<CalculateOptions, 'networkIds' | 'flags' | 'keepResults' | 'dataSetIds'> & {
  targetIds: string[];
  dataSetIds: string[];
};

export interface ScopeAnswer {
  results: CaseCalcResult[];
  /** The networks that were calculated. */
  scope: string[];
  /** The networks above the targets whose results were read instead. */
  reused: string[];
}

/** Calculates the targets, and of the networks that they read only those that need it. */
export async function calculateScopeWithAncestors(
  model: Model,
  { targetIds, ...options }: ScopeOptions,
): Promise<ScopeAnswer> {
  const cases = model.dataSets.filter(({ id }) => options.dataSetIds.includes(id));
  const isWarm = options.particle ? warmNetworks(model, cases) : undefined;
  const scope = ancestorScope(model, targetIds, cases, options.particle ? 'particle' : 'dd', isWarm);
  const above = new Set(targetIds.flatMap((id) => upstreamNetworks(model, id)));
  const results = await calculatePerCase(model, {
    ...options,
    networkIds: scope,
    flags: [],
    // The engine reads what is not calculated again from them.
    keepResults: true,
  });
  return { results, scope, reused: [...above].filter((id) => !scope.includes(id)) };
}

type NetworkTest = (networkId: string) => boolean;

/** The networks of which the engine still holds the draws of every case, as many as are wanted now. */
function warmNetworks(model: Model, cases: Case[]): NetworkTest | undefined {
  const token = warmTokenFor(model);
  if (!token || !cases.length) return undefined;
  const count = particleCountOf(model.settings?.particle);
  return (id) =>
    cases.every(({ retained }) => retained?.token === token && retained.nets[id]?.count === count);
}

/** The targets and what must be calculated with them, in the order found. */
export function ancestorScope(
  model: Model,
  targetIds: readonly string[],
  cases: readonly Case[],
  engine: EngineName,
  isWarm: NetworkTest = () => false,
): string[] {
  const scope = new Set(targetIds);
  const needsWork: NetworkTest = (id) => {
    const network = networkById(model, id);
    if (!network) return false;
    const now = network.settings?.engine ?? engine;
    return cases.some((each) => {
      const before = resultsEngineOf(model, id, each);
      return networkNeedsCalc(network, each) || (!!before && before !== now);
    });
  };
  const addWithAncestors = (id: string) => {
    for (const above of upstreamNetworks(model, id)) if (needsWork(above)) scope.add(above);
  };
  for (const id of targetIds) addWithAncestors(id);

  if (engine === 'particle') {
    const open = [...targetIds];
    const followed = new Set(open);
    while (open.length) {
      const reader = open.pop();
      for (const { sourceNetwork: source, targetNetwork, type = 'Marginals' } of model.links ?? []) {
        if (targetNetwork !== reader || followed.has(source)) continue;
        if (type !== 'Marginals' && type !== 'MarginalForward') continue;
        if (networkById(model, source)?.settings?.engine === 'dd') continue;
        if (type === 'MarginalForward' && !needsWork(source) && isWarm(source)) continue;
        followed.add(source);
        scope.add(source);
        open.push(source);
      }
    }
  }
  // What is calculated together needs its group whole.
  for (const id of scope) {
    if (targetIds.includes(id)) continue;
    for (const member of groupOfNetwork(model.groups, id)?.members ?? []) {
      if (scope.has(member) || !needsWork(member)) continue;
      scope.add(member);
      addWithAncestors(member);
    }
  }
  return [...scope];
}

/** Which engine the network's results come from, as far as they show it. */
export function resultsEngineOf(model: Model, networkId: string, { results }: Case): EngineName | undefined {
  const nodes = new Set(networkById(model, networkId)?.nodes.map(({ id }) => id));
  const own = results.filter(({ network = networkId, node }) => network === networkId && nodes.has(node));
  const isSampled = own.some(
    ({ smoothCurve, summaryStatistics: ss }) =>
      smoothCurve ||
      (ss &&
        (ss.percentiles ||
          ss.percentileSamplingErrors ||
          ss.particleSamplingError !== undefined ||
          ss.exact)),
  );
  if (isSampled) return 'particle';
  return own.some(({ summaryStatistics: ss }) => ss?.entropyError !== undefined) ? 'dd' : undefined;
}
