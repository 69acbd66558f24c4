import type { Case, Model } from '../../../common/document/documentTypes';
import type { NodeResult } from '../../../common/document/resultTypes';
import { downstreamNetworks } from '../networks/networkOrder';
import { refreshBooleanTables } from '../tables/booleanFunctions';
import { refreshRuleTables } from '../tables/decisionRules';

/**
 * Writes the tables of a file that gates and rules define anew. Results that were calculated from other tables go,
 * with those of the networks that read them.
 */
export function withRefreshedTables(model: Model): Model {
  const changed = [...refreshBooleanTables(model), ...refreshRuleTables(model)];
  if (!changed.length) return model;
  const outdated = new Set(changed.flatMap((id) => [id, ...downstreamNetworks(model, id)]));
  const nodes = new Set(
    model.networks
      .filter(({ id }) => outdated.has(id))
      .flatMap((network) => network.nodes.map(({ id }) => id)),
  );
  // Older files name no network.
  const isKept = ({ network, node }: NodeResult) => !(network ? outdated.has(network) : nodes.has(node));
  const kept = <T>(results: T) => (Array.isArray(results) ? results.filter(isKept) : results) as T;
  const dataSets = model.dataSets.map(
    (each): Case => ({
      ...each,
      results: kept(each.results),
      ...(each.engineResults && {
        engineResults: Object.fromEntries(
          Object.entries(each.engineResults).map(([mode, results]) => [mode, kept(results)]),
        ),
      }),
    }),
  );
  return { ...model, dataSets };
}
