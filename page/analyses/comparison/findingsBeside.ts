import { planCrossNetworkCalculation } from '../../../common/document/crossNetworkPlan';
import type { Model, Observation } from '../../../common/document/documentTypes';
import { modelDefaultEngine } from '../../../common/document/engineChoice';
import type { CaseEvidence } from '../../../common/routes/comparisonRouteTypes';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { upstreamNetworks } from '../../model/networks/networkOrder';
import { type FactQuestion, nodeName } from './factQuestion';

/**
 * What the case says of networks that are not compared, but from which this one reads. It is no fact to explain: it
 * holds whatever is asked.
 */
export function findingsBeside(
  model: Model,
  { dataSetId, networkIds }: Pick<FactQuestion, 'dataSetId' | 'networkIds'>,
  networkId: string,
): Observation[] {
  const { groups } = planCrossNetworkCalculation(model, modelDefaultEngine(model) === 'particle');
  const together = groups.find((group) => group.networkIds.includes(networkId))?.networkIds ?? [networkId];
  const read = new Set(together.flatMap((id) => [id, ...upstreamNetworks(model, id)]));
  const beside = [...read].filter((id) => !networkIds.includes(id));
  const { observations = [] } = caseById(model, dataSetId) ?? {};
  return beside.flatMap((id) =>
    observations
      .filter(({ network, constantName }) => !constantName && (!network || network === id))
      .filter(({ node }) => networkById(model, id)?.nodes.some((each) => each.id === node))
      .map((observation) => ({ ...observation, network: id })),
  );
}

/** "Rain (Sky)": the nodes with such findings, for any of the compared networks. */
export function namesBeside(model: Model, question: FactQuestion): string[] {
  const names = question.networkIds.flatMap((id) =>
    findingsBeside(model, question, id).map(
      ({ network, node }) =>
        `${nodeName(model, network!, node)} (${networkById(model, network)?.name || network})`,
    ),
  );
  return [...new Set(names)];
}

/** How likely findings are when others are known: `both` is the evidence of all, `known` that of the others. */
export function evidenceGiven(both: CaseEvidence, known: CaseEvidence): CaseEvidence {
  if (both.log == null || known.log == null) return both;
  const se = Math.hypot(both.se ?? 0, known.se ?? 0);
  const isTold = both.se != null && known.se != null;
  return { ...both, log: both.log - known.log, ...(isTold && { se }), exact: !!both.exact && !!known.exact };
}
