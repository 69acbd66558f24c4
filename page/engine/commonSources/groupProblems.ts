import type { Case, Model } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { isStepLink } from '../../model/links/stepLinks';
import { caseById } from '../../model/store/storeModelHelpers';

/** Why dynamic networks cannot be calculated together with these sources, which take in all that they read. */
export function groupProblems(
  model: Model,
  sources: readonly string[],
  caseId?: string | null,
): { hubs: string[]; problems: string[] } {
  const networks = new Map(model.networks.map((network) => [network.id, network]));
  const nameOf = (id: string) => networks.get(id)?.name || id;
  const problems: string[] = [];
  // A set also goes through what is added to it on the way.
  const hubs = new Set(sources);
  for (const hub of hubs)
    for (const link of model.links ?? []) {
      const { sourceNetwork: source, targetNetwork, type = 'Marginals' } = link;
      if (targetNetwork !== hub || source === hub) continue;
      if (isDynamicNetwork(networks.get(source)) || isStepLink(link))
        problems.push(
          `${nameOf(hub)} reads ${nameOf(source)}, which is not a common source of these dynamic networks`,
        );
      else if (type !== 'Marginals')
        problems.push(`${nameOf(hub)} reads ${nameOf(source)} by a One-way link`);
      else hubs.add(source);
    }
  const ids = [...hubs];
  if (hasLoop(model, hubs))
    problems.push(`the common sources ${ids.map(nameOf).join(', ')} read each other in a loop`);
  const dataSet = caseById(model, caseId) ?? model.dataSets[0];
  for (const hub of ids)
    if (hasSoftFinding(dataSet, hub)) problems.push(`${nameOf(hub)} has a soft observation in ${dataSet.id}`);
  return { hubs: ids, problems };
}

function hasLoop({ links = [] }: Model, hubs: ReadonlySet<string>): boolean {
  const between = links.filter(
    ({ sourceNetwork, targetNetwork }) =>
      sourceNetwork !== targetNetwork && hubs.has(sourceNetwork) && hubs.has(targetNetwork),
  );
  // Sources that read nothing open are taken away until none is left, or only a loop.
  let open = [...hubs];
  for (let before = -1; open.length && open.length !== before; ) {
    before = open.length;
    open = open.filter((hub) =>
      between.some(
        ({ sourceNetwork, targetNetwork }) => targetNetwork === hub && open.includes(sourceNetwork),
      ),
    );
  }
  return open.length > 0;
}

function hasSoftFinding({ observations }: Case, hub: string): boolean {
  return observations.some(
    ({ network, constantName, entries }) => network === hub && !constantName && entries.length > 1,
  );
}
