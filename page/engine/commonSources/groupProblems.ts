/*
 * Works out which networks belong to a set of common sources and why dynamic networks could not be
 * calculated jointly with them. The set starts with the given sources and grows by the ordinary
 * networks that are joined with one of them. Then the links that enter the set are checked, and
 * last the links inside it are searched for a loop. Repeated messages are kept once, and an empty
 * list means that nothing was found here.
 */
import {
  isStatisticLink,
  jointNetworks,
  networksOnParticles,
} from '../../../common/document/crossNetworkPlan';
import type { Model } from '../../../common/document/documentTypes';
import { isDynamicNetwork, modelDefaultEngine } from '../../../common/document/engineChoice';
import { isStepLink } from '../../model/links/stepLinks';

/**
 * All that is calculated with these sources, as a finding there tells of them too, and why dynamic networks cannot be
 * calculated together with it.
 */
export function groupProblems(
  model: Model,
  sources: readonly string[],
): { hubs: string[]; problems: string[] } {
  const networks = new Map(model.networks.map((network) => [network.id, network]));
  const nameOf = (id: string) => networks.get(id)?.name || id;
  const ordinary = model.networks.filter((network) => !isDynamicNetwork(network));
  const onParticles = networksOnParticles(model, modelDefaultEngine(model) === 'particle');
  const joined = jointNetworks({ ...model, networks: ordinary }, onParticles);
  // One source in a joint group is enough to bring in the whole group.
  const found = new Set(joined.filter((ids) => ids.some((id) => sources.includes(id))).flat());
  const hubs = [...sources, ...[...found].filter((id) => !sources.includes(id))];
  const problems = new Set<string>();
  for (const link of model.links ?? []) {
    const { sourceNetwork: source, targetNetwork: target } = link;
    if (!hubs.includes(target) || source === target) continue;
    // This comes first, so a link by steps is reported even between two networks of the set.
    if (isDynamicNetwork(networks.get(source)) || isStepLink(link))
      problems.add(
        `${nameOf(target)} reads ${nameOf(source)}, which is not a common source of these dynamic networks`,
      );
    else if (!hubs.includes(source) || isStatisticLink(link))
      problems.add(`${nameOf(target)} reads ${nameOf(source)} by a One-way link`);
  }
  if (hasLoop(model, new Set(hubs)))
    problems.add(`the common sources ${hubs.map(nameOf).join(', ')} read each other in a loop`);
  return { hubs, problems: [...problems] };
}

function hasLoop({ links = [] }: Model, hubs: ReadonlySet<string>): boolean {
  const between = links.filter(
    ({ sourceNetwork, targetNetwork }) =>
      sourceNetwork !== targetNetwork && hubs.has(sourceNetwork) && hubs.has(targetNetwork),
  );
  // Sources that read nothing open are taken away until none is left, or only a loop.
  let open = [...hubs];
  // Starting at -1 lets the first pass run; a pass that takes nothing away ends the loop. If B
  // reads A, the first pass drops A, the second drops B, and nothing is left.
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
