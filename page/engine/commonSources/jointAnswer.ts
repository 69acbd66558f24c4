/*
 * Takes the result of a joint calculation apart again. One function gives each dynamic network its
 * own part under its own node ids, using the map that was filled while joining. The other reads
 * the regimes step by step and writes what it finds as results of the common sources' nodes, and
 * of the nodes in other common sources that read them.
 */
import type { Model } from '../../../common/document/documentTypes';
import { particleCountOf } from '../../../common/document/particleSettings';
import type { DbnResult, NetworkDiagnostics, NodeResult } from '../../../common/document/resultTypes';
import { nodeResultAtStep } from '../../model/dynamic/dbnNodeResults';
import { isStepLink } from '../../model/links/stepLinks';
import type { JointStep, Regime } from './jointStep';
import type { HubFindings } from './sharedHubsAnswer';

/** The answer for the joint step, taken apart again: network id → its own answer. */
export function splitJointAnswer(
  { sums: _, ...answer }: DbnResult,
  chains: readonly string[],
  { nodes: joined, paths }: Pick<JointStep, 'nodes' | 'paths'>,
): Record<string, DbnResult> {
  // Sorting a copy makes the holder independent of the caller's order: for b and a it is a.
  const sorted = [...chains].sort();
  const [holder] = sorted;
  const group = { key: `${holder}__group`, chains: sorted, holder };
  // Ids that the map does not know, such as those of regimes, are dropped here. A record that is
  // not there stays undefined.
  const ownOf = <V>(chain: string, record: Record<string, V> | undefined) =>
    record &&
    Object.fromEntries(
      Object.entries(record).flatMap(([id, value]) => {
        const at = joined.get(id);
        return at?.network === chain ? [[at.node, value] as const] : [];
      }),
    );
  return Object.fromEntries(
    chains.map((chain) => {
      const { nodes, parameters, forecasts } = answer;
      const own = paths.filter((id) => joined.get(id)?.network === chain).map((id) => joined.get(id)!.node);
      const values = ownOf(chain, answer.paths?.values);
      // What is common to all comes from the answer, and the members below replace it. Only the
      // holder keeps the joint path values, with its own added under their plain ids; the others
      // get their own values or a reason why there are none.
      const result: DbnResult = {
        ...answer,
        nodes: ownOf(chain, nodes),
        ...(parameters && { parameters: ownOf(chain, parameters) }),
        ...(forecasts && { forecasts: ownOf(chain, forecasts) }),
        group,
        paths:
          chain === holder
            ? {
                ...answer.paths,
                nodes: paths,
                ...(values && { values: { ...answer.paths?.values, ...values } }),
              }
            : {
                ...(values ? { ...answer.paths, values } : { unavailable: heldBy(holder) }),
                nodes: own,
              },
      };
      return [chain, result];
    }),
  );
}

function heldBy(holder: string) {
  return `calculated jointly with the other networks of its group; their joint law is held by ${holder}`;
}

/** The regimes' probabilities at each step as results of the common sources' nodes. */
export function regimeHubFindings(model: Model, regimes: readonly Regime[], answer: DbnResult): HubFindings {
  const hubs = new Set(regimes.flatMap(({ at }) => at.map(({ hub }) => hub)));
  const results = new Map<string, NodeResult>();
  for (const { id, at } of regimes) {
    // The index in the list is the step. A node that serves several steps is written again at
    // each, so its last result found stays.
    at.forEach(({ hub, node }, step) => {
      const found = nodeResultAtStep(answer, id, step);
      if (!found) return;
      const readers = (model.links ?? []).filter(
        (link) =>
          link.sourceNetwork === hub &&
          link.sourceNode === node &&
          !isStepLink(link) &&
          hubs.has(link.targetNetwork),
      );
      const places = [
        { network: hub, node },
        ...readers.map(({ targetNetwork, targetNode }) => ({ network: targetNetwork, node: targetNode })),
      ];
      // The place overrides the ids in the result found, and as a key it keeps one result for each
      // node.
      for (const place of places) results.set(JSON.stringify(place), { ...found, ...place });
    });
  }
  const particles = particleCountOf(model.settings?.particle);
  // A single result without the exact mark makes the whole run count as fixed.
  const isExact = [...results.values()].every(({ summaryStatistics }) => summaryStatistics?.exact);
  const run: NetworkDiagnostics = { particles, ess: particles, accuracy: isExact ? 'exact' : 'fixed' };
  return {
    results: [...results.values()],
    diagnostics: Object.fromEntries([...hubs].map((hub) => [hub, run])),
  };
}
