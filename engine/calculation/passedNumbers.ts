import type { MixtureComponent } from '../../common/document/resultTypes';
import { standardNormalCdf } from '../../common/laws/standardNormal';
import type { GroupAddress, GroupAnswer, Marginal } from '../document/groupAnswer';
import type { EngineModel, ModelNode, Variable } from '../document/networkModel';
import { hasRanges } from '../expressions/outsideStates';
import { isEndless, numbersInside } from '../expressions/stateNumbers';
import { fillNoise } from '../particles/noise';
import { rangesOfStates } from '../results/distribution';
import { sharedColumn } from '../work/sharedColumns';

/*
 * Of a node whose states are ranges, others may read the very number. It belongs to the draw: whoever takes the node gets it
 * along, so that two that read it, and findings on one of them, speak of the same number.
 */

/** The law of such a number, as far as it is known without draws; nothing for other nodes. */
export function numberLaw(
  { node }: Pick<Variable, 'node'>,
  { marginal, line }: Pick<GroupAnswer['variables'][number], 'marginal' | 'line'>,
): Marginal | undefined {
  if (!hasRanges(node)) return undefined;
  if (line && line.kind !== 'draws') return line;
  return marginal.kind === 'states' ? lawInStates(node, marginal.shares) : undefined;
}

/** Whole numbers in ranges that are longer stand for others beside them. */
const MOST_NUMBERS = 1000;

function lawInStates({ states, type }: ModelNode, all: Float64Array): Marginal {
  const whole = type === 'IntegerInterval';
  const { lower, upper, shares } = rangesOfStates(states!, all, whole);
  if (whole) {
    const numbers = lower.flatMap((from, i) => {
      const width = upper[i] - from + 1;
      const count = Math.min(width, MOST_NUMBERS);
      return Array.from({ length: count }, (_, k) => ({
        value: from + Math.floor(((k + 0.5) / count) * width),
        share: shares[i] / count,
      }));
    });
    const form = {
      kind: 'pmf' as const,
      values: numbers.map(({ value }) => value),
      probs: numbers.map(({ share }) => share),
    };
    return { kind: 'form', form };
  }
  // What lies in them is known from draws, or a guess.
  if (states!.inside?.some(Boolean) || states!.labels.some((_, state) => isEndless(states!, state)))
    return {
      kind: 'bins',
      lower: Float64Array.from(lower),
      upper: Float64Array.from(upper),
      shares: Float64Array.from(shares),
    };
  const components = shares.map(
    (weight, i): MixtureComponent =>
      lower[i] === upper[i]
        ? { family: 'Atom', params: [lower[i]], weight }
        : { family: 'Uniform', params: [lower[i], upper[i]], weight },
  );
  return {
    kind: 'form',
    form: { kind: 'mixture', components: components.filter(({ weight }) => weight > 0) },
  };
}

const INSIDE = 1;

/** A number in the state of each draw, where only the state is known: the same for all that read it in a run. */
export function numbersInStates(
  { settings }: EngineModel,
  { node, index }: Pick<Variable, 'node' | 'index'>,
  { place }: Pick<GroupAddress, 'place'>,
  drawn: Float64Array,
): Float64Array | undefined {
  if (!hasRanges(node)) return undefined;
  const numbers = sharedColumn(drawn.length);
  const key = { seed: settings.particle.seed, group: place };
  fillNoise([numbers], { variable: { node, index }, noises: 1 }, key, INSIDE);
  for (let i = 0; i < numbers.length; i++) numbers[i] = standardNormalCdf(numbers[i]);
  numbersInside(numbers, drawn, numbers, node, numbers.length);
  return numbers;
}
