import { lowerOf } from './multivariate/wishart';

/** Numbers that go together, each normal around a line over those before it. */
interface NormalLink {
  mean: number;
  /** By those before it; 0 for what it does not lean on. */
  slopes: Float64Array;
  /** Of what is left. */
  variance: number;
}

/** The joint normal law of some numbers, one after another. `covariance`: flat rows. */
export function normalChain(means: ArrayLike<number>, covariance: Float64Array): NormalLink[] {
  const size = means.length;
  const lower = lowerOf(covariance, size);
  return Array.from(means, (mean, i) => {
    const slopes = new Float64Array(i);
    for (let j = i - 1; j >= 0; j--) {
      let own = lower[i * size + j];
      for (let k = j + 1; k < i; k++) own -= slopes[k] * lower[k * size + j];
      // One that follows from those before it says nothing beside them.
      const pivot = lower[j * size + j];
      slopes[j] = pivot && own / pivot;
    }
    const least = 1e-9 * covariance[i * size + i] || 1e-12;
    return { mean, slopes, variance: Math.max(least, lower[i * size + i] ** 2) };
  });
}

/** The mean of a link as a formula over the nodes before it; `centred`: how far each lies from its own mean. */
export function chainedMean({ mean, slopes }: NormalLink, centred: readonly string[]): string {
  const least = 1e-9 * Math.max(0, ...slopes.map(Math.abs));
  const parts = centred.flatMap((text, j) =>
    Math.abs(slopes[j]) > least ? [`${digits(slopes[j])} * (${text})`] : [],
  );
  return signed([digits(mean), ...parts].join(' + '));
}

/** A sum without the signs that stand side by side. */
export function signed(sum: string): string {
  return sum.replaceAll('+ -', '- ');
}

/** As many digits as estimates are written with. */
export function digits(value: number): string {
  return `${Number(value.toPrecision(8))}`;
}
