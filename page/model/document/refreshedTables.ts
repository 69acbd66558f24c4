import type { Case, EngineName, Model } from '../../../common/document/documentTypes';
import { modelDefaultEngine, resolvedNetworkEngine } from '../../../common/document/engineChoice';
import type { NodeResult } from '../../../common/document/resultTypes';
import { calculationGroups } from '../basis/calculationGroups';
import { refreshBooleanTables } from '../tables/booleanFunctions';
import { refreshRuleTables } from '../tables/decisionRules';

/**
 * Writes the tables of a file that gates and rules define anew. Results that were calculated from other tables go,
 * with those of the networks that were calculated together with them, or from them.
 */
export function withRefreshedTables(model: Model): Model {
  const changed = [...refreshBooleanTables(model), ...refreshRuleTables(model)];
  if (!changed.length) return model;
  const usual = modelDefaultEngine(model);
  const dataSets = model.dataSets.map(({ engineResults: _, ...each }): Case => {
    const outdated = outdatedNetworks(model, changed, each.engine ?? usual);
    // Older files name no network.
    const nodes = new Set(
      model.networks.flatMap((network) =>
        outdated.has(network.id) ? network.nodes.map(({ id }) => id) : [],
      ),
    );
    const isKept = ({ network, node }: NodeResult) => !(network ? outdated.has(network) : nodes.has(node));
    return { ...each, results: each.results?.filter(isKept) };
  });
  return { ...model, dataSets };
}

/** The changed networks and those whose figures hang on them, where this engine is the usual one. */
function outdatedNetworks(model: Model, changed: readonly string[], usual: EngineName): Set<string> {
  const onParticles = model.networks.filter(
    (network) => resolvedNetworkEngine(model, network, usual === 'particle') === 'particle',
  );
  const outdated = new Set(changed);
  // Sources come before their readers.
  for (const { networkIds, links } of calculationGroups(model, new Set(onParticles.map(({ id }) => id)))) {
    const isHit = networkIds.some((id) => outdated.has(id));
    if (isHit || links.some(({ sourceNetwork }) => outdated.has(sourceNetwork)))
      for (const id of networkIds) outdated.add(id);
  }
  return outdated;
}
