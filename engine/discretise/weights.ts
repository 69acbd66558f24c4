import type { Factor } from '../exact/factors';
import type { Axis } from './bins';

/**
 * All findings together may make a column this much less likely than the best, in logarithms: smaller numbers would be
 * 0, and a wide bin out of play before the next round looks closer.
 */
const LOWEST = -600;

/** Findings as tables whose highest cell is 1. Those on the same axes are one table: they may contradict each other. */
export function weighed(findings: (Factor | undefined)[]): { logEvidence: number; weights: Factor[] } {
  const joined = new Map<string, Factor>();
  for (const finding of findings) {
    if (!finding) continue;
    const key = finding.variables.join();
    const other = joined.get(key);
    const table = other ? finding.table.map((log, i) => log + other.table[i]) : finding.table;
    joined.set(key, { variables: finding.variables, table });
  }
  let logEvidence = 0;
  const lowest = LOWEST / joined.size;
  const weights = [...joined.values()].flatMap(({ variables, table }) => {
    const highest = table.reduce((most, log) => Math.max(most, log), -Infinity);
    logEvidence += highest;
    if (!variables.length) return [];
    // Far off, the order among the columns still counts.
    const weight = (log: number) =>
      Math.exp(log > lowest ? log : lowest - 5 + 5 * Math.exp((log - lowest) / 1e4));
    return { variables, table: table.map((log) => (log === -Infinity ? 0 : weight(log - highest))) };
  });
  return { logEvidence, weights };
}

/** The weight that findings of ranges give each bin; bins end where the ranges do. “Never” lies in none. */
export function weightsOf(
  { lower, upper, whole, size }: Axis,
  findings: { lower: number; upper: number; weight: number }[][],
) {
  const weights = new Float64Array(size);
  lower!.forEach((from, i) => {
    const to = upper![i];
    weights[i] = findings.reduce((product, ranges) => {
      const sum = ranges.reduce((before, range) => {
        const least = whole ? Math.ceil(range.lower) - 0.5 : range.lower;
        const greatest = whole ? Math.floor(range.upper) + 0.5 : range.upper;
        if (from === to) {
          const isInside = Number.isFinite(from) && from >= least && from <= greatest;
          return before + (isInside ? range.weight : 0);
        }
        return (
          before + (range.weight * Math.max(0, Math.min(to, greatest) - Math.max(from, least))) / (to - from)
        );
      }, 0);
      return product * sum;
    }, 1);
  });
  return weights;
}
