import { crossNetworkModeOf, jointNetworks, runsOverTime } from '../../../common/document/crossNetworkPlan';
import type { Model, Network, NetworkLink } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { isStepLink } from '../links/stepLinks';
import { canBePlanned } from './canBePlanned';

/** Networks of which each can change the figures of the others. */
export interface CalculationGroup {
  networkIds: string[];
  /** The links into its networks; those from outside come from groups before it in the list. */
  links: NetworkLink[];
}

const known = new WeakMap<NetworkLink[], { shape: string; groups: CalculationGroup[] }>();
const NO_LINKS: NetworkLink[] = [];

/**
 * The networks by what is calculated together, sources before their readers:
 * - as the engine groups them;
 * - a dynamic network with what it reads step by step through Combined links, which hears of its data;
 * - networks that read each other in a circle, with all that comes behind them.
 */
export function calculationGroups(model: Model, onParticles: ReadonlySet<string>): CalculationGroup[] {
  const { networks, links = NO_LINKS } = model;
  // Few edits change what is calculated together.
  const toldByReader = new Set(networks.filter((network) => tellsItsSources(model, network)));
  const shape = JSON.stringify([
    crossNetworkModeOf(model),
    networks.map((network) => [
      network.id,
      onParticles.has(network.id),
      network.kind,
      toldByReader.has(network),
    ]),
  ]);
  const before = known.get(links);
  if (before?.shape === shape) return before.groups;

  const ids = new Set(networks.map(({ id }) => id));
  const between = links.filter(
    ({ sourceNetwork, targetNetwork }) => ids.has(sourceNetwork) && ids.has(targetNetwork),
  );
  const joined = joining(networks);
  const runs = runsOverTime(model);
  const intoOrdinary = between.filter(({ targetNetwork }) => !runs.has(targetNetwork));
  const groupsOfEngine = jointNetworks({ ...model, links: intoOrdinary }, new Set([...onParticles, ...runs]));
  for (const [first, ...others] of groupsOfEngine) for (const other of others) joined.join(first, other);
  for (const { id } of toldByReader)
    for (const { sourceNetwork } of between.filter((link) => isCombinedStep(link, id)))
      joined.join(sourceNetwork, id);
  const groups = inOrder(joined.groups(), between);
  known.set(links, { shape, groups });
  return groups;
}

/** One that is still being drawn tells its sources nothing. */
function tellsItsSources(model: Model, network: Network) {
  return (
    isDynamicNetwork(network) &&
    !!model.links?.some((link) => isCombinedStep(link, network.id)) &&
    canBePlanned(model, network)
  );
}

function isCombinedStep(link: NetworkLink, reader: string) {
  return link.targetNetwork === reader && isStepLink(link) && (link.type ?? 'Marginals') === 'Marginals';
}

function joining(networks: Network[]) {
  const above = new Map<string, string>();
  const rootOf = (id: string): string => {
    let root = id;
    for (let next = above.get(root); next !== undefined; next = above.get(root)) root = next;
    return root;
  };
  return {
    join(a: string, b: string) {
      const [first, second] = [rootOf(a), rootOf(b)];
      if (first !== second) above.set(first, second);
    },
    groups(): string[][] {
      const groups = new Map<string, string[]>();
      for (const { id } of networks) {
        const root = rootOf(id);
        const group = groups.get(root);
        if (group) group.push(id);
        else groups.set(root, [id]);
      }
      return [...groups.values()];
    },
  };
}

function inOrder(groups: string[][], links: NetworkLink[]): CalculationGroup[] {
  const waiting = groups.map((networkIds) => ({
    networkIds,
    links: [] as NetworkLink[],
    sources: new Set<object>(),
  }));
  const groupOf = new Map(waiting.flatMap((group) => group.networkIds.map((id) => [id, group] as const)));
  const readers = new Map(waiting.map((group) => [group as object, new Set<(typeof waiting)[number]>()]));
  for (const link of links) {
    const [source, target] = [groupOf.get(link.sourceNetwork)!, groupOf.get(link.targetNetwork)!];
    target.links.push(link);
    if (source === target) continue;
    target.sources.add(source);
    readers.get(source)!.add(target);
  }
  // The list also goes through what is added to it on the way.
  const placed = waiting.filter(({ sources }) => !sources.size);
  for (const group of placed)
    for (const reader of readers.get(group)!) {
      reader.sources.delete(group);
      if (!reader.sources.size) placed.push(reader);
    }
  const circle = waiting.filter(({ sources }) => sources.size);
  return [
    ...placed.map(({ networkIds, links: into }) => ({ networkIds, links: into })),
    ...(circle.length
      ? [
          {
            networkIds: circle.flatMap((group) => group.networkIds),
            links: circle.flatMap((group) => group.links),
          },
        ]
      : []),
  ];
}
