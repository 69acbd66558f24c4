import { standardNormalQuantile } from '../../common/laws/standardNormal';
import { massBetween } from '../../common/laws/truncation';
import type { Variable } from '../document/networkModel';
import { rowLaws } from './rowLaws';
import { type Draws, type Sampling, valuesOf } from './sampling';

/** A variable with a law of its own: it can keep its value while what stands above it moves. */
export interface Keeping {
  /** Adds the logarithm of the probability or density of its values as the draws now are. */
  addLogLikelihood(sum: Float64Array, draws: Draws): void;
  /** Finds the noise from which its values follow; `shares` says where in it, if much noise gives the same value. */
  findNoise(noise: Float64Array, draws: Draws, shares: Float64Array): void;
}

/** Farther out no noise is ever drawn. */
const FARTHEST = 38;

/** Nothing for a variable whose values don't tell what they were drawn from. */
export function keepingOf(sampling: Sampling, variable: Variable): Keeping | undefined {
  const law = sampling.law(variable);
  const parentsIn = ({ columns }: Draws) => variable.parents.map((parent) => columns[parent]);
  const findNoise = variable.node.states ? stateNoise() : valueNoise();
  if (law.determined || !findNoise) return undefined;
  return {
    addLogLikelihood(sum, draws) {
      law.addLogLikelihood(sum, valuesOf(draws.columns[variable.index]), parentsIn(draws), draws.count);
    },
    findNoise,
  };

  /** Between the probabilities of the states below and with the one drawn. */
  function stateNoise(): Keeping['findNoise'] {
    const states = variable.node.states!.labels.length;
    return (noise, draws, shares) => {
      const { count, columns } = draws;
      const values = valuesOf(columns[variable.index]);
      const parents = parentsIn(draws);
      const [below, own, above, state, chance] = Array.from({ length: 5 }, () => new Float64Array(count));
      for (let each = 0; each < states; each++) {
        law.addLogLikelihood(chance.fill(0), state.fill(each), parents, count);
        for (let i = 0; i < count; i++) {
          (values[i] > each ? below : values[i] < each ? above : own)[i] += Math.exp(chance[i]);
        }
      }
      for (let i = 0; i < count; i++) {
        noise[i] = noiseAt(below[i] + shares[i] * own[i], above[i] + (1 - shares[i]) * own[i]);
      }
    };
  }

  function valueNoise(): Keeping['findNoise'] | undefined {
    const rows = rowLaws(sampling, variable);
    if (!rows) return undefined;
    return (noise, draws, shares) => {
      const values = valuesOf(draws.columns[variable.index]);
      rows.calculate(parentsIn(draws), draws.count);
      for (let i = 0; i < draws.count; i++) {
        const chosen = rows.load(i);
        if (chosen < 0) continue;
        const law = rows.laws[chosen];
        const window = rows.window();
        const [a, b, c, d] = rows.values;
        const x = values[i];
        if (law.name === 'Normal' && !window && !rows.whole) {
          noise[i] = (x - a) / Math.sqrt(b);
          continue;
        }
        const half = rows.whole || law.kind === 'discrete' ? 0.5 : 0;
        const own = half ? massBetween(law, window, x - half, x + half, a, b, c, d) : 0;
        const below = massBetween(law, window, -Infinity, x - half, a, b, c, d);
        const above = massBetween(law, window, x + half, Infinity, a, b, c, d);
        noise[i] = noiseAt(below + shares[i] * own, above + (1 - shares[i]) * own);
      }
    };
  }
}

function noiseAt(below: number, above: number) {
  const total = below + above;
  return Math.min(FARTHEST, Math.max(-FARTHEST, standardNormalQuantile(below / total, above / total)));
}
