import { EXPERIMENT_DESIGNS, type ExperimentDesign } from './experimentDesigns';

const REGRESSION_LINKS = ['identity', 'log', 'logit', 'probit', 'softmax'] as const;

export type RegressionLink = (typeof REGRESSION_LINKS)[number];

/** The response family of a regression. */
export type RegressionFamily = 'gaussian' | 'bernoulli' | 'binomial' | 'poisson' | 'categorical' | 'ordinal';

/** A regression preset. */
export interface RegressionKind {
  value: 'linear' | 'logistic' | 'poisson' | 'multinomial' | 'ordinal' | ExperimentDesign['value'];
  label: string;
  family: RegressionFamily;
  link: RegressionLink;
}

/** The link of a family when a regression names none. */
export const DEFAULT_LINKS: Record<RegressionFamily, RegressionLink> = {
  gaussian: 'identity',
  bernoulli: 'logit',
  binomial: 'logit',
  poisson: 'log',
  categorical: 'softmax',
  ordinal: 'probit',
};

export const REGRESSION_KINDS: readonly RegressionKind[] = [
  { value: 'linear', label: 'Linear regression', family: 'gaussian', link: 'identity' },
  { value: 'logistic', label: 'Logistic regression', family: 'bernoulli', link: 'logit' },
  { value: 'poisson', label: 'Poisson regression', family: 'poisson', link: 'log' },
  { value: 'multinomial', label: 'Multinomial regression', family: 'categorical', link: 'softmax' },
  { value: 'ordinal', label: 'Ordinal regression', family: 'ordinal', link: 'probit' },
  ...EXPERIMENT_DESIGNS.map(
    ({ value, label }): RegressionKind => ({ value, label, family: 'gaussian', link: 'identity' }),
  ),
];

/** A logistic curve is about as steep as a normal one with this standard deviation. */
export const LOGITS_PER_PROBIT = 1.702;

/** A regression's link: its own, else the one the engine describes, else its family's. */
export function regressionLink(
  spec: { link?: string; family?: string },
  description?: { link?: string },
): string {
  if (spec.link) return spec.link;
  const described = description?.link?.toLowerCase();
  if (REGRESSION_LINKS.some((link) => link === described)) return described!;
  return DEFAULT_LINKS[spec.family as RegressionFamily] ?? 'probit';
}

/** The label to show: a logistic regression with the probit link is a probit regression. */
export function regressionLabel(label: string, family: string, link: string): string {
  const isYesNo = family === 'bernoulli' || family === 'binomial';
  return label === 'Logistic regression' && link === 'probit' && isYesNo ? 'Probit regression' : label;
}

/** How the outcome's labels are held as states, the one that is True first; null when nothing is known. */
export function outcomeStatesText(outcomeStates: Record<string, string> | undefined): string | null {
  const entries = Object.entries(outcomeStates ?? {});
  const isTrue = ([, state]: [string, string]) => state === 'True';
  const ordered = [...entries.filter(isTrue), ...entries.filter((entry) => !isTrue(entry))];
  return ordered.map(([label, state]) => `${label} = ${state}`).join(', ') || null;
}
