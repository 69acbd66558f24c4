import { groupedBy } from '../lists/groupedBy';
import { keptFor } from '../lists/keptFor';
import { isStatisticLink } from './crossNetworkPlan';
import type { Model, NetworkLink } from './documentTypes';
import { isDynamicNetwork } from './engineChoice';
import { entryOf } from './entryOf';
import type { DbnResult } from './resultTypes';

/**
 * The links that pass values which have to come from the same draws: several of one dynamic network that others may
 * bring together again, and several that a dynamic network reads for its whole run.
 */
export function linksReadTogether(model: Model): ReadonlySet<NetworkLink> {
  return readTogether(model).links;
}

/** The same links, those whose values belong together in one group. */
export function groupsReadTogether(model: Model): readonly NetworkLink[][] {
  return readTogether(model).groups;
}

const readTogether = keptFor((model: Model) => {
  const groups = findGroups(model);
  return { groups, links: new Set(groups.flat()) };
});

function findGroups({ networks, links = [] }: Model): NetworkLink[][] {
  const dynamic = new Set(networks.filter(isDynamicNetwork).map(({ id }) => id));
  const isOfRun = ({ sourceNetwork }: NetworkLink) => dynamic.has(sourceNetwork);
  const isIntoRun = ({ targetNetwork }: NetworkLink) => dynamic.has(targetNetwork);
  // A statistic is one number, whatever else is read. A dynamic network reads single steps one by one.
  const passing = dynamic.size
    ? links.filter((link) => !isStatisticLink(link) && !(isIntoRun(link) && link.step !== undefined))
    : [];
  const tied = new Map<string, string>();
  const root = (id: string): string => {
    const next = tied.get(id);
    return next === undefined ? id : root(next);
  };
  for (const link of passing) {
    const [from, to] = [root(link.sourceNetwork), root(link.targetNetwork)];
    if (!isOfRun(link) && !isIntoRun(link) && from !== to) tied.set(from, to);
  }
  const groups = groupedBy(
    passing.filter((link) => isOfRun(link) || isIntoRun(link)),
    ({ sourceNetwork, targetNetwork }) => JSON.stringify([root(sourceNetwork), root(targetNetwork)]),
  );
  const isSeveral = (group: NetworkLink[]) =>
    // Each node of a dynamic network would draw its own value of one and the same source.
    isIntoRun(group[0]) ? group.length > 1 : new Set(group.map(valueRead)).size > 1;
  return [...groups.values()].filter(isSeveral);
}

/** Which value of which run the link reads. */
export function valueRead({ sourceNetwork, sourceNode, step }: NetworkLink): string {
  return JSON.stringify([sourceNetwork, sourceNode, step]);
}

/**
 * A node's draws at a step, from 1, or at the end of the run. Those of all nodes and steps of a run stand in one order.
 */
export function drawsOfRun(
  { nodes, endLaws, stepLaws = [], paths }: DbnResult,
  id: string,
  step?: number,
): (() => unknown[]) | undefined {
  // What has one value for the whole run stands with the laws at its end.
  const node = entryOf(nodes, id);
  const isFixed = !node || node.fixed;
  const laws = [
    ...stepLaws.filter((law) => law.step === step),
    ...(endLaws && (step === undefined || isFixed) ? [endLaws] : []),
  ];
  for (const { particles } of laws) {
    const place = particles?.nodes.indexOf(id) ?? -1;
    if (place < 0 || particles!.weights?.some((weight) => weight !== particles!.weights[0])) continue;
    return () => particles!.values.map((row) => row[place]);
  }
  const rows = entryOf(paths?.values, id);
  return rows && (() => rows.map((row) => row[(isFixed ? row.length : (step ?? row.length)) - 1]));
}
