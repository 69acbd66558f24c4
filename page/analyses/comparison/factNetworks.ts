import type { Model, Network } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { withoutGeneratedNetworks } from '../../model/networks/ownedNetworks';
import { caseFacts } from './comparisonFacts';

/** The networks that can explain the findings of a case. Dynamic ones have theirs in a time table. */
export function comparableByFacts(model: Model): Network[] {
  return withoutGeneratedNetworks(model).networks.filter((network) => !isDynamicNetwork(network));
}

/** Those that a new comparison begins with: the ones observed in the case, else all. */
export function networksToCompare(model: Model, caseId: string): string[] {
  const ids = comparableByFacts(model).map(({ id }) => id);
  const observed = ids.filter((id) => caseFacts(model, caseId, [id]).length);
  return observed.length >= 2 ? observed : ids;
}

/** The nodes whose findings name several values, each with a weight: nobody can say how likely a network makes that. */
export function uncertainFindings(model: Model, caseId: string, networkIds: readonly string[]): string[] {
  const names = (caseById(model, caseId)?.observations ?? []).flatMap(({ network, node, entries }) =>
    entries.length < 2
      ? []
      : networkIds
          .filter((id) => !network || network === id)
          .flatMap((id) => networkById(model, id)?.nodes.find((each) => each.id === node)?.name ?? []),
  );
  return [...new Set(names)];
}
