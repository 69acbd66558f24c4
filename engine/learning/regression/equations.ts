import type { Design } from './regressionDesign';

/** Cut points in order: the first, and the gaps between the others. */
export const FIRST_CUT = { mean: 0, variance: 25 };
export const CUT_PRIOR = {
  first: `Normal(${FIRST_CUT.mean}, ${FIRST_CUT.variance})`,
  gap: 'Exponential(0.5)',
};

/** One equation for each category but the first; other outcomes have one equation without a suffix. */
export function suffixesOf({ equations }: Pick<Design, 'equations'>): string[] {
  return equations.map(({ suffix }) => suffix);
}

/** Every parameter that the network shows. */
export function parametersOf(design: Design): { id: string; name: string; role: string }[] {
  const { terms, spreads, family, categories } = design;
  return [
    ...suffixesOf(design).flatMap((suffix, i) =>
      terms.map(({ id, name }) => ({
        id: `${id}${suffix}`,
        name: suffix ? `${name} (${categories[i + 1]})` : name,
        role: 'parameter',
      })),
    ),
    ...spreads.map(({ id, name }) => ({ id, name, role: 'hyperparameter' })),
    ...(family === 'gaussian' ? [{ id: 'sigma', name: 'Residual spread (σ)', role: 'parameter' }] : []),
    ...(family === 'ordinal'
      ? categories.slice(1).map((category, i) => ({
          id: `cut_${i + 1}`,
          name: `Cut ${categories[i]} | ${category}`,
          role: 'parameter',
        }))
      : []),
  ];
}
