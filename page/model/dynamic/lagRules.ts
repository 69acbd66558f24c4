import type { Model, Network, Node, ParentLink } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { isStepLink } from '../links/stepLinks';

/** How many steps back a link reads; 0 within the step. */
export function lagOf({ lag = 0 }: Pick<ParentLink, 'lag'>): number {
  return lag > 0 ? Math.floor(lag) : 0;
}

/** Parent id → every lag at which the node reads it, rising. */
export function lagsByParent(network: Network, nodeId: string): Map<string, number[]> {
  const lags = new Map<string, number[]>();
  for (const link of network.links) {
    if (link.child !== nodeId) continue;
    lags.set(link.parent, distinctRising([...(lags.get(link.parent) ?? []), lagOf(link)]));
  }
  return lags;
}

/** Parent id → the farthest step back at which the node reads it; only parents of earlier steps. */
export function maxLagByParent(network: Network, nodeId: string): Map<string, number> {
  const farthest = [...lagsByParent(network, nodeId)].map(
    ([parent, lags]) => [parent, lags.at(-1)!] as const,
  );
  return new Map(farthest.filter(([, lag]) => lag > 0));
}

/**
 * Parent id → how many steps back rules and gates read it, where that is not within the step: the latest step that its
 * links give. Outside dynamic networks lags mean nothing.
 */
export function latestEarlierSteps(network: Network, nodeId: string): ReadonlyMap<string, number> {
  if (!isDynamicNetwork(network)) return new Map();
  const latest = [...lagsByParent(network, nodeId)].map(([parent, [lag]]) => [parent, lag] as const);
  return new Map(latest.filter(([, lag]) => lag > 0));
}

/** How an expression reads a parent at a lag. */
export function laggedParentText(id: string, lag: number): string {
  if (lag === 0) return id;
  return lag === 1 ? `Previous(${id})` : `Previous(${id}, ${lag})`;
}

/** The parent that a text reads at the step given for it; nothing for another text, or another step. */
export function parentReadBy(text: string, steps: ReadonlyMap<string, number>): string | undefined {
  const [, id, lag = '1'] = /^Previous\s*\(\s*(\w+)\s*(?:,\s*(\d+)\s*)?\)$/.exec(text.trim()) ?? [];
  return steps.get(id) === Number(lag) ? id : undefined;
}

/** Parents by their names with the step that rules and gates read, where it isn't the only one or is an earlier one. */
export function namedWithStep<Parent extends { id: string; name: string }>(
  network: Network,
  nodeId: string,
  parents: readonly Parent[],
): Parent[] {
  const lags = isDynamicNetwork(network) ? lagsByParent(network, nodeId) : new Map<string, number[]>();
  return parents.map((parent) => {
    const read = lags.get(parent.id) ?? [0];
    const name = parent.name || parent.id;
    return { ...parent, name: lagSetWords(read) ? `${name} (${stepWord(read[0])})` : name };
  });
}

/** "t, t−1, t−3…t−6"; nothing when the lags are only the step itself. */
export function lagSetWords(lags: readonly number[]): string {
  const distinct = distinctRising(lags);
  if (distinct.every((lag) => lag === 0)) return '';
  const runs: number[][] = [];
  for (const lag of distinct) {
    const run = runs.at(-1);
    if (run && run.at(-1) === lag - 1) run.push(lag);
    else runs.push([lag]);
  }
  return runs
    .flatMap((run) => (run.length < 3 ? run.map(stepWord) : [`${stepWord(run[0])}…${stepWord(run.at(-1)!)}`]))
    .join(', ');
}

function stepWord(lag: number) {
  return lag === 0 ? 't' : `t−${lag}`;
}

/** Whether a link from parent to child would close a loop within one step. */
export function reachesWithinStep(links: readonly ParentLink[], parentId: string, childId: string): boolean {
  const reached = new Set([childId]);
  for (const id of reached) {
    if (id === parentId) return true;
    for (const link of links) if (link.parent === id && lagOf(link) === 0) reached.add(link.child);
  }
  return false;
}

/** Another network gives the node its value, step by step. */
export function isFedInput(model: Model, networkId: string, node: Node): boolean {
  return (
    node.perStepLink === true ||
    !!model.links?.some(
      (link) => link.targetNetwork === networkId && link.targetNode === node.id && isStepLink(link),
    )
  );
}

function distinctRising(values: readonly number[]) {
  return [...new Set(values)].sort((a, b) => a - b);
}
