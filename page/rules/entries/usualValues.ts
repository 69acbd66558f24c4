import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { findObservationEntry } from '../../model/cases/observationIndex';
import { plainLaw } from './plainLaw';
import { resultQuantiles } from './valueBounds';

/** Hardly any value lies below the first or above the last, one in ten below the second or above the third. */
const SHARES = [0.005, 0.1, 0.9, 0.995];

interface UsualValues {
  least: number;
  low: number;
  high: number;
  most: number;
  /** The case in which they were calculated. */
  caseId?: string;
}

/** Where a number lies: in each calculated case, else by its own law. */
export function usualValues({ dataSets }: Model, network: Network, node: Node): UsualValues[] {
  const calculated = dataSets.flatMap(({ id: caseId, results }) => {
    const result = findObservationEntry(results, network.id, node.id);
    const found =
      result && resultQuantiles(result.numbers ?? result.resultValues, SHARES, result.summaryStatistics);
    return found ? [{ ...valuesAt(found), caseId }] : [];
  });
  if (calculated.length) return calculated;
  const { input, table } = node.configuration;
  const [text, ...others] = table?.expressions ?? [];
  const law = !input && text && !others.length ? plainLaw(node, text) : undefined;
  return law ? [valuesAt(SHARES.map((share) => law.quantile(share)))] : [];
}

function valuesAt([least, low, high, most]: number[]): UsualValues {
  return { least, low, high, most };
}

/** Where the node mostly lies in the case that leaves a range the furthest; nothing where none does. */
export function usualValuesBeyond(
  model: Model,
  network: Network,
  node: Node,
  [from, to]: readonly [number, number],
): UsualValues | undefined {
  const beyond = ({ low, high }: UsualValues) => Math.max(from - low, high - to);
  const [furthest] = usualValues(model, network, node).sort((a, b) => beyond(b) - beyond(a));
  return furthest && beyond(furthest) > 0 ? furthest : undefined;
}
