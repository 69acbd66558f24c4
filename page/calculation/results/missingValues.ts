import type { Model } from '../../../common/document/documentTypes';
import { endlessMass, valuelessShare } from '../../../common/results/marginalBins';
import type { CaseCalcResult } from '../../../common/routes/calculationTypes';
import { networkById } from '../../model/document/modelLookUps';

/** A smaller share is told beside the node's figures. */
const TOLD_HERE = 0.01;
const MOST_LINES = 6;
const WHY =
  'its function is undefined there (an IRR with no change of sign in the cash flows, a log of a negative value)';

/** What is said after a calculation of the nodes whose function had no value in part of the runs, or in all. */
export function missingValueLines(model: Model, cases: readonly Pick<CaseCalcResult, 'results'>[]): string[] {
  const lines = new Set<string>();
  for (const { results } of cases)
    for (const { node, network: networkId, resultValues, summaryStatistics } of results) {
      if (!summaryStatistics?.undefined) continue;
      // What may never happen has a time that is infinite, and lacks nothing.
      const share = valuelessShare(summaryStatistics.undefined, endlessMass(resultValues));
      if (share < TOLD_HERE) continue;
      const network = networkById(model, networkId);
      const name = network?.nodes.find(({ id }) => id === node)?.name || node;
      const who = `${name} (${network?.name || networkId})`;
      lines.add(
        share >= 1
          ? `${who} has no value in any run: ${WHY}, so it has no statistics.`
          : `${who} has no value in part of its runs - ${WHY} - so its statistics are over the runs where it has one. Share with no value: ${shareText(100 * share)}.`,
      );
    }
  const more = lines.size - MOST_LINES;
  const shown = [...lines].slice(0, MOST_LINES);
  return more > 0
    ? [...shown, `${more} more ${more === 1 ? 'node has' : 'nodes have'} no value in some runs.`]
    : shown;
}

/** "13%", "3.3%" */
export function shareText(percent: number): string {
  const step = percent >= 10 ? 1 : 10;
  return `${Math.round(percent * step) / step}%`;
}
