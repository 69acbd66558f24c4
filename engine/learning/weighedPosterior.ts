import type { RandomStream } from '../numeric/random';
import { fillByWeight } from '../results/equalWeights';
import { Refusal } from '../work/refusal';
import type { KindPosterior } from './kinds/kindRules';

/** Of so many draws one stays. */
const MORE = 8;
/** Fewer draws than that say nothing of the rest. */
const FEWEST = 20;

/**
 * The posterior when something is known that makes its draws more or less likely: more are made, and each stays about
 * as often as it weighs (sampling–importance–resampling). `weigh` takes the logarithms of the weights out of the
 * columns.
 */
export function weighedPosterior(
  free: KindPosterior,
  weigh: (columns: Map<string, Float64Array>) => Float64Array,
  /** Said when hardly any draw goes along with what is known. */
  unlikely: string,
): KindPosterior {
  return {
    ...free,
    logEvidence: undefined,
    draw(count: number, random: RandomStream) {
      const drawn = free.draw(MORE * count, random);
      const logWeights = weigh(drawn.columns);
      const highest = logWeights.reduce((a, b) => Math.max(a, b), -Infinity);
      const weights = logWeights.map((each) => Math.exp(each - highest));
      const sum = weights.reduce((a, b) => a + b, 0);
      const effective = sum ** 2 / weights.reduce((a, b) => a + b * b, 0);
      if (!(effective >= FEWEST)) throw new Refusal(unlikely);
      const index = new Int32Array(weights.length);
      fillByWeight(index, weights, random.uniform());
      const kept = (column: Float64Array) =>
        Float64Array.from({ length: count }, (_, i) => column[index[i * MORE]]);
      return {
        columns: new Map([...drawn.columns].map(([id, column]) => [id, kept(column)])),
        logEvidence: drawn.logEvidence + highest + Math.log(sum / weights.length),
        effective: Math.min(count, effective, drawn.effective ?? count),
      };
    },
  };
}
