import { overlaps } from '../document/foundRanges';
import type { CalculationGroup, CaseSetting, SoftFinding, Variable } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';

/** What a case says of one variable, by any of the nodes that it is. States are positions. */
export interface Knowledge {
  /** do(): its parents no longer count. */
  set?: number;
  /** A hard finding. */
  value?: number;
  /** The likelihood of each state. */
  weights?: Float64Array;
  /** Where it lies on the number line, in ascending order; nothing is likely outside. */
  ranges?: WeighedRange[];
  /** Its findings contradict one another. */
  impossible?: true;
}

export type WeighedRange = Extract<SoftFinding, { kind: 'ranges' }>['ranges'][number];

/** Single values were found, not ranges. */
export function arePoints(ranges: readonly WeighedRange[]): boolean {
  return ranges.every(({ lower, upper }) => lower === upper);
}

export function knowledgeOf(
  { setting }: { group: CalculationGroup; setting: CaseSetting },
  { as }: Variable,
): Knowledge {
  const known: Knowledge = {};
  for (const node of as) {
    const set = setting.interventions.get(nodeKey(node));
    if (set) known.set = set.kind === 'state' ? set.state : set.value;
  }
  for (const node of as) {
    const finding = setting.findings.get(nodeKey(node));
    if (!finding) continue;
    if (finding.kind === 'likelihood') {
      const before = known.weights;
      known.weights = finding.weights.map((weight, state) => weight * (before ? before[state] : 1));
    } else if (finding.kind === 'ranges') {
      known.ranges = known.ranges ? overlaps(known.ranges, finding.ranges) : finding.ranges;
    } else {
      const value = finding.kind === 'state' ? finding.state : finding.value;
      if (known.value !== undefined && known.value !== value) known.impossible = true;
      known.value = value;
    }
  }
  return settled(known);
}

/** A number that is known makes the rest a question of whether it agrees. */
function settled(known: Knowledge): Knowledge {
  const { set, value, weights, ranges } = known;
  const certain = set ?? value;
  if (certain === undefined) {
    const usable = ranges?.filter(({ weight }) => weight > 0).sort((a, b) => a.lower - b.lower);
    const nothing = usable?.length === 0 || weights?.every((weight) => !(weight > 0));
    return { ...known, ...(usable && { ranges: usable }), ...(nothing && { impossible: true }) };
  }
  const agrees =
    (set === undefined || value === undefined || set === value) &&
    (!weights || weights[certain] > 0) &&
    (!ranges ||
      ranges.some(({ lower, upper, weight }) => weight > 0 && lower <= certain && certain <= upper));
  const impossible = known.impossible || !agrees;
  return { ...(set !== undefined ? { set } : { value }), ...(impossible && { impossible: true }) };
}
