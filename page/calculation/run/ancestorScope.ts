import type { Case, Model } from '../../../common/document/documentTypes';
import type { CaseCalcResult } from '../../../common/routes/calculationTypes';
import { calculatePerCase } from '../../engine/client/calculatePerCase';
import type { CalculateOptions } from '../../engine/client/calculateStream';
import { commonSourceIds } from '../../engine/commonSources/sharedHubs';
import { networkNeedsCalc } from '../../model/cases/caseCalcStatus';
import { networkById } from '../../model/document/modelLookUps';
import { upstreamNetworks } from '../../model/networks/networkOrder';

type ScopeOptions = Omit<CalculateOptions, 'networkIds' | 'flags' | 'keepResults' | 'dataSetIds'> & {
  targetIds: string[];
  dataSetIds: string[];
};

interface ScopeAnswer {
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
  const above = new Set(targetIds.flatMap((id) => upstreamNetworks(model, id)));
  const scope = ancestorScope(model, targetIds, cases);
  const results = await calculatePerCase(model, {
    ...options,
    networkIds: scope,
    flags: [],
    // The engine reads what is not calculated again from them.
    keepResults: true,
    storedOnly: commonSourceIds(model),
  });
  return { results, scope, reused: [...above].filter((id) => !scope.includes(id)) };
}

/** The targets and the networks above them that lack results, in the order found. */
export function ancestorScope(model: Model, targetIds: readonly string[], cases: readonly Case[]): string[] {
  const needsWork = (id: string) => {
    const network = networkById(model, id);
    return !!network && cases.some((each) => networkNeedsCalc(network, each));
  };
  const above = targetIds.flatMap((id) => upstreamNetworks(model, id));
  return [...new Set([...targetIds, ...above.filter(needsWork)])];
}
